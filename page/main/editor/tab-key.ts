import type { editor, IDisposable } from "monaco-editor";
import { requisitions } from "../../messaging";
import { monaco } from "./monaco";

const { tabFocusMode } = monaco.editor.EditorOption;

/** A key of the editor component switches, for all editors at once, what the Tab key does. */
export const tabKey = { movesFocus: false };

export function followTabKey(component: editor.ICodeEditor): IDisposable {
  return component.onDidChangeConfiguration((event) => {
    if (!event.hasChanged(tabFocusMode)) return;
    tabKey.movesFocus = component.getOption(tabFocusMode);
    const position = component.getPosition();
    if (position) void requisitions.execute("editorCaretMoved", position);
  });
}
