import { element, icon } from "./draw";
import type { FolderEntry } from "./file-list";

const rowHeight = 24;
const margin = 4;

/**
 * The rows of a file list. Only what can be seen is drawn, so that large folders open as fast as small
 * ones.
 */
export class FileRows {
  /** What stands there instead of entries. */
  nothing = "";
  private readonly rows = element("div", { className: "rows" });
  readonly view = element(
    "div",
    { className: "list", tabIndex: 0, role: "listbox", ariaLabel: "Files" },
    this.rows,
  );
  /** In figures, as the results of the client have them. */
  private readonly dates = new Intl.DateTimeFormat(undefined, {
    year: "numeric",
    month: "2-digit",
    day: "2-digit",
    hour: "2-digit",
    minute: "2-digit",
    hourCycle: "h23",
  });

  /** How many rows a page key goes on. */
  get perPage(): number {
    return Math.max(1, Math.floor(this.view.clientHeight / rowHeight) - 1);
  }

  draw(entries: FolderEntry[], marked: ReadonlySet<string>, at: number): void {
    const { rows, view } = this;
    const first = Math.max(0, Math.floor(view.scrollTop / rowHeight) - 5);
    const count = Math.ceil(view.clientHeight / rowHeight) + 10;
    rows.style.height = `${entries.length * rowHeight}px`;
    rows.style.paddingTop = `${first * rowHeight}px`;
    rows.replaceChildren(
      ...entries.slice(first, first + count).map((entry, index) => {
        const row = this.row(entry);
        row.dataset.place = String(first + index);
        row.ariaSelected = String(marked.has(entry.name));
        return row;
      }),
    );
    view.ariaActiveDescendantElement = rows.querySelector(`[data-place="${at}"]`);
    if (!entries.length) rows.append(element("p", {}, this.nothing));
  }

  /** Scrolls no further than it must. */
  reveal(place: number): void {
    const top = place * rowHeight;
    const lowest = top + rowHeight + 2 * margin - this.view.clientHeight;
    this.view.scrollTop = Math.min(top, Math.max(lowest, this.view.scrollTop));
  }

  /** The place of the entry that an event is about; -1 below the last one. */
  placeOf(event: Event): number {
    const row = (event.target as Element).closest<HTMLElement>(".entry");
    return Number(row?.dataset.place ?? -1);
  }

  private row({ changed, folder, name, size }: FolderEntry): HTMLElement {
    return element(
      "div",
      { className: "entry", role: "option" },
      icon(folder ? "folder" : "file"),
      element("span", { className: "name", title: name }, name),
      element("span", { className: "size" }, folder ? "" : sizeText(size)),
      element("span", { className: "changed" }, changed ? this.dates.format(changed) : ""),
    );
  }
}

function sizeText(size: number): string {
  if (size < 1000) return `${size} B`;
  const power = Math.min(4, Math.floor(Math.log10(size) / 3));
  const value = size / 1000 ** power;
  return `${value.toFixed(value < 10 ? 1 : 0)} ${["B", "kB", "MB", "GB", "TB"][power]}`;
}
