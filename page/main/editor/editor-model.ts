import type { editor } from "monaco-editor";
import { editorModelOptions } from "../../app/documents/workspace-ids";
import { EditorMode } from "../../base/ui-enums";
import { type ContextsOptions, ExecutionContexts } from "./blocks/execution-contexts";
import { monaco } from "./monaco";
import { setUpEditor } from "./setup/editor-setup";

setUpEditor();

/** The text of a document, with its blocks. It lives as long as the document, shown or not. */
export interface EditorModel extends editor.ITextModel {
  /** None in plain texts, which nobody runs. */
  executionContexts?: ExecutionContexts;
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

/** Languages that consist of blocks in other ones. */
export const mixedLanguage = "vyr";

export function createEditorState(
  text: string,
  language: string,
  blocks?: Omit<ContextsOptions, "language">,
  editorMode = EditorMode.Standard,
): EditorState {
  const model: EditorModel = monaco.editor.createModel(text, language);
  model.setEOL(monaco.editor.EndOfLineSequence.LF);
  model.updateOptions(editorModelOptions);
  model.editorMode = editorMode;
  if (blocks) model.executionContexts = new ExecutionContexts(model, { ...blocks, language });
  return { model, viewState: null, options: { ...editorModelOptions } };
}

export function disposeEditorState({ model }: EditorState): void {
  // Answers that are still on their way must find no list.
  model.executionContexts?.dispose();
  model.dispose();
}
