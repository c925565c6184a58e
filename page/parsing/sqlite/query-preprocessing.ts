import type { ParserRuleContext } from "antlr4ng";
import { unquote } from "../../base/sql-names";
import type { PreprocessedStatement } from "../common/language-service";
import { nodesOfRule } from "../common/tree-search";
import {
  type Any_nameContext,
  type ExprContext,
  type ParseContext,
  type Result_columnContext,
  type Select_coreContext,
  type Select_stmtContext,
  SQLiteParser,
} from "./generated/SQLiteParser";

/** Makes the first query of a script, given with its tree, fetch `count` rows from `offset` on. */
export function preprocessQuery(
  sql: string,
  tree: ParseContext,
  offset: number,
  count: number,
): PreprocessedStatement {
  const end = count > 0 ? endForRowLimit(tree) : undefined;
  const query = end === undefined ? sql : insertAfter(sql, end, ` LIMIT ${offset}, ${count}`);
  return { query, changed: end !== undefined, ...describeResult(tree) };
}

/** Puts a text behind a character of the statement. */
export function insertAfter(sql: string, index: number, text: string): string {
  return sql.slice(0, index + 1) + text + sql.slice(index + 1);
}

function queriesOf(tree: ParseContext): Select_stmtContext[] {
  return (
    tree
      .sql_stmt_list()
      .flatMap((list) => list.sql_stmt())
      // A plan lists the steps of the whole query, so there are no rows to page.
      .filter((statement) => !statement.EXPLAIN_())
      .flatMap((statement) => statement.select_stmt() ?? [])
  );
}

function endForRowLimit(tree: ParseContext): number | undefined {
  const query = queriesOf(tree).at(0);
  // SQLite takes no limit behind VALUES.
  if (!query || query.limit_stmt() || query.select_core().at(-1)?.VALUES_()) return undefined;
  return query.stop?.stop;
}

type ResultDescription = Omit<PreprocessedStatement, "query" | "changed">;

const readOnly: ResultDescription = { updatable: false, fullTableName: "", readOnlyTitles: [] };

/** Whether each row of the result is one row of one table, and which of its columns are not. */
function describeResult(tree: ParseContext): ResultDescription {
  const [list, ...otherLists] = tree.sql_stmt_list();
  const [query] = queriesOf(tree);
  if (otherLists.length > 0 || list?.sql_stmt().length !== 1 || !query) return readOnly;
  const [core, ...otherCores] = query.select_core();
  if (query.with_clause() || otherCores.length > 0) return readOnly;
  const fullTableName = singleTableOf(core);
  if (!fullTableName) return readOnly;

  const columns = core.result_column();
  const hasTableStar = columns.some((column) => column.table_name());
  const readOnlyTitles = columns.flatMap(readOnlyTitle);
  const hasOwnColumn = columns.some((column) => column.STAR() || columnIn(column.expr()));
  const updatable = !hasTableStar && hasOwnColumn && !core.DISTINCT_() && !isAggregate(core);
  return { updatable, fullTableName, readOnlyTitles };
}

/** The table as written, with its schema, when a core reads its rows one by one. */
function singleTableOf(core: Select_coreContext): string | undefined {
  if (!core.SELECT_() || core.GROUP_() || core.HAVING_() || core.WINDOW_()) return undefined;
  const clause = core.from_clause();
  const [table, ...others] = clause?.table_or_subquery() ?? [];
  const name = table?.table_name()?.any_name();
  if (!name || others.length > 0 || clause?.join_clause()) return undefined;
  // What reads like an alias in parentheses is the argument of a function: pragma_table_info('t').
  if (table.table_alias()?.any_name().any_name()) return undefined;
  const schema = table.schema_name()?.any_name();
  return schema ? `${bareName(schema)}.${bareName(name)}` : bareName(name);
}

/** A name without the parentheses around it, which not every statement allows. */
function bareName(node: Any_nameContext): string {
  const inner = node.any_name();
  return inner ? bareName(inner) : node.getText();
}

const aggregates =
  /^(?:avg|count|group_concat|string_agg|sum|total|median|percentile(?:_cont|_disc)?|jsonb?_group_\w+)$/;

/** Whether the core makes one row of many, though it has no GROUP BY. */
function isAggregate(core: Select_coreContext): boolean {
  const { RULE_expr, RULE_select_stmt } = SQLiteParser;
  return core
    .result_column()
    .flatMap((column) => [...nodesOfRule(column, RULE_expr, RULE_select_stmt)] as ExprContext[])
    .some((call) => {
      const name = unquote(call.function_name()?.getText() ?? "").toLowerCase();
      const isGreatest = (name === "max" || name === "min") && call.expr().length === 1;
      return !call.over_clause() && (isGreatest || aggregates.test(name));
    });
}

/** The title of a result column that does not stand for the table's column of that name. */
function readOnlyTitle(column: Result_columnContext): string[] {
  const expression = column.expr();
  if (!expression) return [];
  const own = columnIn(expression);
  const alias = column.column_alias() ?? column.keyword_alias();
  const title = alias ? nameIn(alias.getText()) : (own ?? sourceText(expression));
  return own?.toLowerCase() === title.toLowerCase() ? [] : [title];
}

/** The name of the column that an expression merely names. */
function columnIn(expression: ExprContext | null): string | undefined {
  const name = expression?.column_name()?.any_name();
  return name ? nameIn(bareName(name)) : undefined;
}

function nameIn(text: string): string {
  const name = unquote(text, "\"`'[");
  return name === text ? name : name.replaceAll(text[0] + text[0], text[0]);
}

function sourceText(node: ParserRuleContext): string {
  return node.start?.inputStream?.getTextFromRange(node.start.start, node.stop!.stop) ?? "";
}
