/** The port of the router on this machine that serves a connection. */
export const localRouterPort = (connectionId: number) => 8441 + 2 * connectionId;

/** Where a path of a connection's REST services can be reached. Whole addresses stay as they are. */
export function serviceAddress(path: string, connectionId: number): string {
  if (/^https?:\/\//i.test(path)) return path;
  if (path.startsWith("/")) return `https://localhost:${localRouterPort(connectionId)}${path}`;
  return `https://${path}`;
}
