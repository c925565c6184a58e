import { dirname, resolve } from "node:path";
import type Database from "better-sqlite3";
import { isOwnPlace, userPath } from "../../user-path";

// None of these may read on in another way: what follows a comment could then pass for the file.
const blank = String.raw`(?:[\s\uFEFF]|--[^\n]*(?:\n|$)|/\*(?:[^*]|\*(?!/))*(?:\*/|$))`;
const text = `'((?:[^']|'')*)'|"((?:[^"]|"")*)"`;
const schema = String.raw`(?!into\b)[\w$]+${blank}*`;
const beginning = new RegExp(`^(?:;|${blank})*(attach|vacuum)\\b([^]*)$`, "i");
const attached = new RegExp(`^${blank}*(?:database\\b${blank}*)?(?:${text})${blank}*as\\b`, "i");
const target = new RegExp(
  `^${blank}*(?:${schema})?into\\b${blank}*(?:${text})(?:;|${blank})*$`,
  "i",
);

/**
 * The further file that a statement opens or writes, if it does. Only a plain text tells which one: a
 * statement that puts the name together in another way is refused.
 */
export function fileNamedBy(sql: string, options: Record<string, unknown>): string | undefined {
  const [, verb, rest] = beginning.exec(sql) ?? [];
  const isAttach = verb?.toLowerCase() === "attach";
  if (!verb || (!isAttach && !/\binto\b/i.test(rest))) return undefined;
  const [, single, double] = (isAttach ? attached : target).exec(rest) ?? [];
  const name = single?.replaceAll("''", "'") ?? double?.replaceAll('""', '"');
  if (name === undefined)
    throw new Error("A script must write the name of a file as a plain text.");
  // An empty name and this one stand for no file.
  if (name === "" || name === ":memory:") return undefined;
  return resolve(dirname(userPath(String(options.db_file))), name);
}

/** Nobody reads the client's own files through another one, however a statement names them. */
export function checkAttached(database: Database.Database, sql: string): void {
  if (beginning.exec(sql)?.[1].toLowerCase() !== "attach") return;
  const all = database.pragma("database_list") as { name: string; file: string }[];
  const own = all.find(({ file, name }) => name !== "main" && file && isOwnPlace(file));
  if (!own) return;
  database.exec(`detach "${own.name.replaceAll('"', '""')}"`);
  throw new Error(`"${own.file}" belongs to the client itself.`);
}
