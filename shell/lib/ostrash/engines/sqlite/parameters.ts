/**
 * Texts, names, comments, and between them the marks that values take the place of. A doubled quote reads
 * as two pieces side by side: a pattern that knows it would fail on texts of some megabytes. Within a name,
 * "$" is a letter.
 */
const pieces =
  /'[^']*'|"[^"]*"|`[^`]*`|\[[^\]]*\]|--[^\n]*|\/\*[\s\S]*?\*\/|(\?\d*|(?:[:@]|(?<![\w$\u0080-\uffff])\$)[\w$\u0080-\uffff]+)/g;

/**
 * The values of a statement as its parameters want them: those with a number or a name go by that,
 * the others by their order. Numbers and names count from the first value on, as SQLite counts.
 */
export function parametersFor(sql: string, values: unknown[]): unknown[] {
  const places = new Map<string, number>();
  const unnamed: unknown[] = [];
  let last = 0;
  for (const [, mark] of sql.matchAll(pieces)) {
    if (mark === "?") {
      unnamed.push(values[last++]);
    } else if (mark) {
      const name = mark.slice(1);
      const place = places.get(name) ?? (mark.startsWith("?") ? Number(name) : last + 1);
      places.set(name, place);
      last = Math.max(last, place);
    }
  }
  if (last !== values.length) {
    throw new Error(`The statement takes ${last} values, but ${values.length} are given.`);
  }
  const named = [...places].map(([name, place]) => [name, values[place - 1]]);
  return places.size > 0 ? [...unnamed, Object.fromEntries(named)] : unnamed;
}
