import { createHash } from "node:crypto";
import { writeJson } from "../../../../../protocol/exact-json";
import { quoted } from "../../../../../protocol/quoted-names";
import { type QueriedRow, queryResults } from "../../sessions/query-rows";
import type { WorkingSession } from "../../sessions/working-session";
import { Bytes } from "./exact-values";
import { type Condition, join, ownRows, withValues } from "./filter";
import { documentValue } from "./json-text";
import { fieldNames, keyColumns, type MappedReference, type MappedTable } from "./mapping";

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
}

/** Which version of a document this is. */
export function etagOf({ checked }: FoundDocument): string {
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
  table: MappedTable,
  { condition, forUpdate, limit, offset = 0, order = [] }: Page,
): Promise<FoundDocument[]> {
  const { sql, values } = join("AND", [condition, ownRows(table, "t")]);
  // Without an order, the next page could bring the same rows again.
  const keys = table.columns
    .filter(({ isKey }) => isKey)
    .map(({ column }) => `t.${quoted(column)}`);
  const sorted = [...order, ...keys];
  const rows = await keyRows(
    session,
    `SELECT ${selection(table)} FROM ${quoted(table.schema, table.table)} t WHERE ${sql}
     ${sorted.length > 0 ? `ORDER BY ${sorted.join(", ")}` : ""} LIMIT ? OFFSET ?
     ${forUpdate ? "FOR UPDATE" : ""}`,
    [...values, limit, offset],
  );
  return documentsOf(session, table, rows);
}

/** The columns by their place, since fields may share one, then the keys that lead to other tables. */
function selection({ columns, references }: MappedTable, more: string[] = []): string {
  const own = columns.map(({ column }, index) => `t.${quoted(column)} AS c${index}`);
  const keys = references.flatMap(({ keys }, index) =>
    keys.map(({ from }, part) => `t.${quoted(from)} AS k${index}_${part}`),
  );
  const links = more.map((column, part) => `t.${quoted(column)} AS l${part}`);
  return [...own, ...keys, ...links, "1 AS one"].join(", ");
}

async function documentsOf(
  session: WorkingSession,
  table: MappedTable,
  rows: QueriedRow[],
): Promise<FoundDocument[]> {
  const documents = rows.map((row) => {
    const values = table.columns.map(({ datatype, name, noCheck }, index) => ({
      entry: [name, documentValue(row[`c${index}`], datatype)] as const,
      noCheck,
    }));
    return {
      fields: Object.fromEntries(values.map(({ entry }) => entry)) as Document,
      checked: Object.fromEntries(
        values.filter(({ noCheck }) => !noCheck).map(({ entry }) => entry),
      ) as Document,
    };
  });
  for (const [index, reference] of table.references.entries()) {
    const keyOf = (row: QueriedRow) => reference.keys.map((_, part) => row[`k${index}_${part}`]);
    const related = await relatedDocuments(session, reference, rows.map(keyOf));
    for (const [place, row] of rows.entries()) {
      attach(documents[place], reference, related.get(JSON.stringify(keyOf(row))) ?? []);
    }
  }
  return documents;
}

/** So many keys go into one query. Texts are compared with each row that it finds. */
export const keysPerQuery = 500;
const textsPerQuery = 50;

/** The rows that belong to each key. */
async function relatedDocuments(
  session: WorkingSession,
  { keys, table }: MappedReference,
  wanted: unknown[][],
): Promise<Map<string, FoundDocument[]>> {
  const related = new Map<string, FoundDocument[]>();
  const distinct = new Map(
    wanted.filter((key) => !key.includes(null)).map((key) => [JSON.stringify(key), key]),
  );
  const all = [...distinct.values()];
  // Texts that differ can be the same key, which only the server knows.
  const areTexts = all.some((key) => key.some((part) => typeof part === "string"));
  const columns = keys.map(({ to }) => to);
  const order = table.columns
    .filter(({ isKey }) => isKey)
    .map(({ column }) => `t.${quoted(column)}`);
  const size = areTexts ? textsPerQuery : keysPerQuery;
  for (let start = 0; start < all.length; start += size) {
    const asked = all.slice(start, start + size);
    const conditions = asked.map((key) =>
      withValues(Object.fromEntries(columns.map((column, part) => [column, key[part]])), "t."),
    );
    const { sql, values } = join("AND", [join("OR", conditions), ownRows(table, "t")]);
    const places = areTexts ? `CONCAT(${conditions.map((one) => one.sql)})` : "NULL";
    const rows = await keyRows(
      session,
      `SELECT ${places} AS places, ${selection(table, columns)}
       FROM ${quoted(table.schema, table.table)} t WHERE ${sql}
       ${order.length > 0 ? `ORDER BY ${order.join(", ")}` : ""}`,
      [...(areTexts ? conditions.flatMap((one) => one.values) : []), ...values],
    );
    const found = await documentsOf(session, table, rows);
    for (const [index, row] of rows.entries()) {
      const belongsTo = areTexts
        ? asked.filter((_, place) => String(row.places)[place] === "1")
        : [columns.map((_, part) => row[`l${part}`])];
      for (const key of belongsTo.map((one) => JSON.stringify(one))) {
        const known = related.get(key);
        if (known) known.push(found[index]);
        else related.set(key, [found[index]]);
      }
    }
  }
  return related;
}

function attach(
  { checked, fields }: FoundDocument,
  { isList, isMerged, name, reducedTo, table }: MappedReference,
  related: FoundDocument[],
): void {
  if (isMerged) {
    const none = Object.fromEntries(fieldNames(table).map((one) => [one, null]));
    Object.assign(fields, related[0]?.fields ?? none);
    Object.assign(checked, related[0]?.checked);
    return;
  }
  const shown = (side: keyof FoundDocument) => {
    const all = related.map((one) => (reducedTo ? one[side][reducedTo] : one[side]));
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
