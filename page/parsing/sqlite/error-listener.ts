/*
 * Turns the syntax errors that ANTLR finds in a SQLite text into records with a message, a place
 * and a length. ANTLR calls the listener during a parse; it picks the token to mark, has
 * describeError choose the wording and hands the record to the callback from the constructor. The
 * wording asks the parser what it expects in its current state, so it must be made during that
 * call, not after the parse.
 */
import {
  BaseErrorListener,
  FailedPredicateException,
  InputMismatchException,
  type IntervalSet,
  NoViableAltException,
  type Parser,
  type RecognitionException,
  type Recognizer,
  Token,
  type Vocabulary,
} from "antlr4ng";
import type { SyntaxErrorRecord } from "../common/language-service";
import * as Tokens from "./generated/tokens";

/** Words the errors of the parser for the user. The lexer has none: it takes every character. */
export class SQLiteErrorListener extends BaseErrorListener {
  constructor(private readonly report: (error: SyntaxErrorRecord) => void) {
    super();
  }

  override syntaxError(
    recognizer: Recognizer<never>,
    offending: Token | null,
    line: number,
    offset: number,
    message: string,
    exception: RecognitionException | null,
  ): void {
    // The cast holds because SQLiteParsingServices adds this listener to its parser and not to its
    // lexer.
    const parser = recognizer as unknown as Parser;
    if (!offending) return;
    const isAtEnd = offending.type === Token.EOF;
    // The end of the input has no text of its own to mark, so the token before it stands for it.
    const token =
      isAtEnd && offending.tokenIndex > 0
        ? parser.tokenStream.get(offending.tokenIndex - 1)
        : offending;
    // In an empty text the end token itself is marked. Its stop lies before its start, so the
    // minimum of 1 gives the mark a width. For "SELECT * FROM" the mark is FROM, with offset 9 and
    // length 4.
    this.report({
      message: describeError(parser, token, isAtEnd, message, exception),
      tokenType: token.type,
      charOffset: token.start,
      line,
      offset,
      length: Math.max(token.stop - token.start + 1, 1),
    });
  }
}

function describeError(
  parser: Parser,
  token: Token,
  isAtEnd: boolean,
  message: string,
  exception: RecognitionException | null,
): string {
  const text = token.text ?? "";
  const shown = /^["'`]/.test(text) ? text : `"${text}"`;
  const expected = describeExpected(parser, exception);
  const suffix = expected === "" ? "" : `, expecting ${expected}`;

  if (exception instanceof FailedPredicateException) {
    // The slice removes the prefix by its length without looking at it, so the message must begin
    // with exactly these words.
    return `${shown} is valid only for ${exception.message.slice("failed predicate: ".length)}`;
  }
  if (exception instanceof InputMismatchException && isAtEnd) return "Statement is incomplete";
  if (exception instanceof NoViableAltException && isAtEnd) {
    return `Statement is incomplete${suffix}`;
  }
  if (exception) return `${shown} is not valid at this position${suffix}`;
  // Without an exception ANTLR has recovered by itself, taking one token as missing or dropping
  // one as extra, and its own message tells which.
  return message.startsWith("missing ")
    ? `Missing ${expected}`
    : `Extraneous input ${shown} found${suffix}`;
}

function describeExpected(parser: Parser, exception: RecognitionException | null): string {
  // What was expected is known for the place where a prediction began, not for one further on.
  if (
    exception instanceof NoViableAltException &&
    exception.startToken !== exception.offendingToken
  ) {
    return "";
  }
  const types = parser.getExpectedTokens();
  if (types.contains(Token.EOF)) return "the end of the statement";
  // An expression can begin with a name too, so this test must come before the one for a name.
  if (types.contains(Tokens.NUMERIC_LITERAL)) return "an expression";
  if (types.contains(Tokens.IDENTIFIER)) return "a name";
  return tokenList(types, parser.vocabulary);
}

const mostTokens = 6;

function tokenList(types: IntervalSet, vocabulary: Vocabulary): string {
  const names = types
    .toArray()
    .map((type) => vocabulary.getDisplayName(type)?.replace(/_$/, "") ?? String(type));
  // Eight names give the first six, followed by ", ...".
  const shown = names.slice(0, mostTokens).join(", ") + (names.length > mostTokens ? ", ..." : "");
  return names.length > 1 ? `one of ${shown}` : shown;
}
