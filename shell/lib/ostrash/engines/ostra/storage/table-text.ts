import { collated, ignoresCase, sortable } from "../pieces/comparisons";
import { type Piece, quoteName, type Translation } from "../pieces/translation";
import { readExpression } from "../reading/expressions";
import { rowNumberColumn } from "../translating/changes";
import { fitted, plainly } from "../translating/column-values";
import { expression } from "../translating/expressions";
import { tableColumns } from "../translating/queries";
import { Scope } from "../translating/scope";
import { type ColumnType, familyOf } from "../types/column-type";
import type {
  ColumnDefinition,
  KeyDefinition,
  StoredText,
  TableDefinition,
} from "../types/definitions";
import { sameName } from "../types/names";
import { highestInteger } from "../types/store";

/** How a file keeps the values of a type. */
function storageOf(type: ColumnType): string {
  switch (familyOf(type)) {
    case "integer":
      // Without a type of its own the column also keeps the digits of numbers beyond 64 bits.
      return type.name === "bigint" && type.unsigned ? "" : "INTEGER";
    case "bit":
      return (type.length ?? 1) > 62 ? "" : "INTEGER";
    case "year":
      return "INTEGER";
    case "decimal":
      return (type.length ?? 10) > 15 ? "" : "REAL";
    case "float":
      return "REAL";
    case "bytes":
    case "spatial":
    case "vector":
      return "BLOB";
    case "text":
    case "enum":
    case "set":
      return ignoresCase(type) ? "TEXT COLLATE NOCASE" : "TEXT";
    default:
      return "TEXT";
  }
}

/** Begins the names of the constraints at which counters end. */
export const counterEnd = "~up to ";

/** The expression in terms of the table's own columns, for what stays in the file. */
function lasting(
  t: Translation,
  definition: TableDefinition,
  text: StoredText,
  write = ({ sql }: Piece) => sql,
): string {
  const scope = new Scope();
  const source = scope.add({ name: definition.name, columns: tableColumns(definition) });
  const piece = t.around.parse(text, (cursor) =>
    t.hostedBy("table", () => expression(t, scope, readExpression(cursor))),
  );
  // SQLite wants bare columns here.
  return write(piece).replaceAll(`${source.sql}.`, "");
}

/** A column in the statement that makes its table, or that adds the column to it. */
export function columnText(
  t: Translation,
  definition: TableDefinition,
  column: ColumnDefinition,
): string {
  const parts = [quoteName(column.name)];
  if (rowNumberColumn(definition) === column) {
    const end = highestInteger(column.type);
    // The file itself would count on beyond the column's type.
    const counter = `AUTOINCREMENT CONSTRAINT "${counterEnd}${end}" CHECK (${parts[0]} <= ${end})`;
    return `${parts[0]} INTEGER PRIMARY KEY${column.autoIncrement ? ` ${counter}` : ""}`;
  }
  parts.push(storageOf(column.type));
  if (column.generated) {
    const { stored, expression: text } = column.generated;
    const target = { ...column, nullable: true };
    const worked = (write: (piece: Piece) => string) => lasting(t, definition, text, write);
    const inForm = (piece: Piece) => fitted(t, piece, target, 1, false);
    if (stored) parts.push(`GENERATED ALWAYS AS (${worked(inForm)}) STORED`);
    else {
      // What does not fit is refused when a row is written, and no longer when somebody reads it.
      const test = (piece: Piece) =>
        `${plainly(piece, column.type)?.fits ?? "false"} OR typeof(${inForm(piece)}) <> ''`;
      const check = worked(test);
      t.lenient = true;
      const value = worked((piece) => plainly(piece, column.type)?.limited ?? inForm(piece));
      t.lenient = false;
      parts.push(`GENERATED ALWAYS AS (${value}) VIRTUAL CHECK (${check})`);
    }
  }
  if (!column.nullable) {
    parts.push("NOT NULL");
  }
  return parts.filter(Boolean).join(" ");
}

/** The statement that makes the table in its file. */
export function tableText(t: Translation, definition: TableDefinition, table: string): string {
  const parts = definition.columns.map((column) => columnText(t, definition, column));
  const primary = definition.keys.find((key) => key.name === "PRIMARY");
  if (primary && !rowNumberColumn(definition)) {
    parts.push(`PRIMARY KEY (${keyParts(t, definition, primary)})`);
  }
  for (const check of definition.checks.filter((one) => one.enforced)) {
    parts.push(
      `CONSTRAINT ${quoteName(check.name)} CHECK (${lasting(t, definition, check.expression)})`,
    );
  }
  for (const key of definition.foreignKeys) {
    const names = (columns: string[]) => columns.map(quoteName).join(", ");
    parts.push(
      `CONSTRAINT ${quoteName(key.name)} FOREIGN KEY (${names(key.columns)}) ` +
        `REFERENCES ${quoteName(key.table.name)} (${names(key.referencedColumns)}) ` +
        `ON DELETE ${key.onDelete} ON UPDATE ${key.onUpdate}`,
    );
  }
  return `CREATE TABLE ${table} (${parts.join(", ")})`;
}

/** What a key holds: the bare columns, or else what queries compare and sort by. */
function keyParts(
  t: Translation,
  definition: TableDefinition,
  key: KeyDefinition,
  write = collated,
): string {
  return key.parts
    .map((part) => {
      const value = part.expression
        ? lasting(t, definition, part.expression, write)
        : write({ sql: quoteName(part.column!), type: typeOf(definition, part), column: true });
      return part.descending ? `${value} DESC` : value;
    })
    .join(", ");
}

const typeOf = ({ columns }: TableDefinition, part: KeyDefinition["parts"][number]) =>
  columns.find(({ name }) => sameName(name, part.column ?? ""))?.type;

/** The names of a key in its file, where the keys of all tables share their names. */
export function keyNames(table: string, key: string): string[] {
  return [`${table}.${key}`, `${table}.~sorted.${key}`];
}

/** The statements that make the table's further keys; without a schema, as its file remembers them. */
export function keyTexts(t: Translation, definition: TableDefinition, schema: string): string[] {
  return definition.keys
    .filter((key) => key.kind === "BTREE")
    .flatMap((key) => {
      // The file keeps whole values; a key over the first letters of texts must not refuse more.
      const unique = key.unique && key.parts.every((part) => part.length === undefined);
      const [name, sortedName] = keyNames(definition.name, key.name);
      const text = (kind: string, name: string, parts: string) =>
        `CREATE ${kind} ${schema && `${schema}.`}${quoteName(name)} ON ${quoteName(definition.name)} (${parts})`;
      const parts = keyParts(t, definition, key);
      const texts =
        key.name === "PRIMARY" ? [] : [text(unique ? "UNIQUE INDEX" : "INDEX", name, parts)];
      // Long decimals, times and enums are compared and sorted by something else than they are kept as.
      const sorted = keyParts(t, definition, key, (piece) => sortable(t, piece));
      return sorted === parts ? texts : [...texts, text("INDEX", sortedName, sorted)];
    });
}
