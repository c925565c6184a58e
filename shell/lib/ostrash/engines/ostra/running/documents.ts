import { serverError } from "../errors";
import type { FoundTable } from "../pieces/translation";
import type { Change, Expression, Insert, Query } from "../reading/syntax";
import type { LockTarget } from "../session/connection";
import type { Run, ServerSession } from "../session/server-session";
import { whileSet } from "../session/while-set";
import { translateQuery } from "../translating/queries";
import type { Value } from "../types/column-type";
import type { DualityObject, DualityOperation } from "../types/definitions";
import { isObject, type Json, parseJson } from "../types/json";
import { type ObjectName, sameName } from "../types/names";
import { asText } from "../types/store";
import { evaluate, readRows } from "./data";
import { type Document, refuse } from "./document-rows";
import { DocumentWriter } from "./document-writer";

type DocumentView = Extract<FoundTable, { kind: "view" }>;

const operations = { insert: "INSERT", update: "UPDATE", delete: "DELETE" };

/** The JSON duality view that a statement changes, if it is one. */
export function changedView(session: ServerSession, node: Change): DocumentView | undefined {
  let name: ObjectName;
  if (node.kind === "insert") name = node.table;
  else if (node.source.kind === "table" && !("targets" in node && node.targets)) name = node.source;
  else return undefined;
  const t = session.translation();
  const { table: found } = t.touch(name, operations[node.kind]);
  return found.kind === "view" && found.definition.duality ? found : undefined;
}

/** Writes documents into the tables that they are made of: all of them, or none. */
export function changeDocuments(
  session: ServerSession,
  node: Change,
  view: DocumentView,
  run: Run,
): void {
  const { rights, variables } = session;
  const { definer, security } = view.definition;
  const duality = view.definition.duality!;
  const rows = new DocumentWriter(session);
  session.enterTransaction();
  session.requireChanges();
  const operation = operations[node.kind];
  rights.meet({ any: [operation], schema: view.schema, object: view.definition.name });
  // Who may write to none of its tables would only hold others off.
  const writer = security === "DEFINER" ? rights.of(definer) : rights;
  const any = ["INSERT", "UPDATE", "DELETE"];
  const tables = tablesOf(duality);
  const needs = tables.map((one) => ({ any, columns: [], ...one }));
  if (!needs.some((need) => writer.holds(need))) writer.meet(needs[0]);
  const rowsAffected = session.changeTables(tables, () => {
    const changes =
      node.kind === "insert"
        ? newDocuments(session, node, view, run)
        : changedDocuments(session, node, view, run);
    const write = () =>
      changes.filter(({ after, before }) => {
        if (!before) rows.insert(duality, after!);
        else if (!after) rows.remove(duality, before);
        else return rows.update(duality, before, after);
        return true;
      }).length;
    return whileSet(session, { depth: session.depth + 1, rights: writer }, write);
  });
  variables.rowCount = rowsAffected;
  run.sink.end({ rowsAffected });
}

/** Where the rows of documents lie. */
const tablesOf = ({ schema, table, fields }: DualityObject): LockTarget[] => [
  { schema, object: table },
  ...fields.flatMap((field) => ("object" in field ? tablesOf(field.object) : [])),
];

interface DocumentChange {
  before?: Document;
  after?: Document;
}

function newDocuments(
  session: ServerSession,
  { columns = [], ignore, onDuplicate, query, replace, rows = [] }: Insert,
  view: DocumentView,
  run: Run,
): DocumentChange[] {
  if (ignore || replace || onDuplicate) {
    throw serverError("notSupported", "replacing and leaving out documents");
  }
  const [column] = view.definition.columns;
  const unknown = columns.find((name) => !sameName(name, column));
  if (unknown !== undefined) throw serverError("unknownColumn", unknown, "field list");
  const t = session.translation(run);
  noteChange(t, view, "INSERT");
  const source = query && translateQuery(t, query);
  session.prepare(t);
  const values = source
    ? Array.from(readRows(session, t, source.sql, source.columns))
    : rows.map((row) => evaluate(session, row, run).map(({ value }) => value));
  return values.map((row, index) => {
    if (row.length !== 1) throw serverError("valueCount", index + 1);
    return { after: withoutTag(readDocument(row[0] as Value, column)) };
  });
}

function changedDocuments(
  session: ServerSession,
  node: Exclude<Change, Insert>,
  view: DocumentView,
  run: Run,
): DocumentChange[] {
  const { limit, order, source, where, with: common } = node;
  const isUpdate = node.kind === "update";
  if (!where && !limit && session.settings.get("", "sql_safe_updates")) {
    throw serverError("unsafeChange");
  }
  const at = { start: 0, end: 0 };
  const [column] = view.definition.columns;
  const { alias, name } = source as Extract<typeof source, { kind: "table" }>;
  const items: Expression[] = [{ kind: "column", path: [alias ?? name, column], ...at }];
  for (const { path, value } of isUpdate ? node.assignments : []) {
    if (!sameName(path.at(-1)!, column)) {
      throw serverError("unknownColumn", path.join("."), "field list");
    }
    // The last one counts.
    items[1] = value;
  }
  const query: Query = {
    kind: "select",
    distinct: false,
    items: items.map((expression) => ({ expression })),
    from: source,
    windows: [],
    where,
    order,
    limit: limit && { count: limit },
    with: common,
    ...at,
  };
  const t = session.translation(run);
  const { columns, sql } = translateQuery(t, query);
  noteChange(t, view, isUpdate ? "UPDATE" : "DELETE");
  session.prepare(t);
  return Array.from(readRows(session, t, sql, columns), ([old, value]) => {
    const before = readDocument(old as Value, column);
    if (!isUpdate) return { before: withoutTag(before) };
    const after = readDocument(value as Value, column);
    const [tag, known] = [tagOf(after), tagOf(before)];
    if (tag !== undefined && tag !== known) throw serverError("changedMeanwhile", name);
    return { before: withoutTag(before), after: withoutTag(after) };
  });
}

function noteChange(
  t: ReturnType<ServerSession["translation"]>,
  { definition, schema }: DocumentView,
  operation: DualityOperation,
): void {
  t.touch({ schema, name: definition.name }).written.set(operation, new Set(definition.columns));
}

function readDocument(value: Value, column: string): Document {
  if (value === null) throw serverError("columnNotNull", column);
  let document: Json;
  try {
    document = parseJson(asText(value));
  } catch (error) {
    throw serverError("invalidJson", (error as Error).message, column);
  }
  return isObject(document) ? document : refuse(`${column} must be a JSON object`);
}

/** Says which state of the document somebody has read. */
function tagOf({ _metadata: metadata }: Document): Json | undefined {
  return isObject(metadata) ? metadata.etag : undefined;
}

const withoutTag = ({ _metadata, ...content }: Document): Document => content;
