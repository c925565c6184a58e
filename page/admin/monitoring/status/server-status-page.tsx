import type { ConnectionPage, OpenDocument } from "../../../main/documents/open-document";
import { signedInBackend } from "../../signed-in-backend";
import { ServerStatus } from "./server-status";

/** The status of a page's server, which may be down. */
export function serverStatusPage(page: ConnectionPage): OpenDocument {
  const { connection } = page;
  const backend = signedInBackend(page);
  return {
    render: () => (
      <ServerStatus
        // What nobody was signed in for is read with the next session.
        key={connection.userConnectionId}
        backend={backend}
        connectionDetails={connection.details}
        runStatus={connection.isOffline ? "offline" : "running"}
        offlineProbeStatus={connection.isOffline ? probeText(connection.offlineProbe) : undefined}
      />
    ),
  };
}

function probeText(probe?: { kind: string; status: string; target: string }): string {
  if (!probe) return "Local server status was not probed";
  const kind = probe.kind === "tcp" ? "TCP" : probe.kind;
  return `Local ${kind} endpoint is ${probe.status} (${probe.target})`;
}
