import type { languages } from "monaco-editor";
import { errorText, ui } from "../../../base";
import { requisitions } from "../../../messaging";
import type { ExecutionContext } from "../blocks/execution-context";
import type { EditorModel } from "../editor-model";
import { monaco } from "../monaco";
import type { ScriptingLanguageServices } from "./language-services";

const beingFormatted = new WeakSet<ExecutionContext>();

/**
 * Lays out the block at the caret. Commands of the editor itself stay as they are. The component would drop
 * the answer when the caret has moved, which is likely after the seconds that a long text takes.
 */
export async function formatBlock(
  services: ScriptingLanguageServices,
  model: EditorModel,
  options: languages.FormattingOptions,
): Promise<void> {
  const { executionContexts: blocks } = model;
  const block = blocks?.contextFromPosition(blocks.cursorPosition);
  if (!blocks || !block || block.isInternal || beingFormatted.has(block)) return;
  const { code } = block;
  beingFormatted.add(block);
  const formatting = services.format(block, options);
  void requisitions.execute("editorFormats", formatting);
  try {
    const edits = await formatting;
    if (model.isDisposed() || edits.length === 0) return;
    if (blocks.content.includes(block) && block.code === code) applyInPlace(model, block, edits);
    else {
      const text = "The text was changed while it was being formatted, so it stays as it is.";
      void ui.showInformationMessage(text);
    }
  } catch (error) {
    // Without its text, nobody waits for it.
    if (!model.isDisposed())
      void ui.showErrorMessage(`The text could not be formatted: ${errorText(error)}`);
  } finally {
    beingFormatted.delete(block);
  }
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

/** Formatting changes blanks, the case of letters, and quotes around names: all else is counted. */
function placeInFormatted(code: string, offset: number, formatted: string): number {
  const [before, behind] = [code.slice(0, offset), code.slice(offset)];
  let count = before.replace(/[ \n\t`]+/g, "").length;
  let place = 0;
  while (count > 0 && place < formatted.length) if (!isGap(formatted[place++])) count--;
  // Behind a name is behind its quotes, too.
  const isBehindName = /[\p{L}\d_$`]/u.test(before.slice(-1)) && behind[0] !== "`";
  if (isBehindName && formatted[place] === "`") place++;
  // On a blank line, before a word and at the end, it stays there.
  const isOnBlankLine = /\n[ \t]*$/.test(before) && /^[ \t]*(?:\n|$)/.test(behind);
  if (isOnBlankLine && /^\n(?:\n|$)/.test(formatted.slice(place))) return place + 1;
  const isBeforeWord = /^\S/.test(behind);
  while (isBeforeWord && isGap(formatted[place]) && formatted[place] !== behind[0]) place++;
  return place;
}

const isGap = (letter?: string) => letter !== undefined && " \n\t`".includes(letter);
