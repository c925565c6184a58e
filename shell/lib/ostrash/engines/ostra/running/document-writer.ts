import { quotedName } from "../../../../../../protocol/quoted-names";
import { serverError } from "../errors";
import type { Value } from "../reading/syntax";
import type { ServerSession } from "../session/server-session";
import { sameName } from "../translating/scope";
import { familyOf } from "../types/column-type";
import type { DualityObject, DualityOperation, TableDefinition } from "../types/definitions";
import { formatJson, isObject, isSameJson, type Json, orderKey, parseJson } from "../types/json";

export type Document = { [key: string]: Json };

/** Values by the names of their columns. */
type Row = { [column: string]: Json };

/** Turns changes of documents into those of rows. What a view doesn't allow is refused. */
export class DocumentWriter {
  /** Keys of rows that went because a document tells them no more. */
  private readonly gone = new Set<string>();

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
    this.checkMoved(object, row);
    const { variables } = this.session;
    const columns = Object.keys(row);
    this.run(
      `INSERT INTO ${written(object)} (${columns.map(quotedName).join(", ")}) ` +
        `VALUES (${columns.map(() => "?").join(", ")})`,
      this.stored(object, row),
    );
    const counter = this.tableOf(object).columns.find(({ autoIncrement }) => autoIncrement);
    const id = variables.lastInsertId;
    if (counter && this.asksForNumber(row[counter.name])) row[counter.name] = id as Json;
    for (const { documents, object: other } of nested) {
      if (this.holdsLink(object, other)) continue;
      for (const one of documents) this.insert(other, one, this.linkTo(object, row, other));
    }
    variables.lastInsertId = id;
    return row;
  }

  /** A row that goes in one place and comes in another would lose what the view doesn't show. */
  private checkMoved(object: DualityObject, row: Row): void {
    if (this.gone.size === 0 || !this.gone.has(this.nameOf(object, row))) return;
    const links = object.fields.flatMap((field) =>
      "object" in field ? field.object.link!.baseColumn : [],
    );
    const hidden = this.tableOf(object).columns.find(
      ({ generated, name }) => !generated && !(name in row) && !links.includes(name),
    );
    if (hidden) refuse(`a row of ${object.table} would lose its ${hidden.name}`);
  }

  private nameOf(object: DualityObject, row: Row): string {
    const key = this.keyColumns(object).map((column) =>
      // Other letters and more zeros make no other key.
      asDigits(row[column] ?? null)
        .toLowerCase()
        .replace(/^(-?\d+)(?:\.0*|(\.\d*?)0*)$/, "$1$2"),
    );
    return formatJson([object.schema, object.table, ...key]);
  }

  private asksForNumber(value: Json = null): boolean {
    if (value === null) return true;
    return Number(value) === 0 && !this.session.settings.mode.includes("NO_AUTO_VALUE_ON_ZERO");
  }

  /** Answers whether anything was different. `link` is what the row around it tells of its key. */
  update(object: DualityObject, before: Document, after: Document, link: Row = {}): boolean {
    const missing = object.fields.find(({ key }) => after[key] === undefined);
    // Taken for NULL or for no rows it would cost data that was only forgotten.
    if (missing) refuse(`it lacks '${missing.key}'`);
    if (isSameJson(before, after)) return false;
    const old = contentOf(object, before);
    const next = contentOf(object, after);
    const key = this.keyOf(object, this.wholeRow(object, old, link));
    const fixed = () => refuse(`the primary key of ${object.table} cannot change`);
    if (!this.isSameRow(object, before, after, link)) fixed();
    const changed: Row = {};
    for (const [column, value] of Object.entries(next.row)) {
      if (column in key || isSame(value, old.row[column])) continue;
      if (column in link && !isSame(value, link[column])) {
        refuse(`a row of ${object.table} would no longer belong to it`);
      }
      changed[column] = value;
    }
    const row = { ...key, ...old.row };
    let count = 0;
    for (const [index, { documents, object: other }] of next.nested.entries()) {
      const { documents: formerOnes } = old.nested[index];
      if (!this.holdsLink(object, other) || isSameJson(formerOnes, documents)) continue;
      if (documents.length > 1) refuse(`it names several rows of ${other.table} in one place`);
      const { baseColumn } = other.link!;
      const [former] = formerOnes;
      const [one] = documents;
      const held = former ? this.hiddenLink(object, row, other) : {};
      if (former && one && this.isSameRow(other, former, one, held)) {
        if (this.update(other, former, one, held)) count++;
      } else {
        if (baseColumn in key) fixed();
        put(changed, baseColumn, one ? this.refer(other, one) : null);
      }
    }
    const columns = Object.keys(changed);
    if (columns.length > 0) {
      allow(object, "UPDATE");
      if (!this.storedKey(object, key)) refuse(`no row of ${object.table} has its key`);
      const sets = columns.map((column) => `${quotedName(column)} = ?`).join(", ");
      const sql = `UPDATE ${written(object)} SET ${sets} WHERE ${matching(key)}`;
      this.run(sql, [...this.stored(object, changed), ...this.stored(object, key)]);
      count++;
    }
    for (const [index, { documents, object: other }] of next.nested.entries()) {
      const { documents: formerOnes } = old.nested[index];
      if (this.holdsLink(object, other) || isSameJson(formerOnes, documents)) continue;
      const inner = this.linkTo(object, { ...row, ...changed }, other);
      if (this.updateList(other, formerOnes, documents, inner)) count++;
    }
    return count > 0;
  }

  /** Rows that belong to the one with this link. Those that are no longer told go. */
  private updateList(
    object: DualityObject,
    before: Document[],
    after: Document[],
    link: Row,
  ): boolean {
    const { left, pairs } = this.pair(object, before, after, link);
    for (const gone of left) this.remove(object, gone, link);
    let count = left.length;
    for (const { former, one } of pairs) {
      if (!former) this.insert(object, one, link);
      if (!former || this.update(object, former, one, link)) count++;
    }
    return count > 0;
  }

  /** Also what belongs to the row alone, where the view allows it. */
  remove(object: DualityObject, document: Document, link: Row = {}): void {
    allow(object, "DELETE");
    const content = contentOf(object, document);
    const key = this.keyOf(object, this.wholeRow(object, content, link));
    for (const { documents, object: other } of content.nested) {
      if (this.holdsLink(object, other) || !other.allows.includes("DELETE")) continue;
      if (documents.length === 0) continue;
      const inner = this.linkTo(object, { ...key, ...content.row }, other);
      for (const one of documents) this.remove(other, one, inner);
    }
    this.gone.add(this.nameOf(object, key));
    this.run(`DELETE FROM ${written(object)} WHERE ${matching(key)}`, this.stored(object, key));
  }

  /** Answers the value by which a row refers to that of a document, which may be new. */
  private refer(object: DualityObject, document: Document): Json {
    const { row } = contentOf(object, document);
    const key = this.tellsKey(object, row)
      ? this.storedKey(object, this.keyOf(object, row))
      : undefined;
    const [known] = key ? this.read(object, key) : [];
    if (known) this.update(object, known, { ...known, ...document });
    return this.valueOf(
      object,
      key ?? this.insert(object, document),
      object.link!.referencedColumn,
    );
  }

  private linkTo(object: DualityObject, row: Row, { link, table }: DualityObject): Row {
    const value = this.valueOf(object, row, link!.baseColumn);
    if (value === null) refuse(`rows of ${table} cannot belong to one without ${link!.baseColumn}`);
    return { [link!.referencedColumn]: value };
  }

  /** What a row tells of the key of one that it names, where the document doesn't show that. */
  private hiddenLink(object: DualityObject, row: Row, other: DualityObject): Row {
    const { baseColumn, referencedColumn } = other.link!;
    const isShown = other.fields.some(
      (field) => "column" in field && field.column === referencedColumn,
    );
    return isShown ? {} : { [referencedColumn]: this.valueOf(object, row, baseColumn) };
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

  private isSameRow(object: DualityObject, one: Document, other: Document, link: Row): boolean {
    return this.pair(object, [one], [other], link).left.length === 0;
  }

  /** Finds the former documents of the same rows, and those whose rows are no longer told. */
  private pair(object: DualityObject, before: Document[], after: Document[], link: Row) {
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

  private tellsKey(object: DualityObject, row: Row): boolean {
    return this.keyColumns(object).every((column) => (row[column] ?? null) !== null);
  }

  /** What a document tells of its row, with those parts of the key that only others tell. */
  private wholeRow(object: DualityObject, { nested, row }: Content, link: Row): Row {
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
  private storedKey(object: DualityObject, key: Row): Row | undefined {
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

  private keyOf(object: DualityObject, row: Row): Row {
    const columns = this.keyColumns(object);
    const key: Row = Object.fromEntries(columns.map((column) => [column, row[column] ?? null]));
    if (columns.length === 0 || Object.values(key).includes(null)) {
      refuse(`it does not tell the primary key of ${object.table}`);
    }
    // Bytes that are no text read as this sign, whatever they were.
    const isBytes = this.tableOf(object).columns.some(
      ({ name, type }) => familyOf(type) === "bytes" && String(key[name]).includes("\ufffd"),
    );
    if (isBytes) refuse(`no text tells the primary key of ${object.table}`);
    return key;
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
    const [[value] = []] = this.run(sql, this.stored(object, key));
    return (parseJson(String(value)) as Json[])[0];
  }

  /** The documents of some rows as they are now. */
  private read(object: DualityObject, where: Row): Document[] {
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
  private stored(object: DualityObject, row: Row): Value[] {
    const { columns } = this.tableOf(object);
    return Object.entries(row).map(([name, value]): Value => {
      const family = familyOf(columns.find((column) => column.name === name)!.type);
      if (value === null) return null;
      if (family === "json") return formatJson(value);
      if (typeof value === "boolean") return value ? 1 : 0;
      // Beside a number, the server would read texts as numbers.
      return typeof value === "object" || family === "text" ? asDigits(value) : value;
    });
  }

  private run(sql: string, parameters: Value[]): unknown[][] {
    const rows: unknown[][] = [];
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

const asDigits = (value: Json) => (typeof value === "string" ? value : formatJson(value));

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
