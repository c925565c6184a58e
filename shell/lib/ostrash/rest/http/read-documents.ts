import { createHash } from "node:crypto";
import { writeJson } from "../../../../../protocol/exact-json";
import { quoted } from "../../../../../protocol/quoted-names";
import { type QueriedRow, queryResults } from "../../sessions/query-rows";
import type { WorkingSession } from "../../sessions/working-session";
import { Bytes } from "./exact-values";
import { type Condition, join, ownRows, withValues } from "./filter";
import { documentValue } from "./json-text";
import {
  keyColumns,
  linkOf,
  type MappedReference,
  type MappedTable,
  nothingMerged,
  type Values,
} from "./mapping";
import type { UserTable } from "./stored-tables";

export interface Page {
  condition: Condition;
  order?: string[];
  limit: number;
  offset?: number;
  /** Nobody else may change them before the transaction ends. */
  forUpdate?: boolean;
}

export type Document = Record<string, unknown>;

export interface FoundDocument {
  fields: Document;
  /** The fields whose changes count. */
  checked: Document;
  /** What its row holds, also in columns that bind it to others and that no field shows. */
  stored: Values;
  /** The rows that belong to it. */
  related: Map<MappedReference, FoundDocument[]>;
}

/** Which version of a document this is. */
export function etagOf({ checked }: Pick<FoundDocument, "checked">): string {
  return createHash("sha256").update(writeJson(checked)).digest("hex").toUpperCase();
}

/** Rows whose values can be asked for again. */
export async function keyRows(
  session: WorkingSession,
  sql: string,
  params: unknown[],
): Promise<QueriedRow[]> {
  const [{ rows, types }] = await queryResults(session, sql, params);
  for (const name of Object.keys(types).filter((one) => types[one] === "bytes")) {
    for (const row of rows) row[name] &&= new Bytes(String(row[name]));
  }
  return rows;
}

/** Reads documents with one query for each level, however many rows there are. */
export async function readDocuments(
  session: WorkingSession,
  table: UserTable,
  { condition, forUpdate, limit, offset = 0, order = [] }: Page,
): Promise<FoundDocument[]> {
  const { sql, values } = join("AND", [condition, ownRows(table, "t")]);
  // Without an order, the next page could bring the same rows again.
  const sorted = [...order, ...keyOrder(table)];
  const rows = await keyRows(
    session,
    `SELECT ${selection(table)} FROM ${quoted(table.schema, table.table)} t WHERE ${sql}
     ${sorted.length > 0 ? `ORDER BY ${sorted.join(", ")}` : ""} LIMIT ? OFFSET ?
     ${forUpdate ? "FOR UPDATE" : ""}`,
    [...values, limit, offset],
  );
  return documentsOf(session, table, rows);
}

/** Mappings can show a part of the key, or another one. */
function keyOrder(table: UserTable): string[] {
  const shown = keyColumns(table).map(({ column }) => column);
  return [...new Set([...shown, ...table.primaryKey])].map((name) => `t.${quoted(name)}`);
}

/** By their place: columns can have any name, also one that stands for something else in a query. */
const selection = (table: MappedTable, more: string[] = []): string =>
  columnsRead(table, more)
    .map((column, index) => `t.${quoted(column)} AS c${index}`)
    .concat("1 AS one")
    .join(", ");

/** Fields may share a column with each other, and with what leads to other tables. */
function columnsRead({ columns, hidden = [], references }: MappedTable, more: string[] = []) {
  const own = columns.map(({ column }) => column);
  const links = references.flatMap(({ keys }) => keys.map(({ from }) => from));
  return [...new Set([...own, ...links, ...hidden, ...more])];
}

async function documentsOf(
  session: WorkingSession,
  table: UserTable,
  rows: QueriedRow[],
  more?: string[],
): Promise<FoundDocument[]> {
  const columns = columnsRead(table, more);
  const documents = rows.map((row): FoundDocument => {
    const stored = Object.fromEntries(columns.map((column, index) => [column, row[`c${index}`]]));
    const values = table.columns.map(({ column, datatype, name, noCheck }) => ({
      entry: [name, documentValue(stored[column], datatype)] as const,
      noCheck,
    }));
    return {
      fields: Object.fromEntries(values.map(({ entry }) => entry)),
      checked: Object.fromEntries(
        values.filter(({ noCheck }) => !noCheck).map(({ entry }) => entry),
      ),
      stored,
      related: new Map(),
    };
  });
  for (const reference of table.references) {
    const links = documents.map(({ stored }) => linkOf(reference, (column) => stored[column]));
    const related = await documentsAt(session, reference.table, links);
    for (const [index, document] of documents.entries()) {
      document.related.set(reference, related[index]);
      attach(document, reference);
    }
  }
  return documents;
}

/** So many keys go into one query. Texts are compared with each row that it finds. */
export const keysPerQuery = 500;
const textsPerQuery = 50;

