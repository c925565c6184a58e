/** Where the code editor component keeps what all editors share. Its inner parts have no types of their own. */
declare module "monaco-editor/editor/standalone/browser/standaloneServices" {
  export const StandaloneServices: {
    initialize(services: Record<string, object>): void;
    get<Service>(name: { type: Service }): Service;
  };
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
