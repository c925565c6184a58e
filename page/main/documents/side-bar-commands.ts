import { EntityType } from "../../app";
import type { TreeCommand } from "../../app/commands/commands";
import { connectionFolderKey, DBType, quoteIdentifier, ui } from "../../base";
import { requisitions } from "../../messaging";
import type { CdmEntry } from "../connections/tree/cdm-entry";
import { createObjectScript } from "../connections/tree/object-scripts";
import { type RoutineKind, routineTemplate } from "./routine-templates";

type EntryCommand = TreeCommand<CdmEntry>;

const isOstra = ({ connection }: CdmEntry) => connection?.details.dbType === DBType.Ostra;

/** Always a page of its own. */
const connectWith = (initialEditor: "script" | "notebook", title: string): EntryCommand => ({
  id: `vyr.openConnection:${initialEditor}`,
  title,
  run: async ({ connection }) => {
    const request = { initialEditor, createNewWorkspace: true };
    if (connection) {
      await requisitions.execute("openConnectionWorkspace", { connection, ...request });
    }
    return undefined;
  },
});

const createRoutine = (kind: RoutineKind, proposed: string): EntryCommand => ({
  id: `vyr.create${kind}`,
  title: `Create ${kind}`,
  isEnabled: isOstra,
  // The entry is the folder of such objects in their schema.
  run: async (entry) => {
    const schema = entry.parent?.caption ?? "";
    const what = kind === "LibraryJs" ? "Library" : "Routine";
    const title = `New ${what} on Schema ${quoteIdentifier(schema)}`;
    const prompt = `Please enter a name for the new ${what.toLowerCase()}:`;
    const answer = await ui.showInputBox(title, proposed, prompt);
    if (answer === undefined) return undefined;
    const name = answer.trim() || proposed;
    await openScript(entry, name, routineTemplate(kind, schema, name));
    return undefined;
  },
});

async function openScript({ connection }: CdmEntry, caption: string, text: string): Promise<void> {
  if (!connection) return;
  const documentDetails = { type: EntityType.Script, caption, content: { text } } as const;
  const { folderPath, id } = connection.details;
  await requisitions.execute("openDocument", { connection: { id, folderPath }, documentDetails });
}

/** What the trees offer that ends in a document. */
export const sideBarCommands: readonly EntryCommand[] = [
  connectWith("script", "Connect with New SQL Script"),
  connectWith("notebook", "Connect with New Notebook"),
  {
    id: "setCurrentSchemaMenuItem",
    title: "Set As Current Database Schema",
    isEnabled: (entry) => isOstra(entry) && entry.connection?.isOpen === true,
    run: async ({ caption: schema, connection }) => {
      if (!connection) return undefined;
      const connectionInfo = connectionFolderKey(connection.details);
      await requisitions.execute("sqlSetCurrentSchema", { connectionInfo, schema });
      return undefined;
    },
  },
  {
    id: "vyr.editRoutine",
    title: "Edit Stored Routine",
    run: async (entry) => {
      const options = {
        upperCase: true,
        useDelimiter: true,
        includeDrop: true,
        bareStatement: true,
      };
      await openScript(entry, entry.caption, await createObjectScript(entry, options));
      return undefined;
    },
  },
  createRoutine("Procedure", "new_procedure"),
  createRoutine("ProcedureJs", "new_procedure"),
  createRoutine("Function", "new_function"),
  createRoutine("FunctionJs", "new_function"),
  createRoutine("LibraryJs", "new_library"),
];
