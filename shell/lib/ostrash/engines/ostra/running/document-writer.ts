import { quotedName } from "../../../../../../protocol/quoted-names";
import { serverError } from "../errors";
import type { Value } from "../reading/syntax";
import type { ServerSession } from "../session/server-session";
import { sameName } from "../translating/scope";
import type { DualityObject, DualityOperation, TableDefinition } from "../types/definitions";
import { formatJson, isObject, isSameJson, type Json, parseJson } from "../types/json";

export type Document = { [key: string]: Json };

/** Values by the names of their columns. */
type Row = { [column: string]: Json };

/** Turns changes of documents into those of rows. What a view doesn't allow is refused. */
export class DocumentWriter {
  constructor(private readonly session: ServerSession) {}

  /** Answers the row, with the number that the server has given it. */
  insert(object: DualityObject, document: Document, link: Row = {}): Row {
    allow(object, "INSERT");
    const { nested, row } = contentOf(object, document);
    for (const [column, value] of Object.entries(link)) put(row, column, value);
    for (const { documents, object: other } of nested) {
      if (!this.holdsLink(object, other)) continue;
      for (const one of documents) put(row, other.link!.baseColumn, this.refer(other, one));
    }
    const { variables } = this.session;
    const columns = Object.keys(row);
    this.run(
      `INSERT INTO ${written(object)} (${columns.map(quotedName).join(", ")}) ` +
        `VALUES (${columns.map(() => "?").join(", ")})`,
      Object.values(row),
    );
    const id = variables.lastInsertId;
    const counter = this.tableOf(object).columns.find(({ autoIncrement }) => autoIncrement);
    if (counter && !row[counter.name]) row[counter.name] = id as Json;
    for (const { documents, object: other } of nested) {
      if (this.holdsLink(object, other)) continue;
      for (const one of documents) this.insert(other, one, this.linkTo(object, row, other));
    }
    variables.lastInsertId = id;
    return row;
  }

  /** Answers whether anything was different. */
  update(object: DualityObject, before: Document, after: Document): boolean {
    const missing = object.fields.find(({ key }) => after[key] === undefined);
    // Taken for NULL or for no rows it would cost data that was only forgotten.
    if (missing) refuse(`it lacks '${missing.key}'`);
    const old = contentOf(object, before);
    const next = contentOf(object, after);
    const key = this.keyOf(object, old.row);
    const changed: Row = {};
    for (const [column, value] of Object.entries(next.row)) {
      if (isSame(value, old.row[column])) continue;
      if (column in key) refuse(`the primary key of ${object.table} cannot change`);
      changed[column] = value;
    }
    let count = 0;
    for (const [index, { documents, object: other }] of next.nested.entries()) {
      if (!this.holdsLink(object, other)) continue;
      const [former] = old.nested[index].documents;
      const [one] = documents;
      if (former && one && this.isSameRow(other, former, one)) {
        if (this.update(other, former, one)) count++;
      } else if (former || one) {
        put(changed, other.link!.baseColumn, one ? this.refer(other, one) : null);
      }
    }
    const columns = Object.keys(changed);
    if (columns.length > 0) {
      allow(object, "UPDATE");
      const sets = columns.map((column) => `${quotedName(column)} = ?`).join(", ");
      const sql = `UPDATE ${written(object)} SET ${sets} WHERE ${matching(key)}`;
      this.run(sql, [...Object.values(changed), ...Object.values(key)]);
      count++;
    }
    for (const [index, { documents, object: other }] of next.nested.entries()) {
      if (this.holdsLink(object, other)) continue;
      const left = [...old.nested[index].documents];
      const pairs = documents.map((one) => {
        const at = left.findIndex((former) => this.isSameRow(other, former, one));
        return { one, former: at < 0 ? undefined : left.splice(at, 1)[0] };
      });
      for (const gone of left) this.remove(other, gone);
      count += left.length;
      for (const { former, one } of pairs) {
        if (!former)
          this.insert(other, one, this.linkTo(object, { ...old.row, ...next.row }, other));
        if (!former || this.update(other, former, one)) count++;
      }
    }
    return count > 0;
  }

