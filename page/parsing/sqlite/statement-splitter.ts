import { CommaNotes } from "../common/comma-notes";
import { delimiterCommandAt } from "../common/delimiter-command";
import type { StatementSpan } from "../common/language-service";
import { StatementFinishState } from "../common/service-enums";

/** Between these a delimiter is text, and nothing escapes the closing character. */
const closingQuotes: Record<string, string> = { "'": "'", '"': '"', "`": "`", "[": "]" };

const gap = String.raw`(?:\s|--[^\n]*\n|/\*(?:[^*]|\*(?!/))*\*/)`;
const triggerStart = new RegExp(
  `${gap}*(?:explain${gap}+(?:query${gap}+plan${gap}+)?)?create${gap}+(?:temp(?:orary)?${gap}+)?trigger\\b`,
  "iy",
);
const endOnly = new RegExp(`^${gap}*end${gap}*$`, "i");

/**
 * Cuts a script into statements. Only a comment at the very end of the text can stay outside the
 * ranges, which follow each other without a gap.
 */
export function splitStatements(
  sql: string,
  delimiter = ";",
  commaDistance?: number,
): StatementSpan[] {
  return new StatementSplitter(sql, delimiter, new CommaNotes(commaDistance)).split();
}

class StatementSplitter {
  private readonly ranges: StatementSpan[] = [];
  private position = 0;
  private start = 0;
  /** Where the statement begins, or where it can begin at the earliest while none has been met. */
  private contentStart = 0;
  private hasContent = false;
  /** Where the last statement inside a trigger began. */
  private innerStart = 0;

  constructor(
    private readonly sql: string,
    private delimiter: string,
    private readonly commas: CommaNotes,
  ) {}

  split(): StatementSpan[] {
    const { sql } = this;
    while (this.position < sql.length) {
      this.step();
      if (this.hasContent) this.commas.note(sql, this.position, this.position - this.start);
    }
    if (this.contentStart < sql.length) {
      this.delimiter = "";
      this.finishRange(StatementFinishState.NoDelimiter);
    }
    return this.ranges;
  }

  private step(): void {
    const { position, sql } = this;
    const character = sql[position];
    const next = sql[position + 1];
    if (this.delimiter !== "" && sql.startsWith(this.delimiter, position)) {
      this.takeDelimiter();
    } else if (character === "-" && next === "-") {
      this.skipComment("\n", 0);
    } else if (character === "/" && next === "*") {
      if (sql[position + 2] === "!") this.markContent();
      this.skipComment("*/", 2);
    } else if (character in closingQuotes) {
      this.skipQuotedText(closingQuotes[character]);
    } else if (character !== "d" && character !== "D") {
      if (character > " " && character !== "-" && character !== "/") this.markContent();
      this.position++;
    } else {
      const command = delimiterCommandAt(sql, position, this.hasContent);
      this.markContent();
      if (command) this.takeDelimiterCommand(command);
      else this.position++;
    }
  }

  private markContent(): void {
    if (!this.hasContent) this.contentStart = this.position;
    this.hasContent = true;
  }

  /** Steps over a comment, with as many characters of its end as belong to it. */
  private skipComment(end: string, endLength: number): void {
    const found = this.sql.indexOf(end, this.position + 2);
    if (found < 0) {
      this.finishText(StatementFinishState.OpenComment);
      return;
    }
    this.position = found + endLength;
    if (!this.hasContent) this.contentStart = this.position;
  }

  private skipQuotedText(closing: string): void {
    this.hasContent = true;
    const found = this.sql.indexOf(closing, this.position + 1);
    if (found < 0) this.finishText(StatementFinishState.OpenString);
    else this.position = found + 1;
  }

  private takeDelimiter(): void {
    const isInTrigger = this.isInTrigger();
    this.position += this.delimiter.length;
    if (isInTrigger) this.innerStart = this.position;
    else this.finishRange(StatementFinishState.Complete);
  }

  /** The statements in a trigger end with semicolons too. The one after a lone END ends it all. */
  private isInTrigger(): boolean {
    if (this.delimiter !== ";" || !this.hasContent) return false;
    triggerStart.lastIndex = this.contentStart;
    if (!triggerStart.test(this.sql)) return false;
    const isFirst = this.innerStart <= this.start;
    return isFirst || !endOnly.test(this.sql.slice(this.innerStart, this.position));
  }

  private takeDelimiterCommand({ delimiter, end }: { delimiter: string; end: number }): void {
    if (this.position > this.start) this.finishRange(StatementFinishState.NoDelimiter);
    this.markContent();
    this.delimiter = delimiter;
    this.position = end;
    this.finishRange(StatementFinishState.DelimiterChange);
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
      contentStart: this.hasContent ? this.contentStart : this.start - 1,
      state,
      ...this.commas.take(),
    });
    this.start = this.position;
    this.contentStart = this.position;
    this.hasContent = false;
  }
}
