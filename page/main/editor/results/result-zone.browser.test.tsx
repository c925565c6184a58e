import type { editor } from "monaco-editor";
import { expect, it } from "vitest";
import type { ExecutionContext } from "../blocks/execution-context";
import { ResultZones } from "./result-zone";

/** An editor at its start, which gathers the zones. */
function surfaceOf(shown: editor.IViewZone[]): editor.ICodeEditor {
  const accessor = { addZone: (zone: editor.IViewZone) => String(shown.push(zone)) };
  return {
    changeViewZones: (change) => change(accessor as editor.IViewZoneChangeAccessor),
    getScrollTop: () => 0,
    getTopForLineNumber: () => 0,
    getVisibleRanges: () => [],
    hasTextFocus: () => false,
    setScrollTop: () => {},
  } as Partial<editor.ICodeEditor> as editor.ICodeEditor;
}

function showResults(count: number, rowCount: number) {
  const shown: editor.IViewZone[] = [];
  const surface = surfaceOf(shown);
  const rows = Array.from({ length: rowCount });
  const blocks = Array.from({ length: count }, () => {
    const data = { sets: [{ rows: [] as unknown[], editing: undefined as unknown }], output: [] };
    return { endLine: 1, presentation: { data, sets: data.sets } };
  });
  const zones = new ResultZones(surface, () => {
    for (const [index, { isDrawn }] of [...zones].entries()) {
      blocks[index].presentation.sets[0].rows = isDrawn ? rows : [];
    }
  });
  zones.update(blocks as unknown as ExecutionContext[]);
  const drawn = () => [...zones].flatMap(({ isDrawn }, index) => (isDrawn ? index : []));
  const scrollTo = (index: number) => {
    for (const [other, { domNode, onDomNodeTop }] of shown.entries()) {
      domNode.toggleAttribute("monaco-visible-view-zone", other === index);
      onDomNodeTop!(0);
    }
  };
  return { blocks, drawn, scrollTo };
}

it("lets the rows of results go that were in view longest ago, but for those at work", () => {
  const { blocks, drawn, scrollTo } = showResults(5, 100_000);
  expect(drawn()).toEqual([]);
  for (const index of [0, 1, 2, 3]) scrollTo(index);
  expect(drawn()).toEqual([1, 2, 3]);
  blocks[1].presentation.sets[0].editing = {};
  scrollTo(4);
  expect(drawn()).toEqual([1, 2, 3, 4]);
  blocks[1].presentation.sets[0].editing = undefined;
  scrollTo(0);
  expect(drawn()).toEqual([0, 2, 3, 4]);
});

it("draws only the last ones of many small results", () => {
  const { drawn, scrollTo } = showResults(50, 5);
  for (let index = 0; index < 50; index++) scrollTo(index);
  expect(drawn()).toContain(40);
  expect(drawn()).not.toContain(10);
});

it("leaves what is below a result in place when that comes and gets lower, also at the end of the text", () => {
  const shown: editor.IViewZone[] = [];
  const topOf = (line: number) => (line === 1 ? 600 : 618 + (shown[0]?.heightInPx ?? 0));
  const end = () => topOf(2) + 18 - 300;
  let scrollTop = end();
  const accessor = {
    addZone: (zone: editor.IViewZone) => String(shown.push(zone)),
    layoutZone: () => surface.setScrollTop(Math.min(scrollTop, end())),
  };
  const surface = {
    changeViewZones: (change) => change(accessor as unknown as editor.IViewZoneChangeAccessor),
    getScrollTop: () => scrollTop,
    getTopForLineNumber: topOf,
    getVisibleRanges: () => [{ startLineNumber: 2 }],
    hasTextFocus: () => false,
    setScrollTop: (top) => {
      scrollTop = top;
    },
  } as Partial<editor.ICodeEditor> as editor.ICodeEditor;
  const presentation = {
    data: { sets: [], output: [{ content: "" }] },
    sets: [],
    currentHeight: 350,
  };
  const block = { endLine: 1, presentation } as unknown as ExecutionContext;
  const zones = new ResultZones(surface, () => {});
  zones.update([block]);
  expect(scrollTop).toBe(end());
  presentation.currentHeight = 40;
  zones.of(block)!.follow(null);
  expect(scrollTop).toBe(end());

  // An edge that is dragged moves with the pointer, and the rest with it.
  const before = scrollTop;
  zones.of(block)!.startDrag(0);
  presentation.currentHeight = 90;
  zones.of(block)!.follow(null);
  expect(scrollTop).toBe(before);
});

it("takes no more room for a short text than it needs, also before that is drawn", () => {
  const shown: editor.IViewZone[] = [];
  const surface = surfaceOf(shown);
  const outputs = ["OK", "one\ntwo\nthree", "\n".repeat(999)];
  const blocks = outputs.map((content) => {
    return { endLine: 1, presentation: { data: { sets: [], output: [{ content }] }, sets: [] } };
  });
  new ResultZones(surface, () => {}).update(blocks as unknown as ExecutionContext[]);
  expect(shown.map(({ heightInPx }) => heightInPx)).toEqual([44, 78, 368]);
});
