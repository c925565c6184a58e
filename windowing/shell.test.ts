import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { isDeepStrictEqual } from "node:util";
import { afterAll, beforeAll, describe, expect, it, vi } from "vitest";
import { menuChoice } from "../protocol/native-menus";
import { FileChooser } from "./file-chooser";
import type { BridgePort } from "./page/port";
import { startTestShell } from "./shell-fixture";

/** The page's own globals, as these tests use them. */
interface PageWorld {
  host: BridgePort;
  got: unknown[];
  frameSees: string;
}

type TestShell = Awaited<ReturnType<typeof startTestShell>>;
let test: TestShell;

const files = {
  "/": "<!doctype html><title>Page</title><body><textarea autofocus></textarea></body>",
  "/frame": "<script>parent.frameSees = typeof host + typeof __shellPort</script>",
  "/worker.js": 'import { word } from "./word.js"; postMessage(word);',
  "/word.js": 'export const word = "imported";',
};

beforeAll(async () => {
  test = await startTestShell(files);
});

afterAll(() => test.end());

describe("messages", () => {
  it("arrive in their order, whatever their length and kind", async () => {
    const window = await test.open();
    const page = await test.page();
    await page.evaluate(() => {
      const world = globalThis as unknown as PageWorld;
      world.got = [];
      // The driver would take bytes for an object.
      const plain = (_: string, value: unknown) =>
        value instanceof Uint8Array ? [...value] : value;
      world.host.on("line", (line) => {
        const hasBytes = Object(line).files !== undefined;
        world.got.push(hasBytes ? JSON.parse(JSON.stringify(line, plain)) : line);
      });
    });
    const long = "é€😀".repeat(30_000);
    const lines: unknown[] = [
      "short",
      ...Array.from({ length: 10 }, (_, index) => `${index}${long}`),
      { rows: [1, null, "\u2028"], long },
      undefined,
      "half a character: \ud83d",
      ...Array.from({ length: 3000 }, (_, index) => index),
    ];
    for (const line of lines) window.post("line", line);
    // Bytes are a text that nobody has read on the way.
    for (const text of ["short €", long]) window.post("line", Buffer.from(text));
    lines.push("short €", long);
    const bytes = [0, 255, 128];
    window.post("line", { files: [{ bytes: Buffer.from(bytes) }, { bytes: new Uint8Array() }] });
    lines.push({ files: [{ bytes }, { bytes: [] }] });
    await expect
      .poll(() => page.evaluate(() => (globalThis as unknown as PageWorld).got.length))
      .toBe(lines.length);
    const got = await page.evaluate(() => (globalThis as unknown as PageWorld).got);
    // Shortened, or a failure would print megabytes.
    const brief = (line: unknown) => JSON.stringify(line)?.replace(/(.{20}).*(.{20})/, "$1…$2");
    expect(got.map(brief)).toEqual(lines.map(brief));
    expect(isDeepStrictEqual(got, lines)).toBe(true);
  });

  it("reach the host in their order, whatever their length, also where the network fails", async () => {
    test.shell.handle("other", () => test.heard.length);
    await test.open();
    const page = await test.page();
    const tell = () =>
      page.evaluate(() => {
        const { host } = globalThis as unknown as PageWorld;
        // Emoji at even and at odd places, so that some end of a piece would cut one.
        const long = "é€😀".repeat(200_000);
        const lines = ["a", long, "b", `.${long}`, { long }, undefined, `half: \ud83d${long}`, 3];
        for (const line of lines) host.post("tell", line);
        const other = host.request("other");
        return host.request("tell", "end").then(() => other);
      });
    const long = "é€😀".repeat(200_000);
    const lines = ["a", long, "b", `.${long}`, { long }, null, `half: \ud83d${long}`, 3, "end"];
    // What belongs to another channel goes on while a long text is on its way.
    expect(await tell()).toBe(1);
    expect(isDeepStrictEqual(test.heard, lines)).toBe(true);

    test.heard.length = 0;
    let refused = 0;
    await page.route("**/.shell/payload/**", (route) => {
      refused++;
      return route.abort();
    });
    expect(await tell()).toBe(1);
    expect(isDeepStrictEqual(test.heard, lines)).toBe(true);
    expect(refused).toBeGreaterThan(0);
    await page.unroute("**/.shell/payload/**");
  });

  it("answer requests, and tell the error of a failed one", async () => {
    test.shell.handle("double", async (_, payload) => 2 * (payload as number));
    test.shell.handle("fail", () => {
      throw new Error("No such file");
    });
    await test.open();
    const page = await test.page();
    const answers = page.evaluate(async () => {
      const { host } = globalThis as unknown as PageWorld;
      const failure = await host.request("fail").catch((error: Error) => error.message);
      return [await host.request("double", 21), failure];
    });
    expect(await answers).toEqual([42, "No such file"]);
  });

  it("come from the main frame only, and name its address", async () => {
    const senders: unknown[] = [];
    test.shell.handle("who", ({ frameUrl, mainFrame }) => {
      senders.push([frameUrl, mainFrame]);
    });
    await test.open();
    const page = await test.page();
    await page.evaluate(async () => {
      const world = globalThis as unknown as PageWorld;
      const frame = document.body.appendChild(document.createElement("iframe"));
      frame.src = "/frame";
      await new Promise((resolve) => frame.addEventListener("load", resolve));
      world.host.post("who");
      history.pushState({}, "", "/other?x=1");
      await world.host.request("who");
    });
    expect(await page.evaluate(() => (globalThis as unknown as PageWorld).frameSees)).toBe(
      "undefinedundefined",
    );
    expect(senders).toEqual([
      ["app://renderer/", true],
      ["app://renderer/other?x=1", true],
    ]);
  });
});

