import { button, type Dialogs } from "./dialogs";
import { element, type IconName, icon } from "./draw";
import { FileList, type FolderEntry } from "./file-list";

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

/** An open or save dialog. */
export class FileDialog {
  private folder: FolderListing = { path: "", entries: [] };
  /** The first folder is still being read. What is typed until it comes stays, and Enter waits for it. */
  private isReading = true;
  private isAccepted = false;
  /** The choice that the host was asked about last. */
  private asked = "";
  private readonly up = tool("up", "Folder above (Alt+Up)", () => this.goUp());
  private readonly path = element("input", {
    className: "path",
    spellcheck: false,
    ariaLabel: "Folder",
  });
  private readonly hidden = tool("hidden", "Show hidden files (Ctrl+H)", () => this.toggleHidden());
  private readonly places: HTMLElement;
  private readonly list: FileList;
  /** A question, or what stands in the way. */
  private readonly note = element("div", { className: "note", role: "status" });
  private readonly filter: HTMLSelectElement;
  private readonly name: HTMLInputElement;
  /** Of the name that a new file gets at first. */
  private readonly ending: string;
  private readonly main: HTMLButtonElement;
  private readonly close: () => void;

  constructor(
    dialogs: Dialogs,
    private readonly options: DrawnFileDialog,
    private readonly ask: (request: FileDialogRequest) => void,
  ) {
    const { filters, folders, saving } = options;
    [this.ending = ""] = /(?<=.)\.[^.]*$/.exec(options.name) ?? [];
    this.places = placesView(options.places, (path) => this.go(path));
    this.filter = filterField(filters);
    this.name = element("input", { value: options.name, spellcheck: false, ariaLabel: "Name" });
    this.main = button(options.button, () => this.accept(), true);
    this.list = new FileList(options, {
      marked: (entry) => this.onMarked(entry),
      entered: (entry, isPressed) => this.enter(entry, isPressed),
      up: () => this.goUp(),
      notFound: (typed) => this.beginName(typed),
    });
    if (filters.length) this.list.filter(filters[0].extensions);
    this.filter.addEventListener("change", () =>
      this.list.filter(filters[this.filter.selectedIndex].extensions),
    );
    onEnter(this.path, () => this.takePath());
    // Their own events end at the edge of the stage, so the keys tell that the text has changed.
    for (const field of [this.name, this.path])
      field.addEventListener("keyup", () => this.showReadiness());

    const title = element("h1", {}, options.title);
    const tools = element("div", { className: "tools" }, this.up, this.path, this.hidden);
    if (saving || folders) tools.append(tool("newFolder", "New folder", () => this.askName()));
    const content = element("section", {}, this.places, this.list.view);
    const fields = element("div", { className: "fields" }, this.filter);
    if (saving) fields.prepend(element("label", {}, "Name", this.name));
    const cancel = button("Cancel", () => this.cancel());
    const footer = element("footer", {}, fields, cancel, this.main);
    this.close = dialogs.open("files", [title, tools, content, this.note, footer], () =>
      this.leave(),
    );
    title.parentElement?.addEventListener("keydown", (event) => this.onKey(event));
    this.showReadiness();
    if (saving) this.focusName();
    else this.list.focus();
  }

  /** What the host answers. */
  take({ done, error, exists, listing, mark }: FileDialogAnswer): void {
    if (done) {
      this.close();
      return;
    }
    this.tell("");
    if (listing) this.show(listing, mark);
    if (error) this.tell("error", icon("error"), error);
    if (exists) {
      const replace = button("Replace", () => this.accept(true));
      this.tell("question", icon("warning"), `“${exists}” exists already.`, replace);
      replace.focus();
    }
    if (!this.isReading) return;
    this.isReading = false;
    if (listing && this.isAccepted) this.accept();
  }

  private show(listing: FolderListing, mark?: string): void {
    this.folder = listing;
    if (!this.isReading || !this.path.value) this.path.value = listing.path;
    this.up.disabled = !listing.parent;
    for (const place of this.places.querySelectorAll("button")) {
      place.ariaCurrent = String(place.title === listing.path);
    }
    this.list.show(listing.entries, mark);
  }

  private enter(entry: FolderEntry | undefined, isPressed = false): void {
    if (!entry?.folder) {
      this.accept();
      return;
    }
    this.go(`${this.folder.path}/${entry.name}`);
    // Whoever points at the place of a new file types its name next.
    if (isPressed && this.options.saving) this.focusName();
  }

  private go(path: string): void {
    this.isAccepted = false;
    // It is meant from now on, however long it takes to read.
    this.path.value = path;
    this.ask({ type: "list", path });
  }

  /** Where folders are chosen, the one that is shown already is meant. */
  private takePath(): void {
    const { folder, list, options, path } = this;
    const isChosen = !options.files && !options.saving && !list.marked.length;
    if (isChosen && path.value === folder.path) this.accept();
    else this.go(path.value);
  }

  private goUp(): void {
    if (this.folder.parent) this.go(this.folder.parent);
  }

  private toggleHidden(): void {
    this.hidden.ariaPressed = String(this.list.toggleHidden());
  }

