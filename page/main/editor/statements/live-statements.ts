import type { StatementSpan, SyntaxErrorRecord } from "../../../parsing/common/language-service";
import { StatementFinishState } from "../../../parsing/common/service-enums";
import type { BlockLines } from "../blocks/block-text";
import { checkInTurn } from "./check-queue";
import {
  type Change,
  longStatement,
  type Script,
  type Statement,
  StatementList,
} from "./statement-list";
import { StatementMarks } from "./statement-marks";

type Problem = Pick<SyntaxErrorRecord, "message" | "charOffset" | "length">;

/** What the language of the statements can do. */
export interface StatementLanguage {
  split(script: Script, delimiter: string): Promise<StatementSpan[]>;
  validate(sql: string): Promise<readonly Problem[]>;
}

/** After so many milliseconds without an edit the changed statements are checked. */
const pauseBeforeCheck = 150;

/** Errors go as soon as they are mended, but nobody wants to see them in each word that is half written. */
const pauseBeforeErrors = 600;

/** So many answers are remembered, for statements of so many characters. */
const knownAnswers = 5000;
const longestKnown = 10_000;

/**
 * A script of more statements is data. Those behind are marked and checked only once they are edited: a million
 * marks would take more memory than the text, and the checks an hour.
 */
const mostMarked = 100_000;

/** The statements of a block while its text changes, checked and marked in the editor. */
export class LiveStatements {
  readonly list: StatementList;
  private readonly marks: StatementMarks;
  /** While the user types on, no others are added. */
  private readonly shownProblems = new WeakMap<Statement, readonly Problem[]>();
  /** A quote typed at the top makes all statements below vanish; its partner brings them back. */
  private readonly answers = new Map<string, readonly Problem[]>();
  /** No statement before this one waits for a check. */
  private firstUnchecked = 0;
  /** Where the user is at work, until the statements there have been checked. */
  private editedAt?: number;
  private lastEdit = 0;
  private timer?: ReturnType<typeof setTimeout>;
  private hasEnded = false;

  constructor(
    private readonly block: BlockLines,
    private readonly language: StatementLanguage,
    /** Called whenever nothing is left to check. */
    private readonly onChecked: () => void,
    private readonly isShown: () => boolean,
  ) {
    this.marks = new StatementMarks(block);
    this.list = new StatementList({
      length: () => block.codeLength,
      read: (from, to) => block.read(from, to),
      split: (script, delimiter) => language.split(script, delimiter),
      onCut: (removed, cut, index) => this.takeCut(removed, cut, index),
    });
  }

  get statements(): readonly Statement[] {
    return this.list.statements;
  }

  edit(changes: readonly Change[]): void {
    this.list.edit(changes);
    this.editedAt = changes.at(-1)?.rangeOffset;
    this.lastEdit = Date.now();
    clearTimeout(this.timer);
    this.timer = setTimeout(this.check, pauseBeforeCheck);
  }

  end(): void {
    this.hasEnded = true;
    clearTimeout(this.timer);
    this.list.end();
    this.marks.clear();
  }

  /** Marks a statement whose run has failed. */
  markFailed(statement: Statement): void {
    const index = this.statements.indexOf(statement);
    if (index >= 0) this.marks.markFailed(statement, this.list.startOf(index));
  }

  clearFailed(): void {
    this.marks.clearFailed();
  }

  private takeCut(removed: Statement[], cut: Statement[], index: number): void {
    const marked = index < mostMarked ? cut : [];
    this.marks.update(removed, marked, marked.length > 0 ? this.list.startOf(index) : 0);
    this.firstUnchecked = Math.min(this.firstUnchecked, index);
    // Nobody is typing: a text that was opened is checked at once, as its parts are cut.
    this.timer ??= setTimeout(this.check);
  }

  private readonly check = (): void => {
    this.timer = undefined;
    checkInTurn({ isShown: this.isShown, checkNext: this.checkNext });
  };

  /** Checks one changed statement. False: there is none, or nobody asks any more. */
  private readonly checkNext = async (): Promise<boolean> => {
    if (this.hasEnded) return false;
    const index = this.nextUnchecked();
    const statement = this.statements[index];
    if (statement) await this.checkStatement(statement, index);
    else this.onChecked();
    return statement !== undefined;
  };

  /** That which the user has just typed, before the thousands of a long script. */
  private nextUnchecked(): number {
    const { editedAt, statements } = this;
    const isWaiting = (statement?: Statement) => statement?.isUnchecked && !statement.isStale;
    if (editedAt !== undefined) {
      const index = this.list.seek(editedAt);
      // The edit may have ended one statement and begun another.
      const edited = [index, index + 1].find((each) => isWaiting(statements[each]));
      if (edited !== undefined) return edited;
      if (!statements[index]?.isStale) this.editedAt = undefined;
    }
    while (this.firstUnchecked < Math.min(statements.length, mostMarked)) {
      if (isWaiting(statements[this.firstUnchecked])) return this.firstUnchecked;
      this.firstUnchecked++;
    }
    return -1;
  }

  private async checkStatement(statement: Statement, index: number): Promise<void> {
    const { content, delimiter, length, state, version } = statement;
    statement.isUnchecked = false;
    const isCommand = state === StatementFinishState.DelimiterChange;
    if (isCommand || content < 0 || length > longStatement)
      return this.marks.setErrors(statement, 0, []);
    const start = this.list.startOf(index);
    const tail = state === StatementFinishState.Complete ? delimiter.length : 0;
    const sql = this.block.read(start, start + length - tail);
    const problems = await this.problemsOf(sql);
    const show = (shown: readonly Problem[]) => {
      // Changed or gone meanwhile: its new text has its own turn.
      const now = this.statements[index] === statement ? index : this.statements.indexOf(statement);
      if (this.hasEnded || now < 0 || statement.version !== version) return;
      this.marks.setErrors(statement, this.list.startOf(now), shown);
      this.shownProblems.set(statement, shown);
    };
    const former = this.shownProblems.get(statement) ?? [];
    const known = problems.filter(({ message }) => former.some((each) => each.message === message));
    const pause = this.lastEdit + pauseBeforeErrors - Date.now();
    if (pause > 0 && known.length < problems.length) setTimeout(() => show(problems), pause);
    show(pause > 0 ? known : problems);
  }

  private async problemsOf(sql: string): Promise<readonly Problem[]> {
    const { answers } = this;
    const known = answers.get(sql);
    if (known) return known;
    const problems = await this.language.validate(sql);
    if (sql.length > longestKnown) return problems;
    answers.set(sql, problems);
    if (answers.size > knownAnswers) answers.delete(answers.keys().next().value!);
    return problems;
  }
}