describe("closing", () => {
  it("asks the host, each time, and tells a reload from a close", async () => {
    const window = await test.open();
    let allow = false;
    window.on("close", (stop) => {
      test.heard.push("asked");
      if (!allow) stop();
    });
    const page = await test.page();
    await page.close({ runBeforeUnload: true });
    await expect.poll(() => test.heard).toEqual(["asked"]);
    const tell = (word: string) =>
      page.evaluate(
        (text) => (globalThis as unknown as PageWorld).host.request("tell", text),
        word,
      );
    // The browser loses a reload that comes within milliseconds of a refused close.
    await tell("still here");
    await page.reload();
    await tell("reloaded");
    allow = true;
    const closed = new Promise<void>((resolve) => window.on("closed", resolve));
    await page.close({ runBeforeUnload: true });
    await closed;
    expect(test.heard).toEqual(["asked", "still here", "reloaded", "asked"]);
    expect(window.destroyed).toBe(true);
  });

  it("outlives a crash of the page and of the browser", async () => {
    const window = await test.open();
    const page = await test.page();
    const gone = new Promise((resolve) => window.on("pageGone", resolve));
    page.goto("chrome://crash").catch(() => {});
    expect(await gone).toBe("crashed");
    await window.load("app://renderer/");
    window.post("ping");
    await expect.poll(() => test.heard).toEqual(["here"]);

    const ended = new Promise((resolve) => test.shell.on("processGone", (...all) => resolve(all)));
    const allClosed = new Promise<void>((resolve) => test.shell.on("allClosed", resolve));
    process.kill(test.shell.browserProcess, "SIGKILL");
    expect(await ended).toEqual(["browser", "killed by SIGKILL", -1]);
    await allClosed;
    expect((await test.open()).destroyed).toBe(false);
  });
});

it("knows the normal size of a window that opens maximised, time and again", async () => {
  const normal = { x: 40, y: 50, width: 700, height: 500 };
  for (let round = 0; round < 3; ++round) {
    const window = await test.open({ ...normal, maximized: true });
    await expect.poll(() => window.state()).toBe("maximized");
    expect(window.normalBounds()).toEqual(normal);
  }
});

