import { NamedTurns } from "../../../../protocol/turns";
import { sleep } from "../../../base";

/** In milliseconds. */
const longestSending = 10_000;

const sending = new NamedTurns();

/**
 * Sends the texts of a document in the order of the wishes: a short one must not overtake a longer one,
 * which takes a while to write.
 */
export function sendText(
  documentId: string,
  text: string | Promise<string>,
  send: (content: string) => unknown,
): Promise<void> {
  const content = Promise.resolve(text);
  // Its failure is told when its turn comes.
  content.catch(() => {});
  return sending.take([documentId], async () => void send(await content));
}

/** Resolves when the host has all texts that were to be sent, or when one takes too long to be waited for. */
export async function textsAreSent(): Promise<void> {
  await Promise.race([sending.over(), sleep(longestSending)]);
}

/**
 * Resolves when nothing is being saved any more, whether that has succeeded or not. A folder of a network that
 * is down may never answer: then it is not waited for.
 */
export async function textsAreWritten(): Promise<void> {
  await textsAreSent();
  const written = globalThis.window?.hostBridge?.filesAreWritten();
  await Promise.race([written, sleep(longestSending)]);
}
