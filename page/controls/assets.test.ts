import { readdirSync, readFileSync } from "node:fs";
import { basename, join } from "node:path";
import { expect, test } from "vitest";
import { Assets } from "./assets";

const folder = join(import.meta.dirname, "pictures");
const drawn = readdirSync(folder).filter((file) => /\.(svg|png)$/.test(file));

const repeated = <T>(list: T[]) => list.filter((entry, index) => list.indexOf(entry) < index);

test("every picture has a key, and only three have two", () => {
  const used = Object.values(Assets).flatMap((group) =>
    Object.values(group).map((a) => basename(a)),
  );

  expect(repeated(used)).toEqual(["schemaTableForeignKey.svg", "jsonObject.svg", "module-sql.svg"]);
  expect([...new Set(used)].sort()).toEqual(drawn.sort());
});

test("no two pictures are the same", () => {
  const pictures = drawn.filter((file) => !file.endsWith("Mask.svg"));
  // Ids of masks are counted up over all pictures.
  const shapes = pictures.map((file) =>
    readFileSync(join(folder, file), "utf8").replace(/\bm\d+\b/g, ""),
  );

  expect(repeated(shapes)).toEqual([]);
});
