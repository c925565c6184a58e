import { expect, it } from "vitest";
import { placeOf } from "./geometry";

const laptop = { x: 0, y: 0, width: 1280, height: 768 };
const monitor = { x: 1280, y: 0, width: 1920, height: 1080 };
const offered = { x: 10, y: 10, width: 780, height: 580 };
const least = { minWidth: 1100, minHeight: 760 };

it.each([
  ["as wished for", [monitor], { width: 1400, height: 950 }, [1280, 32, 1400, 950]],
  ["inside a small display", [laptop], { width: 1400, height: 950 }, [0, 32, 1280, 736]],
  ["at its own place", [laptop], { x: -80, y: 5, width: 1200, height: 730 }, [-80, 5, 1200, 736]],
  [
    "in whole pixels",
    [monitor],
    { x: 1300.4, y: 40, width: 1200.6, height: 800 },
    [1300, 40, 1201, 800],
  ],
  [
    "over two displays",
    [laptop, monitor],
    { x: 0, y: 40, width: 3000, height: 900 },
    [0, 40, 3000, 900],
  ],
  ["in sight", [laptop, monitor], { x: 90, y: 40, width: 1e9, height: 1e9 }, [0, 32, 3200, 1048]],
  ["large enough", [monitor], { x: 1300, y: 40, width: 10, height: 10 }, [1300, 40, 1100, 760]],
])("puts a window %s", (_how, areas, wishes, [x, y, width, height]) => {
  expect(placeOf({ ...least, ...wishes }, offered, areas)).toEqual({ x, y, width, height });
});
