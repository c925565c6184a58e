/** What a file has besides its text. It is saved as it was: other programs may rely on it. */
export interface TextFormat {
  hasByteOrderMark: boolean;
  lineEnd: string;
}

const byteOrderMark = "\ufeff";

/** Throws a TypeError when the bytes are no UTF-8. Lines end with "\n" in the text. */
export function readText(bytes: AllowSharedBufferSource): { text: string; format: TextFormat } {
  const decoder = new TextDecoder("utf-8", { fatal: true, ignoreBOM: true });
  const content = decoder.decode(bytes);
  const hasByteOrderMark = content.startsWith(byteOrderMark);
  return {
    text: content.slice(hasByteOrderMark ? 1 : 0).replaceAll("\r\n", "\n"),
    format: { hasByteOrderMark, lineEnd: /\r?\n/.exec(content)?.[0] ?? "\n" },
  };
}

export function writeText(text: string, format?: TextFormat): string {
  if (!format) return text;
  const start = format.hasByteOrderMark ? byteOrderMark : "";
  return start + text.replaceAll("\n", format.lineEnd);
}
