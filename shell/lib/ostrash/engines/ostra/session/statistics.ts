import { createHash } from "node:crypto";
import { cut } from "../../../characters";
import { isTypeAhead } from "../reading/column-type";
import { reservedWords } from "../reading/cursor";
import { readTokens } from "../reading/tokens";
import type { ServerFile } from "../storage/server-file";
import { isSqliteFailure } from "./failures";
import type { Settings } from "./settings";

/** What one statement has cost. Times are picoseconds, as the server's own tables count them. */
export interface StatementSample {
  schema: string;
  sql: string;
  /** "statement/sql/select" */
  event: string;
  startedAt: number;
  time: number;
  cpuTime: number;
  lockTime: number;
  rowsSent: number;
  rowsAffected: number;
  warnings: number;
  error?: { code: number; message: string };
}

/** How SQLite goes about a statement, read from its plan. */
export interface PlanFlags {
  scans: number;
  /** Of tables that are read from end to end. */
  rowsRead: number;
  joinScans: number;
  sorts: number;
  temporaryTables: number;
}

export const noPlan: PlanFlags = {
  scans: 0,
  rowsRead: 0,
  joinScans: 0,
  sorts: 0,
  temporaryTables: 0,
};

export interface Digest extends PlanFlags {
  schema: string;
  digest: string;
  text: string;
  sample: string;
  count: number;
  time: number;
  shortest: number;
  longest: number;
  cpuTime: number;
  lockTime: number;
  rowsSent: number;
  rowsAffected: number;
  warnings: number;
  errors: number;
  firstSeen: number;
  lastSeen: number;
  /** Of the session's process, looked up when the counts are written. */
  memory: number;
  /** Executions by the bucket of their time. */
  histogram: Record<number, number>;
}

export interface EventTotals {
  count: number;
  time: number;
  shortest: number;
  longest: number;
}

/** What a session has done so far. */
export interface ThreadRecord {
  user: string;
  memory: number;
  statements: Record<string, EventTotals>;
  waits: Record<string, EventTotals>;
  transactions: EventTotals;
  errors: Record<number, { raised: number; message: string }>;
}

export interface StatementEvent extends StatementSample {
  id: number;
}

const keptEvents = 10;
const shortestPause = 100;
const keptDigests = 5000;

const noTotals = (): EventTotals => ({ count: 0, time: 0, shortest: 0, longest: 0 });

function add(totals: EventTotals, time: number): void {
  totals.shortest = totals.count === 0 ? time : Math.min(totals.shortest, time);
  totals.longest = Math.max(totals.longest, time);
  totals.count++;
  totals.time += time;
}

const growth = 10 ** 0.02;

/** Buckets grow by a twentieth each, from 10 microseconds on. */
function bucketOf(time: number): number {
  return Math.max(0, Math.min(449, Math.floor(Math.log(time / 10_000_000) / Math.log(growth)) + 1));
}

export function bucketBounds(bucket: number): [low: number, high: number] {
  const bound = (index: number) =>
    index <= 0 ? 0 : Math.round(10_000_000 * growth ** (index - 1));
  return [bound(bucket), bound(bucket + 1)];
}

/** Counts what statements cost. Everything is written a moment later, so that no statement waits. */
export class Statistics {
  private readonly digests = new Map<string, Digest>();
  private readonly flags = new Map<string, PlanFlags>();
  private readonly events: StatementEvent[];
  private eventId: number;
  private timer?: NodeJS.Timeout;
  /** Milliseconds until what is counted is written. */
  private pause = shortestPause;
  /** When writing has taken little of the time since it was last done. */
  private mayWriteAt = 0;
  private readonly thread: ThreadRecord;

  constructor(
    private readonly server: ServerFile,
    private readonly session: { id: number; user: string },
    private readonly settings: Settings,
  ) {
    this.events = server
      .all<{ record: string }>(
        "SELECT record FROM events WHERE session = ? ORDER BY id",
        session.id,
      )
      .map(({ record }) => JSON.parse(record));
    this.eventId = this.events.at(-1)?.id ?? 0;
    this.thread = {
      user: session.user,
      memory: 0,
      statements: {},
      waits: {},
      transactions: noTotals(),
      errors: {},
    };
  }

  note(sample: StatementSample, readFlags: () => PlanFlags): void {
    const text = digestText(sample.sql, this.settings);
    const digest = createHash("sha256").update(text).digest("hex");
    const key = `${sample.schema}\n${digest}`;
    if (!this.flags.has(key)) {
      this.flags.set(key, readFlags());
    }
    const known = this.digests.get(key);
    const added = asDigest(sample, digest, text, this.flags.get(key)!);
    this.digests.set(key, known ? merged(known, added) : added);
    this.events.push({ ...sample, sql: cut(sample.sql, 1024), id: ++this.eventId });
    this.events.splice(0, this.events.length - keptEvents);
    this.thread.statements[sample.event] ??= noTotals();
    add(this.thread.statements[sample.event], sample.time);
    if (sample.lockTime > 0) {
      this.noteWait("wait/lock/table/sql/handler", sample.lockTime);
    }
    this.noteWait("wait/io/table/sql/handler", sample.time - sample.lockTime);
    if (sample.error) {
      const { code, message } = sample.error;
      this.thread.errors[code] ??= { raised: 0, message };
      this.thread.errors[code].raised++;
    }
    this.flushSoon();
  }

