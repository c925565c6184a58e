/** Where the code editor component keeps what all editors share. Its inner parts have no types of their own. */
declare module "monaco-editor/editor/standalone/browser/standaloneServices" {
  export const StandaloneServices: { initialize(services: Record<string, object>): void };
}

/** How the component tells the browser, and input methods, of its text. */
declare module "monaco-editor/editor/browser/controller/editContext/native/nativeEditContext" {
  import type { editor, Position, Selection } from "monaco-editor";

  interface EditContextState {
    text: string;
    selectionStartOffset: number;
    selectionEndOffset: number;
    editContextPrimarySelection: Selection;
  }

  export class NativeEditContext {
    _context: { viewModel: { model: editor.ITextModel } };
    _editContext: EventTarget;
    _primarySelection: Selection;
    _getNewEditContextState(): EditContextState | undefined;
    _editContextStartPosition(): Position;
  }
}
