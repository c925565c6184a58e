import { CommonTokenStream, type Lexer, type Token } from "antlr4ng";
import { CharacterStream } from "./character-stream";

/** Reads texts word by word. A worker builds the lexer once, so that its caches stay warm. */
export abstract class TokenReader<SqlLexer extends Lexer> {
  protected readonly tokenStream: CommonTokenStream;

  protected constructor(protected readonly lexer: SqlLexer) {
    this.tokenStream = new CommonTokenStream(lexer);
  }

  /** Gives the lexer a new text. Nothing of the former one is left. */
  protected setInput(text: string): void {
    this.lexer.inputStream = new CharacterStream(text);
    this.tokenStream.setTokenSource(this.lexer);
  }

  protected readTokens(text: string): Token[] {
    this.setInput(text);
    this.tokenStream.fill();
    return this.tokenStream.getTokens();
  }
}
