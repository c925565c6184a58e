import type { Token } from "./tokens";
import { reservedValues, reservedWords, spacedBeforeParenthesis } from "./words";

/** A token, or what stands in parentheses or between CASE and END. */
export type Node = Token | Group;

export interface Group {
  kind: "parentheses" | "case";
  open: Token;
  body: Node[];
  close?: Token;
}

export function isGroup(node: Node | undefined): node is Group {
  return node !== undefined && "body" in node;
}

/** Nests the tokens of one statement. */
export function nest(tokens: Token[]): Node[] {
  let position = 0;
  const read = (isEnd: (token: Token) => boolean): Node[] => {
    const nodes: Node[] = [];
    while (position < tokens.length && !isEnd(tokens[position])) {
      const before = tokens[position - 1];
      const token = tokens[position++];
      const isCase = token.word === "CASE" && token.kind === "word" && before?.word !== "END";
      if (token.kind !== "open" && !isCase) {
        nodes.push(token);
        continue;
      }
      const body = read((end) => end.kind === "close" || (isCase && end.word === "END"));
      const closes = tokens[position]?.kind === "close" ? !isCase : isCase;
      const close = closes ? tokens[position++] : undefined;
      nodes.push({ kind: isCase ? "case" : "parentheses", open: token, body, close });
    }
    return nodes;
  };
  return read(() => false);
}

export function wordOf(node: Node | undefined): string {
  return node && !isGroup(node) && node.kind === "word" ? node.word : "";
}

export const isComment = ({ kind }: Token) => kind === "lineComment" || kind === "blockComment";

/** The nodes on one line; nothing when a comment needs the end of a line, or has one of its own. */
export function inline(nodes: Node[]): string | undefined {
  let text = "";
  let before: Token | undefined;
  let beforeThat: Token | undefined;
  for (const token of flatten(nodes)) {
    if (token.kind === "lineComment" || token.kind === "command") return undefined;
    if (token.text.includes("\n") || (isComment(token) && token.lines > 0)) return undefined;
    text += (before ? gap(before, token, beforeThat) : "") + token.text;
    beforeThat = before;
    before = token;
  }
  return text;
}

function* flatten(nodes: Node[]): Generator<Token> {
  for (const node of nodes) {
    if (!isGroup(node)) {
      yield node;
      continue;
    }
    yield node.open;
    yield* flatten(node.body);
    if (node.close) yield node.close;
  }
}

export function firstToken(node: Node): Token {
  return isGroup(node) ? node.open : node;
}

export function lastToken(node: Node): Token {
  return isGroup(node) ? (node.close ?? node.open) : node;
}

const binaryOperators = new Set("= < > <= >= <> != <=> := + - * / % || && | & ^ << >>".split(" "));

/** What stands between two tokens of one line. Where a blank can matter it stays as it was. */
export function gap(left: Token, right: Token, beforeLeft: Token | undefined): string {
  const asWritten = right.spaced ? " " : "";
  if (right.kind === "comma" || right.kind === "semicolon" || right.kind === "close") return "";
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
