import { execFileSync } from "node:child_process";
import {
  linkSync,
  lstatSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it } from "vitest";
import { replaceFile, replaceFileNow } from "./replace-file";

let folder: string;
let file: string;
const oldText = "select 'the only copy of this text';\n".repeat(100);
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "replace-file-"));
  file = join(folder, "script.sql");
  writeFileSync(file, oldText, { mode: 0o640 });
});
afterEach(() => rmSync(folder, { recursive: true }));

/** From this size on, a file of this process meets the end of the disk. */
function limitFiles(size: number | "") {
  execFileSync("prlimit", ["--pid", String(process.pid), `--fsize=${size || "unlimited"}:`]);
}

const now = async (path: string, text: string) => replaceFileNow(path, text, 0o600);

it.each([
  ["a file", replaceFile, () => file],
  ["a linked file", replaceFile, () => linked(symlinkSync)],
  ["a file with two names", replaceFile, () => linked(linkSync)],
  ["a file of the host", now, () => file],
  ["a linked file of the host", now, () => linked(symlinkSync)],
])("writes %s whole or not at all", async (_kind, replace, place) => {
  const path = place();
  const names = readdirSync(folder);
  const isLink = lstatSync(path).isSymbolicLink();
  limitFiles(8192);
  try {
    await expect(replace(path, "x".repeat(10_000))).rejects.toThrow("EFBIG");
  } finally {
    limitFiles("");
  }
  expect(readFileSync(file, "utf8")).toBe(oldText);

  for (const text of [`${oldText}select 'ü';`, "short"]) {
    await replace(path, text);
    expect(readFileSync(file, "utf8")).toBe(text);
  }
  expect(statSync(file).mode & 0o777).toBe(0o640);
  expect(lstatSync(path).isSymbolicLink()).toBe(isLink);
  expect(readdirSync(folder)).toEqual(names);
});

function linked(link: (target: string, path: string) => void) {
  const path = join(folder, "link.sql");
  link(file, path);
  return path;
}

it("makes a new file, also where a link leads to nothing yet", async () => {
  const link = join(folder, "link.sql");
  symlinkSync("new.sql", link);
  await replaceFile(link, "new");
  expect(readFileSync(join(folder, "new.sql"), "utf8")).toBe("new");
  expect(lstatSync(link).isSymbolicLink()).toBe(true);
});
