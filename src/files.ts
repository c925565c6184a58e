import { open, readFile, stat } from "node:fs/promises";
import { basename, normalize } from "node:path";
import { promisify } from "node:util";
import { gunzip, gzip } from "node:zlib";
import type { FileDialog, Shell, ShellWindow } from "../windowing";
import { appendDesktopLog, describeError, messageForUser } from "./desktop-log";
import { isSupportedRecentFile, type RecentFiles } from "./recent-files";
import { replaceFile } from "./replace-file";

/** The page opens a file that arrives under this id as a notebook or a script. */
const openSupportedFile = "desktopOpenSupportedFile";

export interface FilesOptions {
  shell: Pick<Shell, "openDialog" | "saveDialog" | "messageBox">;
  recentFiles: RecentFiles;
  sendHostMessage(window: ShellWindow, command: string, data: unknown): void;
  showError(window: ShellWindow, title: string, message: string): void;
}

type PageRequest = Record<string, unknown>;

/** Long texts travel packed: the page would stand still while they are copied. */
const unpack = promisify(gunzip);
const pack = promisify(gzip);
const longestPlainFile = 1_000_000;

/** Does the file work of the pages: dialogs, reading what was chosen, saving. */
export class Files {
  /** Where each script of a window was saved last. */
  private scriptTargets = new WeakMap<ShellWindow, Map<string, string>>();
  /** When each file had last changed that a page has read, in milliseconds. */
  private readonly known = new Map<string, number>();
  /** The same of files that a document has written: it knows what stands there, others don't. */
  private readonly written = new Map<string, number>();

  /** The documents whose user is choosing a file. */
  private readonly asking = new Set<unknown>();

  constructor(private readonly options: FilesOptions) {}

  async showOpenDialog(window: ShellWindow, data: unknown, readContents: boolean) {
    const request: PageRequest = Object(data);
    const paths = await this.options.shell.openDialog(window, {
      ...dialogOf(request, request.openLabel),
      files: request.canSelectFiles !== false,
      folders: request.canSelectFolders === true,
      many: request.canSelectMany === true,
    });
    if (paths.length === 0) return;
    // All are read before anything is sent: one bad file fails the whole request.
    const contents = await Promise.all(readContents ? paths.map((path) => this.read(path)) : []);
    for (const path of paths) this.options.recentFiles.addRecentFile(window, path);
    const files = paths.map((path, index) => ({ path, content: contents[index] }));
    await this.sendSelectedFiles(window, request.id, files);
  }

  async showSaveDialog(window: ShellWindow, data: unknown) {
    const request: PageRequest = Object(data);
    const path = await this.options.shell.saveDialog(window, dialogOf(request, request.saveLabel));
    if (path) await this.sendSelectedFiles(window, request.id, [{ path }]);
  }

  async saveFile(window: ShellWindow, data: unknown) {
    const request: PageRequest = Object(data);
    const { content, encoding } = request;
    if (typeof content !== "string") throw new Error("saveFile requires string content.");
    const path = await this.options.shell.saveDialog(window, dialogOf(request, request.saveLabel));
    if (!path) return;
    await replaceFile(path, Buffer.from(content, encoding === "base64" ? "base64" : "utf8"));
    this.options.recentFiles.addRecentFile(window, path);
  }

  async saveScript(window: ShellWindow, data: unknown) {
    const request: PageRequest = Object(data);
    const { id, content, saveAs } = request;
    if (!isFilled(id)) throw new Error("editorSaveScript requires a script id.");
    if (typeof content !== "string") throw new Error("editorSaveScript requires string content.");
    const targets = this.scriptTargets.get(window) ?? new Map<string, string>();
    this.scriptTargets.set(window, targets);
    const current = isFilled(request.fileName) ? request.fileName : targets.get(id);
    const target =
      (saveAs !== true && current) ||
      (await this.askTarget(window, id, {
        title: "Save Script File",
        start: current ?? textOf(request.caption),
        filters: buildScriptDialogFilters(request.language),
      }));
    if (!target || !(await this.write(window, target, content, request, target === current)))
      return;
    targets.set(id, target);
    this.options.recentFiles.addRecentFile(window, target);
    this.options.sendHostMessage(window, "editorRenameScript", {
      ...request,
      caption: basename(target),
      fileName: target,
    });
  }

  async saveNotebook(window: ShellWindow, data: unknown) {
    const request: PageRequest = Object(data);
    const { id, content, saveAs } = request;
    const fileName = textOf(request.fileName);
    const target =
      (saveAs !== true && fileName) ||
      (await this.askTarget(window, id, {
        title: "Save Ostra Notebook",
        start: fileName ?? textOf(request.defaultFileName) ?? "Untitled.ostra-notebook",
        filters: [{ name: "Ostra Notebook", extensions: ["ostra-notebook"] }],
      }));
    if (!target) return;
    if (typeof content !== "string") throw new Error("editorSaveNotebook requires string content.");
    const { encoding, version } = request;
    const text = encoding === "gzip" ? await unpack(Buffer.from(content, "base64")) : content;
    if (!(await this.write(window, target, text, request, target === fileName))) return;
    this.options.recentFiles.addRecentFile(window, target);
    this.options.sendHostMessage(window, "editorSaveNotebook", { id, fileName: target, version });
  }

