import { expect, it } from "vitest";
import { splitStatements } from "../../../parsing/ostra/statement-splitter";
import { markEmptyStatements } from "./empty-statements";
import { statementAtCaret, statementsToRun } from "./statement-choice";

const sql = "SELECT 1; SELECT 2;\n-- note\nDELIMITER $$\nSELECT 3$$\nDELIMITER ;\nSELECT 4;\n\n";

/** The statements as the live list has them. */
const listOf = (text: string) =>
  markEmptyStatements(
    (from, to) => text.slice(from, to),
    splitStatements(text, ";", 90000, ""),
  ).map(({ contentStart, delimiter = ";", span, state }) => {
    return { length: span.length, content: contentStart - span.start, state, delimiter };
  });
const statements = listOf(sql);
const textIn =
  (text: string) =>
  ({ length, start }: { start: number; length: number }) =>
    text.slice(start, start + length).trim();
const textOf = textIn(sql);

it.each([
  ["everything", undefined, ["SELECT 1", "SELECT 2", "SELECT 3", "SELECT 4"]],
  ["what a selection touches", [3, 10], ["SELECT 1", "SELECT 2"]],
  ["not what ends where the selection begins", [9, 3], ["SELECT 2"]],
  ["not what only begins where the selection ends", [0, 10], ["SELECT 1"]],
  ["nothing when no more than blanks are selected", [9, 0], []],
])("runs %s", (_, selection, expected) => {
  const span = selection && { start: selection[0], length: selection[1] };
  expect(statementsToRun(statements, span).map(textOf)).toEqual(expected);
});

it.each([
  ["in a statement", "SELECT 1".length - 2, "SELECT 1"],
  ["between two", "SELECT 1;".length, "SELECT 1"],
  ["in a command for the delimiter", sql.indexOf("DELIMITER") + 3, undefined],
  ["behind the last one", sql.length, "SELECT 4"],
])("finds the statement at a caret %s", (_, offset, expected) => {
  const found = statementAtCaret(statements, offset);
  expect(found && textOf(found)).toBe(expected);
});

it.each([
  ["SELECT 1; -- done", ["SELECT 1"]],
  ["/* a * b */; # c\n; ;;SELECT 1 # d", ["SELECT 1 # d"]],
  ["-- only this", []],
  [
    "/*!80000 SET a = 1 */; /* a */ SELECT 1 /* b */;",
    ["/*!80000 SET a = 1 */", "/* a */ SELECT 1 /* b */"],
  ],
  ["--1; /* open", ["--1", "/* open"]],
])("leaves out of %j what has nothing to run", (text, expected) => {
  expect(statementsToRun(listOf(text)).map(textIn(text))).toEqual(expected);
});

it("means the statement above while the caret is behind it on its line", () => {
  // The second text is no comment to the server.
  for (const next of ["DELETE FROM t;", "--DELETE FROM"]) {
    const own = listOf(`SELECT 1; -- one\n${next}`);
    const indexAt = (offset: number, start: number, length: number) =>
      statementAtCaret(own, offset, { start, length })?.index;
    expect([indexAt(10, 0, 16), indexAt(16, 0, 16), indexAt(17, 17, 14)]).toEqual([0, 0, 1]);
  }
});
