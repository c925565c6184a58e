import { createRoot } from "react-dom/client";
import { DBType } from "../page/base";
import { ResultArea } from "../page/main/editor/results/result-area";
import { NotebookDocument } from "../page/main/workspaces/notebooks/notebook-document";
import { notebookText } from "../page/main/workspaces/notebooks/saving";
import { ScriptDocument } from "../page/main/workspaces/script-document";
import { documentPlace } from "../page/main/workspaces/testing/document-place";
import { openConnection } from "../page/main/workspaces/testing/open-connection";

const connection = await openConnection(DBType.Sqlite);
const { backend } = connection;
await backend.execute("CREATE TABLE t (id INTEGER PRIMARY KEY, name TEXT)");

const timeOf = async (work: () => Promise<unknown>) => {
  const start = performance.now();
  await work();
  return performance.now() - start;
};

const insertions = (count: number) =>
  Array.from({ length: count }, (_, index) => `INSERT INTO t (name) VALUES ('row ${index}');`);

/** Milliseconds for a script in an editor that shows its output, and for the backend alone. */
async function runStatements(count: number) {
  const document = new ScriptDocument(documentPlace(connection));
  // The first run waits for the grammars.
  document.state.model.setValue("SELECT 1;");
  await document.runner.run(document.contexts.last);
  const statements = insertions(count);
  document.state.model.setValue(statements.join("\n"));
  const block = document.contexts.last;
  const { presentation } = block;
  const host = page.body.appendChild(page.createElement("div"));
  host.style.height = "300px";
  const root = createRoot(host);
  const { resultHandlers } = document;
  root.render(<ResultArea contextId={block.id} {...{ presentation, resultHandlers }} />);
  const all = await timeOf(() => document.runner.run(block));
  root.unmount();
  host.remove();
  await document.end();
  const alone = await timeOf(async () => {
    for (const sql of statements) await backend.execute(sql);
  });
  return { all, alone };
}

/** Saves a notebook with many rows and opens it again. */
async function saveNotebook(count: number) {
  const notebook = new NotebookDocument(documentPlace(connection));
  const sql = `WITH RECURSIVE s(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM s LIMIT ${count})
    SELECT n, 'text of row ' || n a, n * 7 b, n / 8.0 c, null d, n e, n f, 'x' g, n h, n i FROM s LIMIT ${count}`;
  notebook.state.model.setValue(sql);
  await notebook.runner.run([...notebook.contexts][0]);
  let text = "";
  const written = await timeOf(async () => {
    text = await notebookText("N", notebook.state);
  });
  const read = await timeOf(async () => {
    const second = new NotebookDocument(documentPlace(connection, text));
    const [set] = [...second.contexts][0].presentation.sets;
    await set.readPackets();
    await second.end();
  });
  await notebook.end();
  return { written, read, size: text.length / 1e6 };
}

const { document: page } = globalThis;
Object.assign(window, { runStatements, saveNotebook });
