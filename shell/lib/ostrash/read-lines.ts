/**
 * Hands on each line of a stream. Only a line feed ends a line: Node's own reader also takes other
 * separators for one, which a JSON text may hold as they are.
 */
export function readLines(
  stream: NodeJS.ReadableStream,
  onLine: (line: string) => void,
  onEnd: () => void = () => {},
): void {
  let pieces: string[] = [];
  stream.setEncoding("utf8");
  stream.on("data", (text: string) => {
    const lines = text.split("\n");
    for (const line of lines.slice(0, -1)) {
      pieces.push(line);
      const whole = pieces.join("");
      pieces = [];
      onLine(whole);
    }
    pieces.push(lines[lines.length - 1]);
  });
  stream.on("end", onEnd);
}
