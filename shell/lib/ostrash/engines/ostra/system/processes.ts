import type { SessionRecord } from "../../engine";
import type { Lock } from "../session/locks";
import type { ServerSession } from "../session/server-session";
import type { Digest } from "../session/statistics";
import type { Row } from "../session/system-tables";
import { threadId } from "../session/variables";

/** A session as others see it: who, since when, and what it is doing. */
export interface Process {
  id: number;
  thread: number;
  user: string;
  host: string;
  schema: string | null;
  command: "Query" | "Sleep";
  seconds: number;
  state: string | null;
  statement: string | null;
  isOwn: boolean;
  record: SessionRecord;
}

/** Those that the account may see. */
export function processes(session: ServerSession): Process[] {
  const { account } = session.parts;
  const seesAll = session.rights.allows("PROCESS");
  return allProcesses(session).filter((process) => seesAll || process.user === account.user);
}

/** The last statements of each session that the account may see. */
export function seenEvents(session: ServerSession) {
  const ids = new Set(processes(session).map(({ id }) => id));
  return session.parts.statistics.allEvents().filter((event) => ids.has(event.session));
}

/** What all sessions together have run. Nobody can tell which of it was the account's own. */
export function seenDigests({ parts, rights }: ServerSession): Digest[] {
  rights.meet({ any: ["PROCESS"] });
  return parts.statistics.allDigests();
}

export function allProcesses(session: ServerSession): Process[] {
  const { host } = session.parts;
  const waiting = new Map(
    session.locks
      .list()
      .filter((lock) => lock.status === "PENDING")
      .map((lock) => [lock.session, lock.kind]),
  );
  return host
    .sessions()
    .map((record) => describe(record, record.id === host.sessionId, waiting.get(record.id)));
}

/** A transaction begins, for others, with the first table that it uses. */
export function transactionStart(session: ServerSession, { id, record }: Process): number {
  const used = session.locks.list().filter((lock) => lock.session === id && lock.kind === "table");
  return Math.min(
    ...used.map(({ since }) => since),
    record.statement?.startedAt ?? record.openedAt,
  );
}

const waitingFor: Record<Lock["kind"], string> = {
  table: "Waiting for table metadata lock",
  row: "updating",
  named: "User lock",
};

function describe(record: SessionRecord, isOwn: boolean, waits?: Lock["kind"]): Process {
  const { id, statement, options, currentSchema, openedAt } = record;
  const runs = statement !== undefined && statement.endedAt === undefined;
  const since = (runs ? statement.startedAt : statement?.endedAt) ?? openedAt;
  return {
    id,
    thread: threadId(id),
    user: String(options.user ?? ""),
    host: "localhost",
    schema: currentSchema || null,
    command: runs ? "Query" : "Sleep",
    seconds: Math.max(0, Math.floor((Date.now() - since) / 1000)),
    state: runs ? (waits ? waitingFor[waits] : "executing") : null,
    statement: runs ? statement.sql : null,
    isOwn,
    record,
  };
}

export function processRows(session: ServerSession): Row[] {
  return processes(session).map((process) => ({
    ID: process.id,
    USER: process.user,
    HOST: process.host,
    DB: process.schema,
    COMMAND: process.command,
    TIME: process.seconds,
    STATE: process.state ?? "",
    INFO: process.statement,
  }));
}
