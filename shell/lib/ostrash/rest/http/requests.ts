import type { IncomingMessage } from "node:http";
import { RawJson } from "../../../../../protocol/exact-json";
import { parseExactly } from "./json-text";
import { Refusal } from "./refusal";

const longestBody = 64 << 20;

/** Whoever has not signed in yet has little to say. */
const longestLogin = 64 << 10;

/** What somebody asks of a service. */
export interface Asked {
  method: string;
  /** Below the service. */
  path: string;
  query: URLSearchParams;
  /** Reads it, once it is clear that its sender may be served. */
  body(): Promise<unknown>;
  /** As `body`, for a login. It may come from a form of a page instead of a program. */
  login(): Promise<{ body: unknown; isForm: boolean }>;
  token?: string;
  /** Whether its sender has gone. */
  signal: AbortSignal;
}

const isFormRequest = ({ headers }: IncomingMessage) =>
  headers["content-type"]?.startsWith("application/x-www-form-urlencoded") ?? false;

export const readBody = (request: IncomingMessage) => read(request, longestBody);
export const readLogin = (request: IncomingMessage) => read(request, longestLogin);

async function read(
  request: IncomingMessage,
  longest: number,
): Promise<{ body: unknown; isForm: boolean }> {
  const pieces: Buffer[] = [];
  let length = 0;
  // What follows a refusal is thrown away, so that its sender hears of it.
  for await (const piece of request.iterator({ destroyOnReturn: false })) {
    length += piece.length;
    if (length > longest) throw new Refusal(413, "The request is too long.");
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
