import type { DatabaseSession, SessionServices } from "../sessions/database-session";
import { SessionLeases } from "../sessions/leases";
import type { WorkingSession } from "../sessions/working-session";
import type { Credentials } from "../store/credentials";
import { RestMetadata } from "./metadata/metadata";
import { RestHttp } from "./rest-http";

/** The REST services of the embedded servers: what is known of them, and who serves them. */
export class RestServices {
  readonly leases: SessionLeases;
  private readonly served = new Map<string, RestHttp>();

  constructor(
    readonly sessions: SessionServices,
    readonly credentials: Credentials,
  ) {
    this.leases = new SessionLeases(sessions);
  }

  /** Each server has a service of its own, at a port of its own. */
  httpOf({ dataFolder }: Pick<WorkingSession, "dataFolder">): RestHttp {
    const { served } = this;
    const http = served.get(dataFolder) ?? new RestHttp(dataFolder, this);
    served.set(dataFolder, http);
    return http;
  }

  /** With the rights of somebody who is signed in. Who may not do so reads why in CONFIGURE REST METADATA. */
  async takeOver(session: DatabaseSession, userId: number): Promise<void> {
    if (session.target.dbType !== "Ostra") return;
    const http = this.httpOf(session);
    await http.takeOver(new RestMetadata(session), userId).catch(() => {});
  }

  /** Begins anew with a server whose files are others now. */
  async renew(dataFolder: string): Promise<void> {
    await this.served.get(dataFolder)?.end();
    this.served.delete(dataFolder);
    this.httpOf({ dataFolder }).resume();
  }

  end(): void {
    for (const http of this.served.values()) void http.end();
  }
}
