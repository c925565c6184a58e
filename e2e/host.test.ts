import { execFileSync } from "node:child_process";
import { chmodSync, mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright";
import { afterEach, beforeEach, expect, it } from "vitest";
import {
  commandLine,
  createAppFolder,
  HostApplication,
  removeAppFolder,
  type StartOptions,
} from "./host-application";

/** Connects, answers for its closing, and lets tests send a command to the backend. */
const page = `
  const waiting = new Map();
  window.closes = 0;
  window.commands = [{ id: "file.open", enabled: true }];
  const command = (command, data) => hostBridge.postMessage({ source: "app", command, data });
  hostBridge.setMessageHandler((message) => {
    if (message.command === "getDesktopCommandState") {
      command("desktopCommandStateChanged", { commands: window.commands });
    }
    if (message.command === "desktopWindowCloseRequested") {
      ++window.closes;
      window.stay = () => command("desktopWindowCloseResponse", { ...message.data, allow: false });
    }
    if (message.command === "executeDesktopCommand") document.title = message.data.id;
  });
  backendBridge.onMessage((line) => {
    const reply = JSON.parse(line);
    waiting.get(reply.request_id)?.(reply);
  });
  const connected = backendBridge.connect();
  addEventListener("pagehide", () => backendBridge.disconnect());
  window.ask = async (command) => {
    await connected;
    const id = crypto.randomUUID();
    const reply = new Promise((resolve) => waiting.set(id, resolve));
    backendBridge.send(JSON.stringify({ request_id: id, request: "execute", command }));
    return (await reply).request_state.type;
  };`;

let folder: string;
const started: HostApplication[] = [];
beforeEach(() => {
  folder = createAppFolder(page);
});
afterEach(async () => {
  await Promise.all(started.splice(0).map((application) => application.end()));
  removeAppFolder(folder);
});

function start(options: StartOptions = {}) {
  const application = new HostApplication(folder, options);
  started.push(application);
  return application;
}

const testable = { environment: { OSTRA_TEST_BROWSER: "1" } };
const ask = () => (window as unknown as { ask(command: string): unknown }).ask("no.such.command");
const backends = (application: HostApplication) => application.processes("--gui-backend");

it("comes back to one backend and a page that answers after ten reloads", async () => {
  const application = start(testable);
  const shown = await application.page();
  for (let round = 0; round < 10; ++round) await shown.reload();
  expect(await shown.evaluate(ask)).toBe("ERROR");
  await application.until(() => backends(application).length === 1);
  // Each page had a backend of its own: none inherits sessions and locks of the one before.
  await expect.poll(() => application.log().match(/ostrash exited ready/g)).toHaveLength(10);
});

it("survives the end of its backend and of its page", async () => {
  const application = start(testable);
  const shown = await application.page();
  await shown.evaluate(ask);
  process.kill(backends(application)[0], "SIGKILL");
  await application.until(() => application.log().includes("signal=SIGKILL"));
  await shown.reload();
  expect(await shown.evaluate(ask)).toBe("ERROR");

  for (const id of application.processes("--type=renderer")) {
    try {
      process.kill(id, "SIGKILL");
    } catch {
      // A spare one can end by itself.
    }
  }
  await application.until(() => application.errorOutput.includes("has ended unexpectedly"));
  expect(application.process.exitCode).toBeNull();
});

it("runs by its key what can be run by now, although a busy host has not drawn that yet", async () => {
  const application = start(testable);
  const shown = await application.page();
  await shown.getByText("Edit", { exact: true }).waitFor();
  application.process.kill("SIGSTOP");
  await shown.evaluate(() => {
    const commands = [{ id: "view.find", enabled: true }];
    // The host may still have asked.
    Object.assign(window, { commands });
    const command = "desktopCommandStateChanged";
    window.hostBridge!.postMessage({ source: "app", command, data: { commands } });
  });
  await shown.keyboard.press("Control+F").finally(() => application.process.kill("SIGCONT"));
  await expect.poll(() => shown.title()).toBe("view.find");
});

it("keeps the window of a running migration open, and lets it go afterwards", async () => {
  const application = start(testable);
  const main = await application.page();
  const tell = (page: Page, command: string) =>
    page.evaluate(
      (command) => window.hostBridge!.postMessage({ source: "app", command, data: {} }),
      command,
    );
  await tell(main, "startMigrationAssistant");
  const migration = await application.page("subApp=migration");
  await tell(migration, "migrationStarted");
  await expect.poll(() => migration.title()).toBe("Ostra Cloud Migration Assistant - Running");

  await migration.close({ runBeforeUnload: true });
  await migration.getByText("Stop the migration before closing this window.").waitFor();
  await migration.keyboard.press("Enter");
  await tell(migration, "migrationStopped");
  await expect.poll(() => migration.title()).toBe("Ostra Cloud Migration Assistant");
  const closed = migration.waitForEvent("close");
  await migration.close({ runBeforeUnload: true });
  await closed;
  expect(main.isClosed()).toBe(false);
});

it("can be closed while its page hangs, and reloaded when it has crashed", async () => {
  const application = start(testable);
  (await application.page()).goto("chrome://crash").catch(() => {});
  // A driver that comes too early takes the page for lost.
  await application.until(() => /process gone.*page loaded/s.test(application.log()));
  const main = await application.page("message.localhost");
  await main.getByRole("button", { name: "Reload" }).click();
  await expect.poll(() => main.title()).toBe("Test page");

  const box = main.context().waitForEvent("page");
  await main.evaluate(() => {
    setTimeout(() => {
      for (;;);
    });
  });
  await (await box).getByRole("button", { name: "Close Anyway" }).click();
  expect(await application.exited).toBe(0);
});

it("asks the page when it is told to end, also after a refusal, and nobody when it is told twice", async () => {
  const application = start(testable);
  const main = await application.page();
  await main.evaluate(ask);
  application.process.kill("SIGTERM");
  const closes = () => main.evaluate(() => (window as unknown as { closes: number }).closes);
  await expect.poll(closes).toBe(1);
  await main.evaluate(() => (window as unknown as { stay(): void }).stay());
  await application.until(() => application.log().includes("close canceled"));
  application.process.kill("SIGTERM");
  await expect.poll(closes).toBe(2);
  const [backend] = backends(application);
  application.process.kill("SIGTERM");
  expect(await application.exited).toBe(0);
  await application.until(() => !commandLine(backend));
});

it("ends with its browser, says so, and starts again", async () => {
  const first = start();
  await first.until(() => first.log().includes("main window load resolved"));
  const [browser] = first.processes("--remote-debugging-pipe");
  process.kill(browser, "SIGKILL");
  await first.exited;
  expect(first.errorOutput).toMatch(/browser.*ended unexpectedly/);

  const second = start(testable);
  expect(await (await second.page()).evaluate(ask)).toBe("ERROR");
});

it("opens one window for two starts at once, and no port", async () => {
  const both = [start(), start()];
  const loser = await Promise.race(
    both.map((application) => application.exited.then((status) => ({ application, status }))),
  );
  expect(loser.status).toBe(0);
  const winner = both.find((application) => application !== loser.application)!;
  await winner.until(() => backends(winner).length === 1);
  await expect.poll(() => winner.log().match(/main window load resolved/g)).toHaveLength(1);

  const own = [winner.process.pid, ...winner.processes("")];
  const sockets = execFileSync("ss", ["-Hlntup"], { encoding: "utf8" }).split("\n");
  expect(sockets.filter((line) => own.some((id) => line.includes(`pid=${id},`)))).toEqual([]);
});

it("lets text become code only in the worker and the frame that run scripts of the user", async () => {
  const build = join(folder, "frontend", "build");
  const evaluate = `let result; try { result = eval("6 * 7"); } catch (error) { result = error.name; }`;
  for (const name of ["plain-worker.js", "script-worker-a1b2.js"]) {
    writeFileSync(join(build, name), `${evaluate} postMessage(result);`);
  }
  writeFileSync(join(build, "script-frame.html"), "<!doctype html>");
  writeFileSync(
    join(build, "page.js"),
    `const inWorker = (name) => new Promise((resolve) => {
      new Worker("/" + name, { type: "module" }).onmessage = ({ data }) => resolve(data);
    });
    const frame = document.body.appendChild(document.createElement("iframe"));
    frame.src = "/script-frame.html";
    await new Promise((resolve) => { frame.onload = resolve; });
    ${evaluate}
    console.log("results " + JSON.stringify([
      result, await inWorker("plain-worker.js"),
      await inWorker("script-worker-a1b2.js"), frame.contentWindow.eval("6 * 7"),
    ]));`,
  );
  const application = start();
  await application.until(() => application.log().includes("results"));
  expect(application.log()).toContain('results ["EvalError","EvalError",42,42]');
});

it("tells no stranger what is on the screen", async () => {
  const address = "http://outside.example/a";
  writeFileSync(
    join(folder, "frontend", "build", "page.js"),
    `const refused = [];
    addEventListener("securitypolicyviolation", ({ effectiveDirective }) => {
      refused.push(effectiveDirective);
      if (refused.length === 3) console.log("refused " + refused.sort());
    });
    document.body.innerHTML = '<img src="${address}"><style>@import "${address}";</style>' +
      '<svg><rect width="9" height="9" fill="url(${address}#a)"/></svg>';`,
  );
  const application = start();
  await application.until(() => application.log().includes("refused"));
  expect(application.log()).toContain("refused img-src,img-src,style-src");
});

it("says in one sentence why it cannot start", async () => {
  const cannotStart = async (options: StartOptions, reason: RegExp) => {
    const application = start(options);
    expect(await application.exited).toBe(1);
    expect(application.errorOutput.trim().split("\n")).toEqual([expect.stringMatching(reason)]);
  };
  const file = join(folder, "a-file");
  writeFileSync(file, "");
  const noFolder = { args: [`--desktop-user-data-dir=${join(file, "user")}`] };
  await cannotStart(noFolder, /^The user-data folder .*a-file\/user cannot be used: /);
  const noBrowser = { environment: { OSTRA_CHROMIUM: "/missing/chromium" } };
  await cannotStart(noBrowser, /\/missing\/chromium/);
  await cannotStart({ environment: { DESKTOP_RENDERER_URL: "page" } }, /no web address: page$/);
});

it("starts hidden without a display, with a broken state file and a runtime that cannot run", async () => {
  mkdirSync(join(folder, "user-data"));
  writeFileSync(join(folder, "user-data", "window-state.json"), "{ broken");
  writeFileSync(join(folder, "user-data", "recent-files.json"), '["/a.sql"]');
  const runtime = join(folder, "runtime");
  mkdirSync(join(runtime, "bin"), { recursive: true });
  writeFileSync(join(runtime, "bin", "ostrash"), "");
  chmodSync(join(runtime, "bin", "ostrash"), 0o644);
  const application = start({
    args: ["--desktop-e2e-background=false", `--ostrash-runtime-dir=${runtime}`],
    environment: { DISPLAY: ":987", WAYLAND_DISPLAY: undefined },
  });
  await application.until(() => application.errorOutput.includes("Unable to start ostrash"));
  expect(application.errorOutput).toMatch(
    /^The display :987 does not answer: running hidden\..*\n/,
  );
  await application.until(() => application.log().includes("main window load resolved"));
});
