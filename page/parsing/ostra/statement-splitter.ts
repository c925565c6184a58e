import { CommaNotes } from "../common/comma-notes";
import { delimiterCommandAt } from "../common/delimiter-command";
import type { StatementSpan } from "../common/language-service";
import { StatementFinishState } from "../common/service-enums";
import { SqlMode, sqlModesFromText } from "./sql-modes";

/** From this server version on, "$$ … $$" may hold a program in another language. */
const dollarQuotesFrom = 80100;

/** Such a quote, as "$$" or "$js$". With anything else between them the dollars belong to names. */
const dollarQuote = /\$[\w\u0080-\uffff]*\$/y;
const restGrant = /(?:grant|revoke)\s+rest\s/iy;
const requestPath = /[\w$.~%\u0080-\uffff-][\w$.~%*/\u0080-\uffff-]*/y;

/**
 * Cuts a script into statements. The ranges tile the text, and nothing in it makes this fail: what
 * is open at the end shows in the state of the last range.
 */
export function splitStatements(
  sql: string,
  delimiter: string,
  version: number,
  sqlMode: string,
  commaDistance?: number,
): StatementSpan[] {
  const backslashEscapes = !sqlModesFromText(sqlMode).has(SqlMode.NoBackslashEscapes);
  const knowsDollarQuotes = version >= dollarQuotesFrom;
  const commas = new CommaNotes(commaDistance);
  return new StatementSplitter(sql, delimiter, knowsDollarQuotes, backslashEscapes, commas).split();
}

class StatementSplitter {
  private readonly ranges: StatementSpan[] = [];
  private position = 0;
  /** Where the current range begins, and the statement in it. */
  private start = 0;
  private contentStart = 0;
  private hasContent = false;

  constructor(
    private readonly sql: string,
    private delimiter: string,
    private readonly knowsDollarQuotes: boolean,
    private readonly backslashEscapes: boolean,
    private readonly commas: CommaNotes,
  ) {}

  split(): StatementSpan[] {
    while (this.position < this.sql.length) {
      this.step();
      if (this.hasContent) this.commas.note(this.sql, this.position, this.position - this.start);
    }
    if (this.start < this.sql.length) {
      const hasContent = this.hasContent && this.contentStart < this.sql.length;
      this.ranges.push({
        span: { start: this.start, length: this.sql.length - this.start },
        contentStart: hasContent ? this.contentStart : this.start - 1,
        state: StatementFinishState.NoDelimiter,
        ...this.commas.take(),
      });
    }
    return this.ranges;
  }

  private step(): void {
    if (this.delimiter !== "" && this.sql.startsWith(this.delimiter, this.position)) {
      this.position += this.delimiter.length;
      this.finishRange(StatementFinishState.Complete);
      return;
    }

    const next = this.sql[this.position + 1];
    switch (this.sql[this.position]) {
      case "/":
        if (next === "*") this.skipBlockComment();
        else this.takePath();
        break;
      case "-":
        if (next === "-" && " \t\r\n".includes(this.sql[this.position + 2] ?? "x")) {
          this.skipLineComment();
        } else {
          this.takeContent();
        }
        break;
      case "#":
        this.skipLineComment();
        break;
      case "'":
      case '"':
      case "`":
        this.skipQuotedText();
        break;
      case "$": {
        const quote = this.dollarQuoteHere();
        if (quote) this.skipDollarQuotedText(quote);
        else this.takeWord();
        break;
      }
      case "d":
      case "D":
        if (!this.takeDelimiterCommand()) this.takeWord();
        break;
      default:
        this.takeWord();
    }
  }

  /** Steps over a character that may be the first of a statement. */
  private takeWord(): void {
    if (this.sql.charCodeAt(this.position) > 0x20) {
      if (!this.hasContent) this.contentStart = this.position;
      this.hasContent = true;
    }
    this.position++;
  }

  /** Steps over an operator, which does not move the start of the statement. */
  private takeContent(): void {
    this.hasContent = true;
    this.position++;
  }

  /** A pattern for paths of REST services can end with what begins a comment elsewhere: "/shop/*". */
  private takePath(): void {
    restGrant.lastIndex = this.contentStart;
    requestPath.lastIndex = this.position + 1;
    const [path = ""] = (restGrant.test(this.sql) && requestPath.exec(this.sql)) || [];
    this.takeContent();
    this.position += path.length;
  }

  private skipLineComment(): void {
    const end = this.sql.indexOf("\n", this.position);
    if (end < 0) {
      this.finishText(StatementFinishState.OpenComment);
      return;
    }
    this.position = end;
    if (!this.hasContent) this.contentStart = end;
  }

  private skipBlockComment(): void {
    const isVersionComment = this.sql[this.position + 2] === "!";
    if (isVersionComment && !this.hasContent) {
      this.hasContent = true;
      this.contentStart = this.position;
    }
    const end = this.sql.indexOf("*/", this.position + 2);
    if (end < 0) {
      this.finishText(StatementFinishState.OpenComment);
      return;
    }
    this.position = end + 2;
    if (!this.hasContent) this.contentStart = this.position;
  }

  private skipQuotedText(): void {
    const quote = this.sql[this.position];
    this.takeContent();
    while (this.position < this.sql.length) {
      const character = this.sql[this.position++];
      if (character === quote) return;
      if (character === "\\" && this.backslashEscapes) this.position++;
    }
    this.finishText(StatementFinishState.OpenString);
  }

  private dollarQuoteHere(): string | undefined {
    const { position, sql, start } = this;
    const isInName = position > start && /[\w$\u0080-\uffff]/.test(sql[position - 1]);
    if (!this.knowsDollarQuotes || isInName) return undefined;
    dollarQuote.lastIndex = position;
    return dollarQuote.exec(sql)?.[0];
  }

  private skipDollarQuotedText(quote: string): void {
    const end = this.sql.indexOf(quote, this.position + quote.length);
    this.takeContent();
    if (end < 0) this.finishText(StatementFinishState.OpenString);
    else this.position = end + quote.length;
  }

  private takeDelimiterCommand(): boolean {
    const command = delimiterCommandAt(this.sql, this.position, this.hasContent);
    if (!command) return false;
    if (this.hasContent) this.finishRange(StatementFinishState.NoDelimiter);
    this.contentStart = this.position;
    this.hasContent = true;
    this.position = command.end;
    this.delimiter = command.delimiter;
    this.finishRange(StatementFinishState.DelimiterChange);
    return true;
  }

  private finishText(state: StatementFinishState): void {
    this.position = this.sql.length;
    this.finishRange(state);
  }

  /** Ends the range at the position and begins the next one there. */
  private finishRange(state: StatementFinishState): void {
    this.ranges.push({
      delimiter: this.delimiter,
      span: { start: this.start, length: this.position - this.start },
      contentStart: this.hasContent ? this.contentStart : this.start,
      state,
      ...this.commas.take(),
    });
    this.start = this.position;
    this.contentStart = this.position;
    this.hasContent = false;
  }
}
