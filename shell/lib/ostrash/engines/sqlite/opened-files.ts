import { existsSync, statSync } from "node:fs";
import type Database from "better-sqlite3";

interface OpenedFile {
  schema: string;
  path: string;
  /** What lay at the path when the file was opened. */
  identity: string | undefined;
  /** Changes with each write of others. As it was when the log was last looked at. */
  version: unknown;
}

/**
 * The files that a session works with. Others can put a new one in the place of each: then SQLite goes on with
 * the former one, but with the log that lies beside the new one.
 */
export class OpenedFiles {
  private files: OpenedFile[] = [];
  private changedAt = "";

  constructor(private readonly database: Database.Database) {
    this.list();
  }

  /** To be called when some were attached or detached. */
  list(): void {
    const schemas = this.database.pragma("database_list") as { name: string; file: string }[];
    const known = this.files;
    this.files = schemas.map(
      ({ name: schema, file: path }) =>
        known.find((one) => one.path === path && one.schema === schema) ?? {
          schema,
          path,
          identity: fileAt(path),
          version: this.ask(schema, "data_version"),
        },
    );
  }

  /** The path of one where another file lies by now, or none. */
  get movedFrom(): string | undefined {
    return this.files.find(isMoved)?.path;
  }

  /** Looks at what others have done to the files. Answers whether they have to be opened anew. */
  areOutdated(): boolean {
    if (this.files.some((file) => isMoved(file) && existsSync(file.path))) return true;
    if (!this.haveChanged()) return false;
    // SQLite goes by the numbers of changes. A copy that was written over the file can have the same ones.
    this.database.pragma("shrink_memory");
    this.database.pragma("writable_schema = reset");
    const withLog = this.files.filter(({ path }) => existsSync(`${path}-wal`));
    try {
      for (const { schema } of withLog) this.ask(schema, "schema_version");
      return false;
    } catch (error) {
      // A longer file that was copied over one with a log counts as malformed until all let go of it.
      return (error as { code?: string }).code === "SQLITE_CORRUPT";
    }
  }

  /** Whether one was changed since this was last asked. */
  haveChanged(): boolean {
    const { changedAt } = this;
    this.changedAt = this.files.map(({ path }) => statusOf(path)?.ctimeNs).join();
    return this.changedAt !== changedAt;
  }

  /**
   * Brings into the files what their logs hold: SQLite would write a log over any file that is put in the place
   * of its own one.
   */
  emptyLogs(): void {
    for (const file of this.files) {
      const log = statusOf(`${file.path}-wal`);
      if (!log?.size) continue;
      if (isMoved(file)) {
        // What was written since then belongs to the new file.
        const placed = statusOf(file.path);
        if (placed && log.mtimeMs > placed.ctimeMs) continue;
      } else {
        // Who has written since the last time is still at work.
        const { version } = file;
        file.version = this.ask(file.schema, "data_version");
        if (version !== file.version) continue;
      }
      // The first does the work and holds nobody up.
      for (const mode of ["passive", "truncate"]) this.ask(file.schema, `wal_checkpoint(${mode})`);
    }
  }

  private ask(schema: string, pragma: string): unknown {
    return this.database.pragma(`"${schema.replaceAll('"', '""')}".${pragma}`, { simple: true });
  }
}

const isMoved = ({ identity, path }: OpenedFile) => fileAt(path) !== identity;

function fileAt(path: string): string | undefined {
  const found = statusOf(path);
  return found && `${found.dev} ${found.ino}`;
}

const statusOf = (path: string) => statSync(path, { bigint: true, throwIfNoEntry: false });
