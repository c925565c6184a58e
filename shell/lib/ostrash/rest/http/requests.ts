import type { IncomingMessage } from "node:http";
import { RawJson } from "../../../../../protocol/exact-json";
import { parseExactly } from "./json-text";
import { Refusal } from "./refusal";

/** In bytes. All others wait while a long text is read, so who has not signed in has less to say. */
const longest = { ofUser: 64 << 20, ofAnybody: 1 << 20, login: 64 << 10 };

/** What somebody asks of a service. */
export interface Asked {
  method: string;
  /** Below the service. */
  path: string;
  query: URLSearchParams;
  ifMatch?: string;
  /** Reads it, once it is clear that its sender may be served. */
  body(hasSignedIn: boolean): Promise<unknown>;
  /** As `body`, for a login. It may come from a form of a page instead of a program. */
  login(): Promise<{ body: unknown; isForm: boolean }>;
  token?: string;
  /** Whether its sender has gone. */
  signal: AbortSignal;
}

const isFormRequest = ({ headers }: IncomingMessage) =>
  headers["content-type"]?.startsWith("application/x-www-form-urlencoded") ?? false;

export const readBody = (request: IncomingMessage, hasSignedIn: boolean) =>
  read(request, hasSignedIn ? longest.ofUser : longest.ofAnybody);
export const readLogin = (request: IncomingMessage) => read(request, longest.login);

async function read(
  request: IncomingMessage,
  most: number,
): Promise<{ body: unknown; isForm: boolean }> {
  const refusal = new Refusal(413, "The request is too long.");
  if (Number(request.headers["content-length"]) > most) throw refusal;
  const pieces: Buffer[] = [];
  let length = 0;
  // What follows a refusal is thrown away, so that its sender hears of it.
  for await (const piece of request.iterator({ destroyOnReturn: false })) {
    length += piece.length;
    if (length > most) throw refusal;
    pieces.push(piece);
  }
  if (length === 0) return { body: undefined, isForm: false };
  const text = Buffer.concat(pieces).toString();
  // Command lines call everything a form unless they are told otherwise.
  if (isFormRequest(request) && !/^\s*[[{]/.test(text)) {
    return { body: Object.fromEntries(new URLSearchParams(text)), isForm: true };
  }
  try {
    return { body: parseExactly(text, (digits) => new RawJson(digits)), isForm: false };
  } catch {
    throw new Refusal(400, "The body is no JSON text.");
  }
}
