import type { Statement } from "../reading/statement";
import type { Expression, SelectItem } from "../reading/syntax";
import type { Run, ServerSession } from "../session/server-session";
import { callsAny } from "../translating/certain-calls";

/**
 * Runs a statement after the functions that it calls once for all: those in a query without tables and in
 * the rows of INSERT … VALUES. So they see and change what the session's own transaction does.
 */
export const functionsFirst =
  <Node extends Statement>(work: (session: ServerSession, node: Node, run: Run) => void) =>
  (session: ServerSession, node: Node, run: Run): void => {
    const rows = ownValues(node);
    if (!rows.some((row) => row.some(callsAny))) {
      work(session, node, run);
      return;
    }
    session.asOne(() =>
      session.functions.before(rows.flat(), run, (forms) =>
        work(session, withValues(node, forms, run.sql) as Node, run),
      ),
    );
  };

function ownValues(node: Statement): Expression[][] {
  if (node.kind === "insert" && node.rows) return node.rows;
  const query = node.kind === "insert" || node.kind === "query" ? node.query : undefined;
  if (query?.kind !== "select") return [];
  const { from, group, having, items, where } = query;
  return from || group || having || where ? [] : [items.map(({ expression }) => expression)];
}

function withValues(node: Statement, values: Expression[], sql: string): Statement {
  if (node.kind === "insert" && node.rows) {
    const all = values.values();
    return { ...node, rows: node.rows.map((row) => row.map(() => all.next().value!)) };
  }
  const isOfQuery = node.kind === "insert" || node.kind === "query";
  if (!isOfQuery || node.query?.kind !== "select") return node;
  const items = node.query.items.map((item, index): SelectItem => {
    const { alias, expression: former } = item;
    const expression = values[index];
    // The column is still called like what has come before.
    return expression === former || expression.kind !== "column"
      ? { alias, expression }
      : { alias: alias ?? sql.slice(former.start, former.end), expression };
  });
  return { ...node, query: { ...node.query, items } } as Statement;
}
