import type { Delivery } from "./page/port";

/**
 * What the host has to say to one document of a page, in order. While one delivery is under way the
 * next ones gather, so that thousands of small messages cost a few calls. A long payload stays here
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
  private sending = false;
  private onFetched?: () => void;

  /** The document is there: it gets what has gathered and all that follows. */
  connect(deliver: Deliver): void {
    this.deliver = deliver;
    void this.send(deliver);
  }

  /** A text goes to a channel, a number answers that request; a negative one tells its failure. */
  push(to: string | number, payload: unknown): void {
    const message = messageOf(to, payload);
    if (!this.waiting.length) this.movedAt = performance.now();
    this.waiting.push(message);
    this.waitingLength += message.body.length;
    if (this.deliver && !this.sending) void this.send(this.deliver);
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
    this.onFetched?.();
    return payload;
  }

  private async send(deliver: Deliver): Promise<void> {
    this.sending = true;
    try {
      while (this.waiting.length) {
        const batch = this.nextBatch();
        if (batch.length) await deliver(batch);
        else await new Promise<void>((resolve) => (this.onFetched = resolve));
      }
    } catch {
      // The document is gone, and what was meant for it with it.
      this.fetchable.clear();
      this.waiting = [];
      this.waitingLength = 0;
    }
    this.sending = false;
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
    this.waiting.splice(0, batch.length);
    this.movedAt = performance.now();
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
