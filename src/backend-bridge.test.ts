/*
 * Runs the bridge against real child processes whose scripts are written into a temporary runtime
 * folder, with fake windows that record what is posted to them. Most tests connect, send a request
 * and then wait until the recorded messages meet a condition, as output arrives in its own time.
 * Process ids, delivered as `session_uuid` by the echoing backend, tell whether a process has
 * really gone. Each bridge and folder registers its own removal for the end of the test.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { DesktopBackendBridge } from "./backend-bridge";
import { eventually } from "./testing/eventually";
import { FakeWindow } from "./testing/fake-shell";
import { createRuntimeFolder, echoingBackend } from "./testing/stand-in-backend";

const cleanUp: (() => void)[] = [];
// The `void` matters: Vitest would take a returned function, which the spy is, for a clean-up and
// call it.
beforeEach(() => void vi.spyOn(process.stderr, "write").mockReturnValue(true));
afterEach(() => {
  vi.restoreAllMocks();
  // `splice(0)` empties the list while handing out its entries, so no test repeats the clean-up of
  // an earlier one. Bridges are told to disconnect before their folders are removed.
  for (const undo of cleanUp.splice(0)) undo();
});

function createBridge(script: string, mode?: number) {
  const runtime = createRuntimeFolder(script, mode);
  const main = new FakeWindow({ title: "main" } as never);
  const bridge = new DesktopBackendBridge(main, {
    shellRuntimeFolder: runtime.folder,
    shellUserConfigFolder: runtime.folder,
    userDataFolder: runtime.folder,
  });
  cleanUp.push(() => bridge.disconnect(), runtime.remove);
  return { bridge, main, folder: runtime.folder };
}

/**
 * Backend messages come out parsed, anything else as its channel name, so "backend-close" can be
 * looked for among the records.
 */
const linesOf = (window: FakeWindow) =>
  window.posted.map(({ channel, payload }) =>
    channel === "backend-message" ? JSON.parse(payload as string) : channel,
  );
const until = (condition: () => unknown) => eventually(() => expect(condition()).toBeTruthy());

// The cuts are byte offsets. The first, 11, falls between the two bytes of "ü", which starts at
// 10; the second, 30, falls inside the word "ready"; the third comes after the first of the three
// bytes of "€".
it("joins characters and lines that arrive in pieces, and holds back what comes before ready", async () => {
  const { bridge, main } = createBridge(`
    const text = Buffer.from('{"early":"ü"}\\r\\n\\n{"event":"ready"}\\n{"late":"€"}\\n{"ok":1}\\n');
    const parts = [11, 30, text.indexOf("€") + 1].map((end, i, all) => text.subarray(all[i - 1] ?? 0, end));
    parts.push(text.subarray(text.indexOf("€") + 1));
    const next = () => parts.length && process.stdout.write(parts.shift(), () => setTimeout(next, 20));
    next(); process.stdin.resume();`);
  // Neither call finds a ready backend, so both wait for the same process and receive the very
  // same array.
  const [first, second] = await Promise.all([bridge.connect(), bridge.connect()]);
  // The carriage return and the empty line are gone, and the ready event itself is not passed on.
  expect(first).toEqual(['{"early":"ü"}']);
  expect(second).toBe(first);
  await until(() => main.posted.length === 2);
  expect(main.posted.map(({ payload }) => payload)).toEqual(['{"late":"€"}', '{"ok":1}']);
});

it("sends a reply to the window that asked, and everything else to all", async () => {
  const { bridge, main } = createBridge(echoingBackend);
  const other = new FakeWindow({ title: "other" } as never);
  bridge.addWindow(other);
  await bridge.connect();
  await until(() => main.posted.length && other.posted.length);
  // Once the backend is ready, a further connect returns only the latest session line, the one
  // `main` has been sent first.
  expect(await bridge.connect()).toEqual([main.posted[0].payload]);
  main.posted.length = other.posted.length = 0;

  // PENDING and the first OK go to `other` alone. That OK releases the id, so the second OK goes
  // to both windows: three lines for `other`, one for `main`.
  bridge.send('{"request_id":"a","states":["PENDING","OK","OK"]}', other);
  await until(() => other.posted.length === 3);
  // After its closing reply an id belongs to nobody.
  expect([main, other].map((window) => linesOf(window).length)).toEqual([1, 3]);

  // A reply to a destroyed window is not lost: it is treated like a line without a request and
  // reaches the windows that remain.
  other.destroyed = true;
  bridge.send('{"request_id":"b"}', other);
  await until(() => linesOf(main).at(-1).request_id === "b");
});

