import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import { existsSync, readFileSync, renameSync } from "node:fs";
import { writeWhole } from "../files";
import { keyFile, type StoreDatabase } from "./store";

const keyLength = 32;
const nonceLength = 12;
const tagLength = 16;

/** Passwords of accounts, encrypted with a key in a file that only the user can read. */
export class Credentials {
  private readonly key: Buffer;

  constructor(
    private readonly database: StoreDatabase,
    folder: string,
  ) {
    // Another backend that starts at the same moment waits, and finds the same key.
    this.key = database.transaction(keyIn).immediate(keyFile(folder));
  }

  set(userId: number, url: string, password: string): void {
    this.database
      .prepare("insert or replace into credentials (user_id, url, secret) values (?, ?, ?)")
      .run(userId, url, this.encrypt(url, password));
  }

  get(userId: number, url: string): string | undefined {
    const secret = this.database
      .prepare("select secret from credentials where user_id = ? and url = ?")
      .pluck()
      .get(userId, url) as Buffer | undefined;
    return secret && this.decrypt(url, secret);
  }

  remove(userId: number, url: string): void {
    this.database.prepare("delete from credentials where user_id = ? and url = ?").run(userId, url);
  }

  urls(userId: number): string[] {
    return this.database
      .prepare("select url from credentials where user_id = ? order by url")
      .pluck()
      .all(userId) as string[];
  }

  /** The password of an account that the client itself works with, whoever has made it. */
  shared(url: string): string | undefined {
    return this.holders(url)
      .map((userId) => this.get(userId, url))
      .find((password) => password !== undefined);
  }

  /** A new password of such an account. Nobody goes on with the former one. */
  share(userId: number, url: string, password: string): void {
    for (const holder of new Set([userId, ...this.holders(url)])) this.set(holder, url, password);
  }

  unshare(url: string): void {
    for (const holder of this.holders(url)) this.remove(holder, url);
  }

  /** The users with whose credentials something lies under this name. */
  private holders(url: string): number[] {
    const sql = "select user_id from credentials where url = ? order by user_id";
    return this.database.prepare(sql).pluck().all(url) as number[];
  }

  /** Keeps what must not lie in a connection's record. The account's password is found by its address alone. */
  keep(userId: number, url: string, secrets: ReadonlyMap<string, string>): void {
    for (const [name, secret] of secrets) {
      this.set(userId, name === "password" ? url : `${url}#${name}`, secret);
    }
  }

  /** Forgets the password of an account, and all that was kept beside it. */
  forget(userId: number, url: string): void {
    for (const each of this.urls(userId)) {
      if (each === url || each.startsWith(`${url}#`)) this.remove(userId, each);
    }
  }

  /** The purpose has to be told again to read the text. */
  encrypt(purpose: string, text: string): Buffer {
    const nonce = randomBytes(nonceLength);
    const cipher = createCipheriv("aes-256-gcm", this.key, nonce).setAAD(Buffer.from(purpose));
    const encrypted = Buffer.concat([cipher.update(text, "utf8"), cipher.final()]);
    return Buffer.concat([nonce, cipher.getAuthTag(), encrypted]);
  }

  /** Undefined for what was stored under a key that is gone: the user is asked again then. */
  decrypt(purpose: string, secret: Buffer): string | undefined {
    const nonce = secret.subarray(0, nonceLength);
    const tag = secret.subarray(nonceLength, nonceLength + tagLength);
    try {
      const decipher = createDecipheriv("aes-256-gcm", this.key, nonce)
        .setAAD(Buffer.from(purpose))
        .setAuthTag(tag);
      const text = decipher.update(secret.subarray(nonceLength + tagLength));
      return Buffer.concat([text, decipher.final()]).toString("utf8");
    } catch {
      return undefined;
    }
  }
}

/**
 * The key in the file. A new one takes the place of one that is missing or damaged: passwords are asked
 * for again then, unless the old one is put back.
 */
function keyIn(file: string): Buffer {
  const known = existsSync(file) ? readFileSync(file) : undefined;
  if (known?.length === keyLength) return known;
  if (known) renameSync(file, `${file}.damaged`);
  const key = randomBytes(keyLength);
  writeWhole(file, key);
  return key;
}
