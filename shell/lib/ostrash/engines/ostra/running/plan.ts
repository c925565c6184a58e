import { type Access, accessOf } from "../../../explaining/access";
import { planFields, withCosts } from "../../../explaining/plan-costs";
import { type PlanLine, planSteps } from "../../../explaining/plan-steps";
import type { PlanStep } from "../../engine";
import type { FoundTable, Translation } from "../pieces/translation";
import { parseStatement, type Statement } from "../reading/statement";
import { toBindings } from "../session/connection";
import { serverFailure } from "../session/failures";
import type { ServerSession, StatementText } from "../session/server-session";
import type { PlanFlags } from "../session/statistics";
import { translateQuery } from "../translating/queries";
import { translateChange } from "./data";

/** Translates what has a plan: queries and changes. */
function translated(t: Translation, statement: Statement): string | undefined {
  switch (statement.kind) {
    case "query":
      return translateQuery(t, statement.query).sql;
    case "insert":
    case "update":
    case "delete": {
      const change = translateChange(t, statement);
      // Rows of joined tables are found before the first of them changes.
      return (change.keep ?? change).sql;
    }
    default:
      return undefined;
  }
}

/** Asks SQLite how it would go about a statement. */
function planLines(
  session: ServerSession,
  statement: Statement,
  run: StatementText,
  t = session.translation(run),
): PlanLine[] {
  const sql = translated(t, statement);
  if (sql === undefined) return [];
  session.prepare(t);
  try {
    const lines = session.connection.database
      .prepare(`EXPLAIN QUERY PLAN ${sql}`)
      .all(toBindings(t.bindings));
    return (lines as { id: bigint; parent: bigint; detail: string }[]).map(
      ({ id, parent, detail }) => ({
        id: Number(id),
        parent: Number(parent),
        // The translator tells tables of one name apart by a mark.
        detail: detail.replace(/~+(?= |$)/g, ""),
      }),
    );
  } catch (error) {
    throw serverFailure(error);
  }
}

/**
 * Plans a statement, or the one whose plan it asks for. With `analyze` a query also runs to its end;
 * changes never do.
 */
export function planStatement(
  session: ServerSession,
  run: StatementText,
  analyze: boolean,
): { lines: PlanLine[]; step: PlanStep } {
  const statement = parseStatement(run.sql, session.settings.readingMode());
  if (statement.kind === "explain") {
    return planStatement(session, { ...run, sql: statement.sql }, analyze);
  }
  const t = session.translation(run);
  const lines = planLines(session, statement, run, t);
  const step = withCosts(planStep(lines, statement), (name) => sizeOf(session, t.named.get(name)));
  if (analyze && statement.kind === "query") {
    const start = performance.now();
    let rows = 0;
    const sink = { columns() {}, row: () => void rows++, end() {} };
    session.perform(statement, { ...run, sink });
    Object.assign(step, { seconds: (performance.now() - start) / 1000, found: rows });
  }
  return { lines, step };
}

/** About how many rows a table has: its last row's number is at hand, a count would read it all. */
function sizeOf(session: ServerSession, table?: FoundTable): number {
  if (table?.kind !== "table") return 1000;
  try {
    const [last] = session.connection.values(
      // Asked for both at once, SQLite would look at every row.
      `SELECT (SELECT max(_rowid_) FROM ${table.sql}) - (SELECT min(_rowid_) FROM ${table.sql}) + 1`,
    );
    return Number(last ?? 0);
  } catch {
    return 1000;
  }
}

/** What the plan of a query tells of the work that it makes. */
export function planFlags(
  session: ServerSession,
  statement: Statement,
  run: StatementText,
): PlanFlags {
  const t = session.translation(run);
  const lines = planLines(session, statement, run, t);
  const count = (pattern: RegExp) => lines.filter(({ detail }) => pattern.test(detail)).length;
  const scans = count(/^SCAN (?!CONSTANT)/);
  const readWhole = lines.flatMap(({ detail }) => {
    const access = accessOf(detail);
    const table = access && ["ALL", "index"].includes(access.type) && t.named.get(access.table);
    return table && table.kind === "table" ? table : [];
  });
  return {
    scans,
    rowsRead: readWhole.reduce((sum, table) => sum + sizeOf(session, table), 0),
    joinScans: Math.max(0, scans - 1),
    sorts: count(/FOR ORDER BY/),
    temporaryTables: count(/^(USE TEMP B-TREE|MATERIALIZE)/),
  };
}

/** Rows of EXPLAIN in its old form, a line for each table. */
export function planRows(lines: PlanLine[]): Record<string, string | number | null>[] {
  const sorts = lines.some(({ detail }) => /FOR ORDER BY/.test(detail));
  const groups = lines.some(({ detail }) => /FOR (GROUP BY|DISTINCT)/.test(detail));
  const rows = lines.flatMap(({ detail, parent }) => {
    const access = accessOf(detail);
    return access ? [{ ...access, isInner: parent !== 0 }] : [];
  });
  const extra = (access: Access, index: number) =>
    [
      access.condition && "Using where",
      index === 0 && groups && "Using temporary",
      index === 0 && sorts && "Using filesort",
    ]
      .filter(Boolean)
      .join("; ");
  if (rows.length === 0) {
    return [
      {
        id: 1,
        select_type: "SIMPLE",
        table: null,
        type: null,
        key: null,
        ref: null,
        rows: null,
        Extra: "No tables used",
      },
    ];
  }
  return rows.map((access, index) => ({
    id: 1,
    select_type: access.isInner ? "SUBQUERY" : "SIMPLE",
    table: access.table,
    type: access.type,
    key: access.key ?? null,
    ref: access.condition ?? null,
    rows: null,
    Extra: extra(access, index) || null,
  }));
}

/** The plan as nested steps, for FORMAT=JSON, FORMAT=TREE and the page's drawing. */
function planStep(lines: PlanLine[], statement: Statement): PlanStep {
  const inputs = planSteps(lines);
  const titles: Record<string, string> = {
    insert: "Insert rows",
    update: "Update rows",
    delete: "Delete rows",
  };
  if (inputs.length === 1 && !titles[statement.kind]) return inputs[0];
  return { title: titles[statement.kind] ?? "Result", details: [], inputs };
}

export function planTree(step: PlanStep, depth = 0): string {
  const details = step.details.length > 0 ? `  (${step.details.join("; ")})` : "";
  const cost = step.cost === undefined ? "" : `  (cost=${step.cost} rows=${step.rows})`;
  const time =
    step.seconds === undefined
      ? ""
      : `  (actual time=${(step.seconds * 1000).toFixed(3)} rows=${step.found})`;
  const subject = step.subject ? ` on ${step.subject}` : "";
  const line = `${"    ".repeat(depth)}-> ${step.title}${subject}${details}${cost}${time}\n`;
  return line + step.inputs.map((input) => planTree(input, depth + 1)).join("");
}

/** The plan in the shape of the server's JSON. */
export function planJson(step: PlanStep): string {
  const shape = (one: PlanStep): object => ({
    ...planFields(one),
    ...(one.details.length > 0 ? { details: one.details } : {}),
    ...(one.inputs.length > 0 ? { inputs: one.inputs.map(shape) } : {}),
  });
  return JSON.stringify({ query_block: { select_id: 1, ...shape(step) } }, null, 2);
}
