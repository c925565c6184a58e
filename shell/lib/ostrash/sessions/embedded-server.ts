import { isRunning, markStarted, markStopped } from "../engines/ostra/storage/run-mark";
import type { SessionServices } from "./database-session";

const dbType = "Ostra";

/**
 * The embedded Ostra server as a whole. It runs from the client's start until the statement SHUTDOWN
 * or `stop`; then connections fail as with any server that is down, and its files can be replaced.
 */
export class EmbeddedServer {
  constructor(private readonly sessions: SessionServices) {}

  /** Where all its files lie. */
  get folder(): string {
    return this.sessions.dataFolder(dbType);
  }

  get isRunning(): boolean {
    return isRunning(this.folder);
  }

  /** Ends all its sessions. When this resolves, none of them writes to the folder any more. */
  async stop(): Promise<void> {
    const { registry } = this.sessions;
    markStopped(this.folder);
    await Promise.all(registry.list(dbType).map(({ id }) => registry.kill(dbType, id, "session")));
  }

  /** The next connection finds it running. */
  start(): void {
    markStarted(this.folder);
  }
}
