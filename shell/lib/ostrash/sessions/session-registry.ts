import type { SessionRecord } from "../engines/engine";
import type { DatabaseSession } from "./database-session";

/** All open database sessions, so that those of one server can see and end each other. */
export class SessionRegistry {
  private readonly sessions = new Map<number, DatabaseSession>();
  private lastId = 0;

  newId(): number {
    return ++this.lastId;
  }

  put(session: DatabaseSession): void {
    this.sessions.set(session.connectionId, session);
  }

  remove(id: number): void {
    this.sessions.delete(id);
  }

  /** Those of the server with this folder. One whose process has died holds nothing any more. */
  list(dataFolder: string): SessionRecord[] {
    return [...this.sessions.values()]
      .filter((session) => session.isOpen && session.dataFolder === dataFolder)
      .map((session) => session.record());
  }

  /** Resolves when the session or its statement has really ended, and fails when the statement goes on. */
  async kill(dataFolder: string, id: number, what: "session" | "statement"): Promise<boolean> {
    const session = this.sessions.get(id);
    if (session?.dataFolder !== dataFolder) return false;
    if (what === "session") await session.end();
    else await session.stopStatement({ keepsTransaction: true });
    return true;
  }
}
