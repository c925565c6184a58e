/*
 * Checks the rules of the canvas with plain numbers and flags, so it needs no page and no pointer.
 * Most cases sit at a limit, where a small change of a rule would show first. Rules that work step
 * by step, such as the rubber band, are run through a whole path, each step starting from the
 * result of the one before.
 */
import { expect, it } from "vitest";
import * as g from "./geometry";

// A step of 10 mm takes exactly 5 pixels at scale 0.5 and stays. At 0.49 it takes 4.9, so it
// doubles to 20.
it.each([
  [2, 10, 1],
  [0.5, 10, 1],
  [0.49, 20, 2],
  [0.1, 80, 8],
])("labels the rulers at scale %f every %i mm", (scale, major, minor) => {
  expect(g.rulerSteps(scale)).toEqual({ major, minor });
});

it("leaves the corner of the rulers free", () => {
  // Zero lies at (0 + 20) * 1 = 20 and is kept. The marks for -2 and -1 mm would lie at 0 and 10,
  // under the other ruler.
  const marks = g.rulerMarks(-20, 130, 1, 10);
  expect(marks[0]).toEqual({ at: 20, label: "0" });
  expect(marks.flatMap(({ label }) => label ?? [])).toEqual(["0", "10"]);
});

it.each([
  ["selects what enters", { selected: false, toggles: false, path: [true] }, true],
  ["unselects what it leaves", { selected: true, toggles: false, path: [true, false] }, false],
  ["never unselects what it didn't touch", { selected: true, toggles: false, path: [false] }, true],
  ["toggles what enters", { selected: true, toggles: true, path: [true] }, false],
  ["toggles it back", { selected: true, toggles: true, path: [true, true, false] }, true],
])("a rubber band %s", (_, { path, selected, toggles }, expected) => {
  let wasInside = false;
  for (const isInside of path) {
    selected = g.sweep(selected, wasInside, isInside, toggles);
    wasInside = isInside;
  }
  expect(selected).toBe(expected);
});

it("keeps the point under the pointer when zooming, also at the limits", () => {
  const view = { x: 30, y: -7, scale: 0.8 };
  const at = { x: 311, y: 94 };
  const before = g.toWorld(at, view);
  // From 0.8, the last two factors would lead to 80 and 0.0008; the limits make them 2 and 0.1.
  const scales = [1.1, 0.9, 100, 0.001].map((factor) => {
    const zoomed = g.zoomAt(view, at, factor);
    const after = g.toWorld(at, zoomed);
    expect(Math.hypot(after.x - before.x, after.y - before.y)).toBeLessThan(1e-6);
    return zoomed.scale;
  });
  expect(scales.map((scale) => scale.toFixed(2))).toEqual(["0.88", "0.72", "2.00", "0.10"]);
});

it.each([
  ["normal", {}, "normal"],
  ["normal", { alt: true }, "normal"],
  ["normal", { space: true }, "move"],
  ["normal", { space: true, alt: true }, "move-zoom"],
  ["move", {}, "move"],
  ["move", { meta: true }, "move-zoom"],
  ["zoom", { alt: true }, "zoom"],
  ["zoom", { space: true }, "zoom-move"],
] as const)("the tool %s with %j works as %s", (tool, keys, mode) => {
  expect(g.modeOf(tool, { ...g.noKeys, ...keys })).toBe(mode);
});

const table = { selectable: true, isDraggable: true };
const server = { selectable: false, isDraggable: true };
const nested = { selectable: true, isDraggable: false };
it.each([
  ["zoom", table, false, "drag"],
  ["normal", table, true, "select"],
  ["normal", nested, false, "select"],
  ["normal", server, true, "band"],
  ["normal", undefined, false, "band"],
  ["zoom-move", undefined, false, "pan"],
  ["move-zoom", undefined, true, "zoom"],
] as const)("a press in mode %s on %j, locked: %s, begins to %s", (mode, figure, locked, what) => {
  expect(g.pressOf(mode, figure, locked)).toBe(what);
});

// At 5 the pointer is 15 pixels inside the zone of 20, and half of that is 7.5. Beyond the edge
// the speed still grows.
it.each([
  [5, -7.5],
  [500, 0],
  [1010, 15],
])("scrolls a drag at %i of 1000 pixels by %f a frame", (x, dx) => {
  expect(g.edgeScroll({ x, y: 300 }, { width: 1000, height: 600 }).x).toBeCloseTo(dx);
});

it("draws no grid finer than a unit", () => {
  expect(g.multiples(10, -12, 21)).toEqual([-10, 0, 10, 20]);
  // The rule must answer before it counts, or this range would ask for two billion entries.
  expect(g.multiples(0.5, 0, 1e9)).toEqual([]);
});
