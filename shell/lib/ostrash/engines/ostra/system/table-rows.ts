import { quoteName } from "../pieces/translation";
import type { ServerSession } from "../session/server-session";
import type { Measured, Row } from "../session/system-tables";
import type { SchemaFile } from "../storage/schema-file";
import { describeType, type Value } from "../types/column-type";
import type { ColumnDefinition, KeyDefinition, TableDefinition } from "../types/definitions";
import { isSystemSchema } from "../types/names";
import { plainDefault } from "../types/table-statement";
import { eachSchema, eachTable, eachView, type Listed, typeColumns } from "./schema-objects";

interface Sizes {
  data: number;
  indexes: number;
}

const pageSize = 4096;

/** Reads the size of each table from the pages of its file. */
function tableSizes(file: SchemaFile): Map<string, Sizes> {
  const sizes = new Map<string, Sizes>();
  // Joined by SQLite, the pages would be looked through anew for each table.
  const indexes = "SELECT name, tbl_name FROM sqlite_schema WHERE type = 'index'";
  const tables = new Map(file.values(indexes) as [string, string][]);
  const pages = file.values("SELECT name, pgsize FROM dbstat WHERE aggregate = true");
  for (const [name, bytes] of pages as [string, bigint][]) {
    const table = tables.get(name) ?? name;
    const size = sizes.get(table) ?? { data: 0, indexes: 0 };
    size[name === table ? "data" : "indexes"] += Number(bytes);
    sizes.set(table, size);
  }
  return sizes;
}

/** By the names of the tables, how far their columns have counted. */
function countedNumbers(file: SchemaFile): Map<string, bigint> {
  const list = "SELECT 1 FROM sqlite_schema WHERE name = 'sqlite_sequence'";
  const isThere = file.values(list).length > 0;
  return new Map(
    isThere ? (file.values("SELECT name, seq FROM sqlite_sequence") as [string, bigint][]) : [],
  );
}

export function nextNumber(
  file: SchemaFile,
  { name, columns }: TableDefinition,
  numbers = countedNumbers,
): number | undefined {
  const counts = columns.some((column) => column.autoIncrement);
  return counts ? Number(numbers(file).get(name) ?? 0) + 1 : undefined;
}

/** Reads something of a file when it is first asked for. */
function once<T>(read: (file: SchemaFile) => T): (file: SchemaFile) => T {
  const known = new Map<SchemaFile, T>();
  return (file) => {
    if (!known.has(file)) known.set(file, read(file));
    return known.get(file)!;
  };
}

export const measuredOfTables: Measured = {
  by: ["TABLE_SCHEMA", "TABLE_NAME", "TABLE_TYPE"],
  start(session) {
    const sizes = once(tableSizes);
    const sizeOf = (file: SchemaFile, name: string) =>
      sizes(file).get(name) ?? { data: pageSize, indexes: 0 };
    const numbers = once(countedNumbers);
    let last: { table: string; rows: number } | undefined;
    const rowsOf = (file: SchemaFile, name: string) => {
      const table = `${file.path} ${name}`;
      if (last?.table !== table) {
        const [[rows]] = file.values(`SELECT count(*) FROM ${quoteName(name)}`);
        last = { table, rows: Number(rows) };
      }
      return last.rows;
    };
    /** The server's own tables have no size, and views have nothing. */
    const ofTable =
      (measure: (file: SchemaFile, name: string) => number | undefined, ofOwn: Value = null) =>
      (schema: Value, name: Value, type: Value) => {
        const file = fileOf(session, String(schema));
        if (!file) return ofOwn;
        return type === "VIEW" ? null : measure(file, String(name));
      };
    const averageOf = (file: SchemaFile, name: string) =>
      rowsOf(file, name) && Math.round(sizeOf(file, name).data / rowsOf(file, name));
    return {
      TABLE_ROWS: ofTable(rowsOf),
      AVG_ROW_LENGTH: ofTable(averageOf, 0),
      DATA_LENGTH: ofTable((file, name) => sizeOf(file, name).data, 0),
      INDEX_LENGTH: ofTable((file, name) => sizeOf(file, name).indexes, 0),
      AUTO_INCREMENT: ofTable((file, name) =>
        nextNumber(file, file.committedTable(name)!, numbers),
      ),
    };
  },
};

/** Absent for the server's own schemas, which lie in no file. */
const fileOf = ({ connection }: ServerSession, schema: string) =>
  isSystemSchema(schema) ? undefined : connection.schemas.file(schema);

