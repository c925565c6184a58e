import { existsSync } from "node:fs";
import { access, constants, mkdir, readdir, stat } from "node:fs/promises";
import { homedir } from "node:os";
import { basename, dirname, extname, join, resolve } from "node:path";
import type {
  DrawnFileDialog,
  FileDialogAnswer,
  FileDialogRequest,
  FolderListing,
} from "./page/file-dialog";
import type { FolderEntry } from "./page/file-list";
import type { FileDialog } from "./shell";

/** The host's half of a file dialog: it reads the folders and decides what a choice means. */
export class FileChooser {
  /** Where a file was chosen last: the next one is often beside it. */
  static lastFolder = homedir();
  /** The one that is shown. Typed paths begin there. */
  private folder = homedir();

  constructor(
    private readonly dialog: FileDialog,
    private readonly saving: boolean,
    private readonly end: (paths: string[]) => void,
  ) {}

  /** What the page draws at first. */
  async drawn(id: number): Promise<DrawnFileDialog> {
    const { title, button, start, filters = [], files = true, folders, many } = this.dialog;
    return {
      id,
      saving: this.saving,
      title: title || (this.saving ? "Save" : "Open"),
      button: button || (this.saving ? "Save" : "Open"),
      name: this.saving && start && !(await isFolder(start)) ? basename(start) : "",
      filters,
      files,
      folders: folders ?? false,
      many: many ?? false,
      places: await places(),
    };
  }

  /** The folder of the start path; a file that is there already is marked. */
  async start(): Promise<FileDialogAnswer> {
    const start = resolvePath(FileChooser.lastFolder, this.dialog.start ?? "");
    const mark = (await isFolder(start)) ? undefined : basename(start);
    const path = await nearestFolder(mark ? dirname(start) : start);
    return { ...(await this.answer({ type: "list", path })), mark };
  }

  async answer(request: FileDialogRequest): Promise<FileDialogAnswer> {
    try {
      switch (request.type) {
        case "list": {
          const path = resolvePath(this.folder, request.path);
          // A typed path may lead to a file.
          if (!this.saving && (await isFile(path))) return await this.open({ path, names: [path] });
          return await this.list(path);
        }
        case "makeFolder":
          await mkdir(join(request.path, request.name));
          return { ...(await this.list(request.path)), mark: request.name };
        case "cancel":
          this.end([]);
          return { done: true };
        case "accept": {
          // The folder can be a typed one.
          const choice = { ...request, path: resolvePath(this.folder, request.path) };
          return this.saving ? await this.save(choice) : await this.open(choice);
        }
      }
    } catch (error) {
      return { error: sentenceOf(error as NodeJS.ErrnoException) };
    }
  }

  private async list(path: string): Promise<FileDialogAnswer> {
    const listing = await listFolder(path);
    this.folder = path;
    return { listing };
  }

  private finish(paths: string[]): void {
    FileChooser.lastFolder = dirname(paths[0]);
    this.end(paths);
  }

  private async open(request: Pick<Accept, "path" | "names">): Promise<FileDialogAnswer> {
    const { files = true, folders = false } = this.dialog;
    const paths = request.names.map((name) => resolvePath(request.path, name));
    if (!paths.length && folders) paths.push(request.path);
    const lost = paths.find((path) => path.includes("\ufffd") && !existsSync(path));
    if (lost) return { error: `Rename ${basename(lost)} first: its name is not written in UTF-8.` };
    const kinds = await Promise.all(paths.map((path) => stat(path)));
    if (!folders && paths.length === 1 && kinds[0].isDirectory()) {
      return this.list(paths[0]);
    }
    // What is neither, such as a pipe, would be read without end.
    const chosen = paths.filter((_, index) =>
      kinds[index].isDirectory() ? folders : files && kinds[index].isFile(),
    );
    if (!chosen.length) return { error: folders ? "Choose a folder." : "Choose a file." };
    // Once the dialog has gone, nobody would say that a file may not be read.
    await Promise.all(chosen.map((path) => access(path, constants.R_OK)));
    this.finish(chosen);
    return { done: true };
  }

  private async save(request: Accept): Promise<FileDialogAnswer> {
    const [name] = request.names;
    if (!name) return { error: "Enter a name for the file." };
    let path = resolvePath(request.path, name);
    if (await isFolder(path)) return this.list(path);
    const ending = this.dialog.filters?.[request.filter]?.extensions[0];
    if (ending && ending !== "*" && !extname(path)) path += `.${ending}`;
    if (!(await isFolder(dirname(path)))) return { error: `There is no folder ${dirname(path)}.` };
    const exists = await stat(path).then(
      () => true,
      () => false,
    );
    if (exists && !request.replace) return { exists: basename(path) };
    this.finish([path]);
    return { done: true };
  }
}

type Accept = Extract<FileDialogRequest, { type: "accept" }>;

/** A typed path may begin at the home folder. */
function resolvePath(folder: string, path: string): string {
  return resolve(folder, path.replace(/^~(?=$|[/\\])/, homedir()));
}

async function isFolder(path: string): Promise<boolean> {
  return stat(path).then(
    (found) => found.isDirectory(),
    () => false,
  );
}

async function isFile(path: string): Promise<boolean> {
  return stat(path).then(
    (found) => found.isFile(),
    () => false,
  );
}

/** The folder itself, or the first above it that can be read: only what is shown can take a file. */
async function nearestFolder(path: string): Promise<string> {
  const isReadable = await readdir(path).then(
    () => true,
    () => false,
  );
  return isReadable || dirname(path) === path ? path : nearestFolder(dirname(path));
}

async function listFolder(path: string): Promise<FolderListing> {
  const found = await readdir(path, { withFileTypes: true });
  const entries = await Promise.all(
    found.map(async (entry): Promise<FolderEntry> => {
      // A link counts as what it leads to; one that leads nowhere is still shown.
      const state = await stat(join(path, entry.name)).catch(() => undefined);
      return {
        name: entry.name,
        folder: state?.isDirectory() ?? false,
        size: state?.size ?? 0,
        changed: state?.mtimeMs ?? 0,
      };
    }),
  );
  const parent = dirname(path);
  return { path, parent: parent === path ? undefined : parent, entries };
}

async function places(): Promise<DrawnFileDialog["places"]> {
  const home = homedir();
  const below = ["Desktop", "Documents", "Downloads"].map((name) => join(home, name));
  const there = await Promise.all(below.map(isFolder));
  return [
    { name: "Home", path: home, icon: "home" },
    ...below
      .filter((_, index) => there[index])
      .map((path) => ({ name: basename(path), path, icon: "folder" as const })),
    { name: "Computer", path: resolve("/"), icon: "disk" },
  ];
}

function sentenceOf({ code, message, path }: NodeJS.ErrnoException): string {
  const sentences: Record<string, string> = {
    EACCES: `You may not open ${path}.`,
    EPERM: `You may not change ${path}.`,
    EEXIST: `${path} exists already.`,
    ENAMETOOLONG: "The name is too long.",
    ENOENT: `There is no ${path}.`,
    ENOTDIR: `${path} is no folder.`,
    EROFS: `Nothing can be written to ${path}.`,
  };
  return sentences[code ?? ""] ?? message;
}
