import { nextTask } from "../../../base/waiting";
import { usualLineEnd, withFormerLineEnds } from "./line-ends";

/** What a file has besides its text. It is saved as it was: other programs may rely on it. */
export interface TextFormat {
  /** Mostly one or none. Programs that put one before every text have left two. */
  byteOrderMarks?: string;
  lineEnd: string;
  /** All that was read, where not all lines end alike. */
  mixed?: string;
}

/** So many bytes are read in a few milliseconds. */
const part = 4_000_000;

/**
 * Rejects with a TypeError when the bytes are no UTF-8. Lines end with "\n" in the text. The page goes on
 * while a dump is read.
 */
export async function readText(
  file: Uint8Array | ArrayBuffer,
  partLength = part,
): Promise<{ text: string; format: TextFormat }> {
  const bytes = file instanceof ArrayBuffer ? new Uint8Array(file) : file;
  const decoder = new TextDecoder("utf-8", { fatal: true, ignoreBOM: true });
  const texts: string[] = [];
  let lineEnd: string | undefined;
  let isMixed = false;
  let rest = "";
  for (let start = 0, isLast = false; !isLast; start += partLength) {
    isLast = start + partLength >= bytes.length;
    const bytesOfPart = bytes.subarray(start, start + partLength);
    const decoded = rest + decoder.decode(bytesOfPart, { stream: !isLast });
    // The two signs of a line end must stay together.
    rest = !isLast && decoded.endsWith("\r") ? "\r" : "";
    const content = decoded.slice(0, decoded.length - rest.length);
    const text = content.includes("\r")
      ? content.replaceAll("\r\n", "\n").replaceAll("\r", "\n")
      : content;
    lineEnd ??= /\r\n?|\n/.exec(content)?.[0];
    isMixed ||= withLineEnd(text, lineEnd) !== content;
    texts.push(text);
    if (!isLast) await nextTask();
  }
  const whole = texts.join("");
  const [byteOrderMarks] = /^\ufeff*/.exec(whole)!;
  const text = whole.slice(byteOrderMarks.length);
  if (!isMixed) return { text, format: { byteOrderMarks, lineEnd: lineEnd ?? "\n" } };
  const mixed = new TextDecoder("utf-8", { ignoreBOM: true })
    .decode(bytes)
    .slice(byteOrderMarks.length);
  return { text, format: { byteOrderMarks, lineEnd: usualLineEnd(mixed), mixed } };
}

export function writeText(text: string, format?: TextFormat): string {
  if (!format) return text;
  const { byteOrderMarks = "", lineEnd, mixed } = format;
  return byteOrderMarks + (mixed ? withFormerLineEnds(text, mixed) : withLineEnd(text, lineEnd));
}

function withLineEnd(text: string, lineEnd = "\n"): string {
  return lineEnd === "\n" ? text : text.replaceAll("\n", lineEnd);
}
