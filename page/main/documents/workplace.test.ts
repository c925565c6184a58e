import { afterEach, beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { EntityType } from "../../app/entries/entity-types";
import { type ConnectionDetails, DBType, ResponseError, setUi, ui } from "../../base";
import type { ConnectionEntryImpl } from "../connections/tree/connection-entry";
import { hubRequests } from "./commands/hub-requests";
import type { ConnectionPage, DocumentStatus, DocumentTab, OpenDocument } from "./open-document";
import { OpenDocumentDataModel } from "./open-document-data-model";
import type { DocumentRequest } from "./opening/document-opening";
import { showFile } from "./opening/opening-files";
import { Wish } from "./wish";
import { Workplace } from "./workplace";

const script: DocumentRequest = { type: EntityType.Script };
const confirm = vi.fn();
const showErrorMessage = vi.fn();
const showInformationMessage = vi.fn();
const formerUi = ui;
/** What ended and was drawn, in order. */
let heard: string[];
let openDocument: () => Promise<void>;
/** What the next connection does when it opens. */
let initialize: () => Promise<boolean>;
/** A list, dialog or text that the user is at. */
let inHand: object | undefined;
let workplace: Workplace;
let model: OpenDocumentDataModel;

const note = (text: string) => async () => void heard.push(text);
const details = (id: number, caption = "Shop") =>
  ({ id, caption, dbType: DBType.Ostra, options: {} }) as unknown as ConnectionDetails;

function createConnectionEntry(record: ConnectionDetails) {
  const backend = { session: { inTransaction: false } };
  const close = note(`${record.caption} ended`);
  const initializeOffline = function (this: { isOffline?: boolean }) {
    this.isOffline = true;
  };
  const sessions = { initialize: () => initialize(), initializeServiceOnly: async () => true };
  const entry = {
    caption: record.caption,
    details: record,
    backend,
    close,
    initializeOffline,
    schemaEntries: [],
    ...sessions,
  };
  return entry as unknown as ConnectionEntryImpl;
}

/** An open page with documents in the given states. */
async function openPage(...states: Array<Partial<DocumentStatus>>) {
  const page = await workplace.openPage(
    createConnectionEntry(details(1)),
    states.map(() => script),
  );
  for (const [index, { document }] of page.tabs.entries())
    Object.assign(document.status!, states[index]);
  await workplace.showPage(page);
  heard.length = 0;
  return page;
}

beforeEach(() => {
  heard = [];
  openDocument = async () => {};
  initialize = async () => true;
  inHand = undefined;
  confirm.mockReset().mockResolvedValue("Cancel");
  showErrorMessage.mockReset();
  showInformationMessage.mockReset();
  setUi({ ...formerUi, confirm, showErrorMessage, showInformationMessage });
  const open = async (): Promise<OpenDocument> => {
    await openDocument();
    const status = { isDirty: false, isBusy: false, canExecute: true };
    const file = { version: 1, savedVersion: 1, content: () => "" };
    return { status, file, render: () => null, end: note("text ended") };
  };
  model = new OpenDocumentDataModel();
  const documents = [EntityType.Script, EntityType.Notebook].map((type) => ({ type, open }));
  workplace = new Workplace(
    { documents, standalone: [] },
    model,
    { createConnectionEntry },
    note("drawn"),
    undefined,
    () => inHand,
  );
});
afterEach(() => {
  setUi(formerUi);
  vi.unstubAllGlobals();
});

it("calls its pages as the connection is called now, and keeps their numbers", async () => {
  const shop = details(1, "Shop");
  for (const _ of [1, 2]) await workplace.openPage(createConnectionEntry(shop), [script]);
  shop.caption = "Shop (old)";
  workplace.followNames();
  await workplace.openPage(createConnectionEntry(shop), [script]);
  const captions = workplace.workspaces.map(({ caption }) => caption);
  expect(captions).toEqual(["Home", "Shop (old)", "Shop (old) (2)", "Shop (old) (3)"]);
});

it("tells documents apart that are opened at the same time", async () => {
  const page = await openPage({});
  await Promise.all([1, 2, 3].map(() => workplace.add(page, script)));
  expect(page.tabs.map(({ number }) => number)).toEqual([0, 1, 2, 3]);
});

it.each(["isOpen", "autoCommit", "inTransaction"] as const)(
  "shows at once that the session is another by %s",
  async (field) => {
    const { backend } = (await openPage({})).connection;
    for (const value of [true, false]) {
      const former = backend.session;
      backend.session = { ...former, [field]: value };
      heard.length = 0;
      backend.onSessionChange!(former);
    }
    expect(heard).toEqual(["drawn"]);
  },
);

it("lets a console stand between the documents of its page", async () => {
  const page = await openPage({}, {});
  const session = { type: EntityType.ShellSession, details: { dbConnectionId: 1 } };
  const console = { entry: session, document: {} } as unknown as DocumentTab;
  workplace.standalone.push(console);
  workplace.moveTab(console, page.tabs[1]);
  const added = await workplace.add(page, script);
  const [first, second] = page.tabs;
  expect(workplace.workspace.tabs).toEqual([first, console, second, added]);
});

it("opens a script beside the console on the screen, which has had no page, and stays at it when that goes", async () => {
  const session = { type: EntityType.ShellSession, details: { dbConnectionId: 1 } };
  const console = {
    entry: session,
    document: {},
    connection: details(1),
  } as unknown as DocumentTab;
  workplace.standalone.push(console);
  await workplace.showTab(console);
  const added = await workplace.addOwn(script);
  expect(workplace.workspace.tabs).toEqual([added, console]);
  expect(workplace.tab).toBe(added);
  await workplace.close([added!]);
  expect(workplace.pages).toEqual([]);
  expect(workplace.tab).toBe(console);
});

it("opens a document once that is asked for twice in a moment", async () => {
  const page = await openPage({});
  const twice = [1, 2].map(() => workplace.add(page, { ...script, id: "status" }));
  const [first, second] = await Promise.all(twice);
  expect(second).toBe(first);
  expect(page.tabs).toHaveLength(2);
});

it("takes a document off the screen, ends it, and ends the session with the last one", async () => {
  const { tabs } = await openPage({}, {});
  await workplace.close([tabs[0]]);
  await workplace.close([tabs[0]]);
  const closed = ["drawn", "text ended"];
  expect(heard).toEqual([...closed, ...closed, "Shop ended"]);
  expect(workplace.workspace.kind).toBe("home");
  expect(model.findConnections(undefined, 1)).toEqual([]);
});

it("asks once for all that would be lost, and closes nothing unless that is given up", async () => {
  const page = await openPage({ isDirty: true }, { isDirty: true, isBusy: true }, {});
  Object.assign(page.connection.backend.session, { inTransaction: true });
  expect(await workplace.closePage(page)).toBe(false);
  expect(confirm.mock.calls).toEqual([
    [
      'A statement is still running. A transaction is open and will be rolled back. There are unsaved documents. Do you want to discard them and close "Shop"?',
      "Discard",
      "Cancel",
    ],
  ]);
  expect(heard).toEqual([]);
  expect(await workplace.mayCloseWindow()).toBe(false);
  // A clean one can go unasked.
  confirm.mockClear();
  await workplace.close([page.tabs[2]]);
  expect(confirm).not.toHaveBeenCalled();
  confirm.mockResolvedValue("Discard");
  expect(await workplace.closePage(page)).toBe(true);
});

it("shows what it asks about, and leads back once that is given up", async () => {
  const [first, second, third] = (await openPage({ isDirty: true }, { isDirty: true }, {})).tabs;
  await workplace.showTab(third);
  expect(await workplace.mayCloseWindow()).toBe(false);
  expect(workplace.tab).toBe(first);
  confirm.mockResolvedValue("Discard");
  await workplace.showTab(third);
  await workplace.close([first]);
  expect(workplace.tab).toBe(third);
  await workplace.showHome();
  await workplace.close([second, third]);
  expect(workplace.workspace.kind).toBe("home");
});

it("asks before a console ends that has not committed its changes", async () => {
  const entry = { type: EntityType.ShellSession, details: {} };
  const session = { autoCommit: true, isUncommitted: true };
  const console = { entry, document: { session } } as unknown as DocumentTab;
  workplace.standalone.push(console);
  expect(await workplace.close([console])).toBe(false);
  expect(confirm.mock.calls[0][0]).toBe(
    "A transaction is open and will be rolled back. Do you want to close the tab?",
  );
  // With a page that it doesn't belong to.
  expect(await workplace.close([console], [await openPage({})])).toBe(false);
  expect(confirm.mock.lastCall?.[0]).toMatch("Do you want to close the tabs?");
});

it("asks nothing about a text that is still being written when its tab closes, unless that never ends", async () => {
  const [tab, other] = (await openPage({ isDirty: true }, { isDirty: true })).tabs;
  const filesAreWritten = vi.fn(() => new Promise<void>(() => {}));
  vi.stubGlobal("window", { hostBridge: { filesAreWritten } });
  filesAreWritten.mockImplementationOnce(
    async () => void Object.assign(tab.document.status!, { isDirty: false }),
  );
  expect(await workplace.close([tab])).toBe(true);
  expect(confirm).not.toHaveBeenCalled();

  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const closing = workplace.close([other]);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await closing).toBe(false);
  expect(confirm).toHaveBeenCalledOnce();
});

