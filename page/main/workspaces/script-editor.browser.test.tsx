import { afterEach, beforeEach, expect, it } from "vitest";
import { page, userEvent } from "vitest/browser";
import { cleanup, render } from "vitest-browser-react";
import { DBType } from "../../base";
import { ScriptDocument } from "./script-document";
import { documentPlace } from "./testing/document-place";
import { openConnection } from "./testing/open-connection";

let connection: Awaited<ReturnType<typeof openConnection>>;
let script: ScriptDocument;

beforeEach(async () => {
  connection = await openConnection(DBType.Sqlite);
  script = new ScriptDocument(documentPlace(connection, "SELECT 1 AS a;"));
  const toolbar = { navigation: [], execution: [], editor: [], auxiliary: [] };
  await render(<div style={{ display: "flex", height: 600 }}>{script.render(toolbar)}</div>);
});
afterEach(async () => {
  await cleanup();
  await script.end();
  await connection.close();
});

it("gives the keys back to the text when its result is closed, also when that has hidden it", async () => {
  const { last } = script.contexts;
  const { presentation } = last;
  for (const maximized of [false, true]) {
    await script.runner.run(last);
    presentation.show({ maximized });
    await page.getByRole("gridcell", { name: "1" }).click();
    await presentation.clearResult(presentation.sets[0].resultId);
    await userEvent.keyboard(" ");
  }
  expect(last.code).toBe("  SELECT 1 AS a;");
});

it("leaves the keys in the result when the script runs again: what is typed there is no SQL", async () => {
  const { last } = script.contexts;
  await script.runner.run(last);
  await page.getByRole("gridcell", { name: "1" }).click();
  await script.runner.run(last);
  await expect.element(page.getByRole("grid", { name: "Rows" })).toHaveFocus();
  await userEvent.keyboard("2");
  expect(last.code).toBe("SELECT 1 AS a;");
});
