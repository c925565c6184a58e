/** No name is longer. */
const longestName = 1000;
const nameAtEnd = /[\p{L}\p{N}_$@]*$/u;

/** The column from which on an accepted suggestion replaces what stands before the caret. */
export function replacedColumn(line: string, caretColumn: number): number {
  const before = line.slice(Math.max(caretColumn - 1 - longestName, 0), caretColumn - 1);
  return caretColumn - nameAtEnd.exec(before)![0].length;
}