// The backend answers with a profile but no session. The bridge merges that profile into the
// remembered session line, sends the result to every window but the sender, and keeps it for
// windows that connect later.
it("lets other windows in, also later ones, when a user has signed in", async () => {
  const { bridge, main } = createBridge(`
    const say = (record) => console.log(JSON.stringify(record));
    say({ event: "ready" });
    say({ session_uuid: "s", local_user_mode: false, active_profile: null });
    process.stdin.on("data", () => say({ request_id: "a", active_profile: { id: 1 } }));`);
  const other = new FakeWindow({ title: "other" } as never);
  bridge.addWindow(other);
  await bridge.connect();
  bridge.send('{"request_id":"a"}', main);
  await until(() => linesOf(main).length === 2);
  // The first line is the session as it was before the sign-in, which all windows received.
  const [, announcement] = linesOf(other);
  expect(announcement).toMatchObject({ session_uuid: "s", active_profile: { id: 1 } });
  expect(linesOf(main)[1]).toEqual({ request_id: "a", active_profile: { id: 1 } });
  expect((await bridge.connect()).map((line) => JSON.parse(line))).toEqual([announcement]);
});

it("comes back with a new backend when the page disconnects and connects at once", async () => {
  const { bridge, main } = createBridge(echoingBackend);
  const sessions: string[] = [];
  for (let round = 0; round < 5; ++round) {
    await bridge.connect();
    // Without this, the reply "a" of the previous round would end the wait below at once.
    main.posted.length = 0;
    bridge.send('{"request_id":"a"}', main);
    await until(() => linesOf(main).some((line) => line.request_id === "a"));
    const [session] = await bridge.connect();
    sessions.push(JSON.parse(session).session_uuid);
    // Not awaited on purpose: the bridge lets go of the process before its first wait, so the next
    // connect starts another one while the old one is still ending.
    void bridge.disconnect();
  }
  expect(new Set(sessions).size).toBe(5);
  await until(() => sessions.every((pid) => !isAlive(Number(pid))));
  // The end of a process that the bridge has already let go of must not look like the end of the
  // current one.
  expect(linesOf(main)).not.toContain("backend-close");
  expect(() => bridge.send("{}", main)).toThrow("The ostrash desktop bridge is not running.");
});

it("tells the other windows when the main page ends the backend", async () => {
  const { bridge, main } = createBridge(echoingBackend);
  const other = new FakeWindow({ title: "other" } as never);
  bridge.addWindow(other);
  await bridge.connect();
  await bridge.disconnect();
  expect(linesOf(other)).toContain("backend-close");
  expect(linesOf(main)).not.toContain("backend-close");
});

it("ends a backend that does not want to end", async () => {
  const { bridge, main } = createBridge(
    `process.on("SIGTERM", () => {}); setInterval(() => {}, 9);${echoingBackend}`,
  );
  await bridge.connect();
  await until(() => main.posted.length);
  // This call takes the process away from the bridge. The next one finds none, but still waits for
  // the shared promise of all backends that are ending.
  void bridge.disconnect();
  // Whoever comes later waits, too.
  await bridge.disconnect();
  expect(isAlive(Number(linesOf(main)[0].session_uuid))).toBe(false);
});

// The backend needs 3.5 seconds but prints a line every 50 milliseconds, and that sign of life
// keeps it from being killed.
it("gives a backend that is still ending the time it needs", async () => {
  const { bridge, folder } = createBridge(`
    process.on("SIGTERM", () => {
      setInterval(() => console.log('{"event":"ending"}'), 50);
      // Longer than one may take that says nothing.
      setTimeout(() => {
        require("node:fs").writeFileSync(process.env.OSTRASH_USER_CONFIG_HOME + "/ended", "");
        process.exit();
      }, 3500);
    });
    ${echoingBackend}`);
  await bridge.connect();
  await bridge.disconnect();
  // The file is written just before the exit, so it exists only if the backend was allowed to
  // finish.
  expect(existsSync(join(folder, "ended"))).toBe(true);
});

