import type { Delivery } from "./page/port";
import { takeParts } from "./parts";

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
  private readonly fetchable = new Map<number, Uint8Array>();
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
    this.waitingLength += lengthOf(message);
    // With all that is said in the same moment.
    queueMicrotask(() => void this.advance());
  }

  backlog(): { length: number; idle: number } {
    return { length: this.waitingLength, idle: performance.now() - this.movedAt };
  }

  /** The page has come for a long payload. Each is given once. */
  take(number: number): Uint8Array | undefined {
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

  /** The page gets the number and comes for the rest. */
  private offer(payload: Uint8Array): number {
    this.fetchable.set(++lastNumber, payload);
    this.fetchableSize += payload.length;
    return lastNumber;
  }

  private nextBatch(): Delivery[] {
    const batch: Delivery[] = [];
    for (let size = 0; size < long && batch.length < this.waiting.length; ) {
      const message = this.waiting[batch.length];
      const { to, form, body, bytes } = message;
      const isLong = body.length >= long;
      if ((isLong || bytes.length) && this.fetchableSize >= enoughFetchable) break;
      if (!isLong) size += body.length;
      const sent = isLong ? this.offer(Buffer.from(body)) : body.toString();
      batch.push([to, form, sent, ...bytes.map((part) => this.offer(part))]);
      this.waitingLength -= lengthOf(message);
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
  /** What its JSON cannot hold. */
  bytes: Uint8Array[];
}

/** From this length on a payload is fetched by the page. */
const long = 64 * 1024;
/** The answer to a request and its end come one after the other: neither waits for the other's receipt. */
const mostUnderWay = 2;
/** So much at a time: less leaves the page waiting, more only fills its memory. */
const enoughFetchable = 4 * 1024 * 1024;
let lastNumber = 0;

function messageOf(to: string | number, payload: unknown): Message {
  if (payload === undefined) return { to, form: "none", body: "", bytes: [] };
  const isText = typeof payload === "string" && payload.isWellFormed();
  if (isText || payload instanceof Buffer) return { to, form: "text", body: payload, bytes: [] };
  // Half a character cannot be written as bytes, only as the escape that JSON has for it.
  const bytes: Uint8Array[] = [];
  const body = JSON.stringify(takeParts(payload, (value) => value instanceof Uint8Array, bytes));
  return { to, form: "json", body, bytes };
}

function lengthOf({ body, bytes }: Message): number {
  return bytes.reduce((sum, { length }) => sum + length, body.length);
}
