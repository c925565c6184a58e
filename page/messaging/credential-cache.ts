import { appParameters, base64ToBytes, bufferToBase64 } from "../base";

export interface Credentials {
  userName: string;
  password: string;
}

const keyName = "encryptionKey";
const entryName = "creds";

/**
 * Keeps the credentials of the last sign-in for the life of the window, encrypted with a key that
 * is made anew for each window and stands nowhere else.
 */
export class CredentialCache {
  /** Makes the key in the background; a sign-in that comes before it is not kept. */
  async createKey(): Promise<void> {
    if (appParameters.testsRunning || sessionStorage.getItem(keyName)) return;
    const usages: KeyUsage[] = ["encrypt", "decrypt"];
    const key = await crypto.subtle.generateKey({ name: "AES-GCM", length: 256 }, true, usages);
    const bytes = await crypto.subtle.exportKey("raw", key);
    sessionStorage.setItem(keyName, bufferToBase64(bytes));
  }

  get key(): Promise<CryptoKey | undefined> {
    return this.readKey();
  }

  async encrypt(credentials: Credentials): Promise<void> {
    const key = await this.key;
    if (!key) return;
    const iv = crypto.getRandomValues(new Uint8Array(12));
    const text = new TextEncoder().encode(JSON.stringify(credentials));
    const data = await crypto.subtle.encrypt({ name: "AES-GCM", iv }, key, text);
    const entry = { iv: Array.from(iv), data: Array.from(new Uint8Array(data)) };
    sessionStorage.setItem(entryName, JSON.stringify(entry));
  }

  /** Nothing when no credentials are kept, or when the entry was damaged. */
  async decrypt(): Promise<Credentials | undefined> {
    const entry = sessionStorage.getItem(entryName);
    if (!entry) return undefined;
    try {
      const key = await this.key;
      if (!key) return undefined;
      const { iv, data } = JSON.parse(entry) as Record<"iv" | "data", number[]>;
      const algorithm = { name: "AES-GCM", iv: new Uint8Array(iv) };
      const text = await crypto.subtle.decrypt(algorithm, key, new Uint8Array(data));
      return JSON.parse(new TextDecoder().decode(text));
    } catch {
      return undefined;
    }
  }

  clear(): void {
    sessionStorage.removeItem(entryName);
  }

  private async readKey(): Promise<CryptoKey | undefined> {
    const text = sessionStorage.getItem(keyName);
    if (!text) return undefined;
    const usages: KeyUsage[] = ["encrypt", "decrypt"];
    return crypto.subtle.importKey("raw", base64ToBytes(text), "AES-GCM", false, usages);
  }
}
