import type { CancellationToken, languages } from "monaco-editor";
import { errorText, ui } from "../../../base";
import { requisitions } from "../../../messaging";
import type { ExecutionContext } from "../blocks/execution-context";
import type { EditorModel } from "../editor-model";
import { monaco } from "../monaco";
import type { ScriptingLanguageServices } from "./language-services";

/** Up to so many characters, the editor component finds out which parts have changed. */
const longestCompared = 100_000;

/** From so many changes on, it replaces all between the first and the last, and the caret goes to the end. */
const tooManyChanges = 1000;

const beingFormatted = new WeakSet<ExecutionContext>();

/**
 * Lays out the block at the caret. Commands of the editor itself stay as they are. The component would drop
 * the answer when the caret has moved, which is likely after the seconds that a long text takes.
 */
export async function formatBlock(
  services: ScriptingLanguageServices,
  model: EditorModel,
  options: languages.FormattingOptions,
  cancelled: CancellationToken,
): Promise<languages.TextEdit[]> {
  const { executionContexts: blocks } = model;
  const block = blocks?.contextFromPosition(blocks.cursorPosition);
  if (!blocks || !block || block.isInternal || beingFormatted.has(block)) return [];
  const { code } = block;
  beingFormatted.add(block);
  const formatting = services.format(block, options);
  void requisitions.execute("editorFormats", formatting);
  try {
    const edits = await formatting;
    if (model.isDisposed() || edits.length === 0) return [];
    if (!blocks.content.includes(block) || block.code !== code) {
      const text = "The text was changed while it was being formatted, so it stays as it is.";
      void ui.showInformationMessage(text);
      return [];
    }
    const isSmall = code.length <= longestCompared && countChanges(model, edits) < tooManyChanges;
    if (!cancelled.isCancellationRequested && isSmall) return edits;
    applyInPlace(model, block, edits);
  } catch (error) {
    // Without its text, nobody waits for it.
    if (!model.isDisposed())
      void ui.showErrorMessage(`The text could not be formatted: ${errorText(error)}`);
  } finally {
    beingFormatted.delete(block);
  }
  return [];
}

/** The caret stays at its word, and the word where it is in the window. */
function applyInPlace(
  model: EditorModel,
  block: ExecutionContext,
  edits: languages.TextEdit[],
): void {
  const component = monaco.editor.getEditors().find((each) => each.getModel() === model);
  const caret = component?.getPosition();
  const isInside = model.executionContexts?.contextFromPosition(caret) === block;
  const top = component && caret ? component.getTopForPosition(caret.lineNumber, caret.column) : 0;
  const { code } = block;
  const offset = isInside ? block.getOffsetAt(block.toLocal(caret!)) : 0;
  model.pushStackElement();
  model.pushEditOperations(component?.getSelections() ?? null, edits, () => null);
  model.pushStackElement();
  if (!component || !caret) return;
  if (isInside) {
    const { endColumn, endLineNumber } = block.fromLocal({
      start: 0,
      length: placeInFormatted(code, offset, block.code),
    });
    component.setPosition({ lineNumber: endLineNumber, column: endColumn });
  }
  const { column, lineNumber } = component.getPosition()!;
  const moved = component.getTopForPosition(lineNumber, column) - top;
  component.setScrollTop(component.getScrollTop() + moved);
}

/** How many places differ, with all that is alike between them. */
function countChanges(model: EditorModel, edits: languages.TextEdit[]): number {
  let count = 0;
  for (const { range, text } of edits) {
    const after = lettersWithBlanks(text);
    let wasChanged = false;
    for (const [index, letter] of lettersWithBlanks(model.getValueInRange(range)).entries()) {
      const isChanged = letter !== after[index];
      if (isChanged && !wasChanged) count++;
      wasChanged = isChanged;
    }
  }
  return count;
}

/** Formatting changes blanks, the case of letters, and quotes around names: all else is counted. */
function placeInFormatted(code: string, offset: number, formatted: string): number {
  const isAtWord = offset < code.length && isCounted(code, offset);
  let count = isAtWord ? 1 : 0;
  for (let place = 0; place < offset; place++) if (isCounted(code, place)) count++;
  let place = 0;
  while (count > 0 && place < formatted.length) if (isCounted(formatted, place++)) count--;
  return isAtWord ? place - 1 : place;
}

const lettersWithBlanks = (text: string) => text.match(/[^ \n\t`][ \n\t`]*/g) ?? [];

const isCounted = (text: string, place: number) => !" \n\t`".includes(text[place]);
