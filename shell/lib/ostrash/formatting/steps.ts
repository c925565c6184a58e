import { type Piece, phraseAt } from "./pieces";

/** Statements that hold another one. */
const heads = new Set(["ALTER", "CREATE", "DESC", "DESCRIBE", "EXPLAIN"]);

/** What the inner one begins with. "AFTER UPDATE ON" and "IF NOT EXISTS t" do not begin any. */
const innerStart = new RegExp(
  `^(?:${[
    "(?:BEGIN|CALL|CASE|LOOP|REPEAT|RETURN|SELECT|WHILE)\\b|DELETE FROM",
    "IF (?!(?:NOT )?EXISTS [^(])|SET \\S+ [.:=]|UPDATE (?!CASCADE|NO|ON|RESTRICT|SET)",
    "(?:INSERT|REPLACE)(?: IGNORE)? INTO|WITH (?:RECURSIVE )?\\S+ (?:AS )?\\(",
  ].join("|")})`,
);

/** The word that opens a block, by the first one of its step. */
const openers: Record<string, string | undefined> = {
  IF: "THEN",
  ELSEIF: "THEN",
  ELSE: "ELSE",
  WHEN: "THEN",
  WHILE: "DO",
  LOOP: "LOOP",
  REPEAT: "REPEAT",
};

/**
 * Cuts a script into what begins lines, with the number of blocks around it: statements, heads of those that
 * hold another one, and steps of stored programs.
 */
export function* stepsOf(pieces: Piece[]): Generator<[step: Piece[], level: number]> {
  let level = 0;
  let before = "";
  for (let start = 0; start < pieces.length; ) {
    const [end, opensBlock] = endOfStep(pieces, start);
    const { kind, word } = pieces[start];
    const closes = /^(?:ELSE|ELSEIF|END|UNTIL)$/.test(word);
    if (closes || (word === "WHEN" && before !== "CASE")) level--;
    // A branch and the CASE around it.
    if (phraseAt(pieces, start).startsWith("END CASE")) level--;
    // What was left open ends with its delimiter.
    const last = pieces[start - 1];
    const isNew = kind === "command" || (last?.kind === "semicolon" && last.text !== ";");
    level = isNew ? 0 : Math.max(level, 0);
    pieces[start].closes = closes;
    yield [pieces.slice(start, end), level];
    if (opensBlock) level++;
    before = word;
    start = end;
  }
}

function endOfStep(pieces: Piece[], start: number): [end: number, opensBlock: boolean] {
  const isLabelled = pieces[start + 1]?.text === ":" && start + 2 < pieces.length;
  const firstIndex = isLabelled ? start + 2 : start;
  const first = pieces[firstIndex].word;
  /** Of parentheses and CASE expressions. */
  let depth = 0;
  for (let index = start; index < pieces.length; index++) {
    const { kind, word } = pieces[index];
    if (kind === "semicolon") return [index + 1, false];
    if (kind === "command") return [Math.max(index, start + 1), false];
    if (
      depth === 0 &&
      index > start &&
      heads.has(first) &&
      innerStart.test(phraseAt(pieces, index))
    ) {
      return [pieces[index - 1].text === ":" ? index - 2 : index, false];
    }
    const isCase = word === "CASE" && index > firstIndex && pieces[index - 1].word !== "END";
    if (kind === "open" || isCase) depth++;
    else if (depth > 0) {
      if (kind === "close" || word === "END") depth--;
    } else if (word === openers[first] || /^BEGIN (?!;|WORK)/.test(phraseAt(pieces, index)))
      return [index + 1, true];
    if (first === "CASE" && depth === 0 && pieces[index + 1]?.word === "WHEN")
      return [index + 1, true];
  }
  return [pieces.length, false];
}
