import { expect, it } from "vitest";
import { MessageType } from "../../../base/protocol-enums";
import { QueryType } from "../../../base/statement-kinds";
import type { ResultSet } from "../../results/result-set";
import { addOutput, isOnlyText, noResult, without } from "./result-data";
import type { OutputItem } from "./result-records";

const item = (content: string, index?: number, type = MessageType.Info): OutputItem => {
  return { type, content, index };
};
const set = { resultId: "a" } as ResultSet;

it("joins what one statement has printed", () => {
  const texts = [
    [item("a", 0)],
    [item("b", 0), item("failed", 0, MessageType.Error)],
    [item("c", 1), item("d", 1)],
  ];
  const { output } = texts.reduce(addOutput, noResult);
  expect(output.map(({ content }) => content)).toEqual(["ab", "failed", "c", "d"]);
});

const text = { ...noResult, output: [item("x")] };
const sets = { ...text, sets: [set] };
const end = { executionInfo: { text: "OK" } };

it.each([
  ["an UPDATE", noResult, end, QueryType.Update, true],
  ["an empty SELECT", noResult, end, QueryType.Select, false],
  ["an empty SELECT behind results", sets, end, QueryType.Select, false],
  ["an empty SELECT among texts", text, end, QueryType.Select, true],
  ["rows still to come", noResult, {}, QueryType.Show, false],
])("shows %s as text or not", (_, data, packet, queryType, expected) => {
  expect(isOnlyText(data, { type: "resultSetRows", rows: [], ...packet }, queryType)).toBe(
    expected,
  );
});

it("drops the texts with the last result", () => {
  const other = { resultId: "b" } as ResultSet;
  const both = { ...sets, sets: [set, other] };
  expect(without(both, "a")).toEqual({ output: sets.output, sets: [other] });
  expect(without(sets, "a")).toEqual(noResult);
});
