import type {
  MigrationSchemaObjects,
  MigrationServerInfo,
} from "../../../../protocol/migration-records";
import { systemSchemas } from "../engines/ostra/types/names";
import { DatabaseSession, type SessionServices } from "../sessions/database-session";
import { queryRows } from "../sessions/query-rows";
import type { VisibleObjects } from "./selection";

/** Where a server is, as "user@host:port" tells it. A host that begins with "/" is a socket. */
export function optionsOf(address: string): {
  host: string;
  port: number;
  [name: string]: unknown;
} {
  const at = address.lastIndexOf("@");
  const place = address.slice(at + 1);
  const [, host, port] = /^(.*?)(?::(\d+))?$/s.exec(place)!;
  return {
    scheme: "ostra",
    user: address.slice(0, Math.max(at, 0)),
    host,
    port: Number(port ?? 3306),
    ...(host.startsWith("/") && { socket: host }),
  };
}

/** The server that is migrated, with the session that reads it. Its password stays in memory. */
export class Source {
  private session?: DatabaseSession;
  private signedInAs = "";

  constructor(private readonly sessions: SessionServices) {}

  /** The password that the account of an address has signed in with. */
  passwordOf(address: string): string | undefined {
    return address === this.signedInAs ? this.session?.target.password : undefined;
  }

  async signIn(address: string, password: string): Promise<MigrationServerInfo> {
    const target = { dbType: "Ostra", options: optionsOf(address), password };
    const session = await DatabaseSession.open(target, this.sessions);
    await this.rest();
    await session.serve();
    this.session = session;
    this.signedInAs = address;
    return this.describe();
  }

  /** Where its files are: all servers that can be reached lie on this machine. */
  get folder(): string {
    return this.opened.dataFolder;
  }

  query(sql: string) {
    return queryRows(this.opened, sql);
  }

  /** Does something with the source, whose running statement ends when the signal comes. */
  async whileWanted<Result>(signal: AbortSignal, work: () => Promise<Result>): Promise<Result> {
    const stop = () => void this.session?.stopStatement();
    signal.addEventListener("abort", stop);
    try {
      return await work();
    } finally {
      signal.removeEventListener("abort", stop);
    }
  }

  async schemas(): Promise<string[]> {
    const all = await this.opened.catalog("catalogObjects", "Schema");
    return all.filter((name) => !systemSchemas.includes(name.toLowerCase()));
  }

  /** All accounts, or none where the signed-in one may not read what belongs to them. */
  async accounts(): Promise<string[]> {
    // The server fills this table whenever somebody looks into it.
    if (!(await this.holdsEverywhere(["SELECT"]))) {
      try {
        await this.query("SELECT 1 FROM ostra.user LIMIT 0");
      } catch {
        return [];
      }
    }
    return this.opened.catalog("catalogObjects", "User");
  }

  async objects(what: string, schema: string): Promise<MigrationSchemaObjects> {
    const names = (type: string) => this.opened.catalog("schemaObjects", schema, type);
    if (what === "tables") return { tables: await names("Table"), views: await names("View") };
    const types: Record<string, string> = {
      routines: "Routine",
      triggers: "Trigger",
      events: "Event",
      libraries: "Library",
    };
    if (!Object.hasOwn(types, what)) throw new Error(`There is no list of "${what}".`);
    return { objects: [...new Set(await names(types[what]))] };
  }

  /**
   * What the account sees of each schema, or null when it sees everything. The copies are made from
   * files, which know no rights.
   */
  async visible(): Promise<Record<string, VisibleObjects> | null> {
    if (await this.holdsEverywhere(["SELECT", "EXECUTE", "TRIGGER", "EVENT"])) return null;
    const found: Record<string, VisibleObjects> = {};
    for (const schema of await this.schemas()) {
      const { tables = [], views = [] } = await this.objects("tables", schema);
      const names = async (what: string) => (await this.objects(what, schema)).objects ?? [];
      found[schema] = {
        tables,
        views,
        routines: await names("routines"),
        triggers: await names("triggers"),
        events: await names("events"),
        libraries: await names("libraries"),
      };
    }
    return found;
  }

  /** Whether the account has been granted all these, for all schemas without exception. */
  async holdsEverywhere(privileges: string[]): Promise<boolean> {
    const rows = await this.query("SHOW GRANTS");
    const grants = rows.map((row) => String(Object.values(row)[0]));
    if (grants.some((one) => one.startsWith("REVOKE"))) return false;
    const held = grants
      .flatMap((one) => /^GRANT (.*) ON \*\.\* TO /.exec(one)?.[1] ?? [])
      .flatMap((one) => one.split(", "));
    return held.includes("ALL PRIVILEGES") || privileges.every((one) => held.includes(one));
  }

  /** Ends the session. It opens again by itself when somebody asks for something. */
  async rest(): Promise<void> {
    await this.session?.close();
  }

  private get opened(): DatabaseSession {
    if (!this.session) throw new Error("Sign in to the source database first.");
    return this.session;
  }

  private async describe(): Promise<MigrationServerInfo> {
    const { version, versionComment } = this.opened.info;
    const [{ size }] = await this.query(
      "SELECT COALESCE(SUM(data_length + index_length), 0) AS size FROM information_schema.tables",
    );
    return {
      serverType: "Ostra",
      version,
      versionComment,
      schemaCount: (await this.schemas()).length,
      replicationStatus: "Not replicated",
      dataSize: Number(size),
    };
  }
}
