import { writeJson } from "../../../../../protocol/exact-json";
import { quoted } from "../../../../../protocol/quoted-names";
import { isRecord } from "../../arguments";
import { sameName } from "../../engines/ostra/types/names";
import { queryRows } from "../../sessions/query-rows";
import type { WorkingSession } from "../../sessions/working-session";
import type { Answer } from "./answers";
import type { ServedObject } from "./catalog";
import { keyText } from "./document-fields";
import { conditionOf, isLimiting, join, orderOf, ownRows, withValues } from "./filter";
import { columnValue, isBoolean, isNumeric, parseExactly, refuseRounded } from "./json-text";
import { keyColumns, type MappedTable } from "./mapping";
import { mediaOf } from "./media";
import {
  choose,
  type Document,
  etagOf,
  type FoundDocument,
  keyRows,
  readDocuments,
} from "./read-documents";
import { checkOne, type NamedField, notFound, Refusal, refusalOf } from "./refusal";
import { isTaken } from "./row-batch";
import {
  allTables,
  currentTable,
  forUser,
  type StoredTable,
  storedTable,
  type UserTable,
} from "./stored-tables";
import { DocumentWriter } from "./write-documents";

/** A request for the documents of a table or view. */
export interface ObjectRequest {
  method: string;
  object: ServedObject & { table: MappedTable };
  /** Where the object's documents stand. */
  url: string;
  /** What follows the object's path. */
  key?: string;
  query: URLSearchParams;
  body: unknown;
  userId?: string;
  /** The header of a change that is meant for one version alone. */
  ifMatch?: string;
  withLinks: boolean;
}

type UserRequest = ObjectRequest & { object: { table: UserTable } };
type WritingRequest = ObjectRequest & { object: { table: StoredTable } };

/** Answers the text that goes out, digit for digit. */
export async function answerObject(session: WorkingSession, asked: ObjectRequest): Promise<Answer> {
  // Before any transaction, which is to see all that others have written until it holds its rows.
  const table = forUser(await currentTable(session, asked.object.table), asked.userId);
  try {
    return await answer(session, { ...asked, object: { ...asked.object, table } });
  } catch (error) {
    throw refusalOf(error, allTables(table).flatMap(namedFields));
  }
}

/** Also by the key that a column is for itself. */
function namedFields({ columns, primaryKey, stored, table }: UserTable): NamedField[] {
  return stored.flatMap(({ isUnique, name: column }) => {
    const name = columns.find((one) => sameName(one.column, column))?.name;
    const isPrimary = String(primaryKey) === column;
    const keys = [...(isUnique ? [column] : []), ...(isPrimary ? ["PRIMARY"] : [])];
    return [column, ...keys.map((key) => `${table}.${key}`)].map((one) => ({ column: one, name }));
  });
}

async function answer(session: WorkingSession, request: UserRequest): Promise<Answer> {
  const { key, method, object } = request;
  if (method === "GET") {
    const read = () => (key === undefined ? find(session, request) : get(session, request));
    // Rows of other tables are read after those that they belong to: both must be of one state.
    return object.table.references.length > 0 ? inTransaction(session, read) : read();
  }
  const table = await storedTable(session, object.table);
  const writing = { ...request, object: { ...object, table } };
  if (method === "POST" && key === undefined)
    return inTransaction(session, () => create(session, writing));
  if (method === "PUT" && key !== undefined) return put(session, writing);
  if (method === "DELETE") return inTransaction(session, () => remove(session, writing));
  throw notFound();
}

/** A misspelt name would leave documents without anybody noticing. */
function chosenFields({ object, query }: ObjectRequest): string | null {
  const choice = query.get("f");
  for (const path of choice?.split(",") ?? []) {
    const name = path.trim().replace(/^!/, "");
    if (name && !hasField(object.table, name.split("."))) {
      throw new Refusal(400, `There is no field "${name}".`);
    }
  }
  return choice;
}

