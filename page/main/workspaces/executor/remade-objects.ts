import { DBType } from "../../../base/connection-details";

/** A statement that shows whether one that makes something works. */
export interface Trial {
  /** Of that one. */
  position: number;
  sql: string;
  /** Drops what the trial has made. */
  undo?: string;
  /** While the former one is there, a sound text fails by the name alone. */
  mayExist: boolean;
}

/** How to try what a script makes next, when the statement there drops a routine, trigger or view. */
export function trialAt(
  first: number,
  statements: readonly { text: string }[],
  dbType: DBType,
): Trial | undefined {
  const dropped: NamedObject[] = [];
  let position = first;
  let made = objectOf(statements[position].text);
  while (made?.isDropped) {
    dropped.push(made);
    made = objectOf(statements[++position]?.text);
  }
  if (!made || dropped.length === 0) return undefined;
  const { kind, name, rest, start } = made;
  const mayExist = made.isConditional || dropped.some((one) => isSame(one, made));
  if (dbType !== DBType.Sqlite) {
    return { position, sql: start + name + rest, undo: `DROP ${kind} ${name}`, mayExist };
  }
  // There the name comes first, whatever the text behind it is. Nothing is made when it only explains.
  const free = mayExist ? name.replace(/["`\]]?$/, "_made_anew$&") : name;
  return { position, sql: `EXPLAIN ${start}${free}${rest}`, mayExist: false };
}

/** Puts each DROP right before its CREATE where nothing but others of their kind stands between them. */
export function inPairs<Statement extends { text: string }>(
  statements: readonly Statement[],
): Statement[] {
  const ordered: Statement[] = [];
  let dropped: { object: NamedObject; statement: Statement }[] = [];
  for (const statement of statements) {
    const object = objectOf(statement.text);
    if (!object) dropped = [];
    else if (object.isDropped) dropped.push({ object, statement });
    else {
      const index = dropped.findIndex((one) => isSame(one.object, object));
      const [former] = index < 0 ? [] : dropped.splice(index, 1);
      if (former) ordered.push(...ordered.splice(ordered.lastIndexOf(former.statement), 1));
    }
    ordered.push(statement);
  }
  return ordered;
}

interface NamedObject {
  isDropped: boolean;
  isConditional: boolean;
  kind: string;
  name: string;
  /** What stands before the name and its condition, and behind them. */
  start: string;
  rest: string;
}

const word = '(?:`[^`]*`|"[^"]*"|\\[[^\\]]*\\]|[^\\s(,`"[])+';
// Comments are part of the statement that follows them. RETURNS follows the name of a function from a file,
// which has an error of its own when it exists.
const beginning = new RegExp(
  String.raw`^((?:\s|(?:#|--)[^\n]*\n|/\*(?!!)[^*]*(?:\*(?!/)[^*]*)*\*/)*` +
    String.raw`(?:(DROP)|CREATE(?:\s+(?:\w+\s*=\s*${word}(?:\(\))?|SQL\s+SECURITY\s+\w+))*)\s+` +
    String.raw`(PROCEDURE|FUNCTION|LIBRARY|TRIGGER|VIEW)\s+)` +
    String.raw`(IF\s+(?:NOT\s+)?EXISTS\s+)?(${word})(?![^\s(])(?!\s+RETURNS)`,
  "i",
);

function objectOf(sql = ""): NamedObject | undefined {
  const [all, start, drop, kind, condition, name] = beginning.exec(sql) ?? [];
  if (all === undefined) return undefined;
  const rest = sql.slice(all.length);
  // Several views can go at once.
  if (drop && rest.trim()) return undefined;
  return { isDropped: !!drop, isConditional: !!condition, kind, name, start, rest };
}

/** One of them can name the schema when the other one does not. */
function isSame(one: NamedObject, other: NamedObject): boolean {
  const [a, b] = [one, other].map(({ kind, name }) =>
    `${kind}.${name.replace(/[`"[\]]/g, "")}`.toLowerCase().split("."),
  );
  return a[0] === b[0] && a.at(-1) === b.at(-1) && (a.length !== b.length || a[1] === b[1]);
}
