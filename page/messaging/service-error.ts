import { errorText } from "../base";
import { JsonParser } from "./json-parser";

const mark = "nimbra.exceptions.ServiceError";

/** Quotes at the edges of names and texts, in the notation in which the cloud tells of its errors. */
const edges = [
  [/: '/g, ': "'],
  [/':/g, '":'],
  [/',/g, '",'],
  [/, '/g, ', "'],
  [/\{'/g, '{"'],
  [/'\}/g, '"}'],
] as const;

/** What the cloud says of a failure. Nothing when the failure is not the cloud's, or has no words. */
export function handleServiceError(error: unknown): string | undefined {
  if (!(error instanceof Error) || !error.message.includes(mark)) return undefined;
  const line = error.message.split("\n").find((each) => each.startsWith(mark)) ?? "";
  const start = line.indexOf("{");
  const text = edges.reduce(
    (record, [quote, plain]) => record.replace(quote, plain),
    start < 0 ? "" : line.slice(start),
  );
  try {
    return (JsonParser.parseJson(text) as { message?: string }).message;
  } catch {
    return "Failed to parse the Nimbra server error message.";
  }
}

/** What has gone wrong, in the cloud's own words where it has some. */
export function cloudErrorText(error: unknown): string {
  const text = errorText(error);
  return handleServiceError(new Error(text)) ?? text;
}
