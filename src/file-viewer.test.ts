import { appendFileSync, mkdtempSync, rmSync, truncateSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, it } from "vitest";
import { readPart } from "./file-viewer";

const folder = mkdtempSync(join(tmpdir(), "file-viewer-"));
afterAll(() => rmSync(folder, { recursive: true }));
const path = join(folder, "ostrash.log");

/** Reads as the page does: the end first, then what was appended, or what lies before. */
it("follows a growing file without losing or cutting a character", async () => {
  writeFileSync(path, "0123456789äöü€");
  const end = await readPart(path, { maxBytes: 8 });
  // The ä begins outside the last 8 bytes.
  expect(end).toEqual({ content: "öü€", size: 19, offset: 12, fileName: "ostrash.log" });
  const earlier = await readPart(path, { maxBytes: 8, offset: 4, readMode: "range" });
  expect(earlier).toMatchObject({ content: "456789ä", size: 19, offset: 4 });
  // Its last byte is half of the ä.
  const cut = await readPart(path, { maxBytes: 7, offset: 4, readMode: "range" });
  expect(cut).toMatchObject({ content: "456789", size: 19, offset: 4 });

  const euro = Buffer.from("€");
  appendFileSync(path, euro.subarray(0, 2));
  const half = await readPart(path, { maxBytes: 8, offset: end.size });
  expect(half).toMatchObject({ content: "", size: 19, offset: 19 });
  appendFileSync(path, euro.subarray(2));
  const whole = await readPart(path, { maxBytes: 8, offset: half.size });
  expect(whole).toMatchObject({ content: "€", size: 22, offset: 19 });
});

it("starts over from the end when too much was appended or the file was cut", async () => {
  writeFileSync(path, "0123456789");
  expect(await readPart(path, { maxBytes: 4, offset: 2 })).toMatchObject({
    content: "6789",
    offset: 6,
  });
  truncateSync(path, 3);
  expect(await readPart(path, { maxBytes: 4, offset: 10 })).toMatchObject({
    content: "012",
    size: 3,
    offset: 0,
  });
});
