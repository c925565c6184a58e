import type { ServerSession } from "../session/server-session";
import type { SchemaFile } from "../storage/schema-file";
import { isSystemSchema } from "../storage/schemas";
import { quoteName } from "../translating/translation";
import { describeType } from "../types/column-type";
import type { ColumnDefinition, KeyDefinition, TableDefinition } from "../types/definitions";
import { eachSchema, eachTable, eachView, type Listed, typeColumns } from "./schema-objects";
import type { Row } from "./system-table";
import { plainDefault } from "./table-statement";

interface Sizes {
  rows: number;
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
    const size = sizes.get(table) ?? { rows: 0, data: 0, indexes: 0 };
    size[name === table ? "data" : "indexes"] += Number(bytes);
    sizes.set(table, size);
  }
  return sizes;
}

export function nextNumber(
  file: SchemaFile,
  { name, columns }: TableDefinition,
): number | undefined {
  if (!columns.some((column) => column.autoIncrement)) return undefined;
  const hasList =
    file.values("SELECT 1 FROM sqlite_schema WHERE name = 'sqlite_sequence'").length > 0;
  const [row] = hasList ? file.values("SELECT seq FROM sqlite_sequence WHERE name = ?", name) : [];
  return Number(row?.[0] ?? 0) + 1;
}

const sizeColumns = ["data_length", "index_length", "avg_row_length", "data_free"];

export function tableRows(session: ServerSession, asked: (column: string) => boolean): Row[] {
  const needsSizes = sizeColumns.some(asked);
  const sizes = new Map<SchemaFile, Map<string, Sizes>>();
  const tables = eachTable(session).map(({ schema, table, file }): Row => {
    if (file && needsSizes && !sizes.has(file)) {
      sizes.set(file, tableSizes(file));
    }
    const size = file && sizes.get(file)?.get(table.name);
    const count =
      file && (asked("table_rows") || asked("avg_row_length"))
        ? Number(file.values(`SELECT count(*) FROM ${quoteName(table.name)}`)[0][0])
        : 0;
    return {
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
      TABLE_ROWS: file ? count : null,
      AVG_ROW_LENGTH: size && count > 0 ? Math.round(size.data / count) : 0,
      DATA_LENGTH: size ? size.data : needsSizes && file ? pageSize : 0,
      MAX_DATA_LENGTH: 0,
      INDEX_LENGTH: size?.indexes ?? 0,
      DATA_FREE: 0,
      AUTO_INCREMENT: file && asked("auto_increment") ? nextNumber(file, table) : undefined,
      CREATE_TIME: table.createdAt ? session.timeHere(table.createdAt) : null,
      TABLE_COLLATION: table.collation,
      CREATE_OPTIONS:
        table.options.join(" ").toLowerCase() + (table.partitions ? " partitioned" : ""),
      TABLE_COMMENT: table.comment,
    };
  });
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

export function keyRows(session: ServerSession, asked: (column: string) => boolean): Row[] {
  return eachTable(session).flatMap((table) => keyRowsOf(table, asked("cardinality")));
}

/** Counting the values of a key reads all of it. */
export function keyRowsOf({ schema, table, file }: Listed, isCounted = true): Row[] {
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
      CARDINALITY: file && isCounted ? cardinality(file, table, key, index) : null,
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

function cardinality(
  file: SchemaFile,
  table: TableDefinition,
  key: KeyDefinition,
  index: number,
): number {
  const parts = key.parts.slice(0, index + 1).map((part) => part.column);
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