  private accept(replaces = false): void {
    if (this.isReading) {
      this.isAccepted = true;
      return;
    }
    const { filter, isTyped, list, options, path } = this;
    // Without a name, the typed path itself is meant.
    const marked = isTyped ? [""] : list.marked;
    const names = options.saving ? [this.newName()].filter(Boolean) : marked;
    const choice = { path: path.value, names, filter: filter.selectedIndex };
    const text = JSON.stringify(choice);
    // "Replace" is meant for the file in the question, not for a name that was typed since.
    const replace = replaces && text === this.asked;
    this.asked = text;
    this.ask({ type: "accept", ...choice, replace });
  }

  /** Some type the ending, though it has stayed behind what they type. */
  private newName(): string {
    const { ending, folder } = this;
    const text = this.name.value.trim();
    const isTwice = ending && text.endsWith(ending + ending);
    const isThere = folder.entries.some(({ name }) => name === text);
    return isTwice && !isThere ? text.slice(0, -ending.length) : text;
  }

  private cancel(): void {
    this.ask({ type: "cancel" });
    this.close();
  }

  /** Escape ends a question in the dialog first. */
  private leave(): void {
    if (!this.note.classList.contains("question")) {
      this.cancel();
      return;
    }
    this.tell("");
    if (this.options.saving) this.name.focus();
    else this.list.focus();
  }

  private tell(kind: "" | "error" | "question", ...content: (Node | string)[]): void {
    this.note.className = `note ${kind}`;
    this.note.replaceChildren(...content);
  }

  /** For a new folder. */
  private askName(): void {
    const ariaLabel = "Name of the new folder";
    const field = element("input", { value: "New folder", spellcheck: false, ariaLabel });
    const make = (): void => {
      this.ask({ type: "makeFolder", path: this.folder.path, name: field.value });
      // Enter leads into it then.
      this.list.focus();
    };
    onEnter(field, make);
    this.tell("question", `${ariaLabel}:`, field, button("Create", make));
    field.select();
  }

  /** The ending stays when a new name is typed. */
  private focusName(): void {
    this.name.focus();
    this.name.setSelectionRange(0, this.name.value.length - this.ending.length);
  }

  /** Whoever types what is not in the list, or on a button such as "Replace", names the new file. */
  private beginName(typed: string): void {
    if (!this.options.saving) return;
    this.tell("");
    this.name.value = typed + this.ending;
    this.name.focus();
    this.name.setSelectionRange(typed.length, typed.length);
  }

  private onMarked(entry: FolderEntry | undefined): void {
    const { folder, isReading, name, options, path } = this;
    if (entry && !isReading) {
      // It lies here, whatever was typed.
      path.value = folder.path;
      if (options.saving && !entry.folder) name.value = entry.name;
    }
    this.showReadiness();
  }

  /** Another path than that of the folder that is shown. */
  private get isTyped(): boolean {
    return this.path.value !== this.folder.path;
  }

  private showReadiness(): void {
    const { isTyped, list, main, name, options } = this;
    const isChosen = isTyped || list.marked.length || options.folders;
    main.disabled = !(options.saving ? name.value.trim() : isChosen);
  }

  private onKey(event: KeyboardEvent): void {
    if (event.isComposing) return;
    const { list, path } = this;
    const { key, target } = event;
    // A list of choices looks for what is typed itself.
    const isField = target instanceof HTMLInputElement || target instanceof HTMLSelectElement;
    const letter = event.ctrlKey || event.metaKey ? key.toLowerCase() : "";
    if (key === "ArrowUp" && event.altKey) this.goUp();
    else if (letter === "h") this.toggleHidden();
    else if (letter === "a" && !isField) list.markAll();
    else if (key === "Enter" && !(target instanceof HTMLButtonElement)) this.accept();
    else if (key === "ArrowDown" && target === path) list.focus();
    else if (/^[/~]$/.test(key) && !isField) {
      // No name begins so: it is a path.
      path.value = key;
      path.focus();
    } else if (/^[^ ]$/.test(key) && !isField && !letter && !event.altKey) this.beginName(key);
    else return;
    event.preventDefault();
  }
}

function tool(picture: IconName, title: string, onClick: () => void): HTMLButtonElement {
  const made = button("", onClick);
  made.append(icon(picture));
  return Object.assign(made, { className: "tool", title, ariaLabel: title });
}

function onEnter(field: HTMLInputElement, action: () => void): void {
  field.addEventListener("keydown", (event) => {
    if (event.key !== "Enter" || event.isComposing) return;
    event.stopPropagation();
    action();
  });
}

function placesView(places: DrawnFileDialog["places"], go: (path: string) => void): HTMLElement {
  const buttons = places.map((place) => {
    const made = button("", () => go(place.path));
    made.title = place.path;
    made.append(icon(place.icon), place.name);
    return made;
  });
  return element("nav", { ariaLabel: "Places" }, ...buttons);
}

function filterField(filters: DrawnFileDialog["filters"]): HTMLSelectElement {
  const options = filters.map(({ extensions, name }) => {
    const endings = extensions.map((each) => (each === "*" ? each : `*.${each}`)).join(", ");
    return element("option", {}, `${name} (${endings})`);
  });
  return element("select", { ariaLabel: "Kind of file", hidden: !filters.length }, ...options);
}
