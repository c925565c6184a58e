import type { PacketReceiver, SessionTarget } from "./database-session";

/** What a piece of work needs of its session, which may belong to another process. */
export interface WorkingSession {
  readonly target: SessionTarget;
  readonly dataFolder: string;
  execute(
    sql: string,
    params: unknown[],
    packetSize: number,
    onPacket: PacketReceiver,
  ): Promise<void>;
  call(name: TransactionCall): Promise<void>;
  stopStatement(): Promise<void>;
}

export type TransactionCall = "startTransaction" | "commit" | "rollback";
