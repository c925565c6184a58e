/**
 * What the page says to the host, in its order. A long payload comes apart from its call, in pieces:
 * whatever is said behind it waits for the last one.
 */
export class CallQueue {
  private waiting: { answer(longPayload: string): void; payload?: string }[] = [];
  private readonly payloads = new Map<string, { pieces: Uint8Array[]; isWhole: boolean }>();

  /** Answers a call in its turn; one that has named a long payload is given that. */
  push(answer: (longPayload: string) => void, payload?: string): void {
    this.waiting.push({ answer, payload });
    this.advance();
  }

  add(payload: string, piece: Uint8Array, isLast: boolean): void {
    const { pieces = [] } = this.payloads.get(payload) ?? {};
    this.put(payload, [...pieces, piece], isLast);
  }

  put(payload: string, pieces: Uint8Array[], isWhole = true): void {
    this.payloads.set(payload, { pieces, isWhole });
    if (isWhole) this.advance();
  }

  /** The document is gone. All that it has said counts, except for what it has not finished. */
  end(): void {
    this.waiting = this.waiting.filter(({ payload }) => this.isHere(payload));
    this.advance();
    this.payloads.clear();
  }

  private isHere(payload?: string): boolean {
    return payload === undefined || this.payloads.get(payload)?.isWhole === true;
  }

  private advance(): void {
    while (this.waiting.length && this.isHere(this.waiting[0].payload)) {
      const { answer, payload = "" } = this.waiting.shift()!;
      const pieces = this.payloads.get(payload)?.pieces ?? [];
      this.payloads.delete(payload);
      answer(Buffer.concat(pieces).toString());
    }
  }
}