export function tableRows(session: ServerSession): Row[] {
  const tables = eachTable(session).map(
    ({ schema, table, file }): Row => ({
      TABLE_CATALOG: "def",
      TABLE_SCHEMA: schema,
      TABLE_NAME: table.name,
      TABLE_TYPE:
        file || schema === "ostra" || schema === "performance_schema"
          ? "BASE TABLE"
          : schema === "sys" || schema === "ostra_tasks"
            ? "VIEW"
            : "SYSTEM VIEW",
      ENGINE: schema === "sys" || schema === "ostra_tasks" ? null : table.engine,
      VERSION: 10,
      ROW_FORMAT: file ? "Dynamic" : null,
      MAX_DATA_LENGTH: 0,
      DATA_FREE: 0,
      CREATE_TIME: table.createdAt ? session.timeHere(table.createdAt) : null,
      TABLE_COLLATION: table.collation,
      CREATE_OPTIONS:
        table.options.join(" ").toLowerCase() + (table.partitions ? " partitioned" : ""),
      TABLE_COMMENT: table.comment,
    }),
  );
  const views = eachSchema(session, ({ name }, file) =>
    file.names("view").map((view) => ({
      TABLE_CATALOG: "def",
      TABLE_SCHEMA: name,
      TABLE_NAME: view,
      TABLE_TYPE: "VIEW",
      TABLE_COMMENT: "VIEW",
    })),
  );
  return [...tables, ...views];
}

export function extraOf(column: ColumnDefinition): string {
  return [
    column.autoIncrement && "auto_increment",
    (column.default?.kind === "expression" || column.default?.kind === "now") &&
      "DEFAULT_GENERATED",
    column.updatedNow &&
      `on update CURRENT_TIMESTAMP${column.type.length ? `(${column.type.length})` : ""}`,
    column.generated && (column.generated.stored ? "STORED GENERATED" : "VIRTUAL GENERATED"),
    column.invisible && "INVISIBLE",
  ]
    .filter(Boolean)
    .join(" ");
}

export function keyOf(column: string, keys: KeyDefinition[]): string {
  const leads = (key: KeyDefinition) => key.parts[0]?.column === column;
  const primary = keys.find((key) => key.name === "PRIMARY");
  if (primary?.parts.some((part) => part.column === column)) return "PRI";
  if (keys.some((key) => key.unique && key.parts.length === 1 && leads(key))) return "UNI";
  return keys.some(leads) ? "MUL" : "";
}

export function columnRows(session: ServerSession): Row[] {
  const views = eachView(session).map((view) => ({ ...view, table: { ...view.table, keys: [] } }));
  return [...eachTable(session), ...views].flatMap(({ schema, table }) => {
    const part = isSystemSchema(schema) ? undefined : session.rights.knownPart(schema, table.name);
    const isSeen = (column: string) => part?.knows(column) ?? true;
    const rows = table.columns.map((column, index) => ({
      TABLE_CATALOG: "def",
      TABLE_SCHEMA: schema,
      TABLE_NAME: table.name,
      COLUMN_NAME: column.name,
      ORDINAL_POSITION: index + 1,
      COLUMN_DEFAULT: plainDefault(column.default),
      IS_NULLABLE: column.nullable ? "YES" : "NO",
      ...typeColumns(column.type),
      COLUMN_TYPE: describeType(column.type),
      COLUMN_KEY: keyOf(column.name, table.keys),
      EXTRA: extraOf(column),
      PRIVILEGES: "select,insert,update,references",
      COLUMN_COMMENT: column.comment,
      GENERATION_EXPRESSION: column.generated?.expression.text ?? "",
    }));
    return rows.filter((row) => isSeen(row.COLUMN_NAME));
  });
}

export const measuredOfKeys: Measured = {
  by: ["TABLE_SCHEMA", "TABLE_NAME", "INDEX_NAME", "SEQ_IN_INDEX"],
  start: (session) => ({
    CARDINALITY(schema, table, key, place) {
      const file = fileOf(session, String(schema));
      const found = file?.committedTable(String(table));
      return found && cardinality(file!, found, String(key), Number(place));
    },
  }),
};

export const keyRows = (session: ServerSession) => eachTable(session).flatMap(keyRowsOf);

