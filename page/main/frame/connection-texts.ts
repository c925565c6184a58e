import { type ConnectionDetails, DBType } from "../../base";
import type { ConnectionEntryImpl } from "../connections/tree/connection-entry";

/** "user@host:port", with the road that leads there. Nothing when user and host are unknown. */
export function targetText({ caption, dbType, options, ...details }: ConnectionDetails): string {
  if (dbType !== DBType.Ostra) return caption;
  const { host, port, socket, user } = options;
  const hasPort = host && !socket && Number.isFinite(port);
  const target = hasPort ? `${host}:${port}` : host;
  const isBastion = details.useQUOR || options["ostra-db-system-id"];
  const road = details.useSSH || options.ssh ? " (SSH)" : isBastion ? " (Bastion)" : "";
  const named = [user, target].filter(Boolean);
  return named.length === 0 ? "" : named.join("@") + road;
}

/** "Source distribution (8.4.0)", "Ostra 8.4.0", or what is known of that. */
export function versionText({ dbType, version, versionComment }: ConnectionDetails): string {
  const isOstra = dbType === DBType.Ostra;
  const comment = isOstra ? (versionComment?.trim() ?? "") : "";
  if (version === undefined || !Number.isFinite(version)) return comment;
  const parts = [Math.floor(version / 10_000), Math.floor(version / 100) % 100, version % 100];
  const number = parts.join(".");
  if (comment && comment !== "Ostra") return `${comment} (${number})`;
  return `${isOstra ? "Ostra" : "SQLite"} ${number}`;
}

type SessionIds = Pick<ConnectionEntryImpl, "userConnectionId" | "serviceConnectionId">;

/** The server's numbers of the sessions, short and in full. Nothing when it hasn't told them. */
export function sessionTexts({
  serviceConnectionId: service,
  userConnectionId: user,
}: SessionIds): { badge: string; info: string } | undefined {
  const ids = [
    { letter: "U", name: "User", id: user },
    { letter: "S", name: "Service", id: service },
  ].filter(({ id }) => id !== undefined);
  if (ids.length === 0) return undefined;
  return {
    badge: `Conn: ${ids.map(({ id, letter }) => `${letter}:${id}`).join(" ")}`,
    info: ids.map(({ id, name }) => `${name} connection ID: ${id}`).join("\n"),
  };
}

/** What becomes of changes: short, and as a sentence. */
export function transactionTexts(autoCommit: boolean, isOpen: boolean) {
  const state = autoCommit ? "enabled" : "disabled";
  return {
    badge: isOpen ? "TX OPEN" : autoCommit ? "AUTO-COMMIT ON" : "AUTO-COMMIT OFF",
    info: `${isOpen ? "A" : "No"} transaction is open. Auto-commit is ${state}.`,
  };
}
