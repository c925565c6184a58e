import type { StatementSpan } from "../../../parsing/common/language-service";
import { StatementFinishState } from "../../../parsing/common/service-enums";

/** One statement of a block. The object stays the same for as long as its start does. */
export interface Statement {
  /** The statements follow each other without gaps, so lengths say where each one is. */
  length: number;
  /** Where its first word is, counted from its own start; below 0 when there is none. */
  content: number;
  state: StatementFinishState;
  /** In force behind it. */
  delimiter: string;
  /** Counts the changes of its text, so that an answer to an older text is known as such. */
  version: number;
  /** Edited since it was last cut. */
  isStale: boolean;
  isUnchecked: boolean;
  /** Of a long one: see `StatementSpan`. */
  commas?: readonly number[];
  /** Between two of those commas lies all that was edited since it was last cut. */
  editedPart?: { start: number; end: number };
}

/**
 * Statements of more characters are data, as dumps have them. They are neither checked nor coloured by what
 * their words mean: each key would read all of it again.
 */
export const longStatement = 250_000;

export interface Change {
  rangeOffset: number;
  rangeLength: number;
  text: string;
}

/** A text that is read part by part where it is long. */
export interface Script {
  length: number;
  read(from: number, to: number): string;
  /** Whether the text is still the same, and anybody waits for an answer. */
  isWanted(): boolean;
}

export interface ListOwner {
  /** The block's text between two offsets. */
  read(start: number, end: number): string;
  length(): number;
  split(script: Script, delimiter: string): Promise<StatementSpan[]>;
  /** Statements that are gone, and those from an index on whose length or content may have changed. */
  onCut(removed: Statement[], cut: Statement[], index: number): void;
}

const { Complete, DelimiterChange, NoDelimiter } = StatementFinishState;
const nameEnd = /[\w$\u0080-\uffff]$/;
/** What the rest of the line can still make a DELIMITER command. */
const commandStart = /delimiter [ \t]*\S+$/i;
const nameStart = /^[\w$\u0080-\uffff]/;

/**
 * So many characters are cut at once. All statements of a dump at once would hold up the page for seconds.
 */
const usualPart = 200_000;
/** By so much the part grows while it holds no whole statement. */
const growth = 20;
/** With more statements in it, a part need not be longer. */
const manyStatements = 1000;

/** The statements of a block, kept true while the text changes. Only what changed is cut again. */
export class StatementList {
  statements: Statement[];
  /** None before this one is stale. */
  private firstStale = 0;
  private revision = 0;
  private isCutting = false;
  private waiting: (() => void)[] = [];
  /**
   * Where look-ups ended; the next one is mostly close by. Two, since a long script is cut at one place while it
   * is checked at another.
   */
  private readonly places = [
    { index: 0, start: 0 },
    { index: 0, start: 0 },
  ];

  constructor(
    private readonly owner: ListOwner,
    private readonly shortestPart = usualPart,
  ) {
    this.statements = [newStatement(owner.length())];
    void this.cutStale();
  }

  /** An answer that comes later finds nothing to change. */
  end(): void {
    this.revision++;
    this.statements = [];
    this.forgetBehind(0, 0);
  }

  /** The changes of one edit, in the order in which they were made. */
  edit(changes: readonly Change[]): void {
    this.revision++;
    for (const { rangeOffset, rangeLength, text } of changes) {
      if (this.statements.length === 0) this.statements = [newStatement(0)];
      const first = this.seek(rangeOffset);
      const statement = this.statements[first];
      const start = this.startOf(first);
      const offset = rangeOffset - start;
      let { length } = statement;
      let next = first + 1;
      while (offset + rangeLength > length) length += this.statements[next++].length;
      const merged = this.statements.splice(first + 1, next - first - 1);
      this.forgetBehind(first, start);
      // What follows was cut with the delimiter behind the last one.
      const { delimiter, state } = merged.at(-1) ?? statement;
      const delta = text.length - rangeLength;
      const content = statement.content + (offset <= statement.content ? delta : 0);
      const edited =
        merged.length > 0 ? {} : editBetweenCommas(statement, offset, rangeLength, delta);
      Object.assign(statement, { delimiter, state, content, length: length + delta });
      Object.assign(statement, { commas: undefined, editedPart: undefined, ...edited });
      touch(statement).isStale = true;
      this.firstStale = Math.min(this.firstStale, first);
      if (merged.length > 0) this.owner.onCut(merged, [], first);
    }
    void this.cutStale();
  }

