import type { editor } from "monaco-editor";
import { expect, it } from "vitest";
import { MessageType } from "../../../base";
import { splitStatements } from "../../../parsing/ostra/statement-splitter";
import { createEditorState, disposeEditorState, mixedLanguage } from "../editor-model";
import { monaco } from "../monaco";
import { blockColors } from "../services/block-colors";
import type { ExecutionContext } from "./execution-context";
import { SQLExecutionContext } from "./sql-execution-context";

const languages = { allowed: ["javascript", "sql"], start: "sql", sqlDialect: "ostra" };

function createNotebook(text: string) {
  const state = createEditorState(text, mixedLanguage, { tabId: "test", languages });
  return {
    ...state,
    contexts: state.model.executionContexts!,
    end: () => disposeEditorState(state),
  };
}

const describeBlock = ({ endLine, language, presentation, startLine }: ExecutionContext) =>
  `${language} ${startLine}-${endLine}${presentation.data.output.map(({ content }) => ` ${content}`)}`;

const edit = (model: editor.ITextModel, place: [number, number, number, number], text = "") => {
  const range = new monaco.Range(...place);
  model.pushStackElement();
  model.pushEditOperations(null, [{ range, text }], () => null);
  model.pushStackElement();
};

const answer = ({ presentation }: ExecutionContext, content: string) =>
  presentation.addResultData(
    { type: "text", text: [{ type: MessageType.Text, content }] },
    { resultId: "" },
  );

it("joins blocks over their border, and brings them back with their results", async () => {
  const { contexts, end, model } = createNotebook("");
  // As from a file.
  model.setValue("SELECT 1;\nSELECT 2;\n\\js\na()\n\\sql\nSELECT 3");
  const blocks = () => contexts.content.map(describeBlock);
  for (const [index, block] of contexts.content.entries()) answer(block, `r${index}`);
  const before = ["ostra 1-2 r0", "javascript 3-4 r1", "ostra 5-6 r2"];
  expect(blocks()).toEqual(before);

  const joined = ["ostra 1-4", "ostra 5-6 r2"];
  edit(model, [2, 8, 4, 2], "x\ny\n");
  expect(blocks()).toEqual(joined);
  await model.undo();
  expect(blocks()).toEqual(before);
  await model.redo();
  expect(blocks()).toEqual(joined);
  await model.undo();
  expect(blocks()).toEqual(before);

  // Whole lines take nothing of other blocks away with them, wherever the selection began.
  edit(model, [2, 1, 3, 1]);
  expect(blocks()).toEqual(["ostra 1-1 r0", "javascript 2-3 r1", "ostra 4-5 r2"]);
  await model.undo();
  expect(blocks()).toEqual(before);
  edit(model, [2, 1, 5, 1]);
  expect(blocks()).toEqual(["ostra 1-1 r0", "ostra 2-3 r2"]);
  await model.undo();
  expect(blocks()).toEqual(before);
  edit(model, [1, 1, 5, 1]);
  expect(blocks()).toEqual(["ostra 1-2 r2"]);
  await model.undo();
  expect(blocks()).toEqual(before);
  edit(model, [1, 1, 3, 1]);
  expect(blocks()).toEqual(["javascript 1-2 r1", "ostra 3-4 r2"]);
  await model.undo();
  expect(blocks()).toEqual(before);
  edit(model, [2, 10, 4, 4]);
  expect(blocks()).toEqual(["ostra 1-2 r0", "ostra 3-4 r2"]);
  await model.undo();
  expect(blocks()).toEqual(before);
  edit(model, [4, 4, 6, 9]);
  expect(blocks()).toEqual(["ostra 1-2 r0", "javascript 3-4 r1"]);
  await model.undo();
  expect(blocks()).toEqual(before);

  // An empty block behind a result takes nothing away with it.
  contexts.addContext("javascript", () => edit(model, [6, 9, 6, 9], "\n"));
  expect(blocks()).toEqual([...before, "javascript 7-7"]);
  await model.undo();
  expect(blocks()).toEqual(before);
  await model.redo();
  expect(blocks()).toEqual([...before, "javascript 7-7"]);
  await model.undo();

  // They come back once: what a block has answered since then stays.
  edit(model, [2, 8, 4, 2]);
  await model.undo();
  answer(contexts.content[0], "+");
  edit(model, [1, 1, 1, 1], "x");
  await model.undo();
  expect(blocks()).toEqual(["ostra 1-2 r0+", ...before.slice(1)]);
  end();
});

