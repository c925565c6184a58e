import type { editor, IPosition, Position, Selection } from "monaco-editor";
import { MessageType } from "../../base/protocol-enums";
import { EditorMode, LoadingState } from "../../base/ui-enums";
import { requisitions } from "../../messaging";
import { withoutNextLine } from "./block-keys";
import type { ExecutionContext } from "./blocks/execution-context";
import { SQLExecutionContext } from "./blocks/sql-execution-context";
import type { EditorModel } from "./editor-model";
import { internalCommand } from "./internal-commands";
import { monaco } from "./monaco";
import { keepPlace } from "./results/result-zone";

/** What is to run, and how. Without anything: the selection, else all at the caret's block. */
export interface RunOptions {
  /** Only the statement at the caret. */
  atCaret?: boolean;
  /** Go on to the next block. Notebooks do so by themselves when everything runs. */
  advance?: boolean;
  asText?: boolean;
  forceSecondaryEngine?: boolean;
  explain?: boolean;
  explainAnalyze?: boolean;
  visualExplain?: boolean;
  visualExplainAnalyze?: boolean;
  /** The result takes the place of the text. */
  maximized?: boolean;
}

/** What a key, a menu or another feature asks of the editor. */
export interface EditorExecutionOptions extends RunOptions {
  /** Instead of the block at the caret. */
  context?: ExecutionContext;
  /** That of a block which is made behind it, when not the same. */
  nextLanguage?: string;
}

/** How the editor's owner is to run a block. Without a source: all of it, or what is selected. */
export interface ScriptExecutionOptions
  extends Omit<EditorExecutionOptions, "advance" | "atCaret" | "context" | "nextLanguage"> {
  /** Run the statement there. Counts from the block's first line. */
  source?: IPosition;
  /** Run this text instead. */
  sourceText?: string;
  is3rdLanguage?: boolean;
}

export interface RunCallbacks {
  /** Before its results are lost. Asks about changes that are not yet applied. */
  canClose?(block: ExecutionContext): Promise<boolean>;
  /** Resolves when the run is over. */
  onScriptExecution?(block: ExecutionContext, options: ScriptExecutionOptions): Promise<unknown>;
  onHelpCommand?(topic: string, language: string): string | undefined;
}

export interface RunHost {
  readonly component: editor.ICodeEditor;
  readonly model: EditorModel;
  readonly callbacks: RunCallbacks;
  switchCurrentLanguage(language: string, text: string): Promise<void>;
  prepareNextExecutionBlock(index: number, language?: string): void;
  showResult(block: ExecutionContext): void;
  /** Whoever is in a result goes on in the text. */
  leaveResult(): void;
}

/** Runs the block at the caret, or part of it. */
export async function runBlock(host: RunHost, options: EditorExecutionOptions): Promise<void> {
  const { callbacks, component, model } = host;
  const contexts = model.executionContexts;
  const atCaret = contexts?.contextFromPosition(selectionIn(host).getPosition());
  // What was typed behind a block that still runs does so after it.
  const block = options.context ?? (atCaret && divideTyped(host, atCaret)) ?? atCaret;
  if (!contexts || !block || block.loadingState !== LoadingState.Idle) return;
  const request = requestOf(host, block, options);
  const notRun = (reason: string) => {
    const content = `Not run, since ${reason}`;
    // Behind the rows of the last run, nobody would read it.
    block.addText({ type: MessageType.Info, content, language: "ansi" }, { currentSet: 0 });
  };
  // One hardly sees that they are marked.
  const isBlank = block instanceof SQLExecutionContext && block.isBlankSelected;
  if (isBlank && !request.source) return notRun("only blanks are selected.");
  const version = model.getVersionId();
  if (callbacks.canClose && !(await callbacks.canClose(block))) return;
  if (model.getVersionId() !== version) {
    // Typed while the changes of its result were applied.
    return notRun("the text is another one by now. Run it again if it is meant.");
  }
  // The result that one comes from makes way for the next one.
  host.leaveResult();
  requisitions.executeRemote("editorChanged");
  if (block.isInternal && !(await runInternalCommand(host, block))) return;
  const before = component.getPosition();
  left.delete(block);
  if (options.advance && contexts.languages) {
    left.set(block, { code: block.code, caret: before, ...options });
  }
  block.executionStarts();
  try {
    await callbacks.onScriptExecution?.(block, request);
  } finally {
    block.executionEnded();
  }
  // Meanwhile another document may be shown, or this one by another editor.
  if (left.has(block)) contexts.onRunEnd?.(block);
  else if (component.getModel() === model && contexts.languages && hasStayed(component, before)) {
    host.showResult(block);
  }
}

/** Goes on behind a block that has run. Who was elsewhere at its end does so when he comes back. */
export function goOnBehind(host: RunHost, block: ExecutionContext): void {
  const { component, model } = host;
  const index = model.executionContexts!.content.indexOf(block);
  const run = left.get(block);
  if (!run || index < 0 || block.loadingState !== LoadingState.Idle) return;
  const next = divideTyped(host, block, true);
  if (!next && !hasStayed(component, run.caret)) {
    // Who has gone on typing is not taken elsewhere, nor when he comes back.
    run.caret = null;
    return;
  }
  left.delete(block);
  if (!next) host.prepareNextExecutionBlock(index, run.nextLanguage);
}

