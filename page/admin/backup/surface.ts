import type { BackupSetupState, BackupStatus } from "../../../protocol/backup-records";
import { localHostNames } from "../../app/connections/connection-endpoints";
import type { ConnectionDetails } from "../../base";

/** What the page shows as a whole. */
export type Surface = "unavailable" | "loading" | "jobs" | "setup" | "unconfigured";

export interface SurfaceFacts {
  /** The tool works on this machine alone. */
  isAvailable: boolean;
  isLoading: boolean;
  status?: BackupStatus;
  setupState?: BackupSetupState;
  loadError?: string;
  /** What the user wants of the setup; without a wish it comes by itself where it is needed. */
  setup?: "wanted" | "dismissed";
}

export function surfaceOf(facts: SurfaceFacts): Surface {
  const { isAvailable, isLoading, loadError, setup, setupState, status } = facts;
  if (!isAvailable) return "unavailable";
  if (status?.configured === true) return "jobs";
  if (setup === "wanted") return "setup";
  const isKnown = status || setupState || loadError;
  if (isLoading && !isKnown) return "loading";
  const isNeeded = status || loadError || setupState?.needsSetup;
  return isNeeded && setup !== "dismissed" ? "setup" : "unconfigured";
}

/** A socket counts however it is written: only this machine has it. */
export function isLocalConnection({
  options,
  useSSH,
}: Pick<ConnectionDetails, "options" | "useSSH">): boolean {
  if (useSSH) return false;
  const host = typeof options.host === "string" ? options.host : "";
  return typeof options.socket === "string" || localHostNames.includes(host.trim().toLowerCase());
}

/** Whom a connection talks to, where that is not this machine. */
export function targetText({
  options,
  useSSH,
}: Pick<ConnectionDetails, "options" | "useSSH">): string {
  const { host, socket } = options;
  if (useSSH) return `SSH tunnel to ${host || "configured host"}`;
  return socket ? `socket ${socket}` : host || "localhost";
}
