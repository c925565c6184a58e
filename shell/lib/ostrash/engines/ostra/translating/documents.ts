import { isNumeric } from "../pieces/comparisons";
import { type Piece, quoteName, type Translation } from "../pieces/translation";
import { readQuery } from "../reading/queries";
import type { Expression } from "../reading/syntax";
import type { ViewDefinition } from "../types/definitions";
import { parsePath } from "../types/json";
import { rowNumberColumn } from "./changes";
import { type TranslatedQuery, translateQuery } from "./queries";
import { columnSql, type Scope } from "./scope";

/** Stands beside the documents of a view: the primary key of the rows that they begin with. */
const keyColumn = "~key";

/**
 * The query of a JSON duality view, whose documents tell their state. Beside them stands their key, so
 * that one of many is found without reading all.
 */
export function translateDocuments(
  t: Translation,
  view: ViewDefinition,
  schema: string,
): TranslatedQuery {
  const { definer, duality, query, security } = view;
  const table = t.around.table({ schema: duality!.schema, name: duality!.table }, schema);
  const primary = table.kind === "table" && rowNumberColumn(table.definition)?.name;
  const field = duality!.fields.find((one) => "column" in one && one.column === primary);
  const translate = () => {
    const node = t.around.parse(query, readQuery);
    if (!field || node.kind !== "select") return translateQuery(t, node);
    const key: Expression = { kind: "column", path: [primary as string], start: 0, end: 0 };
    const items = [...node.items, { expression: key, alias: keyColumn }];
    return translateQuery(t, { ...node, items });
  };
  const { columns, effects, sql } = t.inside(
    schema,
    query.text,
    translate,
    security === "DEFINER" ? definer : undefined,
  );
  const [document, ...keys] = columns;
  const names = ["data", ...keys.map(({ name }) => name)].map(quoteName);
  const items = [t.call("tag_document", names[0]), ...names.slice(1)];
  return {
    sql: `WITH "~d"(${names.join(", ")}) AS (${sql}) SELECT ${items.join(", ")} FROM "~d"`,
    effects,
    columns: [
      { ...document, documentKey: field?.key },
      ...keys.map((column) => ({ ...column, invisible: true })),
    ],
  };
}

/** The key of a document where a condition compares it with numbers, as in data->'$._id' = 5. */
export function documentKey(scope: Scope, node: Expression, others: Piece[]): Piece | undefined {
  return others.every(({ type }) => isNumeric(type)) ? keyAskedFor(scope, node) : undefined;
}

function keyAskedFor(scope: Scope, node: Expression): Piece | undefined {
  // As text or as a whole number it is equal to the same numbers.
  if (node.kind === "cast" && node.type.name === "bigint" && !node.type.unsigned) {
    return keyAskedFor(scope, node.operand);
  }
  if (node.kind !== "call") return undefined;
  if (node.name === "JSON_UNQUOTE") return keyAskedFor(scope, node.arguments[0]);
  const isRead = ["JSON_EXTRACT", "JSON_VALUE"].includes(node.name);
  if (!isRead || node.arguments.length !== 2) return undefined;
  const [document, path] = node.arguments;
  if (document.kind !== "column" || path.kind !== "literal") return undefined;
  const [found] = scope.find(document.path);
  const asked = found?.column.documentKey && parsePath(String(path.value));
  const [step] = asked || [];
  if (!step || asked!.length !== 1 || typeof step === "string" || !("key" in step))
    return undefined;
  if (step.key !== found.column.documentKey) return undefined;
  const key = found.source.columns.find(({ name }) => name === keyColumn)!;
  return { sql: scope.sqlOf(columnSql(found.source, key)), type: key.type, column: true };
}
