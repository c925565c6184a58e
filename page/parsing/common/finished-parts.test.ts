/*
 * Checks that shortening a text by `withoutFinishedParts` loses nothing that completion needs.
 * Each sample becomes token types, and for every prefix the candidates after the short text must
 * equal those after the whole one. One lexer and one parser serve all samples.
 */
import { CommonTokenStream, Token } from "antlr4ng";
import { expect, it } from "vitest";
import { grammarTokens } from "../ostra/completion-grammar";
import { OstraKaloLexer } from "../ostra/generated/OstraKaloLexer";
import { OstraKaloParser } from "../ostra/generated/OstraKaloParser";
import { CharacterStream } from "./character-stream";
import { collectCandidates } from "./completion-candidates";
import { withoutFinishedParts } from "./finished-parts";

const lexer = new OstraKaloLexer(new CharacterStream(""));
const parser = new OstraKaloParser(new CommonTokenStream(lexer));
lexer.serverVersion = parser.serverVersion = 90500;

/**
 * Blanks and comments are dropped here because the shortening compares direct neighbours, such as
 * a comma right behind a parenthesis.
 */
function typesOf(sql: string): number[] {
  lexer.inputStream = new CharacterStream(sql);
  return lexer
    .getAllTokens()
    .filter(({ channel }) => channel === Token.DEFAULT_CHANNEL)
    .map(({ type }) => type);
}

/** All tokens and rules that can follow. */
function continuations(types: readonly number[]): string {
  const noNames = { dot: -1, openPar: -1 };
  const { tokens, rules } = collectCandidates(parser, 0, types, new Set(), new Set(), noNames);
  // Without preferred rules, tokens are never replaced by a rule that holds them, which would hide
  // differences.
  expect(rules.size).toBe(0);
  return [...tokens.keys()].sort((a, b) => a - b).join(" ");
}

it.each([
  [
    `CREATE PROCEDURE p() lbl: BEGIN DECLARE a INT; DECLARE b INT; SET a = 1; DO SLEEP(1);
     IF (a > 1) THEN SET a = IF(a, 2, 3); SET b = CASE WHEN a THEN REPEAT('x', 2) ELSE 3 END;
     ELSEIF b THEN SELECT 1; SELECT 2; ELSE SELECT 3; END IF; w: WHILE a DO SET a = 1; SET b = 2;
     END WHILE w; REPEAT SELECT 1; SELECT 2; UNTIL a END REPEAT; CASE a WHEN 1 THEN SELECT 1;
     SELECT 2; WHEN 2 THEN SELECT 3; ELSE SELECT 4; SELECT 5; END CASE; BEGIN SELECT 1; END; END`,
    60,
  ],
  ["INSERT INTO t (a, b) VALUES (1, (2)), (f(3, 4), 5), (6, 7) ON DUPLICATE KEY UPDATE a = 1", 21],
  ["BEGIN WORK", 2],
])("shortens %s, and what can follow stays the same at each word", (sql, longest) => {
  const types = typesOf(sql);
  const lengths = types.map((_, index) => {
    // The word at `index` is left out, so the first prefix is empty.
    const text = types.slice(0, index);
    const short = withoutFinishedParts(text, grammarTokens);
    // The index is compared too, so that a failure shows the word.
    expect([index, continuations(short)]).toEqual([index, continuations(text)]);
    return short.length;
  });
  // Equality alone would hold without any shortening. In the INSERT the longest is 20, under 21:
  // the second row replaces the first.
  expect(Math.max(...lengths)).toBeLessThan(longest);
});
