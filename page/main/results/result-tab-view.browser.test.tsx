import { Component, type ReactNode } from "react";
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { cdp, page, userEvent } from "vitest/browser";
import { cleanup, render } from "vitest-browser-react";
import { DialogHost, Settings } from "../../app";
import { applyPageStyles } from "../../app/start/page-styles";
import {
  appParameters,
  DataType,
  defaultCellValue,
  keysAtRest,
  MessageType,
  setUi,
  type UiLayer,
  ui,
} from "../../base";
import type { ColumnInfo } from "../../controls";
import { requisitions } from "../../messaging";
import type { CommitResult } from "./apply-edits";
import { typingOver } from "./edit-questions";
import type { EditStatement } from "./edit-statements";
import type { EditingInfo } from "./editing-info";
import { type ResultOwner, ResultSet } from "./result-set";
import { ResultTabView } from "./result-tab-view";

const column = (field: string, title: string, type: DataType): ColumnInfo => ({
  field,
  title,
  dataType: { type },
  inPK: field === "0",
  nullable: true,
  autoIncrement: false,
});
const columns = [
  column("0", "id", DataType.Int),
  column("1", "name", DataType.Varchar),
  column("2", "code", DataType.Varbinary),
  column("3", "at", DataType.Time),
];
const rows = (from: number, count: number) =>
  Array.from({ length: count }, (_, index) => ({
    0: from + index,
    1: `row ${from + index}`,
    2: btoa("A"),
    3: null,
  }));

let set: ResultSet;
let draw: () => void;
const onResultPageChange = vi.fn();
let committed: EditingInfo | undefined;
const onCommitChanges = vi.fn(async (edited: ResultSet): Promise<CommitResult | undefined> => {
  committed = edited.applying;
  const changed = Array.from(committed!.rowChanges, ([id, { changes, row }]) => {
    return [id, { ...row, ...Object.fromEntries(changes) }] as const;
  });
  return { affectedRows: 1, taken: new Map(changed) };
});
const onPreviewChanges = async (): Promise<EditStatement[]> => [
  { id: "1", sql: "UPDATE a" },
  { id: "2", sql: "UPDATE b" },
];
const refusal = { id: "1", reason: "No." };

let currentSet = 1;

/** The next grid is another one. */
async function lookElsewhere() {
  for (currentSet of [0, 1]) {
    draw?.();
    await expect.poll(() => document.querySelectorAll(".resultView").length).toBe(currentSet);
  }
}

/** Draws the results, and again after each change. */
class Block extends Component {
  override componentDidMount(): void {
    draw = () => this.forceUpdate();
  }

  override render(): ReactNode {
    return (
      // What surrounds the results takes the focus from a press on a text.
      <div tabIndex={-1} style={{ display: "flex", width: 900, height: 400 }}>
        <ResultTabView
          resultSets={{ sets: [set] }}
          currentSet={currentSet}
          {...{ onCommitChanges, onPreviewChanges, onResultPageChange }}
          onSelectTab={() => {}}
          onRemoveResult={() => {}}
        />
        <DialogHost />
      </div>
    );
  }
}

beforeEach(async () => {
  vi.resetAllMocks();
  setUi({ ...ui, showInformationMessage: async () => undefined } as UiLayer);
  const owner: ResultOwner = { tabId: "test", changed: () => draw?.() };
  set = new ResultSet({ sql: "", options: {}, schema: "", repeatable: true }, owner);
  await render(<Block />);
  set.add({ rows: rows(1, 3), columns, updatable: true, fullTableName: "t" });
  set.add({ rows: rows(4, 2), hasMoreRows: true, executionInfo: { text: "OK, 5 records" } });
  await expect.element(cell("row 5")).toBeVisible();
});
afterEach(() => set.remove());

const cell = (name: string) => page.getByRole("gridcell", { name, exact: true });
const button = (name: string) => page.getByRole("button", { name, exact: true });
const texts = () =>
  [...document.querySelectorAll(".resultGrid .tabulator-row")].map(
    (row) => row.querySelectorAll(".tabulator-cell")[1].textContent,
  );

const longName = "a name that is longer than all of those before";
const hiddenPart = (name: string) => {
  const { clientWidth, scrollWidth } = cell(name).element();
  return scrollWidth - clientWidth;
};

const lastChange = () => [...set.editing!.rowChanges.values()].at(-1)!;

/** Types into the cell and leaves the editor open. */
async function type(name: string, text: string) {
  await cell(name).dblClick();
  await userEvent.keyboard(`{Control>}a{/Control}${text}`);
}

/** As the keys do. The clipboard itself belongs to all tests that run at the same time. */
function paste(text: string) {
  const keys = { key: "v", ctrlKey: true, bubbles: true };
  document.activeElement!.dispatchEvent(new KeyboardEvent("keydown", keys));
  const clipboardData = new DataTransfer();
  clipboardData.setData("text", text);
  const event = new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true });
  return document.activeElement!.dispatchEvent(event);
}

it.each([
  ["Enter", () => userEvent.keyboard("{Enter}")],
  ["the Tab key", () => userEvent.keyboard("{Tab}")],
  ["a press elsewhere", () => cell("row 4").click()],
  ["applying", () => button("Apply Changes").click()],
  ["the key for applying", () => userEvent.keyboard("{Control>}{Enter}{/Control}")],
])("records what was typed once when %s ends it", async (_, end) => {
  await type("row 2", "new");
  await end();
  const { rowChanges } = (set.editing ?? committed)!;
  const changes = new Map([["name", "new"]]);
  const row = { id: 2, name: "row 2", code: btoa("A"), at: null };
  const change = { row, rowIndex: 1, changes, added: false, deleted: false };
  expect([...rowChanges]).toEqual([["2", change]]);
  await expect.element(cell("new")).toBeVisible();
});

it("tells NULL from an empty text, also to those who can't see it", async () => {
  set.add({ rows: [{ ...rows(6, 1)[0], 1: "" }] });
  const last = ".resultGrid .tabulator-row:last-child .tabulator-cell";
  const heard = () =>
    [...document.querySelectorAll(last)].map((each) => each.ariaLabel ?? each.textContent);
  await expect.poll(heard).toEqual(["6", "", "0x41", "NULL"]);
});

it("keeps the focus in its cell while changes are applied", async () => {
  await type("row 2", "new{Control>}{Enter}{/Control}");
  await expect.element(page.getByText("1 row updated")).toBeVisible();
  await userEvent.keyboard("{ArrowDown}");
  await expect.element(cell("row 3")).toHaveFocus();

  // The key that applies would run the script, were there nothing left to apply.
  const keys: string[] = [];
  const note = ({ key }: KeyboardEvent) => keys.push(key);
  document.addEventListener("keydown", note);
  await userEvent.keyboard("{Control>}{Enter}{/Control}");
  document.removeEventListener("keydown", note);
  expect(keys).toEqual(["Control"]);
});

it("leaves changed rows where they are, with the focus, also where the query no longer finds them", async () => {
  await type("row 2", "paid{Enter}paid");
  await userEvent.keyboard("{Control>}{Enter}{/Control}");
  await expect.poll(() => onResultPageChange.mock.calls.length).toBe(1);
  // Others have moved up from the next page.
  const read = () => [...rows(1, 1), ...rows(4, 4)];
  set.add({ rows: read(), executionInfo: { text: "OK" } }, true);
  const others = ["row 4", "row 5", "row 6", "row 7"];
  await expect.poll(texts).toEqual(["row 1", "paid", "paid", ...others]);
  await userEvent.keyboard("late{Enter}next{Control>}{Enter}{/Control}");
  const changes = [...committed!.rowChanges].map(([id, change]) => [
    id,
    ...change.changes.values(),
  ]);
  expect(changes).toEqual([
    ["3", "late"],
    ["4", "next"],
  ]);
  await expect.poll(() => onResultPageChange.mock.calls.length).toBe(2);

  await button("Refresh").click();
  set.add({ rows: read(), executionInfo: { text: "OK" } }, true);
  await expect.poll(texts).toEqual(["row 1", ...others]);
});

it("leaves a row where it is that gets the key of a deleted one below it", async () => {
  const header = page.getByRole("columnheader", { name: "name" });
  await header.click();
  await header.click();
  await expect.poll(texts).toEqual(["row 5", "row 4", "row 3", "row 2", "row 1"]);
  await cell("row 1").click({ button: "right" });
  await page.getByText("Delete Row (Mark/Unmark)").click();
  await type("5", "1{Enter}{Control>}{Enter}{/Control}");
  await expect.poll(() => onResultPageChange.mock.calls.length).toBe(1);
  const read = [{ ...rows(1, 1)[0], 1: "row 5" }, ...rows(2, 3)];
  set.add({ rows: read, executionInfo: { text: "OK" } }, true);
  await set.readPackets();
  await expect.poll(texts).toEqual(["row 5", "row 4", "row 3", "row 2"]);
});

it("gives nothing that is typed to another row when that of the cell is gone, until a key leads there", async () => {
  await cell("row 2").click({ button: "right" });
  await page.getByText("Delete Row (Mark/Unmark)").click();
  await userEvent.keyboard("{Control>}{Enter}{/Control}");
  const left = ["row 1", "row 3", "row 4", "row 5"];
  await expect.poll(texts).toEqual(left);
  const told = vi.spyOn(ui, "showInformationMessage");
  await userEvent.keyboard("lost{Enter}{Tab}lost{Home}lost{End}lost{ArrowLeft}{ArrowLeft}lost");
  expect([texts(), set.editing]).toEqual([left, undefined]);
  expect(told).toHaveBeenCalledWith(expect.stringContaining("press an arrow key or click one"));
  await userEvent.keyboard("{ArrowDown}");
  await expect.element(cell("row 3")).toHaveFocus();
  // When the rows are read again, too.
  set.add({ rows: [...rows(1, 1), ...rows(4, 96)], executionInfo: { text: "OK" } }, true);
  const first = () => texts().slice(0, 3);
  await expect.poll(first).toEqual(["row 1", "row 4", "row 5"]);
  await userEvent.keyboard("lost and gone, and no row has moved{ArrowDown}mine{Enter}");
  await expect.poll(first).toEqual(["row 1", "mine", "row 5"]);
});

