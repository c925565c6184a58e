import type { IPosition, IRange } from "monaco-editor";
import { ServiceLanguage } from "../../../parsing/common/service-enums";
import type { DialectDetails } from "../../../parsing/language-messages";
import type { PresentationInterface } from "../results/presentation-interface";
import { askLanguageWorker, splitStatements } from "../services/worker-requests";
import { LiveStatements } from "../statements/live-statements";
import {
  type ChosenStatement,
  statementAtCaret,
  statementsToRun,
} from "../statements/statement-choice";
import {
  type Change,
  longStatement,
  type Script,
  type Statement,
} from "../statements/statement-list";
import type { Place } from "./block-edits";
import type { BlockText, Span } from "./block-text";
import { ExecutionContext } from "./execution-context";
import { markRuntimeError, type RuntimeErrorData } from "./runtime-error";

/** What the SQL of all blocks of a text is meant for. */
export interface SqlSurroundings {
  /** Major × 10000 + minor × 100 + patch. */
  dbVersion: number;
  sqlMode: string;
  currentSchema: string;
  /** The stored routine whose code the text is. */
  spName: string;
  /** Whether the text is on the screen. */
  isShown: boolean;
}

/** A statement, without white space around it and without its delimiter. */
export interface StatementText {
  /** Position among the statements of the block, from 0. */
  index: number;
  text: string;
  /** In the block, from 1. */
  line: number;
}

