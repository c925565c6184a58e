import { sleep } from "../../../base";

/** The frame that workers start in. It has no origin, so the browser gives it a process of its own. */
export class WorkerFrame {
  private static current?: WorkerFrame;

  readonly loaded: Promise<Window>;
  /** When anything was last heard from there. */
  lastWord = 0;
  scriptCount = 0;
  private readonly element = document.createElement("iframe");

  static get open(): WorkerFrame {
    WorkerFrame.current ??= new WorkerFrame();
    return WorkerFrame.current;
  }

  /** What a stopped loop has printed would keep the next script waiting there. */
  static leave(): void {
    if (WorkerFrame.current?.scriptCount === 0) WorkerFrame.current.remove();
  }

  private constructor() {
    const { element } = this;
    element.hidden = true;
    element.sandbox.add("allow-scripts");
    // The host lets the documents of this name evaluate text.
    element.src = "/script-frame-workers.html";
    this.loaded = new Promise((resolve) => {
      element.onload = () => resolve(element.contentWindow!);
    });
    document.body.append(element);
  }

  get isGone(): boolean {
    return WorkerFrame.current !== this;
  }

  /** Nothing tells the page when the process ends: it has to ask. */
  async check(): Promise<void> {
    const begin = performance.now();
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = this.hear;
    // One that never loads cannot answer, either.
    void this.loaded.then((frame) => frame.postMessage(undefined, "*", [port2]));
    // The answer stands behind all that scripts have printed. In steps, since a page that was busy has
    // not listened meanwhile.
    for (let step = 0; step < patience && this.lastWord < begin; step++) await sleep(1000);
    port1.close();
    if (this.lastWord < begin) this.remove();
  }

  readonly hear = (): void => {
    this.lastWord = performance.now();
  };

  private remove(): void {
    if (this.isGone) return;
    WorkerFrame.current = undefined;
    this.element.remove();
  }
}

/** In seconds. A busy machine may take its time, too. */
const patience = 10;
const timeBetweenChecks = 3000;

const texts = new Map<string, Promise<string>>();

function textOf(address: string): Promise<string> {
  const text = texts.get(address) ?? fetch(address).then((response) => response.text());
  texts.set(address, text);
  return text;
}

/** A worker that takes nobody else along when it has filled its memory. */
export class IsolatedWorker extends EventTarget {
  private frame = WorkerFrame.open;
  /** Brings what the worker says, and ends it. */
  private port!: MessagePort;
  /** Takes what it is told. */
  private line!: MessagePort;
  private watch?: ReturnType<typeof setInterval>;
  private isTerminated = false;

  constructor(private readonly address: string) {
    super();
    this.start();
  }

  postMessage(data: unknown): void {
    if (!this.watch) {
      // It has waited since the page began, perhaps in a frame that another script has brought down.
      if (this.frame.isGone) this.start();
      this.frame.scriptCount++;
      this.watch = setInterval(this.check, timeBetweenChecks);
    }
    this.line.postMessage(data);
  }

  terminate(): void {
    this.isTerminated = true;
    if (this.watch) this.frame.scriptCount--;
    clearInterval(this.watch);
    this.port.postMessage(undefined);
  }

  /** What is posted meanwhile waits in the channel. */
  private start(): void {
    const frame = WorkerFrame.open;
    this.frame = frame;
    const back = new MessageChannel();
    const forth = new MessageChannel();
    this.port = back.port1;
    this.line = forth.port1;
    this.port.onmessage = ({ data: { data, failure } }) => {
      frame.hear();
      if (failure !== undefined) this.fail(failure);
      else this.dispatchEvent(new MessageEvent("message", { data }));
    };
    Promise.all([frame.loaded, textOf(this.address)]).then(
      ([target, text]) => target.postMessage(text, "*", [back.port2, forth.port2]),
      (error) => this.fail(String(error)),
    );
  }

  private readonly check = async (): Promise<void> => {
    await this.frame.check();
    if (this.frame.isGone) this.fail("The script has ended, perhaps for want of memory.");
  };

  private fail(message: string): void {
    if (this.isTerminated) return;
    this.dispatchEvent(new ErrorEvent("error", { message }));
  }
}