export function keyRowsOf({ schema, table }: Omit<Listed, "file">): Row[] {
  return table.keys.flatMap((key) =>
    key.parts.map((part, index) => ({
      TABLE_CATALOG: "def",
      TABLE_SCHEMA: schema,
      TABLE_NAME: table.name,
      NON_UNIQUE: Number(!key.unique),
      INDEX_SCHEMA: schema,
      INDEX_NAME: key.name,
      SEQ_IN_INDEX: index + 1,
      COLUMN_NAME: part.column ?? null,
      COLLATION: key.kind === "FULLTEXT" ? null : part.descending ? "D" : "A",
      SUB_PART: part.length ?? null,
      NULLABLE: table.columns.find((column) => column.name === part.column)?.nullable ? "YES" : "",
      INDEX_TYPE: key.kind,
      COMMENT: "",
      INDEX_COMMENT: key.comment,
      IS_VISIBLE: key.invisible ? "NO" : "YES",
      EXPRESSION: part.expression?.text ?? null,
    })),
  );
}

/** How many values a key has, up to one of its columns. Counting them reads all of it. */
export function cardinality(
  file: SchemaFile,
  table: TableDefinition,
  name: string,
  place: number,
): number {
  const key = table.keys.find((one) => one.name === name)!;
  const parts = key.parts.slice(0, place).map((part) => part.column);
  const whole = key.unique && parts.length === key.parts.length;
  const columns = parts.filter((part) => part !== undefined).map(quoteName);
  const from = `FROM ${quoteName(table.name)}`;
  const sql =
    whole || columns.length === 0
      ? `SELECT count(*) ${from}`
      : `SELECT count(*) FROM (SELECT DISTINCT ${columns.join(", ")} ${from})`;
  return Number(file.values(sql)[0][0]);
}

export function constraintRows(session: ServerSession): Row[] {
  return eachTable(session).flatMap(({ schema, table }) => {
    const row = (name: string, type: string, enforced = true) => ({
      CONSTRAINT_CATALOG: "def",
      CONSTRAINT_SCHEMA: schema,
      CONSTRAINT_NAME: name,
      TABLE_SCHEMA: schema,
      TABLE_NAME: table.name,
      CONSTRAINT_TYPE: type,
      ENFORCED: enforced ? "YES" : "NO",
    });
    return [
      ...table.keys
        .filter((key) => key.unique)
        .map((key) => row(key.name, key.name === "PRIMARY" ? "PRIMARY KEY" : "UNIQUE")),
      ...table.foreignKeys.map((key) => row(key.name, "FOREIGN KEY")),
      ...table.checks.map((check) => row(check.name, "CHECK", check.enforced)),
    ];
  });
}

export function keyUsageRows(session: ServerSession): Row[] {
  return eachTable(session).flatMap(({ schema, table }) => {
    const row = (name: string, column: string, index: number) => ({
      CONSTRAINT_CATALOG: "def",
      CONSTRAINT_SCHEMA: schema,
      CONSTRAINT_NAME: name,
      TABLE_CATALOG: "def",
      TABLE_SCHEMA: schema,
      TABLE_NAME: table.name,
      COLUMN_NAME: column,
      ORDINAL_POSITION: index + 1,
    });
    return [
      ...table.keys
        .filter((key) => key.unique)
        .flatMap((key) => key.parts.map((part, index) => row(key.name, part.column ?? "", index))),
      ...table.foreignKeys.flatMap((key) =>
        key.columns.map((column, index) => ({
          ...row(key.name, column, index),
          POSITION_IN_UNIQUE_CONSTRAINT: index + 1,
          REFERENCED_TABLE_SCHEMA: schema,
          REFERENCED_TABLE_NAME: key.table.name,
          REFERENCED_COLUMN_NAME: key.referencedColumns[index],
        })),
      ),
    ];
  });
}

export function referenceRows(session: ServerSession): Row[] {
  return eachTable(session).flatMap(({ schema, table }) =>
    table.foreignKeys.map((key) => ({
      CONSTRAINT_CATALOG: "def",
      CONSTRAINT_SCHEMA: schema,
      CONSTRAINT_NAME: key.name,
      UNIQUE_CONSTRAINT_CATALOG: "def",
      UNIQUE_CONSTRAINT_SCHEMA: schema,
      UNIQUE_CONSTRAINT_NAME: "PRIMARY",
      MATCH_OPTION: "NONE",
      UPDATE_RULE: key.onUpdate,
      DELETE_RULE: key.onDelete,
      TABLE_NAME: table.name,
      REFERENCED_TABLE_NAME: key.table.name,
    })),
  );
}
