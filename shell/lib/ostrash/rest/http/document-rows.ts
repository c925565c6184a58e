import { writeJson } from "../../../../../protocol/exact-json";
import { quoted } from "../../../../../protocol/quoted-names";
import { type QueriedRow, queryRows } from "../../sessions/query-rows";
import type { WorkingSession } from "../../sessions/working-session";
import { keyValues, nestedIn } from "./document-fields";
import { join, ownRows, withValues } from "./filter";
import { keyColumns, type MappedReference, type MappedTable, type Values } from "./mapping";
import { type Document, keyRows, keysPerQuery, readDocuments } from "./read-documents";
import { Refusal } from "./refusal";

/** Finds the rows that documents speak of, and how they are bound to each other. */
export class DocumentRows {
  /** What the catalogue has answered: it stays so while documents are written. */
  private readonly catalogue = new Map<string, Promise<QueriedRow[]>>();

  /** Rows that documents name, as long as nothing changes them. */
  private readonly known = new Map<MappedTable, Map<string, Document>>();

  constructor(private readonly session: WorkingSession) {}

  /** Those to rows below name this table's, those to rows above are named by them. */
  async referencesOf(table: MappedTable, side: "above" | "below"): Promise<MappedReference[]> {
    const found: MappedReference[] = [];
    for (const reference of table.references) {
      const { isList, isUnique } = reference;
      const isBelow = isList || (isUnique && (await this.isNamedBy(table, reference)));
      if (isBelow === (side === "below")) found.push(reference);
    }
    return found;
  }

  /** Whether a foreign key of the other table holds its rows to this one's. */
  async isNamedBy(table: MappedTable, reference: MappedReference): Promise<boolean> {
    const { keys, table: other } = reference;
    const found = await this.ask(
      `SELECT 1 FROM information_schema.KEY_COLUMN_USAGE
       WHERE TABLE_SCHEMA = ? AND TABLE_NAME = ? AND COLUMN_NAME = ?
         AND REFERENCED_TABLE_SCHEMA = ? AND REFERENCED_TABLE_NAME = ? AND REFERENCED_COLUMN_NAME = ?`,
      [other.schema, other.table, keys[0].to, table.schema, table.table, keys[0].from],
    );
    return found.length > 0;
  }

  /** The columns of the other table with which a row is bound to it, if it is. */
  async linkOf(
    table: MappedTable,
    { keys }: Pick<MappedReference, "keys">,
    key: Values,
  ): Promise<Values | undefined> {
    if (Object.keys(key).length === 0) return undefined;
    const { sql, values } = join("AND", [withValues(key, "t."), ownRows(table, "t")]);
    const rows = await keyRows(
      this.session,
      `SELECT ${keys.map(({ from }) => quoted(from))} FROM ${quoted(table.schema, table.table)} t WHERE ${sql}`,
      values,
    );
    checkOne(table, rows.length);
    return rows[0] && linkIn(rows[0], { keys });
  }

  /** The document of a row that another one names. */
  async named(table: MappedTable, key: Values): Promise<Document> {
    const known = this.known.get(table)?.get(writeJson(key));
    if (known) return known;
    const page = { condition: withValues(key, "t."), limit: 2 };
    const rows = await readDocuments(this.session, table, page);
    checkOne(table, rows.length);
    if (rows.length === 0) throw new Refusal(400, `There is no such row in ${table.table}.`);
    return rows[0].fields;
  }

  /** Reads at once what the new documents of a list name. What is not found so is looked for alone. */
  async readNamed(table: MappedTable, documents: Document[]): Promise<void> {
    for (const reference of await this.referencesOf(table, "above")) {
      const { keys, table: other } = reference;
      const names = keys.map(({ to }) => to);
      const wanted = new Map<string, Values>();
      for (const document of documents) {
        const nested = nestedIn(document, reference);
        const key = nested && keyValues(other, nested, names);
        if (key) wanted.set(writeJson(key), key);
      }
      const all = [...wanted.values()].map((key) => withValues(key, "t."));
      const known = this.known.get(other) ?? new Map<string, Document>();
      this.known.set(other, known);
      for (let start = 0; start < all.length; start += keysPerQuery) {
        const condition = join("OR", all.slice(start, start + keysPerQuery));
        const found = await readDocuments(this.session, other, { condition, limit: 100_000 });
        const keyTexts = found.map(({ fields }) => writeJson(keyValues(other, fields, names)));
        for (const [index, text] of keyTexts.entries()) {
          // A key that means several rows is refused where it is used.
          const isOne = keyTexts.indexOf(text) === keyTexts.lastIndexOf(text);
          if (isOne) known.set(text, found[index].fields);
        }
      }
    }
  }

