import type {
  DatabaseSession,
  SessionServices,
  SessionTarget,
} from "../../sessions/database-session";
import { SessionLeases } from "../../sessions/leases";
import { queryRows } from "../../sessions/query-rows";

/** Seconds to wait for rows that somebody has locked. Clients wait a little longer for an answer. */
const patience = 5;

/** The sessions that requests work in. What takes long must keep neither others waiting nor the question how far it is. */
export class WorkSessions {
  private readonly requests: SessionLeases;
  private readonly calls: SessionLeases;
  private readonly tasks: SessionLeases;

  constructor(
    readonly target: SessionTarget,
    readonly sessions: SessionServices,
    private readonly leases: SessionLeases,
  ) {
    this.requests = new SessionLeases(sessions);
    this.calls = new SessionLeases(sessions);
    this.tasks = new SessionLeases(sessions);
  }

  /** Reads what is published. */
  forCatalog<Result>(work: Work<Result>): Promise<Result> {
    return this.use(this.leases, work);
  }

  /** The signal tells that nobody waits for the result any longer. */
  forRequest<Result>(work: Work<Result>, signal?: AbortSignal): Promise<Result> {
    return this.use(this.requests, work, signal);
  }

  forCall<Result>(work: Work<Result>, signal: AbortSignal): Promise<Result> {
    return this.use(this.calls, renewed(work), signal);
  }

  forTask<Result>(work: Work<Result>): Promise<Result> {
    return this.use(this.tasks, renewed(work));
  }

  private use<Result>(
    leases: SessionLeases,
    work: Work<Result>,
    signal?: AbortSignal,
  ): Promise<Result> {
    return leases.use(this.target, async (session) => {
      const stop = () => void session.stopStatement();
      signal?.addEventListener("abort", stop);
      try {
        signal?.throwIfAborted();
        await queryRows(session, `SET SESSION korbe_lock_wait_timeout = ${patience}`);
        signal?.throwIfAborted();
        return await work(session);
      } finally {
        signal?.removeEventListener("abort", stop);
      }
    });
  }
}

type Work<Result> = (session: DatabaseSession) => Promise<Result>;

/** What a routine leaves in its session is nothing for the next user. */
const renewed =
  <Result>(work: Work<Result>): Work<Result> =>
  (session) =>
    work(session).finally(() => session.renew());
