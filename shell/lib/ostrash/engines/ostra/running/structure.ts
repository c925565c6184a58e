import { serverError } from "../errors";
import { serverFailure } from "../session/failures";
import type { ServerSession } from "../session/server-session";
import { isSystemSchema } from "../storage/schemas";
import type { Translation } from "../translating/translation";

/** Checks the schema of a new or changed object and answers its name as it is written. */
export function schemaForChange(session: ServerSession, name: { schema?: string }): string {
  const schema = session.schemaOf(name);
  if (isSystemSchema(schema)) {
    throw serverError("accessDeniedToSchema", session.parts.account.user, "localhost", schema);
  }
  const row = session.connection.schemas.find(schema);
  if (!row) throw serverError("unknownSchema", schema);
  if (row.readOnly) throw serverError("readOnly", `READ ONLY option of schema ${schema}`);
  return row.name;
}

/** Runs changes of definitions and files together, and remembers the functions that they need. */
export function changeStructure(
  session: ServerSession,
  schema: string,
  work: (t: Translation) => void,
  /** The table that changes, for which others may still have a use. */
  table = "",
): void {
  const { connection } = session;
  session.requireChanges();
  session.endTransaction();
  const patience = Number(session.settings.get("", "lock_wait_timeout"));
  // Another schema may have to make room, which SQLite allows only between transactions.
  connection.schemas.attach(schema);
  connection.natives.used.clear();
  const t = session.translation({ sql: "", parameters: [] }, schema);
  try {
    session.tableLocks.alone({ schema, object: table }, patience, () => {
      connection.schemas.settle();
      work(t);
      connection.schemas.saveNatives(schema, connection.natives.used);
      connection.flush.note(schema);
    });
  } catch (error) {
    throw serverFailure(error);
  }
}
