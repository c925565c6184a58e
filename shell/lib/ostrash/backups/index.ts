import type { SessionServices } from "../sessions/database-session";
import type { Credentials } from "../store/credentials";
import type { BackupHome } from "./home";
import { KnownHomes } from "./homes";
import { Restores } from "./restores";
import { startScheduler } from "./scheduler";

/** What the backend remembers of backups beyond a single command. */
export class Backups {
  readonly homes: KnownHomes;
  readonly restores = new Restores();

  constructor(
    folder: string,
    private readonly services: { sessions: SessionServices; credentials: Credentials },
  ) {
    this.homes = new KnownHomes(folder);
    startScheduler(this.homes, services);
  }

  /**
   * Whether a home is that of this client's server. It learns where that has moved to without asking it: a
   * restore is for servers that cannot answer.
   */
  follow(home: BackupHome): boolean {
    if (!home.server) return false;
    const datadir = this.services.sessions.dataFolder("Ostra", home.server.options);
    return home.follow({ uuid: this.homes.find(home.path)?.uuid, datadir });
  }
}
