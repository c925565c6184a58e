import { serverError } from "../errors";
import { type FoundTable, quoteName, quoteText, type StoredTable } from "../pieces/translation";
import type { ColumnType, Value } from "../types/column-type";
import type { TableDefinition } from "../types/definitions";
import { fromSqlite, toSqlite } from "./natives";
import type { ServerSession } from "./server-session";

export type Row = Record<string, Value | undefined>;

/** One of the tables that the server fills when somebody reads them. */
export interface SystemTable {
  /** Names with their types: "TABLE_NAME, TABLE_ROWS bigint". A "~" stands for a blank in a name. */
  columns: string;
  rows(session: ServerSession): Row[];
  /** What takes long to find out, and is found only for rows that a statement reads it of. */
  measured?: Measured;
  /** Answers the same text as long as the rows would be the same. */
  version?(session: ServerSession): string;
  isView?: boolean;
}

export interface Measured {
  /** The columns that tell which row it is. */
  by: string[];
  /** What measures each column. Called for each statement, which measures nothing twice. */
  start(session: ServerSession): Record<string, (...by: Value[]) => Value | undefined>;
}

export type SystemSchema = Record<string, SystemTable>;

/** Any name, as a list of columns takes it. */
export const listedName = (name: string) =>
  name.replace(/[ ,~%]/g, (character) => `%${character.charCodeAt(0).toString(16)}`);

export const readName = (listed: string) => decodeURIComponent(listed.replace(/~/g, " "));

const columnTypes: Record<string, ColumnType> = {
  text: { name: "varchar", length: 255, charset: "utf8mb3", collation: "utf8mb3_general_ci" },
  longtext: { name: "longtext", charset: "utf8mb3", collation: "utf8mb3_general_ci" },
  bigint: { name: "bigint" },
  unsigned: { name: "bigint", unsigned: true },
  int: { name: "int" },
  double: { name: "double" },
  datetime: { name: "datetime" },
  timestamp: { name: "timestamp", length: 6 },
  json: { name: "json" },
  decimal: { name: "decimal", length: 24, scale: 4 },
};

const definitions = new WeakMap<SystemTable, TableDefinition>();

export function systemDefinition(
  schema: string,
  name: string,
  table: SystemTable,
): TableDefinition {
  let definition = definitions.get(table);
  if (!definition) {
    const columns = table.columns.split(",").map((column) => {
      const [columnName, type = "text"] = column.trim().split(" ");
      return {
        name: readName(columnName),
        type: columnTypes[type],
        nullable: true,
        comment: "",
      };
    });
    definition = {
      name,
      columns,
      keys: [],
      foreignKeys: [],
      checks: [],
      engine: schema === "performance_schema" ? "PERFORMANCE_SCHEMA" : "MEMORY",
      charset: "utf8mb3",
      collation: "utf8mb3_general_ci",
      comment: "",
      options: [],
      createdAt: "",
    };
    definitions.set(table, definition);
  }
  // Two tables can be alike but for their names.
  return definition.name === name ? definition : { ...definition, name };
}

/** Keeps the server's own tables as real ones in memory, so that SQLite can join and search them. */
export class SystemTables {
  /** Tables that exist, by schema and name, with the version of their rows. */
  private readonly filled = new Map<string, string>();
  /** By schema and table: what measures columns for the running statement. */
  private readonly measures = new Map<string, ReturnType<Measured["start"]>>();
  /** Rows for one statement only, as SHOW … WHERE needs them. */
  private offered?: SystemTable;

  constructor(private readonly session: ServerSession) {
    // SQLite asks also while it takes the rows, and forgets the answer.
    const measure = (table: string, column: string, ...by: unknown[]) =>
      toSqlite(this.measures.get(table)?.[column](...by.map(fromSqlite)));
    const { database } = session.connection;
    database.function("ostra_measured", { deterministic: true, varargs: true }, measure);
  }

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
    const tables = this.session.above.systemSchemas()[schema];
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

  /** Brings a table's rows up to date before a statement reads them. */
  fill(schema: string, name: string): void {
    const [known, source] = this.lookUp(schema, name);
    const key = `${schema}.${known}`;
    const measures = source.measured?.start(this.session);
    this.measures.delete(key);
    this.refill(schema, known, source, Object.keys(measures ?? {}));
    if (measures) this.measures.set(key, measures);
  }

  private refill(schema: string, name: string, source: SystemTable, measured: string[]): void {
    const { session } = this;
    const { database } = session.connection;
    const table = this.find(schema, name) as StoredTable;
    const key = `${schema}.${name}`;
    const version = source.version?.(session) ?? "";
    if (version !== "" && this.filled.get(key) === version) return;
    const { columns } = table.definition;
    const list = columns.map((column) => {
      if (!measured.includes(column.name)) return columnText(column);
      const values = [key, column.name].map(quoteText).concat(source.measured!.by.map(quoteName));
      return `${columnText(column)} AS (ostra_measured(${values.join(", ")}))`;
    });
    database.exec(`CREATE TABLE IF NOT EXISTS ${table.sql} (${list}); DELETE FROM ${table.sql}`);
    const names = columns.map((column) => column.name).filter((one) => !measured.includes(one));
    const insert = database.prepare(
      `INSERT INTO ${table.sql} (${names.map(quoteName)}) VALUES (${names.map(() => "?")})`,
    );
    const rows = source.rows(session);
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
