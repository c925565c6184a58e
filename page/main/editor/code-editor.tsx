import type { editor, IPosition, IRange } from "monaco-editor";
import { createRef, type ReactNode } from "react";
import { createPortal, flushSync } from "react-dom";
import { Settings } from "../../app";
import { EditorMode } from "../../base";
import { ComponentBase, type ComponentProperties, inHand } from "../../controls";
import { type HubHandlers, requisitions } from "../../messaging";
import type { ResultHandlers } from "../results/result-tab-view";
import { BlockKeys } from "./block-keys";
import {
  type EditorExecutionOptions,
  goOnBehind,
  type RunCallbacks,
  type RunHost,
  runBlock,
} from "./block-runs";
import { BlockTemplate } from "./block-template";
import { BlockPrompts } from "./blocks/block-prompts";
import type { ExecutionContext } from "./blocks/execution-context";
import type { ExecutionContexts } from "./blocks/execution-contexts";
import { ScriptExecutionContext } from "./blocks/script-execution-context";
import { SQLExecutionContext } from "./blocks/sql-execution-context";
import { type ActionTarget, addActions } from "./editor-actions";
import { type EditorModel, type EditorState, mixedLanguage } from "./editor-model";
import { type EditorLook, editorOptions, optionsFromSettings } from "./editor-options";
import { showMoreInParts } from "./long-texts";
import { monaco } from "./monaco";
import { ResultArea } from "./results/result-area";
import { ResultZones } from "./results/result-zone";
import { goOnWithText } from "./results/wheel-turns";
import { addScriptLibrary } from "./services/script-file";
import { commentLike } from "./setup/comment-marks";
import "./events";
import "./code-editor.css";
import { followReadersOnly } from "./reader-caret";
import { followTabKey } from "./tab-key";

export interface CodeEditorProperties extends ComponentProperties, EditorLook, RunCallbacks {
  /** Another text has an editor of its own: give it a key. */
  savedState: EditorState;
  autoFocus?: boolean;
  /** After every edit. */
  onModelChange?(): void;
  onContextLanguageChange?(block: ExecutionContext, language: string): void;
  onExplainError?(block: ExecutionContext): Promise<unknown>;
  onSave?(saveAs: boolean): Promise<unknown>;
  /** For texts with blocks. */
  resultHandlers?: ResultHandlers;
  notebookHistory?: NotebookHistory;
  /** Declarations of types for script blocks. */
  extraLibs?: readonly { code: string; path: string }[];
}

export interface NotebookHistory {
  canGoBack: boolean;
  canGoForward: boolean;
  navigate(backwards: boolean): unknown;
}

const ownProperties = [
  "savedState",
  "autoFocus",
  "onModelChange",
  "onContextLanguageChange",
  "onExplainError",
  "onSave",
  "resultHandlers",
  "notebookHistory",
  "extraLibs",
  "canClose",
  "onScriptExecution",
  "onHelpCommand",
  "readonly",
  "allowSoftWrap",
  "detectLinks",
  "useTabStops",
  "showIndentGuides",
  "lineNumbers",
  "lineDecorationsWidth",
  "renderLineHighlight",
  "font",
  "minimap",
  "scrollbar",
  "suggest",
] as const;

/**
 * The browser brings whatever gets the focus into sight, and moves parts of the component for that. Those
 * that have gone up or down the component puts back itself, but not those that have gone aside.
 */
const keepInPlace = ({ target }: Event) => {
  const part = target as Element;
  if (part.matches(".overflow-guard, .editor-scrollable, .lines-content")) part.scrollLeft = 0;
};

/** What the search had marked would be left selected, and running a script ran only the statement there. */
function selectNothingReplaced(component: editor.ICodeEditor): void {
  const search = component.getContribution("editor.contrib.findController") as SearchContribution;
  const replaceAll = search.replaceAll.bind(search);
  search.replaceAll = () => {
    // The search marks within a line. Several lines are what the user wants to run.
    const { endLineNumber, startLineNumber } = component.getSelection()!;
    // Before, so that undoing it selects nothing either.
    if (startLineNumber === endLineNumber) component.setPosition(component.getPosition()!);
    return replaceAll();
  };
}

