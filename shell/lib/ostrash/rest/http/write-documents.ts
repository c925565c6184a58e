import { isRecord } from "../../arguments";
import type { DatabaseSession } from "../../sessions/database-session";
import { type QueriedRow, queryRows } from "../../sessions/query-rows";
import { join } from "./filter";
import { columnValue, isSame, jsonText, RawJson, withoutNullMarks } from "./json-text";
import { type MappedColumn, type MappedReference, type MappedTable, quoted } from "./mapping";
import { type Document, readDocuments } from "./read-documents";
import { Refusal } from "./refusal";

/** Column values by the column's name. */
type Values = Record<string, unknown>;

/**
 * Writes documents into the tables that they come from. Rows of other tables change only as far as the
 * mapping allows it. The caller has begun a transaction.
 */
export class DocumentWriter {
  constructor(
    private readonly session: DatabaseSession,
    /** The id of whoever writes, for tables whose rows belong to users. */
    private readonly userId?: string,
  ) {}

  /** Answers the new row's key. */
  async insert(table: MappedTable, document: Document, given: Values = {}): Promise<Values> {
    if (!table.allows.insert) throw refused(table, "inserted");
    const values = { ...given, ...(await this.ownValues(table, document)) };
    if (table.owner) values[table.owner] = this.owner();
    const names = Object.keys(values);
    const sql = `INSERT INTO ${quoted(table.schema, table.table)} (${names.map((name) => quoted(name))})
      VALUES (${names.map((name) => (name === table.owner ? "FROM_BASE64(?)" : "?"))})`;
    await queryRows(this.session, sql, Object.values(values));
    const key = await this.newKey(table, values);
    await this.writeLists(table, document, { ...values, ...key });
    return key;
  }

  async update(table: MappedTable, key: Values, document: Document): Promise<void> {
    const values = await this.ownValues(table, document);
    const changed = Object.entries(values).filter(([name]) => !(name in key));
    if (changed.length > 0) {
      const assignments = changed.map(([name]) => `${quoted(name)} = ?`);
      await queryRows(
        this.session,
        `UPDATE ${quoted(table.schema, table.table)} SET ${assignments} WHERE ${whereKey(key)}`,
        [...changed.map(([, value]) => value), ...Object.values(key)],
      );
    }
    await this.writeLists(table, document, { ...values, ...key });
  }

  async delete(table: MappedTable, key: Values): Promise<void> {
    if (!table.allows.delete) throw refused(table, "deleted");
    const sql = `DELETE FROM ${quoted(table.schema, table.table)} WHERE ${whereKey(key)}`;
    await queryRows(this.session, sql, Object.values(key));
  }

  private owner(): string {
    if (this.userId === undefined) throw new Refusal(401, "Sign in first: rows belong to users.");
    return this.userId;
  }

  /** The values of a table's own columns, with the keys of the rows that it names. */
  private async ownValues(table: MappedTable, document: Document): Promise<Values> {
    const names = new Set(["links", "_metadata", ...fieldNames(table)]);
    const unknown = Object.keys(document).find((name) => !names.has(name));
    if (unknown !== undefined) throw new Refusal(400, `There is no field "${unknown}".`);
    const values = Object.fromEntries(
      table.columns.flatMap((column) =>
        column.name in document
          ? [[column.column, columnValue(document[column.name], column.datatype)]]
          : [],
      ),
    );
    for (const reference of table.references.filter(({ isList }) => !isList)) {
      const nested = nestedIn(document, reference);
      if (nested === undefined) continue;
      const key = nested && (await this.writeOne(reference, nested));
      for (const { from, to } of reference.keys) {
        const column = table.columns.find((one) => one.column === from);
        // The key may stand in the document itself, too.
        if (!column || !(column.name in document)) values[from] = key ? key[to] : null;
      }
    }
    return values;
  }

  /** A row that the document names: found by its key, or new. */
  private async writeOne({ keys, table }: MappedReference, nested: Document): Promise<Values> {
    const key = keyValues(
      table,
      nested,
      keys.map(({ to }) => to),
    );
    if (!key) return this.insert(table, nested);
    await this.writeKnown(table, key, nested);
    return key;
  }

