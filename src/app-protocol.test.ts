/*
 * Runs createAppProtocol against a real temporary folder and compares the status, body and content
 * type of its replies. The folder is filled while the module loads, before the cases run, and
 * removed after the last one.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, it } from "vitest";
import { createAppProtocol } from "./app-protocol";

const folder = mkdtempSync(join(tmpdir(), "app-protocol-"));
const build = join(folder, "build");
mkdirSync(join(build, "assets"), { recursive: true });
writeFileSync(join(build, "index.html"), "start");
writeFileSync(join(build, "assets", "LOGO.PNG"), "logo");
writeFileSync(join(build, "assets", "a b.xyz"), "odd");
// Lies inside the build folder, yet gets 403, because its relative path begins with two dots.
writeFileSync(join(build, "..secret"), "hidden");
writeFileSync(join(folder, "secret.txt"), "outside");
afterAll(() => rmSync(folder, { recursive: true }));

const html = "text/html; charset=utf-8";

// The bare assets address names a folder: it exists, so the start page doesn't step in, and
// reading it as a file fails with 500. A missing path gets the start page without an extension, as
// some/route does, and 404 with one.
it.each([
  ["app://renderer", 200, "start", html],
  ["app://renderer/", 200, "start", html],
  ["app://renderer/index.html?subApp=migration", 200, "start", html],
  ["app://renderer/some/route", 200, "start", html],
  ["app://renderer/assets/LOGO.PNG", 200, "logo", "image/png"],
  ["app://renderer/assets/a%20b.xyz", 200, "odd", "application/octet-stream"],
  ["app://renderer/assets/missing.js", 404, "Not Found", undefined],
  ["app://renderer/assets", 500, "Internal Server Error", undefined],
  ["app://renderer/..%2fsecret.txt", 403, "Forbidden", undefined],
  ["app://renderer/..secret", 403, "Forbidden", undefined],
  ["app://renderer/%E0%A4%A", 404, "Not Found", undefined],
  ["app://other/index.html", 404, "Not Found", undefined],
])("answers %s with %i", async (address, status, text, contentType) => {
  const reply = await createAppProtocol(build)(new URL(address));
  expect([reply.status, Buffer.from(reply.body).toString(), reply.headers["content-type"]]).toEqual(
    [status, text, contentType],
  );
});
