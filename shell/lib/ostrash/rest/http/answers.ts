import { EngineError, errorCode } from "../../engines/engine";
import { Refusal, somethingGone } from "./refusal";

/** An answer: a text in JSON, or something else with its type. */
export type Answer =
  string | { type: string; content: Buffer; status?: number; headers?: Record<string, string> };

/** Rows locked for longer, writers in each other's way, a lost session: the same request may succeed later. */
const passingErrors: ReadonlyArray<number | undefined> = [1205, 1213, errorCode.sessionLost];

/** Something that was published is gone, or has another name or other parameters. No request can help that. */
const lostErrors: ReadonlyArray<number | undefined> = [1049, 1054, 1146, 1305, 1318];

/** To a page that is read anew, whatever the request has sent. */
export const redirect = (location: string): Answer => ({
  status: 303,
  type: "text/plain",
  content: Buffer.of(),
  headers: { location },
});

export function refusalOf(error: unknown): Pick<Refusal, "status" | "message" | "reason"> {
  if (error instanceof Refusal) return error;
  // A percent sign in the address that stands for nothing.
  if (error instanceof URIError) return { status: 400, message: "The address is not valid." };
  const message = error instanceof Error ? error.message : String(error);
  if (!(error instanceof EngineError)) return { status: 500, message };
  const reason = error.cause instanceof Error ? error.cause.message : undefined;
  if (lostErrors.includes(error.code)) return somethingGone(reason ?? message);
  return { status: passingErrors.includes(error.code) ? 503 : 400, message, reason };
}
