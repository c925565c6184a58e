import type { Database } from "better-sqlite3";
import { withCosts } from "../../explaining/plan-costs";
import { type PlanLine, planSteps } from "../../explaining/plan-steps";
import type { PlanStep } from "../engine";
import { beginningOf, isWord } from "./pieces";

/** The plan of a statement, or of the one whose plan it asks for, from SQLite's own account of it. */
export function planOf(database: Database, text: string, analyze: boolean): PlanStep {
  const sql = withoutExplain(text);
  const statement = database.prepare(`explain query plan ${sql}`);
  const inputs = planSteps(statement.all() as PlanLine[]);
  const plan = withCosts({ title: "Result", details: [], inputs }, (name) =>
    sizeOf(database, sql, name),
  );
  return analyze ? { ...plan, ...measure(database, sql) } : plan;
}

function withoutExplain(sql: string): string {
  const [explain, query, , behindPlan] = beginningOf(sql);
  if (!isWord(explain, "explain")) return sql;
  return sql.slice((isWord(query, "query") ? behindPlan : query)?.start);
}

/** SQLite keeps no times for single steps, so a measured plan tells the whole only. */
function measure(database: Database, sql: string): Pick<PlanStep, "found" | "seconds"> {
  const statement = database.prepare(sql);
  if (!statement.readonly || !statement.reader) {
    throw new Error("Only a statement that reads can be run for its plan.");
  }
  const start = performance.now();
  let found = 0;
  for (const _ of statement.raw().iterate()) found++;
  return { found, seconds: (performance.now() - start) / 1000 };
}

/**
 * About how many rows a table has, by the number of its last one. The plan knows a table only by its
 * alias, so the name is looked for in front of that.
 */
function sizeOf(database: Database, sql: string, alias: string): number {
  const escaped = alias.replace(/[^\w]/g, "\\$&");
  const before = new RegExp(`([\\w."\`[\\]]+)\\s+(?:as\\s+)?["\`[]?${escaped}\\b`, "i").exec(
    sql,
  )?.[1];
  for (const name of [`"${alias.replaceAll('"', '""')}"`, before]) {
    try {
      const rows = database.prepare(`select max(_rowid_) - min(_rowid_) + 1 from ${name}`).pluck();
      return Number(rows.get() ?? 0);
    } catch {
      // No table, or one without numbers of its rows.
    }
  }
  return 1000;
}
