import { createRoot, type Root } from "react-dom/client";
import { DBType, registerSettingsSource, sleep } from "../page/base";
import { generateColumnInfo } from "../page/controls";
import { CodeEditor } from "../page/main/editor/code-editor";
import {
  createEditorState,
  disposeEditorState,
  type EditorState,
  mixedLanguage,
} from "../page/main/editor/editor-model";
import { monaco } from "../page/main/editor/monaco";
import { DynamicSymbolTable } from "../page/main/editor/symbols/dynamic-symbol-table";
import { requisitions } from "../page/messaging";

declare global {
  interface Window {
    /** Milliseconds that the page's main thread has worked so far, whatever else the machine does. */
    workingTime(): Promise<number>;
  }
}

registerSettingsSource({ get: (_, value) => value });

const host = document.getElementById("root")!;
const frame = () =>
  new Promise<void>((resolve) => requestAnimationFrame(() => setTimeout(resolve)));

/** 2,000 statements in 20,000 lines. */
const statement = `SELECT a.id, a.name, -- what is asked for
  b.total, b.currency,
  CASE WHEN b.total > 100 THEN 'much' ELSE 'little' END AS size
FROM accounts a
JOIN (
  SELECT account_id, sum(amount) AS total, currency
  FROM bookings GROUP BY account_id, currency
) b ON b.account_id = a.id
WHERE a.name LIKE 'x%'
ORDER BY b.total DESC;
`;
const longScript = statement.repeat(2000);

const handlers = {
  onResultPageChange: async () => {},
  onPreviewChanges: async () => [],
  onCommitChanges: async () => ({ affectedRows: 0 }),
};

let root: Root | undefined;
let shown: CodeEditor | null = null;

/** Resolves when the editor is on the screen. */
async function show(state: EditorState): Promise<CodeEditor> {
  root ??= createRoot(host);
  root.render(
    <CodeEditor
      key={state.model.id}
      ref={(each) => {
        shown = each;
      }}
      savedState={state}
      autoFocus
      resultHandlers={handlers}
    />,
  );
  do await frame();
  while (shown?.model !== state.model);
  return shown;
}

const validated = () =>
  new Promise<void>((resolve) => {
    const end = requisitions.register("editorValidationDone", () => {
      end();
      resolve();
      return true;
    });
  });

/** Work of the page for each of 200 keys in the middle of a long script, in ascending order. */
async function typeKeys(isBare: boolean): Promise<number[]> {
  const language = isBare ? "sql" : "ostra";
  const state = createEditorState(longScript, language, isBare ? undefined : { tabId: "bench" });
  const done = isBare ? Promise.resolve() : validated();
  const component = (await show(state)).backend!;
  await done;
  const text = "\nSELECT count(id), 'x' FROM t WHERE b = 4;";
  const times: number[] = [];
  component.setPosition({ lineNumber: 10_000, column: 1 });
  component.revealLineInCenter(10_000);
  await frame();
  for (let key = 0; key < 200; key++) {
    const before = await window.workingTime();
    component.trigger("keyboard", "type", { text: text[key % text.length] });
    await frame();
    times.push((await window.workingTime()) - before);
    await sleep(20);
  }
  root?.render(null);
  await frame();
  disposeEditorState(state);
  return times.sort((a, b) => a - b);
}

/** Time until all statements of a long script are checked, and the longest pause of the page. */
async function openScript(): Promise<[all: number, longestPause: number]> {
  const start = performance.now();
  const state = createEditorState(longScript, "ostra", { tabId: "bench" });
  let isDone = false;
  void validated().then(() => {
    isDone = true;
  });
  await show(state);
  let [longest, last] = [0, performance.now()];
  while (!isDone) {
    await frame();
    longest = Math.max(longest, performance.now() - last);
    last = performance.now();
  }
  const all = performance.now() - start;
  root?.render(null);
  await frame();
  disposeEditorState(state);
  return [all, longest];
}

/** Time to the first and to a later list of suggestions, and what they have asked of the backend. */
async function complete(): Promise<[first: number, later: number, requests: number]> {
  let requests = 0;
  const names = async (count: number, name: string) => {
    requests++;
    return Array.from({ length: count }, (_, index) => `${name}_${index}`);
  };
  const state = createEditorState("SELECT * FROM ", "ostra", { tabId: "bench" });
  state.model.executionContexts!.currentSchema = "schema_0";
  state.model.symbols = new DynamicSymbolTable({
    getCatalogObjects: () => names(5, "schema"),
    getSchemaObjectNames: () => names(5000, "customer"),
    getTableObjectNames: () => names(20, "column"),
  });
  const component = (await show(state)).backend!;
  component.setPosition({ lineNumber: 1, column: 15 });
  const list = async (text: string) => {
    const start = performance.now();
    component.trigger("keyboard", "type", { text });
    while (!document.querySelector(".suggest-widget.visible .monaco-list-row")) await frame();
    const time = performance.now() - start;
    component.trigger("keyboard", "hideSuggestWidget", null);
    component.setValue("SELECT * FROM ");
    component.setPosition({ lineNumber: 1, column: 15 });
    await sleep(100);
    return time;
  };
  await list("c");
  const first = await list("c");
  const later = await list("c");
  root?.render(null);
  await frame();
  disposeEditorState(state);
  return [first, later, requests];
}