type SearchContribution = editor.IEditorContribution & { replaceAll(): boolean };

/** Does something before the component writes over what is marked or cuts it. Of its menu it tells nobody. */
function beforeWriting(component: editor.ICodeEditor, act: (isCut: boolean) => void): void {
  const writing = component as unknown as Record<string, (...details: unknown[]) => void>;
  for (const name of ["_cut", "_paste", "_type"]) {
    const write = writing[name].bind(component);
    writing[name] = (...details) => {
      act(name === "_cut");
      write(...details);
    };
  }
}

/** Shows the text of a document, with the results of its blocks between them. */
export class CodeEditor extends ComponentBase<CodeEditorProperties> {
  /** The editor component, while this one is mounted. */
  backend?: editor.IStandaloneCodeEditor;

  private readonly hostRef = createRef<HTMLDivElement>();
  private zones?: ResultZones;
  private keys?: BlockKeys;
  private readonly template = new BlockTemplate();
  private updateHistoryKeys?: () => void;

  constructor(props: CodeEditorProperties) {
    super(props);
    this.addHandledProperties(...ownProperties);
  }

  get model(): EditorModel {
    return this.props.savedState.model;
  }

  get contexts(): ExecutionContexts | undefined {
    return this.model.executionContexts;
  }

  get currentBlock(): ExecutionContext | undefined {
    return this.contexts?.contextFromPosition(this.keys?.caret);
  }

  override componentDidMount(): void {
    const { autoFocus, extraLibs = [], notebookHistory } = this.props;
    const isMixed = this.model.getLanguageId() === mixedLanguage;
    const isTerminal = this.model.editorMode === EditorMode.Terminal;
    const component = monaco.editor.create(this.hostRef.current!, {
      ...editorOptions(this.props, isMixed, isTerminal),
      ...optionsFromSettings(Settings.get, this.props, this.model),
      model: this.model,
      automaticLayout: true,
      extraEditorClassName: `codeEditor decorationSet-${Settings.get("editor.theming.decorationSet", "standard")}`,
    });
    this.backend = component;
    this.keys = new BlockKeys(component, () => this.contexts);
    this.lifetime.own(() => component.dispose());
    addActions(component, this.actionTarget, {
      isMixed,
      hasHistory: notebookHistory !== undefined,
      allowedLanguages: this.contexts?.languages?.allowed ?? [],
    });
    selectNothingReplaced(component);
    beforeWriting(component, (isCut) => this.keys?.keepBorders(isCut));
    const listeners = [
      component.onDidChangeCursorPosition(this.handleCaretMove),
      component.onMouseDown(this.goBesideGap),
      component.onDidFocusEditorText(this.followLanguage),
      component.onDidPaste(({ range }) => this.divideAt(range)),
      // With a dump in it, a text has become a long one.
      component.onDidPaste(() => this.followSettings()),
      this.model.onDidChangeContent(this.handleModelChange),
      ...followReadersOnly(component),
      followTabKey(component),
      goOnWithText(component),
      showMoreInParts(component),
      component.onDidScrollChange(
        ({ scrollLeftChanged }) => scrollLeftChanged && this.placeResults(),
      ),
      component.onDidLayoutChange(() => {
        this.placeResults();
        for (const zone of this.zones ?? []) zone.fitView();
      }),
      monaco.editor.registerCommand("explainError", this.explainError),
    ];
    this.lifetime.own(
      () => {
        for (const listener of listeners) listener.dispose();
      },
      requisitions.register("settingsChanged", this.followSettings),
    );
    this.lifetime.listen(this.hostRef.current!, "scroll", keepInPlace, { capture: true });
    for (const act of ["copy", "cut"] as const)
      this.lifetime.listen(this.hostRef.current!, act, this.keepClipboard, { capture: true });
    this.followHistory(component);
    for (const { code, path } of extraLibs) this.addOrUpdateExtraLib(code, path);
    if (this.contexts) this.showBlocks(component, this.contexts);
    // Only now: the scroll position counts the heights of the zones.
    this.restoreView();
    // The panes around get their sizes a moment later. In a higher one, the end of a text scrolls less far.
    queueMicrotask(() => {
      this.backend?.layout();
      this.restoreView();
      // The last block may have run while the text was not on the screen.
      this.contexts?.onRunEnd?.(this.contexts.last);
    });
    this.placeResults();
    if (autoFocus && !inHand()) this.focus();
  }

