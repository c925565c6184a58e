/*
 * Checks the scroll rules on plain values, without a page.
 */
import { expect, it } from "vitest";
import { clampScroll, pageOfPress, scrollOfThumb, thumbOf } from "./scroll-rules";

/**
 * Content and other bar make 200, twice the box: the thumb is half the box long and the furthest
 * place is 100.
 */
const axis = { box: 100, content: 192, at: 0, otherBar: 8 };

it("shows by the thumb which part of the content is in the box", () => {
  expect(thumbOf(axis)).toEqual({ start: 0, length: 50 });
  expect(thumbOf({ ...axis, at: 100 })).toEqual({ start: 50, length: 50 });
  expect(thumbOf({ ...axis, content: 40 })).toEqual({ start: 0, length: 100 });
});

it("lets no content leave its box", () => {
  expect([-5, 60, 500].map((at) => clampScroll(at, axis))).toEqual([0, 60, 100]);
  expect(clampScroll(30, { ...axis, content: 40 })).toBe(0);
});

it("scrolls by a page beside the thumb, and by the thumb itself", () => {
  const middle = { ...axis, at: 50 };
  // At 50 the thumb covers 25 to 75, and both of its ends still count as the thumb.
  expect([10, 30, 75, 76].map((place) => pageOfPress(place, middle))).toEqual([-1, 0, 0, 1]);
  expect(scrollOfThumb(25, axis)).toBe(50);
});
