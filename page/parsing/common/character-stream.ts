import type { CharStream } from "antlr4ng";

const endOfInput = -1;

/**
 * A text as the lexers read it. Positions count UTF-16 units, as the editor does, so no position
 * that comes out of a worker needs converting.
 *
 * The grammars treat all characters beyond Latin-1 alike, and the lexer's cache has an edge for the
 * first 257 values only. So every such character is shown as U+00FF, and each half of a character
 * beyond U+FFFF, which no unquoted name may hold, as U+0100. Token texts keep the real characters.
 */
export class CharacterStream implements CharStream {
  readonly name = "text";
  index = 0;

  constructor(private readonly text: string) {}

  get size(): number {
    return this.text.length;
  }

  LA(offset: number): number {
    const position = this.index + (offset > 0 ? offset - 1 : offset);
    if (position < 0 || position >= this.text.length) return endOfInput;
    const unit = this.text.charCodeAt(position);
    if (unit <= 0xff) return unit;
    return unit >= 0xd800 && unit <= 0xdfff ? 0x100 : 0xff;
  }

  consume(): void {
    if (this.index >= this.text.length) throw new Error("There is nothing left to read.");
    this.index++;
  }

  seek(index: number): void {
    this.index = Math.min(Math.max(index, 0), this.text.length);
  }

  reset(): void {
    this.index = 0;
  }

  // The whole text is in memory, so nothing needs to be marked.
  mark(): number {
    return -1;
  }

  release(): void {}

  getTextFromRange(start: number, stop: number): string {
    return this.text.slice(start, stop + 1);
  }

  getTextFromInterval({ start, stop }: { start: number; stop: number }): string {
    return this.getTextFromRange(start, stop);
  }

  getSourceName(): string {
    return this.name;
  }

  toString(): string {
    return this.text;
  }
}
