import { readSync, writeSync } from "node:fs";
import { bytesIn, readJson, writeJson } from "../../../../protocol/exact-json";
import { engines } from "../engines";
import {
  type EngineAccounts,
  type EngineCatalog,
  EngineError,
  type EngineSession,
  errorFrom,
  interruption,
  lostError,
} from "../engines/engine";
import { readLines } from "../read-lines";
import { endWithBackend } from "./lifeline";
import { PacketWriter } from "./packet-writer";
import {
  answerDescriptor,
  type CallMessage,
  FrameKind,
  frameHead,
  type HostAnswer,
  type HostCalls,
  type SessionCalls,
  type SessionMessage,
  type SessionState,
} from "./session-channel";

/** Holds one database session and serves the backend's calls until it hangs up. */
export function runSessionProcess(): void {
  // The backend decides when a session ends, also when both get the Ctrl+C of a terminal.
  process.on("SIGINT", () => {});
  let idle: NodeJS.Timeout | undefined;
  const restIn = (milliseconds: number) => {
    idle = setTimeout(() => {
      if (!session?.rest) return;
      try {
        session.rest();
      } catch {
        // What it could not do has time until the next one.
      }
      restIn(2000);
    }, milliseconds);
  };
  const serve = (line: string) => {
    clearTimeout(idle);
    const { call, args } = readJson(line) as CallMessage;
    send(answerTo(call, args));
    restIn(500);
  };
  endWithBackend();
  readLines(process.stdin, serve, leave);
}

let session: EngineSession | undefined;

function leave(): never {
  try {
    session?.close();
  } finally {
    process.exit(0);
  }
}

function answerTo(call: keyof SessionCalls, args: unknown[]): SessionMessage {
  try {
    const run = calls[call] as (...args: unknown[]) => unknown;
    return { result: run(...args), state: stateOf(session) };
  } catch (error) {
    const message = error instanceof Error ? error.message : String(error);
    const { code, isOwnText } = error instanceof EngineError ? error : {};
    return { error: { message, code, isOwnText }, state: stateOf(session) };
  }
}

const calls: SessionCalls = {
  open({ dbType, sessionId, dataFolder, ...target }) {
    const engine = engines[dbType];
    if (!engine) throw new Error(`There is no database of the type "${dbType}".`);
    session = engine.open(target, {
      sessionId,
      dataFolder,
      sessions: () => ask("sessions"),
      kill: (id, what) => ask("kill", id, what),
      commit(work, isLast) {
        if (!ask("mayCommit")) throw interruption();
        try {
          work();
        } finally {
          if (!isLast) ask("hasCommitted");
        }
      },
      checkStopped,
    });
    return { info: session.info };
  },
  execute(sql, params, packetSize, forPage) {
    const write = (json: Uint8Array, hasRows: boolean) => {
      // A count alone goes with what follows: with the end of the statement at the latest.
      if (hasRows) writeFrame(FrameKind.Packet, json);
      else heldBack.push(frameHead(FrameKind.Packet, json.length), Buffer.from(json));
    };
    const values = params.map((value) => bytesIn(value) ?? value);
    nextCheck = performance.now() + checkPause;
    try {
      opened().execute(sql, values, new PacketWriter(packetSize, write, checkStopped), forPage);
    } finally {
      if (session?.hasEnded) calls.close();
    }
  },
  explain: (sql, analyze) => opened().explain(sql, analyze),
  noteStopped: (sql, startedAt) => opened().noteStopped?.(sql, startedAt),
  setCurrentSchema: (name) => opened().setCurrentSchema(name),
  setAutoCommit: (on) => opened().setAutoCommit(on),
  startTransaction: () => opened().startTransaction(),
  commit: () => opened().commit(),
  rollback: () => opened().rollback(),
  catalog<Name extends keyof EngineCatalog>(name: Name, ...args: Parameters<EngineCatalog[Name]>) {
    const { catalog } = opened();
    const list = catalog[name] as (...args: unknown[]) => ReturnType<EngineCatalog[Name]>;
    return list.apply(catalog, args);
  },
  accounts<Name extends keyof EngineAccounts>(
    name: Name,
    ...args: Parameters<EngineAccounts[Name]>
  ) {
    const { accounts } = opened();
    if (!accounts) throw new Error("This database has no accounts.");
    const run = accounts[name] as (...args: unknown[]) => ReturnType<EngineAccounts[Name]>;
    return run.apply(accounts, args);
  },
  close() {
    session?.close();
    session = undefined;
  },
};

function opened(): EngineSession {
  if (!session) throw lostError();
  return session;
}

function stateOf(session: EngineSession | undefined): SessionState | undefined {
  if (!session || session.hasEnded) return undefined;
  return {
    currentSchema: session.currentSchema(),
    autoCommit: session.autoCommit(),
    inTransaction: session.inTransaction(),
    hasObjectsOfItsOwn: session.hasObjectsOfItsOwn?.(),
    attached: session.attached?.(),
    settings: session.settings?.(),
    sqlMode: session.sqlMode?.() ?? "",
  };
}

/** Milliseconds between two questions whether the statement is to stop. */
const checkPause = 100;
let nextCheck = 0;

function checkStopped(): void {
  if (performance.now() < nextCheck) return;
  if (ask("isStopped")) throw interruption();
  nextCheck = performance.now() + checkPause;
}

function ask<Name extends keyof HostCalls>(
  name: Name,
  ...args: Parameters<HostCalls[Name]>
): ReturnType<HostCalls[Name]> {
  send({ ask: name, args });
  const { error, result } = JSON.parse(readLine(answerDescriptor)) as HostAnswer;
  if (error) throw errorFrom(error);
  return result as ReturnType<HostCalls[Name]>;
}

function send(message: SessionMessage): void {
  writeFrame(FrameKind.Message, Buffer.from(writeJson(message)));
}

/** Frames that go with the next one: each write wakes the backend. */
let heldBack: Uint8Array[] = [];

/** Waits until the backend has taken everything: that keeps a long result from piling up here. */
function writeFrame(kind: FrameKind, content: Uint8Array): void {
  const head = Buffer.concat([...heldBack, frameHead(kind, content.length)]);
  heldBack = [];
  const isShort = content.length < 65536;
  try {
    for (const bytes of isShort ? [Buffer.concat([head, content])] : [head, content]) {
      for (let written = 0; written < bytes.length; ) written += writeSync(1, bytes, written);
    }
  } catch (error) {
    const isAlone = ["EPIPE", "ECONNRESET"].includes((error as NodeJS.ErrnoException).code ?? "");
    if (isAlone) leave();
    throw error;
  }
}

const readPiece = Buffer.allocUnsafe(65536);

function readLine(descriptor: number): string {
  const pieces: Buffer[] = [];
  for (;;) {
    const length = readSync(descriptor, readPiece);
    if (length === 0) leave();
    pieces.push(Buffer.from(readPiece.subarray(0, length)));
    if (readPiece[length - 1] === 10) return Buffer.concat(pieces).toString();
  }
}
