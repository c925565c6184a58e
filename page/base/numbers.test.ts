import { expect, it } from "vitest";
import {
  clampRowPacketSize,
  compareVersions,
  formatBytes,
  formatCount,
  formatDuration,
  pluralize,
  toNumericValue,
} from "./numbers";

it.each([
  [Number.NaN, "invalid time"],
  [0, "0s"],
  [0.0123456, "12.345ms"],
  [2.5, "2.5s"],
  [12.4, "12s"],
  [59.7, "01:00"],
  [3605, "01:00:05"],
  [86_400, "01d 00:00:00"],
  [90_061, "01d 01:01:01"],
])("writes %d seconds as %s", (seconds, text) => {
  expect(formatDuration(seconds)).toBe(text);
});

it("writes sizes, counts and plurals as the reports do", () => {
  expect([1023, 1024, 1014 * 1024, 3 * 1024 ** 3].map((size) => formatBytes(size))).toEqual([
    "1023 B",
    "1.00 KB",
    "0.99 MB",
    "3.00 GB",
  ]);
  expect([5, 2048, 1014 * 1024].map(formatCount)).toEqual(["5", "2.0k", "1.0m"]);
  expect([1, 0, -1].map((count) => pluralize("row", count))).toEqual(["1 row", "0 rows", "-1 row"]);
});

it.each([
  ["", undefined],
  ["9007199254740991", 9007199254740991],
  ["9007199254740992", 9007199254740992n],
  [" -1e2 ", -100],
  ["0x10", 16],
  ["ten", undefined],
])("reads %j as a number", (text, value) => {
  expect([toNumericValue(text, true), toNumericValue(text)]).toEqual([value, value ?? 0]);
});

it("compares versions part by part, and limits packet sizes", () => {
  expect(compareVersions("8.0.32", "8.0.4")).toBe(1);
  expect(compareVersions("8.0", "8.0.0")).toBe(-1);
  expect(["500", 0, 200_000, "x"].map(clampRowPacketSize)).toEqual([500, 1000, 1000, 1000]);
});