const columns = generateColumnInfo(
  DBType.Ostra,
  ["id", "name", "city"].map((name) => ({ name, type: "varchar", length: 45 })),
);

/** In packets of 1,000, as they come from the backend. */
async function addRows(state: EditorState, block: number, count: number): Promise<void> {
  const context = state.model.executionContexts!.content[block];
  const origin = { sql: "", options: {}, schema: "", repeatable: false };
  const options = { resultId: `${state.model.id} ${block}`, origin };
  const row = (id: number) => ({ 0: String(id), 1: `Name ${id}`, 2: "Oslo" });
  for (let first = 0; first < count; first += 1000) {
    const rows = Array.from({ length: 1000 }, (_, index) => row(first + index));
    const isLast = first + 1000 >= count;
    context.addResultData(
      {
        type: "resultSetRows",
        rows,
        columns: first === 0 ? columns : undefined,
        executionInfo: isLast ? { text: "OK" } : undefined,
      },
      options,
    );
    await sleep(0);
  }
}

function createNotebook(text = "SELECT 1;\n\\js\na()\n\\sql\n".repeat(5)): EditorState {
  const languages = { allowed: ["javascript", "sql"], start: "sql", sqlDialect: "ostra" };
  return createEditorState(text, mixedLanguage, { tabId: "bench", languages });
}

/** Time until the first of 100,000 rows is shown, and until all are. */
async function showRows(): Promise<[first: number, all: number]> {
  const state = createNotebook();
  await show(state);
  const start = performance.now();
  const added = addRows(state, 0, 100_000);
  while (!document.querySelector(".tabulator-row")) await frame();
  const first = performance.now() - start;
  await added;
  while (!state.model.executionContexts!.content[0].presentation.sets[0].rows[99_999])
    await frame();
  const all = performance.now() - start;
  root?.render(null);
  await frame();
  disposeEditorState(state);
  return [first, all];
}

/** Work of the page while a script of so many statements tells what each has done. */
async function runScript(count: number): Promise<number> {
  const state = createNotebook();
  await show(state);
  const [block] = state.model.executionContexts!.content;
  const before = await window.workingTime();
  block.executionStarts();
  for (let index = 0; index < count; index++) {
    const origin = { sql: "", index, options: {}, schema: "", repeatable: false };
    block.addResultData(
      { type: "resultSetRows", rows: [], executionInfo: { text: "OK" } },
      { resultId: `${index}`, origin },
      { showIndexes: true },
    );
    await sleep(1);
  }
  block.executionEnded();
  await sleep(300);
  const work = (await window.workingTime()) - before;
  root?.render(null);
  await frame();
  disposeEditorState(state);
  return work;
}

const rows = (count: number, end: string) =>
  Array.from({ length: count }, (_, id) => `(${id}, 'name ${id}')`).join(end);

/** Texts as people open them, with the place in the middle where they type. */
const texts: Record<string, () => string> = {
  "200 lines": () => statement.repeat(20),
  "5,000 lines": () => statement.repeat(500),
  "100,000 lines": () => "SELECT id, name FROM t WHERE id = 4;\n".repeat(100_000),
  "lines of 1 MB": () => `INSERT INTO t VALUES ${rows(45_000, ",")};\n`.repeat(10),
  "one statement of 20 MB": () => `INSERT INTO t VALUES\n${rows(900_000, ",\n")};\n`,
};

let text = "";

/** Has the text ready as it comes from a file: in one piece, and with nothing left to tidy up. */
function makeText(name: string): void {
  text = `SELECT 1;\n${texts[name.split(" in a ")[0]]()}`;
  text.charCodeAt(0);
  window.gc!();
}

/** Shows the text until its first colours are there. */
async function openText(name: string): Promise<void> {
  const place = name.split(" in a ")[1];
  await show(place ? createNotebook(text) : createEditorState(text, "ostra", { tabId: "bench" }));
  while (!document.querySelector(".view-line [class*=mtk]")) await frame();
}

/** Puts the caret into the middle of the text that is shown. */
function goToMiddle(): void {
  const { backend, model } = shown!;
  const lineNumber = Math.ceil(model.getLineCount() / 2);
  const column = Math.ceil(model.getLineMaxColumn(lineNumber) / 2);
  backend!.setPosition({ lineNumber, column });
  backend!.revealPositionInCenter({ lineNumber, column });
}

/** Time from one notebook to another until its first rows are there again. */
async function switchDocuments(): Promise<number> {
  const states = [createNotebook(), createNotebook()];
  for (const state of states)
    for (let block = 0; block < 10; block++) addRows(state, block, 10_000);
  const times: number[] = [];
  for (let round = 0; round < 8; round++) {
    const start = performance.now();
    await show(states[round % 2]);
    while (!document.querySelector(".tabulator-row")) await frame();
    times.push(performance.now() - start);
    await sleep(200);
  }
  root?.render(null);
  await frame();
  for (const state of states) disposeEditorState(state);
  return Math.min(...times.slice(2));
}

Object.assign(window, {
  typeKeys,
  openScript,
  complete,
  showRows,
  runScript,
  makeText,
  openText,
  goToMiddle,
  switchDocuments,
  monaco,
});
