import { gapBefore, isStandalone, type Layout } from "./layout";
import { isComment } from "./nodes";
import type { Token } from "./tokens";

const programs = new Set(["PROCEDURE", "FUNCTION", "TRIGGER", "EVENT"]);

/** Blocks that a program can consist of without BEGIN. In an expression these words mean something else. */
const otherBlocks = new Set(["IF", "CASE", "LOOP", "WHILE", "REPEAT"]);

/** What the head of a program can end with: "FOR EACH ROW", "DO", parameters, a characteristic or a label. */
const headEnd = /^(ROW|DO|\)|DETERMINISTIC|SQL|DATA|DEFINER|INVOKER|:)$/i;

/** Also the text of its comment. */
export const endsHead = ({ kind, text }: Token) => kind === "string" || headEnd.test(text);

/** By the words that a statement begins with. */
export const isProgram = (tokens: Token[]) =>
  ["CREATE", "ALTER"].includes(tokens[0].word) &&
  tokens.slice(0, 8).some(({ word }) => programs.has(word));

/**
 * A stored program with a block, from its CREATE to the end of the block: a line for each
 * statement, indented by the blocks around it.
 */
export function layOutProgram(
  tokens: Token[],
  start: number,
  layout: Layout,
): { text: string; end: number } | undefined {
  if (tokens[start].word !== "CREATE" || !isProgram(tokens.slice(start, start + 8))) {
    return undefined;
  }
  let begin = start;
  for (let before = tokens[start]; !startsBlock(tokens[begin], before); begin++) {
    if (!tokens[begin] || tokens[begin].kind === "semicolon") return undefined;
    if (!isComment(tokens[begin])) before = tokens[begin];
  }
  if (tokens[begin - 1].text === ":") begin -= 2;
  let text = layout.flow(tokens.slice(start, begin), 0);
  const blocks: string[] = [];
  let position = begin;
  while (position < tokens.length) {
    const end = endOfStep(tokens, position);
    const step = tokens.slice(position, end);
    const level = blocksAround(step, blocks);
    const gap = gapBefore(tokens, position);
    text += gap + (gap === " " ? "" : layout.indent(level)) + layout.statement(step, level);
    openBlocks(step, blocks);
    position = end;
    if (blocks.length === 0) break;
  }
  return { text, end: position };
}

function startsBlock(token: Token | undefined, before: Token): boolean {
  if (token?.word === "BEGIN") return true;
  return token !== undefined && otherBlocks.has(token.word) && endsHead(before);
}

/** A step ends with its semicolon or with the word that opens a block. */
function endOfStep(tokens: Token[], start: number): number {
  if (isStandalone(tokens[start])) return start + 1;
  const first = stepWord(tokens, start);
  let depth = 0;
  let cases = 0;
  for (let index = start; index < tokens.length; index++) {
    const { kind, word } = tokens[index];
    if (kind === "open") depth++;
    if (kind === "close") depth--;
    if (depth > 0) continue;
    if (kind === "semicolon") return index + 1;
    if (first === "CASE" && tokens[index + 1]?.word === "WHEN" && cases <= 1) return index + 1;
    if (word === "CASE" && tokens[index - 1]?.word !== "END") cases++;
    else if (word === "END" && cases > 0) cases--;
    if (cases > 0 && first !== "CASE") continue;
    if (word === "BEGIN" || (word === "ELSE" && index === start)) return index + 1;
    if (word === "THEN" && ["IF", "ELSEIF", "WHEN"].includes(first)) return index + 1;
    if (word === "DO" && first === "WHILE") return index + 1;
    if ((word === "LOOP" || word === "REPEAT") && first === word) return index + 1;
  }
  return tokens.length;
}

/** The word that a step begins with, after a label. */
function stepWord(tokens: Token[], start: number): string {
  const isLabelled = tokens[start + 1]?.text === ":";
  return tokens[start + (isLabelled ? 2 : 0)]?.word ?? "";
}

/** Closes the blocks that the step ends, and tells how many are still around it. */
function blocksAround(step: Token[], blocks: string[]): number {
  const word = step[0].word;
  if (word === "END" && blocks.at(-1) === "WHEN") blocks.pop();
  // Behind UNTIL and its condition stands END REPEAT.
  if (["END", "ELSE", "ELSEIF", "UNTIL"].includes(word)) blocks.pop();
  if (word === "WHEN" && blocks.at(-1) === "WHEN") blocks.pop();
  return blocks.length;
}

function openBlocks(step: Token[], blocks: string[]): void {
  const last = step.at(-1)?.word ?? "";
  const first = stepWord(step, 0);
  if (first === "CASE" && last !== ";") blocks.push("CASE");
  else if (["BEGIN", "THEN", "DO", "LOOP", "REPEAT", "ELSE"].includes(last)) {
    blocks.push(first === "WHEN" || blocks.at(-1) === "CASE" ? "WHEN" : last);
  }
}
