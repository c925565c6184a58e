import { PieceTreeTextBufferBuilder } from "monaco-editor/editor/common/model/pieceTreeTextBuffer/pieceTreeTextBufferBuilder";
import { expect, it } from "vitest";
import { textBuffer } from "./text-buffer";

interface Buffer {
  getLineCount(): number;
  getLineContent(line: number): string;
  getOffsetAt(line: number, column: number): number;
  getLength(): number;
  mightContainNonBasicASCII(): boolean;
}

function describeText(factory: object) {
  // 1 stands for line feeds.
  const { textBuffer: buffer } = (
    factory as { create(lineEnd: number): { textBuffer: Buffer } }
  ).create(1);
  const lines = Array.from({ length: buffer.getLineCount() }, (_, line) => [
    buffer.getOffsetAt(line + 1, 1),
    buffer.getLineContent(line + 1),
  ]);
  return { lines, length: buffer.getLength(), isPlain: !buffer.mightContainNonBasicASCII() };
}

it.each(["", "\n", "a\n\tb\n\nc", "a\n".repeat(5000), "ü\n🙂", "a\u0001b\n", "שלום\n"])(
  "hands %j to the editor component as this reads it itself",
  (text) => {
    const builder = new PieceTreeTextBufferBuilder();
    builder.acceptChunk(text);
    expect(describeText(textBuffer(text) as unknown as object)).toEqual(
      describeText(builder.finish()),
    );
  },
);
