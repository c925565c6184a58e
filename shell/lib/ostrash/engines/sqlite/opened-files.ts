import { existsSync, statSync } from "node:fs";
import type Database from "better-sqlite3";
import { isFilled } from "../../files";

interface OpenedFile {
  schema: string;
  path: string;
  /** What lay at the path when the file was opened. */
  identity: string | undefined;
  /** Changes with each write of others. As it was when the file was last seen in its place. */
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
          // Without a log, the file itself could be locked.
          version: existsSync(`${path}-wal`) ? this.ask(schema, "data_version") : undefined,
        },
    );
  }

  /** Whether another file, or none, lies at the path of one. */
  get isMoved(): boolean {
    return this.files.some(isMoved);
  }

  get isReplaced(): boolean {
    return this.files.some((file) => isMoved(file) && existsSync(file.path));
  }

  /** Whether one was changed since this was last asked. */
  haveChanged(): boolean {
    const { changedAt } = this;
    this.changedAt = this.files.map(({ path }) => statusOf(path)?.ctimeNs).join();
    return this.changedAt !== changedAt;
  }

  /** Whether a longer one was copied over one with a log: SQLite calls that malformed until all let go of it. */
  get areTooLong(): boolean {
    return this.files.some(({ path, schema }) => {
      if (!existsSync(`${path}-wal`)) return false;
      try {
        this.ask(schema, "schema_version");
        return false;
      } catch (error) {
        return (error as { code?: string }).code === "SQLITE_CORRUPT";
      }
    });
  }

  /**
   * Brings into the files what their logs hold, unless others have written there since the last time. SQLite
   * would write a log over any file that is put in the place of its own one.
   */
  emptyLogs(): void {
    for (const file of this.files.filter(({ path }) => isFilled(`${path}-wal`))) {
      const version = this.ask(file.schema, "data_version");
      const isQuiet = version === file.version;
      // What is written beside a new file can belong to that.
      if (!isMoved(file)) file.version = version;
      if (!isQuiet) continue;
      // The first does the work and holds nobody up.
      for (const mode of ["passive", "truncate"]) this.ask(file.schema, `wal_checkpoint(${mode})`);
    }
  }

  ask(schema: string, pragma: string): unknown {
    return this.database.pragma(`"${schema.replaceAll('"', '""')}".${pragma}`, { simple: true });
  }
}

const isMoved = ({ identity, path }: OpenedFile) => fileAt(path) !== identity;

function fileAt(path: string): string | undefined {
  const found = statusOf(path);
  return found && `${found.dev} ${found.ino}`;
}

const statusOf = (path: string) => statSync(path, { bigint: true, throwIfNoEntry: false });
