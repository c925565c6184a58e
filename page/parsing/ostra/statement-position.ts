/**
 * The index of the statement that holds a character offset, or -1 when there is none. An offset
 * between two statements belongs to the former; with `checkEnd` it belongs to the next one.
 */
export function statementIndexFromPosition(
  offset: number,
  statements: readonly { start: number; length: number }[],
  checkEnd: boolean,
): number {
  let index = 0;
  let end = statements.length;
  while (index < end) {
    const middle = (index + end) >> 1;
    const { start, length } = statements[middle];
    if (start + length < offset) index = middle + 1;
    else end = middle;
  }
  if (checkEnd) return index < statements.length ? index : -1;
  const holds = statements[index]?.start <= offset;
  return holds ? index : Math.max(index - 1, statements.length > 0 ? 0 : -1);
}
