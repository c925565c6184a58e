import Database from "better-sqlite3";

export type { Database };

/** Opens one of the server's files, or a database in memory, with the server's habits. */
export function openDatabase(file: string, waitSeconds = 10): Database.Database {
  const database = new Database(file, { timeout: waitSeconds * 1000 });
  database.defaultSafeIntegers(true);
  if (file !== ":memory:") {
    database.pragma("journal_mode = wal");
    database.pragma("synchronous = normal");
  }
  return database;
}
