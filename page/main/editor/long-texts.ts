import type { editor, IDisposable } from "monaco-editor";

/** Lines of more characters are data, as dumps have them. The component does not colour them either. */
export const longLine = 20_000;

/** From so many characters on, some work of the component would take seconds. */
export const longText = 1_000_000;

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
  tellOfNoAddedText(model);
  // It goes through the marks of all statements for the icons in a margin that no editor here has.
  Object.assign(model, { getAllMarginDecorations: () => [] });
}

/**
 * An empty list of texts that are shown beside a line, as hints are, has the component keep a layout for that
 * line, and with it for each of a long script's. Without a list it needs none.
 */
function tellOfNoAddedText(model: editor.ITextModel): void {
  const inner = model as editor.ITextModel & {
    getLineInjectedText(lineNumber: number, ownerId?: number): readonly object[] | null;
  };
  const read = inner.getLineInjectedText.bind(model);
  inner.getLineInjectedText = (lineNumber, ownerId) => {
    if (model.getInjectedTextDecorations().length === 0) return null;
    const texts = read(lineNumber, ownerId);
    return texts?.length ? texts : null;
  };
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

/** Columns of a line that are drawn, as the component has it, and those of a dump in the beginning. */
const drawnColumns = 10_000;
const firstColumns = 1000;

/** Kept with the text: who comes back to a tab finds the place that "Show more" has led to. */
const drawnOfTexts = new WeakMap<editor.ITextModel, number>();

/**
 * Of the lines of a dump little more than the view is drawn until somebody goes to the right: ten thousand
 * columns of coloured words in each line would hold up the first picture, and every turn of the wheel. So they
 * go again when he comes back.
 */
export function drawLongLinesInParts(component: editor.ICodeEditor): IDisposable[] {
  let drawn = drawnColumns;
  const draw = (columns: number) => {
    const model = component.getModel();
    if (model) drawnOfTexts.set(model, columns);
    drawn = columns;
    component.updateOptions({ stopRenderingLineAfter: columns });
  };
  const goRight = () => drawn === firstColumns && draw(drawnColumns);
  const goBack = () => {
    const model = component.getModel();
    if (drawn > firstColumns && model && !canWrap(model)) draw(firstColumns);
  };
  return [
    component.onDidChangeModel(() => {
      const model = component.getModel();
      const former = model && drawnOfTexts.get(model);
      draw(former ?? (model && !canWrap(model) ? firstColumns : drawnColumns));
    }),
    component.onDidScrollChange(({ scrollLeft, scrollLeftChanged }) => {
      if (scrollLeft > 0) goRight();
      else if (scrollLeftChanged) goBack();
    }),
    // The caret goes right without the view when a long statement is selected, as by its message.
    component.onDidChangeCursorPosition(({ position, source }) => {
      if (position.column > firstColumns) goRight();
      else if (source !== "restoreState" && component.getScrollLeft() === 0) goBack();
    }),
    // "Show more" would draw all of a long line, which ends the page. So it shows some more each time.
    // Where it was hit tells its element: the column beside it is rounded to either side of the end.
    component.onMouseDown(({ target }) => {
      if (target.element?.classList.contains("mtkoverflow")) draw(drawn + drawnColumns);
    }),
  ];
}
