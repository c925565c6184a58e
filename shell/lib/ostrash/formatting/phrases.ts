import type { Token } from "./tokens";
import { reservedWords } from "./words";

/**
 * Finds words by their company, a phrase to a line. A sign stands for itself, a quote for any text, 0 for
 * any number, ";" for the end of the statement, and "*" for any name or text.
 */
export function findPhrases(text: string): (tokens: Token[], index: number) => boolean {
  const phrases = text
    .trim()
    .split("\n")
    .map((line) =>
      line
        .trim()
        .split(" ")
        .map((part) => part.split("|")),
    );
  /** By each of their words, with its place. */
  const phrasesWith = new Map<string, [phrase: string[][], place: number][]>();
  for (const phrase of phrases) {
    for (const [place, word] of phrase.flatMap((part, i) =>
      part.map((word) => [i, word] as const),
    )) {
      phrasesWith.set(word, [...(phrasesWith.get(word) ?? []), [phrase, place]]);
    }
  }
  return (tokens, index) =>
    (phrasesWith.get(tokens[index].word) ?? []).some(([phrase, place]) => {
      const start = index - place;
      return (
        tokens[start - 1]?.kind !== "dot" &&
        phrase.every((part, i) => isPart(part, tokens[start + i]))
      );
    });
}

function isPart(part: string[], token: Token | undefined): boolean {
  if (!token || token.kind === "semicolon") return part.includes(";");
  if (token.kind === "string") return part.includes("'") || part.includes("*");
  if (token.kind === "number") return part.includes("0");
  const canBeName =
    token.kind === "quotedName" || (token.kind === "word" && !reservedWords.has(token.word));
  return part.includes(token.word) || (part[0] === "*" && canBeName);
}
