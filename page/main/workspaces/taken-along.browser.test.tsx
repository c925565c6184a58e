import { afterEach, expect, it, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { DialogHost } from "../../app";
import { DBType, DialogResponseClosure, DialogType, ui } from "../../base";
import type { ConnectionEntryImpl } from "../connections/tree/connection-entry";
import { commitEdits, mayEdit } from "../results/edit-questions";
import type { ResultSet } from "../results/result-set";
import type { ExecutionOptions } from "./executor/sql-query-executor";
import { ScriptDocument } from "./script-document";
import { documentPlace } from "./testing/document-place";
import { openConnection } from "./testing/open-connection";

let connection: ConnectionEntryImpl;
afterEach(() => connection.close());

async function openScript(text: string, language?: string) {
  connection = await openConnection(language ? DBType.Sqlite : DBType.Ostra);
  const place = documentPlace(connection, text);
  Object.assign(place.entry, { language });
  const script = new ScriptDocument(place);
  const shown = () => {
    const { output, sets } = script.contexts.last.presentation.data;
    return [...output.map(({ content }) => content), ...sets.map(({ origin }) => origin.sql)];
  };
  return { place, script, shown, work: place.page.work };
}

/** As the grid does it. */
async function type(set: ResultSet, rowIndex: number, title: string, value: unknown) {
  const row = (await set.readPackets()).flat()[rowIndex];
  const { field } = set.columns.find((column) => column.title === title)!;
  set.editField(row, title, value, row[field]);
}

const twoStatements = "DELETE FROM order_items;\nSELECT 'harmless';";
const source = { lineNumber: 2, column: 3 };
type Case = [string, string, ExecutionOptions, string, string?];

it.each<Case>([
  ["the statement at the caret", twoStatements, { source }, "SELECT 'harmless'"],
  ["a selection", twoStatements, { sourceText: "SELECT 'harmless'" }, "SELECT 'harmless'"],
  ["all of a text", "SELECT 1", {}, "SELECT 1"],
  ["a plan", twoStatements, { visualExplain: true, source }, "SELECT 'harmless'"],
  ["a script", "print('harmless')", {}, "harmless\n", "javascript"],
])(
  "runs %s as it was when it was asked for, whatever is typed while others run",
  async (_, text, options, expected, language) => {
    const { script, shown, work } = await openScript(text, language);
    const { promise: busy, resolve: free } = Promise.withResolvers<void>();
    void work.inTurn(() => busy);
    const run = script.runner.run(script.contexts.last, options);
    await new Promise((resolve) => setTimeout(resolve));
    const range = { startLineNumber: 1, startColumn: 1, endLineNumber: 1, endColumn: 1 };
    const typed = language ? "print('typed');\n" : "SELECT 'typed';\n";
    script.state.model.pushEditOperations(null, [{ range, text: typed }], () => null);
    free();
    await run;
    expect(shown()).toContain(expected);
    expect(shown().join()).not.toMatch(/typed|DELETE/);
  },
);

it("tells why nothing has run without the texts of the run before", async () => {
  const { script, shown, work } = await openScript("DO 1");
  const block = script.contexts.last;
  await script.runner.run(block);
  expect(shown()).toEqual([expect.stringContaining("OK")]);
  vi.spyOn(work, "change").mockRejectedValueOnce(new Error("The connection is closed."));
  await script.runner.run(block);
  expect(shown()).toEqual(["The connection is closed."]);
});

it("lets the user go elsewhere while changes wait for others, and stop them", async () => {
  const { script, work } = await openScript("SELECT id, name FROM products LIMIT 2");
  await script.runner.run(script.contexts.last);
  const [set] = script.contexts.last.presentation.sets;
  await type(set, 0, "name", "Mine");
  const { promise: busy, resolve: free } = Promise.withResolvers<void>();
  void work.inTurn(() => busy);
  const applying = commitEdits(set, script.resultHandlers);
  expect([script.status.isBusy, await script.mayLeave()]).toEqual([true, true]);
  // Its result would go.
  expect(await script.mayLeave(script.contexts.last)).toBe(false);
  await script.takeLanguage("javascript");
  expect(script.contexts.last.language).not.toBe("javascript");
  script.stop();
  expect(await applying).toBe(false);
  expect([script.status.isBusy, set.editing?.rowChanges.size]).toEqual([false, 1]);
  free();
});

it("takes no changes into rows whose block waits to run again, until that is stopped", async () => {
  const { script, work } = await openScript(
    "SELECT id, name FROM products WHERE id < 3; SELECT id, name FROM products WHERE id > 3",
  );
  const { last } = script.contexts;
  await script.runner.run(last);
  const { sets } = last.presentation;
  for (const set of sets) await type(set, 0, "name", `Mine in ${set.resultId}`);
  const [mayEditFirst, isSecondCommitting] = [() => mayEdit(sets[0]), () => sets[1].isCommitting];
  const { promise: busy, resolve: free } = Promise.withResolvers<void>();
  const { promise: busyAgain, resolve: freeAgain } = Promise.withResolvers<void>();
  void work.inTurn(() => busy);
  const answer = { id: "", type: DialogType.Confirm, closure: DialogResponseClosure.Accept };
  vi.spyOn(DialogHost, "showDialog").mockResolvedValueOnce(answer).mockResolvedValueOnce(answer);
  const leaving = script.mayLeave(last);
  await expect.poll(() => sets[0].isCommitting).toBe(true);
  expect(mayEditFirst()).toBe(false);
  // The first one is applied, and waits for the second.
  void work.inTurn(() => busyAgain);
  free();
  await expect.poll(isSecondCommitting).toBe(true);
  expect(mayEditFirst()).toBe(false);
  freeAgain();
  expect(await leaving).toBe(true);
  // Whoever was refused is not taken at his word before his keys rest.
  await expect.poll(mayEditFirst).toBe(true);

  const { promise: othersAtWork, resolve: end } = Promise.withResolvers<void>();
  void work.inTurn(() => othersAtWork);
  const run = script.runner.run(last);
  expect(mayEditFirst()).toBe(false);
  script.stop();
  await run;
  expect(last.presentation.sets).toEqual(sets);
  await expect.poll(mayEditFirst).toBe(true);
  end();
});

it("stores a row once that is added while others wait to be applied", async () => {
  const { script, work } = await openScript(
    "CREATE TABLE counted (id INTEGER PRIMARY KEY AUTO_INCREMENT); INSERT INTO counted VALUES (1); SELECT * FROM counted",
  );
  await script.runner.run(script.contexts.last);
  const [set] = script.contexts.last.presentation.sets;
  const { promise: busy, resolve: free } = Promise.withResolvers<void>();
  void work.inTurn(() => busy);
  set.addRow();
  const applying = commitEdits(set, script.resultHandlers);
  set.addRow();
  free();
  expect([await applying, set.editing?.rowChanges.size]).toEqual([true, 1]);
  expect(await commitEdits(set, script.resultHandlers)).toBe(true);
  const { rows } = (await connection.backend.execute("SELECT * FROM counted")) ?? {};
  expect(rows).toEqual([[1], [2], [3]]);
});

it("asks before changes go into a row that others have put in the place of the one that is seen", async () => {
  const text = "CREATE TABLE t (id INTEGER PRIMARY KEY, name); INSERT INTO t VALUES (1, 'a');";
  const { script } = await openScript(`${text} SELECT * FROM t`, "sql");
  await script.runner.run(script.contexts.last);
  const [set] = script.contexts.last.presentation.sets;
  const confirm = vi.spyOn(ui, "confirm").mockResolvedValueOnce("Cancel");
  await type(set, 0, "name", "Mine");
  expect(await commitEdits(set, script.resultHandlers)).toBe(true);
  expect(confirm).not.toHaveBeenCalled();
  await connection.backend.execute("UPDATE t SET name = 'Theirs'");
  await type(set, 0, "name", "Again");
  expect(await commitEdits(set, script.resultHandlers)).toBe(false);
  expect(confirm.mock.lastCall?.[0]).toContain('"1, Theirs"');
  expect(set.hasEdits).toBe(true);
  confirm.mockResolvedValueOnce("Apply");
  expect(await commitEdits(set, script.resultHandlers)).toBe(true);
});

it("asks before words of others are lost that came while the user typed over the former ones", async () => {
  const { script } = await openScript("SELECT id, name FROM products WHERE id < 3");
  await script.runner.run(script.contexts.last);
  const [set] = script.contexts.last.presentation.sets;
  await type(set, 1, "name", "Mine");
  await connection.backend.execute("UPDATE products SET name = 'Theirs' WHERE id = 2");
  await script.resultHandlers.onResultPageChange(set, 0);
  await set.readPackets();
  const confirm = vi.spyOn(ui, "confirm").mockResolvedValueOnce("Cancel");
  expect(await commitEdits(set, script.resultHandlers)).toBe(false);
  expect(confirm.mock.lastCall?.[0]).toContain("Theirs");
});

it("asks nothing about changes while another page is shown, and tells there whose they are", async () => {
  const { place, script, work } = await openScript("SELECT id, name FROM products WHERE id < 3");
  await script.runner.run(script.contexts.last);
  const [set] = script.contexts.last.presentation.sets;
  await type(set, 0, "name", "Mine");
  await connection.backend.execute("UPDATE products SET name = 'Theirs' WHERE id = 1");
  const confirm = vi.spyOn(ui, "confirm").mockClear();
  const fail = vi.spyOn(ui, "showErrorMessage").mockResolvedValue(undefined);
  Object.assign(place.page, { entry: { caption: "Shop (2)" }, isShown: () => false });
  expect(await commitEdits(set, script.resultHandlers)).toBe(false);
  expect([confirm.mock.calls, set.hasEdits]).toEqual([[], true]);
  expect(fail.mock.lastCall?.[0]).toBe(
    'products in "Shop (2)": The changes could not be applied: A row that you have changed is by now: "1, Theirs". Yours: "Mine".',
  );
  place.page.isShown = () => true;
  confirm.mockResolvedValueOnce("Apply");
  const inform = vi.spyOn(ui, "showInformationMessage").mockClear();
  expect(await commitEdits(set, script.resultHandlers)).toBe(true);
  expect(inform.mock.lastCall?.[0]).toBe("Changes committed successfully.");
  // There it is still to be read: the user may have applied something of that page.
  expect(fail.mock.lastCall?.[1]?.until?.aborted).not.toBe(true);

  place.page.isShown = () => false;
  await type(set, 0, "name", "Again");
  expect(await commitEdits(set, script.resultHandlers)).toBe(true);
  expect(inform.mock.lastCall?.[0]).toBe('products in "Shop (2)": Changes committed successfully.');
  await type(set, 0, "id", "none");
  expect(await commitEdits(set, script.resultHandlers)).toBe(false);
  expect(fail.mock.lastCall?.[0]).toMatch(
    /^products in "Shop \(2\)": The changes could not be applied: .*none/,
  );

  fail.mockClear();
  const { promise: busy, resolve: free } = Promise.withResolvers<void>();
  void work.inTurn(() => busy);
  const applying = commitEdits(set, script.resultHandlers);
  await script.end();
  expect([await applying, fail.mock.calls]).toEqual([false, []]);
  free();
});

it("asks before it commits an open transaction of the user, and only then", async () => {
  const { script, work } = await openScript(
    "SELECT id, name FROM products WHERE id < 3; SELECT id, name FROM products WHERE id > 3",
  );
  await script.runner.run(script.contexts.last);
  const { sets } = script.contexts.last.presentation;
  const commit = (set: ResultSet) => commitEdits(set, script.resultHandlers);
  const confirm = vi.spyOn(ui, "confirm").mockClear().mockResolvedValueOnce("Cancel");
  for (const set of sets) await type(set, 0, "name", `Mine ${sets.indexOf(set)}`);
  let second: Promise<boolean> | undefined;
  // The first changes are in a transaction of their own.
  const end = work.subscribe(() => {
    if (work.isUncommitted) second ??= commit(sets[1]);
  });
  expect([await commit(sets[0]), await second]).toEqual([true, true]);
  end();
  expect(confirm).not.toHaveBeenCalled();

  await connection.backend.execute("BEGIN");
  await type(sets[0], 0, "name", "Again");
  expect([await commit(sets[0]), work.isUncommitted]).toEqual([false, true]);
  confirm.mockResolvedValueOnce("Apply");
  expect([await commit(sets[0]), work.isUncommitted]).toEqual([true, false]);
});

it("shows the result whose changes cannot be applied", async () => {
  const { script } = await openScript("SELECT id, name FROM products LIMIT 2; SELECT 1");
  const { presentation } = script.contexts.last;
  await script.runner.run(script.contexts.last);
  const [set] = presentation.sets;
  await type(set, 0, "id", "none");
  presentation.show({ currentSet: 2 });
  expect(await commitEdits(set, script.resultHandlers)).toBe(false);
  expect(presentation.currentSet).toBe(1);
});

it.each([
  ["stored", true],
  ["taken back", false],
])(
  "reads the rows anew when the session is lost at a commit, whose changes were %s",
  async (_, isStored) => {
    const { script, work } = await openScript(
      "CREATE TABLE t (id INT PRIMARY KEY, name VARCHAR(9)); INSERT INTO t VALUES (1, 'a'), (2, 'b'); SELECT * FROM t",
    );
    await script.runner.run(script.contexts.last);
    const [set] = script.contexts.last.presentation.sets;
    await type(set, 1, "name", "Mine");
    set.editField(set.addRow(), "id", 3, undefined);
    const { backend } = connection;
    vi.spyOn(backend, "commitTransaction").mockImplementationOnce(async () => {
      if (isStored) await backend.execute("COMMIT");
      await backend.killSession();
      throw new Error("Lost connection");
    });
    expect(await commitEdits(set, script.resultHandlers)).toBe(false);
    expect(set.isOutdated).toBe(true);
    await expect.poll(() => set.isOutdated).toBe(false);
    // What is stored need not be applied again.
    expect([...(set.editing?.rowChanges.keys() ?? [])]).toEqual(isStored ? [] : ["2"]);
    expect(await commitEdits(set, script.resultHandlers)).toBe(true);
    const { rows } = (await work.inTurn(() => backend.execute("SELECT * FROM t"))) ?? {};
    const others = isStored ? [[3, null]] : [];
    expect(rows).toEqual([[1, "a"], [2, "Mine"], ...others]);
  },
);

it("asks before a result closes with changes whose rows are on their way again", async () => {
  const { script } = await openScript(
    "SELECT id, name FROM products WHERE id < 3 AND sleep(0.1) = 0",
  );
  await script.runner.run(script.contexts.last);
  const [set] = script.contexts.last.presentation.sets;
  script.resultHandlers.onResultPageChange(set, 0);
  await type(set, 1, "name", "Mine");
  // They arrive wherever the user is.
  expect([await script.mayLeave(), script.hasEdits]).toEqual([true, true]);
  const asked = vi.spyOn(DialogHost, "showDialog").mockClear();
  asked.mockRejectedValue(new Error("unanswered"));
  expect(await script.mayLeave(script.contexts.last)).toBe(false);
  expect(await script.mayLeave(true)).toBe(false);
  expect(asked).toHaveBeenCalledTimes(2);
  await expect.poll(() => set.editing?.rowChanges.size).toBe(1);
});

it("keeps a result closed whose next page was on its way", async () => {
  const { script } = await openScript("SELECT id FROM products");
  await script.runner.run(script.contexts.last);
  const { presentation } = script.contexts.last;
  const [set] = presentation.sets;
  script.resultHandlers.onResultPageChange(set, 0);
  await presentation.clearResult(set.resultId);
  await expect.poll(() => script.status.isBusy).toBe(false);
  expect(presentation.sets).toEqual([]);
});

it("leaves a word whole that is being typed when a text of elsewhere comes", async () => {
  const { script } = await openScript("SELECT 1");
  const toolbar = { navigation: [], execution: [], editor: [], auxiliary: [] };
  const { unmount } = await render(
    <div style={{ display: "flex", height: 400 }}>{script.render(toolbar)}</div>,
  );
  await userEvent.keyboard("{Control>}{End}{/Control}2");
  script.insertText("CREATE TABLE t (a INT);", false);
  await userEvent.keyboard("3");
  expect(script.state.model.getValue()).toBe("SELECT 123\nCREATE TABLE t (a INT);");
  await unmount();
});

it("puts a statement of elsewhere behind all others, and a name where it is wanted", async () => {
  const { script } = await openScript("CREATE EVENT e ON SCHEDULE EVERY 1 DAY DO DELETE FROM ;");
  const { model } = script.state;
  script.contexts.cursorPosition = { lineNumber: 1, column: 55 };
  script.insertText("orders");
  script.insertText("CALL p();");
  expect(model.getLinesContent()).toEqual([
    "CREATE EVENT e ON SCHEDULE EVERY 1 DAY DO DELETE FROM orders;",
    "CALL p();",
  ]);
});

it.each([
  [600, 300],
  [360, 120],
])("comes back to the end of a long text, in a window %i high", async (height, part) => {
  const { script } = await openScript("\n".repeat(99));
  const toolbar = { navigation: [], execution: [], editor: [], auxiliary: [] };
  const view = () => <div style={{ display: "flex", height }}>{script.render(toolbar)}</div>;
  const { rerender, unmount } = await render(view());
  const surface = () => script.editor.current!.backend!;
  await expect.poll(() => surface().getLayoutInfo().height).toBe(part);
  surface().setScrollTop(100_000);
  const end = surface().getScrollTop();
  await rerender(<div />);
  await rerender(view());
  expect(surface().getScrollTop()).toBe(end);
  await unmount();
});

it.each([
  ["was refused", new Error("Not run")],
  ["was stopped before its turn", new DOMException("", "AbortError")],
])("shows that a run %s before the rows of an earlier one", async (_, reason) => {
  const { script, work } = await openScript("SELECT 1");
  const { last } = script.contexts;
  await script.runner.run(last);
  expect(last.presentation.currentSet).toBe(1);
  work.change = () => Promise.reject(reason);
  await script.runner.run(last);
  expect(last.presentation.currentSet).toBe(0);
});