it("tells the windows when the backend ends by itself, and starts it anew", async () => {
  const { bridge, main } = createBridge(echoingBackend);
  await bridge.connect();
  await until(() => main.posted.length);
  // Killed from outside, the process is still the bridge's current one, so this time the main
  // window is told as well.
  process.kill(linesOf(main)[0].session_uuid, "SIGKILL");
  await until(() => linesOf(main).at(-1) === "backend-close");
  await bridge.connect();
  bridge.send('{"request_id":"again"}', main);
  await until(() => linesOf(main).some((line) => line.request_id === "again"));
});

// The 400 lines make about 40 million characters, far above the 16 MiB that may wait for a page.
// Nobody has sent request "a", so they go to all windows, here just `main`.
it("lets the backend wait for a page that lags, but not the other windows for one that hangs", async () => {
  const { bridge, main } = createBridge(`
    const reply = { request_id: "a", request_state: { type: "PENDING" }, text: "x".repeat(1e5) };
    const lines = (JSON.stringify(reply) + "\\n").repeat(400);
    process.stdout.write('{"event":"ready"}\\n' + lines + '{"last":true}\\n');
    process.stdin.resume();`);
  let taken = 0;
  let most = 0;
  main.backlog = () => {
    const length = (main.posted.length - taken) * 1e5;
    most = Math.max(most, length);
    return { length, idle: 0 };
  };
  // Plays a page that takes one message every 4 milliseconds; the backlog is what has been posted
  // but not yet taken.
  const taking = setInterval(() => (taken = Math.min(taken + 1, main.posted.length)), 4);
  cleanUp.push(() => clearInterval(taking));
  await bridge.connect();
  await until(() => main.posted.length === 401);
  // Somewhat more than the limit, because output that has already been read is still delivered
  // after the pause.
  expect(most).toBeLessThan(20e6);
  expect(main.posted.at(-1)?.payload).toBe('{"last":true}');

  const other = createBridge(echoingBackend);
  const hanging = new FakeWindow({ title: "hanging" } as never);
  // Far over the limit, but idle for longer than the 2 seconds granted when there are several
  // windows, so it no longer holds up the output.
  hanging.backlog = () => ({ length: 1e9, idle: 60_000 });
  other.bridge.addWindow(hanging);
  await other.bridge.connect();
  for (const id of ["a", "b", "c"]) {
    other.bridge.send(`{"request_id":"${id}"}`, other.main);
    await until(() => linesOf(other.main).at(-1).request_id === id);
  }
});

it.each([
  ["process.exit(1)", "(code=1, signal=none)"],
  [`console.log('{"a":1}'); console.error("no disk"); process.exit(1)`, "no disk"],
  [
    `console.log("hello"); setInterval(() => {}, 9)`,
    "Unexpected non-JSON output from ostrash: hello",
  ],
])("rejects the connect when the backend does %s, and says no more", async (script, reason) => {
  const { bridge, main } = createBridge(script);
  await expect(bridge.connect()).rejects.toThrow(reason);
  // Leaves time for a late line or a "backend-close" to turn up, neither of which may follow a
  // rejected connect.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(main.posted).toEqual([]);
});

it("rejects the connect when the backend cannot be started", async () => {
  // Mode 0o644 lacks the execute permission, so the system refuses to start the file.
  await expect(createBridge("", 0o644).bridge.connect()).rejects.toThrow(
    /^Unable to start ostrash \(.*EACCES.*\)\.$/,
  );
  const window = new FakeWindow({} as never);
  const withoutRuntime = new DesktopBackendBridge(window, {
    shellUserConfigFolder: "/tmp",
    userDataFolder: "/tmp",
  });
  await expect(withoutRuntime.connect()).rejects.toThrow(
    "No Ostra Shell runtime configured. Set DESKTOP_OSTRASH_RUNTIME_DIR.",
  );
});

/**
 * Signal 0 is not delivered; it only checks that the process exists, and `process.kill` throws
 * when it does not.
 */
function isAlive(pid: number) {
  try {
    return process.kill(pid, 0);
  } catch {
    return false;
  }
}
