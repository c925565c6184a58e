import { quoteName, type Translation } from "../../pieces/translation";
import type { ServerSession } from "../../session/server-session";
import { keyTexts } from "../../storage/table-text";
import type { TableDefinition } from "../../types/definitions";
import { changeStructure } from "../structure";
import { buildKeys, dropKeys } from "./build";

/** Counts the ways in which keys and triggers were kept so far. */
const currentWay = 5;

/** Gives the tables of an older server the keys that they would get today, once. */
export function renewTables(session: ServerSession): void {
  const { server } = session.parts;
  const isRenewed = () =>
    server.get<{ user_version: number }>("PRAGMA user_version")!.user_version >= currentWay;
  if (isRenewed()) return;
  server.alone(() => {
    if (isRenewed()) return;
    for (const { name } of session.connection.schemas.all()) renewIn(session, name);
    server.run(`PRAGMA user_version = ${currentWay}`);
  });
}

function renewIn(session: ServerSession, schema: string): void {
  const file = session.connection.schemas.file(schema);
  const known = new Set(file.values("SELECT sql FROM sqlite_schema WHERE type = 'index'").flat());
  const oldKeys = (t: Translation, table: TableDefinition) =>
    table.keys.filter((key) =>
      keyTexts(t, { ...table, keys: [key] }, "").some((text) => !known.has(text)),
    );
  dropFileTriggers(session, schema);
  for (const table of file.objects("table")) {
    const t = session.translation({ sql: "", parameters: [] }, schema);
    for (const key of oldKeys(t, table)) {
      const one = { ...table, keys: [key] };
      const renew = (lasting: Translation) => {
        dropKeys(session, schema, one);
        buildKeys(session, lasting, schema, one);
      };
      try {
        changeStructure(session, schema, renew, table.name);
      } catch {
        // Rows can be there that the key should have refused. It stays as it is.
      }
    }
  }
}

/** Older servers had SQLite run the triggers. What they do is still known from their definitions. */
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
