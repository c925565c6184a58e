import { readExactly } from "../../../../protocol/exact-json";
import type { ResultColumn } from "../engines/engine";

/** What a session sends of a result at a time. */
export interface Packet {
  columns?: ResultColumn[];
  rows?: unknown[][];
  total_row_count?: number;
  rows_affected?: number;
  execution_time?: number;
}

/** Long whole numbers come as texts, and bytes as texts in base64. */
export function readPacket(json: readonly Uint8Array[]): Packet {
  const text = Buffer.concat(json).toString();
  const packet = parseWithLongNumbers(text) as Packet;
  if (text.includes('{"$bytes":')) packet.rows = packet.rows?.map((row) => row.map(withPlainBytes));
  return packet;
}

const withPlainBytes = (value: unknown) =>
  typeof value === "object" && value !== null ? (value as { $bytes: string }).$bytes : value;

const parseWithLongNumbers = (text: string): unknown =>
  /\d{16}/.test(text)
    ? readExactly(text, (digits) => (/^-?\d{16,}$/.test(digits) ? digits : Number(digits)))
    : JSON.parse(text);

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
