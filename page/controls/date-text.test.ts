import { expect, test } from "vitest";
import { formatDateText } from "./date-text";

test.each([
  ["2024-05-01 10:20:30.123456", undefined, "2024-05-01 10:20:30.123456"],
  ["2024-05-01 10:20:30.123456", "dd/MM/yyyy HH:mm:ss", "01/05/2024 10:20:30"],
  ["2024-05-01T10:20", "HH:mm:ss", "10:20:00"],
  ["-838:59:59", "HH:mm:ss", "-838:59:59"],
  [2024, "YYYY", "2024"],
  [new Date(2024, 4, 1, 10, 20, 30), "yyyy-MM-dd HH:mm", "2024-05-01 10:20"],
  ["2024-05-01", "HH:mm:ss", "2024-05-01"],
  ["never", "YYYY", "never"],
  [null, "YYYY", ""],
])("%j as %s is %s", (value, format, text) => {
  expect(formatDateText(value, format)).toBe(text);
});