it("does not count as seen what others have written where the user types while changes are applied", async () => {
  const { promise, resolve } = Promise.withResolvers<CommitResult>();
  onCommitChanges.mockReturnValueOnce(promise);
  await type("row 2", "new{Control>}{Enter}{/Control}");
  set.editField(set.rows[1], "at", "10:00:00", null);
  const taken = new Map([["2", { id: 2, name: "NEW", code: btoa("B"), at: "09:00:00" }]]);
  resolve({ affectedRows: 1, taken });
  await expect.poll(() => set.isCommitting).toBe(false);
  const row = { id: 2, name: "NEW", code: btoa("B"), at: null };
  expect(lastChange()).toMatchObject({ row, changes: new Map([["at", "10:00:00"]]) });
});

it("shows a changed row once when the table has another key since", async () => {
  await type("row 2", "new{Control>}{Enter}{/Control}");
  await expect.poll(() => onResultPageChange.mock.calls.length).toBe(1);
  const keys = [columns[0], { ...columns[1], inPK: true }];
  const read = [{ 0: 2, 1: "new" }];
  set.add({ rows: read, columns: keys, executionInfo: { text: "OK" } }, true);
  await expect.poll(texts).toEqual(["new"]);
});

it("keeps the focus in a new row when others come before it", async () => {
  await type("row 2", "changed{Enter}");
  await userEvent.keyboard("{Control>}{Enter}{/Control}");
  await expect.poll(() => onResultPageChange.mock.calls.length).toBe(1);
  await button("Add New Row").click();
  set.add({ rows: rows(1, 7), executionInfo: { text: "OK" } }, true);
  await expect.poll(() => texts().length).toBe(8);
  await userEvent.keyboard("{Tab}mine{Enter}");
  const changes = [...set.editing!.rowChanges.values()];
  expect(changes.map((change) => [change.added, change.changes.get("name")])).toEqual([
    [true, "mine"],
  ]);
});

it("takes its word back that all is committed when the next changes are applied", async () => {
  let until: AbortSignal | undefined;
  const showInformationMessage: UiLayer["showInformationMessage"] = async (_, options) => {
    until = options?.until;
  };
  setUi({ ...ui, showInformationMessage });
  await type("row 2", "new{Enter}{Control>}{Enter}{/Control}");
  await expect.poll(() => until?.aborted).toBe(false);
  onCommitChanges.mockResolvedValueOnce({ affectedRows: 0, refusal });
  await type("row 1", "other{Enter}{Control>}{Enter}{/Control}");
  await expect.element(page.getByText("No.")).toBeVisible();
  expect(until?.aborted).toBe(true);
});

it("leaves a row where it is, and the focus there, when what was applied would sort it elsewhere", async () => {
  await page.getByRole("columnheader", { name: "name" }).click();
  await type("row 2", "z{Control>}{Enter}{/Control}");
  await expect.element(page.getByText("1 row updated")).toBeVisible();
  const rows = ["row 1", "z", "row 3", "row 4", "row 5"];
  await expect.poll(texts).toEqual(rows);
  await expect.element(cell("z")).toHaveFocus();
  // As the user asks for them.
  await button("Refresh").click();
  const read = await set.readPackets().then((packets) => packets.flat());
  set.add({ rows: read, executionInfo: { text: "OK" } }, true);
  await expect.poll(texts).toEqual(["row 1", "row 3", "row 4", "row 5", "z"]);
});

it("takes what is typed or pasted for the cell that has the focus, which a new row gets at once", async () => {
  await cell("row 2").click();
  await userEvent.keyboard("new{Enter}");
  await expect.element(cell("new")).toBeVisible();
  // As spreadsheets copy a cell.
  paste("whole\r\n");
  await userEvent.keyboard("{Enter}");
  expect(set.rows[2][1]).toBe("whole");
  paste('"Two ""lines"",\n""quoted"""\r\n');
  await userEvent.keyboard("{Enter}");
  expect(set.rows[3][1]).toBe('Two "lines",\n"quoted"');
  // With a picture on the clipboard the browser would delete the value.
  expect(paste("")).toBe(false);
  await userEvent.keyboard("{Escape}");
  await userEvent.keyboard("just written{Control>}a{/Control}");
  paste("wrong\r\n");
  await userEvent.keyboard("{Control>}z{/Control}{Home}");
  paste("a < b,\nand \r\n");
  await userEvent.keyboard("{Control>}z{/Control}");
  paste("a <b> &amp; \r\n");
  await userEvent.keyboard("{Enter}");
  expect(set.rows[4][1]).toBe("a <b> &amp; just written");
  await button("Add New Row").click();
  const focused = () => document.activeElement?.closest("[role=gridcell]")?.textContent;
  await expect.poll(focused).toBe("");
  await userEvent.keyboard("77{Enter}");
  await expect.element(cell("77")).toBeVisible();
  expect(lastChange().changes.get("id")).toBe(77);
  for (let count = 0; count < 2; count++) {
    (button("Add New Row").element() as HTMLElement).click();
    await new Promise(requestAnimationFrame);
  }
  const shown = document.querySelectorAll(".resultGrid .tabulator-row");
  expect([shown.length, shown[7]?.contains(document.activeElement)]).toEqual([8, true]);
});

it.each([
  ["keeps", "emptied on the way to another one", "{Delete}{Tab}", defaultCellValue],
  ["replaces", "emptied, and that is confirmed", "{Delete}{Enter}", ""],
  ["replaces", "given the same value", "open{Tab}", "open"],
])("%s the default of a cell that is %s", async (_, _how, keys, value) => {
  const state = { ...columns[1], default: "open" };
  const executionInfo = { text: "OK, 1 record" };
  set.add({ rows: rows(1, 1), columns: [columns[0], state], executionInfo }, true);
  await button("Add New Row").click();
  await cell("DEFAULT").last().dblClick();
  await userEvent.keyboard(keys);
  expect(lastChange().changes.get("name")).toBe(value);
});

// The calendar tells of no choice when the day stands there already.
it("opens a day without a default empty in a new row, so that today can be chosen", async () => {
  const day = { ...column("1", "day", DataType.Date), nullable: false };
  const executionInfo = { text: "OK, 1 record" };
  set.add({ rows: [{ 0: 1, 1: "2026-03-14" }], columns: [columns[0], day], executionInfo }, true);
  await button("Add New Row").click();
  await cell("DEFAULT").last().dblClick();
  await expect.element(page.getByLabelText("day").last()).toHaveValue("");
});

/** Rows with these values, in one column of that type behind the key. */
function showValues(type: DataType, values: unknown[], title = "value") {
  const rows = values.map((value, index) => ({ 0: 10 + index, 1: value }));
  const executionInfo = { text: `OK, ${rows.length} records` };
  set.add({ rows, columns: [columns[0], column("1", title, type)], executionInfo }, true);
}
const values = () => set.rows.map((row) => row[1]);

it("stores true, false, yes, no or a number that is written into a cell for either, and nothing else", async () => {
  showValues(DataType.Boolean, [1, 0, null, 1, 1]);
  await cell("10").click();
  await userEvent.keyboard("{ArrowRight}no{ArrowDown}t{ArrowDown}YES{ArrowDown}-12{ArrowDown}");
  await userEvent.keyboard("not{ArrowDown}");
  await expect.element(page.getByRole("alert")).toBeVisible();
  await userEvent.keyboard("{Escape}");
  await expect.poll(values).toEqual([0, 1, 1, -12, 1]);
  paste("0");
  await userEvent.keyboard("{Enter}");
  await expect.poll(values).toEqual([0, 1, 1, -12, 0]);
});

it.each<[string, DataType, unknown, string, unknown]>([
  ["text", DataType.Varchar, "old", "new", "new"],
  ["number", DataType.Int, 1, "77", 77],
  ["amount", DataType.Decimal, "1.50", "7.25", "7.25"],
  ["truth", DataType.Boolean, 1, "false", 0],
  ["day", DataType.Date, "2026-03-14", "20270615", "2027-06-15"],
  ["time", DataType.Time, "10:00:00", "8{Shift>}:{/Shift}15{Backspace}0", "08:10"],
  [
    "moment",
    DataType.DateTime,
    "2026-03-14 10:00:00",
    "20270615 8{Shift>}:{/Shift}15",
    "2027-06-15 08:15",
  ],
  ["row of bytes", DataType.Varbinary, "QQ==", "0x42", "Qg=="],
])(
  "writes a %s that is typed into its own cell, whatever key ends it, also when that was opened",
  async (_, type, former, typed, value) => {
    const pair = [column("1", "a", type), column("2", "b", type)];
    const rows = [10, 11, 12, 13].map((id) => ({ 0: id, 1: former, 2: former }));
    set.add(
      { rows, columns: [columns[0], ...pair], executionInfo: { text: "OK, 4 records" } },
      true,
    );
    await cell("10").click();
    await userEvent.keyboard(
      `{ArrowRight}{Enter}${typed}{ArrowDown}${typed}{Enter}{Enter}${typed}{Escape}{ArrowDown}` +
        `${typed}{Tab}${typed}{ArrowUp}${typed}{Shift>}{Tab}{/Shift}{Enter}`,
    );
    await expect
      .poll(() => set.rows.map((row) => [row[1], row[2]]))
      .toEqual([
        [value, former],
        [value, former],
        [former, value],
        [value, value],
      ]);
  },
);

