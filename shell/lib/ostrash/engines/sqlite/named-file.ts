import { dirname, resolve } from "node:path";
import type Database from "better-sqlite3";
import { checkLog } from "../../files";
import { isOwnPlace, userPath, withHome } from "../../user-path";
import { beginningOf, isWord, type Piece, piecesOf } from "./pieces";

/** What names the further file that a statement opens or writes, if it does. "unclear" when it is no plain text. */
function fileNameIn(sql: string): Piece | "unclear" | undefined {
  const [verb, ...rest] = beginningOf(sql);
  const isAttach = isWord(verb, "attach");
  if (!isAttach && !(isWord(verb, "vacuum") && rest.length > 1)) return undefined;
  // "DATABASE" can be left out, and the schema before "INTO".
  if (isAttach ? isWord(rest[0], "database") : !isWord(rest[0], "into")) rest.shift();
  const [name, end] = isAttach ? rest : rest.slice(1);
  const isPlain = isAttach ? isWord(end, "as") : isWord(rest[0], "into") && end === undefined;
  return name && isPlain && /^['"]/.test(name.text) ? name : "unclear";
}

const unquoted = ({ text }: Piece) =>
  /^['"`[]/.test(text) ? text.slice(1, -1).replaceAll(text[0] + text[0], text[0]) : text;

/**
 * The further file that a statement opens or writes, if it does. Only a plain text tells which one: a
 * statement that puts the name together in another way is refused.
 */
export function fileNamedBy(sql: string, options: Record<string, unknown>): string | undefined {
  const found = fileNameIn(sql);
  if (found === undefined) return undefined;
  if (found === "unclear") {
    throw new Error("A script must write the name of a file as a plain text.");
  }
  const name = unquoted(found);
  // An empty name and this one stand for no file.
  if (name === "" || name === ":memory:") return undefined;
  return resolve(dirname(userPath(String(options.db_file))), withHome(name));
}

/** SQLite would look for a folder "~". */
export function withHomeWrittenOut(sql: string): string {
  const found = fileNameIn(sql);
  if (found === undefined || found === "unclear") return sql;
  const { start, text } = found;
  const [quote] = text;
  const name = withHome(unquoted(found)).replaceAll(quote, quote + quote);
  return `${sql.slice(0, start)}${quote}${name}${quote}${sql.slice(start + text.length)}`;
}

/**
 * Looks at the log of the file that ATTACH or VACUUM INTO is about to open, however the statement puts its name
 * together.
 */
export function checkNamedLog(database: Database.Database, sql: string): void {
  const [verb, ...rest] = piecesOf(sql);
  const isAttach = isWord(verb, "attach");
  const into = rest.findIndex((piece) => isWord(piece, "into"));
  if (!isAttach && into < 0) return;
  const name = rest.slice(isAttach ? Number(isWord(rest[0], "database")) : into + 1);
  let depth = 0;
  const length = name.findIndex((piece) => {
    depth += piece.text === "(" ? 1 : piece.text === ")" ? -1 : 0;
    return isAttach && depth === 0 && isWord(piece, "as");
  });
  // ATTACH takes a name of one word for a text, with or without quotes.
  if (length === 1) {
    checkLog(unquoted(name[0]));
    return;
  }
  let file: unknown;
  try {
    file = database
      .prepare(`SELECT ${sql.slice(name[0].start, name[length]?.start)}`)
      .pluck()
      .get();
  } catch {
    // It is a parameter of the user's, or no name at all.
    return;
  }
  checkLog(String(file));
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
