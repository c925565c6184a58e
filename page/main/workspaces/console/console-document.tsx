import { createRef, type ReactNode } from "react";
import { Turns } from "../../../../protocol/turns";
import {
  ApplicationDB,
  assumedServerVersion,
  consoleAboutMessage,
  ResultStoreName,
  Settings,
  withModifierKey,
} from "../../../app";
import { runTask } from "../../../app/tasks/tasks";
import { EditorMode, MessageType, ui } from "../../../base";
import { type HubHandlers, requisitions, ShellInterfaceShellSession } from "../../../messaging";
import { ServiceLanguage } from "../../../parsing/common/service-enums";
import type {
  DocumentStatus,
  OpenDocument,
  SessionStatus,
  StandalonePlace,
} from "../../documents/open-document";
import type { ShellSessionEntry } from "../../documents/open-document-entry";
import type { RunOptions } from "../../editor/block-runs";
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
import { signalStop } from "../executor/stoppable";
import { lineNumberIn } from "../notebooks/notebook";
import { ConsoleTab } from "./console-tab";
import { ConsoleWork, commandsOf } from "./console-work";

const quitting = ["\\quit", "\\exit", "\\q", "\\e"];

/** A console with a shell session of its own, which ends with it. */
export class ConsoleDocument implements OpenDocument {
  readonly state: EditorState;
  readonly work: ConsoleWork;
  readonly editor = createRef<CodeEditor>();
  private readonly backend = new ShellInterfaceShellSession();
  /** The command that runs, and those that wait for it. */
  private readonly runs = new Set<AbortController>();
  private readonly turns = new Turns();
  private hasGreeted = false;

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
    this.work = new ConsoleWork(this.backend);
    this.state.model.symbols = this.work.names;
  }

  static async open(place: StandalonePlace): Promise<ConsoleDocument> {
    const document = new ConsoleDocument(place);
    await document.start();
    const [first] = document.state.model.executionContexts!;
    await document.work.switchTo(first.language);
    document.followSchema();
    return document;
  }

  get status(): DocumentStatus {
    const isBusy = this.runs.size > 0;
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
        this.stop();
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

  /** What waits was meant to find the work of the others done. */
  stop = (): void => {
    for (const run of this.runs) signalStop(run);
  };

  lineNumber = (line: number): string => lineNumberIn(this.state.model.executionContexts!, line);

  /** Once, when there is a place to write to. */
  greet = (): void => {
    if (this.hasGreeted) return;
    this.hasGreeted = true;
    void this.editor.current?.executeText("\\about");
  };

  runBlock = async (block: ExecutionContext): Promise<void> => {
    const command = block.code.trim();
    const [word] = command.toLowerCase().split(/\s/, 1);
    if (command === "") return;
    if (quitting.includes(word)) {
      // Behind the end of this run.
      setTimeout(() => {
        void requisitions.execute("closeDocument", { documentId: this.place.entry.id });
      });
      return;
    }
    if (word === "\\about") {
      const content = withModifierKey(consoleAboutMessage);
      block.addText({ type: MessageType.Info, content, language: "ansi" });
      return;
    }
    // As it is now: the user types on while others run.
    const commands = commandsOf(block);
    const run = new AbortController();
    this.runs.add(run);
    this.place.changed();
    await this.turns.take(() => this.runInSession(block, commands, run.signal));
    this.runs.delete(run);
    const { dbConnectionId: connectionId } = (this.place.entry as ShellSessionEntry).details;
    if (connectionId !== undefined) void requisitions.execute("consoleHasRun", { connectionId });
    this.followSchema();
    this.place.changed();
  };

  private async start(): Promise<void> {
    const { dbConnectionId, sessionId } = (this.place.entry as ShellSessionEntry).details;
    this.work.prompt = undefined;
    await this.backend.startShellSession(sessionId, dbConnectionId);
    if (!this.backend.hasSession) throw new DOMException("No password was given.", "AbortError");
  }

  private async runInSession(
    block: ExecutionContext,
    commands: ReturnType<typeof commandsOf>,
    signal: AbortSignal,
  ): Promise<void> {
    if (!this.backend.hasSession && !signal.aborted) {
      // Gone with the backend.
      const isStarted = await runTask("The console could not be started again", async () => {
        await this.start();
        void ui.showInformationMessage("This console was started again: its variables are gone.");
        return true;
      });
      if (!isStarted) return;
    }
    const { lostTransactions } = this.work;
    await this.work.run(block, commands, signal);
    // What waits was meant for the session or transaction that has gone, and would be committed without it.
    if (!this.backend.hasSession || this.work.lostTransactions > lostTransactions) this.stop();
  }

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
    this.stop();
    await this.backend.closeShellSession();
    await this.turns.take(async () => {});
    disposeEditorState(this.state);
    await ApplicationDB.removeDataByTabId(ResultStoreName.Shell, this.place.entry.id);
  }
}
