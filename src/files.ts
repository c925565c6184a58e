import { randomUUID } from "node:crypto";
import { open, readFile } from "node:fs/promises";
import { basename, normalize } from "node:path";
import type { OpenedFile } from "../protocol/page-bridges";
import type { FileDialog, Shell, ShellWindow } from "../windowing";
import { appendDesktopLog, describeError, messageForUser } from "./desktop-log";
import { DocumentFiles, fingerprintOf } from "./document-files";
import { isSupportedRecentFile, type RecentFiles } from "./recent-files";

/** The page opens a file that arrives under this id as a notebook or a script. */
const openSupportedFile = "desktopOpenSupportedFile";

export interface FilesOptions {
  shell: Pick<Shell, "openDialog" | "saveDialog" | "messageBox">;
  recentFiles: RecentFiles;
  sendHostMessage(window: ShellWindow, command: string, data: unknown): void;
  showError(window: ShellWindow, title: string, message: string): void;
}

type PageRequest = Record<string, unknown>;

/** Does the file work of the pages: dialogs, reading what was chosen, saving. */
export class Files {
  private readonly documents = new DocumentFiles();

  constructor(private readonly options: FilesOptions) {}

  async showOpenDialog(window: ShellWindow, data: unknown, readContents: boolean) {
    const request: PageRequest = Object(data);
    const files = await this.chooseFiles(window, request, readContents);
    if (files.length > 0) await this.sendSelectedFiles(window, request.id, files);
  }

  /** Opens the dialog for a page that waits for the answer. An empty list: cancelled. */
  async openFiles(window: ShellWindow, data: unknown): Promise<OpenedFile[]> {
    return (await this.chooseFiles(window, Object(data), true)).map(toPage);
  }

  async showSaveDialog(window: ShellWindow, data: unknown) {
    const request: PageRequest = Object(data);
    const path = await this.options.shell.saveDialog(window, dialogOf(request, request.saveLabel));
    if (path) await this.sendSelectedFiles(window, request.id, [{ path }]);
  }

  /** Resolves with the path that was written, or with nothing when the user has cancelled. */
  async saveFile(window: ShellWindow, data: unknown) {
    const request: PageRequest = Object(data);
    const { content, encoding } = request;
    if (typeof content !== "string") throw new Error("saveFile requires string content.");
    const path = await this.options.shell.saveDialog(window, dialogOf(request, request.saveLabel));
    if (!path) return undefined;
    const bytes = Buffer.from(content, encoding === "base64" ? "base64" : "utf8");
    await this.documents.write(path, bytes);
    this.options.recentFiles.addRecentFile(window, path);
    return path;
  }

  async saveScript(window: ShellWindow, data: unknown) {
    const { content, ...request }: PageRequest = Object(data);
    if (!isFilled(request.id)) throw new Error("editorSaveScript requires a script id.");
    if (typeof content !== "string") throw new Error("editorSaveScript requires string content.");
    const dialog = {
      title: "Save Script File",
      start: textOf(request.caption),
      filters: buildScriptDialogFilters(request.language),
    };
    await this.saveDocument(
      window,
      request,
      dialog,
      () => content,
      (file) => {
        // All but the text, which the page has.
        const answer = { ...request, caption: basename(file.fileName), ...file };
        this.options.sendHostMessage(window, "editorRenameScript", answer);
      },
    );
  }

  async saveNotebook(window: ShellWindow, data: unknown) {
    const request: PageRequest = Object(data);
    const { content, id, version } = request;
    const read = () => {
      if (typeof content === "string") return content;
      throw new Error("editorSaveNotebook requires string content.");
    };
    const dialog = {
      title: "Save Ostra Notebook",
      start: textOf(request.defaultFileName) ?? "Untitled.ostra-notebook",
      filters: [{ name: "Ostra Notebook", extensions: ["ostra-notebook"] }],
    };
    await this.saveDocument(window, request, dialog, read, (file) =>
      this.options.sendHostMessage(window, "editorSaveNotebook", { id, ...file, version }),
    );
  }

  /** Opens a file from the "Open Recent" menu; one that has gone leaves the list. */
  async openRecentFile(window: ShellWindow, path: string) {
    if (!isSupportedRecentFile(path)) return;
    const file = normalize(path);
    const { recentFiles } = this.options;
    const resourceId = `${openSupportedFile} ${randomUUID()}`;
    try {
      // The page knows what is on the screen now. The file may take its time.
      this.options.sendHostMessage(window, "fileIsComing", { resourceId });
      const content = await readFile(file);
      recentFiles.addRecentFile(window, file);
      await this.sendSelectedFiles(window, resourceId, [{ path: file, content }]);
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

  /** Resolves when nothing is being written any more. */
  written(): Promise<void> {
    return this.documents.written();
  }

  private async chooseFiles(window: ShellWindow, request: PageRequest, readContents: boolean) {
    const paths = await this.options.shell.openDialog(window, {
      ...dialogOf(request, request.openLabel),
      files: request.canSelectFiles !== false,
      folders: request.canSelectFolders === true,
      many: request.canSelectMany === true,
    });
    // All are read before anything is sent: one bad file fails the whole request.
    const contents = await Promise.all(readContents ? paths.map((path) => readFile(path)) : []);
    for (const path of paths) this.options.recentFiles.addRecentFile(window, path);
    return paths.map((path, index) => ({ path, content: contents[index] }));
  }

  private async saveDocument(
    window: ShellWindow,
    { fileName, fingerprint, id, saveAs }: PageRequest,
    dialog: FileDialog,
    content: () => string,
    answer: (file: { fileName: string; fingerprint?: string }) => void,
  ) {
    const { recentFiles, shell } = this.options;
    await this.documents.save({
      id: String(id),
      known: isFilled(fileName) ? { path: fileName, fingerprint: textOf(fingerprint) } : undefined,
      saveAs: saveAs === true,
      content,
      choose: (path) => shell.saveDialog(window, { ...dialog, start: path ?? dialog.start }),
      mayReplace: async (path) => {
        const pressed = await shell.messageBox(window, {
          kind: "warning",
          title: "Replace the File?",
          message: `${basename(path)} was changed elsewhere. What was written there would be lost.`,
          buttons: ["Cancel", "Replace"],
        });
        return pressed === 1;
      },
      onWritten: ({ fingerprint, path }) => {
        recentFiles.addRecentFile(window, path);
        answer({ fileName: path, fingerprint });
      },
    });
  }

  private async sendSelectedFiles(
    window: ShellWindow,
    resourceId: unknown,
    files: { path: string; content?: Uint8Array<ArrayBuffer> }[],
  ) {
    const data = { resourceId: resourceId ?? "", file: files.map(toPage) };
    this.options.sendHostMessage(window, "selectFile", data);
  }
}

function toPage({
  content,
  path,
}: {
  path: string;
  content?: Uint8Array<ArrayBuffer>;
}): OpenedFile {
  if (!content) return { path, content: new Uint8Array() };
  return { path, content, fingerprint: fingerprintOf(content) };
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
