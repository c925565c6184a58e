import {
  type ConnectionDetails,
  DBType,
  isServerFlagOn,
  parseIntegerText,
  pluralize,
} from "../../base";

export { isServerFlagOn as parseServerFlag };

const defaultPort = 3306;

/** "user@host:port", as password requests name a connection. */
export function connectionEndpointText({ options }: ConnectionDetails): string {
  const { host, port, socket, user = "" } = options;
  return `${user}@${host || socket || ""}:${port ?? defaultPort}`;
}

/** The host texts that name this machine. */
export const localHostNames: readonly string[] = ["", "localhost", "127.0.0.1", "::1", "[::1]"];

/** True when the server runs on this machine and no tunnel leads to it. */
export function isLocalServerConnection(connection: ConnectionDetails): boolean {
  const { dbType, options, useQUOR, useSSH } = connection;
  if (dbType !== DBType.Ostra || useSSH === true || useQUOR === true) return false;
  if (sshOptions.some((name) => options[name])) return false;
  return Boolean(options.socket) || localHostNames.includes(hostOf(options.host));
}

const sshOptions = [
  "ssh",
  "ssh-config-file",
  "ssh-identity-file",
  "ssh-public-identity-file",
] as const;

export type LocalEndpoint =
  { kind: "tcp"; target: string; port: number } | { kind: "socket" | "pipe"; target: string };

/** Where the server of a local connection listens. */
export function localEndpoint(connection: ConnectionDetails): LocalEndpoint | undefined {
  if (!isLocalServerConnection(connection)) return undefined;
  const { host, port, socket } = connection.options;
  if (socket) {
    return { kind: navigator.userAgent.includes("Windows") ? "pipe" : "socket", target: socket };
  }
  return { kind: "tcp", target: host?.trim() || "localhost", port: port ?? defaultPort };
}

/** Names a local server in the cache of what is known of servers that are down. */
export function localEndpointKey(connection: ConnectionDetails): string | undefined {
  const endpoint = localEndpoint(connection);
  if (!endpoint) return undefined;
  const port = endpoint.kind === "tcp" ? `:${endpoint.port}` : "";
  return `${endpoint.kind}:${endpoint.target}${port}`;
}

function hostOf(host = ""): string {
  return host.trim().toLowerCase();
}

/** "8.0.24" becomes 80024; a text with anything but numbers in it becomes not-a-number. */
export function versionNumber(version: string): number {
  const [major, minor, patch] = version.trim().split(".");
  if (!major) return 0;
  return (
    parseIntegerText(major) * 10_000 +
    (minor === undefined ? 0 : parseIntegerText(minor)) * 100 +
    (patch === undefined ? 0 : parseIntegerText(patch))
  );
}

/** "0 connections", "1 connection". */
export function countNoun(count: number, noun: string): string {
  return pluralize(noun, count);
}

export function wasOrWere(count: number): string {
  return count === 1 ? "was" : "were";
}
