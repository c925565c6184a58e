import { quoted } from "../../../../../protocol/quoted-names";
import { isRecord } from "../../arguments";
import type { DatabaseSession } from "../../sessions/database-session";
import { queryRows } from "../../sessions/query-rows";
import { RawJson } from "./exact-values";
import { bound, ownerId, withValues } from "./filter";
import { columnValue, isSame, jsonText, withoutNullMarks } from "./json-text";
import { fieldNames, type MappedColumn, type MappedReference, type MappedTable } from "./mapping";
import { type Document, keyRows, readDocuments } from "./read-documents";
import { Refusal } from "./refusal";

/** Column values by the column's name. */
type Values = Record<string, unknown>;

/**
 * Writes documents into the tables that they come from. Rows of other tables change only as far as the
 * mapping allows it. The caller has begun a transaction.
 */
export class DocumentWriter {
  constructor(private readonly session: DatabaseSession) {}

  /** Answers the new row's key. What is given holds over what the document says. */
  async insert(table: MappedTable, document: Document, given: Values = {}): Promise<Values> {
    if (!table.allows.insert) throw refused(table, "inserted");
    const values = { ...(await this.ownValues(table, document)), ...given };
    if (table.owner) values[table.owner.column] = ownerId(table.owner);
    const places = Object.values(values).map(bound);
    await queryRows(
      this.session,
      `INSERT INTO ${quoted(table.schema, table.table)} (${Object.keys(values).map((name) => quoted(name))})
       VALUES (${places.map(({ sql }) => sql)})`,
      places.flatMap((place) => place.values),
    );
    const key = await this.newKey(table, values);
    await this.writeLists(table, document, key);
    return key;
  }

  /** `held` is the document as it is now. What is the same in both is left to the server. */
  async update(
    table: MappedTable,
    key: Values,
    document: Document,
    held: Document,
    given: Values = {},
  ): Promise<void> {
    const changes = Object.entries(document).filter(
      ([name, value]) =>
        !table.columns.some((column) => column.name === name) ||
        !isSame(withoutNullMarks(value), held[name]),
    );
    const own = await this.ownValues(table, Object.fromEntries(changes), key);
    const values = { ...own, ...given };
    const changed = Object.entries(values).filter(
      ([name]) => !(name in key) && name !== table.owner?.column,
    );
    if (changed.length > 0) {
      const places = changed.map(([, value]) => bound(value));
      const assignments = changed.map(([name], index) => `${quoted(name)} = ${places[index].sql}`);
      const row = withValues(key);
      await queryRows(
        this.session,
        `UPDATE ${quoted(table.schema, table.table)} SET ${assignments} WHERE ${row.sql}`,
        [...places, row].flatMap((part) => part.values),
      );
    }
    await this.writeLists(table, document, key);
  }

  async delete(table: MappedTable, key: Values): Promise<void> {
    if (!table.allows.delete) throw refused(table, "deleted");
    const { sql, values } = withValues(key);
    const statement = `DELETE FROM ${quoted(table.schema, table.table)} WHERE ${sql}`;
    await queryRows(this.session, statement, values);
  }

  /** The values of a table's own columns, with the keys of the rows that it names. */
  private async ownValues(table: MappedTable, document: Document, key?: Values): Promise<Values> {
    const names = new Set(["links", "_metadata", ...fieldNames(table)]);
    const unknown = Object.keys(document).find((name) => !names.has(name));
    if (unknown !== undefined) throw new Refusal(400, `There is no field "${unknown}".`);
    const values: Values = Object.fromEntries(
      table.columns.flatMap((column) =>
        column.name in document
          ? [[column.column, columnValue(document[column.name], column.datatype)]]
          : [],
      ),
    );
    for (const reference of table.references.filter(({ isList }) => !isList)) {
      const nested = nestedIn(document, reference);
      if (nested === undefined) continue;
      const held = key && (await this.linkOf(table, reference, key));
      const named = linkIn(values, reference);
      const found = nested && (await this.writeOne(reference, nested, key ? held : named));
      for (const { from, to } of reference.keys) {
        // The key may stand in the document itself, too. What differs from before is meant.
        const isChanged = from in values && jsonText(values[from]) !== jsonText(held?.[to]);
        if (!isChanged) values[from] = found ? found[to] : null;
      }
    }
    return values;
  }

  /** A row that the document names: found by its key, or new. */
  private async writeOne(
    { keys, table }: MappedReference,
    nested: Document,
    held: Values | undefined,
  ): Promise<Values> {
    const names = keys.map(({ to }) => to);
    // Without its key it is the row that was there before.
    const key = keyValues(table, nested, names) ?? held;
    if (!key) return this.insert(table, nested);
    await this.writeKnown(table, key, nested);
    return key;
  }

  /** Rows that name the document's. Those that the document doesn't list any more go. */
  private async writeLists(table: MappedTable, document: Document, key: Values): Promise<void> {
    for (const reference of table.references.filter(({ isList }) => isList)) {
      const list = withoutNullMarks(document[reference.name]);
      if (list === undefined || reference.reducedTo) continue;
      if (!Array.isArray(list) || !list.every(isRecord)) {
        throw new Refusal(400, `The field "${reference.name}" must be a list of records.`);
      }
      const link = await this.linkOf(table, reference, key);
      if (link) await this.writeList(reference, list, link);
      else if (list.length > 0) throw refused(reference.table, "inserted without a key");
    }
  }

