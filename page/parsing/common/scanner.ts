import { type BufferedTokenStream, Token } from "antlr4ng";

/**
 * A cursor over the tokens of one lexed text. It knows neither dialect: it works on token types,
 * and every channel but the default one counts as hidden.
 */
export class Scanner {
  private index = 0;
  private tokens: Token[];
  private readonly savedPositions: number[] = [];

  constructor(private readonly input: BufferedTokenStream) {
    input.fill();
    this.tokens = input.getTokens();
  }

  /** Steps to the next token, and tells whether there was one. */
  next(skipHidden = true): boolean {
    const found = this.find(1, skipHidden);
    this.index = found ?? this.tokens.length - 1;
    return found !== undefined;
  }

  previous(skipHidden = true): boolean {
    const found = this.find(-1, skipHidden);
    this.index = found ?? 0;
    return found !== undefined;
  }

  /** The type of the next token, or 0, without moving. */
  lookAhead(skipHidden = true): number {
    return this.typeAt(this.find(1, skipHidden));
  }

  lookBack(skipHidden = true): number {
    return this.typeAt(this.find(-1, skipHidden));
  }

  /**
   * Moves to the token that covers a caret, or else to the last one that begins before it. Lines
   * count from 1, columns from 0.
   */
  advanceToPosition(line: number, column: number): boolean {
    for (const [index, token] of this.tokens.entries()) {
      if (token.line < line) continue;
      const isBehind = token.line > line || token.column > column;
      if (isBehind && index === 0) return false;
      if (isBehind || column < token.column + lengthOf(token)) {
        this.index = isBehind ? index - 1 : index;
        return true;
      }
    }
    this.index = this.tokens.length - 1;
    return true;
  }

  /** Moves to the next token of a type, hidden ones included. */
  advanceToType(type: number): boolean {
    const found = this.tokens.findIndex((token, i) => i > this.index && token.type === type);
    if (found < 0) return false;
    this.index = found;
    return true;
  }

  /** Steps over these tokens, and stays on the first that differs. */
  skipTokenSequence(...types: number[]): boolean {
    return types.every((type) => this.is(type) && this.next());
  }

  is(type: number): boolean {
    return this.tokenType === type;
  }

  seek(index: number): void {
    if (index >= 0 && index < this.tokens.length) this.index = index;
  }

  /** Back to the first token. With `refresh` the tokens are taken from the stream again. */
  reset(refresh = false): void {
    this.index = 0;
    this.savedPositions.length = 0;
    if (refresh) {
      this.input.seek(0);
      this.tokens = this.input.getTokens();
    }
  }

  /** Remembers the position until `pop` returns to it. */
  push(): void {
    this.savedPositions.push(this.index);
  }

  pop(): boolean {
    const saved = this.savedPositions.pop();
    if (saved === undefined) return false;
    this.index = saved;
    return true;
  }

  /** Forgets the last remembered position and stays. */
  removeTos(): void {
    this.savedPositions.pop();
  }

  get tokenText(): string {
    return this.current.text ?? "";
  }

  get tokenType(): number {
    return this.current.type;
  }

  get tokenLine(): number {
    return this.current.line;
  }

  get tokenStart(): number {
    return this.current.column;
  }

  get tokenIndex(): number {
    return this.current.tokenIndex;
  }

  get tokenOffset(): number {
    return this.current.start;
  }

  get tokenLength(): number {
    return lengthOf(this.current);
  }

  get tokenChannel(): number {
    return this.current.channel;
  }

  /** The text from this token on to the end. */
  get tokenSubText(): string {
    const input = this.current.inputStream;
    return input?.getTextFromRange(this.current.start, input.size - 1) ?? "";
  }

  private get current(): Token {
    return this.tokens[this.index];
  }

  private find(step: 1 | -1, skipHidden: boolean): number | undefined {
    for (let i = this.index + step; i >= 0 && i < this.tokens.length; i += step) {
      if (!skipHidden || this.tokens[i].channel === Token.DEFAULT_CHANNEL) return i;
    }
    return undefined;
  }

  private typeAt(index: number | undefined): number {
    return index === undefined ? Token.INVALID_TYPE : this.tokens[index].type;
  }
}

const lengthOf = (token: Token) => token.stop - token.start + 1;
