const command = /delimiter [ \t]*(\S+)/iy;
const restOfLine = /[ \t]*(?:\r?\n|$)/y;

/**
 * Reads the DELIMITER command at a position of a text, if one begins there: the new delimiter, and
 * where the command ends. No statement begins with this word. Behind the beginning of one a column may
 * bear its name: there it is a command only as the first word of its line, with one other behind it.
 */
export function delimiterCommandAt(
  sql: string,
  position: number,
  isInStatement = false,
): { delimiter: string; end: number } | undefined {
  command.lastIndex = position;
  const delimiter = command.exec(sql)?.[1];
  if (!delimiter) return undefined;
  const end = command.lastIndex;
  if (isInStatement) {
    restOfLine.lastIndex = end;
    const lineStart = sql.lastIndexOf("\n", position - 1) + 1;
    if (sql.slice(lineStart, position).trim() !== "" || !restOfLine.test(sql)) return undefined;
  }
  return { delimiter, end };
}
