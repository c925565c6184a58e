import { createRef, type ReactNode } from "react";
import { ApplicationDB, assumedServerVersion, ResultStoreName, resultPageSize } from "../../app";
import { DBType, Lifetime, ui } from "../../base";
import { desktopCommandRegistry, type HubHandlers, requisitions } from "../../messaging";
import { ServiceLanguage } from "../../parsing/common/service-enums";
import type { ConnectionEntryImpl } from "../connections/tree/connection-entry";
import type {
  ConnectionPage,
  DocumentFile,
  DocumentPlace,
  DocumentStatus,
  OpenDocument,
  ToolbarItems,
} from "../documents/open-document";
import type { RunOptions } from "../editor/block-runs";
import type { ExecutionContext } from "../editor/blocks/execution-context";
import type { ExecutionContexts } from "../editor/blocks/execution-contexts";
import type { SQLExecutionContext } from "../editor/blocks/sql-execution-context";
import type { CodeEditor } from "../editor/code-editor";
import { disposeEditorState, type EditorState } from "../editor/editor-model";
import { monaco } from "../editor/monaco";
import { prepareLanguage } from "../editor/services/worker-requests";
import { symbolsOf } from "../editor/symbols/dynamic-symbol-table";
import { applyEdits, type CommitResult } from "../results/apply-edits";
import { mayGo, typingOver } from "../results/edit-questions";
import { readEditStatements } from "../results/read-edits";
import type { ResultSet } from "../results/result-set";
import type { ResultHandlers } from "../results/result-tab-view";
import { editedFile } from "./edited-file";
import "./events";
import { statementError } from "./executor/error-texts";
import { stoppable } from "./executor/stoppable";
import { BlockRunner, type RunnerOwner } from "./running/block-runner";

/** A text with blocks that can run, and the runs that are under way. */
export abstract class EditorDocument implements OpenDocument {
  readonly file: DocumentFile;
  readonly runner: BlockRunner;
  /** While the document is shown. */
  readonly editor = createRef<CodeEditor>();

  protected readonly lifetime = new Lifetime();
  private hasEnded = false;

  constructor(
    protected readonly place: DocumentPlace,
    readonly state: EditorState,
    notebook?: Pick<RunnerOwner, "remember" | "insertScript">,
  ) {
    const { content, page } = place;
    const { connection, work } = page;
    const { model } = state;
    const isSqlite = connection.details.dbType === DBType.Sqlite;
    prepareLanguage(isSqlite ? ServiceLanguage.Sqlite : ServiceLanguage.Ostra);
    model.symbols = symbolsOf(connection.backend);
    this.file = editedFile(model, content);
    this.runner = new BlockRunner({ page, changed: this.noteAnswer, ...notebook });
    this.lifetime.own(
      work.subscribe(() => {
        this.followSession();
        place.changed();
      }),
      requisitions.register("editorCaretMoved", () => {
        if (this.editor.current) place.changed();
        return false;
      }),
    );
    this.followSession();
  }

  get page(): ConnectionPage {
    return this.place.page;
  }

  get connection(): ConnectionEntryImpl {
    return this.place.page.connection;
  }

  get contexts(): ExecutionContexts {
    return this.state.model.executionContexts!;
  }

  get status(): DocumentStatus {
    const { contexts, currentBlock, file, runner } = this;
    return {
      isDirty: file.version !== file.savedVersion,
      isBusy: runner.isBusy,
      // The menu hears of changes a moment later, and until then its keys do nothing: so few reasons
      // as possible may switch it off. An empty text is none.
      canExecute: !runner.isRunning(currentBlock),
      canExecuteParts: (currentBlock ?? contexts.last).isSQLLike,
    };
  }

  render = (toolbar: ToolbarItems): ReactNode => {
    this.followSession();
    return this.renderView(toolbar);
  };

  async execute({ maximized, ...options }: RunOptions = {}): Promise<void> {
    if (maximized) {
      // The text need not be on the screen for that.
      this.contexts.last.showNextResultMaximized = true;
      return this.runner.run(this.contexts.last);
    }
    await this.editor.current?.run(options);
  }

