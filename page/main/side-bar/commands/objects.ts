import { DialogHost, Settings } from "../../../app";
import type { TreeCommand } from "../../../app/commands/commands";
import { CdmEntityType, dbObjectTypeNames } from "../../../app/entries/entity-types";
import { DBType, DialogResponseClosure, DialogType, quoteIdentifier, ui } from "../../../base";
import { requisitions } from "../../../messaging";
import type { CdmEntry } from "../../connections/tree/cdm-entry";
import { dropObject } from "../../connections/tree/object-scripts";
import { qualifiedName } from "../../connections/tree/object-statements";
import type { ColumnEntry } from "../../connections/tree/schema-objects";
import { symbolsOf } from "../../editor/symbols/dynamic-symbol-table";

const isSqlite = ({ connection }: CdmEntry) => connection?.details.dbType === DBType.Sqlite;

/** What can be done with the objects of a schema. */
export const objectCommands: readonly TreeCommand<CdmEntry>[] = [
  {
    id: "vyr.selectRows",
    title: "Select Rows",
    run: async (entry) => {
      const { connection } = entry;
      const code = selectStatement(entry, Settings.get("dbEditor.upperCaseKeywords", true));
      if (connection) await requisitions.execute("editorRunCode", { connection, code });
      return undefined;
    },
  },
  {
    id: "vyr.dropDbEntity",
    title: "Drop Object",
    failure: "Error dropping the object:",
    isEnabled: (entry) => !(isSqlite(entry) && entry.type === CdmEntityType.Schema),
    run: dropAfterAsking,
  },
];

export function selectStatement(entry: CdmEntry, upperCase: boolean): string {
  const [select, from] = upperCase ? ["SELECT", "FROM"] : ["select", "from"];
  if (entry.type !== CdmEntityType.Column) return `${select} * ${from} ${qualifiedName(entry)}`;
  const { schema, table } = entry as ColumnEntry;
  const owner = `${quoteIdentifier(schema)}.${quoteIdentifier(table)}`;
  return `${select} ${qualifiedName(entry)} ${from} ${owner}`;
}

async function dropAfterAsking(entry: CdmEntry): Promise<readonly CdmEntry[] | undefined> {
  const { caption, connection, parent, type } = entry;
  // A foreign key has no word of its own in a DROP statement.
  const kind = dbObjectTypeNames.get(type) || "foreign key";
  const { closure } = await DialogHost.showDialog({
    id: "dropItem",
    type: DialogType.Confirm,
    parameters: {
      title: "Confirmation",
      prompt: `Do you want to drop the ${kind} ${caption}? This operation cannot be reverted!`,
      accept: `Drop ${caption}`,
      refuse: "No",
      default: "No",
    },
  });
  if (closure !== DialogResponseClosure.Accept) return undefined;
  await dropObject(entry);
  if (connection) symbolsOf(connection.backend).clear();
  void ui.showInformationMessage(`The object ${caption} has been dropped successfully.`);
  // The lists tell what is left; nothing is taken out of them by hand.
  if (type !== CdmEntityType.Schema || !connection) return parent && [parent];
  return [connection];
}
