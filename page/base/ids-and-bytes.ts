/** Ids, and bytes as texts. */

import { base64ToBytes, bufferToBase64 } from "../../protocol/exact-json";

export { base64ToBytes, bufferToBase64 };

/** A new version-4 UUID. */
export function uuid(): string {
  // Missing where the page comes by a plain address.
  if (crypto.randomUUID as unknown) return crypto.randomUUID();
  const bytes = crypto.getRandomValues(new Uint8Array(16));
  bytes[6] = (bytes[6] & 0x0f) | 0x40;
  bytes[8] = (bytes[8] & 0x3f) | 0x80;
  return bytesToHex(bytes).replace(/^(.{8})(.{4})(.{4})(.{4})/, "$1-$2-$3-$4-");
}

/** The 16 bytes of a new UUID, as the backend stores ids. */
export function uuidBinary16(): string {
  return hexToBase64(uuid().replaceAll("-", ""));
}

/** Shows bytes or their Base64 text as "0x…"; with a limit only so many digits of it. */
export function base64ToHex(source: unknown, maxLength?: number): string {
  // No more than is shown, and one byte to tell that there are others.
  const needed = maxLength === undefined ? undefined : Math.ceil((maxLength + 1) / 6) * 3;
  let hex: string;
  if (source instanceof ArrayBuffer) {
    hex = bytesToHex(new Uint8Array(source).subarray(0, needed));
  } else {
    if (typeof source !== "string") return "<invalid>";
    try {
      hex = bytesToHex(base64ToBytes(source.slice(0, needed && (needed / 3) * 4)));
    } catch {
      return "<invalid>";
    }
  }
  if (maxLength === undefined || hex.length <= maxLength) return `0x${hex}`;
  return `0x${hex.slice(0, maxLength)}…`;
}

export function hexToBase64(hex: string): string {
  const digits = hex.replace(/^0x/i, "");
  const bytes = new Uint8Array(Math.ceil(digits.length / 2));
  for (let i = 0; i < bytes.length; i++) {
    bytes[i] = Number.parseInt(digits.slice(i * 2, i * 2 + 2), 16);
  }
  return bufferToBase64(bytes);
}

function bytesToHex(bytes: Uint8Array): string {
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, "0")).join("");
}
