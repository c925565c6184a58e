import type { IPosition } from "monaco-editor";
import { StatusBarAlignment } from "../../base";
import { StatusBar } from "../../controls";
import { requisitions } from "../../messaging";
import type { EditorState } from "../editor/editor-model";
import { tabKey } from "../editor/tab-key";

/** Where the caret is, as the status bar and the frame of a script show it. */
export function caretText(position: Partial<IPosition> | null | undefined): string {
  const place = `Ln ${position?.lineNumber || 1}, Col ${position?.column || 1}`;
  return tabKey.movesFocus ? `Tab moves focus   ${place}` : place;
}

interface ShownText {
  state: EditorState;
  /** Of the part at the caret. */
  language: string;
  /** For texts without blocks, which else tell it. */
  caret?: IPosition | null;
}

/** What the status bar tells of the text on the screen, until the end. It follows the caret by itself. */
export class EditorStatus {
  private readonly position = entry("editorPosition", 990);
  private readonly indent = entry("editorIndent", 985);
  private readonly lineEnding = entry("editorEOL", 980);
  private readonly language = entry("editorLanguage", 975);
  private readonly stopFollowing = requisitions.register("editorCaretMoved", () => {
    this.update();
    return false;
  });

  constructor(private readonly textOnScreen: () => ShownText) {}

  update(): void {
    const { caret, language, state } = this.textOnScreen();
    const { model, options } = state;
    const { defaultEOL = "LF", indentSize = 4, insertSpaces, tabSize = 4 } = options;
    change(this.position, caretText(caret ?? model.executionContexts?.cursorPosition));
    change(this.indent, insertSpaces ? `Spaces: ${indentSize}` : `Tab Size: ${tabSize}`);
    change(this.lineEnding, defaultEOL);
    change(this.language, language);
  }

  readonly end = (): void => {
    this.stopFollowing();
    for (const item of [this.position, this.indent, this.lineEnding, this.language]) item.dispose();
  };
}

/** Every text goes to the host, which may show the bar. */
function change(item: { text: string }, text: string): void {
  if (item.text !== text) item.text = text;
}

function entry(id: string, priority: number) {
  const alignment = StatusBarAlignment.Right;
  return StatusBar.createStatusBarItem({ id, text: "", priority, alignment });
}
