import { type IncomingMessage, validateHeaderName, validateHeaderValue } from "node:http";
import { Refusal } from "./refusal";

const loopback = /^(localhost|127\.0\.0\.1|\[::1\]|[\w-]+\.localhost)$/;

/** A name that only looks like this machine could lead a stranger's page here. */
export function checkHost({ headers }: IncomingMessage): void {
  const host = (headers.host ?? "").replace(/:\d+$/, "");
  if (host !== "localhost" && host !== "127.0.0.1") throw new Refusal(403, "Unknown host.");
}

/**
 * A page of a stranger could send something that is done before it is told that it may not read the answer.
 * So its request is refused before any work.
 */
export function checkOrigin(
  { headers, method }: IncomingMessage,
  options: Record<string, unknown>,
  notebookKey: string,
): void {
  const { origin } = headers;
  if (origin === undefined || isAllowed(origin, options)) return;
  // Scripts of notebooks run in a frame of their own. Anybody can have such a frame, but not the key.
  if (origin === "null" && (method === "OPTIONS" || headers["x-auth-token"] === notebookKey))
    return;
  throw new Refusal(403, `Pages from ${origin} may not use this service.`);
}

export function namedOrigins(options: Record<string, unknown>): unknown[] {
  const { allowedOrigin } = (options.http ?? {}) as { allowedOrigin?: unknown };
  return Array.isArray(allowedOrigin) ? allowedOrigin : [allowedOrigin];
}

function isAllowed(origin: string, options: Record<string, unknown>): boolean {
  const named = namedOrigins(options);
  if (named.includes(origin) || named.includes("*")) return true;
  return URL.canParse(origin) && loopback.test(new URL(origin).hostname);
}

/** Those that are let in only because the options name them. "auto" stands for none. */
export const foreignOrigins = (options: Record<string, unknown>) =>
  namedOrigins(options)
    .map((one) => String(one ?? ""))
    .filter((one) => one !== "" && one !== "auto" && !isAllowed(one, {}));

const usualHeaders = {
  "Access-Control-Allow-Credentials": "true",
  "Access-Control-Allow-Headers":
    "Content-Type, Authorization, If-Match, X-Requested-With, Origin, X-Auth-Token",
  "Access-Control-Allow-Methods": "GET, POST, PUT, DELETE, OPTIONS",
};

/** Those of a service's options are anybody's text. */
function canBeSent([name, value]: [string, unknown]): boolean {
  try {
    validateHeaderName(name);
    validateHeaderValue(name, String(value));
    return true;
  } catch {
    return false;
  }
}

export function answerHeaders(
  { headers: { origin } }: IncomingMessage,
  options: Record<string, unknown>,
): Record<string, string> {
  const headers = Object.fromEntries(Object.entries(options.headers ?? {}).filter(canBeSent));
  const mayRead = origin === "null" || (origin !== undefined && isAllowed(origin, options));
  return {
    ...usualHeaders,
    ...headers,
    ...(mayRead && { "Access-Control-Allow-Origin": origin, Vary: "Origin" }),
  };
}
