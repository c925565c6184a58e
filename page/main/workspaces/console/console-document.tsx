import { createRef, type ReactNode } from "react";
import {
  ApplicationDB,
  assumedServerVersion,
  consoleAboutMessage,
  ResultStoreName,
  Settings,
  withModifierKey,
} from "../../../app";
import { EditorMode, MessageType, ui } from "../../../base";
import { type HubHandlers, requisitions } from "../../../messaging";
import { ServiceLanguage } from "../../../parsing/common/service-enums";
import type {
  DocumentStatus,
  OpenDocument,
  SessionStatus,
  StandalonePlace,
} from "../../documents/open-document";
import type { ShellSessionEntry } from "../../documents/open-document-entry";
import type { RunOptions, ScriptExecutionOptions } from "../../editor/block-runs";
import type { ExecutionContext } from "../../editor/blocks/execution-context";
import type { CodeEditor } from "../../editor/code-editor";
import {
  createEditorState,
  disposeEditorState,
  type EditorState,
  mixedLanguage,
} from "../../editor/editor-model";
import { checkSyntax } from "../../editor/services/script-checks";
import { prepareLanguage } from "../../editor/services/worker-requests";
import { lineNumberIn } from "../notebooks/notebook";
import { ConsoleTab } from "./console-tab";
import { ConsoleWork } from "./console-work";

const quitting = ["\\quit", "\\exit", "\\q", "\\e"];

/** A console with a shell session of its own, which ends with it. */
export class ConsoleDocument implements OpenDocument {
  readonly state: EditorState;
  readonly work: ConsoleWork;
  readonly editor = createRef<CodeEditor>();

  private constructor(private readonly place: StandalonePlace) {
    const start = Settings.get("shellSession.startLanguage", "javascript").toLowerCase();
    const languages = { allowed: ["javascript", "python", "sql"], start, sqlDialect: "ostra" };
    const options = {
      tabId: place.entry.id,
      store: ResultStoreName.Shell,
      languages,
      // The shell has functions of its own, and keeps the names of all blocks.
      checkScript: checkSyntax,
    };
    const surroundings = {
      dbVersion: assumedServerVersion(),
      sqlMode: Settings.get("editor.sqlMode", ""),
    };
    const { Terminal } = EditorMode;
    this.state = createEditorState("", mixedLanguage, { ...options, ...surroundings }, Terminal);
    prepareLanguage(ServiceLanguage.Ostra);
    this.work = new ConsoleWork((place.entry as ShellSessionEntry).details);
    this.state.model.symbols = this.work.names;
  }

  static async open(place: StandalonePlace): Promise<ConsoleDocument> {
    const document = new ConsoleDocument(place);
    await document.work.start();
    const [first] = document.state.model.executionContexts!;
    await document.work.switchTo(first.language);
    document.followSchema();
    return document;
  }

  get status(): DocumentStatus {
    const { isBusy } = this.work;
    return { isDirty: false, isBusy, canExecute: !isBusy };
  }

  get session(): SessionStatus | undefined {
    const { autoCommit, inTransaction = false } = this.work.prompt ?? {};
    return autoCommit === undefined ? undefined : { autoCommit, isUncommitted: inTransaction };
  }

  get requests(): HubHandlers {
    return {
      ...this.editor.current?.requests,
      editorStopExecution: async () => {
        this.work.stop();
        return true;
      },
    };
  }

  render = (): ReactNode => <ConsoleTab key={this.place.entry.id} document={this} />;

  focus(): void {
    this.editor.current?.focus();
  }

  execute = async (options: RunOptions = { advance: true }): Promise<void> => {
    await this.editor.current?.run(options);
  };

  stop(): void {
    this.work.stop();
  }

  lineNumber = (line: number): string => lineNumberIn(this.state.model.executionContexts!, line);

  /** When there is a place to write to, and nothing was written yet. */
  greet(): void {
    if (this.state.model.getVersionId() === 1) void this.editor.current?.executeText("\\about");
  }

  runBlock = async (block: ExecutionContext, options: ScriptExecutionOptions): Promise<void> => {
    const command = block.code.trim();
    const [word] = command.toLowerCase().split(/[\s;]/, 1);
    if (command === "") return;
    if (quitting.includes(word)) {
      // Behind the end of this run.
      setTimeout(() => {
        void requisitions.execute("closeDocument", { documentId: this.place.entry.id });
      });
      return;
    }
    if (options.explain || options.explainAnalyze || options.visualExplain) {
      // The editor offers it everywhere. Here, the statement itself would run.
      void ui.showInformationMessage("Write EXPLAIN in front of a statement to see its plan here.");
      return;
    }
    if (word === "\\about") {
      const content = withModifierKey(consoleAboutMessage);
      await block.clearResult();
      block.addText({ type: MessageType.Info, content, language: "ansi" });
      return;
    }
    const run = this.work.run(block, options);
    this.place.changed();
    await run;
    const { dbConnectionId: connectionId } = (this.place.entry as ShellSessionEntry).details;
    if (connectionId !== undefined) void requisitions.execute("consoleHasRun", { connectionId });
    this.followSchema();
    this.place.changed();
  };

  private followSchema(): void {
    this.state.model.executionContexts!.currentSchema = this.work.prompt?.schema ?? "";
  }

  selectSchema = (name: string): void => {
    // It would end the command, and begin another one.
    if (/\p{Cc}/u.test(name)) {
      void ui.showErrorMessage("A schema with such a name cannot be chosen here.");
      return;
    }
    void this.editor.current?.executeText(`\\u ${name}`);
  };

  async end(): Promise<void> {
    await this.work.end();
    disposeEditorState(this.state);
    await ApplicationDB.removeDataByTabId(ResultStoreName.Shell, this.place.entry.id);
  }
}
