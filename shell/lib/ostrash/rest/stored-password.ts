import { createHash, createHmac, pbkdf2, randomBytes } from "node:crypto";
import { promisify } from "node:util";

/** What is kept of a password: enough to check a proof, too little to make one. */
export interface StoredPassword {
  salt: string;
  iterations: number;
  stored_key: string;
}

const iterations = 5000;

export async function storedPassword(password: string): Promise<StoredPassword> {
  const salt = randomBytes(16);
  const salted = await promisify(pbkdf2)(password, salt, iterations, 32, "sha256");
  const clientKey = createHmac("sha256", salted).update("Client Key").digest();
  const storedKey = createHash("sha256").update(clientKey).digest();
  return { salt: salt.toString("base64"), iterations, stored_key: storedKey.toString("base64") };
}
