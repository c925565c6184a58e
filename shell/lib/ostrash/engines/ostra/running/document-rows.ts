import { quotedName } from "../../../../../../protocol/quoted-names";
import { serverError } from "../errors";
import { isBytes } from "../pieces/comparisons";
import type { ServerSession } from "../session/server-session";
import { familyOf, type Value } from "../types/column-type";
import type { DualityObject, TableDefinition } from "../types/definitions";
import {
  bytesOfJson,
  formatJson,
  isObject,
  isSameJson,
  type Json,
  orderKey,
  parseJson,
} from "../types/json";
import { sameName } from "../types/names";

export type Document = { [key: string]: Json };

/** Values by the names of their columns. */
export type Row = { [column: string]: Json };

/** Finds the rows that documents tell of. */
export class DocumentRows {
  constructor(private readonly session: ServerSession) {}

  linkTo(object: DualityObject, row: Row, { link, table }: DualityObject): Row {
    const value = this.valueOf(object, row, link!.baseColumn);
    if (value === null) refuse(`rows of ${table} cannot belong to one without ${link!.baseColumn}`);
    return { [link!.referencedColumn]: value };
  }

  /** What a row tells of the key of one that it names, where the document doesn't show that. */
  hiddenLink(object: DualityObject, row: Row, other: DualityObject): Row {
    const { baseColumn, referencedColumn } = other.link!;
    const isShown = other.fields.some(
      (field) => "column" in field && field.column === referencedColumn,
    );
    return isShown ? {} : { [referencedColumn]: this.valueOf(object, row, baseColumn) };
  }

  /** Whether the row of the outer object names that of the inner one, not the other way round. */
  holdsLink(outer: DualityObject, inner: DualityObject): boolean {
    const { baseColumn, referencedColumn } = inner.link!;
    const refers = (from: DualityObject, column: string, to: DualityObject, target: string) =>
      this.tableOf(from).foreignKeys.some(
        ({ columns, referencedColumns, table }) =>
          columns.join() === column &&
          referencedColumns.join() === target &&
          sameName(table.name, to.table),
      );
    if (refers(inner, referencedColumn, outer, baseColumn)) return false;
    return (
      refers(outer, baseColumn, inner, referencedColumn) ||
      this.keyColumns(inner).join() === referencedColumn
    );
  }

  isSameRow(object: DualityObject, one: Document, other: Document, link: Row): boolean {
    return this.pair(object, [one], [other], link).left.length === 0;
  }

  /** Finds the former documents of the same rows, and those whose rows are no longer told. */
  pair(object: DualityObject, before: Document[], after: Document[], link: Row) {
    const rowOf = (document: Document) => this.wholeRow(object, contentOf(object, document), link);
    const nameOf = (key: Row) => orderKey(Object.values(key));
    const left = new Map(before.map((one) => [nameOf(this.keyOf(object, rowOf(one))), one]));
    const pairs = after.map((one) => {
      const row = rowOf(one);
      if (left.size === 0 || !this.tellsKey(object, row)) return { one };
      const key = this.keyOf(object, row);
      // Texts can differ in letters, and numbers in digits, and still be the same key.
      const same = left.has(nameOf(key)) ? key : this.storedKey(object, key);
      const former = same && left.get(nameOf(same));
      if (former) left.delete(nameOf(same));
      return { one, former };
    });
    return { left: [...left.values()], pairs };
  }

  tellsKey(object: DualityObject, row: Row): boolean {
    return this.keyColumns(object).every((column) => (row[column] ?? null) !== null);
  }

  /** What a document tells of its row, with those parts of the key that only others tell. */
  wholeRow(object: DualityObject, { nested, row }: Content, link: Row): Row {
    const whole = { ...link, ...row };
    for (const { documents, object: other } of nested) {
      const { baseColumn, referencedColumn } = other.link!;
      if (baseColumn in whole || documents.length !== 1 || !this.holdsLink(object, other)) continue;
      const value = contentOf(other, documents[0]).row[referencedColumn];
      if (value !== undefined) whole[baseColumn] = value;
    }
    return whole;
  }

  /** The key as the server has stored it, if there is a row with it. */
  storedKey(object: DualityObject, key: Row): Row | undefined {
    const columns = Object.keys(key);
    const sql = `SELECT JSON_ARRAY(${columns.map(quotedName).join(", ")}) FROM ${written(object)} WHERE ${matching(key)}`;
    const rows = this.run(sql, this.stored(object, key));
    if (rows.length !== 1) return undefined;
    const values = parseJson(String(rows[0][0])) as Json[];
    // The server takes other texts for 0.
    const isNumber = (value: Json) => !Number.isNaN(Number(asDigits(value) || "none"));
    if (values.some((value, at) => typeof value !== "string" && !isNumber(key[columns[at]]))) {
      return undefined;
    }
    return Object.fromEntries(columns.map((column, at) => [column, values[at]]));
  }

  keyOf(object: DualityObject, row: Row): Row {
    const columns = this.keyColumns(object);
    const key: Row = Object.fromEntries(columns.map((column) => [column, row[column] ?? null]));
    if (columns.length === 0 || Object.values(key).includes(null)) {
      refuse(`it does not tell the primary key of ${object.table}`);
    }
    return key;
  }

