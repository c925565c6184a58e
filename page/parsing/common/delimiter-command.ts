const command = /delimiter [ \t]*(\S+)(?=[ \t]*(?:\r?\n|$))/iy;

/**
 * Reads the DELIMITER command at a position of a text, if one begins there: the new delimiter, and
 * where the command ends. The word is a command only when exactly one other follows on its line,
 * since a column may bear its name. The caller knows whether it is the first word there.
 */
export function delimiterCommandAt(
  sql: string,
  position: number,
): { delimiter: string; end: number } | undefined {
  command.lastIndex = position;
  const delimiter = command.exec(sql)?.[1];
  return delimiter ? { delimiter, end: command.lastIndex } : undefined;
}
