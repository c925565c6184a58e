import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { basename, extname, isAbsolute, join, relative } from "node:path";
import type { ShellStart } from "../windowing";
import { appendDesktopLog, errorMessage } from "./desktop-log";

const contentTypes: Record<string, string> = {
  ".css": "text/css; charset=utf-8",
  ".gif": "image/gif",
  ".html": "text/html; charset=utf-8",
  ".ico": "image/x-icon",
  ".jpg": "image/jpeg",
  ".jpeg": "image/jpeg",
  ".js": "text/javascript; charset=utf-8",
  ".json": "application/json; charset=utf-8",
  ".map": "application/json; charset=utf-8",
  ".mjs": "text/javascript; charset=utf-8",
  ".png": "image/png",
  ".svg": "image/svg+xml",
  ".ttf": "font/ttf",
  ".txt": "text/plain; charset=utf-8",
  ".wasm": "application/wasm",
  ".webp": "image/webp",
  ".woff": "font/woff",
  ".woff2": "font/woff2",
};

/** What a page shows can come from strangers, and must not tell them by its pictures that it is shown. */
const pageRules = [
  "script-src 'self' 'wasm-unsafe-eval'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: blob:",
  "font-src 'self' data:",
  "media-src 'none'",
].join("; ");

/**
 * Text becomes code only where scripts of the user run: in the worker and in the frame made for them.
 * A worker has the rules of its own file, not those of the page that starts it.
 */
function restrictionsOf(file: string): Record<string, string> {
  if (/^script-(worker|frame)\b/.test(basename(file))) return {};
  return { "content-security-policy": pageRules };
}

/** The read-only file server behind the `app` scheme. */
export function createAppProtocol(pageBuildFolder: string): ShellStart["serve"] {
  return async (url) => {
    if (url.host !== "renderer") return failure(404, "Not Found");
    // Decoded before the test below, or an escaped slash would lead out of the folder.
    const path = decodePath(url.pathname);
    if (path === undefined) return failure(404, "Not Found");
    let file = join(pageBuildFolder, path === "/" || path === "" ? "/index.html" : path);
    if (!isPathWithinDirectory(pageBuildFolder, file)) return failure(403, "Forbidden");
    if (!existsSync(file)) {
      // A path without extension is a route of the page itself.
      if (extname(file)) return failure(404, "Not Found");
      file = join(pageBuildFolder, "index.html");
    }
    try {
      const headers = { "content-type": contentTypeOf(file), ...restrictionsOf(file) };
      return { status: 200, headers, body: await readFile(file) };
    } catch (error) {
      appendDesktopLog(`protocol read failure path=${file} error=${errorMessage(error)}`);
      return failure(500, "Internal Server Error");
    }
  };
}

function contentTypeOf(file: string) {
  return contentTypes[extname(file).toLowerCase()] ?? "application/octet-stream";
}

export function isPathWithinDirectory(directory: string, candidate: string) {
  const path = relative(directory, candidate);
  return path === "" || !(path.startsWith("..") || isAbsolute(path));
}

function decodePath(path: string) {
  try {
    return decodeURIComponent(path);
  } catch {
    return undefined;
  }
}

function failure(status: number, text: string) {
  return { status, headers: {}, body: Buffer.from(text) };
}
