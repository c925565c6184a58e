import { readFileSync } from "node:fs";
import { extname, normalize } from "node:path";
import type { ShellWindow } from "../windowing";
import { appendDesktopLog, errorMessage } from "./desktop-log";
import { replaceFileNow } from "./replace-file";

const limit = 10;
const supportedExtensions = [".sql", ".ostra", ".js", ".ts", ".ostra-notebook"];

export function isSupportedRecentFile(path: string) {
  return supportedExtensions.includes(extname(path).toLowerCase());
}

/**
 * The recently used files, most recent first. Each window has its own list; the one that changed
 * last is kept for the next start.
 */
export class RecentFiles {
  private persisted: string[];
  private readonly byWindow = new WeakMap<ShellWindow, string[]>();

  constructor(
    private readonly path: string,
    private readonly mode: number,
    private readonly onChanged: () => void,
  ) {
    this.persisted = this.readRecentFiles();
  }

  getRecentFiles(window: ShellWindow | undefined): readonly string[] {
    if (!window) return this.persisted;
    let files = this.byWindow.get(window);
    if (!files) {
      files = [...this.persisted];
      this.byWindow.set(window, files);
    }
    return files;
  }

  addRecentFile(window: ShellWindow, path: string) {
    if (!isSupportedRecentFile(path)) return;
    const added = normalize(path);
    const files = this.getRecentFiles(window);
    const wasFirst = files[0] === added;
    this.replace(window, [added, ...files.filter((file) => file !== added)].slice(0, limit));
    if (!wasFirst) this.onChanged();
  }

  removeRecentFile(window: ShellWindow, path: string) {
    const removed = normalize(path);
    const files = this.getRecentFiles(window);
    if (!files.includes(removed)) return;
    this.replace(
      window,
      files.filter((file) => file !== removed),
    );
    this.onChanged();
  }

  private replace(window: ShellWindow, files: string[]) {
    this.byWindow.set(window, files);
    this.persisted = [...files];
    this.writeRecentFiles(this.persisted);
  }

  private readRecentFiles(): string[] {
    try {
      const files: unknown = JSON.parse(readFileSync(this.path, "utf8"));
      if (!Array.isArray(files)) return [];
      return files
        .filter((file) => typeof file === "string" && isSupportedRecentFile(file))
        .slice(0, limit);
    } catch {
      return [];
    }
  }

  private writeRecentFiles(files: string[]) {
    try {
      replaceFileNow(this.path, JSON.stringify(files, undefined, 2), this.mode);
    } catch (error) {
      appendDesktopLog(`failed to persist recent files: ${errorMessage(error)}`);
    }
  }
}
