import { Lexer, Token, type WritableToken } from "antlr4ng";
import * as Tokens from "./generated/tokens";
import { isKeyword, isReservedKeyword, versionFromNumber } from "./server-versions";
import { SqlMode, sqlModesFromText } from "./sql-modes";

/** What `keywordFromText` gives for a text that is no keyword. No token set holds it. */
const noKeyword = -2;

const symbolSuffix = "_SYMBOL";

export const operators = [
  Tokens.EQUAL_OPERATOR,
  Tokens.ASSIGN_OPERATOR,
  Tokens.NULL_SAFE_EQUAL_OPERATOR,
  Tokens.GREATER_OR_EQUAL_OPERATOR,
  Tokens.GREATER_THAN_OPERATOR,
  Tokens.LESS_OR_EQUAL_OPERATOR,
  Tokens.LESS_THAN_OPERATOR,
  Tokens.NOT_EQUAL_OPERATOR,
  Tokens.NOT_EQUAL2_OPERATOR,
  Tokens.PLUS_OPERATOR,
  Tokens.MINUS_OPERATOR,
  Tokens.MULT_OPERATOR,
  Tokens.DIV_OPERATOR,
  Tokens.MOD_OPERATOR,
  Tokens.LOGICAL_NOT_OPERATOR,
  Tokens.BITWISE_NOT_OPERATOR,
  Tokens.SHIFT_LEFT_OPERATOR,
  Tokens.SHIFT_RIGHT_OPERATOR,
  Tokens.LOGICAL_AND_OPERATOR,
  Tokens.BITWISE_AND_OPERATOR,
  Tokens.BITWISE_XOR_OPERATOR,
  Tokens.LOGICAL_OR_OPERATOR,
  Tokens.BITWISE_OR_OPERATOR,
];

export const delimiterTypes: ReadonlySet<number> = new Set([
  Tokens.DOT_SYMBOL,
  Tokens.COMMA_SYMBOL,
  Tokens.SEMICOLON_SYMBOL,
  Tokens.COLON_SYMBOL,
]);

const operatorTypes = new Set([
  ...operators,
  ...delimiterTypes,
  Tokens.OPEN_PAR_SYMBOL,
  Tokens.CLOSE_PAR_SYMBOL,
  Tokens.OPEN_CURLY_SYMBOL,
  Tokens.CLOSE_CURLY_SYMBOL,
  Tokens.OPEN_SQUARE_SYMBOL,
  Tokens.CLOSE_SQUARE_SYMBOL,
  Tokens.AT_SIGN_SYMBOL,
  Tokens.AT_AT_SIGN_SYMBOL,
  Tokens.PARAM_MARKER,
]);

const relationTypes = new Set([
  ...operators,
  Tokens.OR_SYMBOL,
  Tokens.XOR_SYMBOL,
  Tokens.AND_SYMBOL,
  Tokens.IS_SYMBOL,
  Tokens.BETWEEN_SYMBOL,
  Tokens.LIKE_SYMBOL,
  Tokens.REGEXP_SYMBOL,
  Tokens.IN_SYMBOL,
  Tokens.SOUNDS_SYMBOL,
  Tokens.NOT_SYMBOL,
]);

const numberTypes = new Set([
  Tokens.INT_NUMBER,
  Tokens.LONG_NUMBER,
  Tokens.ULONGLONG_NUMBER,
  Tokens.FLOAT_NUMBER,
  Tokens.HEX_NUMBER,
  Tokens.BIN_NUMBER,
  Tokens.DECIMAL_NUMBER,
]);

/** The first words of the statements on REST services. */
const restStatementWords = new Set([
  Tokens.ALTER_SYMBOL,
  Tokens.CREATE_SYMBOL,
  Tokens.DROP_SYMBOL,
  Tokens.GRANT_SYMBOL,
  Tokens.LOAD_SYMBOL,
  Tokens.REVOKE_SYMBOL,
  Tokens.SHOW_SYMBOL,
  Tokens.USE_SYMBOL,
  Tokens.CLONE_SYMBOL,
  Tokens.CONFIGURE_SYMBOL,
  Tokens.DUMP_SYMBOL,
]);