it("tells when the user is on a page, for what only works there", async () => {
  const page = await openPage({}, {});
  const isShown = () => page.tabs.map(({ document }) => page.isShown(document));
  await workplace.showTab(page.tabs[1]);
  expect(isShown()).toEqual([false, true]);
  await page.shown();
  await workplace.showHome();
  expect(isShown()).toEqual([false, false]);
  const arrived = vi.fn();
  const coming = page.shown().then(arrived);
  await workplace.showHome();
  expect(arrived).not.toHaveBeenCalled();
  await workplace.showPage(page);
  await coming;
});

it("keeps what must not be left on the screen", async () => {
  const page = await openPage({}, {});
  page.tabs[0].document.mayLeave = async () => false;
  expect(await workplace.showPage(page, page.tabs[1])).toBe(false);
  expect(await workplace.showHome()).toBe(false);
  expect(await workplace.close([page.tabs[0]])).toBe(false);
  expect(await workplace.add(page, script)).toBeUndefined();
  expect(page.tabs).toHaveLength(2);
  expect(await workplace.close([page.tabs[1]])).toBe(true);
  expect(workplace.tab).toBe(page.tabs[0]);
});

it("closes nothing under the hands of a user who has gone elsewhere while his changes were applied", async () => {
  const page = await openPage({}, {});
  const [first, second] = page.tabs;
  first.document.mayLeave = async (isClosing) => !isClosing || workplace.showTab(second);
  for (const close of [() => workplace.close([first]), () => workplace.mayCloseWindow()]) {
    await workplace.showTab(first);
    expect([await close(), workplace.tab, page.tabs.length]).toEqual([false, second, 2]);
  }
});

