/*
 * Runs the real host against a fake shell, so that whole exchanges are tested: a page says
 * something, the host reacts, and the windows, menus, boxes and posted messages show the result. A
 * new host with an open main window is started before each test and removed after it. What `heard`
 * returns it also uses up, so an expectation covers what was sent since the last call, and a bare
 * call throws away what no longer matters. Much of the host works through promises, so a test
 * waits with `settled` between an action and its outcome.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { channels } from "./channels";
import { eventually } from "./testing/eventually";
import type { FakeWindow } from "./testing/fake-shell";
import { echoingBackend } from "./testing/stand-in-backend";
import { startTestHost, type TestHost } from "./testing/test-host";

/**
 * Replaced before each test, so numbering such as "window-close-1" starts afresh and no test
 * inherits open windows or boxes.
 */
let host: TestHost;
beforeEach(async () => {
  host = await startTestHost();
});
afterEach(() => host.remove());

/**
 * `setImmediate` fires after the promise callbacks already queued have run, including those they
 * queue in turn. It does not wait for another process; for that the backend test uses
 * `eventually`.
 */
const settled = () => new Promise((resolve) => setImmediate(resolve));
/**
 * The label "Execute" differs from "Run", which the menu shows without a report, so a test can
 * tell from the label whether the report was used.
 */
const documentCommands = [
  { id: "file.open", label: "Open...", enabled: true },
  { id: "run.execute", label: "Execute", enabled: true },
];

/** The page has reported its commands, so it answers close requests. */
function reportCommands(commands: unknown = documentCommands) {
  host.say(host.main, "desktopCommandStateChanged", { commands });
  // Uses up the messages of start-up and of the report, so the tests that follow see just what
  // their own steps cause.
  host.heard(host.main);
}

it("builds the menu from what the main page reports, and only when that changes", () => {
  // The item is looked up under both names, because its label changes with the report.
  const run = () => host.shell.menuItem("Run", "Run") ?? host.shell.menuItem("Run", "Execute");
  // The host asks for the commands by itself during start-up. Until an answer comes, the item
  // stands there with its own label, disabled.
  expect(host.heard(host.main)).toEqual([["getDesktopCommandState"]]);
  expect(run()).toMatchObject({ label: "Run", enabled: false });

  // Two records share the id "run.execute": the later one wins, so "old" gives way to "Execute".
  // The empty record has no id of type string and is left out.
  reportCommands([{ id: "run.execute", label: "old", enabled: false }, {}, ...documentCommands]);
  expect(run()).toMatchObject({
    label: "Execute",
    enabled: true,
    accelerator: "CmdOrCtrl+Enter",
  });
  expect(host.shell.menuItem("Database", "Server Status")).toMatchObject({ enabled: false });
  // The same report again gives the same JSON text, so `DesktopCommands` reports no change and no
  // further menu is set.
  const { menusSet } = host.shell;
  reportCommands([{ id: "run.execute", label: "old", enabled: false }, {}, ...documentCommands]);
  expect(host.shell.menusSet).toBe(menusSet);

  run()?.click?.();
  expect(host.heard(host.main)).toEqual([["executeDesktopCommand", { id: "run.execute" }]]);
  // Anything but a list counts as an empty one. That differs from the last report, so the menu is
  // rebuilt and the item falls back to its disabled state.
  reportCommands(null);
  expect(run()).toMatchObject({ label: "Run", enabled: false });
});

// Two clicks while the first question is open lead to a single request.
it("closes the main window only when its page allows it, and asks once at a time", async () => {
  reportCommands();
  host.main.close();
  host.main.close();
  await settled();
  expect(host.heard(host.main)).toEqual([
    ["desktopWindowCloseRequested", { requestId: "window-close-1" }],
  ]);
  // Just the boolean true is consent. The text "yes" settles request 1 as a refusal, so the next
  // attempt asks under number 2.
  host.say(host.main, "desktopWindowCloseResponse", { requestId: "window-close-1", allow: "yes" });
  await settled();
  expect(host.main.destroyed).toBe(false);

  // Quitting opens request 2. The late consent to request 1 must not count for it, or an old
  // answer could end a window whose state has changed since.
  host.shell.quit();
  host.say(host.main, "desktopWindowCloseResponse", { requestId: "window-close-1", allow: true });
  await settled();
  expect(host.main.destroyed).toBe(false);
  host.say(host.main, "desktopWindowCloseResponse", { requestId: "window-close-2", allow: true });
  await settled();
  expect(host.main.destroyed).toBe(true);
  // The quit was waiting for the main window; once that has closed, it runs to its end with status
  // 0.
  expect(host.shell.exitStatus).toBe(0);
});