  /** Also what belongs to the row alone, where the view allows it. */
  remove(object: DualityObject, document: Document): void {
    allow(object, "DELETE");
    const { nested, row } = contentOf(object, document);
    const key = this.keyOf(object, row);
    for (const { documents, object: other } of nested) {
      if (this.holdsLink(object, other) || !other.allows.includes("DELETE")) continue;
      for (const one of documents) this.remove(other, one);
    }
    this.run(`DELETE FROM ${written(object)} WHERE ${matching(key)}`, Object.values(key));
  }

  /** Answers the value by which a row refers to that of a document, which may be new. */
  private refer(object: DualityObject, document: Document): Json {
    const { row } = contentOf(object, document);
    const isKnown = this.keyColumns(object).every((column) => column in row);
    const [known] = isKnown ? this.read(object, this.keyOf(object, row)) : [];
    if (known) this.update(object, known, { ...known, ...document });
    const found = known ? row : this.insert(object, document);
    return this.valueOf(object, found, object.link!.referencedColumn);
  }

  private linkTo(object: DualityObject, row: Row, { link }: DualityObject): Row {
    return { [link!.referencedColumn]: this.valueOf(object, row, link!.baseColumn) };
  }

  /** Whether the row of the outer object names that of the inner one, not the other way round. */
  private holdsLink(outer: DualityObject, inner: DualityObject): boolean {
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

  private isSameRow(object: DualityObject, one: Document, other: Document): boolean {
    const [row, otherRow] = [one, other].map((document) => contentOf(object, document).row);
    return this.keyColumns(object).every((column) => isSame(row[column], otherRow[column]));
  }

  private keyOf(object: DualityObject, row: Row): Row {
    const entries = this.keyColumns(object).map((column) => [column, row[column] ?? null]);
    if (entries.length === 0 || entries.some(([, value]) => value === null)) {
      refuse(`it does not tell the primary key of ${object.table}`);
    }
    return Object.fromEntries(entries);
  }

  private keyColumns(object: DualityObject): string[] {
    const primary = this.tableOf(object).keys.find(({ name }) => name === "PRIMARY");
    return primary?.parts.map(({ column = "" }) => column) ?? [];
  }

  private tableOf({ schema, table }: DualityObject): TableDefinition {
    const found = this.session.connection.schemas.file(schema).object("table", table);
    if (!found) throw serverError("unknownTableName", schema, table);
    return found;
  }

  /** Of a column that the document need not show. */
  private valueOf(object: DualityObject, row: Row, column: string): Json {
    if (row[column] !== undefined) return row[column];
    const key = this.keyOf(object, row);
    const sql = `SELECT JSON_ARRAY(${quotedName(column)}) FROM ${written(object)} WHERE ${matching(key)}`;
    const [[value] = []] = this.run(sql, Object.values(key));
    return (parseJson(String(value)) as Json[])[0];
  }

  /** The documents of some rows as they are now. */
  private read(object: DualityObject, where: Row): Document[] {
    const columns = object.fields.flatMap((field) =>
      "column" in field ? field.column : field.object.link!.baseColumn,
    );
    const items = columns.map((column) => `JSON_ARRAY(${quotedName(column)})`).join(", ");
    const sql = `SELECT ${items} FROM ${written(object)} WHERE ${matching(where)}`;
    return this.run(sql, Object.values(where)).map((row) => {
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

  private run(sql: string, values: Json[]): unknown[][] {
    const rows: unknown[][] = [];
    const parameters = values.map((value): Value => {
      if (typeof value === "boolean") return value ? 1 : 0;
      return value !== null && typeof value === "object" ? formatJson(value) : value;
    });
    this.session.execute(sql, parameters, {
      columns() {},
      row: (row) => rows.push([...row]),
      end() {},
    });
    return rows;
  }
}

export function refuse(problem: string): never {
  throw serverError("wrongDocument", problem);
}

const isSame = (one: Json | undefined, other: Json | undefined) =>
  one !== undefined && other !== undefined && isSameJson(one, other);

/** Sets a value that a document can tell in several places. */
function put(row: Row, column: string, value: Json): void {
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
function contentOf({ fields }: DualityObject, document: Document): Content {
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

function allow({ allows, table }: DualityObject, operation: DualityOperation): void {
  if (!allows.includes(operation)) throw serverError("notUpdatableView", table, operation);
}

const written = ({ schema, table }: DualityObject) => `${quotedName(schema)}.${quotedName(table)}`;

const matching = (row: Row) =>
  Object.keys(row)
    .map((column) => `${quotedName(column)} = ?`)
    .join(" AND ");
