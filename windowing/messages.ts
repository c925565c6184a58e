import type { Delivery } from "./page/port";

/**
 * What the host has to say to one document of a page, in order. While one delivery is under way the
 * next ones gather, so that thousands of small messages cost a few calls. A long payload stays here
 * and only its number is sent: the page fetches it, which is many times faster.
 */
export class MessageQueue {
  private waiting: Delivery[] = [];
  private sent = 0;
  private readonly longPayloads = new Map<number, Buffer>();
  private sending = false;
  private roomForLong?: () => void;

  constructor(private readonly deliver: (deliveries: Delivery[]) => Promise<unknown>) {}

  /** A text goes to a channel, a number answers that request; a negative one tells its failure. */
  push(to: string | number, payload: unknown): void {
    this.waiting.push(deliveryOf(to, payload));
    if (!this.sending) void this.send();
  }

  /** The page has come for a long payload. Each is given once. */
  take(number: number): Buffer | undefined {
    const payload = this.longPayloads.get(number);
    if (this.longPayloads.delete(number)) this.roomForLong?.();
    return payload;
  }

  private async send(): Promise<void> {
    this.sending = true;
    try {
      while (this.sent < this.waiting.length) {
        const batch = this.nextBatch();
        if (batch.length) await this.deliver(batch);
        else await new Promise<void>((resolve) => (this.roomForLong = resolve));
      }
    } catch {
      // The document is gone, and what was meant for it with it.
      this.longPayloads.clear();
    }
    this.waiting = [];
    this.sent = 0;
    this.sending = false;
  }

  private nextBatch(): Delivery[] {
    const batch: Delivery[] = [];
    for (let size = 0; size < longest && this.sent < this.waiting.length; this.sent++) {
      const [to, form, body] = this.waiting[this.sent];
      if (form === "longText" || form === "longJson") {
        if (this.longPayloads.size >= mostLongPayloads) break;
        this.longPayloads.set(++lastNumber, Buffer.from(body as string));
        batch.push([to, form, lastNumber]);
      } else {
        batch.push([to, form, body]);
        size += (body as string | undefined)?.length ?? 0;
      }
    }
    // Cutting off what was sent costs a copy of the rest, so it waits until it is the larger half.
    if (this.sent * 2 > this.waiting.length) {
      this.waiting = this.waiting.slice(this.sent);
      this.sent = 0;
    }
    return batch;
  }
}

/** From this length on a payload is fetched by the page. */
const longest = 64 * 1024;
/** So many long payloads at a time: more would only fill the memory of the page. */
const mostLongPayloads = 4;
let lastNumber = 0;

function deliveryOf(to: string | number, payload: unknown): Delivery {
  if (payload === undefined) return [to, "none"];
  // Half a character cannot be written as bytes, only as the escape that JSON has for it.
  if (typeof payload === "string" && payload.isWellFormed()) {
    return [to, payload.length < longest ? "text" : "longText", payload];
  }
  const json = JSON.stringify(payload);
  return [to, json.length < longest ? "json" : "longJson", json];
}
