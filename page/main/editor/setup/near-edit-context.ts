import { NativeEditContext } from "monaco-editor/editor/browser/controller/editContext/native/nativeEditContext";
import { monaco } from "../monaco";

/** Texts of up to so many characters are handed over as a whole, and of longer ones so many on each side. */
const longestWhole = 20_000;
const around = 1000;

/**
 * The editor component hands the browser all lines that its selection touches, with each key anew: for input
 * methods, which look at the words around the caret. The lines of a dump have a million characters, and who
 * selects everything selects even more.
 */
export function handOverNearText(): void {
  const { _editContextStartPosition: startOfLines, _getNewEditContextState: readLines } =
    NativeEditContext.prototype;
  /** Where the text begins that was handed over. */
  const starts = new WeakMap<NativeEditContext, InstanceType<typeof monaco.Position>>();
  /** Input methods count from there, so that it stays while they compose. */
  const composing = new WeakSet<NativeEditContext>();

  NativeEditContext.prototype._getNewEditContextState = function () {
    const { model } = this._context.viewModel;
    const selection = this._primarySelection;
    if (!model.isValidRange(selection)) return undefined;
    if (!starts.has(this)) {
      // Before the component's own listeners, which hand the text over.
      const listen = (event: string, listener: () => void) =>
        this._editContext.addEventListener(event, listener, { capture: true });
      listen("compositionstart", () => composing.add(this));
      listen("compositionend", () => composing.delete(this));
    }
    const first = new monaco.Position(selection.startLineNumber, 1);
    const lineStart = model.getOffsetAt(first);
    const start = model.getOffsetAt(selection.getStartPosition());
    const end = model.getOffsetAt(selection.getEndPosition());
    const column = model.getLineMaxColumn(selection.endLineNumber);
    const lineEnd = model.getOffsetAt({ lineNumber: selection.endLineNumber, column });
    const known = composing.has(this) ? model.getOffsetAt(starts.get(this)!) : -1;
    const isKept = known >= lineStart && known <= start && start - known <= longestWhole;
    if (!isKept && lineEnd - lineStart <= longestWhole) {
      starts.set(this, first);
      return readLines.call(this);
    }

    const read = (from: number, to: number) =>
      model.getValueInRange(
        monaco.Range.fromPositions(model.getPositionAt(from), model.getPositionAt(to)),
      );
    const from = isKept ? known : Math.max(lineStart, start - around);
    const to = Math.min(lineEnd, end + around);
    // Whatever is typed or composed takes the place of the whole selection.
    const selected =
      end - start <= longestWhole
        ? read(start, end)
        : `${read(start, start + around)}\u2026${read(end - around, end)}`;
    starts.set(this, model.getPositionAt(from));
    return {
      text: read(from, start) + selected + read(end, to),
      selectionStartOffset: start - from,
      selectionEndOffset: start - from + selected.length,
      editContextPrimarySelection: selection,
    };
  };
  NativeEditContext.prototype._editContextStartPosition = function () {
    return starts.get(this) ?? startOfLines.call(this);
  };
}
