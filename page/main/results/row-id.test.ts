import { expect, it } from "vitest";
import { rowId } from "./row-id";

// Many programs count their keys up, in as many bytes as a number has.
it("tells all keys apart that are numbers in bytes", () => {
  const keys = Array.from({ length: 0x10000 }, (_, number) => {
    return rowId([Uint8Array.of(7, 7, number >> 8, number & 255).buffer]);
  });
  expect(new Set(keys).size).toBe(keys.length);
});
