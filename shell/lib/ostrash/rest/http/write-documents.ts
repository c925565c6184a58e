import { quoted } from "../../../../../protocol/quoted-names";
import { isRecord } from "../../arguments";
import type { DatabaseSession } from "../../sessions/database-session";
import { changeRows, queryRows } from "../../sessions/query-rows";
import { RawJson } from "./exact-values";
import { bound, type Condition, join, ownerId, ownRows, withValues } from "./filter";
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
  /** Rows of lists, and whether the document keeps them. They can stand in several lists. */
  private readonly listed = new Map<string, boolean>();

  constructor(private readonly session: DatabaseSession) {}

  /** Answers the new row's key. What is given holds over what the document says. */
  async insert(table: MappedTable, document: Document, given: Values = {}): Promise<Values> {
    if (!table.allows.insert) throw refused(table, "inserted");
    const values = { ...(await this.ownValues(table, document)), ...given };
    if (table.owner) values[table.owner.column] = ownerId(table.owner);
    const counted = await this.fillKey(table, values);
    // Otherwise it could be the number of an earlier row.
    if (counted) await queryRows(this.session, "SELECT LAST_INSERT_ID(0)");
    const places = Object.values(values).map(bound);
    await queryRows(
      this.session,
      `INSERT INTO ${quoted(table.schema, table.table)} (${Object.keys(values).map((name) => quoted(name))})
       VALUES (${places.map(({ sql }) => sql)})`,
      places.flatMap((place) => place.values),
    );
    if (counted) {
      const [{ id }] = await queryRows(this.session, "SELECT LAST_INSERT_ID() AS id");
      if (Number(id) === 0) throw refused(table, "inserted without a key");
      values[counted] = id;
    }
    const keys = keyColumns(table).map(({ column }) => [column, values[column]]);
    const key = keys.length > 0 ? { ...given, ...Object.fromEntries(keys) } : {};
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
    const isChanged = (name: string) =>
      name in document && !isSame(withoutNullMarks(document[name]), held[name]);
    // The fields of a merged row count together.
    const merged = table.references.flatMap((one) => (one.isMerged ? [fieldNames(one.table)] : []));
    const changes = Object.entries(document).filter(([name]) =>
      (merged.find((names) => names.includes(name)) ?? [name]).some(isChanged),
    );
    const own = await this.ownValues(table, Object.fromEntries(changes), key);
    for (const name of Object.keys(own).filter((one) => one in key)) {
      // A row that the document names would change it.
      if (!(await this.isEqual(table, name, [own[name], key[name]]))) {
        throw refused(table, "given another key");
      }
    }
    const values = { ...own, ...given };
    const changed = Object.entries(values).filter(
      ([name]) => !(name in key) && name !== table.owner?.column,
    );
    if (changed.length > 0) {
      const places = changed.map(([, value]) => bound(value));
      const assignments = changed.map(([name], index) => `${quoted(name)} = ${places[index].sql}`);
      const row = withValues(key);
      const count = await changeRows(
        this.session,
        `UPDATE ${quoted(table.schema, table.table)} SET ${assignments} WHERE ${row.sql}`,
        [...places, row].flatMap((part) => part.values),
      );
      checkOne(table, count);
    }
    await this.writeLists(table, document, key, held);
  }

  async delete(table: MappedTable, key: Values): Promise<void> {
    if (!table.allows.delete) throw refused(table, "deleted");
    checkOne(table, await this.deleteRows(table, key));
  }

  /** The rows with these values, after those that name them and may be deleted, too. */
  private async deleteRows(table: MappedTable, wanted: Values): Promise<number> {
    const { sql, values } = join("AND", [withValues(wanted, "t."), ownRows(table, "t")]);
    const source = `FROM ${quoted(table.schema, table.table)} t WHERE ${sql}`;
    for (const { keys, table: below } of await this.referencesOf(table, "below")) {
      if (!below.allows.delete) continue;
      const columns = keys.map(({ from }) => `t.${quoted(from)}`);
      const rows = await keyRows(this.session, `SELECT DISTINCT ${columns} ${source}`, values);
      for (const row of rows) {
        const link = linkIn(row, { keys });
        if (link) await this.deleteRows(below, link);
      }
    }
    return changeRows(this.session, `DELETE t ${source}`, values);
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
    for (const reference of await this.referencesOf(table, "above")) {
      const nested = nestedIn(document, reference);
      if (nested === undefined) continue;
      const held = key && (await this.linkOf(table, reference, key));
      const named = linkIn(values, reference);
      const found = nested && (await this.writeOne(reference, nested, key ? held : named));
      const isOther = found && jsonText(found) !== jsonText(held);
      for (const { from, to } of reference.keys) {
        // The key may stand in the document itself, too. What differs from before is meant.
        const isChanged = from in values && jsonText(values[from]) !== jsonText(held?.[to]);
        if (!isChanged) values[from] = found ? found[to] : null;
        else if (isOther && !(await this.isEqual(reference.table, to, [values[from], found[to]]))) {
          throw new Refusal(400, `The document names two rows of ${reference.table.table}.`);
        }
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
    const key = await this.keyOfOne(table, nested, names, held);
    if (!key) {
      const added = await this.insert(table, nested);
      // Without its key, the row that names it could not.
      if (names.some((name) => added[name] === undefined)) {
        throw refused(table, "inserted without a key");
      }
      return added;
    }
    const page = { condition: withValues(key, "t."), limit: 2 };
    const rows = await readDocuments(this.session, table, page);
    checkOne(table, rows.length);
    if (rows.length === 0) throw new Refusal(400, `There is no such row in ${table.table}.`);
    await this.writeKnown(table, key, nested, rows[0].fields);
    const found = await this.linkOf(table, toItself(names), key);
    if (!found) throw refused(table, "named without a key");
    return found;
  }

  /** Without a key of its own, it is the row that was there before. */
  private async keyOfOne(
    table: MappedTable,
    nested: Document,
    names: string[],
    held: Values | undefined,
  ): Promise<Values | undefined> {
    const key = keyValues(table, nested, names);
    if (key) return key;
    const columns = keyColumns(table).map(({ column }) => column);
    const own = columns.length > 0 ? keyValues(table, nested, columns) : undefined;
    if (!own) return held;
    const isHeld = held && (await this.linkOf(table, toItself(names), { ...own, ...held }));
    return isHeld ? held : own;
  }

  /** Rows that name the document's. Those that the document doesn't list any more go. */
  private async writeLists(
    table: MappedTable,
    document: Document,
    key: Values,
    held?: Document,
  ): Promise<void> {
    for (const reference of await this.referencesOf(table, "below")) {
      const list = listIn(document, reference);
      if (list === undefined) continue;
      const link = await this.linkOf(table, reference, key);
      const before = held && !reference.isMerged ? listIn(held, reference) : undefined;
      if (link) await this.writeList(reference, list, link, before);
      else if (list.length > 0) throw refused(reference.table, "inserted without a key");
    }
  }

  /** `before` is the list as it was before anything of the document was written. */
  private async writeList(
    { isUnique, table }: MappedReference,
    list: Document[],
    link: Values,
    before?: Document[],
  ): Promise<void> {
    // Part of a row's key can be that of the row around it, which the document need not repeat.
    const keyNames = keyColumns(table).flatMap(({ column }) => (column in link ? [] : [column]));
    const isKeyless = keyNames.length === 0 && !isUnique;
    const keyOf = (fields: Document) => {
      const own = isUnique ? {} : keyValues(table, fields, keyNames);
      return own && { ...link, ...own };
    };
    const read = async (condition: Condition) =>
      (await readDocuments(this.session, table, { condition, limit: 100_000 })).map(
        ({ fields }) => fields,
      );
    const held = before ?? (await read(withValues(link, "t.")));
    const gone = new Map(held.map((fields) => [jsonText(keyOf(fields)), fields]));
    if (gone.size < held.length || (isKeyless && held.length > 0)) {
      // Nothing tells these rows from each other.
      if (isSame(list, held)) return;
      throw refused(table, "changed without a key");
    }
    const wanted: Array<{ nested: Document; key?: Values; known?: Document }> = [];
    for (const nested of list) {
      const key = isKeyless ? undefined : keyOf(nested);
      let name = jsonText(key);
      if (key && !gone.has(name) && gone.size > 0) {
        // The server may know it in other letters or digits.
        const [same] = await read(withValues(key, "t."));
        if (same) name = jsonText(keyOf(same));
      }
      wanted.push({ nested, key, known: gone.get(name) });
      gone.delete(name);
    }
    // First, since new rows may take their places.
    for (const fields of gone.values()) {
      const key = keyOf(fields) as Values;
      this.list(table, key, false);
      await this.delete(table, key);
    }
    for (const { key, known, nested } of wanted) {
      if (key && !isUnique) this.list(table, (known && keyOf(known)) ?? key, true);
      if (key && known) await this.writeKnown(table, key, nested, known, link);
      else await this.insert(table, nested, link);
    }
  }

  /** A row that one list keeps must not go, or come back without what no list shows. */
  private list(table: MappedTable, key: Values, isKept: boolean): void {
    const names = keyColumns(table).map(({ column }) => column);
    if (names.some((name) => !(name in key))) return;
    const row = jsonText([table.schema, table.table, ...names.map((name) => key[name])]);
    if ((this.listed.get(row) ?? isKept) !== isKept) throw refused(table, "both kept and left out");
    this.listed.set(row, isKept);
  }

  /** Only what differs needs a permission: clients send back what they have read. */
  private async writeKnown(
    table: MappedTable,
    key: Values,
    nested: Document,
    held: Document,
    link?: Values,
  ): Promise<void> {
    if (isSame(withoutNullMarks(nested), held)) return;
    if (!table.allows.update) throw refused(table, "updated");
    checkKey(table, key, nested, held);
    checkFixedFields(table, nested, held);
    await this.update(table, key, nested, held, link);
  }

  /** Those to rows below name this table's, those to rows above are named by them. */
  private async referencesOf(
    table: MappedTable,
    side: "above" | "below",
  ): Promise<MappedReference[]> {
    const found: MappedReference[] = [];
    for (const reference of table.references) {
      const { isList, isUnique } = reference;
      const isBelow = isList || (isUnique && (await this.isNamedBy(table, reference)));
      if (isBelow === (side === "below")) found.push(reference);
    }
    return found;
  }

  private async isNamedBy(table: MappedTable, { keys, table: other }: MappedReference) {
    const found = await queryRows(
      this.session,
      `SELECT 1 FROM information_schema.KEY_COLUMN_USAGE
       WHERE TABLE_SCHEMA = ? AND TABLE_NAME = ? AND COLUMN_NAME = ?
         AND REFERENCED_TABLE_SCHEMA = ? AND REFERENCED_TABLE_NAME = ? AND REFERENCED_COLUMN_NAME = ?`,
      [other.schema, other.table, keys[0].to, table.schema, table.table, keys[0].from],
    );
    return found.length > 0;
  }

  /** The columns of the other table with which a row is bound to it, if it is. */
  private async linkOf(
    table: MappedTable,
    { keys }: Pick<MappedReference, "keys">,
    key: Values,
  ): Promise<Values | undefined> {
    if (Object.keys(key).length === 0) return undefined;
    const { sql, values } = withValues(key);
    const rows = await keyRows(
      this.session,
      `SELECT ${keys.map(({ from }) => quoted(from))} FROM ${quoted(table.schema, table.table)} WHERE ${sql}`,
      values,
    );
    checkOne(table, rows.length);
    return rows[0] && linkIn(rows[0], { keys });
  }

  /** Whether the server takes both values for the same one in a column. */
  private async isEqual(
    { schema, table }: MappedTable,
    column: string,
    pair: unknown[],
  ): Promise<boolean> {
    const { sql, values } = join(
      "AND",
      pair.map((value) => withValues({ [column]: value })),
    );
    const source = `${quoted(schema, table)} WHERE ${sql} LIMIT 1`;
    return (await queryRows(this.session, `SELECT 1 FROM ${source}`, values)).length > 0;
  }

  /** Gives a new row the key that the server would, so that it can be found. Answers the column that counts. */
  private async fillKey(table: MappedTable, values: Values): Promise<string | undefined> {
    const isMissing = (name: string) => values[name] === undefined || values[name] === null;
    const missing = keyColumns(table).filter(({ column }) => isMissing(column));
    if (missing.length === 0) return undefined;
    const columns = await queryRows(
      this.session,
      `SELECT COLUMN_NAME AS name, COLUMN_DEFAULT AS value, EXTRA AS extra
       FROM information_schema.COLUMNS WHERE TABLE_SCHEMA = ? AND TABLE_NAME = ?`,
      [table.schema, table.table],
    );
    let counted: string | undefined;
    for (const { column } of missing) {
      const { extra, value } = columns.find(({ name }) => name === column) ?? {};
      if (typeof value !== "string") {
        if (counted) throw refused(table, "inserted without a key");
        counted = column;
      } else if (/default_generated/i.test(String(extra))) {
        const [row] = await keyRows(this.session, `SELECT (${value}) AS value`, []);
        values[column] = row.value;
      } else values[column] = value;
    }
    return counted;
  }
}

/** Leads from a row to its own columns. */
const toItself = (names: string[]) => ({ keys: names.map((name) => ({ from: name, to: name })) });

/** Undefined where a column is missing or empty. */
function linkIn(row: Values, { keys }: Pick<MappedReference, "keys">): Values | undefined {
  const link = keys.map(({ from, to }) => [to, row[from]]);
  return link.every(([, value]) => value !== undefined && value !== null)
    ? Object.fromEntries(link)
    : undefined;
}

/** A key stays as it is, though clients may write it as the server would not. */
export function checkKey(table: MappedTable, key: Values, document: Document, held: Document) {
  const textOf = (value: unknown) => jsonText(value).replaceAll('"', "");
  const changed = table.columns.find(
    ({ column, datatype, isKey, name }) =>
      (isKey || column in key) &&
      name in document &&
      !isSame(withoutNullMarks(document[name]), held[name]) &&
      textOf(columnValue(document[name], datatype)) !== textOf(key[column]),
  );
  if (changed) throw new Refusal(400, `The field "${changed.name}" cannot be updated.`);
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

/** Undefined where the document doesn't speak of the rows below it. */
function listIn(document: Document, reference: MappedReference): Document[] | undefined {
  if (!reference.isList) {
    const nested = nestedIn(document, reference);
    return nested ? [nested] : nested === null ? [] : undefined;
  }
  const list = withoutNullMarks(document[reference.name]);
  if (list === undefined || reference.reducedTo) return undefined;
  if (Array.isArray(list) && list.every(isRecord)) return list;
  throw new Refusal(400, `The field "${reference.name}" must be a list of records.`);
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

/** Fields that are taken for a key may be only a part of it. */
export function checkOne({ table }: MappedTable, count: number): void {
  if (count > 1) throw new Refusal(400, `The key names several rows of ${table}.`);
}

const refused = ({ table }: MappedTable, what: string) =>
  new Refusal(400, `Rows of ${table} cannot be ${what} here.`);