  focus(): void {
    this.editor.current?.focus();
  }

  get hasEdits(): boolean {
    return this.resultSets.some((set) => set.hasEdits);
  }

  sessionIsBack(): void {
    const { onResultPageChange } = this.resultHandlers;
    for (const set of this.resultSets)
      if (set.isOutdated) void onResultPageChange(set, set.currentPage);
  }

  insertText(text: string, isAwaited = true): void {
    const { model } = this.state;
    const editor = this.editor.current;
    if (!isAwaited) {
      // At the caret it would part what is being typed by now.
      const range = monaco.Range.fromPositions(model.getFullModelRange().getEndPosition());
      const selections = editor?.backend?.getSelections();
      model.pushStackElement();
      model.pushEditOperations(null, [{ range, text: `\n${text}` }], () => null);
      model.pushStackElement();
      if (selections) editor?.backend?.setSelections(selections);
      return;
    }
    let inserted = text;
    if (/\n|^CALL /.test(text)) {
      // Anywhere else a whole statement could part another one, whose rest would then run by itself. Other
      // blocks can be in another language.
      const { fullRange } = this.currentBlock ?? this.contexts.last;
      const end = monaco.Range.getEndPosition(fullRange);
      this.contexts.cursorPosition = end;
      editor?.backend?.setPosition(end);
      if (model.getLineContent(end.lineNumber).trim()) inserted = `\n${text}`;
    }
    if (editor) {
      editor.insertText(inserted);
      editor.focus();
    } else {
      const range = monaco.Range.fromPositions(this.contexts.cursorPosition);
      model.pushEditOperations(null, [{ range, text: inserted }], () => null);
    }
  }

  stop = (): void => this.runner.stop();

  get requests(): HubHandlers | undefined {
    const { work } = this.place.page;
    const during = async (action: Promise<void>) => {
      await action;
      return true;
    };
    return {
      ...this.editor.current?.requests,
      editorStopExecution: async () => {
        this.stop();
        return true;
      },
      editorCommit: () => during(work.commit()),
      editorRollback: () => during(work.rollback()),
      editorToggleAutoCommit: () => during(work.toggleAutoCommit()),
    };
  }

  /** Wherever the wish comes from, the command of the menu does it. */
  save = (saveAs: boolean): Promise<unknown> =>
    desktopCommandRegistry.execute(saveAs ? "file.saveAs" : "file.save");

  noteChange = (): void => this.place.changed();

  private readonly noteAnswer = (): void => {
    const { file, place } = this;
    if (file.answers !== undefined) file.answers++;
    place.changed();
  };

  readonly resultHandlers: ResultHandlers = {
    onPreviewChanges: (set) => {
      const { connection, work } = this.place.page;
      return work.inTurn(() => readEditStatements(connection, set));
    },
    onCommitChanges: (set) => this.commitChanges(set),
    onCommitted: this.noteAnswer,
    leftPage: () => {
      const { page } = this.place;
      return page.isShown(this) ? undefined : page.entry.caption;
    },
    onRemoved: () => {
      const { file } = this;
      // Removed before a notebook is given away, they would still be in its file.
      if (file.answers !== undefined && file.fileName) file.savedVersion = -1;
      this.noteAnswer();
    },
    onResultPageChange: async (set, page) => {
      // What may be outdated is read when there is a backend again.
      if (set.isOutdated && !this.connection.backend.hasSession) return;
      await this.changeResult(set, (block, signal) =>
        this.runner.executor.showPage(block, set, page, resultPageSize(), signal),
      );
    },
    onImageResultOptionsChange: (set, options) => {
      void this.changeResult(set, (block, signal) =>
        this.runner.executor.updateVisualExplain(block, set, options, signal),
      );
    },
  };

  /** What was typed into a grid is known to that grid alone. The results of a block are to go, or all. */
  mayLeave = async (going?: ExecutionContext | true): Promise<boolean> => {
    const sets = going && going !== true ? going.presentation.sets : this.resultSets;
    if (sets.some((set) => set.grid?.endCellEdit(true) === false)) return false;
    // Changes and rows that are on their way arrive wherever the user is.
    const staying = sets.filter((set) => {
      const isApplied = set.isCommitting && set.editing === set.applying;
      return !isApplied && !set.isOutdated && !this.runner.isRunning(this.blockOf(set));
    });
    return mayGo(going ? sets : staying, this.resultHandlers);
  };

