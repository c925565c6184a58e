import {
  isLocalServerConnection,
  localEndpoint,
} from "../../../app/connections/connection-endpoints";
import { type ConnectionDetails, errorText, ResponseError } from "../../../base";
import { type EndpointProbe, ShellInterface } from "../../../messaging";

/** True when a server of this machine doesn't answer: it can still be started from here. */
export function isServerDown(connection: ConnectionDetails, failure: unknown): boolean {
  return isLocalServerConnection(connection) && isUnanswered(failure);
}

/** True when no server has answered. What one refuses is no sign that it is down. */
export function isUnanswered(failure: unknown): boolean {
  let error = failure;
  while (error instanceof Error && !(error instanceof ResponseError)) error = error.cause;
  const { code = 0 } = error instanceof ResponseError ? error.info.requestState : {};
  // The client's own codes. The server's answers, like that to a wrong password, have others.
  return code >= 2000 && code <= 2999;
}

/** What there is at the server's address while it doesn't answer. */
export async function probeServer(connection: ConnectionDetails): Promise<EndpointProbe> {
  const endpoint = localEndpoint(connection)!;
  const { kind, target } = endpoint;
  const port = endpoint.kind === "tcp" ? endpoint.port : undefined;
  try {
    return await ShellInterface.core.probeLocalConnectionEndpoint(kind, target, port);
  } catch (error) {
    return { kind, target, status: "unknown", message: errorText(error) };
  }
}
