/** Finds the server's text about a syntax error; group 3 is the line number. */
export const syntaxErrorPattern =
  /(You have an error in your SQL syntax; check the manual that corresponds to your Ostra server version for the right syntax to use near '(.*)' at line )(\d+)/s;

/** Columns are told apart without regard to letter case. */
export function columnNameKey(name: string): string {
  return name.toLowerCase();
}

export interface TextRange {
  startLineNumber: number;
  startColumn: number;
  endLineNumber: number;
  endColumn: number;
}

const maxStackTraceLines = 50;

/**
 * Moves the stack trace of a routine from the lines of the routine to those of the editor. The
 * lines read "file:line:column-column" or "file:line-line:column-column"; others, like those of the
 * server's own modules, stay as they are. The range is that of the last line moved.
 */
export function shiftQELStacktraceLineNumbers(
  trace: string | undefined | null,
  lineOffset: number,
): { message: string; range?: TextRange } | undefined {
  if (!trace) return undefined;
  let range: TextRange | undefined;
  const lines = trace
    .split(/\r?\n/)
    .filter((line) => line !== "")
    .slice(0, maxStackTraceLines)
    .map((line) => {
      const match = /^([^:]*):(\d+)(?:-(\d+))?:(\d+)-(\d+)(?=:|$)(.*)$/.exec(line);
      if (!match || /\/ostra\/(sql|ml)/.test(line)) return line;
      const [, file, first, last, startColumn, endColumn, rest] = match;
      const startLineNumber = Number(first) + lineOffset;
      const endLineNumber = Number(last ?? first) + lineOffset;
      range = {
        startLineNumber,
        startColumn: Number(startColumn),
        endLineNumber,
        endColumn: Number(endColumn),
      };
      const lineText = last ? `${startLineNumber}-${endLineNumber}` : startLineNumber;
      return `${file}:${lineText}:${startColumn}-${endColumn}${rest}`;
    });
  return { message: `Exception Stack Trace: \n${lines.join("\n")}`.trim(), range };
}
