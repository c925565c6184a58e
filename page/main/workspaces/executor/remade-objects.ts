import { DBType } from "../../../base/connection-details";

/** A statement that shows whether another one works, and makes nothing. */
export interface Trial {
  sql: string;
  /** Fails where there is nothing to keep. The trial would make it. */
  known?: string;
}

/** How to try what a script makes next, when it drops something there that can have another text. */
export function trialAt(
  first: number,
  statements: readonly { text: string }[],
  dbType: DBType,
): Trial | undefined {
  let former: NamedObject | undefined;
  let position = first;
  let made = objectOf(statements[position].text);
  while (made?.isDropped) {
    former = made;
    made = objectOf(statements[++position]?.text);
  }
  if (!former || made?.kind !== former.kind) return undefined;
  const { kind, rest, start } = made;
  if (dbType === DBType.Sqlite) {
    // There the name comes first, whatever the text behind it is. Nothing is made when it only explains.
    const free = made.name.replace(/["`\]]?$/, "_made_anew$&");
    return { sql: `EXPLAIN ${start}${free}${rest}` };
  }
  // While the former one is there, a sound text fails by that name alone.
  const name = made.name.replace(/[^.]+$/, () => former.name.split(".").at(-1)!);
  const sql = start.replace(/\bOR\s+REPLACE\s+/gi, "") + name + rest;
  return { sql, known: `SHOW CREATE ${kind} ${name}` };
}

/** Puts each DROP right before its CREATE where nothing but others of this kind stands between them. */
export function inPairs<Statement extends { text: string }>(
  statements: readonly Statement[],
): Statement[] {
  const ordered: Statement[] = [];
  let dropped: { object: NamedObject; statement: Statement }[] = [];
  for (const statement of statements) {
    const object = objectOf(statement.text);
    if (!object) dropped = [];
    else if (object.isDropped) dropped.push({ object, statement });
    // The triggers of a SQLite view go with it, so their DROP cannot wait.
    else if (!/^\s*INSTEAD\b/i.test(object.rest)) {
      const same = dropped.filter((one) => isSame(one.object, object));
      // Each of v and other.v goes before its own CREATE: behind that, it would drop the new one.
      const former = same.find((one) => namesSchema(one.object) === namesSchema(object)) ?? same[0];
      dropped = dropped.filter((one) => one !== former);
      if (former) ordered.push(...ordered.splice(ordered.lastIndexOf(former.statement), 1));
    }
    ordered.push(statement);
  }
  return ordered;
}

interface NamedObject {
  isDropped: boolean;
  kind: string;
  name: string;
  /** What stands before the name and its condition, and behind them. */
  start: string;
  rest: string;
}

const word = '(?:`[^`]*`|"[^"]*"|\\[[^\\]]*\\]|[^\\s(,`"[])+';
const option = String.raw`\w+\s*=\s*${word}(?:\(\))?|SQL\s+SECURITY\s+\w+|OR\s+REPLACE|JSON|RELATIONAL|DUALITY`;
// Comments are part of the statement that follows them.
const beginning = new RegExp(
  String.raw`^((?:\s|(?:#|--)[^\n]*\n|/\*(?!!)[^*]*(?:\*(?!/)[^*]*)*\*/)*` +
    String.raw`(?:(DROP)|CREATE(?:\s+(?:${option}))*)\s+` +
    String.raw`(PROCEDURE|FUNCTION|LIBRARY|TRIGGER|VIEW|EVENT)\s+)` +
    String.raw`(?:IF\s+(?:NOT\s+)?EXISTS\s+)?(${word})(?![^\s(])`,
  "i",
);

function objectOf(sql = ""): NamedObject | undefined {
  const [all, start, drop, kind, name] = beginning.exec(sql) ?? [];
  if (all === undefined) return undefined;
  const rest = sql.slice(all.length);
  // Several views can go at once.
  if (drop && rest.trim()) return undefined;
  return { isDropped: !!drop, kind: kind.toUpperCase(), name, start, rest };
}

const namesSchema = ({ name }: NamedObject) => name.includes(".");

/** One of them can name the schema when the other one does not. */
function isSame(one: NamedObject, other: NamedObject): boolean {
  const [a, b] = [one, other].map(({ kind, name }) =>
    `${kind}.${name.replace(/[`"[\]]/g, "")}`.toLowerCase().split("."),
  );
  return a[0] === b[0] && a.at(-1) === b.at(-1) && (a.length !== b.length || a[1] === b[1]);
}
