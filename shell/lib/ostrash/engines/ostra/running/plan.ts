import { type PlanLine, planSteps } from "../../../explaining/plan-steps";
import type { PlanStep } from "../../engine";
import { parseStatement, type Statement } from "../reading/statement";
import { toBindings } from "../session/connection";
import { serverFailure } from "../session/failures";
import type { Run, ServerSession } from "../session/server-session";
import type { PlanFlags } from "../session/statistics";
import { translateDelete, translateInsert, translateUpdate } from "../translating/changes";
import { translateQuery } from "../translating/queries";
import type { Translation } from "../translating/translation";

/** Translates what has a plan: queries and changes. */
function translated(t: Translation, statement: Statement): string | undefined {
  switch (statement.kind) {
    case "query":
      return translateQuery(t, statement.query).sql;
    case "insert":
      return translateInsert(t, statement).sql;
    case "update":
      return translateUpdate(t, statement).sql;
    case "delete":
      return translateDelete(t, statement).sql;
    default:
      return undefined;
  }
}

/** Asks SQLite how it would go about a statement. */
export function planLines(
  session: ServerSession,
  statement: Statement,
  run: Pick<Run, "sql" | "parameters">,
): PlanLine[] {
  const t = session.translation(run);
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
        detail,
      }),
    );
  } catch (error) {
    throw serverFailure(error);
  }
}

/** Plans a statement. With `analyze` a query also runs to its end; changes never do. */
export function planStatement(
  session: ServerSession,
  run: Pick<Run, "sql" | "parameters">,
  analyze: boolean,
): { lines: PlanLine[]; step: PlanStep } {
  const statement = parseStatement(run.sql, session.settings.readingMode());
  const lines = planLines(session, statement, run);
  const step = planStep(lines, statement);
  if (analyze && statement.kind === "query") {
    const start = performance.now();
    let rows = 0;
    const sink = { columns() {}, row: () => void rows++, end() {} };
    session.perform(statement, { ...run, sink });
    Object.assign(step, { seconds: (performance.now() - start) / 1000, rows });
  }
  return { lines, step };
}

export function planFlags(lines: PlanLine[]): PlanFlags {
  const count = (pattern: RegExp) => lines.filter(({ detail }) => pattern.test(detail)).length;
  const scans = count(/^SCAN (?!CONSTANT)/);
  return {
    scans,
    joinScans: Math.max(0, scans - 1),
    sorts: count(/FOR ORDER BY/),
    temporaryTables: count(/^(USE TEMP B-TREE|MATERIALIZE)/),
  };
}

interface Access {
  table: string;
  /** The server's word for the way to the rows: "ALL", "ref", "range", "index", "eq_ref". */
  type: string;
  key?: string;
  condition?: string;
}

function accessOf(detail: string): Access | undefined {
  const match = /^(SCAN|SEARCH) (\S+)(?: USING (.*))?$/.exec(detail);
  if (!match || match[2] === "CONSTANT") return undefined;
  const [, word, table, using = ""] = match;
  const key = /INDEX ([^\s(]+)/.exec(using)?.[1].replace(/^.*\./, "");
  const condition = /\((.*)\)$/.exec(using)?.[1];
  const isPrimary = /PRIMARY KEY/.test(using);
  const equals = condition !== undefined && !/[<>]/.test(condition);
  const type =
    word === "SCAN" ? (key ? "index" : "ALL") : !equals ? "range" : isPrimary ? "eq_ref" : "ref";
  return {
    table,
    type,
    // Other keys are made with names of their own.
    key: isPrimary || /autoindex/.test(key ?? "") ? "PRIMARY" : key,
    condition,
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
  const inputs = planSteps(lines, describe);
  const titles: Record<string, string> = {
    insert: "Insert rows",
    update: "Update rows",
    delete: "Delete rows",
  };
  if (inputs.length === 1 && !titles[statement.kind]) return inputs[0];
  return { title: titles[statement.kind] ?? "Result", details: [], inputs };
}

function describe(detail: string): Omit<PlanStep, "inputs"> {
  const access = accessOf(detail);
  if (!access) return { title: sentence(detail), details: [] };
  const titles: Record<string, string> = {
    ALL: "Table scan",
    index: "Index scan",
    range: "Index range scan",
    ref: "Index look-up",
    eq_ref: "Single row look-up",
  };
  return {
    title: titles[access.type],
    subject: access.table,
    details: [
      access.key && `Key: ${access.key}`,
      access.condition && `Condition: ${access.condition}`,
    ].filter((line) => line !== undefined),
    expensive: access.type === "ALL" || undefined,
  };
}

function sentence(detail: string): string {
  const text = detail.toLowerCase();
  return text[0].toUpperCase() + text.slice(1);
}

export function planTree(step: PlanStep, depth = 0): string {
  const details = step.details.length > 0 ? `  (${step.details.join("; ")})` : "";
  const time =
    step.seconds === undefined
      ? ""
      : `  (actual time=${(step.seconds * 1000).toFixed(3)} rows=${step.rows})`;
  const subject = step.subject ? ` on ${step.subject}` : "";
  const line = `${"    ".repeat(depth)}-> ${step.title}${subject}${details}${time}\n`;
  return line + step.inputs.map((input) => planTree(input, depth + 1)).join("");
}

/** The plan in the shape of the server's JSON. */
export function planJson(step: PlanStep): string {
  const shape = (one: PlanStep): object => ({
    operation: one.subject ? `${one.title} on ${one.subject}` : one.title,
    ...(one.details.length > 0 ? { details: one.details } : {}),
    ...(one.inputs.length > 0 ? { inputs: one.inputs.map(shape) } : {}),
  });
  return JSON.stringify({ query_block: { select_id: 1, ...shape(step) } }, null, 2);
}