  async end(): Promise<void> {
    this.hasEnded = true;
    this.lifetime.end();
    await this.runner.end();
    disposeEditorState(this.state);
    await ApplicationDB.removeDataByTabId(ResultStoreName.Document, this.place.entry.id);
  }

  get currentBlock(): ExecutionContext | undefined {
    return this.contexts.contextFromPosition(this.contexts.cursorPosition);
  }

  private get resultSets(): ResultSet[] {
    return [...this.contexts].flatMap(({ presentation }) => presentation.sets);
  }

  protected abstract renderView(toolbar: ToolbarItems): ReactNode;

  private followSession(): void {
    const { connection, work } = this.place.page;
    this.contexts.currentSchema = connection.currentSchema;
    this.contexts.sqlMode = work.sqlMode;
  }

  private async commitChanges(
    set: ResultSet,
    agreed: { rows?: true; transaction?: true } = {},
  ): Promise<CommitResult | undefined> {
    const { connection, work } = this.place.page;
    const apply = async (signal: AbortSignal) => {
      // Before its turn, it could be one in which other changes are applied.
      if (work.isUncommitted && !agreed.transaction) return "ask";
      const { backend } = connection;
      // Some rows are written to each second: whoever wants to change them is asked no more.
      const edited = { ...set, editing: set.applying, isAgreed: agreed.rows };
      return stoppable(backend, signal, () => applyEdits(connection, edited));
    };
    const result = await this.runner
      .during((signal) => work.change(() => apply(signal), signal))
      .catch((error) => {
        if (!this.hasEnded) throw new Error(statementError(error, 1).text);
      });
    // Whoever has closed it wants to hear no more of its changes.
    if (!result || this.hasEnded) return undefined;
    if (result === "ask") {
      const news = "Your open transaction would be committed together with these changes.";
      if (!(await this.mayApply(set, news, "Apply them now?"))) return undefined;
      return this.commitChanges(set, { ...agreed, transaction: true });
    }
    if (result.otherRows !== undefined) {
      const news = `A row that you have changed is by now: ${result.otherRows}.`;
      if (!(await this.mayApply(set, news, "Apply your changes there?"))) return undefined;
      return this.commitChanges(set, { ...agreed, rows: true });
    }
    if (result.refusal) {
      // The result tells of them, and can lie behind another one.
      const presentation = this.blockOf(set)?.presentation;
      presentation?.show({ currentSet: presentation.sets.indexOf(set) + 1 });
    }
    return result;
  }

  /** Over another page, it would look like a question about that one: the changes stay then, and he is told why. */
  private async mayApply(set: ResultSet, news: string, question: string): Promise<boolean> {
    await typingOver(set);
    if (!this.place.page.isShown(this)) throw new Error(news);
    return (await ui.confirm(`${news} ${question}`, "Apply", "Cancel")) === "Apply";
  }

  private blockOf(set: ResultSet): ExecutionContext | undefined {
    return [...this.contexts].find(({ presentation }) => presentation.sets.includes(set));
  }

  private async changeResult(
    set: ResultSet,
    change: (block: SQLExecutionContext, signal: AbortSignal) => Promise<void>,
  ): Promise<void> {
    const block = this.blockOf(set);
    // Asked for twice, the rows come once.
    if (!block || this.runner.isRunning(block)) return;
    const { work } = this.place.page;
    await this.runner.follow(block, (signal) =>
      work.inTurn(() => change(block as SQLExecutionContext, signal), signal),
    );
  }
}

/** What the texts of a connection have in common. */
export function contextOptions({ entry, page }: DocumentPlace) {
  const { dbType, version = assumedServerVersion() } = page.connection.details;
  const sqlDialect = dbType === DBType.Sqlite ? "sql" : "ostra";
  return { sqlDialect, options: { tabId: entry.id, dbVersion: version } };
}
