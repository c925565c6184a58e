import { bufferToBase64, nextTask } from "../../../base";

/** The page stands still while a message is copied for the host. */
const longestPlainText = 1_000_000;

/** To pack so many characters takes a few milliseconds. */
const part = 500_000;

/** A text as it travels to the host. The page goes on while a long one is packed. */
export async function packedText(content: string): Promise<{ content: string; encoding?: "gzip" }> {
  if (content.length <= longestPlainText) return { content };
  const { readable, writable } = new TextEncoderStream();
  const packed = new Response(readable.pipeThrough(new CompressionStream("gzip"))).arrayBuffer();
  const writer = writable.getWriter();
  for (let start = 0; start < content.length; start += part) {
    await writer.write(content.slice(start, start + part));
    await nextTask();
  }
  await writer.close();
  return { content: bufferToBase64(await packed), encoding: "gzip" };
}
