import type { CdmEntry } from "./cdm-entry";
import {
  type CreateScriptOptions,
  createScript,
  createStatementQuery,
  dropStatement,
} from "./object-statements";

/** The statement that makes an object, as its database knows it. */
export async function createObjectScript(
  entry: CdmEntry,
  options?: CreateScriptOptions,
): Promise<string> {
  const { column, sql } = createStatementQuery(entry);
  const result = await entry.connection?.backend.executeService(sql);
  const statement = result?.rows?.[0]?.[column];
  if (!statement) throw new Error("Failed to get CREATE statement.");
  return createScript(entry, String(statement), options);
}

/** Deletes what the entry stands for. The entry itself stays. */
export async function dropObject(entry: CdmEntry): Promise<void> {
  const { caption, connection } = entry;
  const result = await connection?.backend.executeService(dropStatement(entry));
  if (!connection || !result) throw new Error(`The connection of ${caption} is not open.`);
  connection.hasNamesAtStake ||= connection.backend.session.inTransaction;
}
