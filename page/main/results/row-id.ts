/** Tells a row from the others of its result: by its key, or by a mark of its own until the table has it. */
export type RowId = string;

/** The values are those of the key, in column order. */
export function rowId(values: readonly unknown[]): RowId {
  return values.map(keyText).join("\0");
}

function keyText(value: unknown): string {
  if (value === null) return "\x01";
  return value instanceof ArrayBuffer ? digest(value) : String(value);
}

const digests = new WeakMap<ArrayBuffer, string>();

/** A photo is as long as a book, and in a table without keys, two can begin alike. */
function digest(bytes: ArrayBuffer): string {
  const known = digests.get(bytes);
  if (known !== undefined) return known;
  let hash = 0;
  // By less than 256, short ones would be alike that differ in two bytes.
  for (const byte of new Uint8Array(bytes)) hash = (Math.imul(hash, 16_777_619) + byte) | 0;
  const text = `${bytes.byteLength} ${hash}`;
  digests.set(bytes, text);
  return text;
}
