import { expect, it } from "vitest";
import { relativeTime } from "./relative-time";

it.each([
  ["2026-03-28 12:00", "just now"],
  ["2026-03-28 12:05", "just now"],
  ["2026-03-28 11:59", "1 minute ago"],
  ["2026-03-28 09:30", "2 hours ago"],
  ["2026-03-27 12:00", "1 day ago"],
  ["2026-03-28 11:59:00", undefined],
  ["", undefined],
])("tells how long ago %j was", (time, age) => {
  expect(relativeTime(time, new Date(2026, 2, 28, 12, 0, 59))).toBe(age);
});