describe("the page", () => {
  it("stays at the app's addresses and hands the others over", async () => {
    const asked: string[] = [];
    await test.open({
      allowNavigation(url) {
        asked.push(url);
        return url.startsWith("app:");
      },
    });
    const page = await test.page();
    await page.evaluate(() => {
      document.body.innerHTML = '<a href="https://example.org/link" target="_blank">Link</a>';
      window.open("https://example.org/popup");
    });
    await page.click("a");
    await expect
      .poll(() => test.heard)
      .toEqual(["new window: https://example.org/popup", "new window: https://example.org/link"]);

    for (const address of ["https://example.org/plain", "mailto:someone@example.org"]) {
      await page.evaluate((to) => {
        location.href = to;
      }, address);
      await expect.poll(() => asked.at(-1)).toBe(address);
    }
    expect(page.url()).toBe("https://renderer.localhost/");
    expect(page.context().pages()).toHaveLength(1);
  });

  it("has module workers, cryptography and services at any address", async () => {
    const { createServer } = await import("node:http");
    const service = createServer((_, response) => {
      response.writeHead(200, { "access-control-allow-origin": "*" }).end("served");
    }).listen(0, "127.0.0.1");
    await new Promise((resolve) => service.once("listening", resolve));
    const { port } = service.address() as { port: number };
    await test.open();
    const page = await test.page();
    const found = await page.evaluate(async (address) => {
      const worker = new Worker("/worker.js", { type: "module" });
      const word = new Promise((resolve) => {
        worker.onmessage = ({ data }) => resolve(data);
      });
      const hash = await crypto.subtle.digest("SHA-256", new Uint8Array(1));
      return [await word, hash.byteLength, await (await fetch(address)).text()];
    }, `http://127.0.0.1:${port}/`);
    service.close();
    expect(found).toEqual(["imported", 32, "served"]);
  });
});

describe("a menu key", () => {
  it("is not left to the browser while a sign is composed", async () => {
    const click = vi.fn();
    test.shell.setMenu([
      { label: "File", submenu: [{ label: "Close Tab", accelerator: "Ctrl+W", click }] },
    ]);
    await test.open({ menuBar: true });
    const page = await test.page();
    await page.focus("textarea");
    await page.evaluate(() => {
      const tell = (event: KeyboardEvent) =>
        (globalThis as unknown as PageWorld).host.post("tell", [event.key, event.defaultPrevented]);
      addEventListener("keydown", (event) => setTimeout(() => tell(event)));
    });
    const driver = await page.context().newCDPSession(page);
    await driver.send("Input.imeSetComposition", { text: "´", selectionStart: 1, selectionEnd: 1 });
    await page.keyboard.press("Control+w");
    await expect.poll(() => test.heard.at(-1)).toEqual(["w", true]);
    expect(click).not.toHaveBeenCalled();
  });

  it("does one thing: the page comes first", async () => {
    const click = vi.fn();
    const run = { label: "Run", accelerator: "CmdOrCtrl+Enter", click };
    test.shell.setMenu([{ label: "Script", submenu: [run] }]);
    await test.open({ menuBar: true });
    const page = await test.page();
    await page.focus("textarea");
    await page.keyboard.down("Control");
    // The second one as from a key that is held down.
    for (const _ of [1, 2]) await page.keyboard.down("Enter");
    await page.keyboard.up("Enter");
    await page.keyboard.up("Control");
    await expect.poll(() => click.mock.calls.length).toBe(1);

    // Also a listener that came after the shell's own and stands at the same place.
    await page.evaluate(() => {
      addEventListener("keydown", (event) => {
        if (event.key !== "Enter") return;
        event.preventDefault();
        (globalThis as unknown as PageWorld).host.post("tell", "the page ran it");
      });
    });
    await page.keyboard.press("Control+Enter");
    await expect.poll(() => test.heard).toEqual(["the page ran it"]);
    expect(click).toHaveBeenCalledOnce();

    await page.getByText("Script", { exact: true }).click();
    await page.keyboard.press("ArrowDown");
    await page.keyboard.press("Enter");
    await expect.poll(() => click.mock.calls.length).toBe(2);
    expect(test.heard).toEqual(["the page ran it"]);

    // It can also do itself what is chosen, before the next key comes.
    await page.evaluate((type) => {
      addEventListener(type, (event) => {
        event.preventDefault();
        (globalThis as unknown as PageWorld).host.post("tell", (event as CustomEvent).detail);
      });
    }, menuChoice);
    await page.getByText("Script", { exact: true }).click();
    await page.getByText("Run", { exact: true }).click();
    await expect.poll(() => test.heard).toEqual(["the page ran it", "/Script/Run"]);
    expect(click).toHaveBeenCalledTimes(2);
  });
});