it("leaves a block in the language chosen for it when its text is undone, unless that came with its own", async () => {
  const { contexts, end, model } = createNotebook("");
  const steps: [act: () => unknown, expected: string][] = [
    [() => edit(model, [1, 1, 1, 1], "a"), "ostra: a"],
    [() => edit(model, [1, 2, 1, 2], "()"), "ostra: a()"],
    [() => contexts.switchContextLanguage(0, "javascript"), "javascript: a()"],
    [() => model.undo(), "javascript: a"],
    [() => model.undo(), "javascript: "],
    [() => edit(model, [1, 1, 1, 1], "DO 1"), "javascript: DO 1"],
    [() => contexts.switchContextLanguage(0, "ostra", true), "ostra: DO 1"],
    [() => model.undo(), "javascript: "],
    [() => model.redo(), "ostra: DO 1"],
  ];
  for (const [act, expected] of steps) {
    await act();
    expect(`${contexts.last.language}: ${model.getValue()}`).toBe(expected);
  }
  end();
});

it("keeps blocks and statements where they belong in random edits with undo", async () => {
  const { contexts, end, model } = createNotebook(
    "SELECT 1;\nSELECT 2;\n\\js\na();\n\\sql\nSELECT 3;\n\\js\nb();\n\\sql\nSELECT 4",
  );
  let seed = 7;
  const random = (limit: number) => {
    seed = (Math.imul(seed, 1664525) + 1013904223) >>> 0;
    return Math.floor((seed / 2 ** 32) * limit);
  };
  const pieces = ["x", "\n", ";", "SELECT 5;\n", "'", "/*", "*/", "", "", "", "a\nb\n", "😀"];
  const layouts = new Map([[model.getAlternativeVersionId(), contexts.content.map(describeBlock)]]);
  for (let count = 0; count < 300; count++) {
    const kind = random(12);
    if (kind < 2) await model.undo();
    else if (kind === 2) await model.redo();
    else if (kind === 3) {
      const index = random(contexts.count);
      const { endColumn, endLineNumber, startLineNumber } = contexts.content[index].fullRange;
      edit(model, [startLineNumber, 1, endLineNumber, endColumn], "SELECT 6;");
      await contexts.switchContextLanguage(index, random(2) ? "ostra" : "javascript", true);
    } else if (kind === 4) {
      const lineNumber = 1 + random(model.getLineCount());
      const range = new monaco.Range(lineNumber, 1, lineNumber, 1);
      model.pushStackElement();
      model.pushEditOperations(null, [{ range, text: "a()\n\\sql\nSELECT 7;\n" }], () => null);
      contexts.divideContext(contexts.contextIndexFromPosition({ lineNumber, column: 1 }));
      const line = new monaco.Range(lineNumber + 1, 1, lineNumber + 1, 5);
      model.pushEditOperations(null, [{ range: line, text: "" }], () => null);
      model.pushStackElement();
    } else {
      const [from, length] = [random(model.getValueLength() + 1), random(4) ? 0 : random(30)];
      const [a, b] = [model.getPositionAt(from), model.getPositionAt(from + length)];
      const place = [a.lineNumber, a.column, b.lineNumber, b.column] as const;
      edit(model, [...place], pieces[random(pieces.length)]);
    }
    const blocks = contexts.content.map(describeBlock);
    const version = model.getAlternativeVersionId();
    // The same text is divided in the same way, however it came about.
    expect([count, blocks]).toEqual([count, layouts.get(version) ?? blocks]);
    layouts.set(version, blocks);

    let nextLine = 1;
    for (const block of contexts) {
      expect([count, block.startLine, block.length]).toEqual([
        count,
        nextLine,
        block.codeLength + 1,
      ]);
      nextLine = block.endLine + 1;
      if (!(block instanceof SQLExecutionContext)) continue;
      await block.splittingDone();
      const fresh = splitStatements(block.code, ";", block.dbVersion, "");
      const lengths = fresh.map(({ span }) => span.length);
      expect([count, block.statements.map(({ length }) => length).filter(Boolean)]).toEqual([
        count,
        lengths,
      ]);
    }
    expect([count, nextLine]).toEqual([count, model.getLineCount() + 1]);
  }
  end();
});