/** The rows with each of these keys, which can consist of different columns. */
export async function documentsAt(
  session: WorkingSession,
  table: UserTable,
  keys: Array<Values | undefined>,
): Promise<FoundDocument[][]> {
  const found = new Map<string, FoundDocument[]>();
  const distinct = new Map(keys.map((key) => [JSON.stringify(key), key]));
  const all = [...distinct.values()].filter((key) => key !== undefined);
  const columnsOf = (key: Values) => JSON.stringify(Object.keys(key));
  for (const columns of new Set(all.map(columnsOf))) {
    const wanted = all.filter((key) => columnsOf(key) === columns);
    // Texts that differ can be the same key, which only the server knows.
    const areTexts = wanted.some((key) => Object.values(key).some(isText));
    const size = areTexts ? textsPerQuery : keysPerQuery;
    for (let start = 0; start < wanted.length; start += size) {
      await findDocuments(session, table, wanted.slice(start, start + size), areTexts, found);
    }
  }
  return keys.map((key) => found.get(JSON.stringify(key)) ?? []);
}

const isText = (value: unknown) => typeof value !== "number" && !(value instanceof Bytes);

/** Notes the rows by the texts of the keys that they have. */
async function findDocuments(
  session: WorkingSession,
  table: UserTable,
  keys: Values[],
  areTexts: boolean,
  found: Map<string, FoundDocument[]>,
): Promise<void> {
  const columns = Object.keys(keys[0]);
  const order = keyOrder(table);
  const conditions = keys.map((key) => withValues(key, "t."));
  const { sql, values } = join("AND", [join("OR", conditions), ownRows(table, "t")]);
  const places = areTexts ? `CONCAT(${conditions.map((one) => one.sql)})` : "NULL";
  const rows = await keyRows(
    session,
    `SELECT ${places} AS places, ${selection(table, columns)}
     FROM ${quoted(table.schema, table.table)} t WHERE ${sql}
     ${order.length > 0 ? `ORDER BY ${order.join(", ")}` : ""}`,
    [...(areTexts ? conditions.flatMap((one) => one.values) : []), ...values],
  );
  const documents = await documentsOf(session, table, rows, columns);
  for (const [index, document] of documents.entries()) {
    const { stored } = document;
    const own = columns.map((column) => [column, plainNumber(stored[column])]);
    const belongsTo = areTexts
      ? keys.filter((_, place) => String(rows[index].places)[place] === "1")
      : [Object.fromEntries(own)];
    for (const key of belongsTo.map((one) => JSON.stringify(one))) {
      const known = found.get(key);
      if (known) known.push(document);
      else found.set(key, [document]);
    }
  }
}

/** Numbers can be asked for without the zeros that their column gives them. */
const plainNumber = (part: unknown) => (typeof part === "string" ? Number(part) : part);

/** Shows in a document the rows that belong to it. */
function attach({ checked, fields, related }: FoundDocument, reference: MappedReference): void {
  const { isList, isMerged, name, reducedTo } = reference;
  const rows = related.get(reference) ?? [];
  if (isMerged) {
    Object.assign(fields, rows[0]?.fields ?? nothingMerged({ references: [reference] }));
    Object.assign(checked, rows[0]?.checked);
    return;
  }
  const shown = (side: "fields" | "checked") => {
    const all = rows.map((one) => (reducedTo ? one[side][reducedTo] : one[side]));
    return isList ? all : (all[0] ?? null);
  };
  fields[name] = shown("fields");
  checked[name] = shown("checked");
}

/** Leaves in a document what a client has asked for, as in "name,address.city" or "!photo". */
export function choose(document: Document, choice: string | null, table: MappedTable): Document {
  if (!choice) return document;
  const keys = new Set(table.allows.update ? keysInLists(table) : []);
  const paths = choice.split(",").map((path) => path.trim());
  const left = paths.filter((path) => path.startsWith("!")).map((path) => path.slice(1));
  const taken = paths.filter((path) => !path.startsWith("!"));
  const covers = (path: string, of: string) => of === path || of.startsWith(`${path}.`);
  const isWanted = (path: string) =>
    keys.has(path) ||
    (taken.length > 0
      ? taken.some((one) => covers(path, one) || covers(one, path))
      : !left.includes(path));
  const filtered = (value: unknown, path: string): unknown => {
    if (Array.isArray(value)) return value.map((one) => filtered(one, path));
    if (typeof value !== "object" || value === null || value.constructor !== Object) return value;
    return Object.fromEntries(
      Object.entries(value).flatMap(([name, member]) => {
        const inner = path ? `${path}.${name}` : name;
        return isWanted(inner) ? [[name, filtered(member, inner)]] : [];
      }),
    );
  };
  return filtered(document, "") as Document;
}

/**
 * What comes along where documents can be written back, whatever is chosen: rows of lists would be taken for new
 * ones without their keys, and for those that take the place of all that are there.
 */
function keysInLists({ references }: MappedTable, path = ""): string[] {
  return references.flatMap(({ isList, isMerged, name, table }) => {
    const inner = isMerged ? path : `${path}${name}.`;
    const own = isList ? keyColumns(table).map((column) => `${inner}${column.name}`) : [];
    return [...own, ...keysInLists(table, inner)];
  });
}
