import { serverError, syntaxError } from "../errors";
import type { ObjectName } from "../types/names";
import { type ReadingMode, readTokens, type Token } from "./tokens";

/** Words that cannot name a column, a table or an alias unless they are quoted. */
export const reservedWords = new Set(
  (
    "ADD ALL ALTER ANALYZE AND AS ASC BEFORE BETWEEN BY CALL CASCADE CASE CHECK COLLATE " +
    "COLUMN CONDITION CONSTRAINT CONTINUE CONVERT CREATE CROSS CUBE CUME_DIST CURRENT_DATE CURRENT_TIME " +
    "CURRENT_TIMESTAMP CURRENT_USER CURSOR DATABASE DATABASES DECLARE DEFAULT DELAYED DELETE " +
    "DENSE_RANK DESC DESCRIBE DISTINCT DISTINCTROW DIV DROP DUAL EACH ELSE ELSEIF EMPTY ENCLOSED " +
    "ESCAPED EXCEPT EXISTS EXIT EXPLAIN FALSE FETCH FIRST_VALUE FOR FORCE FOREIGN FROM FULLTEXT " +
    "FUNCTION GENERATED GRANT GROUP GROUPING GROUPS HAVING IF IGNORE IN INDEX INNER INOUT INSERT " +
    "INTERSECT INTERVAL INTO IS ITERATE JOIN JSON_TABLE KEY KEYS KILL LAG LAST_VALUE LATERAL LEAD " +
    "LEAVE LEFT LIKE LIMIT LINES LOAD LOCALTIME LOCALTIMESTAMP LOCK LOOP MATCH MOD NATURAL NOT " +
    "NTH_VALUE NTILE NULL ON OPTIMIZE OPTION OR ORDER OUT OUTER OUTFILE OVER PARTITION " +
    "PERCENT_RANK PRIMARY PROCEDURE RANGE RANK READ REFERENCES REGEXP RELEASE RENAME REPEAT " +
    "REPLACE REQUIRE RESTRICT RETURN REVOKE RIGHT RLIKE ROW ROWS ROW_NUMBER SCHEMA SCHEMAS SELECT " +
    "SEPARATOR SET SHOW SIGNAL SPATIAL SQL STRAIGHT_JOIN SYSTEM TABLE TERMINATED THEN TO " +
    "TRIGGER TRUE UNDO UNION UNIQUE UNLOCK UNSIGNED UPDATE USAGE USE USING VALUES VARYING VIRTUAL " +
    "WHEN WHERE WHILE WINDOW WITH WRITE XOR ZEROFILL STORED UTC_DATE UTC_TIME UTC_TIMESTAMP"
  ).split(" "),
);

/** Walks over the tokens of one statement. Every `take` answers whether it moved on. */
export class Cursor {
  readonly tokens: Token[];
  at = 0;
  private readonly parameters: Token[];

  constructor(
    readonly sql: string,
    readonly mode: ReadingMode,
  ) {
    this.tokens = readTokens(sql, mode);
    this.parameters = this.tokens.filter(({ kind }) => kind === "parameter");
  }

  /** Which of the statement's `?` it is. Some are read twice, so they cannot be counted. */
  parameterIndex(token: Token): number {
    return this.parameters.indexOf(token);
  }

  get token(): Token {
    return this.tokens[this.at];
  }

  peek(distance = 1): Token {
    return this.tokens[Math.min(this.at + distance, this.tokens.length - 1)];
  }

  /** The end of the last token read. */
  get end(): number {
    return this.at === 0 ? 0 : this.tokens[this.at - 1].end;
  }

  get atEnd(): boolean {
    return this.token.kind === "end";
  }

  next(): Token {
    const token = this.token;
    if (token.kind !== "end") {
      this.at++;
    }
    return token;
  }

  fail(token = this.token): never {
    throw syntaxError(this.sql, token.start);
  }

  /** For words of the dialect that this server lacks: there the fault is not the user's. */
  refuse(...words: string[]): void {
    const word = words.find((one) => this.is(...one.split(" ")));
    if (word) throw serverError("notSupported", word);
  }

  /** Whether the next words are these: `is("ORDER", "BY")`. */
  is(...words: string[]): boolean {
    return words.every((word, index) => this.peek(index).upper === word);
  }

  isOne(...words: string[]): boolean {
    return this.token.kind === "word" && words.includes(this.token.upper);
  }

  take(...words: string[]): boolean {
    if (!this.is(...words)) return false;
    this.at += words.length;
    return true;
  }

  /** Takes one of the words and answers which. */
  takeOne(...words: string[]): string | undefined {
    return this.isOne(...words) ? this.next().upper : undefined;
  }

  expect(...words: string[]): void {
    for (const word of words) {
      if (!this.take(word)) this.fail();
    }
  }

  isMark(mark: string): boolean {
    return this.token.kind === "operator" && this.token.value === mark;
  }

  takeMark(mark: string): boolean {
    if (!this.isMark(mark)) return false;
    this.at++;
    return true;
  }

  /** Passes the "=" that may stand before the value of an option. */
  given(): this {
    this.takeMark("=");
    return this;
  }

  expectMark(mark: string): void {
    if (!this.takeMark(mark)) this.fail();
  }

  /** Reads items separated by commas. */
  list<T>(read: () => T): T[] {
    const items = [read()];
    while (this.takeMark(",")) {
      items.push(read());
    }
    return items;
  }

  inParentheses<T>(read: () => T): T {
    this.expectMark("(");
    const result = read();
    this.expectMark(")");
    return result;
  }

  isName(): boolean {
    const { kind, upper } = this.token;
    return kind === "name" || (kind === "word" && !reservedWords.has(upper));
  }

  name(): string {
    if (!this.isName()) this.fail();
    return this.next().value;
  }

  /** A name after a dot, where reserved words are names too. */
  nameAfterDot(): string {
    const { kind } = this.token;
    if (kind !== "name" && kind !== "word") this.fail();
    return this.next().value;
  }

  /** A dot alone in front means the current schema. */
  objectName(): ObjectName {
    this.takeMark(".");
    const first = this.name();
    return this.takeMark(".") ? { schema: first, name: this.nameAfterDot() } : { name: first };
  }

  columnNames(): string[] {
    return this.inParentheses(() => this.list(() => this.name()));
  }

  /** Takes CHARACTER SET in each of its spellings. */
  takeCharset(): boolean {
    return this.take("CHARACTER", "SET") || this.take("CHAR", "SET") || this.take("CHARSET");
  }

  text(): string {
    if (this.token.kind === "bytes") return Buffer.from(this.next().bytes!).toString();
    // The name of its character set.
    if (this.token.upper.startsWith("_") && this.peek().kind === "text") this.next();
    if (this.token.kind !== "text") this.fail();
    let value = this.next().value;
    while (this.token.kind === "text") {
      value += this.next().value;
    }
    return value;
  }

  textOrName(): string {
    return ["text", "bytes"].includes(this.token.kind) ? this.text() : this.nameAfterDot();
  }

  integer(): number {
    const token = this.next();
    if (token.kind === "bytes") return Number(`0x${Buffer.from(token.bytes!).toString("hex")}`);
    if (token.kind !== "number") this.fail(token);
    if (!/^\d+$/.test(token.value)) throw serverError("notSupported", token.value);
    return Number(token.value);
  }

  /** The statement's own text from one position to another. */
  slice(start: number, end = this.end): string {
    return this.sql.slice(start, end);
  }

  expectEnd(): void {
    while (this.takeMark(";")) {}
    if (this.token.start < this.sql.length) this.fail();
  }
}
