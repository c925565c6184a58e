/** The next place of a text from a position on, whatever its case; after the last comes the first. */
export function findText(text: string, query: string, from: number): number {
  const searched = toLowerCase(text);
  const wanted = toLowerCase(query);
  const next = searched.indexOf(wanted, from);
  return next < 0 && from > 0 ? searched.indexOf(wanted) : next;
}

/** Keeps every character at its position: few become longer in lower case, and these stay. */
function toLowerCase(text: string): string {
  const lower = text.toLocaleLowerCase();
  if (lower.length === text.length) return lower;
  return text.replace(/[A-Z]|\P{ASCII}/gu, (character) => {
    const small = character.toLocaleLowerCase();
    return small.length === character.length ? small : character;
  });
}
