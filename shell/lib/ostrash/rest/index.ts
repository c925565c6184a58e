import type { SessionServices } from "../sessions/database-session";
import { SessionLeases } from "../sessions/leases";
import type { Credentials } from "../store/credentials";
import { RestHttp } from "./http/server";

/** The REST services of the embedded server: what is known of them, and who serves them. */
export class RestServices {
  readonly leases: SessionLeases;
  readonly http: RestHttp;

  constructor(sessions: SessionServices, credentials: Credentials) {
    this.leases = new SessionLeases(sessions);
    this.http = new RestHttp({ leases: this.leases, sessions, credentials });
  }
}
