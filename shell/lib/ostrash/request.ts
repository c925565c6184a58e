import type { ReplyLine, ReplyState, SessionLine } from "../../../protocol/backend-lines";
import { EngineError } from "./engines/engine";
import type { Output } from "./output";

export interface Prompt {
  type: "password" | "confirm" | "select" | "text";
  prompt: string;
  title?: string;
  description?: string[];
  yes?: string;
  no?: string;
  alt?: string;
  default_value?: unknown;
  options?: string[];
  module_session_id?: string;
}

/** A request being served: everything that goes back to the page passes through here. */
export class Request {
  /** What the last line tells of the session that the request works in. */
  session?: () => SessionLine | undefined;
  private waitingPrompt?: (answer: string | undefined) => void;

  constructor(
    readonly id: string,
    private readonly output: Output,
  ) {}

  /** Sends a part of the result before the request is done. A text is shown as progress. */
  send(result: unknown): void {
    this.reply({ type: "PENDING", msg: "" }, { result });
  }

  /** As `send`, with the result already written as JSON. Resolves when the reader keeps up. */
  sendJson(json: Uint8Array[]): Promise<void> | undefined {
    const head = `{"request_id":${JSON.stringify(this.id)},"request_state":{"type":"PENDING","msg":""},"result":`;
    return this.output.pieces([head, ...json, "}\n"]) ? undefined : this.output.drained();
  }

  /**
   * Asks the user. Undefined when the dialog was cancelled. Requests that are made from this one, and answer in
   * their own way, ask by it all the same.
   */
  readonly ask = (prompt: Prompt): Promise<string | undefined> => {
    this.send(prompt);
    return new Promise((resolve) => {
      this.waitingPrompt = resolve;
    });
  };

  answerPrompt(answer: string | undefined): void {
    const waiting = this.waitingPrompt;
    this.waitingPrompt = undefined;
    waiting?.(answer);
  }

  /** Ends the request. A value goes ahead in a reply of its own. */
  finish(result: unknown): void {
    if (result !== undefined) this.reply({ type: "OK", msg: "" }, { result });
    this.end({ type: "OK", msg: "" }, { done: true });
  }

  /** Ends a request whose answer stands in fields beside `result`. */
  finishWith(fields: Record<string, unknown>): void {
    this.reply({ type: "OK", msg: "" }, fields);
    this.end({ type: "OK", msg: "" }, { done: true });
  }

  cancel(): void {
    this.end({ type: "CANCELLED", msg: "Cancelled" });
  }

  fail(error: unknown): void {
    const msg = error instanceof Error ? error.message : String(error);
    const code = error instanceof EngineError ? { code: error.code } : {};
    this.end({ type: "ERROR", msg, ...code });
  }

  private end(state: ReplyState, fields: Partial<ReplyLine> = {}): void {
    this.reply(state, { ...fields, session: this.session?.() });
  }

  private reply(state: ReplyState, fields: Partial<ReplyLine> = {}): void {
    this.output.line({ request_id: this.id, request_state: state, ...fields });
  }
}

/** The user closed the dialog that a command needs an answer from. */
export class Cancelled extends Error {}