  /** Something has been changed. */
  forgetNamed(): void {
    this.known.clear();
  }

  /** The columns that tell the table's rows from each other, whatever of them a mapping shows. */
  async primaryKeyOf(table: MappedTable): Promise<string[]> {
    const columns = (await this.columnsOf(table)).filter(({ role }) => role === "PRI");
    // A view has none but what its mapping says.
    if (columns.length === 0) return keyColumns(table).map(({ column }) => column);
    return columns.map(({ name }) => String(name));
  }

  /** Without a key of its own, it is the row that was there before. */
  async keyOfOne(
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

  /** Whether the server takes both values for the same one in a column. */
  async isEqual({ schema, table }: MappedTable, column: string, pair: unknown[]): Promise<boolean> {
    const { sql, values } = join(
      "AND",
      pair.map((value) => withValues({ [column]: value })),
    );
    const source = `${quoted(schema, table)} WHERE ${sql} LIMIT 1`;
    return (await queryRows(this.session, `SELECT 1 FROM ${source}`, values)).length > 0;
  }

  /** Gives a new row the key that the server would, so that it can be found. Answers the column that counts. */
  async fillKey(table: MappedTable, values: Values): Promise<string | undefined> {
    const isMissing = (name: string) => values[name] === undefined || values[name] === null;
    const missing = keyColumns(table).filter(({ column }) => isMissing(column));
    if (missing.length === 0) return undefined;
    const columns = await this.columnsOf(table);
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

  /** The columns whose values no two rows have together, for each such key. */
  async uniqueKeysOf({ schema, table }: MappedTable): Promise<string[][]> {
    const found = await this.ask(
      `SELECT INDEX_NAME AS \`index\`, COLUMN_NAME AS name FROM information_schema.STATISTICS
       WHERE TABLE_SCHEMA = ? AND TABLE_NAME = ? AND NON_UNIQUE = 0`,
      [schema, table],
    );
    const keys = new Map<unknown, string[]>();
    for (const { index, name } of found) {
      keys.set(index, [...(keys.get(index) ?? []), String(name)]);
    }
    return [...keys.values()];
  }

  /** The columns that name rows of other tables. */
  async namingColumnsOf({ schema, table }: MappedTable): Promise<unknown[]> {
    const found = await this.ask(
      `SELECT COLUMN_NAME AS name FROM information_schema.KEY_COLUMN_USAGE
       WHERE TABLE_SCHEMA = ? AND TABLE_NAME = ? AND REFERENCED_TABLE_NAME IS NOT NULL`,
      [schema, table],
    );
    return found.map(({ name }) => name);
  }

  /** The columns whose values the server alone gives. */
  async computedColumnsOf(table: MappedTable): Promise<string[]> {
    const columns = await this.columnsOf(table);
    return columns
      .filter(({ extra }) => / generated/i.test(String(extra)))
      .map(({ name }) => String(name));
  }

  private columnsOf(table: MappedTable): Promise<QueriedRow[]> {
    return this.ask(
      `SELECT COLUMN_NAME AS name, COLUMN_DEFAULT AS value, EXTRA AS extra, COLUMN_KEY AS role
       FROM information_schema.COLUMNS WHERE TABLE_SCHEMA = ? AND TABLE_NAME = ?`,
      [table.schema, table.table],
    );
  }

  /** Once for all rows of a table or relation. */
  private ask(sql: string, values: string[]): Promise<QueriedRow[]> {
    const about = writeJson([sql, ...values]);
    const known = this.catalogue.get(about) ?? queryRows(this.session, sql, values);
    this.catalogue.set(about, known);
    return known;
  }
}

/** Leads from a row to its own columns. */
export const toItself = (names: string[]) => ({
  keys: names.map((name) => ({ from: name, to: name })),
});

/** Undefined where a column is missing or empty. */
export function linkIn(row: Values, { keys }: Pick<MappedReference, "keys">): Values | undefined {
  const link = keys.map(({ from, to }) => [to, row[from]]);
  return link.every(([, value]) => value !== undefined && value !== null)
    ? Object.fromEntries(link)
    : undefined;
}

/** Fields that are taken for a key may be only a part of it. */
export function checkOne({ table }: MappedTable, count: number): void {
  if (count > 1) throw new Refusal(400, `The key names several rows of ${table}.`);
}

export const refused = ({ table }: MappedTable, what: string) =>
  new Refusal(400, `Rows of ${table} cannot be ${what} here.`);
