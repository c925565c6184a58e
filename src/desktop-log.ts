import { appendFileSync, renameSync, statSync } from "node:fs";

/** From this size on the next start begins a new log, and keeps the former one beside it. */
const largestSize = 4 << 20;

let logFile: { path: string; mode: number } | undefined;

/** From now on `appendDesktopLog` writes to this file. */
export function openDesktopLog(path: string, mode: number) {
  logFile = { path, mode };
  const { size = 0 } = statSync(path, { throwIfNoEntry: false }) ?? {};
  if (size > largestSize) renameSync(path, `${path}.1`);
}

/** Writes one line to the host log. Logging never fails what is being logged. */
export function appendDesktopLog(message: string) {
  if (!logFile) return;
  try {
    const line = `[${new Date().toISOString()}] ${message}\n`;
    appendFileSync(logFile.path, line, { mode: logFile.mode });
  } catch {
    // A full disk or a removed folder must not stop the work.
  }
}

/** An error as the log tells it: with its stack where there is one. */
export function describeError(error: unknown) {
  return error instanceof Error ? (error.stack ?? error.message) : String(error);
}

export function errorMessage(error: unknown) {
  return error instanceof Error ? error.message : String(error);
}

/** "EACCES: permission denied, open '/a.sql'" is for logs. Users read "Permission denied: /a.sql". */
export function messageForUser(error: unknown) {
  const message = errorMessage(error);
  const [, first, rest, path] = /^E[A-Z]+: (.)([^,]*), \w+(?: '(.*)')?$/s.exec(message) ?? [];
  if (!first) return message;
  return first.toUpperCase() + rest + (path ? `: ${path}` : "");
}