function hasField({ columns, references }: MappedTable, [name, ...below]: string[]): boolean {
  if (columns.some((one) => one.name === name)) return true;
  return references.some((one) => {
    if (one.isMerged) return hasField(one.table, [name, ...below]);
    return one.name === name && (below.length === 0 || hasField(one.table, below));
  });
}

async function get(session: WorkingSession, request: UserRequest): Promise<Answer> {
  const { object } = request;
  const found = await readOne(session, request, keyOf(request));
  if (object.row.crud_operation_format === "MEDIA") return mediaOf(object, found.fields);
  return writeJson(shown(found, request, chosenFields(request)));
}

async function find(session: WorkingSession, request: UserRequest): Promise<string> {
  const { object, query, url, withLinks } = request;
  const { itemsPerPage, table } = object;
  const filter = filterOf(query);
  const choice = chosenFields(request);
  const limit = wholeNumber(query.get("limit")) ?? itemsPerPage;
  const offset = wholeNumber(query.get("offset")) ?? 0;
  const found = await readDocuments(session, table, {
    condition: conditionOf(filter, table, "t"),
    order: orderOf(filter, table, "t"),
    // One more tells whether there are any.
    limit: limit + 1,
    offset,
  });
  const items = found.slice(0, limit).map((one) => shown(one, request, choice));
  return writeJson({
    items,
    limit,
    offset,
    hasMore: found.length > limit,
    count: items.length,
    links: withLinks ? [{ rel: "self", href: url }] : [],
  });
}

async function create(session: WorkingSession, request: WritingRequest): Promise<string> {
  const document = bodyOf(request);
  const key = await new DocumentWriter(session).insert(request.object.table, document);
  if (Object.keys(key).length === 0) {
    // Nothing tells the new row from others.
    return writeJson(shown({ fields: document, checked: document }, request));
  }
  return writeJson(shown(await readOne(session, request, key), request));
}

/** A unique value can be taken by another row of the document, which leaves it: then all begins anew. */
async function put(session: WorkingSession, request: WritingRequest): Promise<string> {
  const attempt = (setsValuesAside: boolean) =>
    inTransaction(session, () => replace(session, request, setsValuesAside));
  try {
    return await attempt(false);
  } catch (error) {
    if (request.object.table.references.length === 0 || !isTaken(error)) throw error;
    return attempt(true).catch((other) => {
      // Meanwhile, somebody else can have been faster.
      throw other instanceof Refusal && other.status === 412 ? other : error;
    });
  }
}

async function replace(
  session: WorkingSession,
  request: WritingRequest,
  setsValuesAside: boolean,
): Promise<string> {
  const { table } = request.object;
  const document = bodyOf(request);
  const key = keyOf(request);
  if (!table.allows.update)
    throw new Refusal(400, `Rows of ${table.table} cannot be updated here.`);
  const held = await readOne(session, request, key, true);
  const { etag } = (document._metadata ?? {}) as { etag?: unknown };
  checkVersion(held, request, etag);
  refuseRounded(document, held.fields);
  await new DocumentWriter(session, setsValuesAside).update(table, key, document, held);
  return writeJson(shown(await readOne(session, request, key), request));
}

async function remove(session: WorkingSession, request: WritingRequest): Promise<string> {
  const { object, query } = request;
  const { table } = object;
  if (!table.allows.delete)
    throw new Refusal(400, `Rows of ${table.table} cannot be deleted here.`);
  if (request.key !== undefined) {
    const key = keyOf(request);
    checkVersion(await readOne(session, request, key, true), request);
    await new DocumentWriter(session).delete(table, [key]);
    return writeJson({ itemsDeleted: 1 });
  }
  const place = quoted(table.schema, table.table);
  // Whoever alters the table waits from here on. By another type of a column, a filter means other rows.
  await queryRows(session, `SELECT 1 FROM ${place} LIMIT 0 FOR UPDATE`);
  const current = forUser(await currentTable(session, table), request.userId);
  const wanted = conditionOf(filterOf(query), current, "t");
  if (!isLimiting(wanted)) throw new Refusal(400, "Deleting needs a filter.");
  const { sql, values } = join("AND", [wanted, ownRows(table, "t")]);
  const keys = keyColumns(table).map(({ column }) => column);
  if (keys.length === 0) throw new Refusal(400, `Rows of ${table.table} have no key here.`);
  const rows = await keyRows(
    session,
    `SELECT ${keys.map((name) => `t.${quoted(name)}`)} FROM ${place} t WHERE ${sql} FOR UPDATE`,
    values,
  );
  await new DocumentWriter(session).delete(table, rows);
  return writeJson({ itemsDeleted: rows.length });
}

