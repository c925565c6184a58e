import { NamedTurns } from "../../../../protocol/turns";
import { bufferToBase64, nextTask, sleep } from "../../../base";

/** A text as it travels to the host. */
export interface SentText {
  content: string;
  /** Of a long text. */
  encoding?: "gzip";
}

/** The page stands still while a message is copied for the host. */
const longestPlainText = 1_000_000;

/** To pack so many characters takes a few milliseconds. */
const part = 500_000;

/** In milliseconds. */
const longestSending = 10_000;

const sending = new NamedTurns();

/**
 * Sends the texts of a document in the order of the wishes: a short one must not overtake a longer one,
 * which takes a while to read and to pack.
 */
export function sendText(
  documentId: string,
  text: string | Promise<string>,
  send: (text: SentText) => unknown,
): Promise<void> {
  const packed = pack(text);
  // Its failure is told when its turn comes.
  packed.catch(() => {});
  return sending.take([documentId], async () => void send(await packed));
}

/** Resolves when the host has all texts that were to be sent, or when one takes too long to be waited for. */
export async function textsAreSent(): Promise<void> {
  await Promise.race([sending.over(), sleep(longestSending)]);
}

/** The page goes on while a long text is packed. */
async function pack(text: string | Promise<string>): Promise<SentText> {
  const content = await text;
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
