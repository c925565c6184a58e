import { quoteName } from "../pieces/translation";
import type { ServerSession } from "../session/server-session";
import { changeStructure } from "./structure";

/** Counts the forms in which a server's files were kept so far; `server.db` tells its own. */
const currentForm = 5;

/** Brings the files of a server to the form of today. Whatever an older one needs stands here. */
export function renewFiles(session: ServerSession): void {
  const { server } = session.parts;
  const isRenewed = () =>
    server.get<{ user_version: number }>("PRAGMA user_version")!.user_version >= currentForm;
  if (isRenewed()) return;
  server.alone(() => {
    if (isRenewed()) return;
    for (const { name } of session.connection.schemas.all()) dropFileTriggers(session, name);
    server.run(`PRAGMA user_version = ${currentForm}`);
  });
}

/** Up to form 4, SQLite ran the triggers. What they do is still known from their definitions. */
function dropFileTriggers(session: ServerSession, schema: string): void {
  const { database, schemas } = session.connection;
  const names = schemas
    .file(schema)
    .values("SELECT name FROM sqlite_schema WHERE type = 'trigger'")
    .flat();
  if (names.length === 0) return;
  changeStructure(session, schema, () => {
    for (const name of names) {
      database.exec(`DROP TRIGGER ${schemas.attach(schema)}.${quoteName(String(name))}`);
    }
  });
}