  /** Others see the session a moment later. */
  flushSoon(): void {
    this.timer ??= setTimeout(() => this.flush(), this.pause).unref();
  }

  /** To be called before a statement. While it runs, no timer does, and a killed one takes along what waits. */
  catchUp(): void {
    if (this.timer && performance.now() >= this.mayWriteAt) this.flush();
  }

  private noteWait(event: string, time: number): void {
    this.thread.waits[event] ??= noTotals();
    add(this.thread.waits[event], time);
  }

  noteTransaction(time: number): void {
    add(this.thread.transactions, time);
  }

  /** Writes what has been counted since the last time. */
  flush(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    this.thread.memory = process.memoryUsage.rss();
    const start = performance.now();
    try {
      this.server.alone(() => this.write());
      this.digests.clear();
    } catch (error) {
      // On a full disk the counts wait for the next time: no session ends because of them.
      if (!isSqliteFailure(error)) throw error;
    }
    // Where many sessions want to write at once, each does so less often, and none waits long for the others.
    const end = performance.now();
    const rest = Math.min(5000, 20 * (end - start));
    this.pause = Math.max(shortestPause, rest);
    this.mayWriteAt = end + rest;
  }

  private write(): void {
    const { server, session } = this;
    for (const added of this.digests.values()) {
      added.memory = this.thread.memory;
      const row = server.get<{ record: string }>(
        "SELECT record FROM digests WHERE schema = ? AND digest = ?",
        added.schema,
        added.digest,
      );
      const record = row ? merged(JSON.parse(row.record), added) : added;
      server.run(
        "INSERT OR REPLACE INTO digests (schema, digest, record) VALUES (?, ?, ?)",
        added.schema,
        added.digest,
        JSON.stringify(record),
      );
    }
    // Whoever is counted again gets a new number, so the lowest were not seen for the longest time.
    const oldest = "SELECT rowid FROM digests ORDER BY rowid DESC LIMIT -1 OFFSET ?";
    server.run(`DELETE FROM digests WHERE rowid IN (${oldest})`, keptDigests);
    server.run("DELETE FROM events WHERE session = ?", session.id);
    for (const event of this.events) {
      server.run(
        "INSERT INTO events (session, id, record) VALUES (?, ?, ?)",
        session.id,
        event.id,
        JSON.stringify(event),
      );
    }
    server.run(
      "INSERT OR REPLACE INTO threads (session, record) VALUES (?, ?)",
      session.id,
      JSON.stringify(this.thread),
    );
  }

  /** Who reads the statistics also finds what was counted a moment ago. */
  private flushWaiting(): void {
    if (this.timer) {
      this.flush();
    }
  }

  allDigests(): Digest[] {
    this.flushWaiting();
    return this.server
      .all<{ record: string }>("SELECT record FROM digests")
      .map(({ record }) => JSON.parse(record));
  }

  allThreads(): Map<number, ThreadRecord> {
    this.flushWaiting();
    const rows = this.server.all<{ session: number; record: string }>(
      "SELECT session, record FROM threads",
    );
    return new Map(rows.map(({ session, record }) => [session, JSON.parse(record)]));
  }

  allEvents(): (StatementEvent & { session: number })[] {
    this.flushWaiting();
    return this.server
      .all<{ session: number; record: string }>(
        "SELECT session, record FROM events ORDER BY session, id",
      )
      .map(({ session, record }) => ({ session, ...JSON.parse(record) }));
  }

  /** TRUNCATE on one of the server's summaries starts its counting anew. */
  reset(table: string): void {
    this.digests.clear();
    if (/digest|histogram/.test(table)) {
      this.server.run("DELETE FROM digests");
    }
  }

  /** What sessions have waited for, also those that have ended since the server's start. */
  allWaits(): Pick<ThreadRecord, "user" | "waits">[] {
    const ended = this.server.all<{ record: string }>("SELECT record FROM ended_threads");
    return [...this.allThreads().values(), ...ended.map(({ record }) => JSON.parse(record))];
  }

  close(): void {
    this.flush();
    this.server.run("DELETE FROM events WHERE session = ?", this.session.id);
    this.server.endThread(this.session.id);
  }
}

