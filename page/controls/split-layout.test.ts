import { expect, it } from "vitest";
import { layOutPanes, moveSash, type PaneRecord } from "./split-layout";

function createPanes(...panes: Array<Partial<PaneRecord>>): PaneRecord[] {
  return panes.map((pane) => ({
    id: "",
    minSize: 0,
    maxSize: 1e101,
    startSize: -1,
    currentSize: -1,
    snap: false,
    resizable: true,
    stretch: false,
    className: "",
    ...pane,
  }));
}

const sizesOf = (panes: PaneRecord[]) => panes.map((pane) => pane.currentSize);
const stretch = true;

it.each<[string, number, Array<Partial<PaneRecord>>, number[]]>([
  ["share the space", 1000, [{ stretch }, { stretch }], [500, 500]],
  ["take the rest", 1000, [{ initialSize: 300 }, { stretch, minSize: 500 }], [300, 700]],
  ["press the others", 600, [{ initialSize: 300 }, { stretch, minSize: 500 }], [100, 500]],
  [
    "press the others to their minimum",
    700,
    [
      { initialSize: 300, minSize: 100 },
      { stretch, minSize: 500 },
    ],
    [200, 500],
  ],
  ["leave what one can't take", 1000, [{ stretch, maxSize: 300 }, { stretch }], [300, 700]],
  [
    "share again in a second pass",
    1000,
    [{ stretch, maxSize: 300 }, { stretch }, { stretch, maxSize: 250 }],
    [300, 450, 250],
  ],
  ["without any stretching, share too", 1000, [{ maxSize: 200 }, {}, {}], [200, 400, 400]],
  ["start at their minimum", 500, [{ initialSize: 10, minSize: 50 }, { stretch }], [50, 450]],
  ["keep a collapsed size", 500, [{ startSize: 22 }, { stretch }], [22, 478]],
  [
    "end a share that is no whole number",
    100,
    [{ stretch }, { stretch }, { stretch }],
    [100 / 3, 100 / 3, 100 / 3],
  ],
])("stretching panes %s", (_rule, extent, descriptions, expected) => {
  const panes = createPanes(...descriptions);
  layOutPanes(panes, extent);

  expect(sizesOf(panes)).toEqual(expected.map((size) => expect.closeTo(size)));
});

it("gives a pane its size back after the container was small for a while", () => {
  const panes = createPanes({ initialSize: 300 }, { stretch, minSize: 500 });
  const sizes = [1000, 600, 550, 1000].map((extent) => {
    layOutPanes(panes, extent);
    return sizesOf(panes);
  });
  expect(sizes).toEqual([
    [300, 700],
    [100, 500],
    [50, 500],
    [300, 700],
  ]);
});

it.each([
  [300, [500, 300, 200], ["", "minimum", ""]],
  [500, [550, 300, 150], ["", "minimum", "minimum"]],
  [-150, [100, 700, 200], ["minimum", "", ""]],
  [0, [200, 600, 200], ["", "", ""]],
])("a sash moved by %i pushes through its neighbours", (movement, sizes, classNames) => {
  const panes = createPanes(
    { minSize: 100, initialSize: 200 },
    { minSize: 300, initialSize: 600, stretch },
    { minSize: 150, initialSize: 200 },
  );
  layOutPanes(panes, 1000);

  // Every movement counts from the start of the drag, wherever the pointer was in between.
  moveSash(panes, 0, 700);
  moveSash(panes, 0, movement);

  expect(sizesOf(panes)).toEqual(sizes);
  expect(panes.map((pane) => pane.className)).toEqual(classNames);
});
