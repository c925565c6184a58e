import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import {
  type EngineError,
  type EngineHost,
  type EngineSession,
  interruption,
  type SessionRecord,
} from "../../engine";
import { engine } from "..";

/** What a statement answers: its result sets, or only the number of changed rows. */
export interface Answer {
  columns: string[];
  types: string[];
  rows: unknown[][];
}

/** A session that answers in plain values. */
export class TestClient {
  constructor(
    readonly session: EngineSession,
    readonly id: number,
  ) {}

  /** All result sets of a statement. */
  sets(sql: string, ...params: unknown[]): Answer[] {
    const sets: Answer[] = [];
    this.session.execute(sql, params, {
      columns: (columns) =>
        sets.push({
          columns: columns.map(({ name }) => name),
          types: columns.map(({ type }) => type),
          rows: [],
        }),
      row: (values) => sets.at(-1)!.rows.push([...values]),
      end: () => {},
    });
    return sets;
  }

  rows(sql: string, ...params: unknown[]): unknown[][] {
    return this.sets(sql, ...params)[0].rows;
  }

  /** The first value of the first row. */
  value(sql: string, ...params: unknown[]): unknown {
    return this.rows(sql, ...params)[0]?.[0];
  }

  /** Runs a statement and answers how many rows it has changed. */
  run(sql: string, ...params: unknown[]): number {
    let changed = 0;
    this.session.execute(sql, params, {
      columns() {},
      row() {},
      end: ({ rowsAffected }) => {
        changed += rowsAffected;
      },
    });
    return changed;
  }

  /** Number and text of the error that a statement ends with. */
  error(sql: string, ...params: unknown[]): string {
    try {
      this.run(sql, ...params);
    } catch (error) {
      return `${(error as EngineError).code}: ${(error as Error).message}`;
    }
    return "no error";
  }
}

/** A server in an empty folder, with as many sessions as a test opens. */
export class TestServer {
  /** Sessions in other processes, which the backend would know as well. */
  readonly others: SessionRecord[] = [];
  /** Somebody stops the statement that runs. */
  isStopping = false;
  private readonly clients = new Map<number, TestClient>();
  private readonly records = new Map<number, SessionRecord>();

  constructor(readonly folder = mkdtempSync(join(tmpdir(), "ostra-server-"))) {}

  connect(
    options: Record<string, unknown> = {},
    password?: string,
    newPassword?: string,
  ): TestClient {
    const id = this.records.size + 1;
    const all = { ...engine.sample!.options, ...options };
    const record: SessionRecord = {
      id,
      options: all,
      currentSchema: "",
      inTransaction: false,
      openedAt: Date.now(),
    };
    this.records.set(id, record);
    const client = new TestClient(
      engine.open({ options: all, password, newPassword }, this.host(id)),
      id,
    );
    this.clients.set(id, client);
    return client;
  }

  private host(sessionId: number): EngineHost {
    return {
      sessionId,
      dataFolder: this.folder,
      sessions: () => [
        ...[...this.clients].map(([id, { session }]) => ({
          ...this.records.get(id)!,
          currentSchema: session.currentSchema(),
          inTransaction: session.inTransaction(),
        })),
        ...this.others,
      ],
      kill: (id) => {
        this.close(id);
        return true;
      },
      commit: (work) => {
        if (this.isStopping) throw interruption();
        work();
      },
    };
  }

  disconnect({ id }: TestClient): void {
    this.close(id);
  }

  private close(id: number): void {
    this.clients.get(id)?.session.close();
    this.clients.delete(id);
  }

  /** Ends all sessions and removes the folder. */
  stop(): void {
    for (const id of this.clients.keys()) {
      this.close(id);
    }
    rmSync(this.folder, { recursive: true, force: true });
  }
}
