import { expect, it } from "vitest";
import { spread } from "./pie-graph";

it.each([
  ["leaves alone what has room", [30, 0, 15], [30, 0, 15]],
  ["moves a group apart around its middle", [0, 50, 51, 52], [0, 41, 51, 61]],
  ["takes a neighbour into a group that grows", [10, 20, 20, 20], [2.5, 12.5, 22.5, 32.5]],
  [
    "keeps a group within the limits, and its neighbour beside it",
    [-99, -95, -98, -75],
    [-100, -80, -90, -70],
  ],
  [
    "lets too many stand out on both sides alike",
    Array(23).fill(90),
    Array.from({ length: 23 }, (_, index) => 10 * index - 110),
  ],
])("%s", (_, places, expected) => {
  expect(spread(places, 10, 100)).toEqual(expected);
});
