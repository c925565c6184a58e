import { formatJson } from "../../controls/json-text";
import { withoutSecrets } from "../../messaging/secrets";

export type EntryStyle = "plain" | "command" | "error";

export interface TranscriptEntry {
  text: string;
  style: EntryStyle;
}

/** As JSON over several lines. What a developer shares shall hold no password. */
export function shownJson(value: unknown): string {
  return formatJson(isMessage(value) ? withoutSecrets(value) : value, 4);
}

const isMessage = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null;

/** What was sent or came, in the form in which a script would write it. */
export function transcriptOf(
  record: { request: unknown } | { response: unknown },
): TranscriptEntry {
  if ("request" in record) {
    return { text: `ws.send(${shownJson(record.request)}); \n`, style: "command" };
  }
  const { response } = record;
  const { request_state: state } = isMessage(response) ? response : {};
  const isError = isMessage(state) && state.type === "ERROR";
  return {
    text: `ws.lastResponse = ${shownJson(response)}; `,
    style: isError ? "error" : "plain",
  };
}
