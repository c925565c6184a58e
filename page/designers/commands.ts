/*
 * Offers tree commands that open dialogs for JSON duality views and JavaScript libraries. Each
 * waits for its dialog and answers with the list, views or libraries, of the schema in which
 * something was created. That list is noted by the dialog's onCreated callback, so the answer
 * stays undefined if the callback is never called.
 */
import type { TreeCommand } from "../app/commands/commands";
import { CdmEntityType } from "../app/entries/entity-types";
import { DBType, errorText, LibraryDialogType, ui } from "../base";
import type { CdmEntry } from "../main/connections/tree/cdm-entry";
import type {
  MemberGroup,
  SchemaEntry,
  TableEntry,
  ViewEntry,
} from "../main/connections/tree/schema-objects";
import { requisitions } from "../messaging";
import type { JdvViewInfo } from "../messaging/shell/duality-views";

const firstVersionWithJdv = 90400;

/** The commands of schema objects that lead to a dialog. */
export const designerCommands: readonly TreeCommand<CdmEntry>[] = [
  {
    id: "vyr.createJdv",
    title: "Create a JSON Duality View",
    // An unknown version counts as 0 and disables the command.
    isEnabled: ({ connection }) => (connection?.details.version ?? 0) >= firstVersionWithJdv,
    run: (entry) => {
      const { caption, schema } = entry as TableEntry;
      // Nothing is read from the server here: the record is made up from the table, so "orders"
      // proposes a view "orders_dv".
      return designView(entry, true, async () => ({
        id: "",
        name: `${caption}_dv`,
        schema,
        rootTableName: caption,
        rootTableSchema: schema,
      }));
    },
  },
  {
    id: "vyr.editJdv",
    title: "Edit JSON Duality View",
    run: (entry) => {
      const { caption, connection, schema } = entry as ViewEntry;
      // Passed as a function so that the request starts after designView() has found a session.
      return designView(entry, false, () => connection.backend.getJdvViewInfo(schema, caption));
    },
  },
  {
    id: "vyr.createLibraryFrom",
    title: "Create JavaScript Library From",
    isEnabled: ({ connection }) => connection?.details.dbType === DBType.Ostra,
    run: async (entry) => {
      // The entry is a group within a schema, so the schema's name comes from its parent.
      const { connection, parent: schema } = entry as MemberGroup;
      let changed: CdmEntry[] | undefined;
      const item = ui.createStatusBarItem();
      item.text = "$(loading~spin) Creating Library...";
      try {
        await requisitions.execute("showCreateLibraryDialog", {
          type: LibraryDialogType.CreateLibraryFrom,
          id: "createLibraryDialog",
          parameters: {},
          values: { schemaName: schema.caption, serverVersion: connection.details.version },
          backend: connection.backend,
          onCreated: ({ language, libraryName, schemaName }) => {
            const name = `${schemaName}.${libraryName}`;
            void ui.showInformationMessage(`${language} library ${name} succesfully created.`);
            changed = groupsOf(entry, schemaName, "libraries");
          },
        });
      } finally {
        // Also runs when the dialog request fails; the error itself goes on to the caller.
        item.dispose();
      }
      return changed;
    },
  },
];

async function designView(
  entry: CdmEntry,
  createView: boolean,
  read: () => Promise<JdvViewInfo>,
): Promise<readonly CdmEntry[] | undefined> {
  const { backend } = entry.connection!;
  let changed: CdmEntry[] | undefined;
  const fail = (reason: string) =>
    void ui.showErrorMessage(`Error while creating the duality view: ${reason}`);
  // Without a session the record would be one of empty texts.
  if (!backend.hasSession) {
    fail("The connection is not open.");
    return undefined;
  }
  try {
    // read() is awaited inside the try, so a failed request is reported like a failed dialog, and
    // no dialog opens.
    await requisitions.execute("showJdvObjectDialog", {
      jdvViewInfo: await read(),
      createView,
      backend,
      onCreated: (schema) => {
        // Uses the schema reported by the dialog, not that of the entry.
        changed = groupsOf(entry, schema, "views");
      },
    });
  } catch (error) {
    // Who has closed the connection meanwhile wants no view there.
    if (backend.hasSession) fail(errorText(error));
  }
  return changed;
}

/** The list that the new object belongs to: it can lie in another schema than the entry. */
function groupsOf(
  { connection }: CdmEntry,
  schema: string,
  group: "views" | "libraries",
): CdmEntry[] {
  // Matches the type as well as the caption, which is what the cast to SchemaEntry below relies
  // on.
  const found = connection
    ?.getChildren?.()
    .find(({ caption, type }) => type === CdmEntityType.Schema && caption === schema);
  // Without a connection, loaded children or a matching schema the list is empty, not undefined.
  return found ? [(found as SchemaEntry)[group]] : [];
}
