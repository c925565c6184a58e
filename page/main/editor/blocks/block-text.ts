import type { editor, IPosition, IRange } from "monaco-editor";

/** What blocks use of the text that they lie in, so that they can be tested without a browser. */
export type BlockText = Pick<
  editor.ITextModel,
  | "deltaDecorations"
  | "getDecorationRange"
  | "getLineContent"
  | "getLineCount"
  | "getLineMaxColumn"
  | "getOffsetAt"
  | "getPositionAt"
  | "getValueInRange"
  | "isDisposed"
>;

/** A part of a block's text, by offsets. */
export interface Span {
  start: number;
  length: number;
}

/** Some lines of a text as a text of their own, which begins at offset 0 and in line 1. */
export class BlockLines {
  constructor(
    readonly text: BlockText,
    public startLine: number,
    public endLine: number,
  ) {}

  get code(): string {
    return this.read(0, this.codeLength);
  }

  get codeLength(): number {
    const { endLine } = this;
    const column = this.text.getLineMaxColumn(endLine);
    return this.text.getOffsetAt({ lineNumber: endLine, column }) - this.codeOffset;
  }

  /** Where the block begins in the whole text. */
  get codeOffset(): number {
    return this.text.getOffsetAt({ lineNumber: this.startLine, column: 1 });
  }

  /** In the whole text. */
  get fullRange(): IRange {
    const { endLine, startLine } = this;
    const endColumn = this.text.getLineMaxColumn(endLine);
    return { startLineNumber: startLine, startColumn: 1, endLineNumber: endLine, endColumn };
  }

  read(from: number, to: number): string {
    // 1 stands for line feeds, which offsets count with.
    return this.text.getValueInRange(this.fromLocal({ start: from, length: to - from }), 1);
  }

  /** A part of the block as a range of the whole text. */
  fromLocal({ length, start }: Span): IRange {
    const first = this.codeOffset + start;
    const from = this.text.getPositionAt(first);
    const to = length === 0 ? from : this.text.getPositionAt(first + length);
    return {
      startLineNumber: from.lineNumber,
      startColumn: from.column,
      endLineNumber: to.lineNumber,
      endColumn: to.column,
    };
  }

  /** A position of the whole text as one of the block. */
  toLocal({ column, lineNumber }: IPosition): IPosition {
    return { lineNumber: lineNumber - this.startLine + 1, column };
  }

  getOffsetAt({ column, lineNumber }: IPosition): number {
    const position = { lineNumber: lineNumber + this.startLine - 1, column };
    const offset = this.text.getOffsetAt(position) - this.codeOffset;
    return Math.max(0, Math.min(offset, this.codeLength));
  }

  getPositionAt(offset: number): IPosition {
    return this.toLocal(this.text.getPositionAt(this.codeOffset + offset));
  }
}