  /** The index of the statement at an offset; between two, that of the second. */
  seek(offset: number): number {
    const { statements } = this;
    const place = this.nearest(({ start }) => Math.abs(start - offset));
    const last = statements.length - 1;
    while (place.index > 0 && offset < place.start) {
      place.start -= statements[--place.index].length;
    }
    while (place.index < last && offset >= place.start + statements[place.index].length) {
      place.start += statements[place.index++].length;
    }
    return place.index;
  }

  startOf(index: number): number {
    const { statements } = this;
    const place = this.nearest((each) => Math.abs(each.index - index));
    while (place.index > index) place.start -= statements[--place.index].length;
    while (place.index < index) place.start += statements[place.index++].length;
    return place.start;
  }

  private nearest(distance: (place: (typeof this.places)[number]) => number) {
    const [one, other] = this.places;
    return distance(one) <= distance(other) ? one : other;
  }

  /** What lies behind a statement is about to change. */
  private forgetBehind(index: number, start: number): void {
    for (const place of this.places)
      if (place.index > index) Object.assign(place, { index, start });
  }

  /** Resolves when the list is that of a fresh split. */
  settled(): Promise<void> {
    if (!this.isCutting) return Promise.resolve();
    return new Promise((resolve) => this.waiting.push(resolve));
  }

  private async cutStale(): Promise<void> {
    if (this.isCutting) return;
    this.isCutting = true;
    // How many statements behind the edited ones are read too. None, unless these end elsewhere now.
    let reach = 0;
    let part = this.shortestPart;
    for (;;) {
      const { revision, statements } = this;
      while (statements[this.firstStale]?.isStale === false) this.firstStale++;
      const stale = this.firstStale;
      if (stale >= statements.length) break;
      if (await this.keepsItsEnd(stale)) continue;
      if (revision !== this.revision) continue;
      let from = stale;
      while (from > 0 && !this.isClosed(from, statements[from - 1])) from--;
      let to = stale + 1;
      while (statements[to]?.isStale) to++;
      to = Math.min(to + reach, statements.length);
      const start = this.startOf(from);
      const end = this.startOf(to - 1) + statements[to - 1].length;
      const script = this.scriptOf(start, Math.min(start + part, end));
      const spans = await this.owner.split(script, statements[from - 1]?.delimiter || ";");
      // An answer to an older text counts for nothing.
      if (revision !== this.revision) reach = 0;
      else if (start + part >= end) {
        reach = this.replace(from, to, spans) ? 0 : Math.max(reach * 4, 1);
      } else if (!this.replaceFirst(from, to, spans)) part *= growth;
      else if (spans.length > manyStatements) part = this.shortestPart;
    }
    this.isCutting = false;
    for (const resolve of this.waiting.splice(0)) resolve();
  }

  private scriptOf(start: number, end: number): Script {
    const { owner, revision } = this;
    return {
      length: end - start,
      read: (from, to) => owner.read(start + from, start + to),
      isWanted: () => revision === this.revision,
    };
  }

  /** Whether a long statement was only edited between two commas and goes on alike behind them. */
  private async keepsItsEnd(index: number): Promise<boolean> {
    const { revision, statements } = this;
    const statement = statements[index];
    const { editedPart } = statement;
    const delimiter = statements[index - 1]?.delimiter || ";";
    if (!editedPart || delimiter.includes(",")) return false;
    const start = this.startOf(index);
    const part = this.scriptOf(start + editedPart.start, start + editedPart.end);
    const spans = await this.owner.split(part, delimiter);
    if (revision !== this.revision) return false;
    statement.editedPart = undefined;
    if (spans.length !== 1 || spans[0].state !== NoDelimiter) return false;
    statement.isStale = false;
    this.owner.onCut([], [statement], index);
    return true;
  }

  /** Whether a statement that ends before `index` does so whatever comes behind. */
  private isClosed(index: number, statement: Partial<Statement>): boolean {
    return this.isClosedAt(this.startOf(index), statement);
  }

  private isClosedAt(start: number, { state, delimiter = "" }: Partial<Statement>): boolean {
    const next = this.owner.read(start, start + 1);
    if (state === DelimiterChange) return delimiter !== "" && next === "\n";
    if (state !== Complete || (nameEnd.test(delimiter) && nameStart.test(next))) return false;
    return !commandStart.test(this.owner.read(Math.max(start - 200, 0), start));
  }

