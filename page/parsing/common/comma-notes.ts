/** What stands behind it may belong to a command, depending on the rest of its line. */
const commandLine = /\s*delimiter /iy;

/**
 * Notes places in a long statement from which on it can be read again by itself: behind commas outside of
 * quotes and comments. After an edit between two of them only that part is read, not megabytes of data.
 */
export class CommaNotes {
  private places: number[] = [];
  private next: number;

  constructor(private readonly distance = 20_000) {
    this.next = distance;
  }

  /** Called between any two tokens of a statement that has begun, with the offset in it. */
  note(sql: string, position: number, offset: number): void {
    if (offset < this.next || sql[position - 1] !== ",") return;
    // This one may end a comment.
    if (sql[position] === "\n") return;
    commandLine.lastIndex = sql.lastIndexOf("\n", position - 1) + 1;
    if (commandLine.test(sql)) return;
    this.places.push(offset);
    this.next = offset + this.distance;
  }

  /** Those of the statement that ends. */
  take(): { commas?: number[] } {
    const { places } = this;
    this.next = this.distance;
    if (places.length === 0) return {};
    this.places = [];
    return { commas: places };
  }
}
