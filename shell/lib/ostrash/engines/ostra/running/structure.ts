import { serverError } from "../errors";
import type { Translation } from "../pieces/translation";
import type { LockTarget } from "../session/connection";
import { serverFailure } from "../session/failures";
import type { ServerSession } from "../session/server-session";
import { isSystemSchema } from "../types/names";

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

/** Runs changes of a schema's definitions and of its file together. */
export function changeStructure(
  session: ServerSession,
  schema: string,
  work: (t: Translation) => void,
  /** The table that changes, for which others may still have a use. */
  table = "",
): void {
  changeTogether(session, [{ schema, object: table }], () =>
    work(session.translation(undefined, schema)),
  );
}

/**
 * All that a statement changes of definitions happens or nothing of it, so changes within the work join
 * it. The functions that the files need then are remembered.
 */
export function changeTogether(
  session: ServerSession,
  targets: LockTarget[],
  work: () => void,
): void {
  const { flush, natives, schemas, written } = session.connection;
  if (schemas.isChanging) {
    work();
    return;
  }
  session.requireChanges();
  session.endTransaction();
  const patience = session.patienceBy("lock_wait_timeout");
  const names = new Set(targets.map(({ schema }) => schema));
  // Another schema may have to make room, which SQLite allows only between transactions.
  for (const name of names) schemas.attach(name);
  natives.used.clear();
  try {
    session.tableLocks.alone(targets, patience, () => {
      schemas.settle();
      schemas.changeDefinitions(names, () => {
        work();
        for (const name of names) {
          schemas.saveNatives(name, natives.used);
          flush.note(name);
          written.add(name);
        }
      });
    });
  } catch (error) {
    throw serverFailure(error);
  }
}
