import {
  BailErrorStrategy,
  type CommonTokenStream,
  DefaultErrorStrategy,
  type Lexer,
  ParseCancellationException,
  type Parser,
  PredictionMode,
  type RecognitionException,
  Token,
} from "antlr4ng";
import type { SyntaxErrorRecord } from "./language-service";
import { SteadyPrediction } from "./steady-prediction";
import { TokenReader } from "./token-reader";

/** What parses the texts of a dialect. A worker builds the parser once, too. */
export abstract class ParsingServices<
  SqlLexer extends Lexer,
  SqlParser extends Parser,
> extends TokenReader<SqlLexer> {
  protected readonly parser: SqlParser;
  /** Where the error listener of lexer and parser puts its records. */
  protected readonly errors: SyntaxErrorRecord[] = [];

  protected constructor(
    lexer: SqlLexer,
    DialectParser: new (input: CommonTokenStream) => SqlParser,
  ) {
    super(lexer);
    this.parser = new DialectParser(this.tokenStream);
    SteadyPrediction.install(this.parser);
  }

  errorsWithOffset(offset: number): SyntaxErrorRecord[] {
    return this.errors.map((error) => ({ ...error, charOffset: error.charOffset + offset }));
  }

  protected override setInput(text: string): void {
    this.errors.length = 0;
    super.setInput(text);
  }

  /**
   * Parses a text, quickly at first: with simple prediction, and giving up at the first error. Full
   * prediction accepts what the simple one may miss, so only it knows that there is an error.
   *
   * With `fast` only the errors matter, and the root node stays empty. Without it, nothing more is
   * asked of a text with an error.
   */
  protected parseInTwoStages<Tree>(
    text: string,
    parseRule: () => Tree,
    fast: boolean,
  ): Tree | undefined {
    const { errors, parser } = this;
    SteadyPrediction.limitMemory(parser);
    this.setInput(text);
    parser.buildParseTrees = !fast;
    const quick = this.parseOrGiveUp(PredictionMode.SLL, parseRule);
    if (quick) return quick;

    // The tokens are used again, so the lexer will not repeat what it had to report.
    const ofLexer = errors.filter(({ tokenType }) => tokenType === Token.INVALID_TYPE);
    errors.splice(0, errors.length, ...ofLexer);
    const full = this.parseOrGiveUp(PredictionMode.LL, parseRule);
    // A word that was missing or too much is reported only by those who go on behind it.
    const isReported = errors.some(({ tokenType }) => tokenType !== Token.INVALID_TYPE);
    if (full || isReported || !fast) return full;
    this.findErrors(parseRule, text.length > longText);
    return undefined;
  }

  private findErrors(parseRule: () => unknown, onlyFirst: boolean): void {
    this.parser.reset();
    this.parser.errorHandler = new QuickRecovery(onlyFirst);
    this.parser.interpreter.predictionMode = PredictionMode.LL;
    try {
      parseRule();
    } catch (error) {
      if (!(error instanceof ParseCancellationException)) throw error;
    }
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

/** In texts longer than this, which no screen can show, the first error is enough. */
const longText = 50_000;

/** Goes on behind an error, but no longer with full prediction, which takes too long there. */
class QuickRecovery extends DefaultErrorStrategy {
  constructor(private readonly onlyFirst: boolean) {
    super();
  }

  override recover(parser: Parser, error: RecognitionException): void {
    this.afterError(parser);
    super.recover(parser, error);
  }

  override reportMatch(parser: Parser): void {
    if (this.inErrorRecoveryMode(parser)) this.afterError(parser);
    super.reportMatch(parser);
  }

  private afterError({ interpreter }: Parser): void {
    if (this.onlyFirst) throw new ParseCancellationException(new Error("The first is enough."));
    interpreter.predictionMode = PredictionMode.SLL;
  }
}
