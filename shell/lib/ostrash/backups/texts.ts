import { clockText } from "../engines/ostra/types/temporal";

/** "2026-12-30 13:05", local time. */
export function timeText(milliseconds: number): string {
  return secondsText(milliseconds).slice(0, 16);
}

export function secondsText(milliseconds: number): string {
  return clockText(new Date(milliseconds)).slice(0, 19);
}

export function sizeText(bytes: number): string {
  const units = ["bytes", "KB", "MB", "GB", "TB", "PB"];
  const power = Math.min(units.length - 1, Math.floor(Math.log2(Math.max(1, bytes)) / 10));
  const value = bytes / 1024 ** power;
  return `${value.toFixed(power > 0 && value < 100 ? 1 : 0)} ${units[power]}`;
}

const reasons: Record<string, string> = {
  ENOSPC: "The disk is full",
  SQLITE_FULL: "The disk is full",
  EDQUOT: "The disk quota is used up",
  EACCES: "Permission denied",
  EPERM: "Permission denied",
  EROFS: "The disk is read-only",
  SQLITE_READONLY: "The file is read-only",
  SQLITE_CANTOPEN: "The file cannot be opened or made",
  ENOENT: "There is no such file or folder",
  ENOTDIR: "That is no folder",
};

/** Says what is wrong with a file or a disk. Other errors are for the user already. */
export function plainError(error: unknown): unknown {
  const isOfFiles = typeof (error as { code?: unknown }).code === "string";
  return isOfFiles ? new Error(failureText(error), { cause: error }) : error;
}

/** What went wrong with files, in words for the user. */
export function failureText(error: unknown): string {
  const { code: given, path, message } = error as NodeJS.ErrnoException;
  // The server's own errors have numbers.
  const code = String(given ?? "");
  const reason = reasons[code] ?? reasons[code.split("_").slice(0, 2).join("_")];
  if (!reason) return message ?? String(error);
  return path ? `${reason}: "${path}".` : `${reason}.`;
}
