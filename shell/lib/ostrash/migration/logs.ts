import { appendFileSync, existsSync, mkdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { MigrationLogSlice } from "../../../../protocol/migration-records";

/** No answer is longer, so that a page that asks for the first time is not flooded. */
const mostLines = 10_000;

const lineFeed = 10;

/** The logs of a migration's stages. They only grow, also when the work begins anew. */
export class Logs {
  private readonly counts = new Map<number, number>();
  /** Where the last slice of a log has ended, since the next one begins there. */
  private readonly ends = new Map<number, { line: number; byte: number }>();

  constructor(private readonly folder: string) {}

  add(stage: number, text: string): void {
    const lines = text.split("\n");
    const count = this.count(stage) + lines.length;
    // Not those above it: they are missing when the disk is away.
    if (!existsSync(this.folder)) mkdirSync(this.folder, { mode: 0o700 });
    appendFileSync(this.file(stage), `${lines.join("\n")}\n`, { mode: 0o600 });
    this.counts.set(stage, count);
  }

  count(stage: number): number {
    let count = this.counts.get(stage);
    if (count === undefined) {
      count = this.read(stage).reduce((sum, byte) => sum + Number(byte === lineFeed), 0);
      this.counts.set(stage, count);
    }
    return count;
  }

  /** The lines from an offset on, which counts lines too. */
  slice(stage: number, offset = 0): MigrationLogSlice {
    const content = this.read(stage);
    const known = this.ends.get(stage);
    let { line, byte } = known && known.line <= offset ? known : { line: 0, byte: 0 };
    const skipTo = (last: number) => {
      while (line < last) {
        const end = content.indexOf(lineFeed, byte);
        if (end < 0) return;
        byte = end + 1;
        line++;
      }
    };
    skipTo(offset);
    const start = byte;
    skipTo(line + mostLines);
    this.ends.set(stage, { line, byte });
    return { lastOffset: line, data: content.toString("utf8", start, Math.max(start, byte - 1)) };
  }

  private read(stage: number): Buffer {
    const file = this.file(stage);
    return existsSync(file) ? readFileSync(file) : Buffer.alloc(0);
  }

  private file(stage: number): string {
    return join(this.folder, `${stage}.log`);
  }
}
