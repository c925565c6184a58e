import type { editor, IPosition, Selection } from "monaco-editor";
import type { ExecutionContext } from "./blocks/execution-context";
import type { ExecutionContexts } from "./blocks/execution-contexts";
import { monaco } from "./monaco";

/** How soon a second "Select All" selects everything. */
const selectAllPause = 500;

/** Keys that mean something else where a text consists of blocks. */
export class BlockKeys {
  private hasSelectedBlock = false;

  constructor(
    private readonly component: editor.ICodeEditor,
    private readonly contexts: () => ExecutionContexts | undefined,
  ) {}

  /** Deletes with the component's own command, but never the line break between two blocks. */
  deleteWithin(command: string, direction: "left" | "right"): void {
    const { component } = this;
    this.keepBorders(true);
    const selections = component.getSelections() ?? [];
    const [held, free] = [[] as ExecutionContext[], [] as Selection[]];
    for (const selection of selections) {
      const block = selection.isEmpty() && this.blockBorderAt(selection.getPosition(), direction);
      if (block) held.push(block);
      else free.push(selection);
    }
    if (free.length === 0) return;
    if (held.length > 0) component.setSelections(free);
    component.trigger("keyboard", command, null);
    if (held.length === 0) return;
    const carets = held.map((block) => {
      const { lineNumber, column } = borderOf(block, direction);
      return new monaco.Selection(lineNumber, column, lineNumber, column);
    });
    component.setSelections([...(component.getSelections() ?? []), ...carets]);
  }

  /** As in a text of its own, the caret goes up from the last line of a block, and the only one becomes empty. */
  deleteLines(): void {
    const { component } = this;
    const contexts = this.contexts();
    const selection = this.withinBlock(component.getSelection()!);
    const block = contexts?.contextFromPosition(selection.getPosition());
    if (!contexts || !block) return;
    const { endLine, startLine } = block;
    const { endLineNumber, startLineNumber } = selection;
    if (block.codeLength > 0 && startLineNumber === startLine && endLineNumber === endLine) {
      component.pushUndoStop();
      component.executeEdits("deleteLines", [{ range: block.fullRange, text: "" }]);
      component.pushUndoStop();
      return;
    }
    component.trigger("keyboard", "editor.action.deleteLines", null);
    const hasLeft = contexts.contextFromPosition(component.getPosition()) !== block;
    if (hasLeft && contexts.content.includes(block))
      component.setPosition(borderOf(block, "right"));
  }

  /** The caret. Behind marked lines it still counts to their block. */
  get caret(): IPosition | undefined {
    const selection = this.component.getSelection();
    return selection ? this.withinBlock(selection).getPosition() : undefined;
  }

  /**
   * Lets marked lines end in their own block before they are changed, so that what is typed next belongs
   * there, too. An empty line that is deleted goes itself, with its block if that has no other, and so do
   * several whole blocks.
   */
  keepBorders(isDeleted = false): void {
    const { component } = this;
    const selections = component.getSelections() ?? [];
    const kept = selections.map((selection) => {
      const own = this.withinBlock(selection);
      const first = this.blockBorderAt(own.getStartPosition(), "left");
      const isSeveral = first !== undefined && first.endLine < own.endLineNumber;
      return isDeleted && (own.isEmpty() || isSeveral) ? selection : own;
    });
    if (kept.some((selection, index) => selection !== selections[index]))
      component.setSelections(kept);
  }

  /** First the block, and everything when asked again soon. */
  selectAll(): void {
    const { component } = this;
    const block = this.contexts()?.contextFromPosition(component.getPosition());
    if (block && !this.hasSelectedBlock) {
      component.setSelection(block.fullRange);
      this.hasSelectedBlock = true;
      setTimeout(() => {
        this.hasSelectedBlock = false;
      }, selectAllPause);
    } else {
      const model = component.getModel();
      if (model) component.setSelection(model.getFullModelRange());
    }
  }

  /** To the border of the block, and from there on to that of the next one. */
  jump(direction: "left" | "right"): void {
    const { component } = this;
    const contexts = this.contexts();
    const position = component.getPosition();
    const index = contexts?.contextIndexFromPosition(position) ?? -1;
    if (!contexts || !position || index < 0) return;
    const { endLine, startLine } = contexts.content[index];
    const isThere = position.lineNumber === (direction === "left" ? startLine : endLine);
    const next = isThere ? contexts.content[index + (direction === "left" ? -1 : 1)] : undefined;
    const border = borderOf(next ?? contexts.content[index], direction);
    if (isThere && !next) return;
    component.setPosition(border);
    component.revealPosition(border);
  }

  private withinBlock(selection: Selection): Selection {
    const model = this.component.getModel()!;
    const end = this.contexts()?.contextFromPosition(selection.getEndPosition());
    const isEverything = model.getFullModelRange().equalsRange(selection);
    return end?.startLine === selection.endLineNumber && !isEverything
      ? withoutNextLine(selection, model)
      : selection;
  }

  private blockBorderAt(
    position: IPosition,
    direction: "left" | "right",
  ): ExecutionContext | undefined {
    const block = this.contexts()?.contextFromPosition(position);
    const border = block && borderOf(block, direction);
    return border && monaco.Position.equals(border, position) ? block : undefined;
  }
}

/** Lines that are marked as a whole, as by three clicks, end where the next one begins. That one isn't meant. */
export function withoutNextLine(selection: Selection, model: editor.ITextModel): Selection {
  if (selection.isEmpty() || selection.endColumn > 1) return selection;
  const line = selection.endLineNumber - 1;
  return selection.setEndPosition(line, model.getLineMaxColumn(line));
}

function borderOf(block: ExecutionContext, direction: "left" | "right"): IPosition {
  const { endColumn, endLineNumber, startLineNumber } = block.fullRange;
  return direction === "left"
    ? { lineNumber: startLineNumber, column: 1 }
    : { lineNumber: endLineNumber, column: endColumn };
}
