import { readFileSync, statSync } from "node:fs";
import { homedir } from "node:os";
import { isAbsolute, join, normalize } from "node:path";

/** A path as the user typed it. Others would depend on the folder that the client was started in. */
export function userPath(text: string): string {
  if (/^~(?=$|[/\\])/.test(text)) return join(homedir(), text.slice(1));
  if (isAbsolute(text)) return normalize(text);
  throw new Error(`"${text}" is no full path: begin with "/" or "~/".`);
}

/** The file at such a path. */
export function readNamed(text: string): Buffer {
  const path = userPath(text);
  if (statSync(path, { throwIfNoEntry: false })?.isFile()) return readFileSync(path);
  throw new Error(`There is no file "${path}".`);
}
