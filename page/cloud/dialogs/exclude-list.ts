/**
 * Whether some of its lines hold nothing but quoted names, each with a comma behind it; the last one needs
 * none. A name can hold quotes itself, so what ends it is known from what follows: the text is read from
 * its end.
 */
export function isExcludeList(text: string): boolean {
  const list = `${text},`;
  const startsNames = new Set<number>();
  /** A quote further on in the line can end a name. */
  let canEnd = false;
  for (let position = list.length - 1; position >= 0; position--) {
    if (list[position] === "\n") canEnd = false;
    if (list[position] !== '"') continue;
    if (canEnd) startsNames.add(position);
    const comma = skipSpace(list, position + 1);
    if (list[comma] !== ",") continue;
    const next = skipSpace(list, comma + 1);
    const isLastInLine = next === list.length || list.slice(comma, next).includes("\n");
    canEnd ||= isLastInLine || startsNames.has(next);
  }
  return (
    startsNames.has(0) ||
    Array.from(list.matchAll(/\n/g)).some(
      ({ index }) => list[index + 1] === "\n" || startsNames.has(index + 1),
    ) ||
    list.startsWith("\n")
  );
}

function skipSpace(text: string, from: number): number {
  let position = from;
  while (position < text.length && /\s/.test(text[position])) position++;
  return position;
}
