import { createRef } from "react";
import { expect, it, vi } from "vitest";
import { cdp, page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { DBType, EditorMode, MessageType, setUi, ui } from "../../base";
import { Dropdown, DropdownItem, getDataTypeInfo, Input } from "../../controls";
import { MessageScheduler, requisitions } from "../../messaging";
import type { ScriptExecutionOptions } from "./block-runs";
import type { ExecutionContext } from "./blocks/execution-context";
import { SQLExecutionContext } from "./blocks/sql-execution-context";
import { CodeEditor, type CodeEditorProperties } from "./code-editor";
import {
  createEditorState,
  disposeEditorState,
  type EditorState,
  mixedLanguage,
} from "./editor-model";
import { optionsFromSettings } from "./editor-options";
import { monaco } from "./monaco";
import { DynamicSymbolTable } from "./symbols/dynamic-symbol-table";
import { copyLongText } from "./text-copy";

const languages = { allowed: ["javascript", "sql"], start: "sql", sqlDialect: "ostra" };

const createNotebook = (text = "", start = languages.start) =>
  createEditorState(text, mixedLanguage, { tabId: "test", languages: { ...languages, start } });

async function showEditor(state: EditorState, properties: Partial<CodeEditorProperties> = {}) {
  const editor = createRef<CodeEditor>();
  const draw = (shown: EditorState) => (
    <div style={{ display: "flex", height: 500 }}>
      <CodeEditor key={shown.model.id} ref={editor} savedState={shown} autoFocus {...properties} />
    </div>
  );
  const { rerender, unmount } = await render(draw(state));
  const end = async () => {
    await unmount();
    disposeEditorState(state);
  };
  const show = (other: EditorState) => rerender(draw(other));
  return { editor, show, end };
}

const dataType = getDataTypeInfo(DBType.Ostra, "int");
const columns = [
  { title: "a", field: "0", dataType, inPK: false, nullable: false, autoIncrement: false },
];

const codes = ({ model }: EditorState) =>
  Array.from(model.executionContexts!, ({ code, language }) => `${language}: ${code}`);

it("runs the block at the caret and goes on to the next one", async () => {
  const state = createNotebook();
  const run = vi.fn(async (_block: ExecutionContext, _options: ScriptExecutionOptions) => {});
  const { editor, end } = await showEditor(state, { onScriptExecution: run });
  await userEvent.keyboard("SELECT 1;{Control>}{Enter}{/Control}");
  await expect.poll(() => codes(state)).toEqual(["ostra: SELECT 1;", "ostra: "]);
  expect(run.mock.calls[0][0].code).toBe("SELECT 1;");

  // The line break between two blocks is none of the user's.
  await userEvent.keyboard("x{Backspace}{Backspace}\\js");
  // The list stays open: it has nothing to add.
  await expect.element(page.getByRole("option", { name: /^\\js/ })).toBeVisible();
  await userEvent.keyboard("{Control>}{Enter}{/Control}");
  await expect.poll(() => codes(state)).toEqual(["ostra: SELECT 1;", "javascript: "]);
  expect(run).toHaveBeenCalledTimes(1);

  // First the block, then everything.
  await userEvent.keyboard("a(){Control>}a{/Control}");
  const { backend } = editor.current!;
  const selected = () => state.model.getValueInRange(backend!.getSelection()!);
  expect(selected()).toBe("a()");
  void backend!.getAction("selectAll")!.run();
  void backend!.getAction("selectAll")!.run();
  await expect.poll(selected).toBe("SELECT 1;\na()");
  await end();
});

it("runs, deletes or writes over a line that is marked whole, and nothing of the next block", async () => {
  const state = createNotebook("a;\nb;\n\\js\nc()");
  const run = vi.fn(async (_block: ExecutionContext, _options: ScriptExecutionOptions) => {});
  const { editor, end } = await showEditor(state, { onScriptExecution: run });
  // As three clicks do.
  const mark = () => editor.current!.backend!.setSelection(new monaco.Range(2, 1, 3, 1));
  mark();
  // Formatting and the menus go by it.
  expect(state.model.executionContexts!.cursorPosition).toMatchObject({ lineNumber: 2 });
  await editor.current!.run({});
  await editor.current!.run({ atCaret: true });
  expect(run.mock.calls.map(([{ code }, { source }]) => [code, source])).toEqual([
    ["a;\nb;", undefined],
    ["a;\nb;", { lineNumber: 2, column: 3 }],
  ]);
  await editor.current!.backend!.getAction("switchToSQL")!.run();
  mark();
  await userEvent.keyboard("x");
  await expect.poll(() => codes(state)).toEqual(["ostra: a;\nx", "javascript: \nc()"]);
  mark();
  // As the menu does.
  editor.current!.backend!.trigger("", "paste", { text: "y" });
  expect(codes(state)).toEqual(["ostra: a;\ny", "javascript: \nc()"]);
  for (const removal of ["{Delete}", "{Backspace}", "{Control>}x{/Control}"]) {
    mark();
    await userEvent.keyboard(`${removal}z`);
    await expect.poll(() => codes(state)).toEqual(["ostra: a;\nz", "javascript: \nc()"]);
    await userEvent.keyboard("{Backspace}y");
  }
  mark();
  await userEvent.keyboard("{Delete}");
  mark();
  await userEvent.keyboard("{Delete}");
  expect(codes(state)).toEqual(["ostra: a;", "javascript: \nc()"]);
  // Of several blocks, as of everything, no empty one is left behind.
  editor.current!.prepareNextExecutionBlock(1);
  await userEvent.keyboard("d");
  editor.current!.backend!.setSelection(new monaco.Range(1, 1, 4, 1));
  await userEvent.keyboard("{Delete}");
  expect(codes(state)).toEqual(["javascript: d"]);
  editor.current!.prepareNextExecutionBlock(0);
  editor.current!.backend!.setSelection(state.model.getFullModelRange());
  await userEvent.keyboard("{Delete}");
  expect(codes(state)).toEqual(["javascript: "]);
  await end();
});

it.each([
  ["a;\nb;", 1, "b; -- next"],
  ["a;\nb;", 2, "a; -- next"],
  ["a;", 1, " -- next"],
])("stays in its block when the line of %j at %i is deleted", async (code, line, expected) => {
  const state = createNotebook(`${code}\n\\js\nc()`);
  const { editor, end } = await showEditor(state);
  editor.current!.backend!.setPosition({ lineNumber: line, column: 3 });
  await userEvent.keyboard("{Control>}{Shift>}k{/Shift}{/Control} -- next");
  expect(codes(state)).toEqual([`ostra: ${expected}`, "javascript: \nc()"]);
  await end();
});

it("lets the Tab key lead out of a text by a command of the list", async () => {
  const state = createNotebook("SELECT 1;");
  const { editor, end } = await showEditor(state);
  const surface = editor.current!.backend!;
  const toggle = () => surface.getAction("toggleTabKeyMovesFocus")!.run();
  await expect.poll(() => surface.hasTextFocus()).toBe(true);
  await toggle();
  await userEvent.keyboard("{Tab}");
  await expect.poll(() => surface.hasTextFocus()).toBe(false);
  expect(state.model.getValue()).toBe("SELECT 1;");
  await toggle();
  await end();
});

it("shows how the next block begins, however long its last line is", async () => {
  const next = `SELECT '${"a".repeat(1000)}'`;
  const state = createNotebook(`SELECT 1;\n${next}`);
  state.model.executionContexts!.divideLast(2, "ostra");
  const { editor, end } = await showEditor(state, { onScriptExecution: async () => {} });
  await userEvent.keyboard("{Control>}{Enter}{/Control}");
  const { backend } = editor.current!;
  const caret = { lineNumber: 2, column: next.length + 1 };
  await expect.poll(() => backend!.getPosition()).toMatchObject(caret);
  await new Promise(requestAnimationFrame);
  expect(backend!.getScrollLeft()).toBe(0);
  await end();
});

it.each<[first: string, typed: string, expected: string[], start?: string]>([
  ["SELECT 1;", " SELECT 2", ["SELECT 1;", "SELECT 2"]],
  ["SELECT 1", "{Enter}SELECT 2", ["SELECT 1", "SELECT 2"]],
  ["SELECT 1", " + 1", ["SELECT 1 + 1"]],
  ["\\use a", "SELECT 2", ["\\use a", "SELECT 2"]],
  ["a()", "b()", ["a()", "b()"], "javascript"],
  ["SELECT 1;", " ", ["SELECT 1;", ""]],
  ["SELECT 1;", " a('{Control>}{Enter}{/Control}')", ["SELECT 1;", "a('')"]],
])("runs %j, and what is typed meanwhile (%j) later", async (first, typed, expected, start) => {
  const state = createNotebook("", start);
  const ends: (() => void)[] = [];
  const run = () => new Promise<void>((resolve) => ends.push(resolve));
  const { end } = await showEditor(state, { onScriptExecution: run });
  await userEvent.keyboard(`${first}{Control>}{Enter}{/Control}`);
  await expect.poll(() => ends.length).toBe(1);
  await userEvent.keyboard(typed);
  await expect.poll(() => ends.length).toBe(typed.includes("Control") ? 2 : 1);
  ends[0]();
  await expect
    .poll(() => Array.from(state.model.executionContexts!, ({ code }) => code))
    .toEqual(expected);
  for (const stop of ends) stop();
  await end();
});

it.each(["meanwhile", "after it"])(
  "runs what has run no second time after a look elsewhere, when it has ended %s",
  async (time) => {
    const state = createNotebook("", "javascript");
    const codesRun: string[] = [];
    const { promise: over, resolve: finish } = Promise.withResolvers<void>();
    const run = async ({ code }: ExecutionContext) => {
      codesRun.push(code);
      await over;
    };
    const { show, end } = await showEditor(state, { onScriptExecution: run });
    await userEvent.keyboard("insert(1){Control>}{Enter}{/Control}");
    await expect.poll(() => codesRun.length).toBe(1);
    const other = createNotebook();
    await show(other);
    if (time === "meanwhile") finish();
    await show(state);
    finish();
    await expect.poll(() => state.model.executionContexts!.count).toBe(2);
    await userEvent.keyboard("insert(2){Control>}{Enter}{/Control}");
    await expect.poll(() => codesRun).toEqual(["insert(1)", "insert(2)"]);
    await end();
    disposeEditorState(other);
  },
);

it("keeps in view what is typed while the results of others come above it", async () => {
  const state = createNotebook(`${"\n".repeat(23)}SELECT 1;`);
  const ends: (() => void)[] = [];
  const run = async (block: ExecutionContext) => {
    await new Promise<void>((resolve) => ends.push(resolve));
    const text = [{ type: MessageType.Info, content: "line\n".repeat(9) }];
    block.addResultData({ type: "text", text }, { resultId: "" });
  };
  const { editor, end } = await showEditor(state, { onScriptExecution: run });
  const { backend } = editor.current!;
  backend!.setPosition({ lineNumber: 24, column: 10 });
  await userEvent.keyboard(
    "{Control>}{Enter}{/Control}SELECT 2;{Control>}{Enter}{/Control}SELECT 3",
  );
  await expect.poll(() => ends.length).toBe(2);
  for (const [index, finish] of ends.entries()) {
    finish();
    await expect.poll(() => page.getByText("line").elements().length).toBe(index + 1);
    const caret = () => backend!.getScrolledVisiblePosition(backend!.getPosition()!)!.top;
    await expect.poll(caret).toBeLessThan(490);
  }
  await end();
});

it("takes nobody out of a block later who had moved on in it when it had run", async () => {
  const state = createNotebook("insert(1)", "javascript");
  const { promise: over, resolve: finish } = Promise.withResolvers<void>();
  const { editor, show, end } = await showEditor(state, { onScriptExecution: () => over });
  const place = { lineNumber: 1, column: 10 };
  editor.current!.backend!.setPosition(place);
  const run = editor.current!.run({ advance: true });
  editor.current!.backend!.setPosition({ lineNumber: 1, column: 3 });
  finish();
  await run;
  editor.current!.backend!.setPosition(place);
  const other = createNotebook();
  await show(other);
  await show(state);
  expect(codes(state)).toEqual(["javascript: insert(1)"]);
  await end();
  disposeEditorState(other);
});

it("shows its menu as all others are, and does what is chosen there", async () => {
  const state = createEditorState("SELECT 1", "ostra", { tabId: "test" });
  const run = vi.fn(async () => {});
  const { end } = await showEditor(state, { onScriptExecution: run });
  await userEvent.keyboard("{Shift>}{F10}{/Shift}");
  const entry = page.getByRole("menuitem", { name: "Execute Current Statement" });
  await expect.element(entry).toHaveClass("vyr");
  await entry.click();
  await expect.poll(() => run).toHaveBeenCalledTimes(1);
  await end();
});

it("runs what was selected when the key was pressed", async () => {
  const state = createNotebook("SELECT 1;\nSELECT 2;\nSELECT 3;");
  let answer = (_mayClose: boolean) => {};
  const ran: string[] = [];
  const { editor, end } = await showEditor(state, {
    canClose: () =>
      new Promise((resolve) => {
        answer = resolve;
      }),
    onScriptExecution: async (block) => {
      const statements = await (block as SQLExecutionContext).getExecutableStatements();
      ran.push(...statements.map(({ text }) => text));
    },
  });
  const { backend } = editor.current!;
  backend!.setSelection({ startLineNumber: 1, startColumn: 3, endLineNumber: 2, endColumn: 3 });
  const running = editor.current!.run({});
  backend!.setPosition({ lineNumber: 3, column: 1 });
  answer(true);
  await running;
  expect(ran).toEqual(["SELECT 1", "SELECT 2"]);
  await end();
});

it.each<[marked: string, from: [number, number], to: [number, number], string[], string]>([
  ["a blank line, of which it tells", [2, 1], [3, 1], [], "SELECT 2"],
  ["a line and the comment below it", [3, 1], [5, 1], ["SELECT 2"], "SELECT 2"],
  ["a line from its end up to that of the first", [3, 10], [1, 10], ["SELECT 2"], "SELECT 2"],
  ["the last line, and the break before it", [5, 10], [4, 8], ["SELECT 3"], "SELECT 3"],
])("runs no more than what is marked: %s", async (_, from, to, expected, atCaret) => {
  const state = createNotebook("SELECT 1;\n\nSELECT 2;\n-- next\nSELECT 3;");
  const ran: unknown[] = [];
  const { editor, end } = await showEditor(state, {
    onScriptExecution: async (block, { source }) => {
      const sql = block as SQLExecutionContext;
      const found = source
        ? [await sql.getStatementAtPosition(source)]
        : await sql.getExecutableStatements();
      ran.push(found.map((statement) => statement?.text.replace(/^--.*\n/, "")));
    },
  });
  editor.current!.backend!.setSelection(new monaco.Selection(...from, ...to));
  await editor.current!.run({});
  await editor.current!.run({ atCaret: true });
  expect(ran.flat()).toEqual([...expected, atCaret]);
  const told = state.model.executionContexts!.last.presentation.data.output;
  expect(told.map(({ content }) => content)).toEqual(
    expected.length > 0 ? [] : ["Not run, since only blanks are selected."],
  );
  await end();
});

it("runs everything after all of something was replaced, or the lines that were selected", async () => {
  const state = createNotebook("SELECT 1;\nSELECT 2;\nSELECT 3;");
  const ran: string[] = [];
  const { editor, end } = await showEditor(state, {
    onScriptExecution: async (block) => {
      const statements = await (block as SQLExecutionContext).getExecutableStatements();
      ran.push(...statements.map(({ text }) => text));
    },
  });
  await userEvent.keyboard("{Control>}h{/Control}");
  await userEvent.fill(page.getByRole("textbox", { name: "Find" }), "SELECT");
  await userEvent.fill(page.getByRole("textbox", { name: "Replace" }), "SELECT 1 +");
  const replaceAll = "{Control>}{Alt>}{Enter}{/Alt}{/Control}{Escape}";
  await userEvent.keyboard(replaceAll);
  await editor.current!.run({});
  expect(ran.splice(0)).toEqual(["SELECT 1 + 1", "SELECT 1 + 2", "SELECT 1 + 3"]);
  await userEvent.keyboard("{Control>}z{/Control}");
  await editor.current!.run({});
  expect(ran.splice(0)).toEqual(["SELECT 1", "SELECT 2", "SELECT 3"]);
  const lines = { startLineNumber: 2, startColumn: 1, endLineNumber: 3, endColumn: 9 };
  editor.current!.backend!.setSelection(lines);
  await userEvent.keyboard(`{Control>}h{/Control}${replaceAll}`);
  await editor.current!.run({});
  expect(ran).toEqual(["SELECT 1 + 2", "SELECT 1 + 3"]);
  await end();
});

it("runs only what is selected in a block that has others above it", async () => {
  const state = createNotebook("SELECT 1;\n\\js\na()\n\\sql\nSELECT 2;\nSELECT 3;\nSELECT 4;");
  const ran: string[] = [];
  const { editor, end } = await showEditor(state, {
    onScriptExecution: async (block) => {
      const statements = await (block as SQLExecutionContext).getExecutableStatements();
      ran.push(...statements.map(({ text }) => text));
    },
  });
  const lineNumber = editor.current!.backend!.getModel()!.getLineCount() - 1;
  editor.current!.backend!.setSelection({
    ...{ startLineNumber: lineNumber, startColumn: 1 },
    ...{ endLineNumber: lineNumber, endColumn: 10 },
  });
  await editor.current!.run({});
  expect(ran).toEqual(["SELECT 3"]);
  await end();
});

it.each([
  ["vyr", "t ({Enter}a INT,{Enter}b INT{Enter});", "t (\n    a INT,\n    b INT\n);"],
  ["ostra", "IN 'a'{Enter}\"(`{Backspace}", "IN 'a'\n\"("],
  ["javascript", `f("(", [[\`a`, `f("(", [\`a`],
  ["javascript", "/** a */", "/** a */"],
  ["sql", "a + b{Shift>}{Home}{/Shift}(", "(a + b)"],
  ["sql", "'old'{Shift>}{Home}{/Shift}'new'", "'new'"],
])("holds what was typed in %s: %s", async (language, keys, text) => {
  const { editor, end } = await showEditor(createEditorState("", language, { tabId: "test" }));
  await userEvent.keyboard(keys);
  expect(editor.current!.backend!.getValue()).toBe(text);
  await end();
});

it("stays with a script that has run, whose only block has the results", async () => {
  const state = createEditorState("SELECT 1", "ostra", { tabId: "test" });
  const run = vi.fn(async () => {});
  const { end } = await showEditor(state, { onScriptExecution: run });
  await userEvent.keyboard("{Alt>}{Enter}{/Alt}");
  await expect.poll(() => run).toHaveBeenCalled();
  await new Promise((resolve) => setTimeout(resolve));
  expect(codes(state)).toEqual(["ostra: SELECT 1"]);
  await end();
});

it("takes in what is pasted also where somebody types on at once", async () => {
  const state = createEditorState("", "ostra", { tabId: "test" });
  const { end } = await showEditor(state);
  await userEvent.keyboard("ab{Control>}ac{/Control}{End}");
  const start = new monaco.Range(1, 1, 1, 1);
  const typeOn = () => void setTimeout(() => state.model.applyEdits([{ range: start, text: "1" }]));
  addEventListener("paste", typeOn, { capture: true, once: true });
  await userEvent.keyboard("{Control>}v{/Control}");
  await expect.poll(() => state.model.getValue()).toBe("1abab");
  await end();
});

it("divides what is pasted at its switches of language", async () => {
  const state = createNotebook("SELECT 1;\n");
  const { editor, end } = await showEditor(state);
  const { backend } = editor.current!;
  backend!.setPosition({ lineNumber: 2, column: 1 });
  backend!.trigger("keyboard", "paste", { text: "SELECT 2;\n\\js\na();\n\\sql\nSELECT 3;" });
  const divided = ["ostra: SELECT 1;\nSELECT 2;", "javascript: \na();", "ostra: \nSELECT 3;"];
  expect(codes(state)).toEqual(divided);
  backend!.trigger("keyboard", "paste", { text: "\n\\js\na();\n\\sql\nSELECT 3;".repeat(9) });
  const caret = () => backend!.getScrolledVisiblePosition(backend!.getPosition()!)!.top;
  await expect.poll(caret).toBeLessThan(500);
  backend!.trigger("keyboard", "undo", null);
  backend!.trigger("keyboard", "redo", null);
  await expect.poll(caret).toBeLessThan(500);
  await end();
});

it("comments a line as the language of its block does", async () => {
  const state = createNotebook("SELECT 1;\n\\js\na();");
  const { editor, end } = await showEditor(state);
  for (const lineNumber of [3, 1]) {
    editor.current!.backend!.setPosition({ lineNumber, column: 1 });
    await userEvent.keyboard("{Control>}/{/Control}");
  }
  expect(state.model.getValue()).toBe("-- SELECT 1;\n\n// a();");
  await end();
});

it.each([
  ['if a == "#":', "    "],
  ["if a:  # Note", "    "],
  ["# Note:", ""],
])("goes on behind %j of Python with %j", async (line, indent) => {
  const python = { ...languages, allowed: ["python"], start: "python" };
  const state = createEditorState(line, mixedLanguage, { tabId: "test", languages: python });
  const { editor, end } = await showEditor(state);
  const { backend } = editor.current!;
  backend!.setPosition({ lineNumber: 1, column: line.length + 1 });
  backend!.trigger("keyboard", "type", { text: "\n" });
  expect(state.model.getValue()).toBe(`${line}\n${indent}`);
  await end();
});

it.each([
  ["stays in", 40, { atCaret: true }, { lineNumber: 26, column: 3 }],
  ["goes on from", 0, { advance: true }, { lineNumber: 28, column: 1 }],
])("shows the result of a block at the end of the view that one %s", async (...given) => {
  const [, linesBelow, options, position] = given;
  const state = createNotebook(`${"\n".repeat(25)}SELECT 1;\n\\js\n${"\n".repeat(linesBelow)}`);
  let content = "short";
  const run = async (block: ExecutionContext) => {
    await block.clearResult();
    const text = [{ type: MessageType.Info, content }];
    block.addResultData({ type: "text", text }, { resultId: "" });
  };
  const { editor, end } = await showEditor(state, { onScriptExecution: run });
  const { backend } = editor.current!;
  const place = { lineNumber: 26, column: 3 };
  backend!.setPosition(place);
  backend!.revealLine(26);
  await editor.current!.run(options);
  await expect.element(page.getByText("short")).toBeVisible();

  content = `${"line\n".repeat(9)}last one`;
  backend!.setPosition(place);
  await editor.current!.run(options);
  const bottom = () => {
    const element = page.getByText("last one").query();
    return element ? element.getBoundingClientRect().bottom : Number.POSITIVE_INFINITY;
  };
  const limit = backend!.getDomNode()!.getBoundingClientRect().bottom;
  await expect.poll(bottom).toBeLessThanOrEqual(limit);
  expect(backend!.getPosition()).toMatchObject(position);
  await end();
});

it("shows the end of what is inserted from elsewhere", async () => {
  const { editor, end } = await showEditor(createEditorState("", "sql", { tabId: "test" }));
  const { backend } = editor.current!;
  editor.current!.insertText("SELECT 1;\n".repeat(200));
  expect(backend!.getVisibleRanges().at(-1)!.endLineNumber).toBe(201);
  await end();
});

it("stays where it is when the browser brings something at its side into sight", async () => {
  const { end } = await showEditor(createNotebook(`SELECT '${"long ".repeat(500)}';`));
  for (const name of [".overflow-guard", ".editor-scrollable"]) {
    const part = document.querySelector(name)!;
    part.scrollLeft = 100;
    await expect.poll(() => part.scrollLeft).toBe(0);
  }
  await end();
});

it.each([
  [2, true],
  [99, false],
])("leaves the wheel over a result of %i lines to the notebook: %s", async (lines, isLeft) => {
  const state = createNotebook(`SELECT 1;\n\\js\n${"\n".repeat(60)}`);
  const { editor, end } = await showEditor(state);
  const text = [{ type: MessageType.Info, content: `first one${"\nline".repeat(lines)}` }];
  state.model.executionContexts!.content[0].addResultData({ type: "text", text }, { resultId: "" });
  const result = page.getByText("first one");
  await expect.element(result).toBeVisible();
  const wheel = { bubbles: true, cancelable: true, deltaY: 100, wheelDeltaY: -120 };
  const turnOver = (element: Element) => element.dispatchEvent(new WheelEvent("wheel", wheel));
  const { backend } = editor.current!;
  turnOver(result.element());
  expect(backend!.getScrollTop() > 0).toBe(isLeft);

  // Whoever is scrolling the text goes on with it.
  turnOver(document.querySelector(".view-lines")!);
  const before = backend!.getScrollTop();
  turnOver(result.element());
  expect(backend!.getScrollTop()).toBeGreaterThan(before);
  await end();
});

it("selects all of one result, and none of the others", async () => {
  const state = createNotebook("SELECT 1;\n\\js\na()");
  const { end } = await showEditor(state);
  for (const [index, content] of ["one", "two"].entries()) {
    const text = [{ type: MessageType.Info, content }];
    const block = state.model.executionContexts!.content[index];
    block.addResultData({ type: "text", text }, { resultId: "" });
  }
  await page.getByText("two").click();
  await userEvent.keyboard("{Control>}a{/Control}");
  expect(getSelection()?.toString().trim()).toBe("two");
  await end();
});

it("runs the block whose result one is in, and takes what is typed next into the text", async () => {
  const state = createNotebook("\\js\na()\n\\sql\nSELECT 1;");
  const run = vi.fn(async (_block: ExecutionContext) => {});
  const { editor, end } = await showEditor(state, { onScriptExecution: run });
  const { backend } = editor.current!;
  const [first, last] = state.model.executionContexts!.content;
  const text = [{ type: MessageType.Info, content: "answer" }];
  first.addResultData({ type: "text", text }, { resultId: "" });
  backend!.setPosition({ lineNumber: 4, column: 3 });
  await page.getByText("answer").click();
  // Whoever only looks or copies goes on where he was.
  editor.current!.insertText("/**/");
  expect(last.code).toContain("SE/**/LECT 1;");
  await editor.current!.run({ advance: true });
  expect(run.mock.calls).toEqual([[first, expect.anything()]]);
  await userEvent.keyboard("x");
  await page.getByText("answer").click();
  await first.presentation.clearResult();
  await userEvent.keyboard("y");
  expect(last.code).toContain("LECT 1;xy");
  await end();
});

it("keeps the blocks of a notebook apart while they change", async () => {
  const state = createNotebook("SELECT 1;\n\\js\na()\n\\sql\nSELECT 2;");
  const { editor, end } = await showEditor(state);
  const backend = editor.current!.backend!;
  const blocks = state.model.executionContexts!;
  const gaps = () =>
    blocks.content
      .slice(1)
      .map(
        ({ startLine: line }) =>
          backend.getTopForLineNumber(line) - backend.getBottomForLineNumber(line - 1),
      );
  expect(gaps()).toEqual([12, 12]);
  const code = backend.getDomNode()!.querySelector(".view-lines")!;
  const top = backend.getBottomForLineNumber(1);
  const lines: number[] = [];
  for (const y of [2, 10, 10, 2, 2]) {
    await userEvent.click(code, { position: { x: 60, y: top + y } });
    lines.push(backend.getPosition()!.lineNumber);
  }
  expect(lines).toEqual([1, 2, 2, 1, 1]);
  backend.updateOptions({ wordWrap: "on" });
  backend.setPosition({ lineNumber: 1, column: 10 });
  backend.trigger("keyboard", "type", { text: `\n${"word ".repeat(200)}` });
  expect(gaps()).toEqual([12, 12]);
  const text = [{ type: MessageType.Info, content: "one" }];
  blocks.content[1].addResultData({ type: "text", text }, { resultId: "" });
  await expect.poll(() => gaps()[1]).toBeGreaterThan(12);
  await blocks.removeAllResults();
  expect(gaps()).toEqual([12, 12]);
  const height = backend.getContentHeight();
  editor.current!.prepareNextExecutionBlock(2);
  expect(gaps()).toEqual([12, 12, 12]);
  expect(backend.getContentHeight()).toBe(height + 18 + 12);
  await end();
});

it("moves the edge of a result with the pointer also once the one below has got lower", async () => {
  const state = createNotebook("SELECT 1;\n\\js\na()");
  const { editor, end } = await showEditor(state);
  const text = [{ type: MessageType.Info, content: "one" }];
  for (const block of state.model.executionContexts!) {
    block.addResultData({ type: "text", text }, { resultId: "" });
    block.presentation.show({ manualHeight: 300 });
  }
  const host = editor.current!.backend!.getDomNode()!;
  const edge = (index: number) => {
    const { y = 0 } = host.querySelectorAll(".divider")[index]?.getBoundingClientRect() ?? {};
    return Math.round(y - host.getBoundingClientRect().y);
  };
  const pull = async (index: number, distance: number) => {
    const from = { x: 100, y: edge(index) + 2 };
    const to = { x: 100, y: from.y + distance };
    await userEvent.dragAndDrop(host, host, { sourcePosition: from, targetPosition: to, steps: 5 });
  };
  await expect.poll(() => edge(1)).toBeGreaterThan(600);
  editor.current!.backend!.setScrollTop(1000);
  await expect.poll(() => edge(1)).toBeLessThan(500);
  await pull(1, -200);
  const before = edge(0);
  await pull(0, 50);
  expect(edge(0)).toBe(before + 50);
  await end();
});

it("comes back to another text where it was left, with its results", async () => {
  const state = createNotebook(`${"\n".repeat(60)}SELECT 1;`);
  const other = createNotebook("SELECT 2;");
  const { editor, end, show } = await showEditor(state);
  const [block] = state.model.executionContexts!;
  const text = [{ type: MessageType.Info, content: "one\ntwo\nthree" }];
  block.addResultData({ type: "text", text }, { resultId: "" });
  await expect.element(page.getByText("three")).toBeInTheDocument();
  const { backend } = editor.current!;
  backend!.setPosition({ lineNumber: 61, column: 4 });
  // Until its text has been measured, the result is as high as a long one.
  await expect.poll(() => backend!.getContentHeight()).toBeLessThan(62 * 18 + 100);
  backend!.setScrollTop(100_000);
  const top = backend!.getScrollTop();

  await show(other);
  await expect.element(page.getByText("three")).not.toBeInTheDocument();
  expect(editor.current!.backend!.getScrollTop()).toBe(0);
  await show(state);
  const { backend: again } = editor.current!;
  expect(again!.getScrollTop()).toBe(top);
  expect(again!.getPosition()).toMatchObject({ lineNumber: 61, column: 4 });
  const marks = state.model
    .getAllDecorations()
    .map((each) => each.options.linesDecorationsClassName);
  expect(marks.filter((name) => name?.startsWith("editorPromptFirst"))).toHaveLength(1);
  await expect.element(page.getByText("three")).toBeInTheDocument();
  await end();
  disposeEditorState(other);
});

it("comes late without closing the list that was opened meanwhile, or taking what is typed elsewhere", async () => {
  const state = createNotebook();
  const other = createNotebook();
  const { end, show } = await showEditor(state);
  await render(
    <>
      <Input aria-label="Search" />
      <Dropdown aria-label="Workspace">
        <DropdownItem id="home" caption="Home" />
      </Dropdown>
    </>,
  );
  await page.getByRole("combobox").click();
  await show(other);
  await page.getByRole("option", { name: "Home" }).click();

  await page.getByRole("textbox", { name: "Search" }).click();
  await userEvent.keyboard("cust");
  await show(state);
  await userEvent.keyboard("omers");
  await expect.element(page.getByRole("textbox", { name: "Search" })).toHaveValue("customers");
  await end();
  disposeEditorState(other);
});

it.each(["removeAllResults", "useNotebookAsTemplate", "switchToJavaScript"])(
  "keeps results that are being edited when %s is called off",
  async (action) => {
    const state = createNotebook("SELECT 1;");
    let mayClose = false;
    const { editor, end } = await showEditor(state, { canClose: async () => mayClose });
    const [block] = state.model.executionContexts!;
    const text = [{ type: MessageType.Info, content: "one" }];
    block.addResultData({ type: "text", text }, { resultId: "" });
    const shown = () => [state.model.getValue(), block.presentation.data.output.length];
    const run = () => editor.current!.backend!.getAction(action)!.run();
    await run();
    expect(shown()).toEqual(["SELECT 1;", 1]);
    mayClose = true;
    await run();
    await expect.poll(shown).not.toEqual(["SELECT 1;", 1]);
    await end();
  },
);

it("maximizes a query's result in a script of its own, and others where they are", async () => {
  const state = createNotebook("SELECT 1;");
  const asked = vi.fn(async () => true);
  const stopListening = requisitions.register("editorRunScript", asked);
  const { end } = await showEditor(state, { resultHandlers: {} as never });
  const { presentation } = state.model.executionContexts!.last;
  const show = (sql: string, repeatable: boolean, schema = "") => {
    const origin = { sql, index: 2, options: { params: [] }, schema, repeatable };
    const rows = [{ "0": 1 }];
    const record = { type: "resultSetRows", rows, columns, executionInfo: { text: sql } } as const;
    presentation.addResultData(record, { resultId: sql, origin });
  };
  const button = page.getByRole("button", { name: "Maximize Result" });
  const maximize = async () => {
    await expect.element(button).toBeInTheDocument();
    (button.element() as HTMLElement).click();
  };
  show("SELECT 1", true);
  await maximize();
  await expect.poll(() => asked).toHaveBeenCalled();
  expect(asked.mock.calls).toEqual([[{ caption: "Result #3", content: "SELECT 1" }]]);
  expect(presentation.maximizedResult).toBe(false);

  for (const [sql, repeatable, schema] of [
    ["CALL p()", false],
    ["SELECT * FROM t", true, "other"],
  ] as const) {
    await presentation.clearResult();
    show(sql, repeatable, schema);
    await maximize();
    expect(presentation.maximizedResult).toBe(true);
    // It goes on to fill the view when that has another size.
    const zone = document.querySelector(".zoneHost")!;
    const host = document.querySelector<HTMLElement>(".editorHost")!;
    for (const height of [300, 500]) {
      host.parentElement!.style.height = `${height}px`;
      await expect.poll(() => zone.clientHeight).toBe(height - 36);
    }
    presentation.show({ maximized: false });
  }
  expect(asked).toHaveBeenCalledTimes(1);
  stopListening();
  await end();
});

it("leads the keys to the first cell of a result, and later to the one that they left", async () => {
  const state = createNotebook("SELECT 1;\n\\js\na()");
  const { editor, end } = await showEditor(state, { resultHandlers: {} as never });
  const rows = Array.from({ length: 500 }, (_, index) => ({ "0": index }));
  const record = { type: "resultSetRows", rows, columns, executionInfo: { text: "" } } as const;
  const [block] = state.model.executionContexts!;
  block.addResultData(record, { resultId: "a" });
  await expect.element(page.getByRole("gridcell").first()).toBeVisible();
  const current = () => document.activeElement?.textContent;
  editor.current!.backend!.setPosition({ lineNumber: 1, column: 1 });
  await userEvent.keyboard("{Alt>}{ArrowDown}{/Alt}");
  expect(current()).toBe("0");
  await userEvent.keyboard("{PageDown}{PageDown}{PageDown}{PageDown}{ArrowDown}");
  const left = current();
  await userEvent.keyboard("{Alt>}{ArrowUp}{/Alt}");
  expect(editor.current!.backend!.hasTextFocus()).toBe(true);
  await userEvent.keyboard("{Alt>}{ArrowDown}{/Alt}");
  expect(current()).toBe(left);
  await end();
});

it("completes names from the database, each list of which it asks for once", async () => {
  const asked: string[] = [];
  const answer = (key: string, names: string[]) => {
    asked.push(key);
    return Promise.resolve(names);
  };
  const state = createEditorState("", "ostra", { tabId: "test", currentSchema: "shop" });
  state.model.executionContexts!.currentSchema = "shop";
  state.model.symbols = new DynamicSymbolTable({
    getCatalogObjects: (type) => answer(type, ["crm", "shop"]),
    getSchemaObjectNames: (schema, type) =>
      answer(`${schema} ${type}`, type === "Table" ? [`${schema}_orders`, `${schema} notes`] : []),
    getTableObjectNames: (schema, table, type) =>
      answer(`${schema}.${table} ${type}`, ["placed_at"]),
  });
  const { end } = await showEditor(state);
  const suggestion = (name: string) => page.getByRole("option", { name });
  await userEvent.keyboard("SELECT * FROM shop_o");
  await expect.element(suggestion("shop_orders")).toBeVisible();
  await userEvent.keyboard("{Tab} WHERE pl");
  await expect.element(suggestion("placed_at")).toBeVisible();
  // A new line, and not what the list happens to offer.
  await userEvent.keyboard("{Enter}; SELECT * FROM CRM.crmn");
  await expect.element(suggestion("crm notes")).toBeVisible();
  await userEvent.keyboard("{Tab}");
  expect(asked.toSorted()).toEqual([...new Set(asked)].toSorted());
  await userEvent.keyboard("; SET @@global.autoc");
  await expect.element(suggestion("autocommit")).toBeVisible();
  await userEvent.keyboard("{Control>} {/Control}");
  await expect.element(page.getByText("System Variable", { exact: true })).toBeVisible();
  await userEvent.keyboard("{Tab}; SET autoc");
  await expect.element(suggestion("@@autocommit")).toBeVisible();
  await userEvent.keyboard("; SELECT * FROM shop_orders ORDER BY {Control>} {/Control}");
  // The column is meant before any keyword.
  await expect.element(suggestion("placed_at")).toHaveClass("focused");
  await userEvent.keyboard("{Tab} IS");
  await expect.element(suggestion("LOCK IN SHARE MODE")).toBeVisible();
  // The blank ends the word, though that entry has one behind an S as well.
  await userEvent.keyboard(" N");
  await expect.element(suggestion("NULL")).toBeVisible();
  await userEvent.keyboard("{Escape}; SHOW TA");
  await expect.element(page.getByRole("option", { name: /^TABLES/ })).toHaveClass("focused");
  await userEvent.keyboard("{Escape}; SELECT `placed_`");
  const written = "pl\n; SELECT * FROM CRM.`crm notes`; SET @@global.autocommit; SET autoc";
  expect(state.model.getValue()).toContain(written);
  expect(state.model.getValue()).toContain("ORDER BY placed_at IS N; SHOW TA; SELECT `placed_`");
  await end();
});

it("offers the commands of consoles and documents with their backslash", async () => {
  const options = { tabId: "test", languages };
  const state = createEditorState("", mixedLanguage, options, EditorMode.Terminal);
  const { end } = await showEditor(state);
  await userEvent.keyboard("\\sta");
  await expect.element(page.getByRole("option", { name: /^\\status/ })).toBeVisible();
  await userEvent.keyboard("{Tab}");
  expect(state.model.getValue()).toBe("\\status");
  await end();
});

it("marks the errors of a text while it changes", async () => {
  const state = createEditorState("SELECT 1;\nSELECT 2", "ostra", { tabId: "test" });
  const { model } = state;
  const range = { startLineNumber: 1, startColumn: 8, endLineNumber: 1, endColumn: 10 };
  model.pushEditOperations(null, [{ range, text: "FROM;\n -- 3\n 4;" }], () => null);
  const errors = () =>
    model
      .getAllDecorations()
      .filter(({ options }) => options.inlineClassName === "error")
      .map((each) => model.getValueInRange(each.range));
  await expect.poll(errors).toEqual(["FROM", "4"]);
  expect(model.executionContexts!.last).toBeInstanceOf(SQLExecutionContext);
  disposeEditorState(state);
});

it("marks the mistakes of a script in JavaScript, without any in TypeScript", async () => {
  const state = createNotebook("\\js\nconst a = 1;\na = 2;");
  const { model } = state;
  const errors = () =>
    model
      .getAllDecorations()
      .filter(({ options }) => options.inlineClassName === "error")
      .map(({ range }) => range.startLineNumber);
  await expect.poll(errors).toEqual([3]);
  disposeEditorState(state);
});

it("takes the marks off names that a library has brought meanwhile", async () => {
  const state = createNotebook("\\js\nlate.a;");
  const { editor, end } = await showEditor(state);
  const hasErrors = () =>
    state.model.getAllDecorations().some(({ options }) => options.inlineClassName === "error");
  await expect.poll(hasErrors).toBe(true);
  editor.current!.addOrUpdateExtraLib("declare const late: { a: 1 };", "late");
  await expect.poll(hasErrors).toBe(false);
  await end();
});

it("leaves the long lines of a dump as they are", async () => {
  const state = createNotebook(`INSERT INTO t VALUES ${"(1),".repeat(20_000)}(2);`);
  const { editor, end } = await showEditor(state);
  const { backend } = editor.current!;
  const { wrappingColumn } = backend!.getOption(monaco.editor.EditorOption.wrappingInfo);
  expect(wrappingColumn).toBe(-1);
  await end();
});

it("goes on in a dump that was pasted, and hands the browser only what is near the caret", async () => {
  const state = createEditorState("SELECT 1;\n", "ostra", { tabId: "test" });
  const { editor, end } = await showEditor(state);
  const dump = "INSERT INTO t VALUES (1, 'a'), (2, 'b');\n".repeat(30_000);
  await userEvent.keyboard("{Control>}{End}{/Control}");
  editor.current!.backend!.trigger("keyboard", "paste", { text: dump });
  await userEvent.keyboard("(2)");
  expect(state.model.getValue() === `SELECT 1;\n${dump}(2)`).toBe(true);
  const { value } = document.activeElement as HTMLTextAreaElement;
  expect(value).toMatch(/\(2, 'b'\);\n\(2\)$/);
  expect(value.length).toBeLessThan(2000);
  await end();
});

it("leaves the clipboard as it is where nothing is selected", async () => {
  const { editor, end } = await showEditor(createEditorState("a\nb", "ostra", { tabId: "test" }));
  const copied: (string | undefined)[] = [];
  const note = (event: ClipboardEvent) =>
    copied.push(event.defaultPrevented ? event.clipboardData?.getData("text/plain") : undefined);
  addEventListener("copy", note);
  addEventListener("cut", note);
  editor.current!.focus();
  const keys = "{Control>}cx{/Control}";
  await userEvent.keyboard(`${keys}{Shift>}{ArrowRight}{/Shift}${keys}`);
  removeEventListener("copy", note);
  removeEventListener("cut", note);
  expect(copied).toEqual(["a", "a"]);
  await end();
});

it("takes what is dictated as one piece, as it is, and undoes it as one", async () => {
  const state = createEditorState("", "ostra", { tabId: "test" });
  const { end } = await showEditor(state);
  await userEvent.keyboard("-- ");
  const text = "SELECT (a,\n    b),\n    'it''s (c'\n    FROM t";
  await cdp().send("Input.insertText", { text });
  await userEvent.keyboard(";");
  expect(state.model.getValue()).toBe(`-- ${text};`);
  await userEvent.keyboard("{Control>}zz{/Control}");
  expect(state.model.getValue()).toBe("-- ");
  await cdp().send("Input.insertText", { text: "(\n  a\nb" });
  expect(state.model.getValue()).toBe("-- (\n  a\nb");
  await end();
});

it("shows some more of a long line, and wraps none of a dump", async () => {
  const text = `${"(1, 'a'),".repeat(60_000)}\n`.repeat(2);
  const state = createEditorState(text, "ostra", { tabId: "test" });
  const { editor, end } = await showEditor(state);
  const read = (() => "on") as <Value>() => Value;
  const wrapOf = (model: EditorState["model"]) =>
    optionsFromSettings(read, { allowSoftWrap: true }, model).wordWrap;
  expect(wrapOf(state.model)).toBe("off");

  const { backend } = editor.current!;
  const more = page.getByText(/^Show more/).first();
  await expect.element(more).toBeInTheDocument();
  // All of it, since the driver would move parts of the component for the rest.
  await expect
    .poll(() => {
      backend!.setScrollLeft(backend!.getScrollWidth());
      const { right } = more.element().getBoundingClientRect();
      return right < backend!.getContainerDomNode().getBoundingClientRect().right;
    })
    .toBe(true);
  await more.click();
  expect(backend!.getOption(monaco.editor.EditorOption.stopRenderingLineAfter)).toBe(20_000);
  state.model.setValue("SELECT 1");
  expect(wrapOf(state.model)).toBe("on");
  await end();
});

it("formats a text also when the caret has moved meanwhile, and says that it does", async () => {
  const state = createEditorState("select a,\nb from t", "ostra", { tabId: "test" });
  const { editor, end } = await showEditor(state);
  const { backend } = editor.current!;
  const formerUi = ui;
  const told: string[] = [];
  setUi({
    ...ui,
    showInformationMessage: async (text) => told.push(text),
  });
  const answers: ((reply: { result: string }) => void)[] = [];
  const send = vi
    .spyOn(MessageScheduler.get, "sendRequest")
    .mockImplementation(() => new Promise((resolve) => answers.push(resolve as never)));
  const format = () => userEvent.keyboard("{Shift>}{Alt>}f{/Alt}{/Shift}");

  const tell = vi.fn(async () => true);
  const stopTelling = requisitions.register("editorFormats", tell);
  await format();
  await expect.poll(() => answers).toHaveLength(1);
  expect(tell).toHaveBeenCalledOnce();
  backend!.setPosition({ lineNumber: 2, column: 8 });
  const formatted = "SELECT\n    a,\n    b\nFROM t";
  answers[0]({ result: formatted });
  await expect.poll(() => state.model.getValue()).toBe(formatted);
  expect(backend!.getPosition()).toEqual({ lineNumber: 4, column: 6 });

  // What was typed is worth more than the layout of the text before.
  await format();
  await expect.poll(() => answers).toHaveLength(2);
  await userEvent.keyboard("x");
  answers[1]({ result: "SELECT a FROM t" });
  await expect.poll(() => told.at(-1)).toMatch(/^The text was changed/);
  expect(state.model.getValue()).toBe(formatted.replace(" t", " xt"));

  // With so many changes, too, the caret stays at its word.
  state.model.setValue("a,b\n".repeat(1000));
  backend!.setPosition({ lineNumber: 500, column: 3 });
  await format();
  await expect.poll(() => answers).toHaveLength(3);
  answers[2]({ result: "a, b\n".repeat(1000) });
  await expect.poll(() => backend!.getPosition()).toEqual({ lineNumber: 500, column: 4 });

  // What comes next would else go on in the comment before the caret, or in the name.
  for (const marked of [
    ["a; -- a\n\n|\nb;", "a; -- a\n|\nb;"],
    ["a; -- a\n|  ", "a; -- a\n|"],
    ["a -- a\n|`b`", "a -- a\n    |`b`"],
    ["a,`b`|\nc", "a, `b`| c"],
  ]) {
    const [text, result] = marked.map((each) => each.replace("|", ""));
    const [before, after] = marked.map((each) => each.indexOf("|"));
    state.model.setValue(text);
    backend!.setPosition(state.model.getPositionAt(before));
    const { length } = answers;
    await format();
    await expect.poll(() => answers).toHaveLength(length + 1);
    answers[length]({ result });
    await expect.poll(() => state.model.getValue()).toBe(result);
    expect(state.model.getOffsetAt(backend!.getPosition()!)).toBe(after);
  }
  send.mockRestore();
  setUi(formerUi);
  stopTelling();
  await end();
});

it("copies a long text as it was, whatever is typed meanwhile", async () => {
  const text = "🙂a🙂\n".repeat(20);
  const { model } = createEditorState(text, "sql");
  const type = (column: number) => {
    const range = new monaco.Range(3, column, 3, column);
    model.pushEditOperations(null, [{ range, text: "typed" }], () => null);
  };
  type(1);
  const before = model.getValue();
  const copy = copyLongText(model, 4);
  type(3);
  expect(await (await copy)?.text()).toBe(before);
  model.dispose();
});
