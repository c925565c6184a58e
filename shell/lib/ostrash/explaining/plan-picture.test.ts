import { expect, it } from "vitest";
import type { PlanStep } from "../engines/engine";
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
  ["bottomUp", ["Result", "Scan", "&quot;a&lt;b&gt;&amp;c&quot;", "3 rows", "full"]],
  ["topDown", ["Scan", "&quot;a&lt;b&gt;&amp;c&quot;", "3 rows", "full", "Result"]],
] as const)("draws %s, with names as plain text", (layout, expected) => {
  expect(textsFromTop(drawPlan(plan, { ...usual, layout }))).toEqual(expected);
});
