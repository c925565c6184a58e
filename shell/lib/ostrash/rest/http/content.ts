import type { DatabaseSession } from "../../sessions/database-session";
import { queryRows } from "../../sessions/query-rows";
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

/** The file at a path below a content set, or the index of the folder there. */
export async function contentAt(
  session: DatabaseSession,
  { id }: MetadataRow,
  path: string,
): Promise<{ type: string; content: Buffer; isFolder: boolean; requiresAuth: boolean }> {
  const wanted = decodeURIComponent(path);
  const index = `${wanted.replace(/\/$/, "")}/index.html`;
  const rows = await queryRows(
    session,
    `SELECT request_path, requires_auth, content FROM ${tableName("content_file")}
     WHERE content_set_id = ? AND enabled = 1 AND request_path IN (?, ?)`,
    [id, wanted, index],
  );
  // The server's texts ignore upper and lower case.
  const found = [wanted, index].flatMap((name) => rows.filter((row) => row.request_path === name));
  if (found.length === 0) throw notFound();
  const [{ content, request_path: name, requires_auth: requiresAuth }] = found;
  const extension = String(name).split(".").at(-1)?.toLowerCase() ?? "";
  return {
    type: types[extension] ?? "application/octet-stream",
    content: Buffer.from(String(content ?? ""), "base64"),
    isFolder: name !== wanted,
    requiresAuth: Boolean(requiresAuth),
  };
}
