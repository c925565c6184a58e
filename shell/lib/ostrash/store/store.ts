import { chmodSync, existsSync, mkdirSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import Database from "better-sqlite3";
import { isFilled } from "../files";
import { schemaSteps } from "./schema";

export type StoreDatabase = Database.Database;

/** The folder that holds everything the backend keeps. */
export function configurationFolder(): string {
  return process.env.OSTRASH_USER_CONFIG_HOME || join(homedir(), ".ostrash-gui");
}

/** With all that the client keeps: the host has its own beside it, such as texts that nobody has saved yet. */
export const clientFolder = () => process.env.OSTRASH_CLIENT_FOLDER || configurationFolder();

/**
 * Opens the backend's own database. Every write is on the disk when its call returns, so it
 * survives an end of the process or the machine at any moment.
 */
export function openStore(folder: string): StoreDatabase {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const file = join(folder, "ostrash.sqlite3");
  const key = keyFile(folder);
  const advice = `Put it back from a copy. To begin anew, move it away together with "${key}".`;
  // The first start makes the key, when the file is there.
  if (existsSync(key) && !isFilled(file)) {
    throw new Error(`"${file}" with your connections and settings is missing or empty. ${advice}`);
  }
  const database = new Database(file, { timeout: 5000 });
  try {
    chmodSync(file, 0o600);
    // It can be copied and put back alone, also when a client was killed.
    database.pragma("journal_mode = truncate");
    database.pragma("synchronous = full");
    database.pragma("foreign_keys = on");
    upgrade(database);
    return database;
  } catch (error) {
    database.close();
    const { code, message } = error as { code?: string; message: string };
    const isDamaged = /^SQLITE_(CORRUPT|NOTADB)/.test(code ?? "");
    const reason = `"${file}" cannot be opened: ${message}.${isDamaged ? ` ${advice}` : ""}`;
    throw new Error(reason, { cause: error });
  }
}

/** What the passwords in the store are encrypted with. */
export const keyFile = (folder: string) => join(folder, "credentials.key");

/** Makes what the file lacks of the current schema. */
function upgrade(database: StoreDatabase): void {
  const steps = database.transaction(() => {
    const done = database.pragma("user_version", { simple: true }) as number;
    if (done > schemaSteps.length) {
      throw new Error("it was written by a newer version of this program");
    }
    for (const step of schemaSteps.slice(done)) database.exec(step);
    database.pragma(`user_version = ${schemaSteps.length}`);
  });
  steps.immediate();
}
