import { closeSync, existsSync, openSync } from "node:fs";
import { open } from "node:fs/promises";
import { basename, dirname } from "node:path";
import { pathToFileURL } from "node:url";
import type { FileViewerContent, FileViewerReadRequest } from "../protocol/page-bridges";
import type { Sender, Shell, ShellWindow } from "../windowing";
import { appendDesktopLog, describeError, errorMessage } from "./desktop-log";
import type { PrivateFiles } from "./private-files";

interface FileViewerOptions {
  shell: Pick<Shell, "openExternal">;
  privateFiles: PrivateFiles;
  /** Opens a window with the viewer's own bridge and loads its page. */
  openWindow(title: string): Promise<{ window: ShellWindow; load(): Promise<void> }>;
  isTrustedFileViewerUrl(url: string): boolean;
}

export type FileViewerHost = ReturnType<typeof createFileViewerHost>;

/** Shows text files read-only, each in a window of its own that can read nothing else. */
export function createFileViewerHost(options: FileViewerOptions) {
  const pathOfWindow = new Map<ShellWindow, string>();

  const pathFor = ({ window, frameUrl }: Sender) =>
    options.isTrustedFileViewerUrl(frameUrl) ? pathOfWindow.get(window) : undefined;

  return {
    async openFileViewerWindow(path: string) {
      const shown = [...pathOfWindow].find(([, other]) => other === path)?.[0];
      if (shown) {
        shown.restore();
        shown.focus();
        return;
      }
      prepareFile(path, options.privateFiles);
      const { window, load } = await options.openWindow(basename(path));
      pathOfWindow.set(window, path);
      window.on("closed", () => pathOfWindow.delete(window));
      await load();
    },

    async read(sender: Sender, request: unknown): Promise<FileViewerContent | undefined> {
      const path = pathFor(sender);
      if (!path) return undefined;
      try {
        return await readPart(path, Object(request));
      } catch (error) {
        return { error: errorMessage(error) };
      }
    },

    /** Shows the file's folder in the system's file manager. */
    browse(sender: Sender) {
      const path = pathFor(sender);
      if (!path) return;
      options.shell.openExternal(pathToFileURL(dirname(path)).href).catch((error) => {
        appendDesktopLog(`failed to show the folder of ${path}: ${describeError(error)}`);
      });
    },
  };
}

/** A log holds statements of the user. One that was not written yet is shown empty. */
function prepareFile(path: string, { ensurePrivateFile, privateFileMode }: PrivateFiles) {
  try {
    if (existsSync(path)) ensurePrivateFile(path);
    else closeSync(openSync(path, "a", privateFileMode));
  } catch (error) {
    appendDesktopLog(`failed to prepare ${path} for viewing: ${describeError(error)}`);
  }
}

const chunkSize = 1024 * 1024;

/**
 * Reads the end of the file, the bytes that came after `offset`, or with `readMode` "range" the
 * bytes from there on. When more has come than one read may give, or the file has become shorter,
 * it is the end of the file again, and the answer's `offset` says so.
 */
export async function readPart(
  path: string,
  request: FileViewerReadRequest,
): Promise<FileViewerContent> {
  const file = await open(path);
  try {
    const { size } = await file.stat();
    const most = Math.min(positive(request.maxBytes) ?? chunkSize, 16 * chunkSize);
    const asked = positive(request.offset);
    const isExact = request.readMode === "range" && asked !== undefined;
    const follows = asked !== undefined && asked <= size && size - asked <= most;
    const start = isExact || follows ? Math.min(asked, size) : Math.max(0, size - most);
    const buffer = Buffer.alloc(Math.min(most, size - start));
    const { bytesRead } = await file.read(buffer, 0, buffer.length, start);
    const { text, skipped, left } = decodeWhole(
      buffer.subarray(0, bytesRead),
      // What was read before ended with a whole character.
      start > 0 && !follows,
    );
    // A character that is still being written counts as not there yet.
    const wholeSize = start + bytesRead === size ? size - left : size;
    return { content: text, size: wholeSize, offset: start + skipped, fileName: basename(path) };
  } finally {
    await file.close();
  }
}

/** Decodes the characters that lie in the bytes whole; those cut at an end are counted. */
function decodeWhole(bytes: Buffer, mayBeginInside: boolean) {
  let skipped = 0;
  while (mayBeginInside && skipped < 3 && isContinuation(bytes[skipped])) ++skipped;
  let left = 0;
  for (let back = 1; back <= Math.min(3, bytes.length - skipped); ++back) {
    const byte = bytes[bytes.length - back];
    if (isContinuation(byte)) continue;
    if (lengthOfCharacter(byte) > back) left = back;
    break;
  }
  return { text: bytes.toString("utf8", skipped, bytes.length - left), skipped, left };
}

const isContinuation = (byte: number) => (byte & 0xc0) === 0x80;

function lengthOfCharacter(firstByte: number) {
  if (firstByte >= 0xf0) return 4;
  if (firstByte >= 0xe0) return 3;
  return firstByte >= 0xc0 ? 2 : 1;
}

function positive(value: unknown) {
  return Number.isSafeInteger(value) && (value as number) >= 0 ? (value as number) : undefined;
}