  override componentDidUpdate(): void {
    this.updateHistoryKeys?.();
  }

  override componentWillUnmount(): void {
    const { savedState } = this.props;
    if (!this.model.isDisposed()) savedState.viewState = this.backend?.saveViewState() ?? null;
    super.componentWillUnmount();
    this.backend = undefined;
  }

  override render(): ReactNode {
    const { resultHandlers } = this.props;
    return (
      <>
        <div
          ref={this.hostRef}
          className={this.getEffectiveClassNames(["editorHost"])}
          {...this.unhandledProperties}
        />
        {[...(this.zones ?? [])].map(
          (zone) =>
            zone.isDrawn &&
            createPortal(
              <ResultArea
                contextId={zone.block.id}
                presentation={zone.block.presentation}
                zone={zone}
                resultHandlers={resultHandlers!}
              />,
              zone.target,
              zone.block.id,
            ),
        )}
      </>
    );
  }

  focus = (): void => this.backend?.focus();

  /** Adds to the end of the text, and goes there. */
  appendText(text = ""): void {
    const { model } = this;
    const line = model.getLineCount();
    const column = model.getLineMaxColumn(line);
    const range = new monaco.Range(line, column, line, column);
    model.pushEditOperations(null, [{ range, text }], () => null);
    this.backend?.setPosition({ lineNumber: line + 1, column: 1 });
    this.revealEnd();
  }

  /** Takes the place of what is selected, and shows where that is. */
  insertText(text = ""): void {
    const { backend } = this;
    if (!backend) return;
    this.uncover();
    this.keys?.keepBorders();
    const range = backend.getSelection() ?? new monaco.Range(1, 1, 1, 1);
    backend.pushUndoStop();
    backend.executeEdits("insertText", [{ range, text, forceMoveMarkers: true }]);
    backend.pushUndoStop();
    backend.revealPositionInCenterIfOutsideViewport(backend.getPosition()!);
  }

  /** Lets script blocks know the types of a library, as long as this editor is on the screen. */
  addOrUpdateExtraLib(code: string, path: string): void {
    this.lifetime.own(addScriptLibrary(code, path));
    // What was unknown may be known now.
    for (const block of this.contexts ?? []) {
      if (block instanceof ScriptExecutionContext) block.edit();
    }
  }

  /** Has the host run the block at the caret. */
  executeCurrentContextOnHost(options: EditorExecutionOptions): void {
    const { code, language } = this.currentBlock ?? {};
    if (code === undefined || language === undefined) return;
    requisitions.executeRemote("editorExecuteOnHost", { ...options, code, language });
  }

  runContextCommand(command: string): void {
    const context = this.currentBlock;
    if (context) void requisitions.execute("editorRunCommand", { command, context });
  }

  /** Runs a text as if it had been typed at the end. What the user has begun there isn't part of it. */
  async executeText(text: string): Promise<void> {
    const { contexts } = this;
    if (contexts?.last.codeLength) this.prepareNextExecutionBlock(contexts.count - 1);
    this.appendText(text);
    await this.run({ advance: true });
  }

  /** One step, which leads back to what was typed before. */
  replace(range: IRange, text: string): void {
    this.backend?.pushUndoStop();
    this.backend?.executeEdits("replace", [{ range, text }]);
    this.backend?.pushUndoStop();
    this.backend?.revealPosition(this.backend.getPosition()!);
  }

