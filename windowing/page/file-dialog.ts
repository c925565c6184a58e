import type { Dialogs } from "./dialogs";
import type { Draw } from "./draw";

export interface DrawnFileDialog {
  id: number;
  saving: boolean;
  title: string;
  button: string;
  /** The name that a new file gets at first. */
  name: string;
  filters: { name: string; extensions: string[] }[];
  files: boolean;
  folders: boolean;
  many: boolean;
  places: { name: string; path: string; icon: "home" | "folder" | "disk" }[];
}

export interface FolderListing {
  path: string;
  /** The folder above; none for the topmost. */
  parent?: string;
  entries: FolderEntry[];
}

export interface FolderEntry {
  name: string;
  folder: boolean;
  size: number;
  /** In milliseconds since 1970. */
  changed: number;
}

/** What a file dialog asks of the host, which alone reads folders. */
export type FileDialogRequest =
  | { type: "list"; path: string }
  | { type: "makeFolder"; path: string; name: string }
  | { type: "accept"; path: string; names: string[]; filter: number; replace: boolean }
  | { type: "cancel" };

/** What the host answers: a folder to show, or what stands in the way. */
export interface FileDialogAnswer {
  listing?: FolderListing;
  /** Marks this entry. */
  mark?: string;
  error?: string;
  /** The file that would be overwritten. */
  exists?: string;
  done?: boolean;
}

