import { expect, it } from "vitest";
import {
  fromSortKey,
  operations,
  packed,
  readDecimal,
  rounded,
  sortKey,
  writeDecimal,
} from "./decimal";

const decimal = (text: string) => readDecimal(text)!;

it.each([
  ["0.3", "-", "0.1", 1, "0.2"],
  ["-1.05", "+", "1.05", 2, "0.00"],
  ["12345678901234567890.12", "*", "-3", 2, "-37037036703703703670.36"],
  ["2", "/", "3", 4, "0.6666"],
  ["-1", "/", "20000", 5, "-0.00005"],
  ["-7.5", "%", "2", 1, "-1.5"],
  ["-7.5", "DIV", "2", 0, "-3"],
])("%s %s %s with %i digits is %s", (one, operator, other, scale, result) => {
  const value = operations[operator](decimal(one), decimal(other), scale)!;
  expect(writeDecimal(rounded(value, scale))).toBe(result);
});

it("keeps the order of numbers in their sort keys", () => {
  const order = "-100.5 -100 -99.99 -0.51 -0.5 0 0.005 0.5 0.51 9 10 12345678901234567890.5".split(
    " ",
  );
  const keys = order.map((text) => sortKey(decimal(text)));
  expect([...keys].sort()).toEqual(keys);
  expect(keys.map((key) => packed(fromSortKey(key)))).toEqual([
    ...order.slice(0, -1).map(Number),
    "12345678901234567890.5",
  ]);
});
