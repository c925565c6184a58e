import { EntityType } from "../../app/entries/entity-types";
import type { ConnectionPage } from "../../main/documents/open-document";
import { reformatSQL } from "../../main/editor/services/reformat";
import { requisitions } from "../../messaging";

/** Shows a statement of the server in a new script of the connection, laid out as the user has set. */
export async function openSql(
  { connection }: ConnectionPage,
  sql: string,
  caption: string,
): Promise<void> {
  const text = await reformatSQL(sql, connection.details.sqlMode).catch(() => sql);
  await requisitions.execute("openDocument", {
    connection: connection.details,
    documentDetails: { type: EntityType.Script, caption, language: "ostra", content: { text } },
  });
}
