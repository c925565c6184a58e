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
import type { Account } from "../../engines/ostra/session/accounts";
import { openDatabase } from "../../engines/ostra/storage/open-database";
import { copiedAccount } from "./accounts";
import { countRows } from "./dump";
import type { Copying } from "./index";
import { counted, readManifest } from "./manifest";
import type { CopyingTasks } from "./tasks";

const unfinishedEnding = ".loading";

/** Brings each schema as a whole, or not at all, and then the accounts. */
export async function load(
  { dump, target, admin }: CopyingTasks["load"],
  { signal, log, progress }: Copying,
): Promise<void> {
  const manifest = readManifest(dump);
  for (const name of readdirSync(target)) {
    if (name.endsWith(unfinishedEnding)) rmSync(join(target, name));
  }
  const server = openDatabase(join(target, serverFile));
  try {
    const isThere = server.prepare("SELECT 1 FROM schemas WHERE name = ?");
    const enter = server.prepare(
      `INSERT INTO schemas (name, file, charset, collation, read_only)
       VALUES ($name, $file, $charset, $collation, $read_only)`,
    );
    const sizes = manifest.schemas.map(({ file }) => statSync(join(dump, file)).size);
    const total = sizes.reduce((sum, size) => sum + size, 0);
    let done = 0;
    for (const { rows, ...schema } of manifest.schemas) {
      const { name, file } = schema;
      signal.throwIfAborted();
      if (isThere.get(name)) {
        log(`${name} is there already`);
      } else {
        const copy = join(target, file + unfinishedEnding);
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
        renameSync(copy, join(target, file));
        enter.run(schema);
        log(`${name}: ${counted(Object.keys(rows).length, "table")} with all rows`);
      }
    }
    const stored = using(join(dump, serverFile), (database) =>
      database.prepare("SELECT record FROM accounts ORDER BY user, host").pluck().all(),
    ) as string[];
    const all = stored.map((record) => JSON.parse(record) as Account);
    const add = server.prepare(
      "INSERT OR IGNORE INTO accounts (user, host, record) VALUES (?, ?, ?)",
    );
    for (const account of all) {
      if (account.user === admin) {
        // It could sign in instead of the new one.
        log(
          `NOTE: '${admin}'@'${account.host}' is not copied: the new administrator has that name`,
        );
        continue;
      }
      const copied = copiedAccount(account, all, manifest, log);
      const { user, host } = copied;
      add.run(user, host, JSON.stringify(copied));
    }
    log(counted(all.length, "account"));
  } finally {
    server.close();
  }
}
