import { serverError } from "../errors";
import type { StatementOf } from "../reading/statement";
import type { ServerSession } from "../session/server-session";

export function begin(
  session: ServerSession,
  { readOnly, snapshot }: Pick<StatementOf<"begin">, "readOnly" | "snapshot">,
): void {
  unlockTables(session);
  session.begin(readOnly);
  // A file's state is fixed when it is first read.
  if (snapshot) session.connection.schemas.readAttached();
}

export function end(session: ServerSession, { kind, chain }: StatementOf<"commit">): void {
  const { readOnlyTransaction } = session;
  if (kind === "commit") {
    session.connection.commit(true);
  } else {
    session.connection.rollback();
  }
  if (chain) {
    session.begin(readOnlyTransaction);
  }
}

const missing = (name: string) => serverError("unknownRoutine", "SAVEPOINT", name);

export function savepoint(
  session: ServerSession,
  { kind, name }: { kind: "savepoint" | "rollback to" | "release"; name: string },
): void {
  const { database, inTransaction, savepoints } = session.connection;
  session.connection.requireKept();
  session.enterTransaction();
  if (!inTransaction && !database.inTransaction) {
    // Without a transaction the savepoint ends with its own statement.
    if (kind !== "savepoint") throw missing(name);
    return;
  }
  const known = savepoints.lastIndexOf(name.toLowerCase());
  if (kind === "savepoint") {
    // An older one of the same name is forgotten, while those between them stay.
    if (known >= 0) savepoints[known] = "";
    savepoints.push(name.toLowerCase());
    database.exec(`SAVEPOINT "point ${savepoints.length - 1}"`);
    return;
  }
  if (known < 0) throw missing(name);
  database.exec(`${kind === "release" ? "RELEASE" : "ROLLBACK TO"} "point ${known}"`);
  savepoints.length = kind === "release" ? known : known + 1;
}

export function lockTables(session: ServerSession, { tables }: StatementOf<"lock tables">): void {
  unlockTables(session);
  session.endTransaction();
  session.tableLocks.lock(
    tables.map(({ table, write }) => {
      const found = session.translation().table(table);
      return { schema: found.schema, object: found.definition.name, write };
    }),
  );
}

export function unlockTables(session: ServerSession): void {
  if (session.tableLocks.isLocking) {
    session.endTransaction();
    session.tableLocks.unlock();
  }
}