/** What may stand between that word and REST: CREATE OR REPLACE REST, SHOW CREATE REST. */
const wordsBeforeRest = new Set([Tokens.OR_SYMBOL, Tokens.REPLACE_SYMBOL, Tokens.CREATE_SYMBOL]);

const isRestAnnotation = (type: number) =>
  type >= Tokens.AT_INOUT_SYMBOL && type <= Tokens.AT_KEY_SYMBOL;

/**
 * What the generated lexer needs beyond patterns: server version and SQL modes, the rules that
 * depend on them, and tokens that come in pairs.
 */
export abstract class OstraBaseLexer extends Lexer {
  /** Major × 10000 + minor × 100 + patch; 0 while no version is known. */
  serverVersion = 0;
  sqlModes = new Set<SqlMode>();
  supportKalo = true;
  /** Whether stored programs may be written in another language, as dollar-quoted text. */
  supportQel = true;
  /** The character-set introducers, such as "_utf8mb4". */
  charsets: ReadonlySet<string> = new Set();

  protected inVersionComment = false;
  /** In a statement on REST services a slash begins a path and double quotes enclose text. */
  protected inRestStatement = false;
  private reading: "first word" | "word before REST" | "rest" = "first word";

  private readonly pendingTokens: Token[] = [];
  private readonly keywordTypes = new Map<string, number>();

  static isRelation(type: number): boolean {
    return relationTypes.has(type);
  }

  isNumber(type: number): boolean {
    return numberTypes.has(type);
  }

  isDelimiter(type: number): boolean {
    return delimiterTypes.has(type);
  }

  isOperator(type: number): boolean {
    return operatorTypes.has(type);
  }

  isSqlModeActive(mode: SqlMode): boolean {
    return this.sqlModes.has(mode);
  }

  sqlModeFromString(text: string): void {
    this.sqlModes = sqlModesFromText(text);
  }

  /** Whether a token of this type can stand as a name. */
  isIdentifier(type: number): boolean {
    if (type === Tokens.IDENTIFIER || type === Tokens.BACK_TICK_QUOTED_ID) return true;
    if (type === Tokens.DOUBLE_QUOTED_TEXT) return this.isSqlModeActive(SqlMode.AnsiQuotes);
    const name = this.vocabulary.getSymbolicName(type);
    // A type with a fixed text is punctuation.
    if (!name?.endsWith(symbolSuffix) || this.vocabulary.getLiteralName(type)) return false;
    const word = name.slice(0, -symbolSuffix.length);
    return !isReservedKeyword(word, versionFromNumber(this.serverVersion));
  }

  /** The token type of a keyword, of this server version unless all are wanted, or `noKeyword`. */
  keywordFromText(text: string, ofAnyVersion = false): number {
    const word = text.toUpperCase();
    if (!ofAnyVersion && !isKeyword(word, versionFromNumber(this.serverVersion))) return noKeyword;
    if (this.keywordTypes.size === 0) {
      for (let type = 1; type <= this.vocabulary.maxTokenType; type++) {
        const name = this.vocabulary.getSymbolicName(type);
        if (name?.endsWith(symbolSuffix)) {
          this.keywordTypes.set(name.slice(0, -symbolSuffix.length), type);
        }
      }
    }
    return this.keywordTypes.get(word) ?? noKeyword;
  }

  override reset(seekBack?: boolean): void {
    this.inVersionComment = false;
    this.inRestStatement = false;
    this.reading = "first word";
    this.pendingTokens.length = 0;
    super.reset(seekBack);
  }

