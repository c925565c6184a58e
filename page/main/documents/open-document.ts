import type { ReactNode } from "react";
import type { EntityType } from "../../app";
import type { ConnectionEntryImpl } from "../connections/tree/connection-entry";
import type { ConnectionDocumentEntry } from "./open-document-entry";

/** What a document tells of itself to its tab, the title bar and the menus. */
export interface DocumentStatus {
  isDirty: boolean;
  isBusy: boolean;
  canExecute: boolean;
}

/** What a tab holds. It lives from opening to closing, whether its tab is shown or not. */
export interface OpenDocument {
  readonly status?: DocumentStatus;
  render(): ReactNode;
  execute?(): Promise<void>;
  stop?(): void;
  /** False when it takes none. */
  insertText?(text: string): boolean;
  /** Asked before anything else takes its place on the screen. May ask the user. */
  mayLeave?(): Promise<boolean>;
  /** Called when its component has gone. */
  end?(): Promise<void>;
}

export interface DocumentPlace {
  entry: ConnectionDocumentEntry;
  connection: ConnectionEntryImpl;
  /** To be called when the status may have changed. */
  changed(): void;
}

/** All that is known of a document before its code is loaded. */
export interface DocumentKind {
  type: EntityType;
  /** Tells administration pages apart. */
  pageType?: string;
  open(place: DocumentPlace): Promise<OpenDocument>;
}
