import { randomUUID } from "node:crypto";
import type { StoreDatabase } from "./store";

/** Who works with this backend. Stored, so that a page can go on after a restart. */
export interface WebSession {
  uuid: string;
  /** Undefined until somebody has signed in. */
  userId?: number;
  profileId?: number;
}

export class WebSessions {
  constructor(private readonly database: StoreDatabase) {}

  /** The session with the given id when it was signed in and not signed out, else a new one. */
  resume(uuid: string | undefined): { session: WebSession; recovered: boolean } {
    const row = uuid
      ? (this.database.prepare("select * from web_sessions where uuid = ?").get(uuid) as
          | { user_id: number; profile_id: number }
          | undefined)
      : undefined;
    if (!uuid || !row) return { session: { uuid: randomUUID() }, recovered: false };
    return {
      session: { uuid, userId: row.user_id, profileId: row.profile_id },
      recovered: true,
    };
  }

  save({ uuid, userId, profileId }: WebSession): void {
    if (userId === undefined) {
      this.database.prepare("delete from web_sessions where uuid = ?").run(uuid);
      return;
    }
    const save = this.database.transaction(() => {
      this.database
        .prepare("delete from web_sessions where user_id = ? or uuid = ?")
        .run(userId, uuid);
      this.database
        .prepare("insert into web_sessions (uuid, user_id, profile_id) values (?, ?, ?)")
        .run(uuid, userId, profileId);
    });
    save();
  }
}
