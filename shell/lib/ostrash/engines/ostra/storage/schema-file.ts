import type Database from "better-sqlite3";
import type { ObjectKind, SchemaObjects, TableDefinition } from "../types/definitions";
import { sameName } from "../types/names";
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

  constructor(
    readonly path: string,
    /** The session's own connection and what it calls the file, while it has it at hand. */
    private readonly own: () => { database: Database.Database; alias: string } | undefined,
    /** The version that the running statement goes by, as long as it can begin anew. */
    private readonly settled: (file: SchemaFile) => bigint | undefined,
  ) {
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
      const read = (called?: string) => this.read("definition", "AND name = ?", kind, called)[0];
      // SQLite knows the capitals of ASCII alone. What it finds comes first.
      const hasOthers = /[^\0-\x7f]/.test(name);
      const other = () => this.names(kind).find((one) => sameName(one, name));
      const text = read(name) ?? (hasOthers ? read(other()) : undefined);
      return text === undefined ? undefined : (JSON.parse(text) as SchemaObjects[Kind]);
    });
  }

  /** A table as all sessions know it, also while the session's own connection is at work. */
  committedTable(name: string): TableDefinition | undefined {
    const [text] = this.committed.read("definition", "AND name = ?").all("table", name) as string[];
    return text === undefined ? undefined : JSON.parse(text);
  }

  names(kind: ObjectKind | "native"): string[] {
    return this.lookUp(`names of ${kind}`, () => this.read("name", "ORDER BY name", kind));
  }

  objects<Kind extends ObjectKind>(kind: Kind): SchemaObjects[Kind][] {
    return this.lookUp(`all of ${kind}`, () => {
      const texts = this.read("definition", "ORDER BY name", kind);
      return texts.map((text) => JSON.parse(text) as SchemaObjects[Kind]);
    });
  }

  /** The tables with foreign keys, which a change of another table may concern. */
  referringTables(): TableDefinition[] {
    return this.lookUp("referring tables", () => {
      const condition = "AND instr(definition, ?) ORDER BY name";
      const texts = this.read("definition", condition, "table", '"foreignKeys":[{');
      return texts.map((text) => JSON.parse(text) as TableDefinition);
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

  /**
   * After each change, a connection reads all of the file's tables anew, but for the one that has made the
   * change. So that is asked, unless it sees other definitions: older ones, or some that may yet be undone.
   */
  private read(column: string, rest: string, ...values: unknown[]): string[] {
    const own = this.own();
    try {
      const definitions = own && new Definitions(own.database, own.alias);
      if (definitions?.version.get() === this.knownVersion) {
        return definitions.read(column, rest).all(...values) as string[];
      }
    } catch (error) {
      // Its running query is what asks.
      if (!(error instanceof TypeError)) throw error;
    }
    return this.definitions.read(column, rest).all(...values) as string[];
  }

  private lookUp<T>(key: string, read: () => T): T {
    const isFresh = this.knownVersion === this.settled(this) || this.version >= 0n;
    if (isFresh && !this.known.has(key)) this.known.set(key, read());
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
