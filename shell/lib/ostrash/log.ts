import { appendFileSync, renameSync, statSync } from "node:fs";
import { join } from "node:path";
import { EngineError } from "./engines/engine";
import { withoutRest } from "./formatting/secrets";

const largestSize = 4 << 20;

/** `ostrash.log`, for whoever looks into a failure. It holds no secrets. */
export class Log {
  private readonly file: string;

  constructor(folder: string) {
    this.file = join(folder, "ostrash.log");
    const { size = 0 } = statSync(this.file, { throwIfNoEntry: false }) ?? {};
    if (size > largestSize) renameSync(this.file, `${this.file}.1`);
  }

  /** Logging never fails what is being logged. */
  line(text: string): void {
    try {
      appendFileSync(this.file, `[${new Date().toISOString()}] ${text}\n`, { mode: 0o600 });
    } catch {
      // The disk may be full.
    }
  }

  failure(what: string, error: unknown): void {
    const code = error instanceof EngineError ? ` (${error.code})` : "";
    const message = error instanceof Error ? error.message : String(error);
    this.line(`${what} failed${code}: ${withoutRest(message)}`);
  }
}
