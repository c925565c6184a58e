import { element, icon } from "./draw";
import type { FolderEntry } from "./file-list";

const columns = { name: "Name", size: "Size", changed: "Changed" };
type Column = keyof typeof columns;

/** The head row of a file list: it says how the entries are sorted. */
export class FileHeads {
  readonly view = element("div", { className: "heads" });
  private readonly names = new Intl.Collator(undefined, { numeric: true });
  private by: Column = "name";
  private isRising = true;

  constructor(private readonly onSorted: () => void) {
    this.draw();
  }

  /** Folders come first. */
  readonly compare = (a: FolderEntry, b: FolderEntry): number => {
    if (a.folder !== b.folder) return a.folder ? -1 : 1;
    const difference = this.by === "name" ? 0 : a[this.by] - b[this.by];
    return (this.isRising ? 1 : -1) * (difference || this.names.compare(a.name, b.name));
  };

  private draw(): void {
    this.view.replaceChildren(...(Object.keys(columns) as Column[]).map((each) => this.head(each)));
  }

  private head(column: Column): HTMLButtonElement {
    const head = element("button", { type: "button", className: column }, columns[column]);
    if (column === this.by) {
      head.append(icon(this.isRising ? "up" : "down"));
      head.ariaLabel = `${columns[column]}, ${this.isRising ? "ascending" : "descending"}`;
    }
    head.addEventListener("click", ({ detail }) => {
      this.isRising = column !== this.by || !this.isRising;
      this.by = column;
      this.draw();
      this.onSorted();
      // The heads have been drawn anew; a pointer needs none of them.
      if (!detail) this.view.querySelector<HTMLElement>(`.${column}`)?.focus();
    });
    return head;
  }
}
