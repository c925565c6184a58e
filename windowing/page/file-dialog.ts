import type { Dialogs } from "./dialogs";
import { element, type IconName, icon } from "./draw";
import { createFileList, type FolderEntry } from "./file-list";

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

/** The open and save dialogs. */
export function createFileDialogs(
  { open, button }: Dialogs,
  ask: (dialog: number, request: FileDialogRequest) => void,
) {
  const answerTakers = new Map<number, (answer: FileDialogAnswer) => void>();

  function iconButton(picture: IconName, title: string, onClick: () => void): HTMLButtonElement {
    const made = button("", onClick);
    made.append(icon(picture));
    return Object.assign(made, { className: "tool", title, ariaLabel: title });
  }

  function openFileDialog(options: DrawnFileDialog): void {
    const { id, saving, filters } = options;
    let folder: FolderListing = { path: "", entries: [] };
    /** The first folder is still being read. What is typed until it comes stays, and Enter waits for it. */
    let isReading = true;
    let isAccepted = false;
    /** The choice that the host was asked about last. */
    let asked = "";

    const list = createFileList(options, {
      marked(entry) {
        if (saving && entry && !entry.folder && !isReading) name.value = entry.name;
        showReadiness();
      },
      entered(entry) {
        if (entry?.folder) go(`${folder.path}/${entry.name}`);
        else accept();
      },
      up: () => goUp(),
    });
    const path = element("input", { className: "path", spellcheck: false, ariaLabel: "Folder" });
    const up = iconButton("up", "Folder above (Alt+Up)", goUp);
    const hidden = iconButton("hidden", "Show hidden files (Ctrl+H)", toggleHidden);
    const tools = element("div", { className: "tools" }, up, path, hidden);
    if (saving || options.folders) {
      tools.append(iconButton("newFolder", "New folder", askFolderName));
    }
    const places = element("nav", { ariaLabel: "Places" });
    const name = element("input", { value: options.name, spellcheck: false, ariaLabel: "Name" });
    const filter = element("select", { ariaLabel: "Kind of file", hidden: !filters.length });
    const fields = element("div", { className: "fields" }, filter);
    if (saving) fields.prepend(element("label", {}, "Name", name));
    const note = element("div", { className: "note", role: "status" });
    const main = button(options.button, () => accept(), true);

    function go(to: string): void {
      isAccepted = false;
      ask(id, { type: "list", path: to });
    }

    function goUp(): void {
      if (folder.parent) go(folder.parent);
    }

    function toggleHidden(): void {
      hidden.ariaPressed = String(list.toggleHidden());
    }

    function showReadiness(): void {
      const isReady = saving ? name.value.trim() : list.marked().length || options.folders;
      main.disabled = !isReady;
    }

    function accept(replaces = false): void {
      if (isReading) {
        isAccepted = true;
        return;
      }
      const names = saving ? [name.value.trim()].filter(Boolean) : list.marked();
      const choice = { path: folder.path, names, filter: filter.selectedIndex };
      const text = JSON.stringify(choice);
      // "Replace" is meant for the file in the question, not for a name that was typed since.
      const replace = replaces && text === asked;
      asked = text;
      ask(id, { type: "accept", ...choice, replace });
    }

    function cancel(): void {
      ask(id, { type: "cancel" });
      close();
    }

    /** Escape ends a question in the dialog first. */
    function leave(): void {
      if (!note.classList.contains("question")) {
        cancel();
        return;
      }
      tell("");
      if (saving) name.focus();
      else list.focus();
    }

    function tell(kind: "" | "error" | "question", ...content: (Node | string)[]): void {
      note.className = `note ${kind}`;
      note.replaceChildren(...content);
    }

    function askFolderName(): void {
      const ariaLabel = "Name of the new folder";
      const field = element("input", { value: "New folder", spellcheck: false, ariaLabel });
      const make = (): void =>
        ask(id, { type: "makeFolder", path: folder.path, name: field.value });
      onEnter(field, make);
      tell("question", `${ariaLabel}:`, field, button("Create", make));
      field.select();
    }

    function onEnter(field: HTMLInputElement, action: () => void): void {
      field.addEventListener("keydown", (event) => {
        if (event.key !== "Enter" || event.isComposing) return;
        event.stopPropagation();
        action();
      });
    }

    function onAnswer(answer: FileDialogAnswer): void {
      const { listing, mark, error, exists, done } = answer;
      if (done) {
        close();
        return;
      }
      tell("");
      if (listing) {
        folder = listing;
        if (!isReading || !path.value) path.value = listing.path;
        up.disabled = !listing.parent;
        for (const place of places.querySelectorAll("button")) {
          place.ariaCurrent = String(place.title === listing.path);
        }
        list.show(listing.entries, mark);
      }
      if (error) tell("error", icon("error"), error);
      if (exists) {
        const replace = button("Replace", () => accept(true));
        tell("question", icon("warning"), `“${exists}” exists already.`, replace);
        replace.focus();
      }
      if (!isReading) return;
      isReading = false;
      if (listing && isAccepted) accept();
    }

    onEnter(path, () => go(path.value));
    // Their own events end at the edge of the stage, so the keys tell that the text has changed.
    name.addEventListener("keyup", showReadiness);
    filter.addEventListener("change", () => list.filter(filters[filter.selectedIndex].extensions));
    for (const { name: kind, extensions } of filters) {
      const endings = extensions.map((each) => (each === "*" ? each : `*.${each}`)).join(", ");
      filter.append(element("option", {}, `${kind} (${endings})`));
    }
    if (filters.length) list.filter(filters[0].extensions);
    for (const place of options.places) {
      const made = button("", () => go(place.path));
      made.title = place.path;
      made.append(icon(place.icon), place.name);
      places.append(made);
    }

    const title = element("h1", {}, options.title);
    const content = element("section", {}, places, list.view);
    const footer = element("footer", {}, fields, button("Cancel", cancel), main);
    const close = open("files", [title, tools, content, note, footer], leave);
    const isText = (target: EventTarget | null) => target instanceof HTMLInputElement;
    title.parentElement?.addEventListener("keydown", (event) => {
      if (event.isComposing) return;
      const control = event.ctrlKey || event.metaKey;
      if (event.key === "ArrowUp" && event.altKey) goUp();
      else if (event.key.toLowerCase() === "h" && control) toggleHidden();
      else if (event.key.toLowerCase() === "a" && control && !isText(event.target)) list.markAll();
      else if (event.key === "Enter" && !(event.target instanceof HTMLButtonElement)) accept();
      else if (event.key === "ArrowDown" && event.target === path) list.focus();
      else if (/^[/~]$/.test(event.key) && !isText(event.target)) {
        // No name begins so: it is a path.
        path.value = event.key;
        path.focus();
      } else return;
      event.preventDefault();
    });
    answerTakers.set(id, onAnswer);
    showReadiness();
    if (!saving) {
      list.focus();
      return;
    }
    name.focus();
    // The ending stays when a new name is typed.
    const ending = name.value.lastIndexOf(".");
    name.setSelectionRange(0, ending > 0 ? ending : name.value.length);
  }

  return {
    openFileDialog,
    answerFileDialog: (id: number, answer: FileDialogAnswer) => answerTakers.get(id)?.(answer),
  };
}
