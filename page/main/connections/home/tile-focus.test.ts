/*
 * Checks with small tables where a key or a typed text leads among the tiles.
 */
import { expect, it } from "vitest";
import { findTile, nextTile } from "./tile-focus";

// 0 1 2
// 3 4 5
// 6
it.each([
  ["ArrowRight", 2, 3],
  ["ArrowLeft", 0, 0],
  ["ArrowUp", 4, 1],
  ["ArrowUp", 1, 1],
  ["ArrowDown", 3, 6],
  ["ArrowDown", 5, 6],
  ["ArrowDown", 6, 6],
  ["End", 1, 6],
  ["Home", 5, 0],
])("%s leads from tile %i to tile %i", (key, index, next) => {
  expect(nextTile(key, index, 7, 3)).toBe(next);
});

const captions = ["Back", "Shop", "shop 2", "Test"];

// One letter searches from the tile after the current one, so "s" on tile 2 goes round to 1; a
// longer text starts at the tile itself, so "sh" stays on 1.
it.each([
  ["s", 0, 1],
  ["s", 1, 2],
  ["s", 2, 1],
  ["sh", 1, 1],
  ["shop 2", 1, 2],
  ["x", 0, -1],
])("typing %j on tile %i finds tile %i", (text, index, found) => {
  expect(findTile(text, captions, index)).toBe(found);
});
