import type { FormatOptions } from "./format-sql";
import type { Token } from "./tokens";
import { reservedValues, reservedWords, spacedBeforeParenthesis } from "./words";

/** A token with its comments and its place. What is nested in parentheses or a CASE belongs to its first one. */
export interface Piece extends Token {
  /** Comments on lines of their own above it, and those behind it. */
  above: Token[];
  behind: string;
  /** Whether a comment lets it begin a line, wherever it stands. */
  isBelow: boolean;
  /** What stands before it on the same line. */
  gap: string;
  /** Its place if all stood on one line; what can't share a line is far apart. */
  start: number;
  end: number;
  /** How far its line is indented, if it begins one. */
  level?: number;
  body?: Piece[];
  close?: Piece;
  /** Whether it closes what the comments above it still belong to. */
  closes?: boolean;
}

/** More than any line holds. */
export const far = 1e6;

/** Comments stay beside what they stand beside: behind it, before it, or on lines of their own above it. */
export function piecesOf(tokens: Token[], options: FormatOptions): Piece[] {
  const pieces: Piece[] = [];
  /** Whether the lists around have an item a line always, from the outermost on. */
  const lists = [false];
  let above: Token[] = [];
  let isBelow = false;
  /** What the line begins with, as long as it is nothing but comments. */
  let front: Token | undefined;

  function add(token: Token, after?: Token): void {
    const { kind, lines, spaced, text, word } = token;
    const [beforeThat, before] = [pieces.at(-2), pieces.at(-1)];
    const between = before ? gap(before, token, beforeThat) : "";
    const isApart = isBelow || (before?.kind === "comma" && lists[lists.length - 1]);
    const start = (before?.end ?? 0) + (isApart ? far : between.length);
    const end = start + (text.includes("\n") ? far : text.length);
    const place = { above, behind: "", isBelow, gap: between, start, end };
    // Spreading the token would take ten times as long.
    pieces.push({ kind, lines, spaced, text, word, ...place });
    above = [];
    isBelow = false;
    if (kind === "open") {
      const isCall = before?.kind === "word" && !between && after?.kind !== "number";
      lists.push(isCall && options.breakFunctionArgs);
    } else if (kind === "close" && lists.length > 1) lists.pop();
    else if (/^(?:SELECT|FROM|;)$/.test(word)) {
      lists[lists.length - 1] = word === "SELECT" && options.breakSelectItems;
    }
  }

  tokens.forEach((token, index) => {
    const last = pieces.at(-1);
    const after = tokens[index + 1];
    const isComment = /Comment$/.test(token.kind);
    const endsLine = isComment && after?.lines !== 0;
    const startsLine = !last || token.lines > 0;
    // Between a comma and a value, it tells of the value.
    if (isComment && !startsLine && !front && (endsLine || last.kind !== "comma")) {
      last.behind += (last.kind === "open" && !last.behind ? "" : " ") + token.text;
      isBelow = endsLine;
      return;
    }
    const blank = token.spaced ? " " : "";
    const joined = front
      ? { ...token, text: front.text + blank + token.text, lines: front.lines }
      : token;
    front = isComment && !endsLine ? joined : undefined;
    isBelow ||= isComment && (startsLine || endsLine);
    if (!isComment) add(joined, after);
    else if (endsLine) above.push(joined);
  });
  const last = above.pop();
  if (last) add(last);
  return pieces;
}

/** The next words, to be compared with phrases. */
export const phraseAt = (pieces: Piece[], index: number) =>
  pieces
    .slice(index, index + 5)
    .map(({ word }) => word)
    .join(" ");

/** Nests the pieces of one statement. */
export function nest(pieces: Piece[]): Piece[] {
  let position = 0;
  const read = (isEnd: (piece: Piece) => boolean): Piece[] => {
    const nested: Piece[] = [];
    while (position < pieces.length && !isEnd(pieces[position])) {
      const isCase = pieces[position].word === "CASE" && pieces[position - 1]?.word !== "END";
      const piece = pieces[position++];
      nested.push(piece);
      if (piece.kind !== "open" && !isCase) continue;
      piece.body = read(({ kind, word }) => kind === "close" || (isCase && word === "END"));
      if (pieces[position] && (pieces[position].kind === "close") !== isCase)
        piece.close = pieces[position++];
      piece.end = pieces[position - 1].end;
    }
    return nested;
  };
  return read(() => false);
}

const binaryOperators = new Set("= < > <= >= <> != <=> := + - * / % || && | & ^ << >>".split(" "));

/** What stands between two tokens of one line. Where a blank can matter it stays as it was. */
function gap(left: Piece, right: Token, beforeLeft: Token | undefined): string {
  const asWritten = right.spaced ? " " : "";
  if (right.kind === "comma" || right.kind === "semicolon" || right.kind === "close") return "";
  if (left.behind) return asWritten;
  if (left.kind === "open" || left.kind === "dot" || right.kind === "dot") return "";
  if (right.kind === "open") {
    // "VALUES" after an operator is a function.
    const isFunction = beforeLeft?.kind === "operator";
    if (spacedBeforeParenthesis.has(left.word) && !isFunction) return " ";
    return left.kind === "word" || left.kind === "quotedName" ? asWritten : " ";
  }
  if (isSign(left, beforeLeft)) return right.kind === "operator" ? " " : "";
  for (const { kind, text } of [left, right]) {
    if (kind === "operator" && !binaryOperators.has(text)) return asWritten;
  }
  const followsName = ["word", "string", "quotedName"].includes(left.kind);
  if (followsName && (right.kind === "string" || right.kind === "variable")) {
    return reservedWords.has(left.word) ? " " : asWritten;
  }
  return " ";
}

/** Whether the token is the sign of a number rather than an operation. */
function isSign(token: Token, before: Token | undefined): boolean {
  if (token.kind !== "operator" || !"+-!~".includes(token.text)) return false;
  if (!before || ["operator", "open", "comma"].includes(before.kind)) return true;
  return (
    before.kind === "word" && reservedWords.has(before.word) && !reservedValues.has(before.word)
  );
}
