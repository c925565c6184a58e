import type { SessionServices } from "../sessions/database-session";
import type { Credentials } from "../store/credentials";
import { KnownHomes } from "./homes";
import { Restores } from "./restores";
import { startScheduler } from "./scheduler";

/** What the backend remembers of backups beyond a single command. */
export class Backups {
  readonly homes: KnownHomes;
  readonly restores = new Restores();

  constructor(folder: string, services: { sessions: SessionServices; credentials: Credentials }) {
    this.homes = new KnownHomes(folder);
    startScheduler(this.homes, services);
  }
}
