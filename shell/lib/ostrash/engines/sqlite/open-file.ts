import { statSync } from "node:fs";
import { dirname } from "node:path";
import Database from "better-sqlite3";
import { userPath } from "../../user-path";

/** Opens the file that the connection's options name. */
export function openFile(options: Record<string, unknown>): Database.Database {
  if (!options.db_file) throw new Error("The connection names no database file.");
  const file = userPath(String(options.db_file));
  if (!statSync(file, { throwIfNoEntry: false })?.isFile()) {
    throw new Error(`There is no database file "${file}".`);
  }
  const parameters = parametersOf(String(options.other_parameters ?? ""));
  const readonly = parameters.get("mode") === "ro";
  parameters.delete("mode");
  process.chdir(dirname(file));
  const database = new Database(file, { readonly, timeout: 5000 });
  try {
    database.unsafeMode(true);
    // Any file can be opened; only reading shows whether it is a database and free to use.
    database.pragma("schema_version");
    for (const [name, value] of parameters) database.pragma(`${name} = ${value}`);
    return database;
  } catch (error) {
    database.close();
    throw new Error(`"${file}" cannot be opened: ${(error as Error).message}.`, { cause: error });
  }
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
