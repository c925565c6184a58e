/**
 * Converts bytes to padded base-64 text and back, packing three bytes or four characters into one
 * 24-bit number. Encoding indexes the alphabet; decoding uses the inverse table, filled once on
 * load.
 */
const alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

/** The place of each character code in the alphabet, 0 for all others. */
const positions = new Uint8Array(256);
for (let i = 0; i < alphabet.length; i++) {
  positions[alphabet.charCodeAt(i)] = i;
}

/** Turns bytes into base-64 text and back. */
export const Base64Convert = {
  encode(source: ArrayBuffer | Uint8Array | readonly number[]): string {
    const bytes = source instanceof ArrayBuffer ? new Uint8Array(source) : source;
    const groups: string[] = [];
    for (let i = 0; i < bytes.length; i += 3) {
      // Missing bytes count as 0 and end as "=": [77] gives "TQ==". Array values must lie within 0
      // to 255, or lookups can leave the alphabet.
      const bits = (bytes[i] << 16) | ((bytes[i + 1] ?? 0) << 8) | (bytes[i + 2] ?? 0);
      groups.push(
        alphabet[bits >> 18] +
          alphabet[(bits >> 12) & 63] +
          (i + 1 < bytes.length ? alphabet[(bits >> 6) & 63] : "=") +
          (i + 2 < bytes.length ? alphabet[bits & 63] : "="),
      );
    }

    return groups.join("");
  },

  /** Reads unbroken base-64 text. */
  decode(text?: string | null): ArrayBuffer {
    if (!text) return new ArrayBuffer(0);

    const padding = text.endsWith("==") ? 2 : text.endsWith("=") ? 1 : 0;
    // "TQ==" gives 4 * 0.75 - 2 = 1 byte.
    const bytes = new Uint8Array(Math.round(text.length * 0.75) - padding);
    const valueAt = (index: number) => positions[text.charCodeAt(index)] ?? 0;
    for (let i = 0, target = 0; i < text.length; i += 4) {
      const bits =
        (valueAt(i) << 18) | (valueAt(i + 1) << 12) | (valueAt(i + 2) << 6) | valueAt(i + 3);
      // The array keeps the low 8 bits and ignores writes past its end, which drops the padding's
      // bytes.
      bytes[target++] = bits >> 16;
      bytes[target++] = bits >> 8;
      bytes[target++] = bits;
    }

    return bytes.buffer;
  },
};
