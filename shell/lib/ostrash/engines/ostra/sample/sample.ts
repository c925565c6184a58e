import type { SampleConnection } from "../../engine";
import { openSession } from "../running";
import { globalPrivileges, sampleUser } from "../session/accounts";
import { toSqlite } from "../session/natives";
import type { ServerSession, SessionParts } from "../session/server-session";
import { shopData } from "./shop-data";
import { shopObjects, shopTables } from "./shop-schema";

const sampleSchema = "shop";

/**
 * What a new user finds in the catalogue. The account has no password: the server has no network
 * door, and its files are open to this user alone.
 */
export const sampleConnection: SampleConnection = {
  caption: "Sample Shop",
  description: "The Ostra server that comes with this program, with some data to try things on",
  options: {
    scheme: "ostra",
    host: "localhost",
    port: 3306,
    user: sampleUser,
    schema: sampleSchema,
  },
  password: "",
};

/** Gives a new server its first account and a schema to look at. Later starts find them there. */
export function makeSample(parts: Omit<SessionParts, "account">): void {
  const { server, accounts } = parts;
  const isNew = () => server.get("SELECT 1 FROM accounts LIMIT 1") === undefined;
  if (!isNew()) return;
  server.alone(() => {
    if (!isNew()) return;
    const name = { user: sampleUser, host: "localhost" };
    accounts.create(name, {});
    const account = accounts.find(name)!;
    account.globalPrivileges = [...Object.keys(globalPrivileges), "GRANT OPTION"];
    accounts.save(account);
    fill(openSession({ ...parts, account }));
  });
}

function fill(session: ServerSession): void {
  const run = (sql: string) => session.execute(sql);
  try {
    run(`CREATE DATABASE ${sampleSchema}`);
    run(`USE ${sampleSchema}`);
    shopTables.forEach(run);
    insertRows(session);
    shopObjects.forEach(run);
  } finally {
    session.close();
  }
}

/** The rows have the form of the files already, so they need not pass through the dialect. */
function insertRows({ connection }: ServerSession): void {
  const schema = connection.schemas.attach(sampleSchema);
  connection.atomically([{ schema: sampleSchema, object: "" }], () => {
    for (const { table, columns, rows } of shopData()) {
      const places = columns.map(() => "?").join(", ");
      const insert = connection.database.prepare(
        `INSERT INTO ${schema}.${table} (${columns.join(", ")}) VALUES (${places})`,
      );
      for (const row of rows) {
        insert.run(row.map(toSqlite));
      }
    }
  });
}
