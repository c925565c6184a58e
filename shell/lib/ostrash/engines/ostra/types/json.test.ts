import { expect, it } from "vitest";
import { isSameJson, orderKey, parseJson } from "./json";

it.each([
  ["9007199254740992", "9007199254740993"],
  ["-9007199254740993", "-9007199254740992"],
  ["12345678901234567.25", "12345678901234567.26"],
  ["-12345678901234567.26", "-12345678901234567.25"],
  ["-12345678901234567.25", "-12345678901234567.2"],
  ["0.12345678901234567891", "0.12345678901234567892"],
])("has %s before %s, which a float would take for equal", (less, more) => {
  const [one, other] = [less, more].map(parseJson);
  expect(isSameJson(one, other)).toBe(false);
  expect(orderKey(one) < orderKey(other)).toBe(true);
});
