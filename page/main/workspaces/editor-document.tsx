import type { editor } from "monaco-editor";
import type { ReactNode } from "react";
import { ApplicationDB, editorModelOptions, ResultStoreName } from "../../app";
import { runTask } from "../../app/tasks/tasks";
import { DBType, ui } from "../../base";
import { ServiceLanguage } from "../../parsing/common/service-enums";
import type {
  DocumentFile,
  DocumentPlace,
  DocumentStatus,
  OpenDocument,
} from "../documents/open-document";
import { followEdit } from "../editor/block-lines";
import { ExecutionContext } from "../editor/execution-context";
import { monaco } from "../editor/monaco";
import type { ResultSet } from "../results/result-set";
import { EditorView } from "./editor-view";
import { SqlQueryExecutor } from "./sql-query-executor";

/** The text of a script or notebook, with its blocks, their results and the run that is under way. */
export class EditorDocument implements OpenDocument {
  readonly model: editor.ITextModel;
  readonly contexts: ExecutionContext[];
  readonly file: DocumentFile;
  /** Caret and scroll position, kept while another document is shown. */
  viewState: editor.ICodeEditorViewState | null = null;
  /** While the document is shown. */
  editor?: editor.ICodeEditor;

  private readonly executor: SqlQueryExecutor;
  private running?: AbortController;
  private run: Promise<unknown> = Promise.resolve();
  private isAddingBlock = false;

  constructor(
    private readonly place: DocumentPlace,
    readonly isNotebook: boolean,
  ) {
    this.executor = new SqlQueryExecutor(place.page.connection);
    const { fileName, text = "" } = place.content ?? {};
    const model = monaco.editor.createModel(text, "sql");
    this.model = model;
    this.model.updateOptions(editorModelOptions);
    this.file = {
      fileName,
      get version() {
        return model.getAlternativeVersionId();
      },
      savedVersion: model.getAlternativeVersionId(),
      content: () => model.getValue(),
    };
    this.contexts = [this.createContext(1, model.getLineCount())];
    this.model.onDidChangeContent(this.follow);
  }

  get status(): DocumentStatus {
    const isDirty = this.file.version !== this.file.savedVersion;
    const isBusy = this.running !== undefined;
    // The menu hears of changes a moment later, and until then its keys do nothing: so few reasons
    // as possible may switch it off. An empty text is none.
    return { isDirty, isBusy, canExecute: !isBusy };
  }

  render = (): ReactNode => <EditorView key={this.place.entry.id} document={this} />;

  execute = async (): Promise<void> => {
    if (this.running) return;
    const line = this.editor?.getPosition()?.lineNumber ?? 1;
    const context = this.contexts.find(({ endLine }) => endLine >= line) ?? this.contexts[0];
    if (!(await this.mayLeave(context))) return;
    this.running = new AbortController();
    this.place.changed();
    this.run = runTask(
      "The statement failed",
      (signal) =>
        this.place.page.work.inTurn(() => this.executor.runSQLCode(context, signal), signal),
      this.running,
    );
    await this.run;
    this.running = undefined;
    if (this.model.isDisposed()) return;
    if (this.isNotebook && context === this.contexts.at(-1)) this.addBlock();
    this.place.changed();
  };

  stop = (): void => this.running?.abort();

  readonly requests = { editorInsertText: (text: string) => this.insertText(text) };

  private readonly insertText = (text: string): boolean => {
    const range = this.editor?.getSelection() ?? this.model.getFullModelRange();
    this.model.pushEditOperations(null, [{ range, text }], () => null);
    return true;
  };

  commitChanges = async (set: ResultSet): Promise<void> => {
    await runTask("The changes could not be applied", () =>
      this.place.page.work.inTurn(() => this.executor.commitChanges(set)),
    );
  };

  /** What was typed into a grid is known to that grid alone. */
  async mayLeave(context?: ExecutionContext): Promise<boolean> {
    const asked = context ? [context] : this.contexts;
    for (const set of asked.flatMap(({ results }) => results.sets)) {
      // A press on a tab comes before the field in the cell loses the focus.
      set.endCellEdit?.(true);
      if (!set.editing) continue;
      const question = `Do you want to apply the changes of ${set.fullTableName}?`;
      const answer = await ui.confirm(question, "Apply", "Cancel", "Discard");
      if (answer === "Apply") await this.commitChanges(set);
      else if (answer === "Discard") set.editing = undefined;
      if (set.editing) return false;
    }
    return true;
  }

  async end(): Promise<void> {
    this.stop();
    await this.run;
    for (const { statements } of this.contexts) statements.end();
    this.model.dispose();
    await ApplicationDB.removeDataByTabId(ResultStoreName.Document, this.place.entry.id);
  }

  private createContext(startLine: number, endLine = startLine): ExecutionContext {
    const { entry, page } = this.place;
    const { connection } = page;
    const isSqlite = connection.details.dbType === DBType.Sqlite;
    const language = isSqlite ? ServiceLanguage.Sqlite : ServiceLanguage.Ostra;
    return new ExecutionContext(this.model, entry.id, language, startLine, endLine);
  }

  private addBlock(): void {
    const line = this.model.getLineCount();
    const column = this.model.getLineMaxColumn(line);
    this.isAddingBlock = true;
    this.model.applyEdits([{ range: new monaco.Range(line, column, line, column), text: "\n" }]);
    this.isAddingBlock = false;
    const context = this.createContext(line + 1);
    this.contexts.push(context);
    if (this.editor) context.zone.attach(this.editor);
    this.editor?.setPosition({ lineNumber: line + 1, column: 1 });
  }

  private readonly follow = ({ changes }: editor.IModelContentChangedEvent): void => {
    if (!this.isAddingBlock) {
      const { edits } = followEdit(this.contexts, changes);
      for (const [context, own] of edits) context.statements.edit(own);
      for (const { endLine, zone } of this.contexts) zone.moveBelow(endLine);
    }
    this.place.changed();
  };
}
