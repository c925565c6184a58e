import { mkdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import Database from "better-sqlite3";
import { quotedName } from "../../../../../protocol/quoted-names";
import { type SchemaRow, serverFile } from "../../backups/program/snapshot";
import { addFunctions } from "../../backups/program/tables";
import { openDatabase } from "../../engines/ostra/storage/open-database";
import { type NamedObject, Selection } from "../selection";
import type { Copying } from ".";
import { chooser, objectsOf } from "./dump";
import type { RehearseTask } from "./tasks";
import { described, openCopy } from "./trim";

/**
 * Takes out of a copy without rows what the migration leaves out, and tells which views and triggers
 * cannot be used any more. Without rows this takes as long for a large server as for a small one.
 */
export async function rehearse(task: RehearseTask, { broken, signal }: Copying): Promise<void> {
  const { source, folder, visible } = task;
  const selection = Selection.from(task.selection);
  const schemas = schemasOf(source);
  const isGone = ({ name }: SchemaRow) =>
    !selection.hasSchema(name) || (visible !== null && !Object.hasOwn(visible, name));
  const objects = schemas
    .filter((schema) => !isGone(schema))
    .flatMap((schema): NamedObject[] => {
      const isChosen = chooser(selection, visible?.[schema.name]);
      const all = objectsOf(join(source, schema.file), schema.name).map(({ object }) => object);
      return all.filter((one) => !isChosen(one));
    });
  if (objects.length === 0 && !schemas.some(isGone)) return broken([]);

  rmSync(folder, { recursive: true, force: true });
  mkdirSync(folder, { mode: 0o700 });
  try {
    await copyWhole(join(source, serverFile), join(folder, serverFile));
    for (const { file } of schemas) {
      signal.throwIfAborted();
      copyStructure(join(source, file), join(folder, file));
    }
    const server = openCopy(folder);
    try {
      const before = new Set(server.broken().map(({ object }) => described(object)));
      server.drop(objects, signal, () => {});
      for (const { name } of schemas.filter(isGone)) {
        server.run(`DROP DATABASE ${quotedName(name)}`);
      }
      broken(server.broken().filter(({ object }) => !before.has(described(object))));
    } finally {
      server.close();
    }
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

function schemasOf(source: string): SchemaRow[] {
  const server = openDatabase(join(source, serverFile));
  try {
    return server.prepare("SELECT name, file FROM schemas ORDER BY name").all() as SchemaRow[];
  } finally {
    server.close();
  }
}

async function copyWhole(file: string, copy: string): Promise<void> {
  const database = new Database(file, { fileMustExist: true });
  await database.backup(copy).finally(() => database.close());
}

/** Makes a schema's file with all objects of another one, and no rows in its tables. */
function copyStructure(file: string, copy: string): void {
  const original = new Database(file, { readonly: true });
  const database = new Database(copy);
  // It is gone in a moment, and need not outlive a crash.
  database.pragma("journal_mode = off");
  database.pragma("synchronous = off");
  try {
    const parts = original
      .prepare(
        `SELECT sql FROM sqlite_schema WHERE sql IS NOT NULL AND name NOT LIKE 'sqlite~_%' ESCAPE '~'
         ORDER BY name <> '~objects', type <> 'table', rowid`,
      )
      .pluck()
      .all() as string[];
    const rows = original.prepare(`SELECT kind, name, definition FROM "~objects"`).raw().all();
    database.transaction(() => {
      const [objects, ...others] = parts;
      database.exec(objects);
      const add = database.prepare(`INSERT INTO "~objects" VALUES (?, ?, ?)`);
      for (const row of rows) add.run(...(row as string[]));
      addFunctions(database);
      for (const sql of others) database.exec(sql);
    })();
  } finally {
    database.close();
    original.close();
  }
}