it("runs what comes from elsewhere in the first notebook while another kind is on the screen", async () => {
  const page = await openPage({});
  const notebook: DocumentRequest = { type: EntityType.Notebook };
  for (const _ of [1, 2]) await workplace.openDocument(page, notebook);
  const [shown, first, used] = page.tabs;
  for (const tab of [used, shown]) await workplace.showPage(page, tab);
  const runText = vi.fn();
  Object.assign(first.document, { runText });
  const { editorRunCode } = hubRequests(workplace, {} as never, () => true);
  await editorRunCode!({ connection: page.connection, code: "SELECT 1" });
  expect(runText).toHaveBeenCalledWith("SELECT 1");
});

it("goes to the tab before the one that closes, or behind it when there is none", async () => {
  const page = await openPage({}, {}, {});
  const [first, second, third] = page.tabs;
  await workplace.showTab(second);
  await workplace.close([second]);
  expect(workplace.tab).toBe(first);
  await workplace.close([first]);
  expect(workplace.tab).toBe(third);
});

it.each([
  ["gives no password", async () => false, 0],
  ["cannot connect", () => Promise.reject(new Error("No such host")), 1],
])("opens no page when the user or server %s", async (_what, open, messages) => {
  initialize = open;
  expect(await workplace.opening.open(details(1))).toBeUndefined();
  expect(showErrorMessage).toHaveBeenCalledTimes(messages);
  expect([workplace.pages, model.findConnections(undefined, 1)]).toEqual([[], []]);
  expect(workplace.progress.textAt(workplace.workspace.id)).toBeUndefined();
});

it("takes back that a connection could not be opened as soon as it opens", async () => {
  const seen: boolean[] = [];
  for (const open of [
    () => Promise.reject(new Error("Access denied")),
    async () => false,
    async () => true,
  ]) {
    initialize = open;
    await workplace.opening.open(details(1));
    seen.push(showErrorMessage.mock.lastCall![1].until.aborted);
  }
  expect(seen).toEqual([false, false, true]);
});

