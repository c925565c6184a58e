import { randomBytes } from "node:crypto";
import {
  createReadStream,
  createWriteStream,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
} from "node:fs";
import { join } from "node:path";
import { Transform } from "node:stream";
import { pipeline } from "node:stream/promises";
import { isDeepStrictEqual } from "node:util";
import { serverFile } from "../../backups/program/snapshot";
import { using } from "../../backups/program/tables";
import { openDatabase } from "../../engines/ostra/storage/open-database";
import type { Copying } from ".";
import { accountsIn, copiedAccount } from "./accounts";
import { countRows } from "./dump";
import { counted, readManifest } from "./manifest";
import type { CopyingTasks } from "./tasks";

const unfinishedEnding = ".loading";

/** Brings each schema as a whole, or not at all, and then the accounts. */
export async function load(
  { dump, target, admin }: CopyingTasks["load"],
  copying: Copying,
): Promise<void> {
  await loadSchemas(dump, target, copying);
  loadAccounts(dump, target, admin, copying.log);
}

/** With `replaces` the schemas of the target give way to those of the dump. */
export async function loadSchemas(
  dump: string,
  target: string,
  { signal, log, progress }: Copying,
  replaces = false,
): Promise<void> {
  const manifest = readManifest(dump);
  for (const name of readdirSync(target)) {
    if (name.endsWith(unfinishedEnding)) rmSync(join(target, name));
  }
  const server = openDatabase(join(target, serverFile));
  try {
    const fileOf = server.prepare("SELECT file FROM schemas WHERE name = ?").pluck();
    const enter = server.prepare(
      `INSERT INTO schemas (name, file, charset, collation, read_only)
       VALUES ($name, $file, $charset, $collation, $read_only) ON CONFLICT (name) DO UPDATE
       SET file = excluded.file, charset = excluded.charset, collation = excluded.collation`,
    );
    const sizes = manifest.schemas.map(({ file }) => statSync(join(dump, file)).size);
    const total = sizes.reduce((sum, size) => sum + size, 0);
    let done = 0;
    for (const { rows, ...schema } of manifest.schemas) {
      const { name, file } = schema;
      signal.throwIfAborted();
      const old = fileOf.get(name) as string | undefined;
      if (old !== undefined && !replaces) {
        log(`${name} is there already`);
        continue;
      }
      // Whoever reads the old file goes on with it until the next statement.
      const newFile = file.replace(/(-[0-9a-f]{8})?\.db$/, `-${randomBytes(4).toString("hex")}.db`);
      const copy = join(target, newFile + unfinishedEnding);
      const counting = new Transform({
        transform(piece, _, next) {
          done += piece.length;
          progress(done, total, `Importing ${name}`);
          next(null, piece);
        },
      });
      const streams = [
        createReadStream(join(dump, file), { highWaterMark: 4 << 20 }),
        counting,
        createWriteStream(copy, { mode: 0o600, flush: true }),
      ] as const;
      await pipeline(streams, { signal });
      if (!isDeepStrictEqual(using(copy, countRows), rows)) {
        throw new Error(`"${name}" has not arrived with all its rows.`);
      }
      renameSync(copy, join(target, newFile));
      enter.run({ ...schema, file: newFile });
      if (old !== undefined) removeSchemaFile(target, old);
      log(`${name}: ${counted(Object.keys(rows).length, "table")} with all rows`);
    }
  } finally {
    server.close();
  }
}

function removeSchemaFile(target: string, file: string): void {
  for (const ending of ["", "-wal", "-shm"]) rmSync(join(target, file + ending), { force: true });
}

export function removeSchemas(target: string, names: string[]): void {
  if (names.length === 0) return;
  const server = openDatabase(join(target, serverFile));
  const remove = server.prepare("DELETE FROM schemas WHERE name = ? RETURNING file").pluck();
  for (const name of names) {
    const file = remove.get(name) as string | undefined;
    if (file) removeSchemaFile(target, file);
  }
  server.close();
}

/** Leaves a new server with nothing but its administrator, as it was before the first load. */
export function takeBack(target: string, admin: string): void {
  const server = openDatabase(join(target, serverFile));
  const names = server.prepare("SELECT name FROM schemas").pluck().all() as string[];
  server.prepare("DELETE FROM accounts WHERE user <> ?").run(admin);
  server.close();
  removeSchemas(target, names);
}

function loadAccounts(dump: string, target: string, admin: string, log: Copying["log"]): void {
  const manifest = readManifest(dump);
  const all = using(join(dump, serverFile), accountsIn);
  const server = openDatabase(join(target, serverFile));
  try {
    const add = server.prepare(
      "INSERT OR IGNORE INTO accounts (user, host, record) VALUES (?, ?, ?)",
    );
    for (const account of all) {
      const { user, host } = account;
      if (user === admin) {
        // It could sign in instead of the new one.
        log(`NOTE: '${user}'@'${host}' is not copied: the new administrator has that name`);
      } else add.run(user, host, JSON.stringify(copiedAccount(account, all, manifest, log)));
    }
  } finally {
    server.close();
  }
  log(counted(all.length, "account"));
}