  /** Rows that name the document's. Those that the document doesn't list any more go. */
  private async writeLists(table: MappedTable, document: Document, own: Values): Promise<void> {
    for (const reference of table.references.filter(({ isList }) => isList)) {
      const list = withoutNullMarks(document[reference.name]);
      if (list === undefined || reference.reducedTo) continue;
      if (!Array.isArray(list) || !list.every(isRecord)) {
        throw new Refusal(400, `The field "${reference.name}" must be a list of records.`);
      }
      await this.writeList(reference, list, await this.linkValues(table, reference, own));
    }
  }

  private async writeList(
    { table }: MappedReference,
    list: Document[],
    link: Values,
  ): Promise<void> {
    const keyNames = table.columns.filter(({ isKey }) => isKey).map(({ column }) => column);
    if (keyNames.length === 0) throw refused(table, "changed without a key");
    const condition = {
      sql: Object.keys(link)
        .map((name) => `t.${quoted(name)} = ?`)
        .join(" AND "),
      values: Object.values(link),
    };
    const held = await readDocuments(this.session, table, { condition, limit: 100_000 });
    const gone = new Map(
      held.map(({ fields }) => {
        const key = keyValues(table, fields, keyNames) as Values;
        return [jsonText(key), key];
      }),
    );
    for (const nested of list) {
      const key = keyValues(table, nested, keyNames);
      if (key && gone.delete(jsonText(key))) await this.writeKnown(table, key, nested);
      else await this.insert(table, nested, link);
    }
    for (const key of gone.values()) await this.delete(table, key);
  }

  /** Only what differs needs a permission: clients send back what they have read. */
  private async writeKnown(table: MappedTable, key: Values, nested: Document): Promise<void> {
    const condition = join(
      "AND",
      Object.entries(key).map(([name, value]) => ({
        sql: `t.${quoted(name)} = ?`,
        values: [value],
      })),
    );
    const [held] = await readDocuments(this.session, table, { condition, limit: 1 });
    if (!held) throw new Refusal(400, `There is no such row in ${table.table}.`);
    if (isSame(withoutNullMarks(nested), held.fields)) return;
    if (!table.allows.update) throw refused(table, "updated");
    await this.update(table, key, nested);
  }

  /** The columns of the other table that name the row at hand. */
  private async linkValues(
    table: MappedTable,
    { keys }: MappedReference,
    own: Values,
  ): Promise<Values> {
    const missing = keys.filter(({ from }) => !(from in own));
    const read: QueriedRow = {};
    if (missing.length > 0) {
      const key = keyColumns(table).flatMap(({ column }) => (column in own ? [column] : []));
      const sql = `SELECT ${missing.map(({ from }) => quoted(from))} FROM ${quoted(table.schema, table.table)}
        WHERE ${key.map((name) => `${quoted(name)} = ?`).join(" AND ")}`;
      const [row] = await queryRows(
        this.session,
        sql,
        key.map((name) => own[name]),
      );
      Object.assign(read, row);
    }
    return Object.fromEntries(keys.map(({ from, to }) => [to, own[from] ?? read[from]]));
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

export function whereKey(key: Values): string {
  return Object.keys(key)
    .map((name) => `${quoted(name)} = ?`)
    .join(" AND ");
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

function fieldNames({ columns, references }: MappedTable): string[] {
  return [
    ...columns.map(({ name }) => name),
    ...references.flatMap(({ isMerged, name, table }) => (isMerged ? fieldNames(table) : [name])),
  ];
}

/** Undefined where the document doesn't speak of the other row, null where it names none. */
function nestedIn(
  document: Document,
  { isMerged, name, reducedTo, table }: MappedReference,
): Document | null | undefined {
  if (reducedTo) return undefined;
  if (isMerged) {
    const names = fieldNames(table).filter((one) => one in document);
    return names.length > 0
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
