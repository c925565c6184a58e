import type { ToldError } from "../../engines/engine";
import type { SessionTarget } from "../../sessions/database-session";
import type { TransactionCall } from "../../sessions/working-session";

/** Tells the backend's program that it was started to serve what one server publishes. */
export const restServiceFlag = "--rest-service";

/** From one port of a server to its next. Those between belong to other servers, whichever starts first. */
export const portDistance = 512;

/** The first message to the service. */
export interface ServiceStart {
  /** The first one that is tried. */
  port: number;
  /** Opens the service to scripts of notebooks. */
  notebookKey: string;
  dataFolder: string;
  target: SessionTarget;
}

/**
 * What may take long must keep neither others waiting nor the question how far it is. Changes can wait
 * for rows that somebody has locked, while all may be read.
 */
export type WorkKind = "catalog" | "request" | "change" | "check" | "call" | "task";

/**
 * What the service asks of the backend. That keeps all sessions, so that those of one server know each
 * other, and each piece of work borrows one.
 */
export interface LendingCalls {
  begin(work: number, kind: WorkKind): Promise<void>;
  /** Each parameter is written as JSON. Result packets go ahead of the answer. */
  execute(work: number, sql: string, params: string[], packetSize: number): Promise<void>;
  call(work: number, name: TransactionCall): Promise<void>;
  stop(work: number): Promise<void>;
  end(work: number): Promise<void>;
  /** Changes with whatever is published. Each request asks for it, so that takes one message and no loan. */
  catalogVersion(): Promise<unknown>;
  /** Whether somebody can sign in at the server. */
  isAccount(user: string, password: string): Promise<boolean>;
}

export type LendingCall = {
  [Name in keyof LendingCalls]: { id: number; name: Name; args: Parameters<LendingCalls[Name]> };
}[keyof LendingCalls];

export type LendingAnswer = { id: number } & (
  | { packet: Buffer[] }
  | { result: unknown }
  | { error: ToldError }
);

/** The service tells its port once. */
export type ServiceMessage = LendingCall | { port: number };
