import { expect, test } from "vitest";
import { CommonDialogValueOption } from "../../base";
import { cellLayout, groupSections, sectionParts } from "./dialog-layout";
import type { DialogSection, DialogValue } from "./dialog-values";

const { Grouped, Hidden, NewGroup } = CommonDialogValueOption;

test("neighbours of a group share a tab view, also across a section that isn't shown", () => {
  const section = (fields: Partial<DialogSection>): DialogSection => ({ values: {}, ...fields });
  const sections = new Map([
    ["a", section({ groupName: "one" })],
    ["hidden", section({ contexts: ["advanced", "mine"] })],
    ["b", section({ groupName: "one", active: true })],
    ["c", section({})],
    ["d", section({ groupName: "one" })],
    ["e", section({ groupName: "two", contexts: ["mine"] })],
  ]);

  const groups = groupSections({ id: "", sections }, new Set(["mine"]));
  const summary = groups.map(({ activePage, pages }) => [
    pages.map(({ key }) => key).join(),
    activePage,
  ]);
  expect(summary).toEqual([
    ["a,b", "page1"],
    ["c", "page0"],
    ["d", "page0"],
    ["e", "page0"],
  ]);
});

const text = (fields: Partial<DialogValue> = {}) => ({ type: "text", ...fields }) as DialogValue;

/** Writes each cell as "title: editors", and what can be folded away in brackets. */
function cellsOf(values: Record<string, DialogValue>): string[] {
  const cell = (run: Parameters<typeof cellLayout>[0]) => {
    const layout = cellLayout(run);
    return layout && `${layout.title}: ${layout.editors.map(([key]) => key).join()}`;
  };

  return sectionParts({ values }).map((part) =>
    "run" in part ? String(cell(part.run)) : `[${part.caption}: ${part.runs.map(cell).join("; ")}]`,
  );
}

test.each([
  [
    "a group takes in what follows, up to the next group",
    {
      a: text({ caption: "A", options: [Grouped] }),
      b: text({ options: [Grouped] }),
      c: text({ options: [Grouped, NewGroup] }),
      d: text(),
    },
    ["undefined: a,b", "undefined: c", "undefined: d"],
  ],
  [
    "a value that isn't grouped starts no group",
    { a: text({ caption: "A" }), b: text({ options: [Grouped] }), c: text({ options: [Grouped] }) },
    ["A: a", "undefined: b,c"],
  ],
  [
    "a leading description becomes the title of its cell",
    {
      a: text({
        type: "description",
        caption: "When",
        options: [Grouped, NewGroup],
      } as DialogValue),
      b: text({ type: "boolean", caption: "B", options: [Grouped] } as DialogValue),
    },
    ["When: b"],
  ],
  [
    "a check box names itself; a blank caption is no title",
    { a: text({ type: "boolean", caption: "A" } as DialogValue), b: text({ caption: " " }) },
    ["undefined: a", "undefined: b"],
  ],
  [
    "hidden values take part in grouping but not in the cell",
    { a: text({ options: [Hidden, Grouped] }), b: text({ caption: "B", options: [Grouped] }) },
    ["B: b"],
  ],
  ["a cell without shown values is left out", { a: text({ options: [Hidden] }) }, ["undefined"]],
  [
    "what follows a collapsible separator can be folded away",
    {
      a: text(),
      s: { type: "separator", caption: "More", collapsible: true } as DialogValue,
      b: text(),
      c: text(),
    },
    ["undefined: a", "[More: undefined: b; undefined: c]"],
  ],
])("%s", (_name, values, expected) => {
  expect(cellsOf(values as Record<string, DialogValue>)).toEqual(expected);
});

test.each([
  [[undefined], 4],
  [[2.5], 3],
  [[0.2], 1],
  [[2, 6, undefined], 6],
])("values that span %o columns share a cell of %i", (spans, expected) => {
  const run = spans.map((horizontalSpan, index): [string, DialogValue] => [
    String(index),
    text({ horizontalSpan }),
  ]);
  expect(cellLayout(run)?.columnSpan).toBe(expected);
});
