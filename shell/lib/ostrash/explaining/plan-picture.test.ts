import { expect, it } from "vitest";
import type { PlanStep } from "../engines/engine";
import { withCosts } from "./plan-costs";
import { drawPlan } from "./plan-picture";

const plan: PlanStep = {
  title: "Result",
  details: [],
  inputs: [{ title: "Scan", subject: `"a<b>&c"`, details: ["full"], rows: 3, inputs: [] }],
};
const usual = { compact: false, darkMode: false, showDescription: true } as const;

const textsFromTop = (svg: string) =>
  [...svg.matchAll(/<text x="[\d.]+" y="([\d.]+)"[^>]*>([^<]*)</g)]
    .sort((first, second) => Number(first[1]) - Number(second[1]))
    .map((match) => match[2]);

it.each([
  ["bottomUp", ["Result", "Scan", "&quot;a&lt;b&gt;&amp;c&quot;", "about 3 rows", "full"]],
  ["topDown", ["Scan", "&quot;a&lt;b&gt;&amp;c&quot;", "about 3 rows", "full", "Result"]],
] as const)("draws %s, with names as plain text", (layout, expected) => {
  expect(textsFromTop(drawPlan(plan, { ...usual, layout }))).toEqual(expected);
});

it("says of each box what the step does and costs", () => {
  const scan: PlanStep = {
    title: "Table scan",
    subject: "t",
    table: "t",
    access: "ALL",
    details: [],
    inputs: [],
  };
  const sizes = (size: number) =>
    withCosts({ title: "Sort", details: [], inputs: [scan] }, () => size);
  const svg = drawPlan(sizes(1000), { ...usual, layout: "bottomUp" });
  expect(svg).toMatch(/^<svg [^>]*width="[\d.]+" height="[\d.]+"/);
  expect(svg).toContain(
    '<g data-operation="Table scan on t" data-access_type="ALL" data-table_name="t" data-estimated_rows="1000" data-estimated_total_cost="100">',
  );
  const [small, large] = [sizes(10).cost!, sizes(1000).cost!];
  expect(large).toBeGreaterThan(small * 50);
});
