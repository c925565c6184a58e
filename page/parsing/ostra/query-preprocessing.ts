import type { ParserRuleContext } from "antlr4ng";
import { unquote } from "../../base/sql-names";
import type { PreprocessedStatement } from "../common/language-service";
import { childrenByPath, nodesOfRule } from "../common/tree-search";
import {
  OstraKaloParser,
  type QueryContext,
  type QuerySpecificationContext,
  type SelectItemContext,
  SingleTableContext,
  SingleTableParensContext,
} from "./generated/OstraKaloParser";

export interface RowPage {
  offset: number;
  count: number;
  forceSecondaryEngine: boolean;
}

/** Text to put behind a character of the statement. */
interface Insertion {
  after: number;
  text: string;
}

/** Rewrites a query, given with its tree, to fetch one page of rows. */
export function preprocessQuery(
  sql: string,
  tree: QueryContext,
  page: RowPage,
): PreprocessedStatement {
  const insertions: Insertion[] = [];
  const select = firstSelect(tree);
  if (page.forceSecondaryEngine && select) {
    const text = " /*+ SET_VAR(use_secondary_engine = FORCED) */";
    insertions.push({ after: select.SELECT_SYMBOL().symbol.stop, text });
  }
  const end = page.count > 0 ? endForRowLimit(tree) : undefined;
  if (end !== undefined) {
    insertions.push({ after: end, text: ` LIMIT ${page.offset}, ${page.count}` });
  }

  const updatable = isUpdatable(tree);
  return {
    query: insert(sql, insertions),
    changed: end !== undefined,
    updatable,
    fullTableName: updatable && select ? tableOf(select) : "",
    readOnlyTitles: updatable && select ? readOnlyTitles(select) : [],
  };
}

/** Puts texts into a statement. They must come in the order of their places. */
export function insert(sql: string, insertions: readonly Insertion[]): string {
  let result = "";
  let position = 0;
  for (const { after, text } of insertions) {
    result += sql.slice(position, after + 1) + text;
    position = after + 1;
  }
  return result + sql.slice(position);
}

/**
 * Where a row limit can go: behind the outer query, unless that has one. Only a query that returns
 * its rows to us is limited: INSERT … SELECT must copy all rows, and an exported file hold them.
 */
function endForRowLimit(tree: QueryContext): number | undefined {
  const statement = tree.simpleStatement()?.selectStatement();
  if (!statement || nodesOfRule(statement, OstraKaloParser.RULE_intoClause).next().value) {
    return undefined;
  }
  const query = statement.queryExpression();
  return query?.limitClause() ? undefined : query?.stop?.stop;
}

/** The SELECT block of a plain query, or the first one of a UNION. */
function firstSelect(tree: QueryContext): QuerySpecificationContext | undefined {
  const query = tree.simpleStatement()?.selectStatement()?.queryExpression();
  const [first] = query?.queryExpressionBody().queryPrimary() ?? [];
  return first?.querySpecification() ?? undefined;
}

/** Whether each row of the result is one row of one table, with its columns as they are. */
function isUpdatable(tree: QueryContext): boolean {
  const statement = tree.simpleStatement()?.selectStatement();
  const query = statement?.queryExpression();
  if (!statement || !query || statement.lockingClauseList() || query.withClause()) return false;

  const body = query.queryExpressionBody();
  const select = body.queryPrimary(0)?.querySpecification();
  if (!select || body.children.length > 1) return false;
  if (
    select.selectOption().length > 0 ||
    select.intoClause() ||
    select.groupByClause() ||
    select.havingClause() ||
    select.windowClause()
  ) {
    return false;
  }

  const references = select.fromClause()?.tableReferenceList()?.tableReference() ?? [];
  const [reference] = references;
  if (references.length !== 1 || reference.joinedTable().length > 0) return false;
  const factor = reference.tableFactor();
  if (!factor?.singleTable() && !factor?.singleTableParens()) return false;

  const items = select.selectItemList();
  if (items.MULT_OPERATOR()) return true;
  return items.selectItem().every((item) => item.tableWild() || columnsOf(item).length === 1);
}

/** The columns that an item names at its surface: one for `a`, `a->'$.x'` and also `a = b`. */
function columnsOf(item: SelectItemContext): ParserRuleContext[] {
  return childrenByPath(
    item,
    OstraKaloParser.RULE_expr,
    OstraKaloParser.RULE_boolPri,
    OstraKaloParser.RULE_predicate,
    OstraKaloParser.RULE_bitExpr,
    OstraKaloParser.RULE_simpleExpr,
    OstraKaloParser.RULE_columnRef,
  );
}

/** The one table whose rows the result shows, as written in the statement. */
function tableOf(select: QuerySpecificationContext): string {
  const clauses = [...nodesOfRule(select, OstraKaloParser.RULE_fromClause)];
  // A second FROM clause stands in a subquery, and the table is no longer certain.
  if (clauses.length !== 1) return "";
  const factors = [...nodesOfRule(clauses[0], OstraKaloParser.RULE_tableFactor)];
  if (factors.length !== 1) return "";
  let table: unknown = factors[0].children[0];
  if (table instanceof SingleTableParensContext) table = table.singleTable();
  return table instanceof SingleTableContext ? table.tableRef().getText() : "";
}

/** The titles of items that show something else than the table's column of that name. */
function readOnlyTitles(select: QuerySpecificationContext): string[] {
  return select
    .selectItemList()
    .selectItem()
    .filter((item) => !item.tableWild())
    .flatMap((item) => {
      const expression = item.expr()!;
      const alias = item.selectAlias();
      const name = alias?.identifier() ?? alias?.textStringLiteral();
      const [column] = columnsOf(item);
      const isColumn = column && sourceText(column) === sourceText(expression);
      const ownName = isColumn ? unquote(column.stop?.text ?? "") : undefined;
      const title = name ? unquote(name.getText()) : (ownName ?? unquote(sourceText(expression)));
      return ownName?.toLowerCase() === title.toLowerCase() ? [] : [title];
    });
}

function sourceText(node: ParserRuleContext): string {
  return node.start?.inputStream?.getTextFromRange(node.start.start, node.stop!.stop) ?? "";
}
