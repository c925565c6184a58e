import { element } from "./draw";
import { FileHeads } from "./file-heads";
import { FileRows } from "./file-rows";

export interface FolderEntry {
  name: string;
  folder: boolean;
  size: number;
  /** In milliseconds since 1970. */
  changed: number;
}

/** The entries of a folder in a file dialog: marked by mouse and keys, found by typing. */
export class FileList {
  private readonly heads = new FileHeads(() => this.refresh());
  private readonly rows = new FileRows();
  readonly view = element("div", { className: "contents" }, this.heads.view, this.rows.view);
  private entries: FolderEntry[] = [];
  private shown: FolderEntry[] = [];
  private extensions = ["*"];
  private showsHidden = false;
  private markedNames = new Set<string>();
  /** The entry with the keyboard, and the one from which Shift marks. */
  private at = -1;
  private anchor = -1;
  private typed = "";
  private typedAt = 0;

  constructor(
    private readonly options: { many: boolean; files: boolean },
    private readonly events: {
      marked(entry: FolderEntry | undefined): void;
      /** Enter or a double click. */
      entered(entry: FolderEntry | undefined, isPressed?: boolean): void;
      up(): void;
      /** No entry begins so. */
      notFound(typed: string): void;
    },
  ) {
    const { view } = this.rows;
    view.addEventListener("mousedown", (event) => this.onPress(event));
    view.addEventListener("mouseup", (event) => this.onRelease(event));
    view.addEventListener("keydown", (event) => this.onKey(event));
    view.addEventListener("scroll", () => this.draw());
  }

  get marked(): string[] {
    return [...this.markedNames];
  }

  focus(): void {
    this.rows.view.focus();
  }

  show(entries: FolderEntry[], mark?: string): void {
    this.entries = entries;
    // The file that a dialog starts with can have gone.
    this.markedNames = new Set(entries.map(({ name }) => name).filter((name) => name === mark));
    this.rows.view.scrollTop = 0;
    this.refresh();
    if (this.at >= 0) this.reveal();
  }

  filter(extensions: string[]): void {
    this.extensions = extensions;
    this.refresh();
  }

  toggleHidden(): boolean {
    this.showsHidden = !this.showsHidden;
    this.refresh();
    return this.showsHidden;
  }

  markAll(): void {
    if (!this.options.many) return;
    const files = this.shown.filter(({ folder }) => !folder);
    this.markedNames = new Set(files.map(({ name }) => name));
    this.draw();
    this.events.marked(this.shown[this.at]);
  }

  private refresh(): void {
    this.shown = this.entries.filter((entry) => this.isShown(entry)).sort(this.heads.compare);
    this.rows.nothing = this.textForNothing;
    this.at = this.anchor = this.shown.findIndex(({ name }) => this.markedNames.has(name));
    this.draw();
    this.events.marked(this.shown[this.at]);
  }

  private isShown(entry: FolderEntry): boolean {
    if (this.isHidden(entry)) return false;
    if (entry.folder) return true;
    if (!this.options.files) return false;
    const lower = entry.name.toLowerCase();
    return this.extensions.some(
      (ending) => ending === "*" || lower.endsWith(`.${ending.toLowerCase()}`),
    );
  }

  private isHidden({ name }: FolderEntry): boolean {
    return !this.showsHidden && name.startsWith(".");
  }

  /** Whoever looks for a file that has another ending learns that it is not gone. */
  private get textForNothing(): string {
    if (!this.options.files) return "No folders here.";
    const hasOthers = this.entries.some((entry) => !this.isHidden(entry));
    return hasOthers ? "Only files of other kinds here." : "No files here.";
  }

  private draw(): void {
    this.rows.draw(this.shown, this.markedNames, this.at);
  }

  private reveal(): void {
    this.rows.reveal(this.at);
    this.draw();
  }

  private mark(
    place: number,
    keys: { shiftKey?: boolean; ctrlKey?: boolean; metaKey?: boolean } = {},
  ): void {
    const { anchor, markedNames, shown } = this;
    const { many } = this.options;
    const entry = shown[place];
    if (!entry) return;
    this.at = place;
    if (many && keys.shiftKey && anchor >= 0) {
      const [from, to] = [Math.min(anchor, place), Math.max(anchor, place)];
      this.markedNames = new Set(shown.slice(from, to + 1).map(({ name }) => name));
    } else {
      const isAdded = many && (keys.ctrlKey || keys.metaKey);
      if (!isAdded) this.markedNames = new Set([entry.name]);
      else if (!markedNames.delete(entry.name)) markedNames.add(entry.name);
      this.anchor = place;
    }
    this.reveal();
    this.events.marked(entry);
  }

  private onPress(event: MouseEvent): void {
    const place = this.rows.placeOf(event);
    if (place < 0) return;
    // The browser would give the focus to the pressed row, which marking draws anew.
    event.preventDefault();
    this.focus();
    this.mark(place, event);
  }

  /** A double click has no row to end on, since marking has drawn them anew. */
  private onRelease(event: MouseEvent): void {
    // Not when it is pressed: that can close the dialog, and the page behind would get the rest.
    const place = this.rows.placeOf(event);
    if (event.detail === 2 && place >= 0 && place === this.at)
      this.events.entered(this.shown[place], true);
  }

  private onKey(event: KeyboardEvent): void {
    const { altKey, ctrlKey, key, metaKey, shiftKey } = event;
    const { at, shown } = this;
    const { perPage } = this.rows;
    const last = shown.length - 1;
    const steps: Record<string, number> = {
      ...{ ArrowDown: at + 1, ArrowUp: at - 1, PageDown: at + perPage, PageUp: at - perPage },
      ...{ Home: 0, End: last },
    };
    if (altKey) return;
    if (key in steps) this.mark(Math.min(last, Math.max(0, steps[key])), { shiftKey });
    else if (key === "Enter") this.events.entered(this.marked.length === 1 ? shown[at] : undefined);
    else if (key === "Backspace") this.events.up();
    else if (/^[^/~]$/.test(key) && !ctrlKey && !metaKey) this.type(event);
    else return;
    event.preventDefault();
    event.stopPropagation();
  }

  /** Marks the first entry that begins so. */
  private type({ key, timeStamp }: KeyboardEvent): void {
    // No name begins with a space.
    this.typed = ((timeStamp - this.typedAt > 800 ? "" : this.typed) + key).trimStart();
    this.typedAt = timeStamp;
    if (!this.typed) return;
    const start = this.typed.toLowerCase();
    const place = this.shown.findIndex(({ name }) => name.toLowerCase().startsWith(start));
    if (place < 0) this.events.notFound(this.typed);
    else this.mark(place);
  }
}
