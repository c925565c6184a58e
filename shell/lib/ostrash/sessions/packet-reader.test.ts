import { expect, it } from "vitest";
import { readPacket } from "./packet-reader";

it("reads numbers with all their digits, and only long whole ones as texts", () => {
  const rows =
    '[[0.30000000000000004, -12345678901234567, 2251799813685249.5, "1234567890123456"]]';
  expect(readPacket([Buffer.from(`{"rows": ${rows}}`)])).toEqual({
    rows: [[0.1 + 0.2, "-12345678901234567", 2251799813685249.5, "1234567890123456"]],
  });
});
