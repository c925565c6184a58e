import { Readable } from "node:stream";
import { buffer } from "node:stream/consumers";
import { expect, it } from "vitest";
import { lz4Compressor, lz4Decompressor } from "./lz4";

/** Over a block's end, with letters that repeat and some that don't. */
const bytes = Buffer.from(
  Array.from({ length: 120_000 }, (_, at) => `${at % 7} ${Math.imul(at, 2654435761)}`).join(),
);

it("brings back what arrives cut anywhere: in the head, in a block's length and in a block", async () => {
  const packed = await buffer(Readable.from([bytes]).pipe(lz4Compressor()));
  expect(packed.length).toBeLessThan(bytes.length);
  const cuts = [0, 3, 9, 50_000, packed.length - 5, packed.length];
  const pieces = cuts.slice(1).map((end, index) => packed.subarray(cuts[index], end));
  const back = await buffer(Readable.from(pieces).pipe(lz4Decompressor()));
  expect(back.equals(bytes)).toBe(true);
});
