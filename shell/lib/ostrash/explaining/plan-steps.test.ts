import { expect, it } from "vitest";
import type { PlanStep } from "../engines/engine";
import { planSteps } from "./plan-steps";

const shape = ({ title, inputs }: PlanStep): string =>
  inputs.length ? `${title}(${inputs.map(shape).join(", ")})` : title;

it("puts a sorting above the tables, and a sub-query below the table that it stands for", () => {
  const details: [number, string][] = [
    [0, "CO-ROUTINE v"],
    [1, "SCAN a"],
    [1, "USE TEMP B-TREE FOR GROUP BY"],
    [0, "SCAN v"],
    [0, "SEARCH b USING INDEX i (x=?) LEFT-JOIN"],
    [0, "USE TEMP B-TREE FOR ORDER BY"],
  ];
  const lines = details.map(([parent, detail], index) => ({ id: index + 1, parent, detail }));
  const steps = planSteps(lines);
  expect(steps.map(shape)).toEqual([
    "Sort(Nested loop(Table scan(Co-routine(Temporary table(Table scan))), Index look-up))",
  ]);
});
