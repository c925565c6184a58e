import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import { contentFiles } from "./content-folder";

const folder = mkdtempSync(join(tmpdir(), "site-"));
const files = ["/.env", "/a.txt", "/new/a.txt", "/new/old/b.html", "/old/a.txt", "/old/b.html"];

beforeAll(() => {
  for (const file of files) {
    mkdirSync(dirname(join(folder, file)), { recursive: true });
    writeFileSync(join(folder, file), "");
  }
});
afterAll(() => rmSync(folder, { recursive: true }));

it.each([
  ["", []],
  ["a.txt, ", ["/a.txt", "/new/a.txt", "/old/a.txt"]],
  ["old", ["/new/old/b.html", "/old/a.txt", "/old/b.html"]],
  ["old/", ["/new/old/b.html", "/old/a.txt", "/old/b.html"]],
  ["/old", ["/old/a.txt", "/old/b.html"]],
  ["old/*", ["/old/a.txt", "/old/b.html"]],
  ["./a.txt,new/old", ["/a.txt", "/new/old/b.html"]],
  ["old/?.html", ["/old/b.html"]],
  ["*.html", ["/new/old/b.html", "/old/b.html"]],
  ["*old/*, */.*", ["/new/old/b.html", "/old/a.txt", "/old/b.html"]],
])("takes no hidden files from a folder, and none that is meant by '%s'", (list, ignored) => {
  const kept = contentFiles(folder, list).map(({ path }) => path);
  expect(files.filter((path) => !kept.includes(path))).toEqual(["/.env", ...ignored]);
});
