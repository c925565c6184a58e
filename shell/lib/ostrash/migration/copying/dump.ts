import { mkdirSync, rmSync, statSync } from "node:fs";
import { join } from "node:path";
import Database from "better-sqlite3";
import { type SchemaRow, serverFile, takeSnapshot } from "../../backups/program/snapshot";
import { addFunctions, using } from "../../backups/program/tables";
import { quoteName } from "../../engines/ostra/pieces/translation";
import { openDatabase } from "../../engines/ostra/storage/open-database";
import type { TableDefinition } from "../../engines/ostra/types/definitions";
import { nameKey } from "../../engines/ostra/types/names";
import { filterOf, type NamedObject, Selection, type VisibleObjects } from "../selection";
import type { Copying } from ".";
import { counted, type DumpedSchema, writeManifest } from "./manifest";
import type { DumpTask } from "./tasks";
import { leaveOut } from "./trim";

/**
 * Copies the chosen schemas file by file, as all of them are at one moment, and then takes out of the
 * copies what was not chosen. So no value is read and written anew, and nobody has to wait meanwhile.
 */
export async function dump(task: DumpTask, copying: Copying): Promise<void> {
  try {
    await dumpSchemas(task, copying);
  } catch (error) {
    rmSync(task.dump, { recursive: true, force: true });
    throw error;
  }
}

/** With a list of schemas only these are copied, out of a migration that has all of them already. */
export async function dumpSchemas(
  { source, dump, selection: stored, visible, brokenViews, accounts }: DumpTask,
  { signal, log, progress }: Copying,
  only?: string[],
): Promise<void> {
  rmSync(dump, { recursive: true, force: true });
  mkdirSync(dump, { mode: 0o700 });
  const selection = Selection.from(stored);
  const prints = filePrints(source);
  const snapshot = await takeSnapshot(source, false);
  const chosen: SchemaRow[] = [];
  const leftOut: NamedObject[] = [];
  const schemasLeftOut: string[] = [];
  try {
    for (const { schema } of snapshot.files) {
      if (!schema || (visible && !Object.hasOwn(visible, schema.name))) continue;
      if (only && !only.includes(schema.name)) continue;
      if (!selection.hasSchema(schema.name)) {
        schemasLeftOut.push(schema.name);
        continue;
      }
      const objects = objectsOf(join(source, schema.file), schema.name);
      const isChosen = chooser(selection, visible?.[schema.name]);
      requireParents(objects, isChosen);
      leftOut.push(...objects.map(({ object }) => object).filter((one) => !isChosen(one)));
      chosen.push(schema);
    }
    for (const name of snapshot.open) {
      if (!chosen.some((one) => one.name === name)) continue;
      log(`NOTE: "${name}" has an open transaction. Its changes are not copied.`);
    }
    const sizes = chosen.map(({ file }) => statSync(join(source, file)).size);
    const total = sizes.reduce((sum, size) => sum + size, 0);
    let done = 0;
    for (const { schema, name, copy } of snapshot.files) {
      const index = schema ? chosen.indexOf(schema) : -1;
      if (schema && index < 0) continue;
      const report = (part: number) =>
        progress(done + part * (sizes[index] ?? 0), total, schema ? `Copying ${schema.name}` : "");
      await copy(join(dump, name), signal, report);
      report(1);
      done += sizes[index] ?? 0;
    }
  } finally {
    snapshot.close();
  }
  signal.throwIfAborted();
  keepSchemas(dump, chosen);
  const isWhole = leftOut.length === 0 && schemasLeftOut.length === 0;
  if (!isWhole) await leaveOut(dump, leftOut, brokenViews, signal, log);
  keepAccounts(dump, accounts);
  const schemas: DumpedSchema[] = [];
  for (const schema of chosen) {
    signal.throwIfAborted();
    const rows = finished(join(dump, schema.file));
    const count = Object.values(rows).reduce((sum, one) => sum + one, 0);
    log(`${schema.name}: ${counted(Object.keys(rows).length, "table")}, ${counted(count, "row")}`);
    for (const [table, number] of Object.entries(rows)) {
      log(`  ${schema.name}.${table}: ${counted(number, "row")}`);
    }
    schemas.push({ ...schema, rows });
  }
  log(counted(accounts.length, "account"));
  writeManifest(dump, {
    schemas,
    leftOut: [
      ...schemasLeftOut.map((schema) => ({ schema, object: "" })),
      ...leftOut.map(({ schema, name }) => ({ schema, object: name })),
    ],
    prints,
  });
}

