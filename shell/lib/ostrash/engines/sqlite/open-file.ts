import { existsSync, statSync } from "node:fs";
import { createRequire } from "node:module";
import { dirname, join } from "node:path";
import type Database from "better-sqlite3";
import { openDatabaseFile } from "../../files";
import { sharedPath } from "../../user-path";
import { addFunctions } from "./functions";

/**
 * Opens the file that the connection's options name. Here it behaves as in SQLite's own shell, where
 * most of its users know it from; the library alone has other defaults.
 */
export function openFile(options: Record<string, unknown>): Database.Database {
  if (!options.db_file) throw new Error("The connection names no database file.");
  const file = sharedPath(String(options.db_file));
  const found = statSync(file, { throwIfNoEntry: false });
  if (!found?.isFile()) throw new Error(`There is no database file "${file}".`);
  const parameters = parametersOf(String(options.other_parameters ?? ""));
  const readonly = parameters.get("mode") === "ro";
  parameters.delete("mode");
  // Names of further files, as in ATTACH, are meant to lie beside this one. They may be new ones.
  process.chdir(dirname(file));
  const database = openDatabaseFile(file, { readonly, timeout: 5000 });
  try {
    // Any file can be opened; only reading shows whether it is a database and free to use.
    database.pragma("schema_version");
    behaveAsShell(database);
    for (const [name, value] of parameters) database.pragma(`${name} = ${value}`);
    return database;
  } catch (error) {
    database.close();
    const { code, message } = error as { code?: string; message: string };
    // The file itself is open by now.
    const reason = code?.startsWith("SQLITE_CANTOPEN") ? noPlaceForLog : message;
    throw new Error(`"${file}" cannot be opened: ${reason}.`, { cause: error });
  }
}

const noPlaceForLog =
  "it needs a log beside it, which cannot be written there. Copy it to a folder of your own";

const extension = join(
  dirname(createRequire(import.meta.url).resolve("better-sqlite3/package.json")),
  "double-quotes.so",
);

function behaveAsShell(database: Database.Database): void {
  // Only with them on does DROP TABLE or REPLACE also delete what refers to the rows.
  database.pragma("foreign_keys = off");
  // "full" would do there, but lose the last commit in a power cut unless the file has a WAL.
  database.pragma("synchronous = extra");
  // Dumps write the schema of full-text and R*Tree tables themselves.
  database.unsafeMode(true);
  if (existsSync(extension)) database.loadExtension(extension);
  addFunctions(database);
}

/**
 * Further parameters, one a line: "mode=ro" opens the file for reading only, every other name is a
 * pragma of the database.
 */
function parametersOf(text: string): Map<string, string> {
  const lines = text.split(/\r?\n/).filter((line) => line.trim());
  return new Map(
    lines.map((line) => {
      const [, name, value] = /^\s*(\w+)\s*=\s*([\w.+-]+)\s*$/.exec(line) ?? [];
      if (!name)
        throw new Error(`"${line.trim()}" is no parameter. Write one "name=value" a line.`);
      return [name.toLowerCase(), value];
    }),
  );
}
