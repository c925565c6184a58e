import Database from "better-sqlite3";
import { quoteName } from "../../engines/ostra/pieces/translation";
import { Natives } from "../../engines/ostra/session/natives";
import { nameKey } from "../../engines/ostra/types/names";

/** The names of a schema's tables, as its file keeps them. */
export function tablesIn(file: string): string[] {
  return using(file, tablesOf);
}

export function tablesOf(database: Database.Database): string[] {
  return database
    .prepare(`SELECT name FROM main."~objects" WHERE kind = 'table' ORDER BY name`)
    .pluck()
    .all() as string[];
}

/** Takes out of a schema's file whatever is not one of the tables or belongs to it. */
export function keepTables(file: string, isKept: (table: string) => boolean): void {
  const gone = tablesIn(file).filter((table) => !isKept(table));
  using(file, (database) => {
    // What was in these tables must not stay in pages that nobody uses.
    database.pragma("secure_delete = on");
    database.transaction(() => {
      for (const table of gone) {
        database.exec(`DROP TABLE ${quoteName(table)}`);
        database.prepare(`DELETE FROM "~objects" WHERE kind = 'table' AND name = ?`).run(table);
      }
      const triggers = database
        .prepare(`SELECT name, definition FROM "~objects" WHERE kind = 'trigger'`)
        .all() as { name: string; definition: string }[];
      const names = new Set(gone.map(nameKey));
      for (const { name, definition } of triggers) {
        if (!names.has(nameKey(JSON.parse(definition).table))) continue;
        database.prepare(`DELETE FROM "~objects" WHERE kind = 'trigger' AND name = ?`).run(name);
      }
      database.exec(`DELETE FROM "~objects" WHERE kind NOT IN ('table', 'trigger', 'native')`);
    })();
  });
}

/** What is wrong within a schema's file or the server's own one; empty when all is well. */
export function problemsIn(file: string): string[] {
  return using(file, (database) => {
    addFunctions(database);
    const lines = database.pragma("integrity_check") as { integrity_check: string }[];
    return lines
      .map((line) => line.integrity_check)
      .filter((line) => line !== "ok" && !line.startsWith("CHECK constraint"));
  });
}

/** The server's functions that indexes and columns of a schema's file are made with. */
export function addFunctions(database: Database.Database): void {
  const isSchema = database.prepare(`SELECT 1 FROM sqlite_schema WHERE name = '~objects'`).get();
  const names = isSchema
    ? database.prepare(`SELECT name FROM "~objects" WHERE kind = 'native'`).pluck().all()
    : [];
  const natives = new Natives(database, {
    sessionId: 0,
    checkStopped() {},
    sleep() {},
    variable: () => null,
    setVariable() {},
    runStored: () => null,
    noteFound() {},
    noteMet() {},
    warn() {},
    namedLock: () => null,
    nextAutoValue: (value) => value,
    now: () => "",
    zone: () => "SYSTEM",
    home: () => "SYSTEM",
  });
  // biome-ignore lint/correctness/useHookAtTopLevel: it is no hook, whatever its name
  natives.useKnown(names as string[]);
}

/**
 * Works in a file that is a copy and nobody else uses, so that it needs no log beside it. Foreign keys
 * are off: taking away a table or its rows must not touch others.
 */
export function using<Result>(file: string, work: (database: Database.Database) => Result): Result {
  const database = new Database(file, { fileMustExist: true });
  try {
    database.pragma("journal_mode = delete");
    database.pragma("foreign_keys = off");
    return work(database);
  } finally {
    database.close();
  }
}
