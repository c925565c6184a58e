import type { editor, IDisposable } from "monaco-editor";
import { monaco } from "./monaco";

/** Lines of more characters are data, as dumps have them. The component does not colour them either. */
const longLine = 20_000;

/** From so many characters on, some work of the component would take seconds. */
const longText = 1_000_000;

/** Whether a text may be wrapped when the user wants that. The lines of a dump are not. */
export function canWrap(model: editor.ITextModel): boolean {
  const length = model.getValueLength();
  return length <= longText || length / model.getLineCount() < 1000;
}

/** To look for odd letters, colours and headings, the component would copy the whole text to a worker. */
export function marksOfText(
  model: editor.ITextModel,
  minimap: editor.IEditorMinimapOptions,
): editor.IEditorOptions {
  const isShort = model.getValueLength() <= longText;
  const hasHeadings = isShort && minimap.enabled;
  return {
    minimap: {
      ...minimap,
      showMarkSectionHeaders: hasHeadings,
      showRegionSectionHeaders: hasHeadings,
    },
    unicodeHighlight: { ambiguousCharacters: isShort, invisibleCharacters: isShort },
    defaultColorDecorators: isShort ? "auto" : "never",
  };
}

/** Spares the editor component work that it would do with each key, and that grows with the text. */
export function shortenWork(model: editor.ITextModel): void {
  rememberLongLines(model);
  // It goes through the marks of all statements for the icons in a margin that no editor here has.
  Object.assign(model, { getAllMarginDecorations: () => [] });
}

/**
 * The component asks a dozen times a key for the line at the caret, and its buffer would put it together
 * from pieces each time.
 */
function rememberLongLines(model: editor.ITextModel): void {
  const read = model.getLineContent.bind(model);
  const known = new Map<number, string>();
  let version = 0;
  model.getLineContent = (lineNumber) => {
    const line = read(lineNumber);
    if (line.length <= longLine) return line;
    if (version !== model.getVersionId()) known.clear();
    version = model.getVersionId();
    const whole = known.get(lineNumber) ?? line;
    known.set(lineNumber, whole);
    return whole;
  };
}

/** In a long line the component looks through all of it for the partner of a bracket, after each key. */
export function matchBracketsInShortLines(component: editor.ICodeEditor): IDisposable {
  let isLong = false;
  return component.onDidChangeCursorPosition(({ position }) => {
    const length = component.getModel()?.getLineLength(position.lineNumber) ?? 0;
    if (isLong === length > longLine) return;
    isLong = !isLong;
    component.updateOptions({ matchBrackets: isLong ? "never" : "always" });
  });
}

/**
 * "Show more" would draw all of a long line, which ends the page. So it shows some more each time.
 * Where the link was hit tells its element: the column beside it is rounded to either side of the end.
 */
export function showMoreOfLongLines(component: editor.ICodeEditor): IDisposable {
  let shown = component.getOption(monaco.editor.EditorOption.stopRenderingLineAfter);
  return component.onMouseDown(({ target }) => {
    if (!target.element?.classList.contains("mtkoverflow")) return;
    shown += 10_000;
    component.updateOptions({ stopRenderingLineAfter: shown });
  });
}
