import type { ScopedToken } from "../../../parsing/common/language-service";

/** A stretch of one line in one colour. Lines and columns count from 0. */
export interface LineToken {
  line: number;
  column: number;
  length: number;
  /** A scope, as "string.quoted.single". */
  type: string;
}

/** Cuts tokens at the ends of lines. They come in the order of the text, which begins in line 0. */
export function tokenLines(text: string, tokens: readonly ScopedToken[]): LineToken[] {
  const found: LineToken[] = [];
  let line = 0;
  let lineStart = 0;
  let lineEnd = text.indexOf("\n");
  for (const { length, offset, type } of tokens) {
    let start = offset;
    const end = offset + length;
    for (;;) {
      const hasMore = lineEnd >= 0 && lineEnd < end;
      const stop = hasMore ? lineEnd : end;
      if (stop > start) found.push({ line, column: start - lineStart, length: stop - start, type });
      if (!hasMore) break;
      line++;
      lineStart = lineEnd + 1;
      lineEnd = text.indexOf("\n", lineStart);
      start = Math.max(start, lineStart);
    }
  }
  return found;
}
