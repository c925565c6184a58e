import { errorText } from "../base";

interface ConnectionEvents {
  open: Event;
  message: MessageEvent<string>;
  close: Event;
  error: CustomEvent<string>;
}

/** The page's end of the line to the backend, in the manner of a web socket. */
export class HostBackendConnection extends EventTarget {
  static readonly CONNECTING = 0;
  static readonly OPEN = 1;
  static readonly CLOSED = 3;

  readonly CONNECTING = HostBackendConnection.CONNECTING;
  readonly OPEN = HostBackendConnection.OPEN;

  private state = HostBackendConnection.CONNECTING as number;
  private readonly subscriptions: Array<() => void> = [];
  /** What came from the backend, and what shall go there, before the connection is open. */
  private readonly early = { received: [] as string[], sent: [] as string[], hasEnded: false };

  get readyState(): number {
    return this.state;
  }

  override addEventListener<Type extends keyof ConnectionEvents>(
    type: Type,
    listener: (event: ConnectionEvents[Type]) => void,
  ): void {
    super.addEventListener(type, listener as EventListener);
  }

  /** Starts the connection; the outcome arrives as events. */
  connect(): void {
    const bridge = window.backendBridge;
    if (!bridge) {
      this.fail("The desktop backend is not available in this window.");
      return;
    }
    this.subscriptions.push(
      bridge.onMessage(this.receive),
      bridge.onClose(this.backendEnded),
      bridge.onError((message) => this.fail(message)),
    );
    bridge.connect().then(
      (lines) => {
        if (this.state === HostBackendConnection.CLOSED) return;
        if (lines) this.open(lines);
        else this.fail("The desktop host refused the connection of this window.");
      },
      (error) => this.fail(errorText(error)),
    );
  }

  send(text: string): void {
    if (this.state === HostBackendConnection.CONNECTING) this.early.sent.push(text);
    else if (this.state === HostBackendConnection.OPEN) window.backendBridge?.send(text);
  }

  close(): void {
    if (this.state === HostBackendConnection.CLOSED) return;
    this.state = HostBackendConnection.CLOSED;
    const bridge = window.backendBridge;
    bridge?.disconnect().then(this.end, this.end);
  }

  private open(lines: string[]): void {
    this.state = HostBackendConnection.OPEN;
    this.dispatchEvent(new Event("open"));
    // Lines that came meanwhile are younger than those the backend wrote while it started.
    for (const line of [...lines, ...this.early.received.splice(0)]) this.raise(line);
    for (const text of this.early.sent.splice(0)) this.send(text);
    if (this.early.hasEnded) this.finish();
  }

  private receive = (line: string): void => {
    if (this.state === HostBackendConnection.CONNECTING) this.early.received.push(line);
    else this.raise(line);
  };

  /** Whether a connection in the making fails, and why, is told by the outcome of its start alone. */
  private backendEnded = (): void => {
    if (this.state === HostBackendConnection.CONNECTING) this.early.hasEnded = true;
    else this.finish();
  };

  private raise(line: string): void {
    this.dispatchEvent(new MessageEvent("message", { data: line }));
  }

  private fail(detail: string): void {
    if (this.state === HostBackendConnection.CLOSED) return;
    this.dispatchEvent(new CustomEvent("error", { detail }));
    this.finish();
  }

  private finish(): void {
    if (this.state === HostBackendConnection.CLOSED) return;
    this.state = HostBackendConnection.CLOSED;
    this.end();
  }

  private end = (): void => {
    for (const unsubscribe of this.subscriptions.splice(0)) unsubscribe();
    this.dispatchEvent(new Event("close"));
  };
}
