import { serverError } from "../errors";
import { toSqlite } from "../session/natives";
import type { ServerSession } from "../session/server-session";
import { type FoundTable, quoteName } from "../translating/translation";
import type { ColumnType } from "../types/column-type";
import { informationTables } from "./information-schema";
import { accountTables } from "./ostra-schema";
import { performanceTables } from "./performance-schema";
import { sysTables } from "./sys-schema";
import { type Row, type SystemSchema, type SystemTable, systemDefinition } from "./system-table";
import { taskTables } from "./tasks-schema";

/** The server's own tables by schema. A function, since some of them list the others. */
export function systemSchemaTables(): Record<string, SystemSchema> {
  return {
    information_schema: informationTables,
    ostra: accountTables,
    ostra_tasks: taskTables,
    performance_schema: performanceTables,
    sys: sysTables,
  };
}

/** Keeps the server's own tables as real ones in memory, so that SQLite can join and search them. */
export class SystemTables {
  /** Tables that exist, by schema and name, with the version of their rows. */
  private readonly filled = new Map<string, string>();
  /** Rows for one statement only, as SHOW … WHERE needs them. */
  private offered?: SystemTable;

  constructor(private readonly session: ServerSession) {}

  find(schema: string, name: string): FoundTable {
    const [known, table] = this.lookUp(schema, name);
    const definition = systemDefinition(schema, known, table);
    return { kind: "table", schema, sql: `${this.attach(schema)}.${quoteName(known)}`, definition };
  }

  /** A schema that had to make room for others comes back without its tables. */
  private attach(schema: string): string {
    const { sql, isNew } = this.session.connection.schemas.attachMemory(schema);
    if (!isNew) return sql;
    for (const key of this.filled.keys()) {
      if (key.startsWith(`${schema}.`)) this.filled.delete(key);
    }
    return sql;
  }

  private lookUp(schema: string, name: string): [string, SystemTable] {
    if (name === "~show" && this.offered) return [name, this.offered];
    const tables = systemSchemaTables()[schema];
    const known = Object.keys(tables).find((one) => one.toLowerCase() === name.toLowerCase());
    if (!known) throw serverError("unknownTableName", schema, name);
    return [known, tables[known]];
  }

  /** Makes rows readable as a table of the information schema. */
  offer(columns: string, rows: Row[]): void {
    this.offered = { columns, rows: () => rows };
    const sql = this.attach("information_schema");
    this.session.connection.database.exec(`DROP TABLE IF EXISTS ${sql}."~show"`);
    this.filled.delete("information_schema.~show");
  }

  /**
   * Brings a table's rows up to date before a statement reads them. With the statement's text, what
   * it does not name is left out where finding it out takes long.
   */
  fill(schema: string, name: string, sql?: string): void {
    const { session } = this;
    const { database } = session.connection;
    const table = this.find(schema, name) as FoundTable & { kind: "table" };
    const [known, source] = this.lookUp(schema, name);
    const key = `${schema}.${known}`;
    const version = source.version?.(session) ?? "";
    if (version !== "" && this.filled.get(key) === version) return;
    const names = table.definition.columns.map((column) => column.name);
    const list = table.definition.columns.map(columnText).join(", ");
    database.exec(`CREATE TABLE IF NOT EXISTS ${table.sql} (${list}); DELETE FROM ${table.sql}`);
    // Counting rows needs none of their values.
    const everything = sql === undefined || sql.replace(/\bcount\(\s*\*\s*\)/gi, "").includes("*");
    const asked = (column: string) => everything || new RegExp(`\\b${column}\\b`, "i").test(sql);
    const insert = database.prepare(
      `INSERT INTO ${table.sql} VALUES (${names.map(() => "?").join(", ")})`,
    );
    const rows = source.rows(session, asked);
    const write = () => {
      for (const row of rows) {
        insert.run(names.map((column) => toSqlite(row[column])));
      }
    };
    if (session.connection.inTransaction) {
      write();
    } else {
      database.transaction(write)();
    }
    // A rollback would empty the table again, so what is filled within a transaction does not last.
    this.filled.set(key, session.connection.inTransaction ? "" : version);
  }
}

function columnText({ name, type }: { name: string; type: ColumnType }): string {
  const isText = ["varchar", "longtext"].includes(type.name);
  return `${quoteName(name)} ${isText ? "TEXT COLLATE NOCASE" : ""}`;
}
