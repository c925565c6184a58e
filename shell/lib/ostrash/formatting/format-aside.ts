import { execFile } from "node:child_process";
import { text } from "node:stream/consumers";
import { promisify } from "node:util";
import { type FormatOptions, formatSql } from "./format-sql";

/** Tells the program that it was started to format a text. */
export const formattingFlag = "--formatting";

/**
 * Formats in a process of its own: a dump takes many seconds, and all other requests would wait. Tried
 * with a thread of the backend, one text in two never came back.
 */
export async function formatAside(sql: string, options: FormatOptions): Promise<string> {
  const done = promisify(execFile)(process.execPath, [process.argv[1], formattingFlag], {
    maxBuffer: Number.POSITIVE_INFINITY,
    windowsHide: true,
  });
  // One that has gone is noticed by its exit.
  done.child.stdin!.on("error", () => {}).end(JSON.stringify({ sql, options }));
  return JSON.parse((await done).stdout);
}

export async function runFormatting(): Promise<void> {
  const { sql, options } = JSON.parse(await text(process.stdin));
  process.stdout.write(JSON.stringify(formatSql(sql, options)));
}
