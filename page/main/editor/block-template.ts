/** The code of a notebook's blocks, to be used again one by one. */
export class BlockTemplate {
  private blocks: { code: string; language: string }[] = [];

  take(blocks: Iterable<{ code: string; language: string }>): void {
    this.blocks = Array.from(blocks, ({ code, language }) => ({ code, language }));
  }

  /** Nothing once all have been used. */
  next(): { code: string; language: string } | undefined {
    return this.blocks.shift();
  }
}