it("zooms the menus with the page", async () => {
  const window = await test.open({ menuBar: true });
  const page = await test.page();
  const script = page.getByText("Script", { exact: true });
  const height = () => script.boundingBox().then((box) => box?.height);
  const before = (await height())!;
  window.setZoom(2);
  await expect.poll(() => page.evaluate(() => innerWidth)).toBe(400);
  await expect.poll(height).toBe(before);
  await script.click();
  await page.getByText("Run", { exact: true }).click();
  window.setZoom(1);
});

it("tells screen readers which item of a menu the keys are at, and how it is", async () => {
  const submenu = [
    { label: "Log", type: "checkbox", checked: true } as const,
    { label: "Stop", enabled: false, accelerator: "CmdOrCtrl+Period" },
    { label: "More", submenu: [{ label: "Tell" }] },
  ];
  test.shell.setMenu([{ label: "Run", submenu }]);
  await test.open({ menuBar: true });
  const page = await test.page();
  // Its key does nothing before the menu is there.
  await page.getByText("Run", { exact: true }).waitFor();
  const spoken = page.locator("[aria-live=assertive]");
  for (const [key, text] of [
    ["F10", "Run: Log, checked"],
    ["ArrowDown", "Stop, unavailable, Ctrl+Period"],
    ["ArrowDown", "More, submenu"],
    ["ArrowRight", "Tell"],
  ]) {
    await page.keyboard.press(key);
    await expect.poll(() => spoken.textContent()).toBe(text);
  }
});

it("keeps the mark on its item when others come before it", async () => {
  const [former, latest] = [
    { label: "former.sql", click: vi.fn() },
    { label: "latest.sql", click: vi.fn() },
  ];
  test.shell.setMenu([{ label: "Recent", submenu: [former] }]);
  await test.open({ menuBar: true });
  const page = await test.page();
  await page.getByText("Recent", { exact: true }).click();
  await page.keyboard.press("ArrowDown");
  test.shell.setMenu([{ label: "Recent", submenu: [latest, former] }]);
  await page.getByText("latest.sql", { exact: true }).waitFor();
  await page.keyboard.press("Enter");
  await expect.poll(() => former.click.mock.calls.length).toBe(1);
  expect(latest.click).not.toHaveBeenCalled();
});

it("leads from the pointer into an open submenu by a key, and takes a quick click beside it", async () => {
  const click = vi.fn();
  const submenu = [
    { label: "More", submenu: [{ label: "Tell" }] },
    { label: "Stop", click },
  ];
  test.shell.setMenu([{ label: "Run", submenu }]);
  await test.open({ menuBar: true });
  const page = await test.page();
  await page.getByText("Run", { exact: true }).click();
  await page.getByText("More", { exact: true }).hover();
  await page.getByText("Tell", { exact: true }).waitFor();
  await page.keyboard.press("ArrowRight");
  await page.locator(".marked").getByText("Tell").waitFor();
  await page.getByText("Stop", { exact: true }).click();
  await expect.poll(() => click.mock.calls.length).toBe(1);
});

