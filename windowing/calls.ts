interface Call {
  channel: string;
  longTexts: string[];
  answer(texts: string[]): void;
}

/**
 * What the page says to the host, on each channel in its order. Long texts come apart from their call, in
 * pieces: whatever is said behind it on its channel waits for the last one, and the others go on.
 */
export class CallQueue {
  private waiting: Call[] = [];
  private readonly texts = new Map<string, { pieces: Uint8Array[]; isWhole: boolean }>();

  /** Answers a call in its turn, with the long texts that it has named. */
  push(call: Call): void {
    this.waiting.push(call);
    this.advance();
  }

  add(name: string, piece: Uint8Array, isLast: boolean): void {
    const text = this.texts.get(name) ?? { pieces: [], isWhole: false };
    this.texts.set(name, text);
    text.pieces.push(piece);
    text.isWhole = isLast;
    if (isLast) this.advance();
  }

  /** In place of the pieces, of which some may have come. */
  put(name: string, text: string): void {
    this.texts.delete(name);
    this.add(name, Buffer.from(text), true);
  }

  /** The document is gone. All that it has said counts, except for what it has not finished. */
  end(): void {
    this.waiting = this.waiting.filter(({ longTexts }) => this.areHere(longTexts));
    this.advance();
    this.texts.clear();
  }

  private areHere(names: string[]): boolean {
    return names.every((name) => this.texts.get(name)?.isWhole);
  }

  private advance(): void {
    const held = new Set<string>();
    const [ready, waiting]: [Call[], Call[]] = [[], []];
    for (const call of this.waiting) {
      if (!this.areHere(call.longTexts)) held.add(call.channel);
      (held.has(call.channel) ? waiting : ready).push(call);
    }
    this.waiting = waiting;
    for (const { answer, longTexts } of ready) answer(longTexts.map((name) => this.take(name)));
  }

  private take(name: string): string {
    const { pieces = [] } = this.texts.get(name) ?? {};
    this.texts.delete(name);
    return Buffer.concat(pieces).toString();
  }
}
