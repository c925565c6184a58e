import type {
  ConnectionTarget,
  EngineAccounts,
  EngineCatalog,
  EngineInfo,
  PlanStep,
  SessionRecord,
  ToldError,
} from "../engines/engine";

/** Tells the program that it was started to hold a database session. */
export const sessionProcessFlag = "--database-session";

/** What the backend asks of a session's process, over its standard input, one call at a time. */
export interface SessionCalls {
  open(start: SessionStart): OpenedSession;
  /** Result packets go ahead of the answer, written as JSON. */
  execute(sql: string, params: unknown[], packetSize: number, forPage: boolean): void;
  explain(sql: string, analyze: boolean): PlanStep;
  noteStopped(sql: string, startedAt: number): void;
  setCurrentSchema(name: string): void;
  setAutoCommit(on: boolean): void;
  startTransaction(): void;
  commit(): void;
  rollback(): void;
  catalog<Name extends keyof EngineCatalog>(
    name: Name,
    ...args: Parameters<EngineCatalog[Name]>
  ): ReturnType<EngineCatalog[Name]>;
  accounts<Name extends keyof EngineAccounts>(
    name: Name,
    ...args: Parameters<EngineAccounts[Name]>
  ): ReturnType<EngineAccounts[Name]>;
  close(): void;
}

export interface SessionStart extends ConnectionTarget {
  dbType: string;
  sessionId: number;
  dataFolder: string;
}

export interface OpenedSession {
  info: EngineInfo;
}

/** What is known of a session after each call, so that it can be listed and opened again. */
export interface SessionState {
  currentSchema: string;
  autoCommit: boolean;
  inTransaction: boolean;
  hasObjectsOfItsOwn?: boolean;
  attached?: Record<string, string>;
  settings?: string[];
  sqlMode: string;
}

export interface CallMessage {
  call: keyof SessionCalls;
  args: unknown[];
}

/** From the session's process: the answer to the call, or a question in the middle of it. */
export type SessionMessage =
  | { result?: unknown; state?: SessionState }
  | { error: ToldError; state?: SessionState }
  | { ask: keyof HostCalls; args: unknown[] };

/** What a session's process asks while it works. The answer is a line on `answerDescriptor`. */
export interface HostCalls {
  isStopped(): boolean;
  mayCommit(): boolean;
  hasCommitted(): void;
  sessions(): SessionRecord[];
  kill(sessionId: number, what: "session" | "statement"): boolean;
}

export interface HostAnswer {
  result?: unknown;
  error?: ToldError;
}

export const answerDescriptor = 3;

/** Frames on the standard output of a session's process: length, kind, content. */
export enum FrameKind {
  /** One result packet, passed on to the page as it is. */
  Packet = 1,
  /** A `SessionMessage`. */
  Message = 2,
}

const headSize = 5;

export function frameHead(kind: FrameKind, length: number): Uint8Array {
  const head = Buffer.alloc(headSize);
  head.writeUInt32LE(length, 0);
  head.writeUInt8(kind, 4);
  return head;
}

/** Puts frames together again from the pieces in which they arrive. */
export class FrameReader {
  private pieces: Buffer[] = [];
  private size = 0;

  constructor(private readonly onFrame: (kind: FrameKind, content: Buffer[]) => void) {}

  push(piece: Buffer): void {
    this.pieces.push(piece);
    this.size += piece.length;
    while (this.size >= headSize) {
      const head = this.headOfFrame();
      const length = head.readUInt32LE(0);
      if (this.size < headSize + length) return;
      this.take(headSize);
      this.onFrame(head.readUInt8(4), this.take(length));
    }
  }

  private headOfFrame(): Buffer {
    if (this.pieces[0].length < headSize) this.pieces = [Buffer.concat(this.pieces)];
    return this.pieces[0];
  }

  /** Removes so many bytes from the front, without copying them. */
  private take(length: number): Buffer[] {
    const taken: Buffer[] = [];
    let missing = length;
    while (missing > 0) {
      const piece = this.pieces[0];
      if (piece.length <= missing) {
        taken.push(piece);
        this.pieces.shift();
        missing -= piece.length;
      } else {
        taken.push(piece.subarray(0, missing));
        this.pieces[0] = piece.subarray(missing);
        missing = 0;
      }
    }
    this.size -= length;
    return taken;
  }
}
