import type { PlanStep } from "../engines/engine";
import { describeStep } from "./access";

/** A line of SQLite's own account of a plan. */
export interface PlanLine {
  id: number;
  parent: number;
  detail: string;
}

/**
 * SQLite lists the parts of a plan side by side. Here each holds what it works on: a sorting the
 * tables before it, a table the sub-query that it stands for.
 */
export function planSteps(lines: PlanLine[], parent = 0): PlanStep[] {
  const prepared = new Map<string, PlanStep>();
  let steps: PlanStep[] = [];
  for (const { id, detail } of lines.filter((line) => line.parent === parent)) {
    const sorting = /^USE TEMP B-TREE FOR (.*)$/.exec(detail)?.[1];
    if (sorting) {
      const title = sorting.includes("ORDER") ? "Sort" : "Temporary table";
      steps = [{ title, subject: sorting, details: [], inputs: joined(steps) }];
      continue;
    }
    const step = { ...describeStep(detail), inputs: planSteps(lines, id) };
    const [, kind, name] = /^(MATERIALIZE|CO-ROUTINE|SCAN|SEARCH) (\S+)/.exec(detail) ?? [];
    if (kind === "MATERIALIZE" || kind === "CO-ROUTINE") {
      prepared.set(name, step);
    } else {
      const source = prepared.get(name);
      prepared.delete(name);
      steps.push(source ? { ...step, inputs: [source, ...step.inputs] } : step);
    }
  }
  return joined([...prepared.values(), ...steps]);
}

function joined(steps: PlanStep[]): PlanStep[] {
  const tables = steps.filter((step) => step.access);
  return tables.length > 1 ? [{ title: "Nested loop", details: [], inputs: steps }] : steps;
}