  clear(): void {
    this.replace(this.model.getFullModelRange(), "");
  }

  /** Wishes of menus and other features, while this editor is on the screen. */
  readonly requests: HubHandlers = {
    editorExecute: (options) => this.runAndFocus({ atCaret: true, ...options }),
    editorExecuteSelectedOrAll: (options) => this.runAndFocus(options),
    editorVisualExplain: (options) => this.runAndFocus({ visualExplain: true, ...options }),
    editorFind: () => this.runComponentAction("actions.find"),
    editorFormat: () => this.runComponentAction("editor.action.formatDocument"),
    editorSelectStatement: ({ contextId, statementIndex }) => {
      const block = this.contexts?.contextWithId(contextId);
      const range =
        block instanceof SQLExecutionContext ? block.rangeOf(statementIndex) : undefined;
      if (range) {
        this.uncover(block);
        this.backend?.setSelection(range);
        this.backend?.revealRangeInCenterIfOutsideViewport(range);
        this.focus();
      }
      return block !== undefined;
    },
    editorTakeKeys: () => {
      const { backend } = this;
      const caret = backend?.getSelection()?.getEndPosition();
      if (!backend || !caret) return false;
      backend.setPosition(caret);
      this.focus();
      return true;
    },
  };

  readonly run = async (options: EditorExecutionOptions): Promise<void> => {
    const { backend } = this;
    if (!backend) return;
    backend.trigger("run", "hideSuggestWidget", null);
    if (!options.context) this.zones?.inUse?.bringCaret();
    await runBlock(this.runHost(backend), options);
  };

  /** Goes to the block behind, which is made at the end of the text. */
  readonly prepareNextExecutionBlock = (index: number, language?: string): void => {
    const { backend, contexts } = this;
    if (!contexts || !backend) return;
    const next = contexts.content[index + 1];
    if (next) {
      const { endColumn, endLineNumber } = next.fullRange;
      this.goTo({ lineNumber: endLineNumber, column: endColumn });
      return;
    }
    const { startLine } = contexts.addContext(language ?? contexts.last.language, () =>
      this.appendText("\n"),
    );
    this.goTo({ lineNumber: startLine, column: 1 });
  };

  /** A text that comes with its language takes the place of the block's. Both are undone together. */
  readonly switchCurrentLanguage = async (language: string, text?: string): Promise<void> => {
    const { contexts, currentBlock } = this;
    if (!contexts || !currentBlock) return;
    const dialect = language === "sql" ? (contexts.languages?.sqlDialect ?? language) : language;
    const isWithText = text !== undefined;
    if (isWithText) this.replace(currentBlock.fullRange, text);
    const index = contexts.content.indexOf(currentBlock);
    await contexts.switchContextLanguage(index, dialect, isWithText);
    this.props.onContextLanguageChange?.(this.currentBlock ?? currentBlock, dialect);
  };

  /** The history's keys mean something only where there is a command to go to. */
  private followHistory(component: editor.IStandaloneCodeEditor): void {
    if (!this.props.notebookHistory) return;
    const canGoBack = component.createContextKey<boolean>("notebookCanGoBackInHistory", false);
    const canGoForward = component.createContextKey<boolean>(
      "notebookCanGoForwardInHistory",
      false,
    );
    this.updateHistoryKeys = () => {
      canGoBack.set(this.props.notebookHistory?.canGoBack ?? false);
      canGoForward.set(this.props.notebookHistory?.canGoForward ?? false);
    };
    this.updateHistoryKeys();
  }

  /** Changes that are not applied go with the results. */
  private async canClose(blocks = [...(this.contexts ?? [])]): Promise<boolean> {
    for (const block of blocks) {
      if ((await this.props.canClose?.(block)) === false) return false;
    }
    return true;
  }

  private runHost(component: editor.ICodeEditor): RunHost {
    return {
      component,
      model: this.model,
      callbacks: this.props,
      switchCurrentLanguage: this.switchCurrentLanguage,
      prepareNextExecutionBlock: this.prepareNextExecutionBlock,
      showResult: (block) => this.zones?.of(block)?.comeIntoView(),
      leaveResult: () => this.zones?.inUse?.giveFocusBack(),
    };
  }

