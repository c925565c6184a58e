import { writeJson } from "../../../../../protocol/exact-json";
import type { Answer } from "./answers";
import type { ServedObject } from "./catalog";
import { Bytes } from "./exact-values";
import type { MappedTable } from "./mapping";
import { notFound } from "./refusal";

/** By how files begin. What could run in a page is never guessed. */
const knownTypes: ReadonlyArray<readonly [RegExp, string]> = [
  [/^\x89PNG/, "image/png"],
  [/^\xff\xd8\xff/, "image/jpeg"],
  [/^GIF8/, "image/gif"],
  [/^RIFF.{4}WEBP/s, "image/webp"],
  [/^%PDF/, "application/pdf"],
];

/** The first BLOB of a document as a file of its own: a picture, say. Some keep it as text. */
export function mediaOf(
  { row, table }: ServedObject & { table: MappedTable },
  fields: Record<string, unknown>,
): Answer {
  const values = table.columns.filter(
    ({ column, isKey }) => !isKey && column !== table.owner?.column,
  );
  const { name = "" } = values.find(({ datatype }) => datatype.endsWith("blob")) ?? values[0] ?? {};
  const value = fields[name] ?? undefined;
  if (value === undefined) throw notFound();
  const text = typeof value === "string" ? value : writeJson(value);
  const content = value instanceof Bytes ? Buffer.from(value.base64, "base64") : Buffer.from(text);
  const beginning = content.subarray(0, 12).toString("latin1");
  const known = row.auto_detect_media_type ? knownTypes : [];
  const [, found = "application/octet-stream"] =
    known.find(([start]) => start.test(beginning)) ?? [];
  const type = String(row.media_type || found);
  // It comes from a table: nothing in it may act as a page of the service.
  const headers = { "Content-Security-Policy": "sandbox", "X-Content-Type-Options": "nosniff" };
  return { type, content, headers };
}
