import { withoutSecrets } from "../formatting/secrets";
import type { StoreDatabase } from "./store";

export interface HistoryEntry {
  /** 0 is the newest. */
  index: number;
  code: string;
  language_id: string;
  current_timestamp: string;
}

/** The page reads the whole list after each run, so it must not grow for ever. */
const longestHistory = { entries: 1000, bytes: 10_000_000 };

/** The code that was run in the notebooks of each connection. */
export class ExecutionHistory {
  constructor(private readonly database: StoreDatabase) {}

  add(profileId: number, connectionId: number, code: string, languageId: string): void {
    const kept = /sql|ostra/.test(languageId) ? withoutSecrets(code) : code;
    const add = this.database.transaction(() => {
      this.database
        .prepare(
          // A page can outlive its connection, whose history has gone with it.
          `insert into execution_history (profile_id, connection_id, code, language_id, executed_at)
           select ?, id, ?, ?, ? from connections where id = ?`,
        )
        .run(profileId, kept, languageId, new Date().toISOString(), connectionId);
      this.database
        .prepare(
          `delete from execution_history where id in (
             select id from (
               select id, row_number() over newest as number, sum(octet_length(code)) over newest as size
               from execution_history where profile_id = ? and connection_id = ?
               window newest as (order by id desc))
             where number > 1 and (number > ? or size > ?))`,
        )
        .run(profileId, connectionId, longestHistory.entries, longestHistory.bytes);
    });
    add();
  }

  /** Newest first; with a length of 0 or more, each code is cut to it. */
  list(profileId: number, connectionId: number, codeLength = -1, language?: string) {
    const entries = this.database
      .prepare(
        `select row_number() over (order by id desc) - 1 as "index",
           iif($length < 0, code, substr(code, 1, $length)) as code, language_id,
           executed_at as current_timestamp
         from execution_history where profile_id = $profileId and connection_id = $connectionId
         order by id desc`,
      )
      .all({ profileId, connectionId, length: codeLength }) as HistoryEntry[];
    return entries.filter((entry) => language === undefined || entry.language_id === language);
  }

  get(profileId: number, connectionId: number, index: number): HistoryEntry {
    const { id: _, ...entry } = this.row(profileId, connectionId, index);
    return entry;
  }

  remove(profileId: number, connectionId: number, index: number): void {
    const { id } = this.row(profileId, connectionId, index);
    this.database.prepare("delete from execution_history where id = ?").run(id);
  }

  private row(profileId: number, connectionId: number, index: number) {
    const row = this.database
      .prepare(
        `select id, code, language_id, executed_at as current_timestamp
         from execution_history where profile_id = ? and connection_id = ?
         order by id desc limit 1 offset ?`,
      )
      .get(profileId, connectionId, Math.max(index, 0));
    if (!row || index < 0) throw new Error(`The history has no entry ${index}.`);
    return { ...(row as Omit<HistoryEntry, "index"> & { id: number }), index };
  }
}
