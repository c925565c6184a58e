import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { deleteEntry } from "./deleting";
import type { Operation } from "./history";
import { BackupHome } from "./home";
import { KnownHomes } from "./homes";

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "ostra-homes-"));
});
afterEach(() => rmSync(folder, { recursive: true }));

it.each([
  ["the server in the same place, though it was made anew", "anew", "old", true, true],
  ["its server after a move", "first", "new", false, true],
  ["no copy of its server", "first", "new", true, false],
  ["no other server", "other", "new", false, false],
])("belongs to %s", (_, uuid, place, isOldThere, expected) => {
  const datadir = join(folder, "old");
  if (isOldThere) {
    mkdirSync(datadir);
    writeFileSync(join(datadir, "server.db"), "");
  }
  const home = new BackupHome(join(folder, "home"));
  const server = { basedir: "", version: "", edition: "", account: "", options: {} };
  home.saveServer({ ...server, uuid: "first", datadir });
  expect(home.belongsTo({ uuid, datadir: join(folder, place) })).toBe(expected);
});

it("looks after a home again whose list was damaged, and after one for each server that is there", () => {
  const homes = new KnownHomes(folder);
  const home = { path: join(folder, "1"), datadir: "/server", uuid: "1", userId: 1 };
  mkdirSync(join(home.path, "ostrabackup"), { recursive: true });
  homes.add(home);
  writeFileSync(homes.file, "{ half");
  homes.keep(home);
  const moved = { ...home, path: join(folder, "2"), datadir: "/moved" };
  homes.keep(moved);
  expect(homes.list()).toEqual([home]);
  rmSync(home.path, { recursive: true });
  homes.keep(moved);
  expect(homes.list()).toEqual([home, moved]);
  const latest = { ...home, path: join(folder, "3"), datadir: "/moved" };
  homes.add(latest);
  expect(homes.list()).toEqual([latest]);
});

it("makes room on a full disk by deleting a backup", async () => {
  const home = new BackupHome(join(folder, "home"));
  mkdirSync(join(home.path, "full"), { recursive: true });
  mkdirSync(dirname(home.logOf({ id: "1" } as Operation)), { recursive: true });
  home.history.save({ id: "1", kind: "full", state: "done", folder: "full" } as Operation);
  const save = vi.spyOn(home.history, "save").mockImplementation(() => {
    throw new Error("database or disk is full");
  });
  await deleteEntry(home, "1");
  expect(save).toHaveBeenCalled();
  expect(home.history.list()).toEqual([]);
  expect(readdirSync(home.path).filter((name) => name.startsWith("full"))).toEqual([]);
});