// A page that cannot answer must not hold its window open. No case sends a response: the page has
// not yet reported commands, has ended before the close, or ends while the question is open.
it.each([
  ["was never up", () => host.main.close()],
  [
    "is gone before it is asked",
    () => {
      reportCommands();
      host.main.emit("pageGone", "killed", 9);
      host.main.close();
    },
  ],
  [
    "goes while it is asked",
    () => {
      reportCommands();
      host.main.close();
      host.main.emit("pageGone", "killed", 9);
    },
  ],
])("lets the window close when its page %s", async (_when, close) => {
  // The host writes a line to the error stream when a page ends; the mock keeps it out of the
  // test's output.
  vi.spyOn(process.stderr, "write").mockReturnValue(true);
  close();
  await settled();
  expect(host.main.destroyed).toBe(true);
  vi.restoreAllMocks();
});

/**
 * Fits the first close request of a host, as the number is fixed. The fields of `answer` are laid
 * over it.
 */
const answerClose = (answer: object) =>
  host.say(host.main, "desktopWindowCloseResponse", { requestId: "window-close-1", ...answer });

// Each case brings up a first box with its own message, and the window stays open after it. The
// page then hangs, a second box appears, and there the user chooses to close.
it.each([
  ["hangs", () => host.main.emit("hangs"), '"Ostra Davenloft" does not answer.'],
  [
    "cannot show its question",
    async () => {
      host.main.close();
      await settled();
      answerClose({ allow: false, failure: "No such file" });
    },
    "It could not ask whether it may close: No such file",
  ],
  [
    "does not answer the first attempt",
    async () => {
      host.main.close();
      // This second attempt comes at once, while the page still has time to answer, so it brings
      // up no box.
      host.main.close();
      await settled();
      // The argument is worked out while the spy still passes calls on to the real clock, so the
      // faked time is the present plus 6000 ms. The next close therefore finds a question that has
      // been open too long.
      vi.spyOn(performance, "now").mockReturnValue(performance.now() + 6000);
      host.main.close();
      vi.restoreAllMocks();
    },
    "It has been asked to close and has not answered yet.",
  ],
])("lets the user close a window whose page %s", async (_what, happen, message) => {
  reportCommands();
  await happen();
  await settled();
  expect(host.main.destroyed).toBe(false);
  // Buttons count from 0 in the order ["Wait", "Close Anyway"], so 1 presses "Close Anyway".
  host.shell.pressed = 1;
  host.main.emit("hangs");
  await settled();
  expect(host.main.destroyed).toBe(true);
  expect(host.shell.boxes).toMatchObject([{ message }, { buttons: ["Wait", "Close Anyway"] }]);
});

// With `isAsking` the page says that its own question is before the user. Even 6 seconds later
// another close brings no box, but gives the window the focus. Request 1 stays open throughout, so
// the later consent under the same number still closes the window.
it("asks nothing of its own while the question of the page is open", async () => {
  reportCommands();
  host.main.close();
  await settled();
  answerClose({ isAsking: true });
  vi.spyOn(performance, "now").mockReturnValue(performance.now() + 6000);
  host.main.close();
  vi.restoreAllMocks();
  await settled();
  expect(host.shell.boxes).toEqual([]);
  expect(host.main.focused).toBe(1);
  answerClose({ allow: true });
  await settled();
  expect(host.main.destroyed).toBe(true);
});

it("offers to reload a page that has ended", async () => {
  vi.spyOn(process.stderr, "write").mockReturnValue(true);
  // Spied on after start-up, so the first load of the page is not counted and the call expected
  // below can only be the reload.
  const load = vi.spyOn(host.main, "load");
  host.main.emit("pageGone", "crashed", 11);
  await settled();
  expect(load).toHaveBeenCalledWith("app://renderer/");
  vi.restoreAllMocks();
});

