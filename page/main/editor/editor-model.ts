import type { editor } from "monaco-editor";
import { EditorMode } from "../../base/ui-enums";
import { type ContextsOptions, ExecutionContexts } from "./blocks/execution-contexts";
import { divideText } from "./blocks/text-blocks";
import { monaco } from "./monaco";
import { checkScript } from "./services/script-checks";
import { setUpEditor } from "./setup/editor-setup";
import type { DynamicSymbolTable } from "./symbols/dynamic-symbol-table";

setUpEditor();

/** The text of a document, with its blocks. It lives as long as the document, shown or not. */
export interface EditorModel extends editor.ITextModel {
  /** None in plain texts, which nobody runs. */
  executionContexts?: ExecutionContexts;
  /** The names of the database's objects, for completion. */
  symbols?: DynamicSymbolTable;
  editorMode?: EditorMode;
  /** The text is the body of a stored program in the server's script language. */
  is3rdLanguage?: boolean;
}

export interface EditorModelOptions {
  tabSize?: number;
  indentSize?: number;
  insertSpaces?: boolean;
  /** For files that are written. The text itself always has line feeds. */
  defaultEOL?: "LF" | "CRLF";
  trimAutoWhitespace?: boolean;
}

/** What an editor shows, and how it was left. */
export interface EditorState {
  readonly model: EditorModel;
  /** Caret, selections and scroll position. */
  viewState: editor.ICodeEditorViewState | null;
  options: EditorModelOptions;
}

const modelOptions = {
  tabSize: 4,
  indentSize: 4,
  insertSpaces: true,
  trimAutoWhitespace: true,
};

/** Languages that consist of blocks in other ones. */
export const mixedLanguage = "vyr";

export function createEditorState(
  text: string,
  language: string,
  options?: Omit<ContextsOptions, "language">,
  editorMode = EditorMode.Standard,
): EditorState {
  const { languages } = options ?? {};
  const content = languages ? divideText(text, languages) : { text, blocks: undefined };
  const model: EditorModel = monaco.editor.createModel(content.text, language);
  model.setEOL(monaco.editor.EndOfLineSequence.LF);
  model.updateOptions(modelOptions);
  model.editorMode = editorMode;
  if (options) {
    const { blocks } = content;
    const all = { checkScript, ...options, language, blocks };
    model.executionContexts = new ExecutionContexts(model, all);
  }
  const state: EditorState = { model, viewState: null, options: { ...modelOptions } };
  model.onDidChangeOptions(() => {
    const { indentSize, insertSpaces, tabSize, trimAutoWhitespace } = model.getOptions();
    Object.assign(state.options, { indentSize, insertSpaces, tabSize, trimAutoWhitespace });
  });
  return state;
}

export function disposeEditorState({ model }: EditorState): void {
  // Answers that are still on their way must find no list.
  model.executionContexts?.dispose();
  model.dispose();
}
