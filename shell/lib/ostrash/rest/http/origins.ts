import { type IncomingMessage, validateHeaderName, validateHeaderValue } from "node:http";
import { isRecord } from "../../arguments";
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

/** Whose pages a service would let in, or send logins to, besides those of this machine. */
export function foreignPages({ options, ...service }: Record<string, unknown>): string[] {
  const { auth_completed_url: completed, auth_completed_url_validation: pattern } = service;
  const named = [...namedOrigins(recordOf(options)), completed];
  // "auto" stands for none.
  const foreign = named.filter((one) => one !== "auto" && !isAllowed(String(one), {}));
  return [...foreign, pattern].flatMap((one) => (one ? [String(one)] : []));
}

/** Where a text is stored, the record is read that it describes. */
function recordOf(options: unknown): Record<string, unknown> {
  try {
    const record = typeof options === "string" ? JSON.parse(options) : options;
    return isRecord(record) ? record : {};
  } catch {
    return {};
  }
}

/** These the service itself knows. */
const ownHeaders = /^(access-control-allow-origin|connection|content-length|transfer-encoding)$/i;

const usualHeaders = {
  "Access-Control-Allow-Credentials": "true",
  "Access-Control-Allow-Headers":
    "Content-Type, Authorization, If-Match, X-Requested-With, Origin, X-Auth-Token",
  "Access-Control-Allow-Methods": "GET, POST, PUT, DELETE, OPTIONS",
};

const headersOf = (options: Record<string, unknown>) => Object.entries(options.headers ?? {});

/** Says which header of a service's options none of its answers could have. */
export function checkHeaders(options: unknown): void {
  const wrong = headersOf(recordOf(options)).find((one) => !canBeSent(one));
  if (wrong) throw new Error(`The header "${wrong[0]}" of the options cannot be sent.`);
}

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
  const headers = Object.fromEntries(
    headersOf(options).filter((one) => canBeSent(one) && !ownHeaders.test(one[0])),
  );
  const mayRead = origin === "null" || (origin !== undefined && isAllowed(origin, options));
  return {
    ...usualHeaders,
    ...headers,
    ...(mayRead && { "Access-Control-Allow-Origin": origin, Vary: "Origin" }),
  };
}
