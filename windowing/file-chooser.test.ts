import { chmodSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { FileChooser } from "./file-chooser";
import type { FileDialog } from "./shell";

const folder = mkdtempSync(join(tmpdir(), "file-chooser-"));
const at = (name: string) => join(folder, name);

beforeAll(() => {
  mkdirSync(at("scripts"));
  for (const name of ["a.sql", "b.sql", "scripts/inner.sql"]) writeFileSync(at(name), "select 1");
  symlinkSync("/nowhere", at("broken"));
});
afterAll(() => rmSync(folder, { recursive: true, force: true }));

/** Accepts these names and tells the answer, or the chosen paths. */
async function accept(saving: boolean, dialog: FileDialog, names: string[], replace = false) {
  let chosen: string[] | undefined;
  const chooser = new FileChooser(dialog, saving, (paths) => {
    chosen = paths;
  });
  const request = { type: "accept", path: folder, names, filter: 0, replace } as const;
  const { listing, ...answer } = await chooser.answer(request);
  return chosen ?? (listing ? `opens ${listing.path}` : answer);
}

describe("opening", () => {
  it.each<[string, FileDialog, string[], unknown]>([
    ["takes files", { many: true }, ["a.sql", "b.sql"], [at("a.sql"), at("b.sql")]],
    ["goes into a folder", {}, ["scripts"], `opens ${at("scripts")}`],
    ["takes a folder where one is wanted", { folders: true }, ["scripts"], [at("scripts")]],
    ["takes the folder shown", { folders: true, files: false }, [], [folder]],
    ["takes no folder among files", { many: true }, ["a.sql", "scripts"], [at("a.sql")]],
    ["wants something chosen", {}, [], { error: "Choose a file." }],
    ["takes nothing without an end", {}, ["/dev/zero"], { error: "Choose a file." }],
    ["says what is gone", {}, ["broken"], { error: `There is no ${at("broken")}.` }],
    [
      "says what is wrong with a name in another encoding",
      {},
      ["gr\ufffdn.sql"],
      { error: "Rename gr\ufffdn.sql first: its name is not written in UTF-8." },
    ],
  ])("%s", async (_, dialog, names, expected) => {
    expect(await accept(false, dialog, names)).toEqual(expected);
  });
});

describe("saving", () => {
  const filters = [{ name: "SQL", extensions: ["sql"] }];
  it.each<[string, string, boolean, unknown]>([
    ["adds the ending of the filter", "new", false, [at("new.sql")]],
    ["keeps an ending that was typed", "new.txt", false, [at("new.txt")]],
    ["asks before a file is lost, ending included", "a", false, { exists: "a.sql" }],
    ["replaces it when told to", "a.sql", true, [at("a.sql")]],
    ["goes into a folder", "scripts", false, `opens ${at("scripts")}`],
    ["reads a path in the name", "scripts/new.sql", false, [at("scripts/new.sql")]],
    [
      "wants the folder to be there",
      "no/new.sql",
      false,
      { error: `There is no folder ${at("no")}.` },
    ],
  ])("%s", async (_, name, replace, expected) => {
    expect(await accept(true, { filters }, [name], replace)).toEqual(expected);
  });
});

it("starts at the nearest folder of a path that is gone, and lists broken links", async () => {
  const chooser = new FileChooser({ start: at("gone/deeper/x.sql") }, true, () => {});
  const { listing } = await chooser.start();
  expect(listing?.path).toBe(folder);
  expect(listing?.entries.map(({ name, folder }) => [name, folder]).sort()).toEqual([
    ["a.sql", false],
    ["b.sql", false],
    ["broken", false],
    ["scripts", true],
  ]);
});

it("starts above a folder that may not be read, since a name alone would be saved anywhere", async () => {
  const closed = at("closed/inner");
  mkdirSync(closed, { recursive: true });
  chmodSync(closed, 0o311);
  chmodSync(folder, 0o755);
  const user = process.geteuid?.();
  // The administrator may read everything.
  if (user === 0) process.seteuid?.(65534);
  try {
    const chooser = new FileChooser({ start: closed }, true, () => {});
    expect(await chooser.start()).toHaveProperty("listing");
  } finally {
    if (user === 0) process.seteuid?.(0);
  }
});

it("says why a folder cannot be shown", async () => {
  const chooser = new FileChooser({}, false, () => {});
  const answer = await chooser.answer({ type: "list", path: at("gone") });
  expect(answer).toEqual({ error: `There is no ${at("gone")}.` });
});

it("opens a file by its typed path", async () => {
  let chosen: string[] = [];
  const chooser = new FileChooser({}, false, (paths) => {
    chosen = paths;
  });
  await chooser.answer({ type: "list", path: at("a.sql") });
  expect(chosen).toEqual([at("a.sql")]);
});