/** Words of the server in statements like SHOW GLOBAL STATUS; in others they are names. */
const plainWords = new Set(
  "COLUMNS CONNECTION ENGINES ERRORS EVENTS FIELDS FULL GLOBAL GRANTS LOCAL PLUGINS PRIVILEGES PROCESSLIST QUERY SESSION STATUS TABLES TRANSACTION TRIGGERS USER VARIABLES WARNINGS WORK".split(
    " ",
  ),
);
const plainStatements = new Set("COMMIT KILL ROLLBACK SHOW START".split(" "));

/** A name follows these, also when a bracket comes next. */
const beforeNames = new Set(
  "CALL EXISTS FUNCTION INDEX INTO KEY PROCEDURE REFERENCES TABLE VIEW WITH RECURSIVE".split(" "),
);

/** A dump can have millions in one statement, which then counts by its beginning. */
const mostTokens = 2000;

/** The statement without its values, so that like statements count together. */
function digestText(sql: string, settings: Pick<Settings, "readingMode">): string {
  const tokens = readTokens(sql, settings.readingMode(), mostTokens);
  const isPlain = plainStatements.has(tokens[0].upper);
  const text = tokens
    .filter(({ kind, value }) => kind !== "end" && value !== ";")
    .map((token, index) => {
      if (["text", "number", "bytes", "parameter"].includes(token.kind)) return "?";
      const before = tokens[index - 1];
      const isNamed = before?.value === "." || beforeNames.has(before?.upper);
      // In a definition, a name has its type behind it.
      const isType =
        /^(CREATE|ALTER)$/.test(tokens[0].upper) &&
        isTypeAhead({ token }) &&
        (before?.kind === "name" || (before?.kind === "word" && !reservedWords.has(before.upper)));
      const isCall = tokens[index + 1]?.value === "(" && !isNamed;
      const isWord =
        token.kind === "word" &&
        (index === 0 ||
          isCall ||
          isType ||
          (before?.upper === "WITH" && ["RECURSIVE", "ROLLUP"].includes(token.upper)) ||
          reservedWords.has(token.upper) ||
          (isPlain && plainWords.has(token.upper)));
      return isWord
        ? token.upper
        : token.kind === "word" || token.kind === "name"
          ? `\`${token.value}\``
          : sql.slice(token.start, token.end);
    })
    .join(" ");
  return text
    .replace(/ \. /g, ".")
    .replace(/\( \?( , \?)+ \)/g, "(...)")
    .replace(/\(\.\.\.\)( , \(\.\.\.\))+/g, "(...) /* , ... */")
    .replace(/( \/\* , \.\.\. \*\/) ,( \([ ?,]*)?$/, "$1")
    .replace(/\( \?[ ?,]*$/, "(...)");
}

function asDigest(sample: StatementSample, digest: string, text: string, flags: PlanFlags): Digest {
  return {
    ...flags,
    schema: sample.schema,
    digest,
    text: cut(text, 1024),
    sample: cut(sample.sql, 1024),
    count: 1,
    time: sample.time,
    shortest: sample.time,
    longest: sample.time,
    cpuTime: sample.cpuTime,
    lockTime: sample.lockTime,
    rowsSent: sample.rowsSent,
    rowsAffected: sample.rowsAffected,
    warnings: sample.warnings,
    errors: sample.error ? 1 : 0,
    firstSeen: sample.startedAt,
    lastSeen: sample.startedAt,
    memory: 0,
    histogram: { [bucketOf(sample.time)]: 1 },
  };
}

/** At least those that were sent, and those of tables that were read whole. */
export const rowsExamined = ({ rowsRead, rowsSent }: Digest): number =>
  Math.max(rowsSent, rowsRead ?? 0);

function merged(one: Digest, other: Digest): Digest {
  const result = { ...one };
  const sums = [
    ...([
      "count",
      "time",
      "cpuTime",
      "lockTime",
      "rowsSent",
      "rowsAffected",
      "warnings",
      "errors",
    ] as const),
    ...(["scans", "rowsRead", "joinScans", "sorts", "temporaryTables"] as const),
  ];
  for (const name of sums) {
    result[name] += other[name];
  }
  result.shortest = Math.min(one.shortest, other.shortest);
  result.longest = Math.max(one.longest, other.longest);
  result.firstSeen = Math.min(one.firstSeen, other.firstSeen);
  result.lastSeen = Math.max(one.lastSeen, other.lastSeen);
  result.memory = Math.max(one.memory, other.memory);
  result.histogram = { ...one.histogram };
  for (const [bucket, count] of Object.entries(other.histogram)) {
    result.histogram[Number(bucket)] = (result.histogram[Number(bucket)] ?? 0) + count;
  }
  return result;
}

/** The time within which a share of the executions came to their end. */
export function quantile(histogram: Record<number, number>, share: number): number {
  const total = Object.values(histogram).reduce((sum, count) => sum + count, 0);
  let seen = 0;
  for (const [bucket, count] of Object.entries(histogram).sort(
    ([one], [other]) => Number(one) - Number(other),
  )) {
    seen += count;
    if (seen >= total * share) return bucketBounds(Number(bucket))[1];
  }
  return 0;
}
