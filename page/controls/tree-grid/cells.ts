import type { CellComponent } from "tabulator-tables";
import { KeyboardKeys } from "../../base";
import { editableParts } from "./wheel";

/** Does what a double click on the cell would do, and where that means nothing, what a click would. */
export function pressCell(cell: CellComponent): void {
  const { cellDblClick, editor } = cell.getColumn().getDefinition();
  const type = cellDblClick || editor ? "dblclick" : "click";
  cell.getElement().dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true }));
}

/** The browser would copy a text that is still marked elsewhere, as in an editor, while a cell has the focus. */
export function listenToCopying(area: HTMLElement, copy: (event: ClipboardEvent) => void): void {
  area.addEventListener("copy", copy);
  area.addEventListener("focusin", () => {
    const selection = getSelection();
    // What is marked in a cell is about to be written over, also when the user comes back from another window.
    if (selection?.type === "Range" && !area.contains(selection.anchorNode))
      selection.collapse(area);
  });
  // At a press with Shift the grid component leaves no selection, and the browser would tell others of copying.
  area.addEventListener("click", () => {
    const { activeElement } = document;
    if (getSelection()?.type === "None" && area.contains(activeElement))
      getSelection()!.collapse(activeElement);
  });
}

/** Puts the values of cells on the clipboard, as spreadsheets take them. */
export function copyCells(
  event: ClipboardEvent,
  cells: () => CellComponent[][],
  textOf = valueText,
): void {
  const isText = (event.target as Element).closest(editableParts);
  // A double click selects something also where no text can be selected.
  if (event.defaultPrevented || isText || getSelection()?.toString()) return;

  const rows = cells().map((row) => row.map((cell) => textOf(cell)));
  if (rows.length > 0) {
    const isSingle = rows.length === 1 && rows[0].length === 1;
    const lines = isSingle ? rows[0] : rows.map((row) => row.map(quoted).join("\t"));
    event.clipboardData?.setData("text/plain", lines.join("\n"));
    event.preventDefault();
  }
}

/** A break in a text would else begin another cell or row. */
const quoted = (text: string) =>
  /^"|[\t\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;

/** Keys with these are commands of the page, not ways through a list. */
export function isCommandKey({ altKey, ctrlKey, metaKey }: KeyboardEvent): boolean {
  return altKey || ctrlKey || metaKey;
}

/** Ctrl+A, with which the browser would mark the texts around a grid, and copy them instead of its rows. */
export function takeSelectAll(event: KeyboardEvent): boolean {
  const isForAll = isCommandKey(event) && !event.shiftKey && event.key === KeyboardKeys.A;
  if (isForAll) event.preventDefault();
  return isForAll;
}

function valueText(cell: CellComponent): string {
  const value: unknown = cell.getValue();
  // What an object stands for, only its cell knows.
  return typeof value === "object" && value !== null
    ? (cell.getElement().textContent ?? "")
    : String(value ?? "");
}
