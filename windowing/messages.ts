import type { Delivery } from "./page/port";

/**
 * What the host has to say to one document of a page, in order. While deliveries are under way the
 * next messages gather, so that thousands of small ones cost a few calls. A long payload stays here
 * and only its number is sent: the page fetches it, which is many times faster.
 */
export class MessageQueue {
  private waiting: Message[] = [];
  private waitingLength = 0;
  private movedAt = performance.now();
  /** Long payloads whose numbers the page has got. */
  private readonly fetchable = new Map<number, Buffer>();
  private fetchableSize = 0;
  private deliver?: Deliver;
  private underWay = 0;

  /** The document is there: it gets what has gathered and all that follows. */
  connect(deliver: Deliver): void {
    this.deliver = deliver;
    void this.advance();
  }

  /** A text goes to a channel, a number answers that request; a negative one tells its failure. */
  push(to: string | number, payload: unknown): void {
    const message = messageOf(to, payload);
    if (!this.waiting.length) this.movedAt = performance.now();
    this.waiting.push(message);
    this.waitingLength += message.body.length;
    // With all that is said in the same moment.
    queueMicrotask(() => void this.advance());
  }

  backlog(): { length: number; idle: number } {
    return { length: this.waitingLength, idle: performance.now() - this.movedAt };
  }

  /** The page has come for a long payload. Each is given once. */
  take(number: number): Buffer | undefined {
    const payload = this.fetchable.get(number);
    if (!payload) return undefined;
    this.fetchable.delete(number);
    this.fetchableSize -= payload.length;
    void this.advance();
    return payload;
  }

  private async advance(): Promise<void> {
    if (!this.deliver || this.underWay === mostUnderWay) return;
    const batch = this.nextBatch();
    // Nothing waits, or only what the page has no room for until it has fetched more.
    if (!batch.length) return;
    this.underWay++;
    try {
      await this.deliver(batch);
    } catch {
      // The document is gone, and what was meant for it with it.
      this.fetchable.clear();
      this.waiting = [];
      this.waitingLength = 0;
    }
    this.underWay--;
    void this.advance();
  }

  private nextBatch(): Delivery[] {
    const batch: Delivery[] = [];
    for (let size = 0; size < long && batch.length < this.waiting.length; ) {
      const { to, form, body } = this.waiting[batch.length];
      if (body.length < long) {
        batch.push([to, form, body.toString()]);
        size += body.length;
      } else {
        if (this.fetchableSize >= enoughFetchable) break;
        const payload = typeof body === "string" ? Buffer.from(body) : body;
        this.fetchable.set(++lastNumber, payload);
        this.fetchableSize += payload.length;
        batch.push([to, form, lastNumber]);
      }
      this.waitingLength -= body.length;
    }
    if (batch.length) this.movedAt = performance.now();
    this.waiting.splice(0, batch.length);
    return batch;
  }
}

type Deliver = (deliveries: Delivery[]) => Promise<unknown>;

interface Message {
  to: string | number;
  form: Delivery[1];
  body: string | Buffer;
}

/** From this length on a payload is fetched by the page. */
const long = 64 * 1024;
/** The answer to a request and its end come one after the other: neither waits for the other's receipt. */
const mostUnderWay = 2;
/** So much at a time: less leaves the page waiting, more only fills its memory. */
const enoughFetchable = 4 * 1024 * 1024;
let lastNumber = 0;

function messageOf(to: string | number, payload: unknown): Message {
  if (payload === undefined) return { to, form: "none", body: "" };
  if (payload instanceof Buffer) return { to, form: "text", body: payload };
  // Half a character cannot be written as bytes, only as the escape that JSON has for it.
  if (typeof payload === "string" && payload.isWellFormed())
    return { to, form: "text", body: payload };
  return { to, form: "json", body: JSON.stringify(payload) };
}
