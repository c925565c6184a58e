/** Where the code editor component keeps what all editors share. Its inner parts have no types of their own. */
declare module "monaco-editor/editor/standalone/browser/standaloneServices" {
  export const StandaloneServices: {
    initialize(services: Record<string, object>): void;
    get<Service>(name: { type: Service }): Service;
  };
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

/** What the component makes the text of a model from. */
declare module "monaco-editor/editor/common/model/pieceTreeTextBuffer/pieceTreeTextBufferBuilder" {
  export class PieceTreeTextBufferBuilder {
    chunks: { buffer: string; lineStarts: Uint32Array }[];
    /** How many lines end with a line feed. */
    lf: number;
    isBasicASCII: boolean;
    containsRTL: boolean;
    containsUnusualLineTerminators: boolean;
    acceptChunk(text: string): void;
    finish(): object;
  }
}

declare module "monaco-editor/platform/configuration/common/configuration" {
  export const IConfigurationService: {
    type: { updateValue(key: string, value: unknown): unknown };
  };
}
