import type { ResultColumn } from "../engines/engine";

/** What a session sends of a result at a time. */
export interface Packet {
  columns?: ResultColumn[];
  rows?: unknown[][];
  total_row_count?: number;
  rows_affected?: number;
  execution_time?: number;
}

/**
 * Numbers of so many digits would lose some: they stay texts. Texts themselves are passed over, in pieces
 * that end at each backslash: a pattern for the whole would fail on those of some megabytes.
 */
const longNumber = /(?:"|\\.)[^"\\]*"?|(?<![\d.])-?\d{16,}(?![\d.eE])/g;

export function readPacket(json: readonly Uint8Array[]): Packet {
  return parseWithLongNumbers(Buffer.concat(json).toString()) as Packet;
}

export function parseWithLongNumbers(text: string): unknown {
  return JSON.parse(
    text.replace(longNumber, (found) => (/^["\\]/.test(found) ? found : `"${found}"`)),
  );
}

/** A record can hold a name once. */
export function uniqueNames(names: readonly string[]): string[] {
  const taken = new Set<string>();
  return names.map((name) => {
    let unique = name;
    for (let number = 2; taken.has(unique); number++) unique = `${name} (${number})`;
    taken.add(unique);
    return unique;
  });
}
