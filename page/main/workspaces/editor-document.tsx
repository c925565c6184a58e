import { createRef, type ReactNode } from "react";
import { ApplicationDB, assumedServerVersion, ResultStoreName } from "../../app";
import { runTask } from "../../app/tasks/tasks";
import { DBType } from "../../base";
import type { HubHandlers } from "../../messaging";
import type {
  DocumentFile,
  DocumentPlace,
  DocumentStatus,
  OpenDocument,
  RunOptions,
} from "../documents/open-document";
import type { ExecutionContext } from "../editor/blocks/execution-context";
import type { ExecutionContexts } from "../editor/blocks/execution-contexts";
import { SQLExecutionContext } from "../editor/blocks/sql-execution-context";
import type { CodeEditor } from "../editor/code-editor";
import {
  createEditorState,
  disposeEditorState,
  type EditorState,
  mixedLanguage,
} from "../editor/editor-model";
import { startLanguageWorkers } from "../editor/services/worker-requests";
import { applyEdits, readEditStatements } from "../results/apply-edits";
import { confirmCommitOrRollback } from "../results/edit-questions";
import type { ResultHandlers } from "../results/result-tab-view";
import { EditorView } from "./editor-view";
import { SqlQueryExecutor } from "./sql-query-executor";

/** The text of a script or notebook, with the run that is under way. */
export class EditorDocument implements OpenDocument {
  readonly state: EditorState;
  readonly file: DocumentFile;
  /** While the document is shown. */
  readonly editor = createRef<CodeEditor>();

  private readonly executor: SqlQueryExecutor;
  private running?: AbortController;
  private run: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly place: DocumentPlace,
    readonly isNotebook: boolean,
  ) {
    const { entry, page } = place;
    const { connection } = page;
    this.executor = new SqlQueryExecutor(connection);
    // They read their grammars before the first statement needs them.
    startLanguageWorkers();
    const sqlDialect = connection.details.dbType === DBType.Sqlite ? "sql" : "ostra";
    const allowed = ["javascript", "typescript", "sql", "text"];
    const { fileName, text = "" } = place.content ?? {};
    this.state = createEditorState(text, isNotebook ? mixedLanguage : sqlDialect, {
      tabId: entry.id,
      dbVersion: assumedServerVersion(),
      currentSchema: connection.currentSchema,
      languages: isNotebook ? { allowed, start: "sql", sqlDialect } : undefined,
    });
    const { model } = this.state;
    this.file = {
      fileName,
      get version() {
        return model.getAlternativeVersionId();
      },
      savedVersion: model.getAlternativeVersionId(),
      content: () => model.getValue(),
    };
  }

  get contexts(): ExecutionContexts {
    return this.state.model.executionContexts!;
  }

  get status(): DocumentStatus {
    const isDirty = this.file.version !== this.file.savedVersion;
    const isBusy = this.running !== undefined;
    // The menu hears of changes a moment later, and until then its keys do nothing: so few reasons
    // as possible may switch it off. An empty text is none.
    return { isDirty, isBusy, canExecute: !isBusy };
  }

  render = (): ReactNode => <EditorView key={this.place.entry.id} document={this} />;

  execute = async (options: RunOptions = { advance: this.isNotebook }): Promise<void> => {
    await this.editor.current?.run(options);
  };

  runBlock = async (block: ExecutionContext): Promise<void> => {
    if (this.running || !(block instanceof SQLExecutionContext)) return;
    this.running = new AbortController();
    this.place.changed();
    this.run = runTask(
      "The statement failed",
      (signal) =>
        this.place.page.work.inTurn(() => this.executor.runSQLCode(block, signal), signal),
      this.running,
    );
    await this.run;
    this.running = undefined;
    this.place.changed();
  };

  stop = (): void => this.running?.abort();

  get requests(): HubHandlers | undefined {
    return this.editor.current?.requests;
  }

  noteChange = (): void => this.place.changed();

  readonly resultHandlers: ResultHandlers = {
    onPreviewChanges: (set) => {
      const { connection, work } = this.place.page;
      return work.inTurn(() => readEditStatements(connection, set));
    },
    onCommitChanges: (set) => {
      const { connection, work } = this.place.page;
      return work.inTurn(() => applyEdits(connection, set));
    },
    onResultPageChange: (set, page) => {
      const { work } = this.place.page;
      const block = [...this.contexts].find(({ presentation }) => presentation.sets.includes(set));
      void runTask("The rows could not be read", (signal) =>
        work.inTurn(
          () => this.executor.showPage(block as SQLExecutionContext, set, page, signal),
          signal,
        ),
      );
    },
  };

  /** What was typed into a grid is known to that grid alone. */
  mayLeave = async (block?: ExecutionContext): Promise<boolean> => {
    const asked = block ? [block] : [...this.contexts];
    for (const set of asked.flatMap(({ presentation }) => presentation.sets)) {
      if (!(await confirmCommitOrRollback(set, this.resultHandlers.onCommitChanges))) return false;
    }
    return true;
  };

  async end(): Promise<void> {
    this.stop();
    await this.run;
    disposeEditorState(this.state);
    await ApplicationDB.removeDataByTabId(ResultStoreName.Document, this.place.entry.id);
  }
}