/** The open and save dialogs. */
export function createFileDialogs(
  { element, icon }: Draw,
  { open, button }: Dialogs,
  ask: (dialog: number, request: FileDialogRequest) => void,
) {
  const answerTakers = new Map<number, (answer: FileDialogAnswer) => void>();

  function openFileDialog(options: DrawnFileDialog): void {
    const { id, saving, filters } = options;
    let listing: FolderListing = { path: "", entries: [] };
    let shown: FolderEntry[] = [];
    let marked = new Set<string>();
    /** The entry with the keyboard, and the one from which Shift marks. */
    let at = -1;
    let anchor = -1;
    let showHidden = false;
    let sorting: { by: "name" | "size" | "changed"; up: boolean } = { by: "name", up: true };
    let typed = "";
    let typedAt = 0;

    const path = element("input", { className: "path", spellcheck: false, ariaLabel: "Folder" });
    const up = iconButton("up", "Folder above (Alt+Up)", () => goUp());
    const hidden = iconButton("hidden", "Show hidden files (Ctrl+H)", () => toggleHidden());
    const makeFolder = iconButton("newFolder", "New folder", () => askFolderName());
    const places = element("nav", { ariaLabel: "Places" });
    const heads = element("div", { className: "heads" });
    const list = element("div", { className: "list", tabIndex: 0, role: "listbox" });
    const name = element("input", { value: options.name, spellcheck: false, ariaLabel: "Name" });
    const filter = element("select", { ariaLabel: "Kind of file" });
    const note = element("div", { className: "note", role: "status" });
    const main = button(options.button, () => accept(), true);
    const cancel = button("Cancel", () => finish());

    function iconButton(picture: Parameters<typeof icon>[0], title: string, onClick: () => void) {
      const made = button("", onClick);
      made.className = "tool";
      made.title = title;
      made.ariaLabel = title;
      made.append(icon(picture));
      return made;
    }

    function finish(): void {
      ask(id, { type: "cancel" });
      close();
    }

    function go(to: string): void {
      ask(id, { type: "list", path: to });
    }

    function goUp(): void {
      if (listing.parent) go(listing.parent);
    }

    function toggleHidden(): void {
      showHidden = !showHidden;
      hidden.ariaPressed = String(showHidden);
      show();
    }

    function askFolderName(): void {
      const field = element("input", { value: "New folder", spellcheck: false });
      const make = (): void =>
        ask(id, { type: "makeFolder", path: listing.path, name: field.value });
      field.addEventListener("keydown", (event) => {
        if (event.key !== "Enter") return;
        event.stopPropagation();
        make();
      });
      note.className = "note question";
      note.replaceChildren("Name of the new folder:", field, button("Create", make));
      field.select();
    }

    function accept(replace = false): void {
      const typedName = saving ? name.value.trim() : "";
      const names = saving ? [typedName].filter(Boolean) : [...marked];
      ask(id, { type: "accept", path: listing.path, names, filter: filter.selectedIndex, replace });
    }

    function onAnswer(answer: FileDialogAnswer): void {
      if (answer.done) {
        close();
        return;
      }
      note.className = "note";
      note.replaceChildren();
      if (answer.listing) {
        listing = answer.listing;
        path.value = listing.path;
        up.disabled = !listing.parent;
        for (const place of places.children as Iterable<HTMLElement> & HTMLCollection) {
          place.ariaCurrent = String(place.title === listing.path);
        }
        marked = new Set(answer.mark ? [answer.mark] : []);
        show();
        list.scrollTop = 0;
        if (answer.mark) list.querySelector(".marked")?.scrollIntoView({ block: "nearest" });
      }
      if (answer.error) {
        note.className = "note error";
        note.replaceChildren(icon("error"), answer.error);
      }
      if (answer.exists) {
        note.className = "note question";
        const yes = button("Replace", () => accept(true));
        note.replaceChildren(icon("warning"), `“${answer.exists}” exists already.`, yes);
        yes.focus();
      }
    }

    /** Folders first, then as the head row says. */
    function show(): void {
      const extensions = filters[filter.selectedIndex]?.extensions ?? ["*"];
      const fits = (entry: FolderEntry): boolean =>
        entry.folder ||
        extensions.includes("*") ||
        extensions.some((ending) => entry.name.toLowerCase().endsWith(`.${ending.toLowerCase()}`));
      const { by, up: rising } = sorting;
      const order = new Intl.Collator(undefined, { numeric: true });
      shown = listing.entries
        .filter((entry) => (showHidden || !entry.name.startsWith(".")) && fits(entry))
        .filter((entry) => entry.folder || options.files)
        .sort((a, b) => {
          if (a.folder !== b.folder) return a.folder ? -1 : 1;
          const difference = by === "name" ? 0 : a[by] - b[by];
          return (rising ? 1 : -1) * (difference || order.compare(a.name, b.name));
        });
      heads.replaceChildren(
        ...(["name", "size", "changed"] as const).map((column) => {
          const text = { name: "Name", size: "Size", changed: "Changed" }[column];
          const head = button(text, () => {
            sorting = { by: column, up: column !== by || !rising };
            show();
          });
          head.className = column;
          head.tabIndex = -1;
          if (column === by) head.append(icon(rising ? "up" : "down"));
          return head;
        }),
      );
      list.replaceChildren(...shown.map(rowOf));
      if (!shown.length) {
        list.append(element("p", {}, "Nothing here that could be chosen."));
      }
      at = anchor = shown.findIndex((entry) => marked.has(entry.name));
      showMarks();
    }

    function rowOf(entry: FolderEntry): HTMLElement {
      const cells = [
        element("span", { className: "name", title: entry.name }, entry.name),
        element("span", { className: "size" }, entry.folder ? "" : sizeText(entry.size)),
        element("span", { className: "changed" }, dateText(entry.changed)),
      ];
      const row = element("div", { className: "entry", role: "option" });
      row.append(icon(entry.folder ? "folder" : "file"), ...cells);
      return row;
    }

    function sizeText(size: number): string {
      if (size < 1000) return `${size} B`;
      const power = Math.min(4, Math.floor(Math.log10(size) / 3));
      const value = size / 1000 ** power;
      return `${value.toFixed(value < 10 ? 1 : 0)} ${["B", "kB", "MB", "GB", "TB"][power]}`;
    }

    const dates = new Intl.DateTimeFormat(undefined, { dateStyle: "medium", timeStyle: "short" });
    function dateText(time: number): string {
      return time ? dates.format(time) : "";
    }

    function showMarks(): void {
      for (const [index, row] of [...list.children].entries()) {
        const isMarked = marked.has(shown[index]?.name);
        row.classList.toggle("marked", isMarked);
        row.ariaSelected = String(isMarked);
      }
      main.disabled = saving ? !name.value.trim() : !marked.size && !options.folders;
    }

    function mark(place: number, event: { shiftKey: boolean; ctrlKey: boolean; metaKey: boolean }) {
      const entry = shown[place];
      if (!entry) return;
      const add = options.many && (event.ctrlKey || event.metaKey);
      at = place;
      if (options.many && event.shiftKey && anchor >= 0) {
        const [from, to] = [Math.min(anchor, place), Math.max(anchor, place)];
        marked = new Set(shown.slice(from, to + 1).map((each) => each.name));
      } else {
        if (!add) marked = new Set();
        if (add && marked.has(entry.name)) marked.delete(entry.name);
        else marked.add(entry.name);
        anchor = place;
      }
      if (saving && !entry.folder) name.value = entry.name;
      showMarks();
      list.children[place].scrollIntoView({ block: "nearest" });
    }

    /** Opens a folder; a file is taken at once. */
    function enter(place: number): void {
      const entry = shown[place];
      if (!entry) return;
      if (entry.folder) ask(id, { type: "list", path: `${listing.path}/${entry.name}` });
      else accept();
    }

    function onListKey(event: KeyboardEvent): void {
      const last = shown.length - 1;
      const page = Math.max(1, Math.floor(list.clientHeight / 24) - 1);
      const steps: Record<string, number> = {
        ArrowDown: at + 1,
        ArrowUp: at - 1,
        PageDown: at + page,
        PageUp: at - page,
        Home: 0,
        End: last,
      };
      if (event.altKey && event.key === "ArrowUp") return;
      if (event.key in steps) {
        event.preventDefault();
        const place = Math.min(last, Math.max(0, steps[event.key]));
        mark(place, { ...none, shiftKey: event.shiftKey });
      } else if (event.key === "Enter") {
        event.stopPropagation();
        if (marked.size === 1 && at >= 0) enter(at);
        else accept();
      } else if (event.key === "Backspace") goUp();
      else if (event.key === "a" && (event.ctrlKey || event.metaKey) && options.many) {
        marked = new Set(shown.filter((each) => !each.folder).map((each) => each.name));
        showMarks();
      } else if (event.key.length === 1 && !event.ctrlKey && !event.metaKey) {
        typed = (event.timeStamp - typedAt > 800 ? "" : typed) + event.key.toLowerCase();
        typedAt = event.timeStamp;
        const found = shown.findIndex((each) => each.name.toLowerCase().startsWith(typed));
        if (found >= 0) mark(found, none);
      } else return;
      event.preventDefault();
    }

    const none = { shiftKey: false, ctrlKey: false, metaKey: false };
    const placeOf = (event: Event): number =>
      [...list.children].indexOf((event.target as Element).closest(".entry") ?? list);
    list.addEventListener("mousedown", (event) => mark(placeOf(event), event));
    list.addEventListener("dblclick", (event) => enter(placeOf(event)));
    list.addEventListener("keydown", onListKey);
    path.addEventListener("keydown", (event) => {
      if (event.key !== "Enter") return;
      event.stopPropagation();
      go(path.value);
    });
    // Their own events end at the edge of the stage, so the keys tell that the text has changed.
    name.addEventListener("keyup", showMarks);
    filter.addEventListener("change", show);

    filter.append(
      ...filters.map(({ name: kind, extensions }) =>
        element("option", {}, `${kind} (${extensions.map((each) => `*.${each}`).join(", ")})`),
      ),
    );
    filter.hidden = !filters.length;
    places.append(
      ...options.places.map((place) => {
        const made = button("", () => go(place.path));
        made.title = place.path;
        made.append(icon(place.icon), place.name);
        return made;
      }),
    );

    const tools = element("div", { className: "tools" }, up, path, hidden);
    if (saving || options.folders) tools.append(makeFolder);
    const fields = element("div", { className: "fields" }, filter);
    if (saving) fields.prepend(element("label", {}, "Name", name));
    const content = element(
      "section",
      {},
      places,
      element("div", { className: "contents" }, heads, list),
    );
    const footer = element("footer", {}, fields, cancel, main);
    const close = open(
      "files",
      [element("h1", {}, options.title), tools, content, note, footer],
      finish,
    );
    const dialog = list.closest("dialog") as HTMLElement;
    dialog.addEventListener("keydown", (event) => {
      const control = event.ctrlKey || event.metaKey;
      if (event.key === "ArrowUp" && event.altKey) goUp();
      else if (event.key.toLowerCase() === "h" && control) toggleHidden();
      else if (event.key === "Enter" && !(event.target instanceof HTMLButtonElement)) accept();
      else return;
      event.preventDefault();
    });
    answerTakers.set(id, onAnswer);
    if (saving) {
      name.focus();
      // The ending stays when a new name is typed.
      const ending = name.value.lastIndexOf(".");
      name.setSelectionRange(0, ending > 0 ? ending : name.value.length);
    } else list.focus();
  }

  return {
    openFileDialog,
    answerFileDialog: (id: number, answer: FileDialogAnswer) => answerTakers.get(id)?.(answer),
  };
}
