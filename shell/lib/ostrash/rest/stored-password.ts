import { createHash, createHmac, pbkdf2, randomBytes, timingSafeEqual } from "node:crypto";
import { promisify } from "node:util";

/** What is kept of a password: enough to check a proof, too little to make one. */
export interface StoredPassword {
  salt: string;
  iterations: number;
  stored_key: string;
}

const iterations = 5000;

export async function storedPassword(password: string): Promise<StoredPassword> {
  const salt = randomBytes(16).toString("base64");
  const key = await keyOf(password, { salt, iterations });
  return { salt, iterations, stored_key: key.toString("base64") };
}

export async function isPassword(password: string, stored: StoredPassword): Promise<boolean> {
  const key = await keyOf(password, stored);
  return timingSafeEqual(key, Buffer.from(stored.stored_key, "base64"));
}

async function keyOf(
  password: string,
  { iterations, salt }: Pick<StoredPassword, "iterations" | "salt">,
): Promise<Buffer> {
  const bytes = Buffer.from(salt, "base64");
  const salted = await promisify(pbkdf2)(password, bytes, iterations, 32, "sha256");
  const clientKey = createHmac("sha256", salted).update("Client Key").digest();
  return createHash("sha256").update(clientKey).digest();
}
