import { dirname, resolve } from "node:path";
import type Database from "better-sqlite3";
import { checkLog } from "../../files";
import { isOwnPlace, userPath } from "../../user-path";

const pieces =
  /[\s;\uFEFF]+|--[^\n]*|\/\*[\s\S]*?(?:\*\/|$)|((?:'[^']*')+|(?:"[^"]*")+|[\w$\u0080-\uffff]+|[\s\S])/g;

/** The first words, texts and signs of a statement, without what is between them. */
function beginningOf(sql: string): string[] {
  const found: string[] = [];
  for (const [, piece] of sql.matchAll(pieces)) {
    if (piece !== undefined) found.push(piece);
    if (found.length === 6) break;
  }
  return found;
}

const isWord = (piece: string | undefined, word: string) => piece?.toLowerCase() === word;

/**
 * The further file that a statement opens or writes, if it does. Only a plain text tells which one: a
 * statement that puts the name together in another way is refused.
 */
export function fileNamedBy(sql: string, options: Record<string, unknown>): string | undefined {
  const [verb, ...rest] = beginningOf(sql);
  const isAttach = isWord(verb, "attach");
  if (!isAttach && !(isWord(verb, "vacuum") && rest.length > 1)) return undefined;
  // "DATABASE" can be left out, and the schema before "INTO".
  if (isAttach ? isWord(rest[0], "database") : !isWord(rest[0], "into")) rest.shift();
  const [text, end] = isAttach ? rest : rest.slice(1);
  const isPlain = isAttach ? isWord(end, "as") : isWord(rest[0], "into") && end === undefined;
  if (!isPlain || !/^['"]/.test(text)) {
    throw new Error("A script must write the name of a file as a plain text.");
  }
  const name = text.slice(1, -1).replaceAll(text[0] + text[0], text[0]);
  // An empty name and this one stand for no file.
  if (name === "" || name === ":memory:") return undefined;
  return resolve(dirname(userPath(String(options.db_file))), name);
}

/** Looks at the log of a file that ATTACH is about to open, where a plain text names it. */
export function checkLogToAttach(database: Database.Database, sql: string): void {
  let file: string | undefined;
  try {
    file = fileNamedBy(sql, { db_file: database.name });
  } catch {
    return;
  }
  if (file !== undefined) checkLog(file);
}

/** Nobody reads the client's own files through another one, however a statement names them. */
export function checkAttached(database: Database.Database, sql: string): void {
  if (!isWord(beginningOf(sql)[0], "attach")) return;
  const all = database.pragma("database_list") as { name: string; file: string }[];
  const own = all.find(({ file, name }) => name !== "main" && file && isOwnPlace(file));
  if (!own) return;
  database.exec(`detach "${own.name.replaceAll('"', '""')}"`);
  throw new Error(`"${own.file}" belongs to the client itself.`);
}