it("opens a menu at the pointer also where the click closes another one", async () => {
  const window = await test.open();
  const page = await test.page();
  test.shell.handle("menu", (_, at) => void window.popup([{ label: `Menu at ${at}` }]));
  await page.evaluate(() => {
    addEventListener("contextmenu", (event) => {
      (globalThis as unknown as PageWorld).host.post("menu", event.clientX);
    });
  });
  for (const at of [10, 200]) {
    await page.mouse.click(at, at, { button: "right" });
    const { x = 0 } = (await page.getByText(`Menu at ${at}`).boundingBox()) ?? {};
    expect(x - at).toBeGreaterThan(0);
    expect(x - at).toBeLessThan(100);
  }
});

it("opens no menu of the browser over its own", async () => {
  test.shell.setMenu([{ label: "Run", submenu: [{ label: "Stop", enabled: false }] }]);
  await test.open({ menuBar: true });
  const page = await test.page();
  await page.getByText("Run", { exact: true }).click();
  const isPrevented = page.evaluate(
    () =>
      new Promise((resolve) => {
        const surface = document.querySelector("#shell-surface")!.shadowRoot!;
        // The surface repeats what the browser has sent.
        surface.addEventListener("contextmenu", () => resolve(window.event?.defaultPrevented));
      }),
  );
  await page.getByText("Stop", { exact: true }).click({ button: "right" });
  expect(await isPrevented).toBe(true);
});

it("takes the end of the click that has opened a menu for no choice", async () => {
  await test.open();
  const page = await test.page();
  const undo = page.getByText("Undo", { exact: true });
  const click = async () => {
    await page.mouse.move(10, 10);
    await page.mouse.down({ button: "right" });
    await undo.waitFor();
    await page.mouse.move(30, 25);
    await page.mouse.up({ button: "right" });
    return undo.isVisible();
  };
  // On a busy machine a click can last so long that it is none.
  await expect.poll(click).toBe(true);
});

