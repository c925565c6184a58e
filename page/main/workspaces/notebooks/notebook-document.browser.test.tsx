import { expect, it, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { appParameters, DBType } from "../../../base";
import { requisitions } from "../../../messaging";
import { Chat } from "../chat/chat";
import { documentPlace } from "../testing/document-place";
import { openConnection } from "../testing/open-connection";
import { NotebookDocument } from "./notebook-document";
import { readNotebook } from "./notebook-file";
import { notebookText } from "./saving";

async function showNotebook(height: number) {
  const connection = await openConnection(DBType.Sqlite);
  const place = documentPlace(connection);
  Object.assign(place.page, { suppressAbout: true });
  const notebook = new NotebookDocument(place);
  const toolbar = { navigation: [], execution: [], editor: [], auxiliary: [] };
  const { unmount } = await render(
    <div style={{ display: "flex", height }}>{notebook.render(toolbar)}</div>,
  );
  const end = async () => {
    await unmount();
    await notebook.end();
    await connection.close();
  };
  return { notebook, end };
}

it("recalls what has run, and then what was being written", async () => {
  const { notebook, end } = await showNotebook(400);
  const code = () => notebook.contexts.last.code;
  await userEvent.keyboard("SELECT 1;");
  await notebook.runner.run(notebook.contexts.last);
  await expect.poll(() => notebook.history.canGoBack).toBe(true);
  await userEvent.keyboard("{Control>}a{/Control}SELECT 2");
  await notebook.history.navigate(true);
  expect(code()).toBe("SELECT 1;");
  await userEvent.keyboard("{Control>}z{/Control}");
  expect(code()).toBe("SELECT 2");
  await userEvent.keyboard("{Control>}y{/Control}");
  await notebook.history.navigate(false);
  expect(code()).toBe("SELECT 2");
  // What another block was before is no command for this one.
  await notebook.history.navigate(true);
  notebook.editor.current!.prepareNextExecutionBlock(0);
  await userEvent.keyboard("SELECT 3");
  await notebook.history.navigate(false);
  expect(code()).toBe("SELECT 3");
  // Neither is a command that has been changed.
  const { history } = notebook;
  await history.navigate(true);
  await userEvent.keyboard(" -- changed");
  // A key that is held down is faster than the answers.
  await Promise.all([true, false, true].map((isBack) => history.navigate(isBack)));
  expect(code()).toBe("SELECT 1;");
  await history.navigate(false);
  expect(code()).toBe("SELECT 1; -- changed");
  await end();
});

it("brings blocks back in their languages when what took their place is undone", async () => {
  const { notebook, end } = await showNotebook(400);
  const { contexts, editor, history, runner } = notebook;
  const backend = editor.current!.backend!;
  const blocks = () => Array.from(contexts, ({ code, language }) => `${language}: ${code}`);
  const act = (action: string) => backend.getAction(action)!.run();
  await userEvent.keyboard("SELECT 1;");
  await runner.run(contexts.last);
  await expect.poll(() => history.canGoBack).toBe(true);
  await act("useNotebookAsTemplate");
  await act("switchToJavaScript");
  const changes = [
    () => act("appendFromTemplate"),
    () => history.navigate(true),
    () => backend.trigger("keyboard", "paste", { text: "\\sql\nSELECT 2;\n" }),
    () => backend.trigger("keyboard", "paste", { text: "\\ts\n" }),
  ];
  for (const change of changes) {
    const before = blocks();
    await change();
    const after = blocks();
    expect(after).not.toEqual(before);
    await userEvent.keyboard("{Control>}z{/Control}");
    expect(blocks()).toEqual(before);
    await userEvent.keyboard("{Control>}y{/Control}");
    expect(blocks()).toEqual(after);
    await userEvent.keyboard("{Control>}z{/Control}");
    if (contexts.last.codeLength === 0) await userEvent.keyboard("print(1){Enter}print(2){Home}");
  }
  await end();
});

it("goes on in the text beside a result, and takes back what the side bar runs without what was typed", async () => {
  const { notebook, end } = await showNotebook(800);
  const texts = () => [...notebook.contexts].map(({ code }) => code);
  const zones = () => document.querySelectorAll<HTMLElement>(".zoneHost:has(.resultArea)");
  await userEvent.keyboard("SELECT 1;{Control>}{Enter}{/Control}");
  await expect.poll(() => zones().length).toBe(1);
  const [zone] = zones();
  await userEvent.keyboard("{Control>}{Home}{/Control}");
  await userEvent.click(zone, { position: { x: 50, y: zone.clientHeight - 4 } });
  await userEvent.keyboard("-- typed");
  expect(texts()).toEqual(["SELECT 1;", "-- typed"]);

  notebook.runText("SELECT 2;");
  await expect.poll(() => zones().length).toBe(2);
  await userEvent.keyboard("{Control>}z{/Control}");
  expect(texts()).toContain("-- typed");
  await end();
});

it("puts a statement of elsewhere behind those at the caret, whatever language comes below", async () => {
  const { notebook, end } = await showNotebook(400);
  await userEvent.keyboard("SELECT 1;");
  notebook.editor.current!.prepareNextExecutionBlock(0);
  await notebook.editor.current!.switchCurrentLanguage("javascript");
  await userEvent.keyboard("print{Control>}{Home}{/Control}");
  notebook.insertText("SELECT\n2;");
  expect([...notebook.contexts].map(({ code }) => code)).toEqual([
    "SELECT 1;\nSELECT\n2;",
    "print",
  ]);
  await end();
});

it("opens the options of the chat with its language, and leaves it to the user to close them", async () => {
  const { notebook, end } = await showNotebook(400);
  const isOpenIn = async (language: string) => {
    await notebook.editor.current!.switchCurrentLanguage(language);
    return Chat.of(notebook.page).isOpen;
  };
  expect([await isOpenIn("javascript"), await isOpenIn("text")]).toEqual([false, true]);
  expect(await isOpenIn("sql")).toBe(true);
  await end();
});

it("maximizes the rows of a file where they are: the connection may have others by that name", async () => {
  const connection = await openConnection(DBType.Sqlite);
  const first = new NotebookDocument(documentPlace(connection));
  first.state.model.setValue("SELECT 'from the file' AS a;");
  await first.runner.run(first.contexts.last);
  const text = await notebookText("N", first.state);
  await first.end();

  const second = new NotebookDocument(documentPlace(connection, text));
  const toolbar = { navigation: [], execution: [], editor: [], auxiliary: [] };
  const { unmount } = await render(
    <div style={{ display: "flex", height: 400 }}>{second.render(toolbar)}</div>,
  );
  const { presentation } = [...second.contexts][0];
  await page.getByRole("button", { name: "Maximize Result" }).click();
  await expect.poll(() => presentation.maximizedResult).toBe(true);
  await expect.element(page.getByText("from the file", { exact: true })).toBeInViewport();
  await unmount();
  await second.end();
  await connection.close();
});

it("saves what was there at each wish, in their order", async () => {
  const connection = await openConnection(DBType.Sqlite);
  const notebook = new NotebookDocument(documentPlace(connection));
  const { contexts, runner, state } = notebook;
  state.model.setValue("SELECT 1 AS a;\nSELECT 2 AS a;");
  contexts.divideLast(2, "sql");
  for (const block of contexts) await runner.run(block);
  const { embedded } = appParameters;
  appParameters.embedded = true;
  const sent = vi.spyOn(requisitions, "executeRemote").mockReturnValue(true);
  const save = () => notebook.requests.editorSaveNotebook!({});
  const first = save();
  const removed = contexts.removeAllResults();
  state.model.setValue("SELECT 3;");
  await Promise.all([first, removed, save()]);
  const files = sent.mock.calls
    .filter(([command]) => command === "editorSaveNotebook")
    .map(([, data]) => readNotebook((data as { content: string }).content));
  expect(files.map(({ content }) => content)).toEqual([
    "SELECT 1 AS a;\nSELECT 2 AS a;",
    "SELECT 3;",
  ]);
  const rows = files[0].contexts.map(({ data }) => data?.flatMap((packet) => packet.rows).length);
  expect(rows).toEqual([1, 1]);
  sent.mockRestore();
  appParameters.embedded = embedded;
  await notebook.end();
  await connection.close();
});

it("is unsaved by its text, not by what its blocks answer, unless that is removed and still in its file", async () => {
  const connection = await openConnection(DBType.Sqlite);
  const place = documentPlace(connection, JSON.stringify({ type: "OstraNotebook", content: "1" }));
  const notebook = new NotebookDocument(place);
  const toolbar = { navigation: [], execution: [], editor: [], auxiliary: [] };
  const { unmount } = await render(notebook.render(toolbar));
  const editor = notebook.editor.current!;
  await notebook.runner.run(notebook.contexts.last);
  for (const action of ["removeAllResults", "switchToJavaScript"]) {
    await editor.backend!.getAction(action)!.run();
  }
  expect(notebook.status.isDirty).toBe(false);
  const { version } = notebook.file;
  editor.insertText("2");
  // What is typed while the file is written is not in it.
  const saved = { id: place.entry.id, fileName: "a.ostra-notebook", version };
  await requisitions.execute("editorSaveNotebook", saved);
  expect(notebook.status.isDirty).toBe(true);
  await editor.backend!.getModel()!.undo();
  expect(notebook.status.isDirty).toBe(false);
  await editor.backend!.getAction("removeAllResults")!.run();
  expect(notebook.status.isDirty).toBe(true);
  await unmount();
  await notebook.end();
  await connection.close();
});

it("is unsaved when one of the results in its file was closed", async () => {
  const { notebook, end } = await showNotebook(600);
  await userEvent.keyboard("SELECT 1; SELECT 2;{Control>}{Enter}{/Control}");
  const second = page.getByRole("tab", { name: "Result #2" });
  await second.click({ button: "right" });
  const { file } = notebook;
  Object.assign(file, { fileName: "a.ostra-notebook", savedVersion: file.version });
  await page.getByText("Close", { exact: true }).click();
  await expect.element(second).not.toBeInTheDocument();
  expect(notebook.status.isDirty).toBe(true);
  await end();
});

it("greets without anything to save", async () => {
  const connection = await openConnection(DBType.Sqlite);
  const notebook = new NotebookDocument(documentPlace(connection));
  const toolbar = { navigation: [], execution: [], editor: [], auxiliary: [] };
  const { unmount } = await render(notebook.render(toolbar));
  const { presentation } = notebook.contexts.content[0];
  await expect.poll(() => presentation.data.output).toHaveLength(1);
  await expect.poll(() => notebook.status.isDirty).toBe(false);
  await unmount();
  await notebook.end();
  await connection.close();
});

it("stops what runs wherever the caret is, and what waits behind it", async () => {
  const connection = await openConnection(DBType.Sqlite);
  const place = documentPlace(connection);
  const notebook = new NotebookDocument(place);
  const { contexts, runner, state } = notebook;
  state.model.setValue("SELECT 1;\nSELECT 2;");
  contexts.divideLast(2, "sql");
  const { promise: busy, resolve: free } = Promise.withResolvers<void>();
  void place.page.work.inTurn(() => busy);
  const runs = [...contexts].map((block) => runner.run(block));
  contexts.cursorPosition = { lineNumber: 2, column: 1 };
  notebook.stop();
  await Promise.all(runs);
  expect(runner.isBusy).toBe(false);
  free();
  await notebook.end();
  await connection.close();
});
