import type { SessionServices } from "../sessions/database-session";
import { SessionLeases } from "../sessions/leases";
import type { WorkingSession } from "../sessions/working-session";
import type { Credentials } from "../store/credentials";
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

  end(): void {
    for (const http of this.served.values()) http.end();
  }
}