describe("a dialog", () => {
  it("is answered by keys alone, which the page does not see", async () => {
    const window = await test.open();
    const page = await test.page();
    await page.evaluate(() => {
      const { host } = globalThis as unknown as PageWorld;
      for (const type of ["keydown", "keyup", "input", "click"]) {
        addEventListener(type, () => host.post("tell", type), true);
      }
    });
    const box = { kind: "warning", title: "Close?", message: "Work is running." } as const;
    const pressed = test.shell.messageBox(window, { ...box, buttons: ["Close", "Keep"] });
    await page.getByRole("button", { name: "Close" }).waitFor();
    const { x, y, width } = (await page.getByRole("dialog").boundingBox())!;
    const pageWidth = await page.evaluate(() => innerWidth);
    expect([Math.round(x + width / 2), y > 0]).toEqual([Math.round(pageWidth / 2), true]);
    await page.keyboard.press("ArrowRight");
    await page.keyboard.press("Enter");
    expect(await pressed).toBe(1);

    const start = join(test.folder, "old.sql");
    const path = test.shell.saveDialog(window, { start });
    await page.getByLabel("Name", { exact: true }).waitFor();
    // The ending is there already.
    await page.keyboard.type("new.sql");
    await page.keyboard.press("Enter");
    expect(await path).toBe(join(test.folder, "new.sql"));
    expect(test.heard).toEqual([]);
  });

  it("is answered by Enter also after a click on its text", async () => {
    const window = await test.open();
    const page = await test.page();
    const box = { kind: "error", title: "Open Recent Failed", message: "No such file" } as const;
    const pressed = test.shell.messageBox(window, box);
    await page.getByText("No such file").click();
    await page.keyboard.press("Enter");
    expect(await pressed).toBe(0);
  });

  it("takes with its button what was typed as the folder", async () => {
    const window = await test.open();
    const page = await test.page();
    const typed = join(test.folder, "typed");
    const file = join(typed, "old.sql");
    mkdirSync(typed);
    writeFileSync(file, "");
    const press = async (path: string, button: string) => {
      const field = page.getByLabel("Folder", { exact: true });
      await expect.poll(() => field.inputValue()).toBe(test.folder);
      await field.selectText();
      await field.pressSequentially(path);
      await page.getByRole("button", { name: button, exact: true }).click();
    };
    const saved = test.shell.saveDialog(window, { start: join(test.folder, "draft.sql") });
    await press(typed, "Save");
    expect(await saved).toBe(join(typed, "draft.sql"));

    const start = test.folder;
    const chosen = test.shell.openDialog(window, { start, folders: true, files: false });
    await press("typed", "Open");
    expect(await chosen).toEqual([typed]);

    const opened = test.shell.openDialog(window, { start });
    await press(file, "Open");
    expect(await opened).toEqual([file]);
  });

  it("asks before each file that it would replace, and goes on after Escape", async () => {
    const window = await test.open();
    const page = await test.page();
    for (const name of ["one.sql", "two.sql"]) writeFileSync(join(test.folder, name), "");
    const path = test.shell.saveDialog(window, { start: join(test.folder, "one.sql") });
    const name = page.getByLabel("Name", { exact: true });
    const question = page.getByText("exists already");
    await name.press("Enter");
    await question.waitFor();
    await page.keyboard.press("Escape");
    await question.waitFor({ state: "detached" });
    await page.keyboard.press("Enter");
    await question.waitFor();
    await name.fill("two.sql");
    await page.getByText("Replace", { exact: true }).click();
    await page.getByText("“two.sql” exists already.").waitFor();
    await page.getByText("Replace", { exact: true }).click();
    expect(await path).toBe(join(test.folder, "two.sql"));
  });

  it("heeds what is typed before the folder is read where it begins", async () => {
    const window = await test.open();
    const page = await test.page();
    const begin = join(test.folder, "draft.sql");
    const inner = join(test.folder, "inner");
    mkdirSync(inner);
    for (const path of [begin, join(inner, "deep.sql")]) writeFileSync(path, "");
    const { start } = FileChooser.prototype;
    const reading = vi.spyOn(FileChooser.prototype, "start");
    const typeFirst = (field: string, text: string, shown?: string) =>
      reading.mockImplementationOnce(async function (this: FileChooser) {
        await page.getByLabel(field, { exact: true }).fill(text);
        await page.keyboard.press("Enter");
        if (shown) await page.getByText(shown).waitFor();
        return start.call(this);
      });

    typeFirst("Name", "early.sql");
    const saved = await test.shell.saveDialog(window, { start: begin });
    expect(saved).toBe(join(test.folder, "early.sql"));

    typeFirst("Folder", inner, "deep.sql");
    const opened = test.shell.openDialog(window, { start: begin });
    await page.getByText("deep.sql").dblclick();
    expect(await opened).toEqual([join(inner, "deep.sql")]);
    reading.mockRestore();
  });

  it("gives what is typed after a double click on a folder to the name of a new file", async () => {
    const window = await test.open();
    const page = await test.page();
    mkdirSync(join(test.folder, "pressed"));
    const saved = test.shell.saveDialog(window, { start: join(test.folder, "draft.sql") });
    await page.getByRole("option", { name: "pressed" }).dblclick();
    await page.keyboard.type("research");
    await page.keyboard.press("Enter");
    expect(await saved).toBe(join(test.folder, "pressed/research.sql"));
  });

  it("gives what is typed over a list without it, or over a question, to the name of a new file", async () => {
    const window = await test.open();
    const page = await test.page();
    mkdirSync(join(test.folder, "chosen"));
    writeFileSync(join(test.folder, "chosen/old.sql"), "");
    const filters = ["sql", "txt"].map((ending) => ({ name: ending, extensions: [ending] }));
    const start = join(test.folder, "draft.sql");
    const saved = test.shell.saveDialog(window, { start, filters });
    const name = page.getByLabel("Name", { exact: true });
    await page.getByRole("combobox").press("s");
    await page.getByRole("option", { name: "chosen" }).click();
    await page.keyboard.press("Space");
    expect(await name.inputValue()).toBe("draft.sql");
    await page.keyboard.press("Enter");
    await page.getByText("old.sql").waitFor();
    await page.keyboard.type("Order");
    expect(await name.inputValue()).toBe("Order.sql");
    await name.fill("old.sql");
    await page.keyboard.press("Enter");
    await page.getByText("exists already").waitFor();
    await page.keyboard.type("new");
    await page.keyboard.press("Enter");
    expect(await saved).toBe(join(test.folder, "chosen/new.sql"));
  });

  it("shows the folder of a typed path, and takes it with Enter once more", async () => {
    const window = await test.open();
    const page = await test.page();
    const inner = join(test.folder, "outer/inner");
    mkdirSync(inner, { recursive: true });
    const start = join(test.folder, "outer");
    const chosen = test.shell.openDialog(window, { start, folders: true, files: false });
    await page.getByRole("option", { name: "inner" }).waitFor();
    await page.getByLabel("Folder", { exact: true }).fill(inner);
    await page.keyboard.press("Enter");
    await page.getByText("No folders here.").waitFor();
    await page.keyboard.press("Enter");
    expect(await chosen).toEqual([inner]);
  });

  it("takes no key that was held down before, and leaves none to the page", async () => {
    const click = vi.fn();
    test.shell.setMenu([{ label: "Run", submenu: [{ label: "Stop", accelerator: "F9", click }] }]);
    const window = await test.open({ menuBar: true });
    const page = await test.page();
    await page.focus("textarea");
    await page.keyboard.down("Enter");
    const path = test.shell.saveDialog(window, { start: "/etc/held.sql" });
    const shown = () => page.getByLabel("Folder", { exact: true }).inputValue();
    await expect.poll(shown).toBe("/etc");
    await page.keyboard.down("Enter");
    await page.keyboard.up("Enter");

    // At the root, the button that has the focus is disabled.
    await page.getByLabel("Folder above").press("Enter");
    await expect.poll(shown).toBe("/");
    await page.keyboard.press("F9");
    await page.keyboard.press("Escape");
    expect(await path).toBeUndefined();
    expect(click).not.toHaveBeenCalled();
  });

  it("goes on by keys from a file that was clicked, and begins beside it the next time", async () => {
    const window = await test.open();
    const page = await test.page();
    const start = join(test.folder, "notes");
    mkdirSync(start);
    for (const name of ["a", "b"]) writeFileSync(join(start, name), "");
    const file = page.getByRole("option", { name: /^a / });
    const paths = test.shell.openDialog(window, { start, many: true });
    await file.click();
    // The files are meant, wherever in the dialog the user is.
    await page.getByText("Open", { exact: true }).first().click();
    await page.keyboard.press("Control+a");
    await page.keyboard.press("Enter");
    expect(await paths).toEqual([join(start, "a"), join(start, "b")]);

    const next = test.shell.openDialog(window, {});
    // A hand takes its time to release the button, which the page behind would else hear.
    await file.dblclick({ delay: 100 });
    expect(await next).toEqual([join(start, "a")]);
  });
});

it("follows the appearance of the system", async () => {
  await test.open();
  const page = await test.page();
  const changed = new Promise<void>((resolve) => test.shell.on("appearance", resolve));
  const before = test.shell.isDark();
  await page.emulateMedia({ colorScheme: before ? "light" : "dark" });
  await changed;
  expect(test.shell.isDark()).toBe(!before);
});
