import { queryRows } from "../../sessions/query-rows";
import type { WorkingSession } from "../../sessions/working-session";
import type { MetadataRow } from "../metadata/metadata";
import { tableName } from "../metadata/tables";
import { notFound } from "./refusal";

const types: Record<string, string> = {
  css: "text/css; charset=utf-8",
  gif: "image/gif",
  html: "text/html; charset=utf-8",
  ico: "image/x-icon",
  jpeg: "image/jpeg",
  jpg: "image/jpeg",
  js: "text/javascript; charset=utf-8",
  json: "application/json; charset=utf-8",
  map: "application/json; charset=utf-8",
  md: "text/markdown; charset=utf-8",
  mjs: "text/javascript; charset=utf-8",
  pdf: "application/pdf",
  png: "image/png",
  svg: "image/svg+xml",
  txt: "text/plain; charset=utf-8",
  wasm: "application/wasm",
  webp: "image/webp",
  woff2: "font/woff2",
  xml: "application/xml",
};

export function contentType(name: string): string {
  const extension = name.split(".").at(-1)?.toLowerCase() ?? "";
  return types[extension] ?? "application/octet-stream";
}

/** The names of the files that stand for their folder. The first one that is there counts. */
export function indexNames({ directoryIndexDirective: names }: Record<string, unknown>): string[] {
  return Array.isArray(names) && names.length > 0 ? names.map(String) : ["index.html"];
}

/** The file at a path below a content set, or the index of the folder there. */
export async function contentAt(
  session: WorkingSession,
  { id }: MetadataRow,
  path: string,
  options: Record<string, unknown>,
): Promise<{ type: string; content: Buffer; isFolder: boolean; requiresAuth: boolean }> {
  const wanted = decodeURIComponent(path);
  const folder = wanted.replace(/\/$/, "");
  const names = [wanted, ...indexNames(options).map((name) => `${folder}/${name}`)];
  const rows = await queryRows(
    session,
    `SELECT request_path, requires_auth, content FROM ${tableName("content_file")}
     WHERE content_set_id = ? AND enabled = 1 AND request_path IN (${names.map(() => "?")})`,
    [id, ...names],
  );
  // The server's texts ignore upper and lower case.
  const found = names.flatMap((name) => rows.filter((row) => row.request_path === name));
  if (found.length === 0) throw notFound();
  const [{ content, request_path: name, requires_auth: requiresAuth }] = found;
  return {
    type: contentType(String(name)),
    content: Buffer.from(String(content ?? ""), "base64"),
    isFolder: name !== wanted,
    requiresAuth: Boolean(requiresAuth),
  };
}
