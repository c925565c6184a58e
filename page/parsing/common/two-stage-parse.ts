import {
  BailErrorStrategy,
  type CommonTokenStream,
  DefaultErrorStrategy,
  type Lexer,
  ParseCancellationException,
  type Parser,
  PredictionMode,
  Token,
} from "antlr4ng";
import { CharacterStream } from "./character-stream";
import type { SyntaxErrorRecord } from "./language-service";

/** The recognizers of one dialect. A worker builds them once, so that their caches stay warm. */
export interface Recognizers {
  lexer: Lexer;
  tokenStream: CommonTokenStream;
  parser: Parser;
  /** Where the error listener of lexer and parser puts its records. */
  errors: SyntaxErrorRecord[];
}

/** Gives the recognizers a new text. Nothing of the former one is left. */
export function setInput({ lexer, tokenStream, errors }: Recognizers, text: string): void {
  errors.length = 0;
  lexer.inputStream = new CharacterStream(text);
  tokenStream.setTokenSource(lexer);
}

/**
 * Parses a text, quickly at first: with simple prediction, and giving up at the first error. Only
 * then comes the full parse, which accepts what simple prediction may miss and recovers from
 * errors to find them all.
 *
 * With `fast` only the errors matter, and the first one is enough: the root node stays empty, and
 * when the quick parse has reported an error, the full prediction merely confirms that the text
 * does not parse.
 */
export function parseInTwoStages<Tree>(
  recognizers: Recognizers,
  text: string,
  parseRule: () => Tree,
  fast = false,
): Tree | undefined {
  const { parser, tokenStream, errors } = recognizers;
  setInput(recognizers, text);
  parser.buildParseTrees = !fast;

  const quick = parseOrGiveUp(parser, PredictionMode.SLL, parseRule);
  if (quick) return quick;

  const reported = errors.splice(0);
  // The tokens are used again, so the lexer will not repeat what it had to report.
  const ofLexer = reported.filter(({ tokenType }) => tokenType === Token.INVALID_TYPE);
  tokenStream.seek(0);
  if (fast && reported.length > 0) {
    const confirmed = parseOrGiveUp(parser, PredictionMode.LL, parseRule);
    errors.splice(0, errors.length, ...(confirmed ? ofLexer : reported));
    return confirmed;
  }
  errors.push(...ofLexer);
  parser.reset();
  parser.errorHandler = new DefaultErrorStrategy();
  parser.interpreter.predictionMode = PredictionMode.LL;
  return parseRule();
}

function parseOrGiveUp<Tree>(
  parser: Parser,
  mode: number,
  parseRule: () => Tree,
): Tree | undefined {
  parser.reset();
  parser.errorHandler = new BailErrorStrategy();
  parser.interpreter.predictionMode = mode;
  try {
    return parseRule();
  } catch (error) {
    if (error instanceof ParseCancellationException) return undefined;
    throw error;
  }
}
