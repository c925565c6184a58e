/** What the service asks of somebody who says they know the password. */
export interface Challenge {
  nonce: string;
  iterations: number;
  /** Its bytes. */
  salt: number[];
}

const utf8 = (text: string) => new TextEncoder().encode(text);

/** Ten random bytes in hexadecimal. */
export function newNonce(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(10));
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, "0")).join("");
}

/** The message is all that both sides have told each other. */
export async function clientProof(
  password: string,
  { iterations, salt }: Challenge,
  message: string,
): Promise<number[]> {
  const typed = await crypto.subtle.importKey("raw", utf8(password), "PBKDF2", false, [
    "deriveBits",
  ]);
  const rule = { name: "PBKDF2", hash: "SHA-256", salt: new Uint8Array(salt), iterations };
  const clientKey = await signed(await crypto.subtle.deriveBits(rule, typed, 256), "Client Key");
  const storedKey = await crypto.subtle.digest("SHA-256", clientKey);
  const signature = await signed(storedKey, message);
  return Array.from(clientKey, (byte, index) => byte ^ (signature[index] ?? 0));
}

async function signed(secret: ArrayBuffer, text: string): Promise<Uint8Array<ArrayBuffer>> {
  const rule = { name: "HMAC", hash: "SHA-256" };
  const key = await crypto.subtle.importKey("raw", secret, rule, false, ["sign"]);
  return new Uint8Array(await crypto.subtle.sign("HMAC", key, utf8(text)));
}
