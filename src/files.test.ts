import { existsSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { buildScriptDialogFilters, toDialogFilters } from "./files";
import { eventually } from "./testing/eventually";
import { startTestHost, type TestHost } from "./testing/test-host";

/** Saves wait for it, as on a slow disk. */
const disk = vi.hoisted(() => ({ isReady: Promise.resolve() }));
vi.mock("./replace-file", async (original) => {
  const module = await original<typeof import("./replace-file")>();
  const replaceFile: typeof module.replaceFile = async (path, content) => {
    await disk.isReady;
    await module.replaceFile(path, content);
  };
  return { ...module, replaceFile };
});

let host: TestHost;
beforeEach(async () => {
  host = await startTestHost();
  host.heard(host.main);
});
afterEach(() => host.remove());

const path = (name: string) => join(host.folder, name);
const base64 = (text: string) => Buffer.from(text).toString("base64");

/** Posts a request and gives what the page hears of it. */
async function ask(command: string, data: unknown) {
  host.say(host.main, command, data);
  let answer: unknown[] = [];
  await eventually(() => {
    answer = host.heard(host.main);
    expect(answer.length).toBeGreaterThan(0);
  });
  return answer;
}

const recentFiles = () =>
  host.shell.menuItem("File", "Open Recent")?.submenu?.map(({ label }) => label);

it("reads all chosen files before it answers, and remembers scripts among them", async () => {
  const [script, text, missing] = ["a.SQL", "b.txt", "gone.sql"].map(path);
  writeFileSync(script, "select 1");
  writeFileSync(text, "ü");
  host.shell.chosen = [script, missing];
  host.say(host.main, "showOpenDialogWithRead", { id: "x" });
  host.shell.chosen = [script, text];
  const request = { id: "x", default: "", openLabel: "Open", canSelectMany: true };
  expect(await ask("showOpenDialogWithRead", request)).toEqual([
    [
      "selectFile",
      {
        resourceId: "x",
        file: [
          { path: script, content: Buffer.from("select 1"), fingerprint: expect.any(String) },
          { path: text, content: Buffer.from("ü"), fingerprint: expect.any(String) },
        ],
      },
    ],
  ]);
  expect(host.shell.dialogs.at(-1)).toMatchObject({
    button: "Open",
    start: undefined,
    files: true,
    folders: false,
    many: true,
  });
  expect(recentFiles()).toEqual([script]);
});

it("asks once where a script goes, then saves it there until told otherwise", async () => {
  const known = { id: "s1", language: "sql", caption: "Query", tag: 5 };
  const script = { ...known, content: "select 1" };
  host.shell.chosen = [path("one.sql")];
  // Its key was pressed twice.
  host.say(host.main, "editorSaveScript", script);
  expect(await ask("editorSaveScript", script)).toEqual([
    [
      "editorRenameScript",
      {
        ...known,
        caption: "one.sql",
        fileName: path("one.sql"),
        fingerprint: expect.any(String),
      },
    ],
  ]);
  host.shell.chosen = [path("two.sql")];
  await ask("editorSaveScript", { ...script, content: "select 2" });
  expect(readFileSync(path("one.sql"), "utf8")).toBe("select 2");
  await ask("editorSaveScript", { ...script, saveAs: true });
  expect(host.shell.dialogs.map(({ start }) => start)).toEqual(["Query", path("one.sql")]);
  expect(recentFiles()).toEqual([path("two.sql"), path("one.sql")]);
});

/** What a page does to one of its scripts. The key is pressed, and the page goes on at once. */
const pageOf = (id: string, opened: object = {}) => ({
  save: (content: string, saveAs = false) =>
    host.say(host.main, "editorSaveScript", { id, content, saveAs, ...opened }),
});

/** Opens a file as the page gets to know it. */
async function open(name: string) {
  host.shell.chosen = [path(name)];
  const [[, { file }]] = (await ask("showOpenDialogWithRead", { id: "x" })) as [
    [string, { file: { path: string; fingerprint: string }[] }],
  ];
  return { fileName: file[0].path, fingerprint: file[0].fingerprint };
}

it.each<[string, Record<string, string>, () => Promise<void>]>([
  [
    "twice",
    { "a.sql": "newer" },
    async () => {
      const page = pageOf("s", await open("a.sql"));
      page.save("new");
      page.save("newer");
    },
  ],
  [
    "under another name, and once more",
    { "a.sql": "old", "b.sql": "newer" },
    async () => {
      const page = pageOf("s", await open("a.sql"));
      host.shell.chosen = [path("b.sql")];
      page.save("new", true);
      await eventually(() => expect(host.shell.dialogs).toHaveLength(2));
      page.save("newer");
    },
  ],
  [
    "under another name that can't be written, and once more",
    { "a.sql": "old" },
    async () => {
      const page = pageOf("s", await open("a.sql"));
      host.shell.chosen = [path("missing/b.sql")];
      page.save("new", true);
      await eventually(() => expect(host.shell.dialogs).toHaveLength(2));
      page.save("newer");
    },
  ],
  [
    "from two tabs",
    { "a.sql": "first" },
    async () => {
      const opened = await open("a.sql");
      pageOf("s", opened).save("first");
      pageOf("t", opened).save("second");
    },
  ],
  [
    "after others have written and it was opened once more",
    { "a.sql": "theirs" },
    async () => {
      const page = pageOf("s", await open("a.sql"));
      writeFileSync(path("a.sql"), "theirs");
      await open("a.sql");
      page.save("mine");
    },
  ],
  [
    "while its window goes",
    { "a.sql": "new" },
    async () => {
      pageOf("s", await open("a.sql")).save("new");
      host.main.destroy();
    },
  ],
])("leaves in each file what its tab said when it is saved %s", async (_when, files, save) => {
  let goOn = () => {};
  disk.isReady = new Promise((resolve) => {
    goOn = resolve;
  });
  writeFileSync(path("a.sql"), "old");
  await save();
  goOn();
  host.main.close();
  await eventually(() => expect(host.shell.exitStatus).toBe(0));
  const found = Object.keys(files).map((name) => [name, readFileSync(path(name), "utf8")]);
  expect(Object.fromEntries(found)).toEqual(files);
  expect(readdirSync(host.folder).filter((name) => name.endsWith(".tmp"))).toEqual([]);
});

it("tells the page that all is saved before it asks whether the window may close", async () => {
  host.say(host.main, "desktopCommandStateChanged", { commands: [{ id: "file.open" }] });
  host.heard(host.main);
  pageOf("s", { fileName: path("a.sql") }).save("new");
  host.main.close();
  const told: unknown[] = [];
  await eventually(() => {
    told.push(...host.heard(host.main).map(([command]) => command));
    expect(told).toEqual(["editorRenameScript", "desktopWindowCloseRequested"]);
  });
});

it("asks before it replaces what others wrote into a script", async () => {
  const script = { id: "s1", content: "mine", language: "sql" };
  host.shell.chosen = [path("one.sql")];
  await ask("editorSaveScript", script);
  writeFileSync(path("one.sql"), "theirs");
  host.say(host.main, "editorSaveScript", script);
  await eventually(() => expect(host.shell.boxes).toHaveLength(1));
  expect(readFileSync(path("one.sql"), "utf8")).toBe("theirs");
  host.shell.pressed = 1;
  await ask("editorSaveScript", script);
  expect(readFileSync(path("one.sql"), "utf8")).toBe("mine");
  await ask("editorSaveScript", script);
  expect(host.shell.boxes).toHaveLength(2);
});

it("saves a notebook under the proposed name and content in its encoding", async () => {
  host.shell.chosen = [path("n.ostra-notebook")];
  expect(await ask("editorSaveNotebook", { id: "n", content: "{}" })).toEqual([
    [
      "editorSaveNotebook",
      { id: "n", fileName: path("n.ostra-notebook"), fingerprint: expect.any(String) },
    ],
  ]);
  expect(host.shell.dialogs[0].start).toBe("Untitled.ostra-notebook");
  expect(readFileSync(path("n.ostra-notebook"), "utf8")).toBe("{}");
  for (const [encoding, written] of [
    ["base64", "ü"],
    ["BASE64", base64("ü")],
  ]) {
    host.shell.chosen = [path(encoding)];
    host.say(host.main, "saveFile", { content: base64("ü"), encoding });
    await eventually(() => expect(readFileSync(path(encoding), "utf8")).toBe(written));
  }
});

it.each([
  ["saveFile", {}, "saveFile requires string content.", 0],
  ["editorSaveScript", { content: "" }, "editorSaveScript requires a script id.", 0],
  ["editorSaveScript", { id: "s" }, "editorSaveScript requires string content.", 0],
  ["editorSaveNotebook", { id: "n" }, "editorSaveNotebook requires string content.", 1],
  ["saveFile", { content: "x" }, /^No such file or directory: \//, 1],
])("shows why %s of %j failed", async (command, data, message, dialogs) => {
  host.shell.chosen = [path("missing/folder/x.sql")];
  host.say(host.main, command, data);
  await eventually(() => expect(host.shell.boxes).toHaveLength(1));
  expect(host.shell.boxes[0]).toMatchObject({
    title: "Save Failed",
    message: expect.stringMatching(message),
  });
  expect(host.shell.dialogs).toHaveLength(dialogs);
  expect(recentFiles()).toEqual(["No Recent Files"]);
});

it("asks again where to save a script after that has failed", async () => {
  const script = { id: "s", content: "select 1" };
  host.shell.chosen = [path("missing/a.sql")];
  host.say(host.main, "editorSaveScript", script);
  await eventually(() => expect(host.shell.boxes).toHaveLength(1));
  host.shell.chosen = [path("a.sql")];
  await ask("editorSaveScript", script);
  expect(readFileSync(path("a.sql"), "utf8")).toBe("select 1");
});

it("keeps ten recent files over a restart and drops one that has gone", async () => {
  for (let index = 0; index < 12; ++index) {
    host.shell.chosen = [path(`${index}.sql`)];
    await ask("showOpenDialog", {});
  }
  host.shell.chosen = [path("./x/../5.sql")];
  await ask("showOpenDialog", {});
  const names = [5, 11, 10, 9, 8, 7, 6, 4, 3, 2].map((index) => path(`${index}.sql`));
  expect(recentFiles()).toEqual(names);

  host.shell.menuItem("File", "Open Recent", names[1])?.click?.();
  await eventually(() => expect(host.shell.boxes).toHaveLength(1));
  expect(host.shell.boxes[0].title).toBe("Open Recent Failed");
  const left = names.filter((name) => name !== names[1]);
  expect(recentFiles()).toEqual(left);
  const stored = join(host.folder, "user", "recent-files.json");
  expect(existsSync(stored) && JSON.parse(readFileSync(stored, "utf8"))).toEqual(left);
});

it("turns the page's filters into those of the dialogs", () => {
  const filters = { SQL: [".sql", "ddl", ""], Empty: [], Blank: ["", "."], Odd: "sql" };
  expect(toDialogFilters(filters)).toEqual([{ name: "SQL", extensions: ["sql", "ddl"] }]);
  expect(["ostra", "typescript", "python", "constructor"].map(buildScriptDialogFilters)).toEqual([
    [{ name: "SQL", extensions: ["sql"] }],
    [{ name: "TypeScript", extensions: ["ts"] }],
    undefined,
    undefined,
  ]);
});
