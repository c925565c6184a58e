import { createWriteStream } from "node:fs";
import { writeJson } from "./characters";

/**
 * Standard output, one JSON object a line. Written through a file stream: `process.stdout` would
 * block the whole backend while the reader is busy, and with it every stop of a statement.
 */
export class Output {
  private readonly stream = createWriteStream("", { fd: 1, highWaterMark: 4 << 20 });

  constructor(onBroken: () => void) {
    this.stream.on("error", onBroken);
    // Every session with a long result may wait for the reader.
    this.stream.setMaxListeners(0);
  }

  line(record: object): void {
    this.stream.write(`${writeJson(record)}\n`);
  }

  /** A line that comes in pieces. False when the reader lags behind: wait for `drained` then. */
  pieces(pieces: (string | Uint8Array)[]): boolean {
    let keepsUp = true;
    for (const piece of pieces) keepsUp = this.stream.write(piece);
    return keepsUp;
  }

  drained(): Promise<void> {
    if (!this.stream.writableNeedDrain) return Promise.resolve();
    return new Promise((resolve) => this.stream.once("drain", resolve));
  }

  end(): Promise<void> {
    return new Promise((resolve) => this.stream.end(resolve));
  }
}