it.each([
  ["getCommandLineArguments", "setCommandLineArguments", { color: "blue" }],
  ["getApplicationData", "setApplicationData", { logPath: expect.stringMatching(/ostrash.log$/) }],
])("answers %s with %s", (question, answer, content) => {
  // Drops the request for the commands sent during start-up, so the first message taken below is
  // the answer.
  host.heard(host.main);
  host.say(host.main, question);
  const [[command, text]] = host.heard(host.main);
  // The content travels as JSON text inside the message, so it is parsed before it is compared.
  // Further fields are allowed.
  expect([command, JSON.parse(text as string)]).toEqual([answer, expect.objectContaining(content)]);
});

it("opens popup menus of a page one at a time and tells what was chosen", () => {
  const open = (id: string) =>
    host.shell.receive(host.main, channels.showNativeMenu, {
      id,
      items: [
        { id: "root.0", type: "normal", label: "Copy", enabled: true, checked: false },
        {
          id: "root.1",
          label: "More",
          enabled: true,
          submenu: [{ id: "root.1.0", type: "normal" }],
        },
      ],
    });
  // `splice(0)` empties the list while reading it, so each call returns the events since the last
  // one. Messages on other channels are dropped along the way.
  const events = () =>
    host.main.posted
      .splice(0)
      .filter(({ channel }) => channel === channels.nativeMenuEvent)
      .map(({ payload }) => payload);
  // Opening the second menu ends the first, and the page is told so with `cancelled` true. Closing
  // "first" afterwards names a menu that is no longer open, so it must neither send a second event
  // nor touch the open one.
  open("first");
  open("second");
  expect(events()).toEqual([{ type: "close", requestId: "first", cancelled: true }]);
  host.shell.receive(host.main, channels.closeNativeMenu, "first");
  expect(events()).toEqual([]);
  const [, popup] = host.main.popups;
  // The click comes before the closing. The page gets the selection first, with the id of the
  // nested item, and then a close event whose `cancelled` is false.
  popup.items[1].submenu?.[0].click?.();
  popup.closed?.();
  expect(events()).toEqual([
    { type: "select", requestId: "second", itemId: "root.1.0" },
    { type: "close", requestId: "second", cancelled: false },
  ]);
  open("third");
  // A page that names no menu means the open one; no value travels as null.
  host.shell.receive(host.main, channels.closeNativeMenu, null);
  expect(events()).toEqual([{ type: "close", requestId: "third", cancelled: true }]);
});

// Uses a host of its own with a backend that echoes, and checks the main window and the migration
// window alike, since both talk to the backend.
it("answers a reloaded page, also when the old one says farewell late", async () => {
  const served = await startTestHost(echoingBackend);
  const { shell, main } = served;
  served.say(main, "startMigrationAssistant", {});
  await settled();
  const backendLines = (window: FakeWindow) =>
    window.posted.filter(({ channel }) => channel === channels.backendMessage);
  for (const window of shell.windows) {
    // On a reload the new document may connect before the old one has disconnected. The disconnect
    // names its document, so the late "old document" must not cut the line that "new document" now
    // holds.
    await shell.receive(window, channels.backendConnect, "old document");
    await shell.receive(window, channels.backendConnect, "new document");
    await shell.receive(window, channels.backendDisconnect, "old document");
    // Emptied just before sending, so the lines counted afterwards belong to this request and not
    // to the connecting.
    window.posted.length = 0;
    shell.receive(window, channels.backendSend, '{"request_id":"a","states":["OK","OK"]}');
    await eventually(() => expect(backendLines(window).length).toBeGreaterThan(1));
  }
  main.close();
  served.remove();
});

it("shows the backend's log in a window that can read nothing else", async () => {
  const { shell, main } = host;
  const openLog = () => shell.menuItem("View", "Developer", "Open ostrash.log File")?.click?.();
  openLog();
  await settled();
  // The second click finds the log window already open and gives it the focus, which is why there
  // are two windows and not three.
  openLog();
  await settled();
  expect(shell.windows).toHaveLength(2);
  const viewer = shell.windows[1];
  expect(viewer.focused).toBe(1);
  // Takes the sender's address apart from its window. Reading needs both to fit: the viewer is
  // refused under the main page's address, and the main window is refused under the viewer's.
  const read = (window: FakeWindow, url: string) =>
    shell.receive(window, channels.fileViewerRead, { maxBytes: 5 }, url);
  expect(await read(viewer, viewer.loadedUrl)).toMatchObject({ fileName: "ostrash.log" });
  expect(await read(viewer, "app://renderer/")).toBeUndefined();
  expect(await read(main, viewer.loadedUrl)).toBeUndefined();
  // Messages for the host are not accepted from the viewer, so its request to close is ignored.
  shell.receive(viewer, channels.hostMessageFromPage, { command: "closeInstance" });
  expect(viewer.destroyed).toBe(false);
});

