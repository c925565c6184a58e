import { expect, it, vi } from "vitest";
import { DBType, MessageType, ui } from "../../../base";
import type { RowRecord } from "../../../controls";
import { mayEdit } from "../../results/edit-questions";
import type { ResultSet } from "../../results/result-set";
import { documentPlace } from "../testing/document-place";
import { openConnection } from "../testing/open-connection";
import { NotebookDocument } from "./notebook-document";
import { readNotebook } from "./notebook-file";
import { notebookText } from "./saving";

const rowsOf = (set: ResultSet) =>
  new Promise<RowRecord[]>((resolve) => {
    const end = set.attach((rows) => {
      resolve([...rows]);
      queueMicrotask(() => end());
    });
  });

/** All that can be seen of the blocks of a notebook. */
async function lookOf({ contexts }: NotebookDocument) {
  const blocks = [...contexts].map(async ({ code, language, presentation }) => {
    const { currentHeight, currentSet, data, maximizedResult } = presentation;
    const { output, panel, sets } = data;
    const shown = { currentHeight, currentSet, maximizedResult };
    const rows = await Promise.all(sets.map(rowsOf));
    const texts = output.map(({ content }) => content);
    const columns = sets.map((set) => set.columns.map(({ title }) => title));
    return { code, language, rows, texts, columns, panel, shown };
  });
  return Promise.all(blocks);
}

it("shows a notebook as it was saved, without running anything", async () => {
  const connection = await openConnection(DBType.Sqlite);
  const first = new NotebookDocument(documentPlace(connection));
  first.state.model.setValue(
    "SELECT 9007199254740993 AS big, x'00ff' AS bytes, 9e999 AS a;\nSELECT 2;\nCREATE TABLE t (a)\n\\js\n1 + 1\n\\js\n2",
  );
  const [sql, script, graph] = first.contexts;
  await first.runner.run(sql);
  sql.presentation.show({ currentSet: 2, manualHeight: 99, maximized: true });
  const output = [{ type: MessageType.Info, content: "2" }];
  script.presentation.setResult({ sets: [], output });
  const panel = { type: "graphData", options: { series: [] } } as const;
  graph.presentation.setResult({ sets: [], output, panel });
  // As the rows of a table have it.
  sql.presentation.data.sets[0].columns[0].inPK = true;
  const before = await lookOf(first);
  expect(before[0].rows.map((rows) => rows.length)).toEqual([1, 1]);
  expect(before[0].rows[0][0]).toMatchObject({ 0: 9007199254740993n });

  const text = await notebookText("N", first.state);
  const asked = vi.spyOn(connection.backend, "execute");
  const second = new NotebookDocument(documentPlace(connection, text));
  expect(await lookOf(second)).toEqual(before);
  // Its texts are numbered as before.
  expect([...second.contexts][0].presentation.showIndexes).toBe(true);
  expect(second.status.isDirty).toBe(false);
  expect(asked).not.toHaveBeenCalled();
  const told = vi.spyOn(ui, "showInformationMessage").mockResolvedValue(undefined);
  mayEdit([...second.contexts][0].presentation.data.sets[0]);
  expect(told.mock.lastCall?.[0]).toContain("Refresh them");
  // While rows still come, those that are there look like all.
  const [set] = sql.presentation.data.sets;
  set.executionInfo = undefined;
  const third = new NotebookDocument(
    documentPlace(connection, await notebookText("N", first.state)),
  );
  const [part] = [...third.contexts][0].presentation.data.sets;
  expect(part.executionInfo?.text).toBe("Incomplete: 1 record retrieved");
  await third.end();
  // Two notebooks from one file do not share their rows.
  await first.end();
  expect(await lookOf(second)).toEqual(before);
  await second.end();
  await connection.close();
});

it("keeps of large results only the beginning while they are not saved", async () => {
  const connection = await openConnection(DBType.Sqlite);
  const document = new NotebookDocument(documentPlace(connection));
  document.state.model.setValue(
    "WITH n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 9000) SELECT i FROM n",
  );
  await document.runner.run([...document.contexts][0]);
  const rowsIn = (text: string) => {
    const [{ data }] = readNotebook(text).contexts;
    return [data.flatMap(({ rows }) => rows).length, data.at(-1)?.executionInfo?.text];
  };
  const [rowCount, status] = rowsIn(await document.file.content());
  expect(rowCount).toBeLessThan(9000);
  expect(status).toBe(`Incomplete: ${rowCount} records retrieved`);
  expect(rowsIn(await notebookText("N", document.state))[0]).toBe(9000);
  await document.end();
  await connection.close();
});

it("shows all that is sound of a notebook from elsewhere, and says where something is missing", async () => {
  const connection = await openConnection(DBType.Sqlite);
  const packet = { resultId: "1", rows: [{ 0: 7 }], image: "damaged" };
  const result = { type: "resultIds", list: ["1"] };
  const state = { start: 1, end: 1, language: "python", result, statements: [] };
  const graph = { ...state, start: 2, end: 2, result: { type: "graphData", options: [7] } };
  const contexts = [
    { state, data: [packet] },
    { state: graph },
    { state: { ...state, start: 3, end: 3 }, data: [{ resultId: "1", rows: [null] }] },
  ];
  const file = { type: "OstraNotebook", content: "print(7)\nprint(8)\nprint(9)", contexts };
  const notebook = new NotebookDocument(documentPlace(connection, JSON.stringify(file)));
  expect(await lookOf(notebook)).toMatchObject([
    { code: "print(7)", language: "text", rows: [[{ 0: 7 }]], texts: [] },
    { code: "print(8)", panel: undefined, texts: [expect.stringContaining("damaged")] },
    { code: "print(9)", rows: [], texts: [expect.stringContaining("damaged")] },
  ]);
  await notebook.end();
  await connection.close();
});

it.each([
  ["{", "The notebook file is not valid JSON."],
  ["{}", "Invalid notebook content"],
  [
    '{"type": "OstraNotebook", "contexts": [{"state": {"start": "1"}}]}',
    "Invalid notebook content",
  ],
])("refuses %s before anything is opened", (text, problem) => {
  expect(() => readNotebook(text)).toThrow(problem);
});

it("takes an empty file, and one of another version, as notebooks", () => {
  expect(readNotebook("")).toMatchObject({ content: "", contexts: [] });
  const file = { type: "OstraNotebook", version: "2.0", content: "SELECT 1" };
  expect(readNotebook(JSON.stringify(file))).toMatchObject({ content: "SELECT 1" });
});
