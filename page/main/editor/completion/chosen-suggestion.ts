import type { editor } from "monaco-editor";
import { monaco } from "../monaco";
import { replacedColumn } from "./replaced-range";

/**
 * Suggestions come by themselves while one types, and "FROM products p" with Enter is a new line. Only
 * who has asked for the list, or gone to an entry with the arrow keys, means it. This tells so in a
 * context key, until another word is written.
 */
export function followChosenSuggestion(
  component: editor.IStandaloneCodeEditor,
  contextKey: string,
): void {
  const { DownArrow, Escape, Space, UpArrow } = monaco.KeyCode;
  const isChosen = component.createContextKey<boolean>(contextKey, false);
  let chosenAt = "";
  const wordStart = () => {
    const { column = 1, lineNumber = 1 } = component.getPosition() ?? {};
    const line = component.getModel()?.getLineContent(lineNumber) ?? "";
    return `${lineNumber}:${replacedColumn(line, column)}`;
  };
  component.onKeyDown(({ ctrlKey, keyCode }) => {
    const isArrow = keyCode === UpArrow || keyCode === DownArrow;
    const isOpen = document.querySelector(".suggest-widget.visible") !== null;
    if ((keyCode === Space && ctrlKey) || (isArrow && isOpen)) {
      chosenAt = wordStart();
      isChosen.set(true);
    } else if (keyCode === Escape) isChosen.set(false);
  });
  component.onDidChangeCursorPosition(() => {
    if (wordStart() !== chosenAt) isChosen.set(false);
  });
}
