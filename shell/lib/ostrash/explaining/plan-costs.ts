import type { PlanStep } from "../engines/engine";

/**
 * Adds rows and costs to a plan. SQLite tells none, so they follow from the sizes of the tables
 * alone: the same each time, and good for comparing the steps of a plan with each other.
 */
export function withCosts(step: PlanStep, sizeOf: (table: string) => number): PlanStep {
  const inputs = step.inputs.map((input) => withCosts(input, sizeOf));
  const { rows, cost } = estimate(step, inputs, sizeOf);
  return {
    ...step,
    inputs,
    rows: Math.max(1, Math.round(rows)),
    cost: Math.round(cost * 10) / 10,
  };
}

interface Estimate {
  rows: number;
  cost: number;
}

const costOfRow = 0.1;

/** The part of a table that each way of access is taken to meet. */
const shares: Record<string, number> = { ALL: 1, index: 1, range: 0.3, ref: 0.01, eq_ref: 0 };

function estimate(step: PlanStep, inputs: PlanStep[], sizeOf: (table: string) => number): Estimate {
  const before = inputs.reduce((sum, input) => sum + input.cost!, 0);
  if (step.access && step.table) {
    const [source] = inputs;
    const size = source?.rows ?? sizeOf(step.table);
    const rows = Math.max(1, size * shares[step.access]);
    const search =
      step.access === "ALL" || step.access === "index" ? 0 : Math.log2(size + 1) * 0.05;
    return { rows, cost: before + search + rows * costOfRow };
  }
  if (step.title === "Nested loop") {
    // Each further table is visited once for every row found so far.
    return inputs.reduce<Estimate>(
      (loop, input) => ({
        rows: loop.rows * input.rows!,
        cost: loop.cost + loop.rows * input.cost!,
      }),
      { rows: 1, cost: 0 },
    );
  }
  const rows = Math.max(1, ...inputs.map((input) => input.rows!));
  const work = step.title === "Sort" ? Math.log2(rows + 1) * 0.01 : 0.01;
  return { rows, cost: before + rows * work };
}

/** What is known of a step, by the names that the server's own plans use. */
export function planFields(step: PlanStep): Record<string, string | number> {
  const { title, subject, access, table, key, rows, cost, found, seconds } = step;
  const all = {
    operation: subject ? `${title} on ${subject}` : title,
    access_type: access,
    table_name: table,
    index_name: key,
    estimated_rows: rows,
    estimated_total_cost: cost,
    actual_rows: found,
    actual_seconds: seconds,
  };
  return Object.fromEntries(
    Object.entries(all).filter(([, value]) => value !== undefined),
  ) as never;
}