  /** The next token. One queued while a rule matched comes before that rule's own token. */
  override nextToken(): Token {
    const waiting = this.pendingTokens.shift();
    if (waiting) return waiting;

    const matched = super.nextToken();
    if (isRestAnnotation(matched.type) && !this.inRestStatement) {
      // Elsewhere "@in" or "@key" is a user variable like any other.
      (matched as WritableToken).type = Tokens.AT_TEXT_SUFFIX;
    }
    if (matched.channel === Token.DEFAULT_CHANNEL) this.watchForRest(matched.type);
    const first = this.pendingTokens.shift();
    if (!first) return matched;
    this.pendingTokens.push(matched);
    return first;
  }

  /** The next token that is neither white space nor a comment. */
  nextDefaultChannelToken(): Token {
    let token = this.nextToken();
    while (token.channel !== Token.DEFAULT_CHANNEL) token = this.nextToken();
    return token;
  }

  private watchForRest(type: number): void {
    if (type === Tokens.SEMICOLON_SYMBOL) {
      this.inRestStatement = false;
      this.reading = "first word";
    } else if (this.reading === "first word") {
      this.reading = restStatementWords.has(type) ? "word before REST" : "rest";
    } else if (this.reading === "word before REST" && !wordsBeforeRest.has(type)) {
      this.inRestStatement = type === Tokens.REST_SYMBOL;
      this.reading = "rest";
    }
  }

  protected get backslashEscapes(): boolean {
    return !this.sqlModes.has(SqlMode.NoBackslashEscapes);
  }

  /** Whether the content of a comment such as "/*!80024" is SQL for this server. */
  protected checkOstraVersion(text: string): boolean {
    // Prediction asks after every digit; a number is a version only as a whole.
    const next = this.inputStream.LA(1);
    if (next >= 0x30 && next <= 0x39) return false;
    if (text.length < 8 || Number(text.slice(3)) > this.serverVersion) return false;
    this.inVersionComment = true;
    return true;
  }

  /** The name of a built-in function is a keyword only in front of a parenthesis. */
  protected determineFunction(proposed: number): number {
    if (this.isSqlModeActive(SqlMode.IgnoreSpace)) {
      while (" \t\r\n".includes(String.fromCharCode(this.inputStream.LA(1)))) {
        this.interpreter.consume(this.inputStream);
      }
    }
    return this.inputStream.LA(1) === "(".charCodeAt(0) ? proposed : Tokens.IDENTIFIER;
  }

  protected determineNumericType(text: string): number {
    const digits = text.replace(/^0+(?=\d)/, "");
    // As texts, since no number type holds the larger values exactly.
    const isWithin = (limit: string) =>
      digits.length < limit.length || (digits.length === limit.length && digits <= limit);
    if (isWithin("2147483647")) return Tokens.INT_NUMBER;
    if (isWithin("9223372036854775807")) return Tokens.LONG_NUMBER;
    if (isWithin("18446744073709551615")) return Tokens.ULONGLONG_NUMBER;
    return Tokens.DECIMAL_NUMBER;
  }

  protected determineDoubleQuoted(): number {
    const isName = this.isSqlModeActive(SqlMode.AnsiQuotes) && !this.inRestStatement;
    return isName ? Tokens.IDENTIFIER : Tokens.DOUBLE_QUOTED_TEXT;
  }

  protected checkCharset(text: string): number {
    return this.charsets.has(text) ? Tokens.UNDERSCORE_CHARSET : Tokens.IDENTIFIER;
  }

  /** Hands out the dot before a name as a token of its own. */
  protected emitDot(): void {
    const start = this.tokenStartCharIndex;
    this.pendingTokens.push(
      this.tokenFactory.create(
        [this, this.inputStream],
        Tokens.DOT_SYMBOL,
        undefined,
        this.channel,
        start,
        start,
        this.currentTokenStartLine,
        this.currentTokenColumn,
      ),
    );
    this.tokenStartCharIndex++;
    this.currentTokenColumn++;
  }

  /** Whether the text read so far, from "$tag$" on, ends with the same tag. */
  protected closesDollarQuote(): boolean {
    const text = this.text;
    const tag = text.slice(0, text.indexOf("$", 1) + 1);
    return text.length >= 2 * tag.length && text.endsWith(tag);
  }
}
