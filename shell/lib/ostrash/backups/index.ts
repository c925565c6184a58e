import { Turns } from "../../../../protocol/turns";
import type { DatabaseSession, SessionServices } from "../sessions/database-session";
import type { Credentials } from "../store/credentials";
import { BackupAccount } from "./account";
import { BackupHome } from "./home";
import { KnownHomes } from "./homes";
import { Restores } from "./restores";
import { startScheduler } from "./scheduler";

/** What the backend remembers of backups beyond a single command. */
export class Backups {
  readonly homes: KnownHomes;
  readonly restores = new Restores();
  /** Two new passwords at a time would take each other's place. */
  private readonly passwords = new Turns();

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
    return home.follow({ uuid: this.homes.find(home.path)?.uuid ?? "", datadir });
  }

  /** Refuses a home that was set up here and is away, which is not one without backups. */
  checkThere(home: BackupHome): void {
    if (home.isThere || !this.homes.find(home.path)) return;
    throw new Error(
      `The backups in "${home.path}" cannot be reached. Connect their disk, or choose the directory that they have moved to.`,
    );
  }

  /** Somebody has signed in: what is scheduled runs while nobody is. */
  async takeOver(session: DatabaseSession): Promise<void> {
    for (const { path, userId } of this.homes.readable()) {
      await this.keepAccount(new BackupHome(path), session, userId);
    }
  }

  /** With the rights of the given session. Who may not do so is told by the next backup what it lacks. */
  async keepAccount(home: BackupHome, session: DatabaseSession, userId: number): Promise<void> {
    try {
      const { sessions } = this.services;
      const { server } = home;
      if (!server || sessions.dataFolder("Ostra", server.options) !== session.dataFolder) return;
      const account = new BackupAccount(server.account, server, { ...this.services, userId });
      await this.passwords.take(() => account.keep(session));
    } catch {}
  }
}
