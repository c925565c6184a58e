const nameAtEnd = /[\p{L}\p{N}_$@]*$/u;

/** The column from which on an accepted suggestion replaces what stands before the caret. */
export function replacedColumn(line: string, caretColumn: number): number {
  return caretColumn - nameAtEnd.exec(line.slice(0, caretColumn - 1))![0].length;
}