  keyColumns(object: DualityObject): string[] {
    const primary = this.tableOf(object).keys.find(({ name }) => name === "PRIMARY");
    return primary?.parts.map(({ column = "" }) => column) ?? [];
  }

  tableOf({ schema, table }: DualityObject): TableDefinition {
    const found = this.session.connection.schemas.file(schema).object("table", table);
    if (!found) throw serverError("unknownTableName", schema, table);
    return found;
  }

  /** A table whose rows go with one of these, or no longer name it, though no document tells them. */
  hiddenBelow({ fields, schema, table }: DualityObject): string | undefined {
    const isTold = (name: string) =>
      fields.some(
        (field) =>
          "object" in field &&
          sameName(field.object.table, name) &&
          field.object.allows.includes("DELETE"),
      );
    return this.session.connection.schemas
      .file(schema)
      .referringTables()
      .find(
        ({ foreignKeys, name }) =>
          !isTold(name) &&
          foreignKeys.some(
            (key) => sameName(key.table.name, table) && /^(CASCADE|SET)/.test(key.onDelete),
          ),
      )?.name;
  }

  /** Of a column that the document need not show. */
  valueOf(object: DualityObject, row: Row, column: string): Json {
    if (row[column] !== undefined) return row[column];
    const key = this.keyOf(object, row);
    const sql = `SELECT JSON_ARRAY(${quotedName(column)}) FROM ${written(object)} WHERE ${matching(key)}`;
    const [[value] = []] = this.run(sql, this.stored(object, key));
    return (parseJson(String(value)) as Json[])[0];
  }

  /** The documents of some rows as they are now. */
  read(object: DualityObject, where: Row): Document[] {
    const columns = object.fields.flatMap((field) =>
      "column" in field ? field.column : field.object.link!.baseColumn,
    );
    const items = columns.map((column) => `JSON_ARRAY(${quotedName(column)})`).join(", ");
    const sql = `SELECT ${items} FROM ${written(object)} WHERE ${matching(where)}`;
    return this.run(sql, this.stored(object, where)).map((row) => {
      const entries = object.fields.map((field, index): [string, Json] => {
        const [value] = parseJson(String(row[index])) as Json[];
        if ("column" in field) return [field.key, value];
        const { referencedColumn } = field.object.link!;
        return [
          field.key,
          value === null ? [] : this.read(field.object, { [referencedColumn]: value }),
        ];
      });
      return Object.fromEntries(entries);
    });
  }

  /** Values as the columns take them. */
  stored(object: DualityObject, row: Row): Value[] {
    const { columns } = this.tableOf(object);
    return Object.entries(row).map(([name, value]): Value => {
      const { type } = columns.find((column) => column.name === name)!;
      const family = familyOf(type);
      if (value === null) return null;
      if (isBytes(type) && typeof value === "string") return bytesOfJson(value);
      if (family === "json") return formatJson(value);
      if (typeof value === "boolean") return value ? 1 : 0;
      // Beside a number, the server would read texts as numbers.
      return typeof value === "object" || family === "text" ? asDigits(value) : value;
    });
  }

  run(sql: string, parameters: Value[]): unknown[][] {
    const rows: unknown[][] = [];
    this.session.execute(sql, parameters, {
      columns() {},
      row: (row) => rows.push([...row]),
      end() {},
    });
    return rows;
  }

  /** The same for each way to write the key of a row. */
  nameOf(object: DualityObject, row: Row): string {
    const key = this.keyColumns(object).map((column) =>
      // Other letters and more zeros make no other key.
      asDigits(row[column] ?? null)
        .toLowerCase()
        .replace(/^(-?\d+)(?:\.0*|(\.\d*?)0*)$/, "$1$2"),
    );
    return formatJson([object.schema, object.table, ...key]);
  }
}

export function refuse(problem: string): never {
  throw serverError("wrongDocument", problem);
}

const asDigits = (value: Json) => (typeof value === "string" ? value : formatJson(value));

export const isSame = (one: Json | undefined, other: Json | undefined) =>
  one !== undefined && other !== undefined && isSameJson(one, other);

/** Sets a value that a document can tell in several places. */
export function put(row: Row, column: string, value: Json): void {
  if (column in row && !isSame(row[column], value)) {
    refuse(`it tells two values for the column ${column}`);
  }
  row[column] = value;
}

interface Content {
  row: Row;
  nested: { object: DualityObject; documents: Document[] }[];
}

/** What a document says of its own row, and the documents within it. */
export function contentOf({ fields }: DualityObject, document: Document): Content {
  const unknown = Object.keys(document).find((key) => !fields.some((field) => field.key === key));
  if (unknown !== undefined) refuse(`there is no '${unknown}' in this view`);
  const content: Content = { row: {}, nested: [] };
  for (const field of fields) {
    const value = document[field.key];
    if ("column" in field) {
      if (value !== undefined) put(content.row, field.column, value);
      continue;
    }
    const documents = [value ?? []].flat().map((one) => {
      return isObject(one) ? one : refuse(`'${field.key}' must hold JSON objects`);
    });
    content.nested.push({ object: field.object, documents });
  }
  return content;
}

export const written = ({ schema, table }: DualityObject) =>
  `${quotedName(schema)}.${quotedName(table)}`;

export const matching = (row: Row) =>
  Object.keys(row)
    .map((column) => `${quotedName(column)} = ?`)
    .join(" AND ");
