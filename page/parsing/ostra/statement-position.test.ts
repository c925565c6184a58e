import { expect, it } from "vitest";
import { statementIndexFromPosition } from "./statement-position";

const statements = [
  { start: 3, length: 7 },
  { start: 20, length: 5 },
  { start: 25, length: 5 },
];

it.each([
  [0, 0, 0],
  [5, 0, 0],
  [10, 0, 0],
  [15, 0, 1],
  [22, 1, 1],
  [25, 1, 1],
  [26, 2, 2],
  [99, 2, -1],
])("finds the statement at %i", (offset, index, checked) => {
  expect(statementIndexFromPosition(offset, statements, false)).toBe(index);
  expect(statementIndexFromPosition(offset, statements, true)).toBe(checked);
  expect(statementIndexFromPosition(offset, [], false)).toBe(-1);
});
