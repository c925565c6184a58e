import { quotedName } from "../../../../../../protocol/quoted-names";
import type { StoredText } from "../types/definitions";
import { quotedText } from "../types/quoted-text";
import { Cursor } from "./cursor";
import { readExpression } from "./expressions";
import { readProgramStatement } from "./programs";
import { readQuery } from "./queries";
import type { Expression, Span } from "./syntax";
import { describeMode } from "./tables";
import type { ReadingMode } from "./tokens";

/** What of the text gives way to something else; an edit without a length only adds. */
export type Edit = Span & { text: string };

export function edited(sql: string, edits: Iterable<Edit>): string {
  let result = "";
  let at = 0;
  const inOrder = [...edits].sort((one, other) => one.start - other.start || one.end - other.end);
  for (const { end, start, text } of inOrder) {
    result += sql.slice(at, start) + text;
    at = end;
  }
  return result + sql.slice(at);
}

/** A piece of SQL as those write it who read in another mode, with all the rest as it stands. */
export function rewritten(
  sql: string,
  from: ReadingMode,
  to: ReadingMode,
  read?: (cursor: Cursor) => unknown,
): string {
  if (describeMode(from) === describeMode(to)) return sql;
  const edits = tokenEdits(sql, from, to);
  if (read) {
    const cursor = new Cursor(sql, from);
    for (const node of expressionsIn(read(cursor))) {
      edits.push(...expressionEdits(node, cursor, from, to));
    }
  }
  return edited(sql, edits);
}

function tokenEdits(sql: string, from: ReadingMode, to: ReadingMode): Edit[] {
  return new Cursor(sql, from).tokens.flatMap(({ end, kind, start, value }): Edit[] => {
    const quote = sql[start];
    if (kind === "name" && quote === '"') return [{ start, end, text: quotedName(value) }];
    if (kind === "operator" && value === "||" && !from.pipesAsConcat) {
      return [{ start, end, text: "OR" }];
    }
    if (kind !== "text" || (quote !== "'" && quote !== '"')) return [];
    const hasEscapes = sql.slice(start, end).includes("\\");
    const isSame =
      quote === "'" && !(hasEscapes && from.noBackslashEscapes !== to.noBackslashEscapes);
    if (isSame) return [];
    const text = to.noBackslashEscapes ? `'${value.replaceAll("'", "''")}'` : quotedText(value);
    return [{ start, end, text }];
  });
}

function expressionEdits(
  node: Expression,
  { tokens }: Cursor,
  from: ReadingMode,
  to: ReadingMode,
): Edit[] {
  const added = (at: number, text: string) => ({ start: at, end: at, text });
  if (node.kind === "binary" && node.operator === "||") {
    const { left, right } = node;
    const mark = tokens.find(({ start, value }) => start >= left.end && value === "||")!;
    return [
      added(left.start, "CONCAT("),
      { start: mark.start, end: mark.end, text: "," },
      added(right.end, ")"),
    ];
  }
  if (node.kind !== "unary" || node.operator !== "NOT") return [];
  if (from.highNotPrecedence === to.highNotPrecedence) return [];
  const { end, start } = node.operand;
  return [added(node.start, "("), added(start, "("), added(end, "))")];
}

function expressionsIn(node: unknown): Expression[] {
  if (Array.isArray(node)) return node.flatMap(expressionsIn);
  if (node === null || typeof node !== "object" || ArrayBuffer.isView(node)) return [];
  const own = "kind" in node && "start" in node ? [node as Expression] : [];
  return [...own, ...Object.values(node).flatMap(expressionsIn)];
}

const readers: Record<string, ((cursor: Cursor) => unknown) | undefined> = {
  body: readProgramStatement,
  query: readQuery,
};

/** A definition with its stored pieces as somebody reads them in this mode. */
export function definitionIn<Definition>(
  definition: Definition,
  to: ReadingMode,
  modeOf: (text: StoredText) => ReadingMode,
  key = "",
): Definition {
  if (Array.isArray(definition)) {
    return definition.map((item) => definitionIn(item, to, modeOf, key)) as Definition;
  }
  if (definition === null || typeof definition !== "object") return definition;
  if ("sqlMode" in definition) {
    const stored = definition as unknown as StoredText;
    const text = rewritten(stored.text, modeOf(stored), to, readers[key] ?? readExpression);
    return { text, sqlMode: describeMode(to) } as Definition;
  }
  // Programs in other languages are none of ours.
  if ("language" in definition && definition.language !== "SQL") return definition;
  return Object.fromEntries(
    Object.entries(definition).map(([name, value]) => [
      name,
      definitionIn(value, to, modeOf, name),
    ]),
  ) as Definition;
}