  private async writeList(
    { table }: MappedReference,
    list: Document[],
    link: Values,
  ): Promise<void> {
    const keyNames = table.columns.filter(({ isKey }) => isKey).map(({ column }) => column);
    if (keyNames.length === 0) throw refused(table, "changed without a key");
    const condition = withValues(link, "t.");
    const held = await readDocuments(this.session, table, { condition, limit: 100_000 });
    const gone = new Map(
      held.map(({ fields }) => {
        const key = keyValues(table, fields, keyNames) as Values;
        return [jsonText(key), key];
      }),
    );
    for (const nested of list) {
      const key = keyValues(table, nested, keyNames);
      if (key && gone.delete(jsonText(key))) await this.writeKnown(table, key, nested, link);
      else await this.insert(table, nested, link);
    }
    for (const key of gone.values()) await this.delete(table, key);
  }

  /** Only what differs needs a permission: clients send back what they have read. */
  private async writeKnown(
    table: MappedTable,
    key: Values,
    nested: Document,
    link?: Values,
  ): Promise<void> {
    const page = { condition: withValues(key, "t."), limit: 1 };
    const [held] = await readDocuments(this.session, table, page);
    if (!held) throw new Refusal(400, `There is no such row in ${table.table}.`);
    if (isSame(withoutNullMarks(nested), held.fields)) return;
    if (!table.allows.update) throw refused(table, "updated");
    checkFixedFields(table, nested, held.fields);
    await this.update(table, key, nested, held.fields, link);
  }

  /** The columns of the other table with which a row is bound to it, if it is. */
  private async linkOf(
    table: MappedTable,
    { keys }: MappedReference,
    key: Values,
  ): Promise<Values | undefined> {
    if (Object.keys(key).length === 0) return undefined;
    const { sql, values } = withValues(key);
    const [row] = await keyRows(
      this.session,
      `SELECT ${keys.map(({ from }) => quoted(from))} FROM ${quoted(table.schema, table.table)} WHERE ${sql}`,
      values,
    );
    return row && linkIn(row, { keys });
  }

  private async newKey(table: MappedTable, values: Values): Promise<Values> {
    const keys = keyColumns(table).map(({ column }) => column);
    const missing = keys.filter((name) => values[name] === undefined || values[name] === null);
    if (missing.length === 0) return Object.fromEntries(keys.map((name) => [name, values[name]]));
    const [{ id }] = await queryRows(this.session, "SELECT LAST_INSERT_ID() AS id");
    return Object.fromEntries(
      keys.map((name) => [name, missing.includes(name) ? id : values[name]]),
    );
  }
}

/** Undefined where a column is missing or empty. */
function linkIn(row: Values, { keys }: Pick<MappedReference, "keys">): Values | undefined {
  const link = keys.map(({ from, to }) => [to, row[from]]);
  return link.every(([, value]) => value !== undefined && value !== null)
    ? Object.fromEntries(link)
    : undefined;
}

/** Refuses changes of fields that are not to be updated. */
export function checkFixedFields(table: MappedTable, document: Document, held: Document): void {
  const fixed = table.columns.find(
    ({ name, noUpdate }) =>
      noUpdate && name in document && !isSame(withoutNullMarks(document[name]), held[name]),
  );
  if (fixed) throw new Refusal(400, `The field "${fixed.name}" cannot be updated.`);
}

export const keyColumns = ({ columns }: MappedTable): MappedColumn[] =>
  columns.filter(({ isKey }) => isKey);

/** The values of these columns in a document, if it has all of them. */
function keyValues(table: MappedTable, document: Document, names: string[]): Values | undefined {
  const entries = names.map((name) => {
    const column = table.columns.find((one) => one.column === name);
    const value = column && document[column.name];
    return [name, value === undefined || value === null ? undefined : plainValue(value, column)];
  });
  return entries.some(([, value]) => value === undefined) ? undefined : Object.fromEntries(entries);
}

/** As it is bound to a statement, whether a client has sent it or it was read. */
function plainValue(value: unknown, column: MappedColumn | undefined): unknown {
  if (!(value instanceof RawJson)) return columnValue(value, column?.datatype ?? "");
  return /^-?\d{1,15}$/.test(value.text) ? Number(value.text) : value.text;
}

/** Undefined where the document doesn't speak of the other row, null where it names none. */
function nestedIn(
  document: Document,
  { isMerged, name, reducedTo, table }: MappedReference,
): Document | null | undefined {
  if (reducedTo) return undefined;
  if (isMerged) {
    const names = fieldNames(table).filter((one) => one in document);
    // Where no row is merged, its fields are null.
    return names.some((one) => withoutNullMarks(document[one]) !== null)
      ? Object.fromEntries(names.map((one) => [one, document[one]]))
      : undefined;
  }
  const nested = withoutNullMarks(document[name]);
  if (nested === undefined || nested === null) return nested;
  if (!isRecord(nested)) throw new Refusal(400, `The field "${name}" must be a record.`);
  return nested;
}

const refused = ({ table }: MappedTable, what: string) =>
  new Refusal(400, `Rows of ${table} cannot be ${what} here.`);