it.each<[string, DataType, unknown, string, unknown]>([
  ["text", DataType.Varchar, "old", "{End}er", "older"],
  ["number", DataType.Int, 1, "{ArrowUp}{ArrowUp}", 3],
  ["amount", DataType.Decimal, "1.50", "{End}5", "1.505"],
  ["truth", DataType.Boolean, 1, "{ArrowDown}", 0],
  ["day", DataType.Date, "2026-03-14", "{ArrowRight}{ArrowUp}", "2026-03-15"],
  ["day long ago", DataType.Date, "0940-01-03", "{End}{Backspace}4", "0940-01-04"],
  ["time", DataType.Time, "10:00:00", "{ArrowRight}15", "10:15:00"],
  ["row of bytes", DataType.Varbinary, "QQ==", "{End}42", "QUI="],
])(
  "opens a %s in its control, for those who begin with the keys of this",
  async (_, type, former, keys, value) => {
    showValues(type, [former]);
    await cell("10").click();
    await userEvent.keyboard(`{ArrowRight}{Enter}${keys}{Escape}`);
    expect(values()).toEqual([former]);
    await userEvent.keyboard(`{Enter}${keys}{Enter}`);
    expect(values()).toEqual([value]);
  },
);

it.each<[string, DataType, unknown, string, unknown]>([
  ["text", DataType.Varchar, "two\nold", "{ArrowRight}{F2}er{ArrowLeft}s", "two\noldesr"],
  ["text that Tab has led to", DataType.Varchar, "old", "{Enter}{Tab}{F2}er", "older"],
  ["number", DataType.Int, 1, "{ArrowRight}{F2}5", 15],
  ["day", DataType.Date, "2026-03-14", "{ArrowRight}{F2}{Backspace}5", "2026-03-15"],
])("goes on behind a %s by F2", async (_, type, former, keys, value) => {
  showValues(type, [former]);
  await cell("10").click();
  await userEvent.keyboard(`${keys}{Enter}`);
  expect(values()).toEqual([value]);
});

it("writes a date into a file as the others of its column are, also after Refresh", async () => {
  const executionInfo = { text: "OK, 3 records" };
  const day = column("1", "day", DataType.Text);
  const days = ["2025-01-02", null, "3 days later"];
  const rows = () => days.map((value, index) => ({ 0: 10 + index, 1: value }));
  set.add(
    { rows: rows(), columns: [columns[0], { ...day, declaredType: "DATE" }], executionInfo },
    true,
  );
  set.add({ rows: rows(), columns: [columns[0], day], executionInfo }, true);
  await cell("NULL").click();
  await userEvent.keyboard(`${new Date(2025, 0, 3).toLocaleDateString()}{Enter}`);
  // What was changed back is no date that is refused.
  await userEvent.keyboard("{F2}x{Backspace}{Enter}");
  expect([values(), set.editing?.rowChanges.size]).toEqual([
    ["2025-01-02", "2025-01-03", "3 days later"],
    1,
  ]);
  await expect.element(page.getByRole("alert")).not.toBeInTheDocument();
});

it("goes a row down by Enter, whether a cell was typed into or opened", async () => {
  showValues(DataType.Int, [1, 2, 3]);
  await cell("10").click();
  await userEvent.keyboard("{ArrowRight}{Enter}{End}0{Enter}{Enter}{End}5{Enter}7{Enter}");
  await expect.poll(values).toEqual([10, 25, 7]);
});

it.each([
  ["half of its parts", null, "{ArrowUp}"],
  ["the year 27", "2026-03-14", "{ArrowRight}{ArrowRight}27"],
])("refuses a date with %s in its control", async (_, former, typed) => {
  showValues(DataType.Date, [former]);
  await cell("10").click();
  await userEvent.keyboard(`{ArrowRight}{Enter}${typed}{Enter}`);
  await expect.element(page.getByRole("alert")).toHaveTextContent("Parts of the date or time");
  await userEvent.keyboard("{Escape}");
  expect(values()).toEqual([former]);
});

it("writes over the value that Tab has led to also after a look into another window", async () => {
  await type("row 2", "new{Shift>}{Tab}{/Shift}");
  // As the browser tells it when the window has the keys again.
  document.activeElement!.dispatchEvent(new FocusEvent("focusin", { bubbles: true }));
  await userEvent.keyboard("27{Enter}");
  expect(set.rows[1][0]).toBe(27);
});

it("takes a text by an arrow key, unless the user has gone into it", async () => {
  showValues(DataType.Varchar, ["one", "two", "three", "four"]);
  await cell("one").click();
  const lineBreak = "{Shift>}{Enter}{/Shift}";
  await userEvent.keyboard(`a${lineBreak}b{ArrowDown}c{ArrowLeft}{ArrowRight}{ArrowDown}`);
  await userEvent.keyboard("13{Home}{ArrowRight}2{ArrowLeft}{ArrowLeft}0{Enter}");
  await userEvent.keyboard("ac");
  await page.getByText("ac", { exact: true }).click({ position: { x: 2, y: 8 } });
  await userEvent.keyboard("{ArrowRight}b{Enter}");
  expect(values()).toEqual(["a\nb", "c", "0123", "abc"]);
});

it("keeps what stands in a cell when nothing was written there after all", async () => {
  showValues(DataType.Varchar, [null, "two\n", "three"]);
  await cell("NULL").click();
  await userEvent.keyboard("a{Backspace}{Backspace}{Backspace}{ArrowDown}b{Backspace}{Escape}");
  await userEvent.keyboard("{ArrowLeft}11{Tab}{ArrowDown}{ArrowLeft}12{Tab}{End}s{Tab}");
  expect(values()).toEqual([null, "two\n", "threes"]);
  // Behind its last line.
  await cell("11").click();
  await userEvent.keyboard("11{Tab}{End}{Backspace}{Enter}{ArrowUp}{ArrowUp}c{Backspace}{Enter}");
  expect(values()).toEqual(["", "two", "threes"]);
});

it("takes the first letter from an input method, and goes on in the same field", async () => {
  const compose = (text: string) =>
    cdp().send("Input.imeSetComposition", { text, selectionStart: 1, selectionEnd: 1 });
  await cell("row 2").click();
  // Each syllable begins before the browser has heard that the last one stands.
  for (const text of ["ㅎ", "하", "한"]) await compose(text);
  const enter = { key: "Enter", keyCode: 229, isComposing: true, bubbles: true };
  document.activeElement!.dispatchEvent(new KeyboardEvent("keydown", enter));
  expect(set.rows[1][1]).toBe("row 2");
  // Some take their text back before they write it.
  await compose("");
  await cdp().send("Input.insertText", { text: "한" });
  await compose("글");
  await cdp().send("Input.insertText", { text: "글" });
  await userEvent.keyboard("{Shift>}{Enter}{/Shift}1{Enter}");
  await expect.poll(() => set.rows[1][1]).toBe("한글\n1");
  await userEvent.keyboard("{Backspace}");
  await expect.element(cell("row 3")).toHaveFocus();

  // Given up, and then a text that comes at once, as from a list of signs.
  await compose("x");
  expect(document.querySelector(".writtenText")!.textContent).toBe("x");
  await compose("");
  await cell("row 4").click();
  await cell("row 3").click();
  await cdp().send("Input.insertText", { text: "é" });
  await userEvent.keyboard("t{ArrowDown}");
  await compose("á");
  await cdp().send("Input.insertText", { text: "á" });
  await userEvent.keyboard("n{ArrowDown}b{Enter}");
  await expect.poll(texts).toEqual(["row 1", "한글 1", "ét", "án", "b"]);

  await userEvent.keyboard("{ArrowUp}{ArrowUp}{ArrowUp}{Enter}");
  await compose("é");
  await cdp().send("Input.insertText", { text: "é" });
  await userEvent.keyboard("s{ArrowDown}c{Enter}");
  await expect.poll(texts).toEqual(["row 1", "한글 1", "és", "c", "b"]);

  // An accent that has found no letter.
  await compose("´");
  await userEvent.keyboard("{Tab}42{Enter}");
  await expect.poll(() => set.rows[4]).toMatchObject({ 1: "´", 2: btoa("B") });
});

it("shows a text in one line while it is typed, beside the headers of its columns", async () => {
  await type("row 2", "some more words than there were");
  const field = document.querySelector<HTMLElement>(".writtenText")!;
  expect(field.offsetHeight).toBeLessThan(30);
  const area = document.querySelector(".resultGrid .tabulator-tableholder")!;
  expect(area.scrollWidth).toBe(area.clientWidth);
});

it("shows all lines of a text that is opened in the last row", async () => {
  set.add({ rows: [...rows(6, 20), { ...rows(26, 1)[0], 1: "line\n".repeat(7) }] });
  await cell("26").click();
  await userEvent.keyboard("{ArrowRight}{Enter}");
  const [area, field] = [".resultGrid .tabulator-tableholder", ".writtenText"].map((name) =>
    document.querySelector(name)!.getBoundingClientRect(),
  );
  expect(field.height).toBeGreaterThan(100);
  expect(field.bottom).toBeLessThanOrEqual(area.bottom);
});

it.each([
  ["שלום, 12.", false],
  ['{"שם": 12}', true],
  ["/שם/a.txt", true],
])("reads %s from the side where it begins, also in its field", async (text, isFromLeft) => {
  set.add({ rows: [{ ...rows(6, 1)[0], 1: text }] });
  await cell(text).click();
  const { firstChild } = cell(text).element();
  const placeOf = (index: number) => {
    const range = new Range();
    range.setStart(firstChild!, index);
    range.setEnd(firstChild!, index + 1);
    return range.getBoundingClientRect().left;
  };
  expect(placeOf(0) < placeOf(text.length - 1)).toBe(isFromLeft);
  await userEvent.keyboard("{Enter}");
  const field = document.querySelector(".writtenText")!;
  expect(getComputedStyle(field).unicodeBidi).toBe(isFromLeft ? "normal" : "plaintext");
});

