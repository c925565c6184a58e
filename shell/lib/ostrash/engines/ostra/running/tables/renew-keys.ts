import type { ServerSession } from "../../session/server-session";
import { keyTexts } from "../../storage/table-text";
import type { Translation } from "../../translating/translation";
import type { TableDefinition } from "../../types/definitions";
import { changeStructure } from "../structure";
import { buildKeys, dropKeys } from "./build";

/** Counts the ways in which keys were kept so far. */
const currentWay = 2;

/** Gives the tables of an older server the keys that queries look for today, once. */
export function renewKeys(session: ServerSession): void {
  const { server } = session.parts;
  const isRenewed = () =>
    server.get<{ user_version: number }>("PRAGMA user_version")!.user_version >= currentWay;
  if (isRenewed()) return;
  server.alone(() => {
    if (isRenewed()) return;
    for (const { name } of session.connection.schemas.all()) renewKeysIn(session, name);
    server.run(`PRAGMA user_version = ${currentWay}`);
  });
}

function renewKeysIn(session: ServerSession, schema: string): void {
  const file = session.connection.schemas.file(schema);
  const known = new Set(file.values("SELECT sql FROM sqlite_schema WHERE type = 'index'").flat());
  const oldKeys = (t: Translation, table: TableDefinition) =>
    table.keys.filter((key) =>
      keyTexts(t, { ...table, keys: [key] }, "").some((text) => !known.has(text)),
    );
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
