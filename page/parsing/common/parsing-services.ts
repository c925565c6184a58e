import {
  BailErrorStrategy,
  CommonTokenStream,
  DefaultErrorStrategy,
  type Lexer,
  ParseCancellationException,
  type Parser,
  PredictionMode,
  Token,
} from "antlr4ng";
import { CharacterStream } from "./character-stream";
import type { SyntaxErrorRecord } from "./language-service";
import { SteadyPrediction } from "./steady-prediction";

/**
 * What reads the texts of a dialect. A worker builds the lexer and the parser once, so that their
 * caches stay warm.
 */
export abstract class ParsingServices<SqlLexer extends Lexer, SqlParser extends Parser> {
  protected readonly tokenStream: CommonTokenStream;
  protected readonly parser: SqlParser;
  /** Where the error listener of lexer and parser puts its records. */
  protected readonly errors: SyntaxErrorRecord[] = [];

  protected constructor(
    protected readonly lexer: SqlLexer,
    DialectParser: new (input: CommonTokenStream) => SqlParser,
  ) {
    this.tokenStream = new CommonTokenStream(lexer);
    this.parser = new DialectParser(this.tokenStream);
    SteadyPrediction.install(this.parser);
  }

  errorsWithOffset(offset: number): SyntaxErrorRecord[] {
    return this.errors.map((error) => ({ ...error, charOffset: error.charOffset + offset }));
  }

  /** Gives lexer and parser a new text. Nothing of the former one is left. */
  protected setInput(text: string): void {
    this.errors.length = 0;
    this.lexer.inputStream = new CharacterStream(text);
    this.tokenStream.setTokenSource(this.lexer);
  }

  protected readTokens(text: string): Token[] {
    this.setInput(text);
    this.tokenStream.fill();
    return this.tokenStream.getTokens();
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
  protected parseInTwoStages<Tree>(
    text: string,
    parseRule: () => Tree,
    fast: boolean,
  ): Tree | undefined {
    const { parser, errors } = this;
    this.setInput(text);
    parser.buildParseTrees = !fast;

    const quick = this.parseOrGiveUp(PredictionMode.SLL, parseRule);
    if (quick) return quick;

    const reported = errors.splice(0);
    // The tokens are used again, so the lexer will not repeat what it had to report.
    const ofLexer = reported.filter(({ tokenType }) => tokenType === Token.INVALID_TYPE);
    this.tokenStream.seek(0);
    if (fast && reported.length > 0) {
      const confirmed = this.parseOrGiveUp(PredictionMode.LL, parseRule);
      errors.splice(0, errors.length, ...(confirmed ? ofLexer : reported));
      return confirmed;
    }
    errors.push(...ofLexer);
    parser.reset();
    parser.errorHandler = new DefaultErrorStrategy();
    parser.interpreter.predictionMode = PredictionMode.LL;
    return parseRule();
  }

  private parseOrGiveUp<Tree>(mode: number, parseRule: () => Tree): Tree | undefined {
    this.parser.reset();
    this.parser.errorHandler = new BailErrorStrategy();
    this.parser.interpreter.predictionMode = mode;
    try {
      return parseRule();
    } catch (error) {
      if (error instanceof ParseCancellationException) return undefined;
      throw error;
    }
  }
}
