import { flushFile } from "../../../files";
import type { Schemas } from "./schemas";

/** Milliseconds that a power cut may take back where commits need not be on the disk at once. */
const delay = 1000;

/**
 * Brings to the disk what a session has committed. SQLite hands it to the system alone, which writes it
 * when it likes to.
 */
export class CommitFlush {
  /** Schemas with changes that may not be on the disk yet. */
  private readonly changed = new Set<string>();
  private timer?: NodeJS.Timeout;

  constructor(
    private readonly schemas: Schemas,
    /** As the server's settings have it. */
    private readonly isAtOnce: () => boolean,
  ) {}

  get isNeeded(): boolean {
    return this.changed.size > 0;
  }

  note(schema: string): void {
    this.changed.add(schema);
  }

  /** After each commit, whether it has changed something or not. */
  committed(): void {
    if (this.changed.size === 0) return;
    if (this.isAtOnce()) this.now();
    else this.timer ??= setTimeout(() => this.now(), delay).unref();
  }

  now(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    for (const schema of this.changed) {
      const path = this.schemas.pathOf(schema);
      if (path) flushFile(`${path}-wal`);
    }
    this.changed.clear();
  }
}
