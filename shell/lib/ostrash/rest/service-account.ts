import { basename } from "node:path";
import { Turns } from "../../../../protocol/turns";
import type { DatabaseSession, SessionServices, SessionTarget } from "../sessions/database-session";
import { isAccepted } from "../sessions/is-accepted";
import { queryRows } from "../sessions/query-rows";
import type { Credentials } from "../store/credentials";
import { grantUsual, restAccount, restUser } from "./grants";
import type { RestMetadata } from "./metadata/metadata";

/**
 * The account with which the HTTP service of one server works. Nobody needs to know its password: the client
 * keeps it, and gives it another one where that is lost, as on a server that comes from elsewhere.
 */
export class ServiceAccount {
  /** Whether it can sign in and is served, as far as is known. */
  isKept = false;
  private readonly options: Record<string, unknown>;
  /** Under which name the password lies in the client's store. */
  private readonly passwordName: string;
  /** Two new passwords at a time would take each other's place. */
  private readonly turns = new Turns();

  constructor(
    dataFolder: string,
    private readonly services: { sessions: SessionServices; credentials: Credentials },
  ) {
    const server = basename(dataFolder);
    const host = server.replace(/^ostra-?/, "") || "localhost";
    this.options = { scheme: "ostra", host, port: 3306, user: restUser.user };
    this.passwordName = server === "ostra" ? restAccount : `${restAccount} on ${server}`;
  }

  /** How the service signs in, as far as the client knows. */
  get target(): SessionTarget {
    const password = this.services.credentials.shared(this.passwordName);
    return { dbType: "Ostra", options: this.options, password };
  }

  /** Sees to it that the service can sign in, with the rights of the given session. */
  keep(metadata: RestMetadata<DatabaseSession>, userId: number): Promise<void> {
    return this.turns.take(async () => {
      const isKept = await isAccepted(this.target, this.services.sessions);
      if (!isKept) await this.renew(metadata, userId);
    });
  }

  /**
   * What it may reach is kept with the account, and stays as it is: whoever can write into the metadata
   * could name there what is closed to him.
   */
  private async renew(metadata: RestMetadata<DatabaseSession>, userId: number): Promise<void> {
    const { session } = metadata;
    const make = `CREATE USER IF NOT EXISTS ${restAccount} IDENTIFIED BY RANDOM PASSWORD`;
    await queryRows(session, `${make} COMMENT 'Serves REST services'`);
    await grantUsual(metadata);
    const change = { ...restUser, random_password: true };
    const { generated_password: password } = await session.accounts("update", change);
    this.services.credentials.share(userId, this.passwordName, String(password));
  }
}