/** So many statements are looked through for one that others have pushed away. */
const farthestMoved = 1000;
/** By so many of its characters a statement is known again. */
const enoughToKnow = 1000;
/** Formatting leaves them. */
const lettersOf = (sql: string) => sql.replace(/[\s`]/g, "").toLowerCase();

/** A block of SQL, which knows its statements at any time. */
export class SQLExecutionContext extends ExecutionContext {
  /** What was selected in the block when its run was asked for. */
  selection?: Span;
  private live?: LiveStatements;
  /** As they were when a run took their texts: it reports by index, and the user types on. */
  private taken: { statements: readonly Statement[]; texts: StatementText[] } = {
    statements: [],
    texts: [],
  };
  private runtimeError?: RuntimeErrorData;
  private runtimeMarks: string[] = [];

  constructor(
    text: BlockText,
    language: string,
    presentation: PresentationInterface,
    place: Pick<Place, "startLine" | "endLine">,
    readonly surroundings: SqlSurroundings,
    private readonly onValidated: (id: string) => void,
  ) {
    super(text, language, presentation, place);
  }

  get dbVersion(): number {
    return this.surroundings.dbVersion;
  }

  get sqlMode(): string {
    return this.surroundings.sqlMode;
  }

  get currentSchema(): string {
    return this.surroundings.currentSchema;
  }

  get dialect(): DialectDetails {
    const { dbVersion, language, sqlMode } = this;
    const isSqlite = language === "sql";
    return {
      language: isSqlite ? ServiceLanguage.Sqlite : ServiceLanguage.Ostra,
      version: dbVersion,
      sqlMode,
    };
  }

  get statements(): readonly Statement[] {
    return this.live?.statements ?? [];
  }

  override start(): void {
    this.live?.end();
    const { dialect } = this;
    const language = {
      split: (script: Script, delimiter: string) => splitStatements(dialect, script, delimiter),
      validate: async (sql: string) => {
        // A command of the editor itself is no SQL.
        if (sql.trimStart().startsWith("\\")) return [];
        const question = { sql, offset: 0 };
        return (await askLanguageWorker("validate", dialect, question)).content;
      },
    };
    this.live = new LiveStatements(
      this,
      language,
      () => this.onValidated(this.id),
      () => this.surroundings.isShown,
    );
  }

  override end(): void {
    super.end();
    this.clearRuntimeErrorData();
    this.live?.end();
    this.live = undefined;
  }

  override edit(changes: readonly Change[]): void {
    this.live?.edit(changes);
  }

  /** Resolves when the statements are those of the present text. */
  async splittingDone(): Promise<void> {
    await this.live?.list.settled();
  }

  /** Whether no more is selected than what lies between statements, without their comments. */
  get isBlankSelected(): boolean {
    const { selection, statements } = this;
    if (!selection || statementsToRun(statements, selection).length > 0) return false;
    return this.read(selection.start, selection.start + selection.length).trim() === "";
  }

  /** Those to run: all, or what the selection touches. */
  async getExecutableStatements(): Promise<StatementText[]> {
    await this.splittingDone();
    return this.take(statementsToRun(this.statements, this.selection));
  }

  /** The statement that is meant at a position of the block: of what is selected, if there is any. */
  async getStatementAtPosition(position: IPosition): Promise<StatementText | undefined> {
    const offset = this.getOffsetAt(position);
    const start = this.getOffsetAt({ ...position, column: 1 });
    const length = this.getOffsetAt({ ...position, column: Number.MAX_SAFE_INTEGER }) - start;
    await this.splittingDone();
    const atCaret = statementAtCaret(this.statements, offset, { start, length });
    const selected = this.selection ? statementsToRun(this.statements, this.selection) : [];
    // Behind a comment that is selected, too, the caret is at the next one.
    const isSelected = selected.some(({ index }) => index === atCaret?.index);
    const chosen = isSelected ? atCaret : (selected.at(-1) ?? atCaret);
    return this.take(chosen ? [chosen] : []).at(0);
  }

  /**
   * The text of the statement that is being written at a position of the block, and the offset in it. Of a
   * long one, its beginning; none further behind, where its data is.
   */
  async statementAround(position: IPosition): Promise<{ sql: string; offset: number } | undefined> {
    const caret = this.getOffsetAt(position);
    await this.splittingDone();
    const { list, statements } = this.live ?? {};
    if (!list || !statements?.length) return { sql: "", offset: 0 };
    const index = list.seek(caret);
    const start = list.startOf(index);
    const offset = caret - start;
    const length = Math.min(statements[index].length, longStatement);
    return offset > length ? undefined : { sql: this.read(start, start + length), offset };
  }

  /** The statements that touch some lines of the whole text, with their offsets in the block. */
  statementsInLines(first: number, last: number): { statement: Statement; start: number }[] {
    const { live, startLine, statements } = this;
    if (!live || statements.length === 0) return [];
    const offsetOf = (line: number) =>
      this.getOffsetAt({ lineNumber: line - startLine + 1, column: 1 });
    const from = live.list.seek(offsetOf(Math.max(first, startLine)));
    const to = live.list.seek(last >= this.endLine ? this.codeLength : offsetOf(last + 1));
    return statements.slice(from, to + 1).map((statement, index) => {
      return { statement, start: live.list.startOf(from + index) };
    });
  }

  /** The whole of a statement that has run, by its index then, in the text of all blocks. */
  rangeOf(index: number): IRange | undefined {
    const { live, statements, taken } = this;
    const former = taken.statements[index];
    // Of results that were loaded, no more is known than this.
    const place = former ? (this.placeOf(index) ?? statements.indexOf(former)) : index;
    const statement = statements[place];
    if (!live || !statement) return undefined;
    const content = Math.max(statement.content, 0);
    const start = live.list.startOf(place) + content;
    return this.fromLocal({ start, length: statement.length - content });
  }

  /** The statements may just be read anew: one that has run before can have changed the SQL mode. */
  async markExecutionError(index: number): Promise<void> {
    const { taken } = this;
    await this.splittingDone();
    // The next run has begun, and looks for its own.
    if (taken !== this.taken) return;
    const place = this.placeOf(index);
    if (place !== undefined) this.live?.markFailed(this.statements[place]);
  }

  clearExecutionErrors(): void {
    this.live?.clearFailed();
  }

  addRuntimeErrorData(error: RuntimeErrorData): void {
    this.runtimeError = error;
    this.runtimeMarks = markRuntimeError(this.text, this.runtimeMarks, error);
  }

  /** Until the next one, what was the matter can still be explained. */
  clearRuntimeErrorData(): void {
    this.runtimeMarks = markRuntimeError(this.text, this.runtimeMarks);
  }

  getRuntimeErrorData(): RuntimeErrorData | undefined {
    return this.runtimeError;
  }

  /**
   * Where a statement that has run stands now, unless its text is another one. What is written right above it
   * begins where it did, and is taken for it by the list.
   */
  private placeOf(index: number): number | undefined {
    const { live, statements, taken } = this;
    const text = taken.texts.find((each) => each.index === index)?.text;
    if (!live || text === undefined) return undefined;
    const beginning = lettersOf(text.slice(0, enoughToKnow));
    const isSame = (place: number) => {
      const { delimiter, length } = statements[place];
      const start = live.list.startOf(place);
      const now = lettersOf(this.read(start, start + Math.min(length, 10 * enoughToKnow)));
      const rest = text.length > enoughToKnow ? "" : now.slice(beginning.length);
      return now.startsWith(beginning) && (!rest || rest.startsWith(lettersOf(delimiter)));
    };
    const known = statements.indexOf(taken.statements[index]);
    const from = known < 0 ? index : known;
    for (let distance = 0; distance < farthestMoved; distance++) {
      const places = [from + distance, from - distance].filter((place) => statements[place]);
      const place = places.find(isSame);
      if (place !== undefined) return place;
    }
    return undefined;
  }

  private take(chosen: ChosenStatement[]): StatementText[] {
    const texts = this.textsOf(chosen);
    this.taken = { statements: this.statements.slice(), texts };
    return texts;
  }

  /** Of statements in their order. One by one, those of a dump would take seconds to read. */
  private textsOf(chosen: readonly ChosenStatement[]): StatementText[] {
    const [first] = chosen;
    const last = chosen.at(-1);
    if (!first || !last) return [];
    const all = this.read(first.start, last.start + last.length);
    let line = this.getPositionAt(first.start).lineNumber;
    let lineEnd = all.indexOf("\n");
    return chosen.map(({ index, length, start }) => {
      const from = start - first.start;
      const whole = all.slice(from, from + length);
      const text = whole.trimStart();
      const begin = from + whole.length - text.length;
      for (; lineEnd >= 0 && lineEnd < begin; line++) lineEnd = all.indexOf("\n", lineEnd + 1);
      return { index, text: text.trimEnd(), line };
    });
  }
}
