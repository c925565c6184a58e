import { PieceTreeTextBufferBuilder } from "monaco-editor/editor/common/model/pieceTreeTextBuffer/pieceTreeTextBufferBuilder";

/**
 * A text for a new model, together with the places where its lines begin. The editor component would look
 * for them at each single character, and show nothing of a dump until then. To the component's types, it
 * is a text like any other.
 */
export function textBuffer(text: string): string {
  // The component has rules of its own for other line ends and for the mark of an encoding.
  if (text.includes("\r") || text.startsWith("\ufeff")) return text;
  const lineStarts = findLineStarts(text);
  const builder = new PieceTreeTextBufferBuilder();
  builder.chunks.push({ buffer: text, lineStarts });
  builder.lf = lineStarts.length - 1;
  builder.isBasicASCII = /^[\t\n -~]*$/.test(text);
  // Whether it is so, the component then asks of each line that it draws.
  builder.containsRTL = !builder.isBasicASCII;
  builder.containsUnusualLineTerminators = !builder.isBasicASCII;
  return builder.finish() as unknown as string;
}

function findLineStarts(text: string): Uint32Array {
  let starts = new Uint32Array(1000);
  let count = 1;
  for (let end = text.indexOf("\n"); end >= 0; end = text.indexOf("\n", end + 1)) {
    if (count === starts.length) {
      const shorter = starts;
      starts = new Uint32Array(2 * count);
      starts.set(shorter);
    }
    starts[count++] = end + 1;
  }
  return starts.slice(0, count);
}
