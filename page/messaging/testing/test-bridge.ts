import type { HostMessage } from "../../../protocol/host-messages";
import type { BackendBridge, HostBridge } from "../../../protocol/page-bridges";
import type { TestBackendAddress } from "./test-backend";

/**
 * The page's half of the test bridge: the objects that the desktop host would give to the page.
 * `test-backend.ts` tells how to use them. Nothing of the page may be imported here, since they
 * must be in place before its first module loads.
 */
export function installBridges(bridges: {
  backendBridge?: BackendBridge;
  hostBridge?: TestHostBridge;
}): void {
  Object.assign(window, bridges);
}

/** Keeps what the page says to the host; menus and files stay with the page, as without a desktop. */
export class TestHostBridge
  implements
    Omit<
      HostBridge,
      "showNativeMenu" | "closeNativeMenu" | "setNativeMenuHandler" | "openFiles" | "saveFile"
    >
{
  readonly desktopShellVersion = "test";
  readonly messages: HostMessage[] = [];
  private handler: (message: HostMessage) => void = () => {};

  postMessage(message: HostMessage): void {
    this.messages.push(message);
  }

  setMessageHandler(handler: (message: HostMessage) => void): void {
    this.handler = handler;
  }

  /** Lets the host say something to the page. */
  send(command: string, data?: unknown): void {
    this.handler({ source: "host", command, data });
  }

  async filesAreWritten() {}

  async canStartMigrationAssistant() {
    return { allowed: true };
  }
}

export class TestBackendBridge implements BackendBridge {
  /** Known once the bridge is connected. */
  address?: TestBackendAddress;

  private readonly listeners = {
    message: new Set<(line: string) => void>(),
    close: new Set<() => void>(),
    error: new Set<(message: string) => void>(),
  };
  private running?: AbortController;
  private unsent: string[] = [];
  private sending = false;

  async connect(): Promise<string[]> {
    const running = new AbortController();
    this.running = running;
    const answer = await fetch("/test-backend", { method: "POST" });
    if (!answer.ok) throw new Error(await answer.text());
    this.address = (await answer.json()) as TestBackendAddress;
    const { body } = await fetch(this.address.url, { signal: running.signal });
    return new Promise((resolve, reject) => {
      const early: string[] = [];
      let receive = (line: string) => {
        if (JSON.parse(line).event !== "ready") {
          early.push(line);
          return;
        }
        receive = (reply) => {
          for (const listener of this.listeners.message) listener(reply);
        };
        resolve(early);
      };
      readLines(body!, (line) => receive(line))
        .catch(() => {})
        .then(() => {
          reject(new Error("The backend ended before it was ready; see the output of the server."));
          if (running.signal.aborted) return;
          for (const listener of this.listeners.close) listener();
        });
    });
  }

  async disconnect(): Promise<void> {
    this.running?.abort();
  }

  send(payload: string): void {
    this.unsent.push(payload);
    void this.flush();
  }

  onMessage(listener: (line: string) => void): () => void {
    return subscribe(this.listeners.message, listener);
  }

  onClose(listener: () => void): () => void {
    return subscribe(this.listeners.close, listener);
  }

  onError(listener: (message: string) => void): () => void {
    return subscribe(this.listeners.error, listener);
  }

  /** One post at a time: two at once could arrive in any order. */
  private async flush(): Promise<void> {
    if (this.sending) return;
    this.sending = true;
    try {
      while (this.unsent.length > 0) {
        const body = this.unsent
          .splice(0)
          .map((line) => `${line}\n`)
          .join("");
        await fetch(this.address!.url, { method: "POST", body, signal: this.running?.signal });
      }
    } catch (error) {
      if (!this.running?.signal.aborted) {
        for (const listener of this.listeners.error) listener(String(error));
      }
    } finally {
      this.sending = false;
    }
  }
}

function subscribe<Listener>(listeners: Set<Listener>, listener: Listener): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

async function readLines(body: ReadableStream<Uint8Array>, onLine: (line: string) => void) {
  const reader = body.getReader();
  const decoder = new TextDecoder();
  let rest = "";
  for (;;) {
    const { done, value } = await reader.read();
    if (done) return;
    const text = decoder.decode(value, { stream: true });
    if (!text.includes("\n")) {
      rest += text;
      continue;
    }
    const lines = (rest + text).split("\n");
    rest = lines.pop()!;
    for (const line of lines) if (line) onLine(line);
  }
}
