import type { editor, IDisposable } from "monaco-editor";
import { monaco } from "./monaco";

/** From so many characters on, some work of the component would take seconds. */
export const longText = 1_000_000;

/** Long texts, as dumps are, have neither wrapped lines nor marks. */
export const isLong = (model: editor.ITextModel) => model.getValueLength() > longText;

/** To look for odd letters, colours and headings, the component would copy the whole text to a worker. */
export function marksOfText(
  model: editor.ITextModel,
  minimap: editor.IEditorMinimapOptions,
): editor.IEditorOptions {
  const isShort = !isLong(model);
  const hasHeadings = isShort && minimap.enabled;
  return {
    minimap: {
      ...minimap,
      showMarkSectionHeaders: hasHeadings,
      showRegionSectionHeaders: hasHeadings,
    },
    unicodeHighlight: { ambiguousCharacters: isShort, invisibleCharacters: isShort },
    defaultColorDecorators: isShort ? "auto" : "never",
    // With each key, the component would copy all of the line, back to front, to mark the brackets around it.
    matchBrackets: isShort ? "always" : "never",
    // With each key, the browser would get all of the lines at the caret instead of what is near it.
    editContext: isShort,
    accessibilitySupport: isShort ? "on" : "auto",
  };
}

/**
 * Of a line, the component draws ten thousand columns. "Show more" would draw all of it, which ends the page
 * where a dump has a million. So it shows some more each time.
 */
export function showMoreInParts(component: editor.ICodeEditor): IDisposable {
  // Where it was hit tells its element: the column beside it is rounded to either side of the end.
  return component.onMouseDown(({ target }) => {
    if (!target.element?.classList.contains("mtkoverflow")) return;
    const { stopRenderingLineAfter } = monaco.editor.EditorOption;
    const drawn = component.getOption(stopRenderingLineAfter);
    component.updateOptions({ stopRenderingLineAfter: drawn + 10_000 });
  });
}