function hasStayed(component: editor.ICodeEditor, before: Position | null): boolean {
  return before?.equals(component.getPosition() ?? before) ?? false;
}

/** Blocks that one goes on from once they have run, as they were when they were left. */
const left = new WeakMap<
  ExecutionContext,
  { code: string; caret: Position | null; nextLanguage?: string }
>();

/**
 * Makes the next block of what was typed behind the last one since that was left. Else the two would run
 * together, and the former a second time.
 */
function divideTyped(
  { component, model }: RunHost,
  block: ExecutionContext,
  hasJustRun = false,
): ExecutionContext | undefined {
  const contexts = model.executionContexts!;
  const caret = component.getPosition();
  const run = left.get(block);
  if (!run || !caret || block !== contexts.last) return;
  const { code: former, nextLanguage = block.language } = run;
  const { code } = block;
  const typed = code.startsWith(former) ? code.slice(former.length) : "";
  const gap = typed.length - typed.trimStart().length;
  // Without an end, a statement goes on in its line, and once it has run in the next ones, too. Scripts,
  // questions and commands need no end.
  const isRunning = hasJustRun || block.loadingState !== LoadingState.Idle;
  const needsEnd = block.isSQLLike && !block.isInternal;
  const isNext = !needsEnd || typed.slice(0, gap).includes("\n");
  const isAnother = /;\s*$/.test(former) || (isRunning && isNext);
  // With a blank the user has begun to go on, though there is nothing to run yet.
  const hasBegun = gap < typed.length || (hasJustRun && gap > 0);
  if (!isAnother || !hasBegun) return;
  const end = block.fromLocal({ start: former.length, length: gap });
  if (caret.isBefore(monaco.Range.getStartPosition(end))) return;
  // It comes below the result.
  keepPlace(component, () =>
    component.executeEdits("advance", [{ range: end, text: "\n", forceMoveMarkers: true }]),
  );
  return contexts.divideLast(end.startLineNumber + 1, nextLanguage);
}

/** Without the line breaks at its ends, behind which another block can begin. */
function selectionIn({ component, model }: RunHost): Selection {
  const selection = withoutNextLine(component.getSelection()!, model);
  const { startColumn, startLineNumber } = selection;
  const isBehindLine = startColumn === model.getLineMaxColumn(startLineNumber);
  return selection.isEmpty() || !isBehindLine
    ? selection
    : selection.setStartPosition(startLineNumber + 1, 1);
}

function requestOf(
  host: RunHost,
  block: ExecutionContext,
  { advance: _, atCaret, context: __, ...options }: EditorExecutionOptions,
): ScriptExecutionOptions {
  const { component, model } = host;
  const selection = selectionIn(host);
  const isInside =
    selection.startLineNumber <= block.endLine && selection.endLineNumber >= block.startLine;
  const local = isInside ? block.toLocal(selection.getPosition()) : undefined;
  if (block instanceof SQLExecutionContext) {
    const [start, end] = [selection.getStartPosition(), selection.getEndPosition()].map(
      (position) => block.getOffsetAt(block.toLocal(position)),
    );
    // Blank lines that are marked are nothing to run, and no reason to run everything.
    const isMarked = isInside && !component.getSelection()!.isEmpty();
    block.selection = isMarked ? { start, length: end - start } : undefined;
  }
  const request: ScriptExecutionOptions = { ...options, is3rdLanguage: model.is3rdLanguage };
  const { explain, explainAnalyze, visualExplain } = options;
  const text = isInside ? model.getValueInRange(selection, 1).trim() : "";
  if (explain || explainAnalyze || visualExplain) {
    return text ? { ...request, sourceText: text } : { ...request, source: local };
  }
  return atCaret ? { ...request, source: local } : request;
}

/** True when the owner still has to run it. */
async function runInternalCommand(host: RunHost, block: ExecutionContext): Promise<boolean> {
  const { callbacks, model } = host;
  const { editorMode = EditorMode.Standard, executionContexts: contexts } = model;
  if (!contexts?.languages) return true;
  const { code, language } = block;
  const isLast = block === contexts.last;
  const index = contexts.content.indexOf(block);
  const command = internalCommand(code, language, isLast, editorMode, contexts.languages);
  switch (command.action) {
    case "nothing":
      return false;
    case "pass":
      return true;
    case "continue":
      host.prepareNextExecutionBlock(index, command.language);
      return true;
    case "switch":
      await host.switchCurrentLanguage(command.language, "");
      return false;
    case "help": {
      const help = callbacks.onHelpCommand?.(command.topic, language);
      const type = help ? MessageType.Info : MessageType.Error;
      const content = help ?? "No help available";
      const item = { type, content, language: help && "markdown", resultId: "0" };
      await block.clearResult();
      block.presentation.setResult({ sets: [], output: [item] });
      if (help) host.prepareNextExecutionBlock(index);
      return false;
    }
  }
}
