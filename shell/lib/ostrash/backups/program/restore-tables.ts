import { isDeepStrictEqual } from "node:util";
import type Database from "better-sqlite3";
import { quoteName } from "../../engines/ostra/pieces/translation";
import type { TableDefinition } from "../../engines/ostra/types/definitions";
import { sameName } from "../../engines/ostra/types/names";
import { addFunctions, tablesIn, tablesOf, using } from "./tables";

interface Part {
  type: "table" | "index";
  sql: string;
}

/**
 * Gives the tables of a schema's file the rows that they have in a backup. With `withDefinitions` a
 * table that is missing or has changed is made as it was; without, it is refused. Answers what the
 * user should know.
 */
export function restoreTables(file: string, backup: string, withDefinitions: boolean): string[] {
  return using(file, (database) => {
    database.prepare("ATTACH ? AS backup").run(backup);
    database.exec(
      `INSERT OR IGNORE INTO main."~objects" SELECT * FROM backup."~objects" WHERE kind = 'native'`,
    );
    addFunctions(database);
    database.transaction(() => {
      for (const table of tablesIn(backup)) {
        const [known, ...others] = partsOf(database, "main", table);
        const [wanted, ...wantedOthers] = partsOf(database, "backup", table);
        const [now, before] = ["main", "backup"].map((one) => definitionOf(database, one, table));
        const isSame = withDefinitions
          ? isDeepStrictEqual([now, others], [before, wantedOthers])
          : isDeepStrictEqual(now && shapeOf(now), before && shapeOf(before));
        if (known?.sql === wanted.sql && isSame) {
          replaceRows(database, table);
        } else if (withDefinitions) replaceTable(database, table);
        else {
          const state = known ? "has other columns now" : "no longer exists";
          throw new Error(
            `The table "${table}" ${state}, and the backup was made without transportable tablespaces.`,
          );
        }
      }
      const version = database.pragma("main.user_version", { simple: true }) as number;
      database.pragma(`main.user_version = ${version + 1}`);
    })();
    const lost = database.pragma("main.foreign_key_check") as { table: string; parent: string }[];
    const pairs = new Set(
      lost.map(
        ({ table, parent }) => `Rows of "${table}" refer to rows of "${parent}" that are gone.`,
      ),
    );
    return [...pairs];
  });
}

/** A table as SQL, then what belongs to it, in the order in which it was made. */
function partsOf(database: Database.Database, schema: string, table: string): Part[] {
  return database
    .prepare(
      `SELECT type, sql FROM ${schema}.sqlite_schema
       WHERE tbl_name = ? COLLATE NOCASE AND type <> 'trigger' AND sql IS NOT NULL
       ORDER BY type <> 'table', rowid`,
    )
    .all(table) as Part[];
}

/** The server's own idea of a table. SQLite's lacks the lengths of texts, comments and more. */
function definitionOf(
  database: Database.Database,
  schema: string,
  table: string,
): TableDefinition | undefined {
  const text = database
    .prepare(`SELECT definition FROM ${schema}."~objects" WHERE kind = 'table' AND name = ?`)
    .pluck()
    .get(table) as string | undefined;
  return text === undefined ? undefined : JSON.parse(text);
}

/** What rows have to fit. */
const shapeOf = ({ columns }: TableDefinition) =>
  columns.map(({ name, type, nullable, generated }) => ({ name, type, nullable, generated }));

function replaceRows(database: Database.Database, table: string): void {
  database.exec(`DELETE FROM main.${quoteName(table)}`);
  copyRows(database, table);
}

function replaceTable(database: Database.Database, table: string): void {
  const isOfTable = `(kind = 'table' AND name = $table OR
    kind = 'trigger' AND json_extract(definition, '$.table') = $table COLLATE NOCASE)`;
  // It may have come back with other capitals.
  const former = tablesOf(database).filter((one) => sameName(one, table));
  for (const name of new Set([table, ...former])) {
    database.exec(`DROP TABLE IF EXISTS main.${quoteName(name)}`);
    database.prepare(`DELETE FROM main."~objects" WHERE ${isOfTable}`).run({ table: name });
  }
  const [definition, ...others] = partsOf(database, "backup", table);
  // Whoever has made the backup could have written more than one statement there.
  const make = ({ sql }: Part) => database.prepare(sql).run();
  make(definition);
  copyRows(database, table);
  for (const other of others) make(other);
  database
    .prepare(`INSERT INTO main."~objects" SELECT * FROM backup."~objects" WHERE ${isOfTable}`)
    .run({ table });
}

function copyRows(database: Database.Database, table: string): void {
  const columns = database.pragma(`main.table_xinfo(${quoteName(table)})`) as {
    name: string;
    hidden: number;
  }[];
  // The others are calculated.
  const names = columns
    .filter(({ hidden }) => hidden === 0)
    .map(({ name }) => quoteName(name))
    .join(", ");
  const name = quoteName(table);
  database.exec(`INSERT INTO main.${name} (${names}) SELECT ${names} FROM backup.${name}`);
  const counts = (schema: string) =>
    database.prepare(`SELECT 1 FROM ${schema}.sqlite_schema WHERE name = 'sqlite_sequence'`).get();
  if (!counts("main") || !counts("backup")) return;
  // Numbers that were given out once are not given out again.
  database
    .prepare(
      `UPDATE main.sqlite_sequence SET seq = max(seq, (
         SELECT seq FROM backup.sqlite_sequence AS old WHERE old.name = sqlite_sequence.name
       )) WHERE name = ? COLLATE NOCASE
         AND EXISTS (SELECT 1 FROM backup.sqlite_sequence AS old WHERE old.name = sqlite_sequence.name)`,
    )
    .run(table);
}