/** The document and the request may both say which version they mean. */
function checkVersion(held: FoundDocument, { ifMatch = "*" }: ObjectRequest, known?: unknown) {
  const current = etagOf(held);
  const isMeant = ifMatch.trim() === "*" || ifMatch.includes(current);
  if (isMeant && (known === undefined || known === current)) return;
  throw new Refusal(412, "The document has been changed since it was read.");
}

async function readOne(
  session: WorkingSession,
  request: UserRequest,
  key: Record<string, unknown>,
  forUpdate = false,
): Promise<FoundDocument> {
  const { table } = request.object;
  const page = { condition: withValues(key, "t."), limit: 2, forUpdate };
  const found = await readDocuments(session, table, page);
  if (found.length === 0) throw new Refusal(404, "There is no such document.");
  checkOne(table, found.length);
  return found[0];
}

function shown(
  found: Pick<FoundDocument, "fields" | "checked">,
  { object, url, withLinks }: ObjectRequest,
  choice: string | null = null,
) {
  const keys = keyColumns(object.table).map(({ name }) => {
    const value = found.fields[name];
    return encodeURIComponent(typeof value === "string" ? value : keyText(value));
  });
  return {
    ...choose(found.fields, choice, object.table),
    links: withLinks ? [{ rel: "self", href: `${url}/${keySegment(keys)}` }] : [],
    _metadata: { etag: etagOf(found) },
  };
}

/** No address can end with nothing, "." or "..": such a key has a comma behind it. */
const keySegment = (parts: string[]) => parts.join(",").replace(/^\.{0,2}$/, "$&,");

function keyOf({ key = "", object }: ObjectRequest): Record<string, unknown> {
  const columns = keyColumns(object.table);
  // Commas within a value are encoded.
  const values = key.split(",").map(decodeURIComponent);
  if (values.length === columns.length + 1 && values.at(-1) === "") values.pop();
  if (columns.length === 0 || values.length !== columns.length) throw notFound();
  const entries = columns.map(({ column, datatype }, index) => {
    const text = values[index];
    const value = isBoolean(datatype) && /^(true|false)$/.test(text) ? text === "true" : text;
    // The server would take "1a" for the number 1.
    if (value === text && isNumeric(datatype) && !/^-?\d+(\.\d+)?$/.test(text)) throw notFound();
    return [column, columnValue(value, datatype)];
  });
  return Object.fromEntries(entries);
}

function filterOf(query: URLSearchParams): Record<string, unknown> {
  const text = query.get("q");
  if (!text) return {};
  const filter = parsed(text, "The filter is no JSON text.");
  if (!isRecord(filter)) throw new Refusal(400, "The filter must be a record.");
  return filter;
}

export function parsed(text: string, problem: string): unknown {
  try {
    return parseExactly(text, (digits) => digits);
  } catch {
    throw new Refusal(400, problem);
  }
}

function bodyOf({ body }: ObjectRequest): Document {
  if (!isRecord(body)) throw new Refusal(400, "The document must be a record.");
  return body;
}

function wholeNumber(text: string | null): number | undefined {
  if (text === null) return undefined;
  if (!/^\d{1,9}$/.test(text)) throw new Refusal(400, `"${text}" is no whole number.`);
  return Number(text);
}

async function inTransaction<Result>(
  session: WorkingSession,
  work: () => Promise<Result>,
): Promise<Result> {
  await session.call("startTransaction");
  try {
    const result = await work();
    await session.call("commit");
    return result;
  } catch (error) {
    await session.call("rollback");
    throw error;
  }
}