it("takes a text whole that becomes larger than the grid while it is typed", async () => {
  const place = document.querySelector<HTMLElement>(".resultHost")!.parentElement!;
  Object.assign(place.style, { width: "300px", height: "130px" });
  const words = "some more words ";
  await type("row 2", words);
  // Key by key, all of it would take a busy machine ten seconds.
  document.execCommand("insertText", false, words.repeat(18));
  await userEvent.keyboard(`${words}{Enter}`);
  await expect.poll(() => set.rows[1][1]).toBe(words.repeat(20));
});

it("selects the cell to which a press leads out of a field, and gives it the focus", async () => {
  await type("row 3", "typed");
  const next = cell("NULL").nth(2);
  await next.click();
  expect(document.querySelector(".tabulator-selected")?.contains(next.element())).toBe(true);
  expect(document.activeElement).toBe(next.element());
});

it("begins a new row behind its number, with room for the texts of a new table", async () => {
  const id = { ...columns[0], autoIncrement: true, default: null };
  const names = [id, column("1", "n", DataType.Varchar)];
  set.add({ rows: [], columns: names, executionInfo: { text: "OK" } }, true);
  await button("Add New Row").click();
  await expect.poll(() => document.activeElement?.ariaLabel).toBe("DEFAULT");
  await userEvent.keyboard("Sabine-Katharina{Enter}");
  const { clientWidth, scrollWidth } = cell("Sabine-Katharina").element();
  expect(scrollWidth).toBe(clientWidth);
});

it("goes on in the next field also where the grid has to scroll far for it", async () => {
  const place = document.querySelector<HTMLElement>(".resultHost")!.parentElement!;
  place.style.width = "300px";
  await type("row 2", `${"long ".repeat(30)}{Tab}`);
  // The grid hears of it with the next frame.
  for (let frame = 0; frame < 2; frame++) await new Promise(requestAnimationFrame);
  await userEvent.keyboard("42{Enter}");
  expect(set.rows[1][2]).toBe(btoa("B"));
});

it("takes what is typed after a way to cells far beside the view, also in a new row", async () => {
  const wide = Array.from({ length: 60 }, (_, index) => {
    return column(`${index}`, `c${index}`, DataType.Varchar);
  });
  const wideRow = (row: number) => {
    return Object.fromEntries(wide.map(({ field }) => [field, `row ${row}, ${field}`]));
  };
  set.add({ rows: [wideRow(1), wideRow(2)], columns: wide, executionInfo: { text: "OK" } }, true);
  await cell("row 1, 1").click();
  await userEvent.keyboard("{End}last{Tab}first{Shift>}{Tab}{/Shift}again{Enter}");
  await button("Add New Row").click();
  await expect.poll(() => document.activeElement?.ariaLabel).toBe("DEFAULT");
  await userEvent.keyboard("new{Enter}");
  const typed = [set.rows[0][59], set.rows[1][0], lastChange().changes.get("c0")];
  expect(typed).toEqual(["again", "first", "new"]);
});

it("types into a cell that was scrolled out of view, and keeps a text there that it refuses", async () => {
  set.add({ rows: rows(6, 95) });
  const area = document.querySelector(".resultGrid .tabulator-tableholder")!;
  const scrollAway = () => {
    area.scrollTop = 1500;
    return area.scrollTop;
  };
  await cell("1").click();
  await expect.poll(scrollAway).toBe(1500);
  await expect.element(cell("row 66")).toBeVisible();
  await userEvent.keyboard("77{Enter}");
  expect([set.rows[0][0], area.scrollTop]).toEqual([77, 0]);
  await userEvent.keyboard("{ArrowUp}12a");
  scrollAway();
  await expect.element(page.getByRole("alert")).toBeVisible();
  await userEvent.keyboard("{Backspace}{Enter}");
  expect([set.rows[0][0], area.scrollTop]).toEqual([12, 0]);
});

it("types nothing over the last row below it, and leads behind its last value to new rows by Tab", async () => {
  await cell("row 5").click();
  await userEvent.keyboard("a{ArrowDown}b{ArrowDown}c{ArrowUp}");
  await expect.element(cell("a")).toHaveFocus();
  await userEvent.keyboard("a{Enter}b{ArrowRight}{ArrowRight}8{Shift>}:{/Shift}15{Tab}");
  await expect.element(button("Add New Row")).toHaveFocus();
  expect(set.rows[4]).toMatchObject({ 1: "a", 3: "08:15" });
  await userEvent.keyboard("67{Tab}b c{Enter}");
  expect(set.rows.slice(5)).toMatchObject([{ 0: 67, 1: "b c" }]);
});

it("fills in a new row like a form, also once it is applied, until another one is last", async () => {
  await button("Add New Row").click();
  await userEvent.keyboard("6{Enter}{Tab}mine{Enter}{Control>}{Enter}{/Control}");
  await expect.poll(() => onResultPageChange.mock.calls.length).toBe(1);
  const read = [...rows(1, 5), { ...rows(6, 1)[0], 1: "mine" }];
  set.add({ rows: read, executionInfo: { text: "OK" } }, true);
  await set.readPackets();
  await userEvent.keyboard("{Home}{ArrowRight}ours{Enter}");
  await expect.poll(texts).toEqual(["row 1", "row 2", "row 3", "row 4", "row 5", "ours"]);
  set.add({ rows: rows(7, 1) });
  await expect.poll(texts).toHaveLength(7);
  await userEvent.keyboard("{Home}77{Enter}");
  expect([...lastChange().changes]).toEqual([["name", "ours"]]);
});

it("opens a text of many lines in a dialog", async () => {
  const [first, second] = rows(1, 2);
  const text = "line\n".repeat(2000);
  set.add({ rows: [{ ...first, 1: text }, second], executionInfo: { text: "OK" } }, true);
  await userEvent.dblClick(page.getByRole("gridcell", { name: /^line/ }));
  await expect.element(page.getByRole("dialog").getByLabelText("Value")).toHaveValue(text);
  await userEvent.keyboard("{Escape}");
});

it("loses no key that comes right behind the one that ends an edit", async () => {
  await type("row 2", "new");
  const enter = { key: "Enter", bubbles: true, cancelable: true };
  document.activeElement!.dispatchEvent(new KeyboardEvent("keydown", enter));
  expect(document.activeElement).toHaveTextContent(/^row 3$/);
});

it("edits the row that is seen when the rows are sorted, and gives new grids the same look", async () => {
  const header = page.getByRole("columnheader", { name: "name" });
  const headers = () => document.querySelectorAll(".resultGrid [role=columnheader]");
  const widths = () => Array.from(headers(), ({ clientWidth }) => clientWidth);
  const [, formerWidth] = widths();
  for (const [index, change] of [99, -9].entries()) {
    const edge = document.querySelectorAll(".resultGrid .tabulator-col-resize-handle")[
      1 + 2 * index
    ];
    for (const [event, clientX] of Object.entries({
      mousedown: 0,
      mousemove: change,
      mouseup: change,
    })) {
      edge.dispatchEvent(new MouseEvent(event, { bubbles: true, clientX }));
    }
  }
  const chosen = widths();
  expect(chosen[1]).toBe(formerWidth + 99);
  await header.click();
  await header.click();
  await expect.poll(texts).toEqual(["row 5", "row 4", "row 3", "row 2", "row 1"]);
  const typed = "new".repeat(30);
  await type("row 4", `${typed}{Enter}`);
  expect([...set.editing!.rowChanges.keys()]).toEqual(["4"]);

  await page.getByRole("radio", { name: "Preview Changes as SQL" }).click();
  await page.getByRole("radio", { name: "Data Grid" }).click();
  await expect.poll(texts).toEqual(["row 5", typed, "row 3", "row 2", "row 1"]);
  expect(widths()).toEqual(chosen);
});

it.each([
  ["upwards", 1],
  ["downwards", 2],
])("adds row after row behind those that are sorted %s", async (_, clicks) => {
  const header = page.getByRole("columnheader", { name: "name" });
  for (let click = 0; click < clicks; click++) await header.click();
  const sorted = clicks === 1 ? [1, 2, 3, 4, 5] : [5, 4, 3, 2, 1];
  await expect.poll(texts).toEqual(sorted.map((each) => `row ${each}`));
  await button("Add New Row").click();
  await userEvent.keyboard("7{Tab}row 2b{Tab}{Tab}{Tab}{Enter}");
  await userEvent.keyboard("2{Tab}row 3b{Enter}");
  await page.getByRole("radio", { name: "Preview Changes as SQL" }).click();
  await page.getByRole("radio", { name: "Data Grid" }).click();
  const all = [...sorted.map((each) => `row ${each}`), "row 2b", "row 3b"];
  await expect.poll(texts).toEqual(all);
});

it("leaves a row where it is when its new key is that of another one, and when that is taken back", async () => {
  await type("2", "4{Enter}");
  await page.getByRole("radio", { name: "Preview Changes as SQL" }).click();
  await page.getByRole("radio", { name: "Data Grid" }).click();
  const asBefore = [1, 2, 3, 4, 5].map((each) => `row ${each}`);
  await expect.poll(texts).toEqual(asBefore);
  await set.discardEdits();
  await expect.element(cell("2")).toBeVisible();
  expect(texts()).toEqual(asBefore);
});

