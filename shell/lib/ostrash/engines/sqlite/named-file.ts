import { dirname, resolve } from "node:path";
import type Database from "better-sqlite3";
import { checkLog } from "../../files";
import { isOwnPlace, userPath, withHome } from "../../user-path";
import { beginningOf, isWord, type Piece, piecesOf } from "./pieces";

/** What names the further file that ATTACH or VACUUM INTO opens. Nothing does in other statements. */
function nameIn(sql: string): Piece[] {
  const [verb] = beginningOf(sql);
  const isAttach = isWord(verb, "attach");
  if (!isAttach && !isWord(verb, "vacuum")) return [];
  const [, ...pieces] = piecesOf(sql);
  if (!isAttach) {
    const into = pieces.findIndex((piece) => isWord(piece, "into"));
    return into < 0 ? [] : pieces.slice(into + 1);
  }
  let depth = 0;
  const end = pieces.findIndex((piece) => {
    depth += piece.text === "(" ? 1 : piece.text === ")" ? -1 : 0;
    return depth === 0 && isWord(piece, "as");
  });
  return pieces.slice(Number(isWord(pieces[0], "database")), end);
}

const unquoted = ({ text }: Piece) =>
  /^['"`[]/.test(text) ? text.slice(1, -1).replaceAll(text[0] + text[0], text[0]) : text;

/**
 * The further file that a statement opens or writes, if it does. Only a plain text tells which one: a
 * statement that puts the name together in another way is refused.
 */
export function fileNamedBy(sql: string, options: Record<string, unknown>): string | undefined {
  const [first, ...others] = nameIn(sql);
  if (!first) return undefined;
  if (others.length > 0 || !/^['"]/.test(first.text)) {
    throw new Error("A script must write the name of a file as a plain text.");
  }
  const name = unquoted(first);
  // An empty name and this one stand for no file.
  if (name === "" || name === ":memory:") return undefined;
  return resolve(dirname(userPath(String(options.db_file))), withHome(name));
}

/**
 * The statement with the name as a plain text, once the log beside that file has been looked at. SQLite itself
 * would look for a folder "~".
 */
export function withFileNamed(database: Database.Database, sql: string): string {
  const name = nameIn(sql);
  const last = name.at(-1);
  if (!last) return sql;
  const [{ start }] = name;
  const end = last.start + last.text.length;
  let value: unknown;
  try {
    value = database
      .prepare(`SELECT ${sql.slice(start, end)}`)
      .pluck()
      .get();
  } catch {
    // ATTACH takes a single name for a text. The rest are parameters of the user's.
    if (name.length === 1 && !/^[?$]/.test(last.text)) value = unquoted(last);
  }
  // Without a name, it is a file for the moment.
  if (value === undefined || value === null) return sql;
  const file = withHome(String(value));
  checkLog(file);
  return `${sql.slice(0, start)}'${file.replaceAll("'", "''")}'${sql.slice(end)}`;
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