/**
 * Tells for each schema whether somebody has written to its files. Now and then they change without that,
 * and the schema is copied once more than needed.
 */
export function filePrints(source: string): Record<string, string> {
  const server = openDatabase(join(source, serverFile));
  try {
    const rows = server.prepare("SELECT name, file FROM schemas").all() as SchemaRow[];
    return Object.fromEntries(
      rows.map(({ name, file }) => [name, printOf(join(source, file))] as const),
    );
  } finally {
    server.close();
  }
}

function printOf(file: string): string {
  const parts = [file, `${file}-wal`].map((path) => statSync(path, { throwIfNoEntry: false }));
  return parts.map((one) => (one?.size ? `${one.size} ${one.mtimeMs}` : "")).join(" ");
}

/** Tells what is copied of a schema: what was chosen, as far as the source's account can see it. */
export const chooser =
  (selection: Selection, seen: VisibleObjects | undefined) => (one: NamedObject) =>
    selection.has(one) && (!seen || seen[filterOf[one.kind]].includes(one.name));

interface FoundObject {
  object: NamedObject;
  parents: string[];
}

export function objectsOf(file: string, schema: string): FoundObject[] {
  const database = new Database(file, { readonly: true });
  try {
    const rows = database
      .prepare(
        `SELECT kind, name, iif(kind = 'table', definition, '') AS definition
         FROM "~objects" WHERE kind IN (SELECT value FROM json_each(?))`,
      )
      .all(JSON.stringify(Object.keys(filterOf))) as {
      kind: NamedObject["kind"];
      name: string;
      definition: string;
    }[];
    return rows.map(({ kind, name, definition }) => ({
      object: { kind, schema, name },
      parents: definition
        ? (JSON.parse(definition) as TableDefinition).foreignKeys.map(({ table }) => table.name)
        : [],
    }));
  } finally {
    database.close();
  }
}

/** Rows without the rows that they belong to would be refused by the new server. */
function requireParents(objects: FoundObject[], isChosen: (one: NamedObject) => boolean): void {
  const tables = objects.filter(({ object }) => object.kind === "table");
  const byName = new Map(tables.map(({ object }) => [nameKey(object.name), object]));
  for (const { object, parents } of tables) {
    if (!isChosen(object)) continue;
    for (const name of parents) {
      const parent = byName.get(nameKey(name));
      if (!parent || isChosen(parent)) continue;
      const [child, missing] = [object, parent].map((one) => `"${one.schema}.${one.name}"`);
      throw new Error(`The table ${child} refers to ${missing}, which is left out.`);
    }
  }
}

/** The copy of the server's own file lists all schemas, and what happened on the server. */
function keepSchemas(dump: string, chosen: SchemaRow[]): void {
  const server = openDatabase(join(dump, serverFile));
  const names = JSON.stringify(chosen.map(({ name }) => name));
  server.pragma("secure_delete = on");
  server
    .prepare("DELETE FROM schemas WHERE name NOT IN (SELECT value FROM json_each(?))")
    .run(names);
  for (const table of ["settings", "locks", "digests", "events", "threads", "counters", "uses"]) {
    server.exec(`DELETE FROM ${table}`);
  }
  server.close();
}

function keepAccounts(dump: string, accounts: string[]): void {
  using(join(dump, serverFile), (server) => {
    server.pragma("secure_delete = on");
    server
      .prepare(
        "DELETE FROM accounts WHERE user || '@' || host NOT IN (SELECT value FROM json_each(?))",
      )
      .run(JSON.stringify(accounts));
  });
}

/** Closes the logs beside a file, gives back the room of what was taken out, and counts what is left. */
function finished(file: string): Record<string, number> {
  return using(file, (database) => {
    const pages = (name: string) => Number(database.pragma(name, { simple: true }));
    const rows = countRows(database);
    if (pages("freelist_count") > pages("page_count") / 4) database.exec("VACUUM");
    return rows;
  });
}

export function countRows(database: Database.Database): Record<string, number> {
  addFunctions(database);
  const tables = database
    .prepare(`SELECT name FROM "~objects" WHERE kind = 'table' ORDER BY name`)
    .pluck()
    .all() as string[];
  const count = (table: string) =>
    database
      .prepare(`SELECT count(*) FROM ${quoteName(table)}`)
      .pluck()
      .get() as number;
  return Object.fromEntries(tables.map((table) => [table, count(table)]));
}
