import { localRouterPort } from "../base";

/** Where a path of a connection's REST services can be reached. Whole addresses stay as they are. */
export function serviceAddress(path: string, connectionId: number): string {
  if (/^https?:\/\//i.test(path)) return path;
  if (path.startsWith("/")) return `https://localhost:${localRouterPort(connectionId)}${path}`;
  return `https://${path}`;
}
