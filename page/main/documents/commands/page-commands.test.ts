import { expect, it } from "vitest";
import { EntityType } from "../../../app";
import { DBType } from "../../../base";
import type { ConnectionEntryImpl } from "../../connections/tree/connection-entry";
import { OpenDocumentDataModel } from "../open-document-data-model";
import { Workplace } from "../workplace";
import { pageCommands } from "./page-commands";

async function openPages(connection: Partial<ConnectionEntryImpl> = {}, dbType = DBType.Ostra) {
  const open = async () => ({ render: () => null });
  const model = new OpenDocumentDataModel();
  const kinds = {
    documents: [{ type: EntityType.Script, open }],
    standalone: [{ type: EntityType.ShellSession, open }],
  };
  const workplace = new Workplace(kinds, model, {} as never, async () => {});
  const details = { id: 1, caption: "Shop", dbType, options: {} };
  const backend = { session: {} };
  const entry = { backend, details, state: {}, isOffline: false, ...connection };
  const openPage = () =>
    workplace.openPage(entry as unknown as ConnectionEntryImpl, [{ type: EntityType.Script }]);
  const pages = [await openPage(), await openPage()];
  await workplace.showPage(pages[1]);
  return { workplace, pages, commands: pageCommands(workplace, model) };
}

it("opens a script in the page that was pointed at, not in the one on the screen", async () => {
  const { commands, pages, workplace } = await openPages();
  await commands.find(({ id }) => id === "vyr.newScriptJs")?.run(pages[0].entry);

  expect(pages.map(({ tabs }) => tabs.length)).toEqual([2, 1]);
  expect(workplace.page).toBe(pages[0]);
  expect(workplace.tab?.entry).toMatchObject({ language: "javascript" });
});

it.each([
  ["an Ostra connection", {}, DBType.Ostra, 5],
  ["an SQLite connection, which has no consoles", {}, DBType.Sqlite, 4],
  ["a server that is down", { isOffline: true }, DBType.Ostra, 0],
])("offers what can be done with %s", async (_name, connection, dbType, count) => {
  const { commands, pages } = await openPages(connection, dbType);
  const offered = commands.filter(
    ({ id, isEnabled }) => id.startsWith("vyr.") && isEnabled?.(pages[0].entry),
  );
  expect(offered.length).toBe(count);
});
