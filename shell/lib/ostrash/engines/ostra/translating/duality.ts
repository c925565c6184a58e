import { serverError } from "../errors";
import type { Piece, Translation } from "../pieces/translation";
import { readQuery } from "../reading/queries";
import type { Expression, FunctionCall, Query } from "../reading/syntax";
import type {
  DualityField,
  DualityObject,
  StoredText,
  TableDefinition,
} from "../types/definitions";
import { sameName } from "../types/names";
import { callFunction } from "./calls";
import { expression } from "./expressions";
import type { Scope } from "./scope";

/** A table of the view under the name that its columns go by. */
interface Place {
  schema: string;
  table: TableDefinition;
  name: string;
  hasAlias: boolean;
}

/**
 * What the query of a JSON duality view says about tables, columns and the links between them. The
 * query has been translated before, so all its names are known.
 */
export function dualityObject(t: Translation, query: StoredText, schema: string): DualityObject {
  return t.inside(schema, query.text, () => readObject(t, t.around.parse(query, readQuery)));
}

/** An object with more members than one call takes is put together from several. */
export function objectPiece(t: Translation, scope: Scope, node: FunctionCall): Piece {
  const parts: Expression[] = [];
  for (let at = 0; at < node.arguments.length; at += mostArguments) {
    const args = node.arguments.slice(at, at + mostArguments);
    const { end, start } = args[0];
    parts.push({ kind: "call", name: "JSON_OBJECT", arguments: args, start, end });
  }
  return parts.length === 1
    ? expression(t, scope, parts[0])
    : callFunction(t, scope, { kind: "call", name: "JSON_MERGE_PRESERVE", arguments: parts });
}

const mostArguments = 98;

function refuse(what: string): never {
  throw serverError("notSupported", `${what} in a JSON duality view`);
}

function readObject(t: Translation, query: Query, parent?: Place): DualityObject {
  const { from } = query as { from?: { kind: string } };
  if (query.kind !== "select" || query.items.length !== 1 || from?.kind !== "table") {
    refuse("anything but one object of one table");
  }
  if (query.with || query.order || query.limit || query.group || query.having || query.distinct) {
    refuse("sorting and grouping");
  }
  const source = query.from as Extract<typeof query.from, { kind: "table" }>;
  const found = t.table(source);
  if (found.kind !== "table") refuse("views");
  if (found.definition.temporary) refuse("temporary tables");
  const place = {
    schema: found.schema,
    table: found.definition,
    name: source.alias ?? source.name,
    hasAlias: source.alias !== undefined,
  };
  const call = objectCall(query.items[0].expression, parent !== undefined);
  const fields: DualityField[] = [];
  for (let at = 0; at < call.arguments.length; at += 2) {
    const key = (call.arguments[at] as { value: string }).value;
    if (fields.some((field) => field.key === key)) throw serverError("duplicateColumn", key);
    fields.push({ key, ...readField(t, call.arguments[at + 1], place) });
  }
  const { name } = found.definition;
  const link = parent && query.where ? readLink(query.where, parent, place) : undefined;
  if (query.where ? !link : parent) refuse("anything but a link of two columns behind WHERE");
  return { schema: found.schema, table: name, allows: call.allows ?? [], link, fields };
}

function objectCall(node: Expression, isNested: boolean): FunctionCall {
  const list = isNested && node.kind === "call" && node.name === "JSON_ARRAYAGG";
  const call = list ? node.arguments[0] : node;
  return call.kind === "call" && call.name === "JSON_DUALITY_OBJECT"
    ? call
    : refuse("anything but JSON_DUALITY_OBJECT");
}

function readField(
  t: Translation,
  value: Expression,
  place: Place,
): { column: string } | { object: DualityObject } {
  if (value.kind === "query") return { object: readObject(t, value.query, place) };
  return { column: columnOf(value, place) ?? refuse("expressions") };
}

function readLink(
  condition: Expression,
  parent: Place,
  child: Place,
): { baseColumn: string; referencedColumn: string } | undefined {
  if (condition.kind !== "binary" || condition.operator !== "=") return undefined;
  for (const [one, other] of [
    [condition.left, condition.right],
    [condition.right, condition.left],
  ]) {
    const referencedColumn = columnOf(other, child);
    const baseColumn = columnOf(one, parent);
    // Without a table in front, a name means the inner table first.
    const isInner = one.kind === "column" && one.path.length === 1 && columnOf(one, child);
    if (baseColumn && referencedColumn && !isInner) return { baseColumn, referencedColumn };
  }
  return undefined;
}

function columnOf(node: Expression, { hasAlias, name, schema, table }: Place): string | undefined {
  if (node.kind !== "column") return undefined;
  const [column, tableName, schemaName] = [...node.path].reverse();
  if (tableName !== undefined && !sameName(tableName, name)) return undefined;
  if (schemaName !== undefined && (hasAlias || !sameName(schemaName, schema))) return undefined;
  return table.columns.find((one) => sameName(one.name, column))?.name;
}