  /** Opens a file from the "Open Recent" menu; one that has gone leaves the list. */
  async openRecentFile(window: ShellWindow, path: string) {
    if (!isSupportedRecentFile(path)) return;
    const file = normalize(path);
    const { recentFiles } = this.options;
    try {
      const content = await this.read(file);
      recentFiles.addRecentFile(window, file);
      await this.sendSelectedFiles(window, openSupportedFile, [{ path: file, content }]);
    } catch (error) {
      recentFiles.removeRecentFile(window, file);
      appendDesktopLog(`openRecentFile failed path=${file} error=${describeError(error)}`);
      this.options.showError(window, "Open Recent Failed", messageForUser(error));
    }
  }

  /** Tells the page of a file that was dropped on it, if a connection can lead there. */
  async offerDatabaseFile(window: ShellWindow, path: string) {
    if (await isDatabaseFile(path)) this.options.sendHostMessage(window, "dbFileDropped", path);
    else this.options.showError(window, "No Database File", `${path} is no SQLite database.`);
  }

  forgetScriptTargets(window: ShellWindow) {
    this.scriptTargets.delete(window);
  }

  private async read(path: string) {
    this.known.set(path, await changeTime(path));
    return readFile(path);
  }

  /** Once for each document: its key can be pressed again before the dialog is there. */
  private async askTarget(
    window: ShellWindow,
    id: unknown,
    dialog: Parameters<FilesOptions["shell"]["saveDialog"]>[1],
  ) {
    if (this.asking.has(id)) return undefined;
    this.asking.add(id);
    try {
      return await this.options.shell.saveDialog(window, dialog);
    } finally {
      this.asking.delete(id);
    }
  }

  /** Asks before it replaces what others have written since. False when the user would rather not. */
  private async write(
    window: ShellWindow,
    path: string,
    content: string | Uint8Array,
    { id, keptSince }: PageRequest,
    /** The text began with the file, or was saved there before. */
    isItsFile: boolean,
  ) {
    const document = `${id} ${path}`;
    const known = isItsFile ? (this.written.get(document) ?? this.known.get(path)) : undefined;
    const found = await changeTime(path);
    // A text that has outlived its window can meet what others have written since.
    const isOlder = isItsFile && known === undefined && found > Number(keptSince);
    if (isOlder || (known && found && found !== known)) {
      const pressed = await this.options.shell.messageBox(window, {
        kind: "warning",
        title: "Replace the File?",
        message: `${basename(path)} was changed elsewhere. What was written there would be lost.`,
        buttons: ["Cancel", "Replace"],
      });
      if (pressed !== 1) return false;
    }
    await replaceFile(path, content);
    this.written.set(document, await changeTime(path));
    return true;
  }

  private async sendSelectedFiles(
    window: ShellWindow,
    resourceId: unknown,
    files: { path: string; content?: Uint8Array }[],
  ) {
    // Bytes travel as Base64; the page bridge turns them back.
    const file = await Promise.all(
      files.map(async ({ path, content = Buffer.alloc(0) }) => {
        const isPacked = content.length > longestPlainFile;
        const bytes = Buffer.from(isPacked ? await pack(content, { level: 1 }) : content);
        return { path, content: bytes.toString("base64"), ...(isPacked && { isPacked }) };
      }),
    );
    const data = { resourceId: resourceId ?? "", file };
    this.options.sendHostMessage(window, "selectFile", data);
  }
}

/** A new database is empty until something is written to it. */
async function isDatabaseFile(path: string) {
  const head = "SQLite format 3\0";
  const start = await readStart(path, head.length).catch(() => undefined);
  return start === head || start === "";
}

async function readStart(path: string, length: number) {
  const file = await open(path);
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, 0);
    return buffer.toString("latin1", 0, bytesRead);
  } finally {
    await file.close();
  }
}

/** 0 when there is no such file: then nothing of others can be lost. */
async function changeTime(path: string) {
  return (await stat(path).catch(() => undefined))?.mtimeMs ?? 0;
}

/** The page's map from filter name to extensions, as the dialogs take it. */
export function toDialogFilters(filters: unknown): FileDialog["filters"] {
  if (typeof filters !== "object" || filters === null) return undefined;
  return Object.entries(filters)
    .map(([name, list]) => ({
      name,
      extensions: (Array.isArray(list) ? list : [])
        .filter(isFilled)
        .map((extension) => extension.replace(/^\./, ""))
        .filter(isFilled),
    }))
    .filter(({ extensions }) => extensions.length > 0);
}

export function buildScriptDialogFilters(language: unknown): FileDialog["filters"] {
  const filter = scriptFilters.get(language);
  return filter && [filter];
}

const sql = { name: "SQL", extensions: ["sql"] };
const scriptFilters = new Map<unknown, { name: string; extensions: string[] }>([
  ["ostra", sql],
  ["sql", sql],
  ["typescript", { name: "TypeScript", extensions: ["ts"] }],
  ["javascript", { name: "JavaScript", extensions: ["js"] }],
]);

function dialogOf(request: PageRequest, label: unknown): FileDialog {
  return {
    title: textOf(request.title),
    button: textOf(label),
    start: textOf(request.default),
    filters: toDialogFilters(request.filters),
  };
}

function isFilled(value: unknown): value is string {
  return typeof value === "string" && value !== "";
}

function textOf(value: unknown) {
  return isFilled(value) ? value : undefined;
}
