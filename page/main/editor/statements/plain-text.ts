import type { IMarkdownString } from "monaco-editor";

/** A text for a hover exactly as it is: whatever looks like markup or a link in it is none. */
export function plainText(text: string): IMarkdownString {
  const escaped = text.replace(/[!-/:-@[-`{-~]/g, "\\$&").replaceAll("\n", "  \n");
  return { value: escaped };
}
