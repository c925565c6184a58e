import { expect, it } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { DBType } from "../../base";
import { ScriptDocument } from "./script-document";
import { documentPlace } from "./testing/document-place";
import { openConnection } from "./testing/open-connection";

it("gives the keys back to the text when its result is closed, also when that has hidden it", async () => {
  const connection = await openConnection(DBType.Sqlite);
  const script = new ScriptDocument(documentPlace(connection, "SELECT 1 AS a;"));
  const toolbar = { navigation: [], execution: [], editor: [], auxiliary: [] };
  const { unmount } = await render(
    <div style={{ display: "flex", height: 600 }}>{script.render(toolbar)}</div>,
  );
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
  await unmount();
  await script.end();
  await connection.close();
});
