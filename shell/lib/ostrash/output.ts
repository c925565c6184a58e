import { createWriteStream } from "node:fs";
import { setTimeout as sleep } from "node:timers/promises";
import { writeJson } from "../../../protocol/exact-json";
import { withWholeCharacters } from "./characters";

/** For tests: with "50-400" each line comes so many milliseconds late. */
const [least, most = least] = (process.env.OSTRASH_LATE ?? "").split("-").map(Number);

/**
 * Standard output, one JSON object a line. Written through a file stream: `process.stdout` would
 * block the whole backend while the reader is busy, and with it every stop of a statement.
 */
export class Output {
  private readonly stream = createWriteStream("", { fd: 1, highWaterMark: 4 << 20 });

  /** The last line of each request, while it is on its way. */
  private readonly late = new Map<string, Promise<void>>();

  constructor(onBroken: () => void) {
    this.stream.on("error", onBroken);
    // Every session with a long result may wait for the reader.
    this.stream.setMaxListeners(0);
  }

  line(record: object): void {
    this.write([`${withWholeCharacters(writeJson(record))}\n`]);
  }

  /** A line that comes in pieces. False when the reader lags behind: wait for `drained` then. */
  pieces(pieces: (string | Uint8Array)[]): boolean {
    return this.write(pieces);
  }

  private write(pieces: (string | Uint8Array)[]): boolean {
    if (most > 0) return this.writeLate(pieces);
    // What comes together goes together, so that host and page are woken once.
    if (this.stream.writableCorked === 0) {
      this.stream.cork();
      setImmediate(() => this.stream.uncork());
    }
    let keepsUp = true;
    for (const piece of pieces) keepsUp = this.stream.write(piece);
    return keepsUp;
  }

  /** Replies to different requests may overtake each other, those to one never. */
  private writeLate(pieces: (string | Uint8Array)[]): boolean {
    const line = Buffer.concat(pieces.map((piece) => Buffer.from(piece)));
    const id = /"request_id":"([^"]*)/.exec(line.toString("latin1", 0, 200))?.[1] ?? "";
    const delay = least + Math.random() * (most - least);
    const written = Promise.all([this.late.get(id), sleep(delay)]).then(() => {
      this.stream.write(line);
      if (this.late.get(id) === written) this.late.delete(id);
    });
    this.late.set(id, written);
    return true;
  }

  drained(): Promise<void> {
    if (!this.stream.writableNeedDrain) return Promise.resolve();
    return new Promise((resolve) => this.stream.once("drain", resolve));
  }

  async end(): Promise<void> {
    await Promise.all(this.late.values());
    return new Promise((resolve) => this.stream.end(resolve));
  }
}
