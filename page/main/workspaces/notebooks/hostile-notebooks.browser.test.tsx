import { expect, it } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ErrorBoundary } from "../../../app";
import { DBType } from "../../../base";
import { documentPlace } from "../testing/document-place";
import { openConnection } from "../testing/open-connection";
import { NotebookDocument } from "./notebook-document";

/** Whoever waits there learns who has opened the notebook, and when. */
const address = `${location.origin}/stranger.svg`;

const graph = (series: object) => ({
  type: "graphData",
  options: { series: [{ id: "a", ...series }] },
});

it.each<[what: string, told: string, result: object]>([
  [
    "colours that fetch an address",
    "Slice",
    graph({ type: "pie", data: [{ name: "Slice", value: 1 }], colors: [`url(${address}#a)`] }),
  ],
  [
    "a graph that never ends",
    "1.001",
    graph({ type: "line", xTickCount: 1e8, data: [1, 2].map((x) => ({ xValue: x, yValue: x })) }),
  ],
  [
    "bars with an endless axis",
    "Bar",
    graph({ type: "bar", transformation: { height: 1e9 }, data: [{ a: "Bar", b: 1 }] }),
  ],
  [
    "numbers of endless width",
    "Bar",
    graph({ type: "bar", yFormat: "400000000d", data: [{ a: "Bar", b: 1 }] }),
  ],
  ["a graph that is none", "The graph cannot be shown", graph({ type: "pie", data: 7 })],
  ["a title that is none", "The result cannot be shown", { type: "about", title: { a: 1 } }],
])("shows the rest of a notebook with %s", async (_, told, result) => {
  const connection = await openConnection(DBType.Sqlite);
  // All files of the page come one by one here, and the browser would note 250 at most.
  performance.setResourceTimingBufferSize(100_000);
  const block = (line: number) => ({ start: line, end: line, language: "sql", statements: [] });
  const rest = { type: "text", text: [{ content: "All is well" }] };
  const contexts = [
    { state: { ...block(1), result }, data: [] },
    { state: { ...block(2), result: rest }, data: [] },
  ];
  const viewState = { cursorState: [null], viewState: 7 };
  const file = { type: "OstraNotebook", content: "SELECT 1;\nSELECT 2;", contexts, viewState };
  const notebook = new NotebookDocument(documentPlace(connection, JSON.stringify(file)));
  const toolbar = { navigation: [], execution: [], editor: [], auxiliary: [] };
  const { unmount } = await render(
    <ErrorBoundary>
      <div style={{ display: "flex", height: 800 }}>{notebook.render(toolbar)}</div>
    </ErrorBoundary>,
  );
  await expect.element(page.getByText("All is well")).toBeInTheDocument();
  await expect.poll(() => document.querySelector(".resultArea")?.textContent).toContain(told);
  // What comes late is found behind the next one.
  const fetched = performance.getEntriesByType("resource").map(({ name }) => name);
  expect(fetched.filter((name) => name.startsWith(address))).toEqual([]);
  await unmount();
  await notebook.end();
  await connection.close();
});
