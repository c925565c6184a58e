import { writeJson } from "../../../../../protocol/exact-json";
import { errorFrom } from "../../engines/engine";
import type { PacketReceiver } from "../../sessions/database-session";
import type { TransactionCall, WorkingSession } from "../../sessions/working-session";
import type { LendingAnswer, LendingCall, LendingCalls, ServiceStart, WorkKind } from "./lending";

/** The sessions that requests work in, borrowed from the backend. */
export class WorkSessions {
  private readonly asked = new Map<number, Asked>();
  private lastId = 0;

  constructor(
    private readonly start: ServiceStart,
    private readonly send: (call: LendingCall) => void,
  ) {}

  /** Reads what is published. */
  forCatalog<Result>(work: Work<Result>): Promise<Result> {
    return this.use("catalog", work);
  }

  /** The signal tells that nobody waits for the result any longer. */
  forRequest<Result>(work: Work<Result>, signal?: AbortSignal): Promise<Result> {
    return this.use("request", work, signal);
  }

  forChange<Result>(work: Work<Result>, signal: AbortSignal): Promise<Result> {
    return this.use("change", work, signal);
  }

  /** Asks a procedure whether a request may be served. */
  forCheck<Result>(work: Work<Result>, signal: AbortSignal): Promise<Result> {
    return this.use("check", work, signal);
  }

  forCall<Result>(work: Work<Result>, signal: AbortSignal): Promise<Result> {
    return this.use("call", work, signal);
  }

  forTask<Result>(work: Work<Result>): Promise<Result> {
    return this.use("task", work);
  }

  catalogVersion(): Promise<unknown> {
    return this.ask("catalogVersion", []);
  }

  isAccount(user: string, password: string): Promise<boolean> {
    return this.ask("isAccount", [user, password]) as Promise<boolean>;
  }

  receive(answer: LendingAnswer): void {
    const asked = this.asked.get(answer.id);
    if (!asked) return;
    if ("packet" in answer) return void asked.onPacket?.(answer.packet.map(Buffer.from));
    this.asked.delete(answer.id);
    if ("error" in answer) asked.reject(errorFrom(answer.error));
    else asked.resolve(answer.result);
  }

  private async use<Result>(
    kind: WorkKind,
    work: Work<Result>,
    signal?: AbortSignal,
  ): Promise<Result> {
    const { dataFolder, target } = this.start;
    const id = ++this.lastId;
    let isStopped = false;
    const session: WorkingSession = {
      ...{ dataFolder, target },
      execute: async (sql, params, packetSize, onPacket) => {
        // What is stopped between two statements would go on with the next one.
        if (isStopped) throw new Error("Nobody waits for it any longer.");
        const texts = params.map((value) => writeJson(value));
        await this.ask("execute", [id, sql, texts, packetSize], onPacket);
      },
      call: async (name: TransactionCall) => void (await this.ask("call", [id, name])),
      stopStatement: async () => {
        isStopped = true;
        await this.ask("stop", [id]);
      },
    };
    const stop = () => void session.stopStatement();
    signal?.throwIfAborted();
    signal?.addEventListener("abort", stop);
    try {
      await this.ask("begin", [id, kind]);
      try {
        signal?.throwIfAborted();
        return await work(session);
      } finally {
        await this.ask("end", [id]);
      }
    } finally {
      signal?.removeEventListener("abort", stop);
    }
  }

  private ask<Name extends keyof LendingCalls>(
    name: Name,
    args: Parameters<LendingCalls[Name]>,
    onPacket?: PacketReceiver,
  ): Promise<unknown> {
    const id = ++this.lastId;
    return new Promise((resolve, reject) => {
      this.asked.set(id, { resolve, reject, onPacket });
      this.send({ id, name, args } as LendingCall);
    });
  }
}

type Work<Result> = (session: WorkingSession) => Promise<Result>;

interface Asked {
  resolve(result: unknown): void;
  reject(error: Error): void;
  onPacket?: PacketReceiver;
}