  /**
   * Takes over the statements at the beginning of a long text, and leaves the rest for later. False: none of
   * them is sure to end there.
   */
  private replaceFirst(from: number, to: number, records: StatementSpan[]): boolean {
    const start = this.startOf(from);
    // The last one may go on behind what was read.
    const last = records.slice(0, -1).findLastIndex(({ delimiter, span, state }) => {
      return this.isClosedAt(start + span.start + span.length, { delimiter, state });
    });
    if (last >= 0) this.take(from, to, records.slice(0, last + 1), true);
    return last >= 0;
  }

  /** Takes over new statements up to where the old ones go on alike. False: there is no such place. */
  private replace(from: number, to: number, records: StatementSpan[]): boolean {
    const { statements } = this;
    const start = this.startOf(from);
    const old = new Map<number, number>();
    let end = start;
    for (let i = from; i < to; end += statements[i++].length) old.set(end, i);
    if (to < statements.length) old.set(end, to);

    let lastStale = to - 1;
    while (!statements[lastStale].isStale) lastStale--;
    let next = to;
    const meeting = records.findIndex(({ span, state, delimiter }) => {
      next = old.get(start + span.start + span.length) ?? 0;
      if (next <= lastStale || statements[next - 1].delimiter !== delimiter) return false;
      return this.isClosed(next, statements[next - 1]) && this.isClosed(next, { state, delimiter });
    });
    if (meeting >= 0) this.take(from, next, records.slice(0, meeting + 1));
    else if (to === statements.length) this.take(from, to, records);
    else return false;
    return true;
  }

  /** Puts new statements in the place of old ones. Those that begin where an old one did stay the same. */
  private take(from: number, to: number, records: StatementSpan[], isRestStale = false): void {
    const { statements } = this;
    const start = this.startOf(from);
    this.forgetBehind(from, start);
    const replaced = statements.splice(from, to - from);
    const old = new Map<number, Statement>();
    let end = start;
    for (const statement of replaced) {
      old.set(end, statement);
      end += statement.length;
    }
    let position = start;
    let inForce = statements[from - 1]?.delimiter ?? ";";
    const cut: Statement[] = [];
    const add = (length: number, values: Partial<Statement>) => {
      const statement = old.get(position) ?? newStatement(length);
      if (statement.length !== length) touch(statement);
      cut.push(Object.assign(statement, { length, ...values }));
      position += length;
    };
    for (const { commas, contentStart, delimiter, span, state } of records) {
      // Only a DELIMITER command may leave none.
      inForce = (state === DelimiterChange ? delimiter : delimiter || inForce) ?? "";
      const content = contentStart - span.start;
      add(span.length, { content, state, delimiter: inForce, isStale: false, commas });
    }
    if (position < end) {
      // A comment at the very end may stand outside of all spans. What follows the rest of a long text was cut
      // with the delimiter behind that.
      const { delimiter, state } = isRestStale
        ? replaced[replaced.length - 1]
        : { delimiter: inForce, state: NoDelimiter };
      const known = { commas: undefined, editedPart: undefined };
      add(end - position, { ...known, content: -1, state, delimiter, isStale: isRestStale });
    }
    insert(statements, from, cut);
    if (from >= statements.length) this.forgetBehind(0, 0);
    const gone = new Set(replaced);
    for (const statement of cut) gone.delete(statement);
    this.owner.onCut([...gone], cut, from);
  }
}

/** A call takes only so many arguments. */
function insert(statements: Statement[], index: number, added: readonly Statement[]): void {
  const most = 10_000;
  for (let done = 0; done < added.length; done += most) {
    statements.splice(index + done, 0, ...added.slice(done, done + most));
  }
}

/** What is known of a long statement's commas after an edit between two of them. */
function editBetweenCommas(
  { commas = [], isStale }: Statement,
  offset: number,
  rangeLength: number,
  delta: number,
): Pick<Statement, "commas" | "editedPart"> {
  const before = commas.findLastIndex((place) => place <= offset);
  const behind = commas.findIndex((place) => place > offset + rangeLength);
  if (isStale || before < 0 || behind < 0) return {};
  const rest = commas.slice(behind).map((place) => place + delta);
  return {
    commas: [...commas.slice(0, before + 1), ...rest],
    // With the first comma: what follows one begins no statement.
    editedPart: { start: commas[before] - 1, end: rest[0] },
  };
}

function newStatement(length: number): Statement {
  const marks = { version: 0, isStale: true, isUnchecked: true };
  return { length, content: -1, state: NoDelimiter, delimiter: ";", ...marks };
}

function touch(statement: Statement): Statement {
  statement.version++;
  statement.isUnchecked = true;
  return statement;
}
