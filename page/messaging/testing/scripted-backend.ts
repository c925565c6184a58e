import { vi } from "vitest";
import type { ReplyLine, RequestLine } from "../../../protocol/backend-lines";
import type { BackendBridge } from "../../../protocol/page-bridges";
import { MessageScheduler } from "../message-scheduler";

/**
 * A backend whose replies the test writes, for rules about single messages. Tests of what the user
 * sees run against the real one: see `start-backend.ts`.
 */
export class ScriptedBackend implements BackendBridge {
  /** Every request sent, as it went over the line. */
  readonly requests: RequestLine[] = [];
  /** Called for each request; answers with `reply`. */
  onRequest: (request: RequestLine) => void = () => {};

  private readonly messageListeners = new Set<(line: string) => void>();
  private readonly closeListeners = new Set<() => void>();

  /** Puts the page under test on this backend. */
  static async connect(earlyLines: string[] = []): Promise<ScriptedBackend> {
    const backend = new ScriptedBackend(earlyLines);
    if (typeof window === "undefined") vi.stubGlobal("window", {});
    Object.assign(window, { backendBridge: backend });
    MessageScheduler.get.disconnect();
    await MessageScheduler.get.connect();
    return backend;
  }

  constructor(private readonly earlyLines: string[] = []) {}

  get lastRequest(): RequestLine {
    return this.requests[this.requests.length - 1];
  }

  /** Answers the last request, unless another is named. */
  reply(type: string, fields: Partial<ReplyLine> & { msg?: string } = {}): void {
    const { msg = "", ...rest } = fields;
    const request_id = this.lastRequest?.request_id;
    this.line(JSON.stringify({ request_id, request_state: { type, msg }, ...rest }));
  }

  line(text: string): void {
    for (const listener of this.messageListeners) listener(text);
  }

  /** The backend ends by itself. */
  end(): void {
    for (const listener of this.closeListeners) listener();
  }

  async connect(): Promise<string[]> {
    return this.earlyLines;
  }

  async disconnect(): Promise<void> {}

  send(payload: string): void {
    const request = JSON.parse(payload);
    this.requests.push(request);
    this.onRequest(request);
  }

  onMessage(listener: (line: string) => void): () => void {
    this.messageListeners.add(listener);
    return () => this.messageListeners.delete(listener);
  }

  onClose(listener: () => void): () => void {
    this.closeListeners.add(listener);
    return () => this.closeListeners.delete(listener);
  }

  onError(): () => void {
    return () => {};
  }
}
