import { expect, it } from "vitest";
import type { SQLExecutionContext } from "./blocks/sql-execution-context";
import { createEditorState, disposeEditorState } from "./editor-model";

it("knows the statements of a text and their errors while it changes", async () => {
  const state = createEditorState("SELECT 1;\nSELECT 2", "ostra", { tabId: "test" });
  const { model } = state;
  const block = model.executionContexts!.last as SQLExecutionContext;
  const statements = async () =>
    (await block.getExecutableStatements()).map(({ column, line, text }) => [line, column, text]);
  expect(await statements()).toEqual([
    [1, 1, "SELECT 1"],
    [2, 1, "SELECT 2"],
  ]);

  const range = { startLineNumber: 1, startColumn: 8, endLineNumber: 1, endColumn: 10 };
  model.pushEditOperations(null, [{ range, text: "FROM;\n -- 3\n 4;" }], () => null);
  expect(await statements()).toEqual([
    [1, 1, "SELECT FROM"],
    [2, 2, "-- 3\n 4"],
    [4, 1, "SELECT 2"],
  ]);
  const errors = () =>
    model
      .getAllDecorations()
      .filter(({ options }) => options.inlineClassName === "error")
      .map((each) => model.getValueInRange(each.range));
  await expect.poll(errors, { timeout: 30_000 }).toEqual(["FROM", "4"]);
  disposeEditorState(state);
});
