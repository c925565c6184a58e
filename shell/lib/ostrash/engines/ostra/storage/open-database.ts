import { chmodSync } from "node:fs";
import type Database from "better-sqlite3";
import { isBusy, isFilled, openDatabaseFile } from "../../../files";
import { serverError } from "../errors";

export type { Database };

/** Opens a file that was there before; `otherwise` tells what to do when it is lost for good. */
export function openExisting(file: string, otherwise: string): Database.Database {
  if (!isFilled(file)) throw serverError("fileMissing", file, otherwise);
  try {
    const database = openDatabase(file);
    // Only reading shows whether it is whole.
    database.pragma("schema_version");
    return database;
  } catch (error) {
    const { code = "", message } = error as { code?: string; message: string };
    if (!/^SQLITE_(CORRUPT|NOTADB)/.test(code)) throw error;
    throw serverError("fileDamaged", `${file}: ${message}`);
  }
}

/** Bytes of a log that stay for the next changes once it is emptied. */
export const keptLog = 16_000_000;

/**
 * Opens one of the server's files, or a database in memory, with the server's habits. Who writes there is soon
 * done, except that a busy machine can take long over the sample of a new server: its next sessions wait.
 */
export function openDatabase(file: string, waitSeconds = 100): Database.Database {
  const database = openDatabaseFile(file, { timeout: waitSeconds * 1000 });
  database.defaultSafeIntegers(true);
  if (file !== ":memory:") {
    chmodSync(file, 0o600);
    switchToLog(database);
    database.pragma("synchronous = normal");
    database.pragma(`journal_size_limit = ${keptLog}`);
  }
  return database;
}

/** While somebody else makes the same new file, SQLite refuses this at once, however long one would wait. */
function switchToLog(database: Database.Database): void {
  for (;;) {
    try {
      database.pragma("journal_mode = wal");
      return;
    } catch (error) {
      if (!isBusy(error)) throw error;
      // Here it waits until the other one is done, for as long as any statement would.
      database.exec("BEGIN EXCLUSIVE; ROLLBACK");
    }
  }
}