it("tells who types into rows from a file that these have to be refreshed first", async () => {
  Object.assign(set, { isFromFile: true, updatable: false });
  const told = vi.spyOn(ui, "showInformationMessage");
  await cell("row 2").click();
  await userEvent.keyboard("two");
  expect(told.mock.calls).toEqual([[expect.stringContaining("Refresh them")]]);
  await expect.element(cell("row 2")).toBeVisible();
});

it("shows what the table has made of a row, also when that is not read again", async () => {
  onCommitChanges.mockResolvedValueOnce({
    affectedRows: 1,
    taken: new Map([["2", { name: "TWO" }]]),
  });
  await type("row 2", "two{Enter}{Control>}{Enter}{/Control}");
  await expect.element(cell("TWO")).toBeVisible();
});

it("leaves new rows last when they are applied, until the user sorts again", async () => {
  await page.getByRole("columnheader", { name: "name" }).click();
  for (const name of ["row 2b", "row 4b", "row 3b"]) {
    await button("Add New Row").click();
    await userEvent.keyboard(`{Tab}${name}{Enter}`);
  }
  const added = [...set.editing!.rowChanges.keys()];
  const numbers = new Map(added.map((id, index) => [id, { id: 6 + index }]));
  onCommitChanges.mockResolvedValueOnce({ affectedRows: 3, taken: numbers });
  await userEvent.keyboard("{ArrowUp}{Control>}{Enter}{/Control}");
  await expect.element(page.getByText("3 rows updated")).toBeVisible();
  // The server has an order of its own.
  const read = (await set.readPackets()).flat().reverse();
  set.add({ rows: read.slice(0, 4) }, true);
  set.add({ rows: read.slice(4), executionInfo: { text: "OK" } });
  const asTyped = ["1", "2", "3", "4", "5", "2b", "4b", "3b"].map((each) => `row ${each}`);
  await expect.poll(texts).toEqual(asTyped);
  await expect.element(cell("row 3b")).toHaveFocus();
  const header = page.getByRole("columnheader", { name: "name" });
  for (let click = 0; click < 3; click++) await header.click();
  await expect.poll(texts).toEqual(asTyped.toSorted());
});

it("leaves rows where they are that have bytes as keys", async () => {
  const keyed = rows(1, 5).map((row) => ({ ...row, 0: Uint8Array.of(0, row[0]).buffer }));
  set.add({ rows: keyed, executionInfo: { text: "OK" } }, true);
  await expect.poll(() => set.rows[0]?.[0]).toBeInstanceOf(ArrayBuffer);
  set.grid!.keepPlaces();
  const read = keyed.map((row) => ({ ...row, 1: `new ${row[1]}` })).reverse();
  set.add({ rows: read, executionInfo: { text: "OK" } }, true);
  await expect.poll(texts).toEqual([1, 2, 3, 4, 5].map((each) => `new row ${each}`));
});

it("leaves rows where they are whose keys come back in another form, and new ones last", async () => {
  await cell("row 2").click({ button: "right" });
  await page.getByText("Delete Row (Mark/Unmark)").click();
  await type("3", "7{Enter}");
  await button("Add New Row").click();
  const taken = new Map([["3", { id: "7.00" }]]);
  onCommitChanges.mockResolvedValueOnce({ affectedRows: 3, taken });
  await userEvent.keyboard("{Tab}row 6{Enter}{Control>}{Enter}{/Control}");
  await expect.poll(() => onResultPageChange.mock.calls.length).toBe(1);
  const [first, third, ...others] = (await set.readPackets()).flat();
  const last = { ...others.pop(), 0: "made up by the server" };
  const read = [first, { ...third, 0: "7.00" }, ...others, last];
  set.add({ rows: read, executionInfo: { text: "OK" } }, true);
  await expect.poll(() => set.rows.at(-1)?.[0]).toBe(last[0]);
  expect(texts()).toEqual([1, 3, 4, 5, 6].map((each) => `row ${each}`));
});

// In a table without keys it would not be found again by the values that it seems to have.
it("begins a new row as before while the catalogue is asked for the columns of rows that were read again", async () => {
  const others = columns.map((each) => ({ ...each, nullable: false }));
  set.add({ rows: rows(1, 1), columns: others, executionInfo: { text: "OK" } }, true);
  await expect.poll(texts).toEqual(["row 1"]);
  expect(set.addRow()[1]).toBeNull();
});

it("keeps what is typed into new rows while they are applied", async () => {
  const { promise, resolve } = Promise.withResolvers<CommitResult>();
  onCommitChanges.mockReturnValueOnce(promise);
  for (const name of ["row 6", "row 7"]) {
    await button("Add New Row").click();
    await userEvent.keyboard(`{Tab}${name}{Enter}`);
  }
  await userEvent.keyboard("{Control>}{Enter}{/Control}{ArrowUp}more{Enter}");
  const added = [...set.applying!.rowChanges.keys()];
  const numbers = new Map(added.map((id, index) => [id, { id: 6 + index }]));
  resolve({ affectedRows: 2, taken: numbers });
  const change = { changes: new Map([["name", "more"]]), added: false, deleted: false };
  await expect
    .poll(() => [...(set.editing?.rowChanges ?? [])])
    .toMatchObject([["7", { ...change, row: { id: 7, name: "row 7" } }]]);
  await expect.poll(texts).toEqual([1, 2, 3, 4, 5, 6].map((each) => `row ${each}`).concat("more"));
});

it.each([
  ["keys", () => userEvent.keyboard("{Tab}{Tab}{Tab}{Enter}")],
  ["the pointer", () => button("Add New Row").click()],
])("adds a row by %s while others are applied, which goes with the next ones", async (_, add) => {
  const { promise, resolve } = Promise.withResolvers<CommitResult>();
  onCommitChanges.mockReturnValueOnce(promise);
  await type("row 5", "last{Enter}{Control>}{Enter}{/Control}");
  await add();
  await userEvent.keyboard("7{Tab}ne");
  resolve({ affectedRows: 1 });
  await userEvent.keyboard("xt{Enter}");
  await expect.poll(() => onResultPageChange.mock.calls.length).toBe(1);

  set.add({ rows: (await set.readPackets()).flat(), executionInfo: { text: "OK" } }, true);
  await expect.poll(texts).toEqual(["row 1", "row 2", "row 3", "row 4", "last", "next"]);
  await userEvent.keyboard("{ArrowUp}{Backspace}last{Enter}{Control>}{Enter}{/Control}");
  const added = [...committed!.rowChanges.values()].map(({ changes }) => changes.get("name"));
  expect(added).toEqual(["last"]);
});

it("applies a row as soon as the former ones are there, which wait for what is typed into it", async () => {
  const { promise, resolve } = Promise.withResolvers<CommitResult>();
  onCommitChanges.mockReturnValueOnce(promise);
  await type("row 5", "last{Enter}{Control>}{Enter}{/Control}");
  await button("Add New Row").click();
  await userEvent.keyboard("7{Tab}ne");
  resolve({ affectedRows: 1 });
  await expect.poll(() => set.isCommitting).toBe(false);
  await userEvent.keyboard("xt{Control>}{Enter}{/Control}");
  // This one has only been begun.
  set.addRow();
  const applied = () =>
    [...(committed?.rowChanges.values() ?? [])].map(({ changes }) => changes.get("name"));
  await expect.poll(applied).toEqual(["next"]);
});

it("shows why changes were refused when the text is finished that is typed by then", async () => {
  const { promise, resolve } = Promise.withResolvers<CommitResult>();
  onCommitChanges.mockReturnValueOnce(promise);
  await type("row 1", "last{Enter}{Control>}{Enter}{/Control}");
  await button("Add New Row").click();
  await userEvent.keyboard("7{Tab}ne");
  resolve({ affectedRows: 0, refusal });
  await userEvent.keyboard("xt{Enter}");
  await expect.element(page.getByText("No.")).toBeVisible();
  expect([...lastChange().changes.values()].slice(0, 2)).toEqual([7, "next"]);
});

it.each([
  ["a value", "7{Enter}8{Enter}", { 1: "one", 3: "7", 4: "8" }],
  ["an arrow", "{ArrowDown}7{Enter}", { 1: "one", 4: "7" }],
])(
  "goes on in the rows by %s when it shows over them why a change was refused",
  async (_, keys, typed) => {
    onCommitChanges.mockResolvedValueOnce({ affectedRows: 0, refusal });
    await type("row 1", "one{Enter}{ArrowDown}{Control>}{Enter}{/Control}");
    await expect.element(page.getByText("No.")).toBeVisible();
    // The rows are drawn anew behind the statements.
    document.querySelector<HTMLElement>("[style*='900px']")!.style.width = "700px";
    await new Promise((resolve) => setTimeout(resolve, 300));
    await userEvent.keyboard(keys);
    await expect.element(page.getByText("No.")).not.toBeInTheDocument();
    const changes = Array.from(set.editing!.rowChanges, ([id, each]) => [
      id,
      each.changes.get("name"),
    ]);
    expect(Object.fromEntries(changes)).toEqual(typed);
  },
);

it("says aloud why a change was refused, and leads there by Tab after a look elsewhere", async () => {
  onCommitChanges.mockResolvedValueOnce({ affectedRows: 0, refusal });
  await type("row 1", "new{Enter}{Control>}{Enter}{/Control}");
  await expect.element(page.getByRole("alert")).toHaveTextContent("No.");
  await cleanup();
  await render(<Block />);
  await expect.element(page.getByRole("alert")).toBeVisible();
  document.querySelector<HTMLElement>(".resultHost")!.focus();
  await userEvent.keyboard("{Tab}");
  await expect.element(page.getByRole("link").first()).toHaveFocus();
});

