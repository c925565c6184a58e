import type { Database } from "better-sqlite3";
import { type PlanLine, planSteps } from "../../explaining/plan-steps";
import type { PlanStep } from "../engine";

/** The plan of a statement, from SQLite's own account of it. */
export function planOf(database: Database, sql: string, analyze: boolean): PlanStep {
  const statement = database.prepare(`explain query plan ${sql}`);
  const inputs = planSteps(statement.all() as PlanLine[], describe);
  return { title: "Result", details: [], inputs, ...(analyze ? measure(database, sql) : {}) };
}

/** SQLite keeps no times for single steps, so a measured plan tells the whole only. */
function measure(database: Database, sql: string): Pick<PlanStep, "rows" | "seconds"> {
  const statement = database.prepare(sql);
  if (!statement.readonly || !statement.reader) {
    throw new Error("Only a statement that reads can be run for its plan.");
  }
  const start = performance.now();
  let rows = 0;
  for (const _ of statement.raw().iterate()) rows++;
  return { rows, seconds: (performance.now() - start) / 1000 };
}

function describe(detail: string): Omit<PlanStep, "inputs"> {
  const access = /^(SCAN|SEARCH) (\S+)(?: AS (\S+))?(?: USING (.*))?$/.exec(detail);
  if (access) {
    const [, kind, subject, , using] = access;
    const isScan = kind === "SCAN";
    const title = using ? `${isScan ? "Scan" : "Search"} by index` : "Full table scan";
    return { title, subject, details: using ? [using] : [], expensive: isScan && !using };
  }
  const named = /^(MATERIALIZE|CO-ROUTINE) (.*)$/.exec(detail);
  if (named) return { title: sentence(named[1]), subject: named[2], details: [] };
  return { title: sentence(detail), details: [] };
}

function sentence(capitals: string): string {
  return capitals[0] + capitals.slice(1).toLowerCase();
}