  private async runAndFocus(options: EditorExecutionOptions): Promise<boolean> {
    const isTerminal = this.model.editorMode === EditorMode.Terminal;
    // Now, and not after the run: by then the user may be somewhere else.
    this.focus();
    await this.run({ advance: isTerminal, ...options });
    return true;
  }

  /** Whoever goes to the text itself is to see it: now, since the next keys are meant for it. */
  private uncover(block = this.currentBlock): void {
    const { presentation } = block ?? {};
    if (presentation?.maximizedResult) flushSync(() => presentation.show({ maximized: false }));
  }

  private async runComponentAction(id: string): Promise<boolean> {
    this.uncover();
    this.focus();
    const action = this.backend?.getAction(id);
    await action?.run();
    return action !== null && action !== undefined;
  }

  private showBlocks(component: editor.ICodeEditor, contexts: ExecutionContexts): void {
    const { model } = this;
    const prompts = new BlockPrompts(model);
    const zones = new ResultZones(component, () => this.forceUpdate());
    this.zones = model.getLanguageId() === mixedLanguage ? zones : undefined;
    contexts.isShown = true;
    contexts.onChange = () => {
      if (!this.zones) return;
      prompts.update(contexts);
      if (zones.update(contexts.content)) this.forceUpdate();
    };
    contexts.onRunEnd = (block) => goOnBehind(this.runHost(component), block);
    this.lifetime.own(() => {
      contexts.isShown = false;
      contexts.onChange = contexts.onRunEnd = undefined;
      zones.clear();
      prompts.clear();
    });
    contexts.onChange();
  }

  private restoreView(): void {
    const { viewState } = this.props.savedState;
    try {
      if (viewState) this.backend?.restoreViewState(viewState);
    } catch {
      // Out of a file, it may be damaged: then the text is shown from its beginning.
    }
  }

  private goTo({ column, lineNumber }: IPosition): void {
    this.backend?.setPosition({ column, lineNumber });
    // Of a line that is too long for the view, its beginning.
    this.backend?.revealRange(new monaco.Range(lineNumber, 1, lineNumber, column));
  }

  private revealEnd(): void {
    const lineNumber = this.model.getLineCount();
    // From the left edge: the line before can be a very long one.
    this.backend?.revealPosition({ lineNumber, column: 1 }, monaco.editor.ScrollType.Smooth);
  }

  /** A pasted text can hold switches to other languages. */
  private divideAt({ startLineNumber }: editor.IPasteEvent["range"]): void {
    const { backend, contexts } = this;
    if (!contexts?.languages || !backend) return;
    const position = { lineNumber: startLineNumber, column: 1 };
    const lines = contexts.divideContext(contexts.contextIndexFromPosition(position));
    const edits = lines.map((line) => {
      const range = new monaco.Range(line, 1, line, this.model.getLineMaxColumn(line));
      return { range, text: "" };
    });
    if (edits.length === 0) return;
    // Undone together with the paste: the switches alone would make a command of the block.
    backend.popUndoStop();
    backend.executeEdits("removeLanguageSwitches", edits);
    backend.pushUndoStop();
    // The gaps between the blocks have taken the caret out of view.
    backend.revealPosition(backend.getPosition()!);
  }

  /** A press between two blocks: the editor itself goes to the side where the caret is not yet. */
  private goBesideGap = ({ event, target }: editor.IEditorMouseEvent): void => {
    const isZone = target.type === monaco.editor.MouseTargetType.CONTENT_VIEW_ZONE;
    if (!isZone || !event.leftButton || event.shiftKey) return;
    const above = { lineNumber: target.detail.afterLineNumber, column: 1 };
    if (!this.zones?.of(this.contexts?.contextFromPosition(above)))
      this.backend?.setPosition(target.position);
  };

