import type Database from "better-sqlite3";
import { sameName } from "../translating/scope";
import type { ObjectKind, SchemaObjects } from "../types/definitions";
import { openExisting } from "./open-database";

/**
 * The definitions of one schema's objects, read through a connection of their own. They change
 * only with statements that commit at once, so an open transaction never sees older ones.
 */
export class SchemaFile {
  private readonly database: Database.Database;
  private readonly committed: Definitions;
  private definitions: Definitions;
  private readonly known = new Map<string, unknown>();
  private knownVersion = -1n;

  constructor(readonly path: string) {
    this.database = openExisting(path, "drop the schema");
    this.committed = new Definitions(this.database, "main");
    this.definitions = this.committed;
  }

  /** The statement that changes definitions sees them as it has made them so far, others do not. */
  see(changing?: { database: Database.Database; alias: string }): void {
    this.definitions = changing
      ? new Definitions(changing.database, changing.alias)
      : this.committed;
    this.knownVersion = -1n;
  }

  /** A number that changes with every change of the schema's objects. */
  get version(): bigint {
    const version = this.definitions.version.get() as bigint;
    if (version !== this.knownVersion) {
      this.known.clear();
      this.knownVersion = version;
    }
    return version;
  }

  object<Kind extends ObjectKind>(kind: Kind, name: string): SchemaObjects[Kind] | undefined {
    return this.lookUp(`${kind} ${name}`, () => {
      const read = this.definitions.read("definition", "AND name = ?");
      // SQLite knows the capitals of ASCII alone. What it finds comes first.
      const called = () => this.names(kind).find((one) => sameName(one, name));
      const text = (read.get(kind, name) ?? read.get(kind, called())) as string | undefined;
      return text === undefined ? undefined : (JSON.parse(text) as SchemaObjects[Kind]);
    });
  }

  names(kind: ObjectKind | "native"): string[] {
    return this.lookUp(`names of ${kind}`, () =>
      this.definitions.read("name", "ORDER BY name").all(kind),
    ) as string[];
  }

  objects<Kind extends ObjectKind>(kind: Kind): SchemaObjects[Kind][] {
    return this.lookUp(`all of ${kind}`, () => {
      const texts = this.definitions.read("definition", "ORDER BY name").all(kind) as string[];
      return texts.map((text) => JSON.parse(text) as SchemaObjects[Kind]);
    });
  }

  /** Reads from the schema's tables, for what the catalogue tells about them. */
  values(sql: string, ...values: unknown[]): unknown[][] {
    return this.database
      .prepare(sql)
      .raw()
      .all(...values) as unknown[][];
  }

  close(): void {
    this.database.close();
  }

  private lookUp<T>(key: string, read: () => T): T {
    if (this.version >= 0n && !this.known.has(key)) {
      this.known.set(key, read());
    }
    return this.known.get(key) as T;
  }
}

/** The definitions in a schema's file as one connection sees them. */
class Definitions {
  readonly version: Database.Statement;

  constructor(
    private readonly database: Database.Database,
    private readonly alias: string,
  ) {
    this.version = database.prepare(`PRAGMA ${alias}.user_version`).pluck();
  }

  read(column: string, rest: string): Database.Statement {
    const sql = `SELECT ${column} FROM ${this.alias}."~objects" WHERE kind = ? ${rest}`;
    return this.database.prepare(sql).pluck();
  }
}