it("applies once more, or discards, what was refused before it shows why", async () => {
  onCommitChanges.mockResolvedValue({ affectedRows: 0, refusal });
  await type("row 1", "new{Enter}{Control>}{Enter}{/Control}");
  await userEvent.keyboard("{Control>}{Enter}{/Control}");
  await expect.poll(() => onCommitChanges.mock.calls.length).toBe(2);
  await button("Discard Changes").click();
  await typingOver(set);
  await expect.element(cell("row 1")).toBeVisible();
  expect(set.editing).toBeUndefined();
});

it("shows the last row again, where the list was at its end, after a look at the statements", async () => {
  set.add({ rows: rows(6, 30), executionInfo: { text: "OK" } });
  await expect.poll(() => set.rows.length).toBe(35);
  await button("Add New Row").click();
  await userEvent.keyboard("36{Enter}");
  await page.getByRole("radio", { name: "Preview Changes as SQL" }).click();
  await page.getByRole("radio", { name: "Data Grid" }).click();
  await expect.element(cell("36")).toBeInTheDocument();
  const { clientHeight, scrollHeight, scrollTop } = document.querySelector(
    ".resultGrid .tabulator-tableholder",
  )!;
  expect(scrollTop + clientHeight).toBeCloseTo(scrollHeight, 0);
});

it.each([
  ["a click", () => page.getByText("UPDATE a").click()],
  ["a key", () => userEvent.keyboard("{Shift>}{Tab}{Tab}{/Shift}{Enter}")],
])("leads by %s from a statement to the value that it changes", async (_, choose) => {
  await type("row 1", "new{Enter}");
  await page.getByRole("radio", { name: "Preview Changes as SQL" }).click();
  await expect.element(page.getByText("UPDATE a")).toBeVisible();
  await choose();
  await expect.element(cell("new")).toHaveFocus();
});

it("leads from the output back to the result that was maximized", async () => {
  const onSelectTab = vi.fn();
  await render(
    <ResultTabView
      resultSets={{ output: [{ content: "printed" }], sets: [set] }}
      currentSet={0}
      toggleOptions={{
        showMaximizeButton: "statusBar",
        showMaximized: true,
        handleResultToggle: () => {},
      }}
      {...{ onCommitChanges, onPreviewChanges, onResultPageChange, onSelectTab }}
      onRemoveResult={() => {}}
    />,
  );
  await page.getByRole("tab", { name: "Result #1" }).click();
  expect(onSelectTab).toHaveBeenCalledWith(1);
});

it("goes on showing why a change was refused when the keys that applied it are let go", async () => {
  onCommitChanges.mockResolvedValueOnce({ affectedRows: 0, refusal });
  await type("row 1", "new{Enter}{Control>}{Enter>}");
  await expect.element(page.getByText("No.")).toBeVisible();
  await userEvent.keyboard("{/Enter}{/Control}");
  await expect.element(page.getByText("No.")).toBeVisible();
  // From the tools, too, they apply it.
  await page.getByRole("radio", { name: "Data Grid" }).click();
  await expect.element(page.getByRole("radio", { name: "Data Grid" })).toHaveFocus();
  await userEvent.keyboard("{Control>}{Enter}{/Control}");
  await expect.element(cell("new")).toBeVisible();
  expect(onCommitChanges).toHaveBeenCalledTimes(2);
  await expect.poll(() => set.editing).toBeUndefined();
  // Pressed once too often, the window would run the whole script again.
  const keys: string[] = [];
  const hear = ({ defaultPrevented, key }: KeyboardEvent) => defaultPrevented || keys.push(key);
  window.addEventListener("keydown", hear);
  await userEvent.keyboard("{Control>}{Enter}{/Control}");
  // Nor where nothing can be changed, or by the key that breaks a line in spreadsheets.
  set.updatable = false;
  await userEvent.keyboard("{Control>}{Enter}{/Control}{Alt>}{Enter}{/Alt}");
  await userEvent.click(document.querySelector(".resultStatus")!, { position: { x: 4, y: 4 } });
  await userEvent.keyboard("{Control>}{Enter}{/Control}");
  window.removeEventListener("keydown", hear);
  expect(keys).toEqual(["Control", "Control", "Alt", "Control"]);
});

it("applies nothing while a value is typed in its dialog: one would take that for applied, too", async () => {
  await type("row 1", "new{Enter}");
  await cell("row 2").click({ button: "right" });
  await page.getByRole("menuitem", { name: "Open Value in Editor" }).click();
  await expect.element(page.getByRole("textbox", { name: "Value" })).toHaveFocus();
  await userEvent.keyboard("{Control>}a{/Control}more{Control>}{Enter}{/Control}");
  await button("OK").click();
  await expect.element(cell("more")).toBeVisible();
  expect(onCommitChanges).not.toHaveBeenCalled();
});

it("tells why a value from its dialog is not taken", async () => {
  const tell = vi.spyOn(ui, "showErrorMessage");
  showValues(DataType.Int, [null]);
  await cell("NULL").click({ button: "right" });
  await page.getByRole("menuitem", { name: "Open Value in Editor" }).click();
  await expect.element(page.getByRole("textbox", { name: "Value" })).toHaveFocus();
  await userEvent.keyboard("many");
  await button("OK").click();
  await expect.poll(() => tell.mock.calls).toEqual([["Type a number, as in 1234.5."]]);
});

it("leaves all that was typed in its rows, whatever comes, and marks what is not applied", async () => {
  const shown = () => [texts(), document.querySelector(".resultGrid .changed")?.textContent];
  await type("row 2", "applied{Enter}{Control>}{Enter}{/Control}");
  await expect.element(page.getByText("1 row updated")).toBeVisible();
  await type("row 3", "typed{Enter}");
  await page.getByRole("radio", { name: "Preview Changes as SQL" }).click();
  await page.getByRole("radio", { name: "Data Grid" }).click();
  const all = [["row 1", "applied", "typed", "row 4", "row 5"], "typed"];
  await expect.poll(shown).toEqual(all);
  set.add({ rows: rows(3, 1), columns, updatable: true }, true);
  await set.readPackets();
  expect(shown()).toEqual(all);
  set.add({ rows: rows(4, 1), executionInfo: { text: "OK, 2 records" } });
  await expect.poll(shown).toEqual([["applied", "typed", "row 4"], "typed"]);
});

it("marks the row that a menu was opened for, also when the rows have come again meanwhile", async () => {
  await cell("row 2").click({ button: "right" });
  set.add({ rows: rows(1, 3), executionInfo: { text: "OK" } }, true);
  await expect.poll(texts).toHaveLength(3);
  await page.getByText("Delete Row (Mark/Unmark)").click();
  const marked = () => document.querySelector(".resultGrid .deleted")?.textContent;
  await expect.poll(marked).toContain("row 2");
});

it("changes the cell that a menu was opened for, also when the rows have come again meanwhile", async () => {
  await cell("row 2").click({ button: "right" });
  set.add({ rows: rows(1, 3).reverse(), executionInfo: { text: "OK" } }, true);
  await expect.poll(texts).toEqual(["row 3", "row 2", "row 1"]);
  await page.getByText("Convert Text to Upper Case").click();
  await expect.poll(texts).toEqual(["row 3", "ROW 2", "row 1"]);
  expect([...set.editing!.rowChanges.keys()]).toEqual(["2"]);
});

it.each(["Shift", "Alt"])("breaks a line of a text by %s+Enter", async (key) => {
  await type("row 2", `one{${key}>}{Enter}{/${key}}two{Enter}`);
  await expect.poll(() => set.rows[1][1]).toBe("one\ntwo");
  expect(set.rows[2][1]).toBe("row 3");
});

it("shows the last value of a new row when the next one is begun", async () => {
  await button("Add New Row").click();
  await userEvent.keyboard("{Tab}typed");
  await button("Add New Row").click();
  await expect.element(cell("typed")).toBeVisible();
});

it("gives what is typed while rows are on their way again to the row that it was meant for", async () => {
  const warnings: string[] = [];
  setUi({ ...ui, showWarningMessage: async (text) => void warnings.push(text) } as UiLayer);
  await type("row 4", "gone{Enter}");
  await type("row 2", "ne");
  const others = rows(1, 3).reverse();
  set.add({ rows: others, columns, updatable: true }, true);
  set.add({ rows: rows(6, 1), executionInfo: { text: "OK, 4 records" } });
  await userEvent.keyboard("w{Enter}");
  await expect.poll(texts).toEqual(["row 3", "new", "row 1", "row 6"]);
  expect([...set.editing!.rowChanges.keys()]).toEqual(["2"]);
  expect(warnings).toEqual(["The row that this was typed into can no longer be found: gone"]);
});

it("applies nothing to a new row before its key is known, and tells what was typed there", async () => {
  const texts: string[] = [];
  const say = async (text: string) => void texts.push(text);
  setUi({ ...ui, showInformationMessage: say, showWarningMessage: say } as UiLayer);
  onCommitChanges.mockResolvedValueOnce({ affectedRows: 1, taken: new Map() });
  await button("Add New Row").click();
  await userEvent.keyboard("{Tab}row 6{Control>}{Enter}{/Control}");
  await expect.poll(() => onResultPageChange.mock.calls.length).toBe(1);
  await userEvent.keyboard("late{Control>}{Enter}{/Control}");
  expect(onCommitChanges).toHaveBeenCalledOnce();
  // The user can have stopped the rows.
  expect(onResultPageChange).toHaveBeenCalledTimes(2);
  set.add({ rows: rows(1, 6), executionInfo: { text: "OK" } }, true);
  await expect.poll(() => set.editing).toBeUndefined();
  expect(texts).toEqual([
    "Changes committed successfully.",
    "This result is still waiting for the database. Stop that, or wait for it.",
    "The row that this was typed into can no longer be found: late",
  ]);
});

