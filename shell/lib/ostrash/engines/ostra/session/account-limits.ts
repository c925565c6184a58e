import type { SessionRecord } from "../../engine";
import { serverError } from "../errors";
import type { ServerSession } from "./server-session";

const hour = 3_600_000;

/**
 * Counts a use of something and answers how many there were within an hour. One that begins in the
 * future, by a clock that was ahead, begins now.
 */
const countUse = `
  INSERT INTO uses VALUES (:user, :host, :resource, :now, 1) ON CONFLICT DO UPDATE SET
    count = iif(since <= :now - ${hour}, 1, count + 1),
    since = iif(since <= :now - ${hour} OR since > :now, :now, since)
  RETURNING count`;

const changingWords = new Set(
  "alter create delete drop grant insert rename replace revoke truncate update".split(" "),
);

/**
 * Keeps accounts within their limits. Whoever manages connections has none: nobody else could lift
 * them again.
 */
export class AccountLimits {
  /** Called when a session has signed in and before it does anything. */
  checkConnection(session: ServerSession, isSameUser: (other: SessionRecord) => boolean): void {
    const { account, host, server, settings } = session.parts;
    if (this.isFree(session)) return;
    const others = host.sessions().filter(({ id }) => id !== host.sessionId);
    if (others.length >= Number(settings.get("GLOBAL", "max_connections"))) {
      server.count("Connection_errors_max_connections");
      throw serverError("tooManyConnections");
    }
    const most =
      account.maxUserConnections || Number(settings.get("GLOBAL", "max_user_connections"));
    const own = others.filter(isSameUser).length;
    if (most > 0 && own >= most) {
      throw serverError("limitExceeded", account.user, "max_user_connections", own);
    }
    this.use(session, "max_connections_per_hour", account.maxConnections);
  }

  countStatement(session: ServerSession, word: string): void {
    const { maxQuestions, maxUpdates } = session.parts.account;
    if (maxQuestions + maxUpdates === 0 || this.isFree(session)) return;
    this.use(session, "max_questions", maxQuestions);
    if (changingWords.has(word)) this.use(session, "max_updates", maxUpdates);
  }

  private isFree({ rights }: ServerSession): boolean {
    return rights.allows("CONNECTION_ADMIN");
  }

  private use({ parts }: ServerSession, resource: string, most: number): void {
    if (most === 0) return;
    const { host, user } = parts.account;
    const found = parts.server.get<{ count: number }>(countUse, {
      user,
      host,
      resource,
      now: Date.now(),
    });
    if (found!.count > most) throw serverError("limitExceeded", user, resource, most);
  }
}
