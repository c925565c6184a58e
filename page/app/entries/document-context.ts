import { createContext } from "react";

/** The shell tasks of the page. */
export class ShellTaskDataModel {
  readonly entries: unknown[] = [];
}

/**
 * The data models that the document module shares with all components below it. A folder that
 * makes a model adds it here:
 *
 *     declare module "../../app/entries/document-context" {
 *       interface DocumentModels { connectionsDataModel: ConnectionDataModel }
 *     }
 */
export interface DocumentModels {
  shellTaskDataModel: ShellTaskDataModel;
}

export const DocumentContext = createContext<DocumentModels | undefined>(undefined);
