import { CommonTokenStream } from "antlr4ng";
import { describe, expect, it } from "vitest";
import { OstraKaloLexer } from "../ostra/generated/OstraKaloLexer";
import * as Tokens from "../ostra/generated/tokens";
import { CharacterStream } from "./character-stream";
import { determineSchemaTableQualifier, getQualifierInfo } from "./qualifiers";
import { Scanner } from "./scanner";
import { tokenFromPosition } from "./token-position";

function lex(text: string) {
  const lexer = new OstraKaloLexer(new CharacterStream(text));
  lexer.serverVersion = 90500;
  const stream = new CommonTokenStream(lexer);
  return { lexer, stream, scanner: new Scanner(stream) };
}

/** A scanner on the token of the caret, which "|" marks. */
function scannerAtCaret(text: string) {
  const before = text.slice(0, text.indexOf("|"));
  const { lexer, scanner } = lex(text.replace("|", ""));
  const lines = before.split("\n");
  scanner.advanceToPosition(lines.length, lines.at(-1)!.length);
  const names = {
    dot: Tokens.DOT_SYMBOL,
    isIdentifier: (type: number) => lexer.isIdentifier(type),
  };
  return { scanner, names };
}

it.each([
  ["", 0, undefined],
  ["SELECT 1", 0, "SELECT"],
  ["SELECT 1", 6, " "],
  ["SELECT 1", 9, "1"],
  ["'😀' a+b", 6, "+"],
])("finds the token of %j under the offset %i", (text, offset, expected) => {
  const { stream } = lex(text);
  stream.fill();
  expect(tokenFromPosition(stream, offset)?.text).toBe(expected);
});

describe("the scanner", () => {
  it("finds the token at a caret, also in one that began on an earlier line", () => {
    expect(scannerAtCaret("SELECT a| FROM t").scanner.tokenText).toBe(" ");
    expect(scannerAtCaret("SELECT\n/* x\n y| */ a").scanner.tokenText).toBe("/* x\n y */");
    expect(scannerAtCaret("SELECT a|").scanner.tokenType).toBe(-1);
  });

  it("steps over hidden tokens, and stays at the ends", () => {
    const { scanner } = lex("  SELECT /* c */ 1");
    expect([scanner.next(), scanner.tokenText, scanner.lookAhead()]).toEqual([
      true,
      "SELECT",
      Tokens.INT_NUMBER,
    ]);
    expect([scanner.lookBack(), scanner.previous(), scanner.tokenText]).toEqual([0, false, "  "]);
  });

  it("stops a sequence at the token that differs", () => {
    const { scanner } = lex("ALTER /* c */ VIEW v");
    expect(scanner.skipTokenSequence(Tokens.ALTER_SYMBOL, Tokens.TABLE_SYMBOL)).toBe(false);
    expect(scanner.tokenText).toBe("VIEW");
  });
});

it.each([
  ["DROP VIEW |", { flags: 24, qualifier: "" }, { flags: 7, schema: "", table: "" }],
  ["DROP VIEW v|", { flags: 24, qualifier: "" }, { flags: 7, schema: "", table: "" }],
  ["SELECT x.|", { flags: 16, qualifier: "x" }, { flags: 6, schema: "x", table: "x" }],
  ["SELECT `x y`.a|", { flags: 16, qualifier: "x y" }, { flags: 6, schema: "x y", table: "x y" }],
  ["SELECT x.y.|", { flags: 16, qualifier: "y" }, { flags: 4, schema: "x", table: "y" }],
])("reads the qualifier in %s", (text, one, two) => {
  const read = (reader: typeof getQualifierInfo | typeof determineSchemaTableQualifier) => {
    const { scanner, names } = scannerAtCaret(text);
    return reader(scanner, names);
  };
  expect([read(getQualifierInfo), read(determineSchemaTableQualifier)]).toEqual([one, two]);
});