it.each([
  ["by Tab to the next new one", "new", 7, "{Tab}{Tab}{Tab}", () => button("Add New Row")],
  ["by the arrow key to the last one", "new{Enter}", 5, "{ArrowUp}", () => cell("row 5")],
])("leads %s from a new row that is not known again", async (_, text, count, keys, target) => {
  onCommitChanges.mockResolvedValueOnce({ affectedRows: 1, taken: new Map() });
  await button("Add New Row").click();
  await userEvent.keyboard(`{Tab}${text}{Control>}{Enter}{/Control}`);
  await expect.poll(() => onResultPageChange.mock.calls.length).toBe(1);
  set.add({ rows: rows(1, count), executionInfo: { text: "OK" } }, true);
  await expect.poll(texts).toHaveLength(count);
  await userEvent.keyboard(keys);
  await expect.element(target()).toHaveFocus();
});

it("shows the rows that come also when one is gone that was to have a default", async () => {
  const warnings: string[] = [];
  setUi({ ...ui, showWarningMessage: async (text) => void warnings.push(text) } as UiLayer);
  set.editField(set.rows[3], "name", defaultCellValue, "row 4");
  set.add({ rows: rows(1, 3), executionInfo: { text: "OK, 3 records" } }, true);
  await expect.poll(texts).toEqual(["row 1", "row 2", "row 3"]);
  expect(warnings).toEqual(["The row that this was typed into can no longer be found: DEFAULT"]);
});

it("applies what was begun while rows were on their way, too, when they are there", async () => {
  set.add({ rows: rows(1, 3) }, true);
  await type("row 2", "begun{Control>}{Enter}{/Control}");
  await expect.poll(() => committed?.rowChanges.get("2")?.changes.get("name")).toBe("begun");
});

it("keeps what is typed in its column when the rows come again with others", async () => {
  await type("row 4", "ne");
  // Somebody has added a column before all others.
  const titles = ["added", "id", "name"];
  const others = titles.map((title, index) => ({
    ...column(String(index), title, index === 2 ? DataType.Varchar : DataType.Int),
    inPK: title === "id",
  }));
  const added = rows(1, 5).map(({ 0: id, 1: name }) => ({ 0: 6 - id, 1: id, 2: name }));
  set.add({ rows: added, columns: others, updatable: true, executionInfo: { text: "OK" } }, true);
  await userEvent.keyboard("w{Enter}");
  await expect.element(page.getByRole("columnheader", { name: "added" })).toBeVisible();
  await expect.element(cell("new")).toBeVisible();
  const change = { changes: new Map([["name", "new"]]), added: false, deleted: false };
  expect([...set.editing!.rowChanges]).toMatchObject([["4", { ...change, row: { id: 4 } }]]);
});

it("changes no cell that is not the table's, says so, and keeps the keys there", async () => {
  await keysAtRest();
  const told = vi.spyOn(ui, "showInformationMessage");
  set.readOnlyTitles = ["name"];
  set.changed();
  await cell("row 2").dblClick();
  // The grid takes the focus away where it cannot edit, and it is back before a hand is at the next key.
  for (const key of ["{Enter}", "x"]) {
    await expect.element(cell("row 2")).toHaveFocus();
    await userEvent.keyboard(key);
  }
  expect(set.editing?.rowChanges.size ?? 0).toBe(0);
  expect(told).toHaveBeenCalledOnce();
  await expect.element(cell("row 2")).toHaveFocus();
});

it("takes a number into the cell that Start Editing has opened, where a double click opens none", async () => {
  const told = vi.spyOn(ui, "showInformationMessage");
  Settings.set("editor.editOnDoubleClick", false);
  onTestFinished(() => Settings.set("editor.editOnDoubleClick", true));
  await cell("2").click();
  await userEvent.keyboard("7");
  expect(told.mock.lastCall?.[0]).toContain("Start Editing");
  await button("Start Editing").click();
  await expect.poll(() => document.querySelector(".cellEditorHost")).not.toBeNull();
  await userEvent.keyboard("7{Enter}");
  expect(lastChange().changes.get("id")).toBe(7);
});

it("says how to change a text that is too long for its cell", async () => {
  const told = vi.spyOn(ui, "showInformationMessage");
  const long = { ...rows(1, 1)[0], 1: "long ".repeat(10_001) };
  set.add({ rows: [long], executionInfo: { text: "OK" } }, true);
  await page.getByRole("gridcell", { name: "long" }).click();
  await userEvent.keyboard("x");
  expect(told.mock.lastCall?.[0]).toContain("Press Enter");
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByRole("dialog")).toBeVisible();
  await userEvent.keyboard("{Escape}");
});

it("records nothing of an edit that is cancelled or changes nothing", async () => {
  await type("row 2", "new");
  await userEvent.keyboard("{Escape}");
  await type("row 2", "row 2{Enter}");
  expect(set.editing).toBeUndefined();
  expect(texts()).toContain("row 2");
});

it("takes a change back when the former value is typed again", async () => {
  await type("row 2", "new{Enter}{ArrowUp}newer{Enter}");
  await type("row 3", "other{Enter}");
  await type("newer", "row 2{Enter}");
  expect([...set.editing!.rowChanges.keys()]).toEqual(["3"]);
  await type("other", "row 3{Enter}");
  expect(set.editing).toBeUndefined();

  const price = column("1", "price", DataType.Decimal);
  const read = [{ 0: 1, 1: "30.00" }];
  set.add({ rows: read, columns: [columns[0], price], executionInfo: { text: "OK" } }, true);
  await type("30.00", "40{Enter}");
  await type("40", "30{Enter}");
  expect(set.editing).toBeUndefined();
  await expect.element(cell("30.00")).toBeVisible();
});

it("keeps the editor open with a text that is no value, and says why", async () => {
  await page.getByRole("gridcell", { name: "0x41" }).first().dblClick();
  await userEvent.keyboard("{Control>}a{/Control}0x4");
  await cell("row 4").click();
  await expect.element(page.getByRole("alert")).toHaveTextContent("two hexadecimal digits");
  expect(set.editing?.rowChanges.size).toBe(0);
  await userEvent.keyboard("2{Enter}");
  expect(set.editing?.rowChanges.get("1")?.changes).toEqual(new Map([["code", btoa("B")]]));
});

it("keeps a text that is no value, whatever is pressed beside it", async () => {
  await type("2", "12a");
  await button("Add New Row").click();
  await page.getByRole("radio", { name: "Preview Changes as SQL" }).click();
  expect(set.editing?.rowChanges.size).toBe(0);
  await cell("row 4").dblClick();
  await expect.element(page.getByRole("alert")).toBeVisible();
  await userEvent.keyboard("b");
  await page.getByRole("columnheader", { name: "id" }).click();
  await cell("row 5").click({ button: "right" });
  await expect.element(page.getByRole("alert")).toBeVisible();
  expect(document.activeElement).toHaveTextContent(/^12ab/);
  // The row that is marked is the one that gets the next words.
  const marked = document.querySelectorAll(".tabulator-selected");
  expect(Array.from(marked, (row) => row.contains(document.activeElement))).toEqual([true]);
  await userEvent.keyboard("{Backspace}{Backspace}{ArrowDown}");
  await expect.element(cell("3")).toHaveFocus();
});

it("says why also below the last row, where new ones stand", async () => {
  set.add({ rows: rows(6, 15) });
  await cell("20").dblClick();
  await userEvent.keyboard("1,5,{Enter}");
  await expect.element(page.getByRole("alert")).toBeInViewport({ ratio: 1 });
});

it("takes no part of what was typed for the whole", async () => {
  await cell("2").dblClick();
  await userEvent.keyboard("12a{Enter}");
  await expect.element(page.getByRole("alert")).toHaveTextContent("Type a number");
  await cell("row 4").click();
  expect(document.activeElement).toHaveTextContent(/^12a/);
  await userEvent.keyboard("{Escape}");
  expect(set.editing?.rowChanges.size ?? 0).toBe(0);

  await userEvent.dblClick(document.querySelector("[tabulator-field='3'][role=gridcell]")!);
  await userEvent.keyboard("10{Tab}");
  await expect.element(page.getByRole("alert")).toHaveTextContent("Type a time, as in 15:30.");
});

it("changes the case of texts, and leaves bytes alone and what is so already", async () => {
  for (const unchanged of [page.getByRole("gridcell", { name: "0x41" }).first(), cell("row 3")]) {
    await unchanged.click({ button: "right" });
    await page.getByRole("menuitem", { name: "Convert Text to Lower Case" }).click();
  }
  await cell("row 2").click({ button: "right" });
  await page.getByRole("menuitem", { name: "Capitalize Text" }).click();
  await expect.element(cell("Row 2")).toBeVisible();
  expect([...set.editing!.rowChanges.keys()]).toEqual(["2"]);
});

it("discards all changes and shows the rows as they came", async () => {
  await type("row 5", "new{Enter}");
  await cell("row 1").click({ button: "right" });
  await page.getByText("Delete Row (Mark/Unmark)").click();
  await button("Add New Row").click();
  const summary = "Editing, 3 rows affected (5 fields changed, 1 row deleted, 1 row added)";
  await expect.element(page.getByText(summary)).toBeVisible();
  await button("Discard Changes").click();
  const names = [1, 2, 3, 4, 5].map((id) => `row ${id}`);
  await expect.poll(texts).toEqual(names);
  expect(document.querySelector(".resultGrid :is(.changed, .deleted, .added)")).toBeNull();
  await page.getByRole("radio", { name: "Data Grid" }).click();
  expect(set.editing).toBeUndefined();
});