it.each([
  ["waits for it", () => {}, true],
  [
    "types on",
    (shop: ConnectionPage) => Object.assign(shop.tabs[0].document.file!, { version: 2 }),
  ],
  ["goes to another tab", (shop: ConnectionPage) => workplace.showPage(shop, shop.tabs[1])],
  ["goes to another connection", () => workplace.opening.open(details(2, "Live"))],
  ["asks for something else", () => new Wish(workplace)],
  ["opens a dialog", () => (inHand = {})],
])("brings a file that comes late to its page, and into view if the user %s", async (...row) => {
  const [, goOn, isShown = false] = row;
  const shop = await openPage({}, {});
  const wish = new Wish(workplace);
  await goOn(shop);
  const { tab } = workplace;
  heard = [];
  await showFile(workplace, "/slow/g1.sql", new TextEncoder().encode("x"), undefined, wish);
  expect(shop.tabs).toHaveLength(3);
  // With the new tab in its row.
  expect(heard).toContain("drawn");
  expect(workplace.tab).toBe(isShown ? shop.tabs[2] : tab);
  expect(showInformationMessage).toHaveBeenCalledTimes(isShown ? 0 : 1);
});

it.each([
  ["data.js", ["javascript"]],
  ["data.sql", ["ostra"]],
  ["data.txt", []],
])("goes on with a script saved as %s in the language of its name", async (fileName, languages) => {
  const { tabs } = await openPage({});
  const taken: string[] = [];
  tabs[0].document.takeLanguage = (language) => void taken.push(language);
  const requests = hubRequests(workplace, model as never, () => false);
  const saved = { id: tabs[0].entry.id, caption: fileName, fileName, saveAs: true, version: 1 };
  expect(await requests.editorRenameScript!(saved)).toBe(true);
  expect(taken).toEqual(languages);
});

it("leaves neither session nor entry behind when a document cannot be shown", async () => {
  openDocument = () => Promise.reject(new Error("Not loaded"));
  expect(await workplace.opening.open(details(1))).toBeUndefined();
  expect(heard).toContain("Shop ended");
  expect(model.findConnections(undefined, 1)).toEqual([]);
});

it("opens a page once for two clicks, and a further one when asked to", async () => {
  const { opening } = workplace;
  const [page, same] = await Promise.all([opening.open(details(1)), opening.open(details(1))]);
  expect(same).toBe(page);
  expect(await opening.open(details(1))).toBe(page);
  const next = await opening.open(details(1), { createNewWorkspace: true });
  expect(next?.entry.caption).toBe("Shop (2)");
});

it("never puts the user's documents into a page for administration", async () => {
  const service = await workplace.opening.open(details(1), { editor: "none" });
  expect(service?.isService).toBe(true);
  const page = await workplace.opening.userPage();
  expect(page).not.toBe(service);
  await workplace.showPage(service!);
  expect(await workplace.opening.userPage()).toBe(page);
});

it("leaves the user where he has gone while a connection opens for his new script", async () => {
  await workplace.opening.open(details(1), { editor: "none" });
  initialize = () => workplace.showHome();
  const tab = await workplace.addOwn(script);
  expect([workplace.pages[1].tabs, workplace.workspace.kind]).toEqual([[tab], "home"]);
});

it("lets the user write into a text that he chooses once more", async () => {
  const page = await openPage({}, {});
  const focus = vi.fn();
  for (const { document } of page.tabs) document.focus = focus;
  await workplace.showTab(page.tabs[1]);
  expect(focus).not.toHaveBeenCalled();
  await workplace.showPage(page);
  expect(focus).toHaveBeenCalledOnce();
});

it("opens a page without a connection for a server of this machine that is down", async () => {
  const reply = (code: number) => ({ requestState: { type: "ERROR", msg: "refused", code } });
  const fail = (code: number) => () =>
    Promise.reject(new Error("Not opened", { cause: new ResponseError(reply(code)) }));
  initialize = fail(1045);
  expect(await workplace.opening.open(details(1))).toBeUndefined();
  initialize = fail(2003);
  const page = await workplace.opening.open(details(1));
  expect([page?.isService, page?.connection.isOffline]).toEqual([true, true]);
  // Elsewhere the user is in the middle of something.
  expect(await workplace.opening.open(details(2))).toBeUndefined();
});
