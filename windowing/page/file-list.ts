import { element, icon } from "./draw";

export interface FolderEntry {
  name: string;
  folder: boolean;
  size: number;
  /** In milliseconds since 1970. */
  changed: number;
}

/** The entries of a folder in a file dialog: sorted, marked by mouse and keys, found by typing. */
export function createFileList(
  options: { many: boolean; files: boolean },
  events: {
    marked(entry: FolderEntry | undefined): void;
    /** Enter or a double click. */
    entered(entry: FolderEntry | undefined): void;
    up(): void;
  },
) {
  const nothing = options.files ? "Nothing here that could be chosen." : "No folders here.";
  const rowHeight = 24;
  const margin = 4;
  const order = new Intl.Collator(undefined, { numeric: true });
  // In figures, as the results of the client have them.
  const dates = new Intl.DateTimeFormat(undefined, {
    year: "numeric",
    month: "2-digit",
    day: "2-digit",
    hour: "2-digit",
    minute: "2-digit",
    hourCycle: "h23",
  });
  let all: FolderEntry[] = [];
  let shown: FolderEntry[] = [];
  let extensions: string[] = ["*"];
  let showHidden = false;
  let sorting: { by: "name" | "size" | "changed"; rising: boolean } = { by: "name", rising: true };
  let marked = new Set<string>();
  /** The entry with the keyboard, and the one from which Shift marks. */
  let at = -1;
  let anchor = -1;
  let typed = "";
  let typedAt = 0;

  const heads = element("div", { className: "heads" });
  const rows = element("div", { className: "rows" });
  const list = element(
    "div",
    { className: "list", tabIndex: 0, role: "listbox", ariaLabel: "Files" },
    rows,
  );

  function show(entries: FolderEntry[], mark?: string): void {
    all = entries;
    marked = new Set(mark ? [mark] : []);
    list.scrollTop = 0;
    refresh();
    if (at >= 0) reveal();
  }

  /** Folders first, then as the head row says. */
  function refresh(): void {
    const { by, rising } = sorting;
    shown = all.filter(isShown).sort((a, b) => {
      if (a.folder !== b.folder) return a.folder ? -1 : 1;
      const difference = by === "name" ? 0 : a[by] - b[by];
      return (rising ? 1 : -1) * (difference || order.compare(a.name, b.name));
    });
    at = anchor = shown.findIndex((entry) => marked.has(entry.name));
    drawHeads();
    drawRows();
    events.marked(shown[at]);
  }

  function isShown({ name, folder }: FolderEntry): boolean {
    if (!showHidden && name.startsWith(".")) return false;
    if (folder) return true;
    if (!options.files) return false;
    const lower = name.toLowerCase();
    return extensions.some(
      (ending) => ending === "*" || lower.endsWith(`.${ending.toLowerCase()}`),
    );
  }

  function drawHeads(): void {
    const columns = { name: "Name", size: "Size", changed: "Changed" };
    heads.replaceChildren(
      ...(["name", "size", "changed"] as const).map((column) => {
        const { by, rising } = sorting;
        const head = element("button", { type: "button", className: column });
        head.append(columns[column]);
        if (column === by) {
          head.append(icon(rising ? "up" : "down"));
          head.ariaLabel = `${columns[column]}, ${rising ? "ascending" : "descending"}`;
        }
        head.addEventListener("click", ({ detail }) => {
          sorting = { by: column, rising: column !== by || !rising };
          refresh();
          // The heads have been drawn anew; a pointer needs none of them.
          if (!detail) heads.querySelector<HTMLElement>(`.${column}`)?.focus();
        });
        return head;
      }),
    );
  }

  /** Only what can be seen is drawn, so that large folders open as fast as small ones. */
  function drawRows(): void {
    const first = Math.max(0, Math.floor(list.scrollTop / rowHeight) - 5);
    const count = Math.ceil(list.clientHeight / rowHeight) + 10;
    rows.style.height = `${shown.length * rowHeight}px`;
    rows.style.paddingTop = `${first * rowHeight}px`;
    rows.replaceChildren(
      ...shown.slice(first, first + count).map((entry, index) => {
        const { name, folder, size, changed } = entry;
        const row = element("div", { className: "entry", role: "option" });
        row.dataset.place = String(first + index);
        row.ariaSelected = String(marked.has(name));
        row.append(
          icon(folder ? "folder" : "file"),
          element("span", { className: "name", title: name }, name),
          element("span", { className: "size" }, folder ? "" : sizeText(size)),
          element("span", { className: "changed" }, changed ? dates.format(changed) : ""),
        );
        return row;
      }),
    );
    list.ariaActiveDescendantElement = rows.querySelector(`[data-place="${at}"]`);
    if (!shown.length) rows.append(element("p", {}, nothing));
  }

  function sizeText(size: number): string {
    if (size < 1000) return `${size} B`;
    const power = Math.min(4, Math.floor(Math.log10(size) / 3));
    const value = size / 1000 ** power;
    return `${value.toFixed(value < 10 ? 1 : 0)} ${["B", "kB", "MB", "GB", "TB"][power]}`;
  }

  function mark(place: number, keys: { shiftKey?: boolean; ctrlKey?: boolean; metaKey?: boolean }) {
    const entry = shown[place];
    if (!entry) return;
    at = place;
    if (options.many && keys.shiftKey && anchor >= 0) {
      const [from, to] = [Math.min(anchor, place), Math.max(anchor, place)];
      marked = new Set(shown.slice(from, to + 1).map(({ name }) => name));
    } else {
      const add = options.many && (keys.ctrlKey || keys.metaKey);
      const isNew = !add || !marked.has(entry.name);
      if (!add) marked = new Set();
      if (isNew) marked.add(entry.name);
      else marked.delete(entry.name);
      anchor = place;
    }
    reveal();
    events.marked(entry);
  }

  function reveal(): void {
    const top = at * rowHeight;
    const lowest = top + rowHeight + 2 * margin - list.clientHeight;
    list.scrollTop = Math.min(top, Math.max(lowest, list.scrollTop));
    drawRows();
  }

  function onKey(event: KeyboardEvent): void {
    const { key, shiftKey, altKey } = event;
    const control = event.ctrlKey || event.metaKey;
    const last = shown.length - 1;
    const page = Math.max(1, Math.floor(list.clientHeight / rowHeight) - 1);
    const steps: Record<string, number> = {
      ...{ ArrowDown: at + 1, ArrowUp: at - 1, PageDown: at + page, PageUp: at - page },
      ...{ Home: 0, End: last },
    };
    if (altKey) return;
    if (key in steps) mark(Math.min(last, Math.max(0, steps[key])), { shiftKey });
    else if (key === "Enter") events.entered(marked.size === 1 ? shown[at] : undefined);
    else if (key === "Backspace") events.up();
    else if (/^[^/~]$/.test(key) && !control) find(event);
    else return;
    event.preventDefault();
    event.stopPropagation();
  }

  function find({ key, timeStamp }: KeyboardEvent): void {
    typed = (timeStamp - typedAt > 800 ? "" : typed) + key.toLowerCase();
    typedAt = timeStamp;
    mark(
      shown.findIndex(({ name }) => name.toLowerCase().startsWith(typed)),
      {},
    );
  }

  function markAll(): void {
    if (!options.many) return;
    marked = new Set(shown.filter(({ folder }) => !folder).map(({ name }) => name));
    drawRows();
    events.marked(shown[at]);
  }

  const placeOf = (event: Event): number => {
    const row = (event.target as Element).closest<HTMLElement>(".entry");
    return Number(row?.dataset.place ?? -1);
  };
  list.addEventListener("mousedown", (event) => {
    const place = placeOf(event);
    if (shown[place]) {
      // The browser would give the focus to the pressed row, which marking draws anew.
      event.preventDefault();
      list.focus();
    }
    mark(place, event);
    // A double click has no row to end on: marking has drawn them anew.
    if (event.detail === 2 && shown[place]) events.entered(shown[place]);
  });
  list.addEventListener("keydown", onKey);
  list.addEventListener("scroll", drawRows);

  return {
    view: element("div", { className: "contents" }, heads, list),
    show,
    marked: () => [...marked],
    markAll,
    focus: () => list.focus(),
    filter(endings: string[]): void {
      extensions = endings;
      refresh();
    },
    toggleHidden(): boolean {
      showHidden = !showHidden;
      refresh();
      return showHidden;
    },
  };
}
