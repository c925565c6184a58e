const anyLineEnd = /\r\n?|\n/g;

/** That of most lines. */
export function usualLineEnd(content: string): string {
  const counts = new Map([["\n", 0]]);
  for (const [end] of content.matchAll(anyLineEnd)) counts.set(end, (counts.get(end) ?? 0) + 1);
  return [...counts].reduce((most, each) => (each[1] > most[1] ? each : most))[0];
}

/**
 * Ends each line of a text as it ended before, where the line ends were mixed: those within quotes are data.
 * New lines end like the one above them.
 */
export function withFormerLineEnds(text: string, former: string): string {
  const lines = text.split("\n");
  const ends = former.match(anyLineEnd) ?? [];
  const sources = formerLines(lines, former.split(anyLineEnd));
  let end = usualLineEnd(former);
  const ended = lines.map((line, index) => {
    end = ends[sources[index]] ?? end;
    return index < lines.length - 1 ? line + end : line;
  });
  return ended.join("");
}

/** By line, the number of the former line that it is or has taken the place of, or -1 for a new one. */
function formerLines(lines: readonly string[], former: readonly string[]): number[] {
  const places = new Map<string, number[]>();
  for (const [place, line] of former.entries()) {
    const known = places.get(line);
    if (known) known.push(place);
    else places.set(line, [place]);
  }
  let next = 0;
  const found = lines.map((line) => {
    if (former[next] !== line) {
      const known = places.get(line);
      if (!known) return -1;
      next = firstFrom(known, next);
    }
    return next++;
  });
  const taken = new Set(found);
  let free = 0;
  return found.map((place) => {
    const own = place < 0 && !taken.has(free) ? free : place;
    if (own >= 0) free = own + 1;
    return own;
  });
}

/** The first of ascending numbers that is not smaller than another one, or else the last. */
function firstFrom(numbers: readonly number[], least: number): number {
  let [low, high] = [0, numbers.length - 1];
  while (low < high) {
    const middle = (low + high) >> 1;
    if (numbers[middle] < least) low = middle + 1;
    else high = middle;
  }
  return numbers[low];
}
