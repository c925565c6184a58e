import type { Readable, Writable } from "node:stream";
import type { Calls, Events } from "./browser-protocol";
import { decode, encode, messageReader } from "./cbor";

/** An event of the browser, with the session it belongs to: one for each page and worker. */
export type BrowserEvent = {
  [Name in keyof Events]: { method: Name; params: Events[Name]; sessionId?: string };
}[keyof Events];

/** The line to the browser: calls with answers one way, events the other. */
export class Pipe {
  private lastId = 0;
  private readonly pending = new Map<number, PendingCall>();
  private ended = false;

  constructor(
    private readonly output: Writable,
    input: Readable,
    private readonly onEvent: (event: BrowserEvent) => void,
  ) {
    const read = messageReader((message) => this.receive(decode(message) as Incoming));
    input.on("data", read);
    // The browser's end is told by its exit; a write into the closed pipe must not end the host.
    output.on("error", () => {});
    input.on("error", () => {});
  }

  call<Name extends keyof Calls>(
    method: Name,
    params: Calls[Name]["params"],
    sessionId?: string,
  ): Promise<Calls[Name]["result"]> {
    if (this.ended) return Promise.reject(new BrowserGone(method));
    const id = ++this.lastId;
    const message = encode({ id, method, params, sessionId });
    return new Promise((resolve, reject) => {
      this.pending.set(id, { method, sessionId, resolve, reject });
      this.output.cork();
      for (const part of message) this.output.write(part);
      this.output.uncork();
    });
  }

  /** A page whose process is gone never answers: its calls fail now instead of waiting for ever. */
  dropSession(sessionId: string): void {
    this.rejectCalls((call) => call.sessionId === sessionId);
  }

  end(): void {
    this.ended = true;
    this.rejectCalls(() => true);
  }

  private receive(message: Incoming): void {
    if (message.id === undefined) {
      this.onEvent(message as unknown as BrowserEvent);
      return;
    }
    const call = this.pending.get(message.id);
    this.pending.delete(message.id);
    if (message.error) call?.reject(new Error(`${call.method}: ${message.error.message}`));
    else call?.resolve(message.result);
  }

  private rejectCalls(which: (call: PendingCall) => boolean): void {
    for (const [id, call] of this.pending) {
      if (!which(call)) continue;
      this.pending.delete(id);
      call.reject(new BrowserGone(call.method));
    }
  }
}

/** The browser or the page ended before it answered. */
class BrowserGone extends Error {
  constructor(method: string) {
    super(`${method}: the page or the browser is gone`);
  }
}

interface PendingCall {
  method: string;
  sessionId?: string;
  // biome-ignore lint/suspicious/noExplicitAny: each call knows the type of its own result.
  resolve(result: any): void;
  reject(error: Error): void;
}

interface Incoming {
  id?: number;
  result?: unknown;
  error?: { message: string };
}
