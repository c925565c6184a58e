import { RawJson } from "../../../../protocol/exact-json";
import { errorCode, type ToldError } from "../engines/engine";
import type { DatabaseSession, SessionServices } from "../sessions/database-session";
import { isAccepted } from "../sessions/is-accepted";
import { SessionLeases } from "../sessions/leases";
import { queryRows } from "../sessions/query-rows";
import type { TransactionCall } from "../sessions/working-session";
import type { LendingAnswer, LendingCall, LendingCalls, WorkKind } from "./http/lending";
import { tableName } from "./metadata/tables";
import type { ServiceAccount } from "./service-account";

/** Seconds to wait for rows that somebody has locked. Clients wait a little longer for an answer. */
const patience = 5;

interface Loan {
  /** None until one is free. */
  session?: DatabaseSession;
  isStopped: boolean;
  giveBack(): void;
  /** Settled when the session is ready for others. */
  returned?: Promise<void>;
}

/** Lends sessions to the process of a REST service, one for each piece of work. */
export class SessionLender {
  private readonly loans = new Map<number, Loan>();
  private readonly leases: Record<WorkKind, SessionLeases>;

  constructor(
    private readonly account: ServiceAccount,
    private readonly sessions: SessionServices,
    catalog: SessionLeases,
    /** Resolves when the service keeps up. */
    private readonly tell: (answer: LendingAnswer) => Promise<void>,
  ) {
    const [request, change, check, call, task] = Array.from(
      { length: 5 },
      () => new SessionLeases(sessions),
    );
    this.leases = { catalog, request, change, check, call, task };
  }

  async answer({ args, id, name }: LendingCall): Promise<void> {
    const onPacket = (packet: Buffer[]) => this.tell({ id, packet });
    try {
      const call = this.calls[name] as (...args: unknown[]) => Promise<unknown>;
      await this.tell({ id, result: await call(...args, onPacket) });
    } catch (error) {
      const { code, isOwnText, message } = error as ToldError;
      // Somebody has given the account another password, or has dropped it.
      if (code === errorCode.accessDenied) this.account.isKept = false;
      await this.tell({ id, error: { message, code, isOwnText } });
    }
  }

  /** Takes everything back, whatever was under way. */
  end(): void {
    for (const id of this.loans.keys()) {
      void this.calls.stop(id);
      this.loans.get(id)?.giveBack();
    }
  }

  private readonly calls: LendingCalls = {
    begin: (id, kind) =>
      new Promise((began, failed) => {
        const loan: Loan = { isStopped: false, giveBack: () => {} };
        const over = new Promise<void>((resolve) => {
          loan.giveBack = resolve;
        });
        this.loans.set(id, loan);
        const start = performance.now();
        const lend = async (session: DatabaseSession) => {
          // Some of the time has gone by while others had the sessions.
          const waited = Math.round((performance.now() - start) / 1000);
          const left = Math.max(patience - waited, 1);
          // Of sessions from before the server changed its zone, times would come by another clock.
          const sql = `SET korbe_lock_wait_timeout = ${left}, time_zone = @@GLOBAL.time_zone`;
          await queryRows(session, sql);
          if (loan.isStopped) throw new Error("Nobody waits for it any longer.");
          loan.session = session;
          began();
          await over;
          // What a routine leaves in its session is nothing for the next user.
          if (kind === "check" || kind === "call" || kind === "task") await session.renew();
        };
        loan.returned = this.leases[kind].use(this.account.target, lend).finally(() => {
          this.loans.delete(id);
        });
        loan.returned.catch(failed);
      }),
    execute: (id, sql, params, packetSize, onPacket?: unknown) =>
      this.borrowed(id).execute(
        sql,
        params.map((text) => new RawJson(text)),
        packetSize,
        onPacket as (packet: Buffer[]) => Promise<void>,
      ),
    call: (id, name: TransactionCall) => this.borrowed(id).call(name),
    stop: async (id) => {
      const loan = this.loans.get(id);
      if (loan) loan.isStopped = true;
      await loan?.session?.stopStatement();
    },
    end: async (id) => {
      const loan = this.loans.get(id);
      loan?.giveBack();
      await loan?.returned;
    },
    catalogVersion: () =>
      this.leases.catalog.use(this.account.target, async (session) => {
        const sql = `SELECT metadata_version AS version FROM ${tableName("config")}`;
        return (await queryRows(session, sql))[0].version;
      }),
    isAccount: (user, password) => {
      const { target } = this.account;
      const theirs = { ...target, options: { ...target.options, user }, password };
      return isAccepted(theirs, this.sessions).catch(() => false);
    },
  };

  private borrowed(id: number): DatabaseSession {
    const session = this.loans.get(id)?.session;
    if (!session) throw new Error("The session has been given back.");
    return session;
  }
}