it("goes to another page only after the changes are applied or given up", async () => {
  await type("row 2", "new{Enter}");
  const answer = async (name: string) => {
    await button("Next Page").click();
    await page.getByRole("dialog").getByText(name, { exact: true }).click();
  };
  await answer("Cancel");
  expect(onResultPageChange).not.toHaveBeenCalled();

  // Asked once more, since a transaction is open, the user says no.
  onCommitChanges.mockResolvedValueOnce(undefined);
  await answer("Commit");
  await expect.element(cell("new")).toBeVisible();
  expect(onResultPageChange).not.toHaveBeenCalled();

  onCommitChanges.mockResolvedValueOnce({
    affectedRows: 0,
    refusal: { id: "2", reason: "no such b" },
  });
  await answer("Commit");
  await expect.element(page.getByText("no such b")).toBeVisible();
  expect(onResultPageChange).not.toHaveBeenCalled();

  await page.getByText("UPDATE b").click();
  await expect.element(cell("new")).toBeVisible();
  await answer("Commit");
  await expect.poll(() => onResultPageChange.mock.calls).toEqual([[set, 1]]);
});

it("turns the page also when the rows are still on their way again after applying", async () => {
  const { promise, resolve } = Promise.withResolvers<void>();
  onResultPageChange.mockReturnValueOnce(promise);
  await type("row 2", "new{Control>}{Enter}{/Control}");
  await expect.poll(() => onResultPageChange.mock.calls).toEqual([[set, 0]]);
  await button("Next Page").click();
  expect(onResultPageChange).toHaveBeenCalledOnce();
  resolve();
  await expect.poll(() => onResultPageChange.mock.lastCall).toEqual([set, 1]);
});

it("takes no changes into rows whose next page is on its way, and says why", async () => {
  await keysAtRest();
  const told = vi.spyOn(ui, "showInformationMessage");
  const { promise, resolve } = Promise.withResolvers<void>();
  onResultPageChange.mockReturnValueOnce(promise);
  // It waits for the rows that are read again.
  await button("Refresh").click();
  await cell("row 2").dblClick();
  await button("Next Page").click();
  await cell("row 2").click();
  await userEvent.keyboard("lost{Enter}");
  // Who types slowly can still read it.
  await keysAtRest();
  await type("row 3", "lost{Enter}");
  expect(told).toHaveBeenCalledOnce();
  await button("Add New Row").click();
  await button("Start Editing").click();
  await cell("row 3").click({ button: "right" });
  const setNull = page.getByRole("menuitem", { name: "Set Field to Null" });
  await expect.element(setNull).toHaveAttribute("aria-disabled", "true");
  await userEvent.keyboard("{Escape}");
  expect([set.editing, texts()[2]]).toEqual([undefined, "row 3"]);
  expect(told.mock.calls[0][0]).toContain("still waiting for the database");
  // It can end while the user types on, who would go on in another row than he means.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  await cell("row 2").click();
  await userEvent.keyboard("lo");
  resolve();
  await expect.poll(() => set.pageTurns).toEqual([]);
  await userEvent.keyboard("st{Enter}lost{Enter}");
  expect(set.editing).toBeUndefined();
  vi.runAllTimers();
  vi.useRealTimers();
  await type("row 3", "kept{Enter}");
  expect(lastChange().changes.get("name")).toBe("kept");
});

it("turns a page for each of several quick clicks, but none behind one that was stopped", async () => {
  const { promise, resolve } = Promise.withResolvers<void>();
  onResultPageChange.mockImplementation(async (_, currentPage: number) => {
    await promise;
    const stopped = currentPage === 4 ? { type: MessageType.Warning } : {};
    const executionInfo = { text: "", ...stopped };
    set.add({ rows: rows(1, 1), currentPage, hasMoreRows: true, executionInfo }, true);
  });
  set.add({ rows: [], hasMoreRows: true, executionInfo: { text: "OK" } });
  for (let click = 0; click < 6; click++) await button("Next Page").click();
  resolve();
  await expect.poll(() => set.pageTurns).toEqual([]);
  expect(onResultPageChange.mock.calls.map(([, page]) => page)).toEqual([1, 2, 3, 4]);
});

it("shows another page in place of the former one", async () => {
  set.add({ rows: rows(6, 1), currentPage: 1, executionInfo: { text: "OK, 1 record" } }, true);
  await expect.poll(texts).toEqual(["row 6"]);
  await button("Previous Page").click();
  expect(onResultPageChange).toHaveBeenCalledWith(set, 0);

  // What is known of the columns now counts, not what the first page brought.
  const others = columns.map((each) => ({ ...each, nullable: false, default: null }));
  set.add({ rows: rows(1, 1), columns: others, executionInfo: { text: "OK, 1 record" } }, true);
  await cell("row 1").click({ button: "right" });
  const setNull = page.getByRole("menuitem", { name: "Set Field to Null" });
  await expect.element(setNull).toHaveAttribute("aria-disabled", "true");
});

it.each([
  ["come later", false],
  ["come when the rows are read again", true],
])("shows values whole that are longer than the first ones and %s", async (_, replace) => {
  const id = 9007199254740993n;
  const executionInfo = { text: "OK, 6 records" };
  set.add({ rows: [{ ...rows(6, 1)[0], 0: id, 1: longName }], executionInfo }, replace);
  await expect.element(cell(String(id))).toBeVisible();
  await expect.poll(() => hiddenPart(String(id))).toBe(0);
  expect(hiddenPart(longName)).toBe(0);
});

it("has room for the longest value of a page, wherever it stands, and for what is typed, and keeps that", async () => {
  const longest = { ...rows(499, 1)[0], 1: "i".repeat(longName.length + 5) };
  const widest = { ...rows(500, 1)[0], 1: longName };
  set.add(
    {
      rows: [...rows(1, 498), longest, widest],
      columns: columns.slice(0, 3),
      executionInfo: { text: "OK" },
    },
    true,
  );
  await expect.poll(() => document.querySelectorAll("[role=columnheader]").length).toBe(3);
  await cell("row 1").click();
  await userEvent.keyboard("{Control>}{End}{/Control}");
  await expect.poll(() => hiddenPart(longName)).toBe(0);
  await userEvent.keyboard(`{ArrowLeft}${longName}, again{Enter}`);
  expect(hiddenPart(`${longName}, again`)).toBe(0);
  const widthOf = () => page.getByRole("columnheader", { name: "name" }).element().clientWidth;
  const width = widthOf();
  await type(`${longName}, again`, "short{Enter}");
  await lookElsewhere();
  await expect.element(cell("short")).toBeVisible();
  expect(widthOf()).toBe(width);
});

it("fits columns to their titles that came out of sight, in place of others", async () => {
  const block = document.querySelector(".resultView")!.closest<HTMLElement>("[style*='900px']")!;
  await lookElsewhere();
  block.style.display = "none";
  const others = columns.map((each) => ({ ...each, title: `a long title for the ${each.title}` }));
  const long = { ...rows(1, 1)[0], 0: "long ".repeat(80) };
  set.add({ rows: [long], columns: others, executionInfo: { text: "OK" } }, true);
  await expect.poll(() => document.querySelector(".resultView")?.textContent).toContain("a long");
  await lookElsewhere();
  await expect.poll(() => set.rows.length).toBe(1);
  set.add({ rows: rows(2, 1) });
  await new Promise((resolve) => setTimeout(resolve, 50));
  block.style.display = "flex";
  const titles = () =>
    [...document.querySelectorAll(".resultGrid .tabulator-col-title")].map(
      ({ clientWidth, scrollWidth }) => clientWidth > 0 && scrollWidth <= clientWidth,
    );
  await expect.poll(titles).toEqual([true, true, true, true]);
});

it("has the font size that the page's address gives the editors", async () => {
  appParameters.editorFontSize = 21;
  const end = applyPageStyles();
  expect(getComputedStyle(cell("row 1").element()).fontSize).toBe("21px");
  appParameters.editorFontSize = undefined;
  end();
});

it("copies the value of a cell as it is shown, and several selected rows", async () => {
  const copied = async () => {
    const { promise, resolve } = Promise.withResolvers<string>();
    document.addEventListener("copy", (event) => resolve(event.clipboardData!.getData("text")), {
      once: true,
    });
    // Keys of a test would begin with a caret of their own.
    document.execCommand("copy");
    return promise;
  };
  await type("row 1", 'a{Shift>}{Enter}{/Shift}"b"{Enter}{ArrowUp}');
  expect(await copied()).toBe('a\n"b"');
  await page.getByRole("gridcell", { name: "0x41" }).first().click();
  expect(await copied()).toBe("0x41");
  await userEvent.keyboard("{Shift>}");
  await cell("row 2").click();
  const several = await copied();
  await userEvent.keyboard("{/Shift}");
  expect(several).toBe('1\t"a\n""b"""\t0x41\t\n2\trow 2\t0x41\t');
});

it("copies selected rows in their order, whichever was pressed first", async () => {
  const write = vi.spyOn(requisitions, "writeToClipboard").mockResolvedValue();
  await cell("row 4").click();
  await cell("row 1").click({ modifiers: ["Control"] });
  await cell("row 3").click({ modifiers: ["Control"] });
  await cell("row 3").click({ button: "right" });
  await page.getByText("Copy Multiple Rows").hover();
  await page.getByText("Copy Selected Rows, Tab Separated").click();
  expect(write.mock.lastCall?.[0]).toMatch(/^1\t.*\n3\t.*\n4\t.*\n$/);
});

it("says that not all rows were copied when the result has other pages", async () => {
  const write = vi.spyOn(requisitions, "writeToClipboard").mockResolvedValue();
  const say = vi.spyOn(ui, "showInformationMessage");
  await cell("row 1").click({ button: "right" });
  await page.getByText("Copy Multiple Rows").hover();
  await page.getByText("Copy All Rows Unquoted").click();
  expect(write.mock.lastCall?.[0]).toMatch(/^1,row 1,.*\n5,row 5,.*\n$/s);
  expect(say).toHaveBeenCalledWith(expect.stringContaining("Copied the 5 rows of this page."));
});
