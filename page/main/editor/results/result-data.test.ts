import { expect, it } from "vitest";
import { DBType } from "../../../base/connection-details";
import { MessageType } from "../../../base/protocol-enums";
import { QueryType } from "../../../base/statement-kinds";
import { generateColumnInfo } from "../../../controls";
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
  ["an UPDATE", end, QueryType.Update, true],
  ["an empty SELECT", end, QueryType.Select, false],
  [
    "SELECT … INTO",
    { ...end, columns: generateColumnInfo(DBType.Ostra, [{ name: "*", type: "", length: 0 }]) },
    QueryType.Select,
    true,
  ],
  ["rows still to come", {}, QueryType.Show, false],
])("shows %s among texts as one or not", (_, packet, queryType, expected) => {
  expect(isOnlyText(text, { type: "resultSetRows", rows: [], ...packet }, queryType)).toBe(
    expected,
  );
});

it("drops the texts with the last result", () => {
  const other = { resultId: "b" } as ResultSet;
  const both = { ...sets, sets: [set, other] };
  expect(without(both, "a")).toEqual({ output: sets.output, sets: [other] });
  expect(without(sets, "a")).toEqual(noResult);
});