  /** Where nothing is selected, the component would empty it. */
  private readonly keepClipboard = (event: Event): void => {
    const { backend } = this;
    const isEmpty = backend?.getSelections()?.every((each) => each.isEmpty());
    if (isEmpty && backend?.hasTextFocus()) event.stopPropagation();
  };

  /** Results stay in view when long lines are scrolled. */
  private readonly placeResults = (): void => {
    const { backend } = this;
    const style = this.hostRef.current?.style;
    if (!backend || !style) return;
    style.setProperty("--result-left", `${backend.getScrollLeft()}px`);
    const { contentWidth, decorationsLeft } = backend.getLayoutInfo();
    style.setProperty("--result-width", `${contentWidth}px`);
    // Numbers of lines take more room in a larger font.
    style.setProperty("--decorations-left", `${decorationsLeft}px`);
  };

  /** The hover over an error leads here. */
  private readonly explainError = async (): Promise<void> => {
    if (!this.currentBlock) return;
    this.focus();
    await this.props.onExplainError?.(this.currentBlock);
  };

  private readonly followSettings = (change?: { key: string }): boolean => {
    const concernsEditor = !change || /^(editor|dbEditor)\./.test(change.key);
    if (concernsEditor)
      this.backend?.updateOptions(optionsFromSettings(Settings.get, this.props, this.model));
    return concernsEditor;
  };

  private readonly handleModelChange = ({ isRedoing }: editor.IModelContentChangedEvent): void => {
    // The gaps of blocks that are there again have taken the caret out of view.
    if (isRedoing) this.backend?.revealPosition(this.backend.getPosition()!);
    requisitions.executeRemote("editorChanged");
    this.props.onModelChange?.();
  };

  private readonly handleCaretMove = ({ position }: editor.ICursorPositionChangedEvent): void => {
    if (this.contexts) this.contexts.cursorPosition = this.keys?.caret ?? position;
    this.followLanguage();
    void requisitions.execute("editorCaretMoved", position);
  };

  private readonly followLanguage = (): void => {
    const { contexts, currentBlock } = this;
    if (contexts?.languages && currentBlock) commentLike(currentBlock.language);
  };

  private readonly actionTarget: ActionTarget = {
    run: this.run,
    switchLanguage: async (language) => {
      const { currentBlock: block } = this;
      if (block && (await this.canClose([block]))) await this.switchCurrentLanguage(language);
    },
    navigateHistory: (backwards) => this.props.notebookHistory?.navigate(backwards),
    deleteWithin: (command, direction) => this.keys?.deleteWithin(command, direction),
    deleteLines: () => this.keys?.deleteLines(),
    jump: (direction) => this.keys?.jump(direction),
    selectAll: () => this.keys?.selectAll(),
    save: (saveAs) => this.props.onSave?.(saveAs),
    acceptSuggestion: () => this.backend?.trigger("keyboard", "acceptSelectedSuggestion", null),
    removeAllResults: async () => {
      if (!(await this.canClose())) return;
      await this.contexts?.removeAllResults();
      this.props.resultHandlers?.onRemoved?.();
    },
    useNotebookAsTemplate: async () => {
      if (!this.contexts || !(await this.canClose())) return;
      this.template.take(this.contexts);
      this.clear();
    },
    appendFromTemplate: async () => {
      const block = this.template.next();
      if (!block || !this.contexts) return;
      // A new notebook has an empty block, which takes the first code.
      const { last } = this.contexts;
      if (last.codeLength > 0) this.prepareNextExecutionBlock(this.contexts.count - 1);
      else this.backend?.setPosition({ lineNumber: last.startLine, column: 1 });
      await this.switchCurrentLanguage(block.language, block.code);
    },
    focusResult: (above) => {
      const index = this.contexts?.contextIndexFromPosition(this.backend?.getPosition()) ?? -1;
      const block = this.contexts?.content[above ? index - 1 : index];
      for (const set of block?.presentation.sets ?? []) set.grid?.enterCells();
    },
  };
}
