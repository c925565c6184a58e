import type { editor } from "monaco-editor";
import { sleep } from "../../base/waiting";
import { longText } from "./long-texts";

/** To copy so many characters takes a few milliseconds. */
const part = 2_000_000;

/**
 * Copies a long text as it is now, while the user types on. All of it at once would hold up the page. Of a
 * short one there is none: that is read in no time.
 */
export async function copyLongText(
  model: editor.ITextModel,
  partLength = part,
): Promise<Blob | undefined> {
  if (model.getValueLength() <= Math.min(longText, partLength)) return undefined;
  const snapshot = model.createSnapshot();
  const parts: Blob[] = [];
  let text = "";
  for (let piece = snapshot.read(); piece !== null; piece = snapshot.read()) {
    for (let start = 0; start < piece.length; start += partLength) {
      text += piece.slice(start, start + partLength);
      if (text.length < partLength) continue;
      // The halves of a letter must stay together.
      const end = /[\ud800-\udbff]$/.test(text.slice(-1)) ? text.length - 1 : text.length;
      parts.push(new Blob([text.slice(0, end)]));
      text = text.slice(end);
      await sleep(0);
    }
  }
  return new Blob([...parts, text]);
}
