import { usualLineEnd, withFormerLineEnds } from "./line-ends";

/** What a file has besides its text. It is saved as it was: other programs may rely on it. */
export interface TextFormat {
  hasByteOrderMark: boolean;
  lineEnd: string;
  /** All that was read, where not all lines end alike. */
  mixed?: string;
}

const byteOrderMark = "\ufeff";

/** Throws a TypeError when the bytes are no UTF-8. Lines end with "\n" in the text. */
export function readText(bytes: AllowSharedBufferSource): { text: string; format: TextFormat } {
  const decoder = new TextDecoder("utf-8", { fatal: true, ignoreBOM: true });
  const decoded = decoder.decode(bytes);
  const hasByteOrderMark = decoded.startsWith(byteOrderMark);
  const content = decoded.slice(hasByteOrderMark ? 1 : 0);
  if (!content.includes("\r"))
    return { text: content, format: { hasByteOrderMark, lineEnd: "\n" } };
  const text = content.replaceAll("\r\n", "\n").replaceAll("\r", "\n");
  const lineEnd = /\r\n?|\n/.exec(content)![0];
  if (text.replaceAll("\n", lineEnd) === content)
    return { text, format: { hasByteOrderMark, lineEnd } };
  const format = { hasByteOrderMark, lineEnd: usualLineEnd(content), mixed: content };
  return { text, format };
}

export function writeText(text: string, format?: TextFormat): string {
  if (!format) return text;
  const { hasByteOrderMark, lineEnd, mixed } = format;
  const start = hasByteOrderMark ? byteOrderMark : "";
  return start + (mixed ? withFormerLineEnds(text, mixed) : text.replaceAll("\n", lineEnd));
}
