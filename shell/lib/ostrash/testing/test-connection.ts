import { join } from "node:path";
import Database from "better-sqlite3";
import type { BackendClient, RunOptions } from "./backend-client";

/** An editor session with an open connection, as the page has it. */
export class TestConnection {
  constructor(
    readonly backend: BackendClient,
    readonly moduleSessionId: string,
    readonly opened: Record<string, unknown>,
  ) {}

  /** Stores a connection, starts an editor session and opens it. */
  static async open(
    backend: BackendClient,
    connection: { db_type: string; options: Record<string, unknown> },
    options: RunOptions & { password?: string } = {},
  ): Promise<TestConnection> {
    const [id] = await backend.run("gui.dbConnections.add_db_connection", {
      profile_id: 1,
      connection: { caption: "Test", description: "", settings: {}, tags: null, ...connection },
      folder_path_id: 1,
    });
    const session = await backend.run("gui.sqlEditor.start_session");
    const opened = await backend.run(
      "gui.sqlEditor.open_connection",
      {
        module_session_id: session.module_session_id,
        db_connection_id: id,
        password: options.password,
      },
      options,
    );
    return new TestConnection(backend, session.module_session_id, opened);
  }

  /** Runs a command of this session, by default one for the editor. */
  run(command: string, args = {}, options: RunOptions = {}) {
    const name = command.includes(".") ? command : `gui.sqlEditor.${command}`;
    const all = { module_session_id: this.moduleSessionId, ...args };
    return this.backend.run(name, all, options);
  }

  /** Runs a statement and resolves with its result sets, the packets of each joined. */
  async execute(
    sql: string,
    params?: unknown[],
    command = "gui.sqlEditor.execute",
  ): Promise<ResultSet[]> {
    const args = { module_session_id: this.moduleSessionId, sql, params };
    return joinPackets((await this.backend.results(command, args)) as Packet[]);
  }

  /** The rows of a statement's first result set. */
  async rows(sql: string, params?: unknown[]): Promise<unknown[][]> {
    return (await this.execute(sql, params))[0].rows;
  }
}

export interface ResultSet {
  columns: { name: string; type: string; length: number }[];
  rows: unknown[][];
  rowsAffected: number;
}

interface Packet {
  columns?: ResultSet["columns"];
  rows?: unknown[][];
  total_row_count?: number;
  rows_affected?: number;
}

function joinPackets(packets: Packet[]): ResultSet[] {
  const sets: ResultSet[] = [];
  let current: ResultSet = { columns: [], rows: [], rowsAffected: 0 };
  for (const packet of packets) {
    current.columns.push(...(packet.columns ?? []));
    current.rows.push(...(packet.rows ?? []));
    if (packet.total_row_count === undefined) continue;
    sets.push({ ...current, rowsAffected: packet.rows_affected ?? 0 });
    current = { columns: [], rows: [], rowsAffected: 0 };
  }
  return sets;
}

/** Opens a new SQLite file with the given content. Its statements don't wait for locks. */
export function openSqlite(
  backend: BackendClient,
  content = "",
  parameters = "busy_timeout = 0",
): Promise<TestConnection> {
  const file = join(backend.folder, `${crypto.randomUUID()}.sqlite3`);
  const database = new Database(file);
  database.exec(content);
  database.close();
  const options = { db_file: file, other_parameters: parameters };
  return TestConnection.open(backend, { db_type: "Sqlite", options });
}
