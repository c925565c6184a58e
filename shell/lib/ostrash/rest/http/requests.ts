import type { IncomingMessage } from "node:http";
import { RawJson } from "../../../../../protocol/exact-json";
import { parseExactly } from "./json-text";
import { Refusal } from "./refusal";

const longestBody = 64 << 20;

/** What somebody asks of a service. */
export interface Asked {
  method: string;
  /** Below the service. */
  path: string;
  query: URLSearchParams;
  body: unknown;
  /** Sent by a form of a page, not by a program. */
  isForm: boolean;
  token?: string;
  /** Whether its sender has gone. */
  signal: AbortSignal;
}

const isFormRequest = ({ headers }: IncomingMessage) =>
  headers["content-type"]?.startsWith("application/x-www-form-urlencoded") ?? false;

export async function readBody(
  request: IncomingMessage,
): Promise<{ body: unknown; isForm: boolean }> {
  const pieces: Buffer[] = [];
  let length = 0;
  for await (const piece of request) {
    length += piece.length;
    if (length > longestBody) throw new Refusal(413, "The request is too long.");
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