it("leads one migration at a time in a window of its own", async () => {
  const { shell, main, say, heard } = host;
  reportCommands();
  const startStatus = (window: FakeWindow, url?: string) =>
    shell.receive(window, channels.canStartMigrationAssistant, undefined, url);
  expect(startStatus(main)).toEqual({ allowed: true });
  expect(startStatus(main, "https://elsewhere.example")).toMatchObject({ allowed: false });

  // Chosen to show how details are converted: the socket path becomes the host, the number 7
  // becomes the text "7", the missing user an empty text, and the missing port "3306".
  const details = { caption: "Shop", id: 7, options: { socket: "/run/db" }, password: "geheim" };
  say(main, "startMigrationAssistant", details);
  await settled();
  const migration = shell.windows[1];
  expect(migration.loadedUrl).toBe("app://renderer/index.html?subApp=migration");
  expect(heard(migration)).toEqual([
    ["hostThemeChange", expect.objectContaining({ themeClass: "Light Modern" })],
  ]);

  say(migration, "getCommandLineArguments");
  const [[, text]] = heard(migration);
  // `migrate` is JSON in Base64 laid beside the ordinary arguments, so it is taken out and decoded
  // separately.
  const { migrate, ...others } = JSON.parse(text as string);
  expect(others).toMatchObject({ subApp: "migration", color: "blue" });
  expect(JSON.parse(Buffer.from(migrate, "base64").toString())).toEqual({
    name: "Shop",
    user: "",
    host: "/run/db",
    port: "3306",
    id: "7",
    password: "geheim",
  });
  // The same question from the main page must not bring the connection details, as they hold the
  // password.
  say(main, "getCommandLineArguments");
  expect(JSON.stringify(heard(main))).not.toContain("migrate");

  // An assistant is already open, so this start opens no second window and gives the first of the
  // boxes checked below.
  say(main, "startMigrationAssistant", details);
  await settled();
  say(migration, "migrationAssistantMounted");
  say(migration, "migrationStarted", {});
  expect(migration.title).toBe("Ostra Cloud Migration Assistant - Running");
  heard(migration);
  // While a migration runs, both closing its window and quitting are refused by a box, and the
  // assistant's page is not asked at all.
  for (const close of [() => migration.close(), () => shell.quit()]) {
    close();
    await settled();
  }
  expect(heard(migration)).toEqual([]);
  expect(shell.boxes.map(({ title, detail }) => [title, detail])).toEqual([
    [
      "Migration Assistant Open",
      "Close the current Migration Assistant window before starting another migration.",
    ],
    ["Migration Running", "Stop the migration before closing this window."],
    ["Migration Running", "Stop the migration before closing Ostra Davenloft."],
  ]);
  expect(shell.windows.map(({ destroyed }) => destroyed)).toEqual([false, false]);

  // A quit that is refused takes the assistant along no more than a click on the main window.
  say(migration, "migrationStopped");
  heard(migration);
  // Waits first, so that the question is out before its answer arrives, and again so that the
  // outcome is in place. Numbers run on across windows: 1 and 2 go to the main page, 3 to the
  // assistant.
  const answer = async (window: FakeWindow, index: number, allow: boolean) => {
    await settled();
    say(window, "desktopWindowCloseResponse", { requestId: `window-close-${index}`, allow });
    await settled();
  };
  shell.quit();
  await answer(main, 1, false);
  expect(heard(migration)).toEqual([]);

  // The assistant's page brings the last changes to the target before anything ends.
  shell.quit();
  // The main page's consent alone ends nothing yet. The assistant is asked next, and both windows
  // stay until it has agreed too.
  await answer(main, 2, true);
  expect(heard(migration)).toEqual([
    ["desktopWindowCloseRequested", { requestId: "window-close-3" }],
  ]);
  expect(main.destroyed).toBe(false);
  await answer(migration, 3, true);
  expect(shell.windows.map(({ destroyed }) => destroyed)).toEqual([true, true]);
  expect(shell.exitStatus).toBe(0);
});
