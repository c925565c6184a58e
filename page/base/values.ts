/** Small questions about values of any kind. */

/** The message of an error and, line by line, of its causes; any other value as text. */
export function errorText(error: unknown): string {
  const lines: string[] = [];
  const seen = new Set<unknown>();
  for (let next = error; !seen.has(next); ) {
    seen.add(next);
    if (!isError(next)) {
      lines.push(textOf(next));
      break;
    }
    lines.push(next.message);
    if (next.cause === undefined || next.cause === null) break;
    next = next.cause;
  }
  return lines.join("\n");
}

/** Also of a frame, which has a class of its own for them. */
function isError(value: unknown): value is Error {
  return value instanceof Error || Object.prototype.toString.call(value) === "[object Error]";
}

function textOf(value: unknown): string {
  try {
    return String(value);
  } catch {
    return Object.prototype.toString.call(value);
  }
}

/** Whether it has members by name, as what JSON calls an object. */
export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

export function partition<T>(list: readonly T[], matches: (element: T) => boolean): [T[], T[]] {
  const matching: T[] = [];
  const others: T[] = [];
  for (const element of list) (matches(element) ? matching : others).push(element);
  return [matching, others];
}

/**
 * Searches a sorted list. The comparator answers above 0 to go right, below 0 to go left. When
 * nothing is found, the result is minus the place to insert at, minus 1.
 */
export function binarySearch<T>(list: readonly T[], compare: (element: T) => number): number {
  let low = 0;
  let high = list.length - 1;
  while (low <= high) {
    const middle = (low + high) >> 1;
    const direction = compare(list[middle]);
    if (direction === 0) return middle;
    if (direction > 0) low = middle + 1;
    else high = middle - 1;
  }
  return -low - 1;
}

/** The name/value pairs of a record as rows of a list. */
export function matrixToEntries<T>(record?: Record<string, T>): Array<{ key: string; value: T }> {
  return Object.entries(record ?? {}).map(([key, value]) => ({ key, value }));
}

export function connectionFolderKey(connection: { id: number; folderPath: string }): {
  connectionId: number;
  folderPath: string;
} {
  return { connectionId: connection.id, folderPath: connection.folderPath };
}

/** True when the backend asks the user something instead of giving a result. */
export function isShellPromptResult(result: unknown): result is { prompt: string } {
  return typeof result === "object" && result !== null && "prompt" in result;
}

/** A part of an expected value that stands for many values; the symbol's description says which. */
export type Matcher =
  | { symbol: symbol; parameters?: undefined }
  | { symbol: symbol; parameters: string | RegExp }
  | { symbol: symbol; parameters: { list: unknown[]; full: boolean } };

/** Compares two structures, either of which may hold matchers. */
export function deepEqualWithMatchers(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true;
  if (a === undefined || a === null || b === undefined || b === null) return false;
  if (isMatcher(a) || isMatcher(b)) {
    if (isMatcher(a)) return !isMatcher(b) && matches(a, b);
    return matches(b as Matcher, a);
  }
  if (typeof a !== "object" || typeof b !== "object") return false;
  const keys = Object.keys(a);
  return (
    keys.length === Object.keys(b).length &&
    keys.every(
      (key) =>
        Object.hasOwn(b, key) &&
        deepEqualWithMatchers(a[key as keyof typeof a], b[key as keyof typeof b]),
    )
  );
}

const matcherKinds = ["ignore", "regex", "list"];

function isMatcher(value: unknown): value is Matcher {
  if (typeof value !== "object" || value === null || !("symbol" in value)) return false;
  return typeof value.symbol === "symbol" && matcherKinds.includes(value.symbol.description ?? "");
}

function matches({ symbol, parameters }: Matcher, value: unknown): boolean {
  if (symbol.description === "ignore") return true;
  if (parameters === undefined) return false;
  // An expression can come from a frame, where it is of another class.
  if (typeof parameters === "string" || "source" in parameters) {
    return typeof value === "string" && new RegExp(parameters).test(value);
  }
  if (!Array.isArray(value)) return false;
  const { list, full } = parameters;
  return (
    (full ? value.length === list.length : value.length >= list.length) &&
    list.every((element, index) => deepEqualWithMatchers(element, value[index]))
  );
}
