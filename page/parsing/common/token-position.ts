import type { BufferedTokenStream, Token } from "antlr4ng";

/**
 * The token under an offset: the last one that starts at or before it. At the end of the text that
 * is the token before the end-of-input token.
 */
export function tokenFromPosition(stream: BufferedTokenStream, offset: number): Token | undefined {
  const tokens = stream.getTokens();
  let low = 0;
  let high = tokens.length - 1;
  while (low < high) {
    const middle = Math.ceil((low + high) / 2);
    if (tokens[middle].start > offset) high = middle - 1;
    else low = middle;
  }
  return low < tokens.length - 1 ? tokens[low] : tokens[low - 1];
}