it("marks and finds what has failed, and marks no other text that stands there by then", async () => {
  const { contexts, end, model } = createNotebook("SELECT 1;\nSELECT a;");
  const block = contexts.content[0] as SQLExecutionContext;
  const marked = () =>
    model
      .getAllDecorations()
      .filter(({ options }) => options.inlineClassName === "executionError")
      .map(({ range }) => model.getValueInRange(range));
  const chosen = await block.getExecutableStatements();
  const failing = { index: 1, line: 2, text: "SELECT a" };
  expect(chosen).toEqual([{ index: 0, line: 1, text: "SELECT 1" }, failing]);
  edit(model, [1, 10, 1, 10], "\nSELECT 0;");
  edit(model, [3, 10, 3, 10], "\nSELECT ab;");
  // One of the statements has changed it. Some modes have the text read anew.
  const { statements } = block;
  contexts.sqlMode = "NO_AUTO_VALUE_ON_ZERO";
  expect(block.statements).toBe(statements);
  contexts.sqlMode = "PIPES_AS_CONCAT";
  await block.markExecutionError(failing.index);
  expect(marked()).toEqual(["SELECT a"]);
  expect(model.getValueInRange(block.rangeOf(failing.index)!)).toBe("SELECT a;");
  const dots = () =>
    model
      .getAllDecorations()
      .filter(({ options }) => options.linesDecorationsClassName === "statementError")
      .map(({ range }) => model.getLineContent(range.startLineNumber));
  edit(model, [2, 10, 2, 10], "\nSELECT c;");
  await block.splittingDone();
  expect(dots()).toEqual(["SELECT a;"]);
  edit(model, [4, 1, 5, 1], "SELECT other;\n");
  await block.splittingDone();
  expect(dots()).toEqual([]);

  edit(model, [4, 1, 4, 1], "SELECT b;\n");
  await block.markExecutionError(failing.index);
  expect(marked()).toEqual([]);
  end();
});

it("leaves no mark on what has failed when a delimiter makes another statement of it", async () => {
  const { contexts, end, model } = createNotebook("CREATE PROCEDURE p()\nBEGIN\nSELECT a;\nEND;");
  const block = contexts.content[0] as SQLExecutionContext;
  const marks = () =>
    model.getAllDecorations().filter(({ options }) => options.inlineClassName === "executionError");
  await block.getExecutableStatements();
  await block.markExecutionError(0);
  expect(marks()).toHaveLength(1);
  edit(model, [1, 1, 1, 1], "DELIMITER %%\n");
  await block.splittingDone();
  expect(marks()).toEqual([]);
  end();
});

it("reads no colours for the long lines of a dump", async () => {
  const data = `${"(1, 'a'), ".repeat(5000)}(2, 'b')`;
  const text = `SELECT 1;\nINSERT INTO t VALUES ${data};\nSELECT ${data}\n  , 2;\nDO ${data.repeat(6)}`;
  const { contexts, end } = createNotebook(text);
  const tokens = await blockColors(contexts.content[0], new monaco.Range(1, 1, 5, 1));
  expect([...new Set(tokens.map(({ line }) => line))]).toEqual([0, 3]);
  end();
});
