import type { ReactNode } from "react";
import { EntityType, Settings } from "../../../app";
import { appParameters, saveTextAsFile, ui } from "../../../base";
import { type HubHandlers, requisitions } from "../../../messaging";
import { tabCaption } from "../../documents/captions";
import type { DocumentPlace, ToolbarItems } from "../../documents/open-document";
import { sendText } from "../../documents/opening/sent-texts";
import type { RunOptions } from "../../editor/block-runs";
import type { ExecutionContext } from "../../editor/blocks/execution-context";
import { createEditorState, mixedLanguage } from "../../editor/editor-model";
import { Chat } from "../chat/chat";
import { takeChatFile } from "../chat/chat-files";
import { contextOptions, EditorDocument } from "../editor-document";
import { type CodeInHand, CommandHistory, type RecalledCode } from "../running/command-history";
import { showNotebook } from "./loading";
import { Notebook } from "./notebook";
import { readNotebook } from "./notebook-file";
import { notebookText } from "./saving";

/**
 * The copy of unsaved work is written anew while the user types. Two packets of each result hold the pages
 * that one sees; with all rows of large ones it would take seconds each time, and more memory than there is.
 */
const packetsInCopy = 2;

/** Blocks in several languages with all that they have answered, which is saved with them. */
export class NotebookDocument extends EditorDocument {
  readonly history: CommandHistory;
  readonly sqlDialect: string;
  private isToGreet: boolean;

  /** Fails before anything is opened when the file is not sound. */
  constructor(place: DocumentPlace) {
    const { content, page } = place;
    const file = content && readNotebook(content.text);
    const { options, sqlDialect } = contextOptions(place);
    const allowed = ["javascript", "typescript", "sql", "text"];
    const start = Settings.get("dbEditor.startLanguage", "sql");
    const languages = { allowed, start, sqlDialect };
    const state = createEditorState("", mixedLanguage, { ...options, languages });
    if (file) showNotebook(state, file, sqlDialect);
    super(place, state, {
      remember: (code) => this.history.add(code),
      insertScript: (sql) => this.insertScript(sql),
    });
    this.sqlDialect = sqlDialect;
    const isFirst = !page.tabs.some(({ entry }) => entry.type === EntityType.Notebook);
    this.isToGreet = !content && !page.suppressAbout && isFirst;
    this.file.content = () => notebookText(place.entry.caption, state, packetsInCopy);
    this.file.answers = 0;
    this.history = new CommandHistory(page.connection, this.currentCode, () => place.changed());
    // Without an answer there is nothing to recall.
    this.history.load().catch(() => {});
    this.lifetime.own(requisitions.register("editorSaveNotebook", this.noteSaved));
  }

  override get requests(): HubHandlers {
    const { saveNotebook } = this;
    return {
      ...super.requests,
      editorSaveNotebook: saveNotebook,
      showChatOptions: this.toggleChat,
      selectFile: takeChatFile(this.page),
    };
  }

  override execute(options: RunOptions = { advance: true }): Promise<void> {
    return super.execute(options);
  }

  /** The first notebook of a page tells what can be done with it. The user types on below that. */
  greet(): void {
    const editor = this.editor.current;
    if (!editor || !this.isToGreet) return;
    this.isToGreet = false;
    const [block] = this.contexts;
    editor.insertText("\\about");
    editor.prepareNextExecutionBlock(0);
    this.markSaved();
    void editor.run({ context: block });
  }

  protected override renderView(toolbar: ToolbarItems): ReactNode {
    return <Notebook key={this.place.entry.id} document={this} toolbar={toolbar} />;
  }

  /** The user goes on in the language used before. */
  runText(sql: string): void {
    const { language: nextLanguage } = this.contexts.last;
    const block = this.insertScript(sql);
    const editor = this.editor.current;
    if (!editor) {
      void this.runner.run(block);
      return;
    }
    const { endColumn, endLineNumber } = block.fullRange;
    editor.backend?.setPosition({ lineNumber: endLineNumber, column: endColumn });
    editor.focus();
    void editor.run({ context: block, advance: true, nextLanguage });
  }

  /** At the end, in an empty block or a new one. Who writes elsewhere stays there. */
  private insertScript(sql: string): ExecutionContext {
    const { contexts, runner, sqlDialect, state } = this;
    const { backend } = this.editor.current ?? {};
    const caret = backend?.getPosition();
    const append = (text: string) => {
      const range = state.model.getFullModelRange().collapseToEnd();
      state.model.pushEditOperations(null, [{ range, text }], () => null);
    };
    const { last } = contexts;
    const isFree = last.isSQLLike && last.codeLength === 0 && !runner.isRunning(last);
    // One step, which leads back to what was typed before.
    state.model.pushStackElement();
    if (!isFree) contexts.addContext(sqlDialect, () => append("\n"));
    append(sql);
    state.model.pushStackElement();
    if (caret) backend?.setPosition(caret);
    return contexts.last;
  }

  private readonly toggleChat = async (): Promise<boolean> => {
    const chat = Chat.of(this.page);
    chat.show(!chat.isOpen);
    if (!chat.isOpen) this.focus();
    return true;
  };

  private readonly saveNotebook: NonNullable<HubHandlers["editorSaveNotebook"]> = async ({
    fileName: writtenFile,
    saveAs = false,
  } = {}) => {
    // The host's answer, for whichever notebook it was.
    if (writtenFile) return false;
    const { file, place, state } = this;
    const { fileName, fingerprint, version } = file;
    const { caption, id } = place.entry;
    if (this.editor.current?.backend) state.viewState = this.editor.current.backend.saveViewState();
    const content = notebookText(caption, state);
    // As on its tab.
    const tab = this.page.tabs.find(({ entry }) => entry === place.entry);
    const defaultFileName = tab ? tabCaption(tab) : `${caption}.ostra-notebook`;
    if (appParameters.embedded) {
      const request = { id, fileName, fingerprint, defaultFileName, saveAs, version };
      await sendText(id, content, (content) =>
        requisitions.executeRemote("editorSaveNotebook", { ...request, content }),
      );
      return true;
    }
    await saveTextAsFile(await content, defaultFileName);
    this.markSaved(version);
    return true;
  };

  private readonly noteSaved: NonNullable<HubHandlers["editorSaveNotebook"]> = async ({
    fileName,
    fingerprint,
    id,
    version,
  } = {}) => {
    if (!fileName || id !== this.place.entry.id) return false;
    Object.assign(this.file, { fileName, fingerprint });
    this.markSaved(version);
    ui.setStatusBarMessage(`DB Notebook saved to ${fileName}`, 5000);
    return true;
  };

  /** What was written counts, not what has been typed since. */
  private markSaved(version = this.file.version): void {
    this.file.savedVersion = version;
    this.place.changed();
  }

  private readonly currentCode = (): CodeInHand | undefined => {
    const block = this.currentBlock;
    if (!block) return undefined;
    const { code, language } = block;
    const replace = async (recalled: RecalledCode) => {
      const editor = this.editor.current;
      const isMeant = () => this.currentBlock === block && block.code === code;
      if (!editor || !isMeant()) return false;
      const isOther = recalled.language !== language;
      // Results go with their language.
      if (isOther && (!(await this.mayLeave(block)) || !isMeant())) return false;
      if (isOther) await editor.switchCurrentLanguage(recalled.language, recalled.code);
      else editor.replace(block.fullRange, recalled.code);
      return true;
    };
    return { block, code, language, replace };
  };
}
