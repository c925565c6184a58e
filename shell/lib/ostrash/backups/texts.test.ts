import { expect, it } from "vitest";
import { EngineError } from "../engines/engine";
import { failureText } from "./texts";

it.each([
  [Object.assign(new Error("no"), { code: "ENOSPC", path: "/b" }), 'The disk is full: "/b".'],
  [Object.assign(new Error("no"), { code: "SQLITE_READONLY_DIRECTORY" }), "The file is read-only."],
  // Scheduled backups have nobody else to tell.
  [new EngineError("Access denied for user 'b'", 1045), "Access denied for user 'b'"],
])("says why a backup has failed: %s", (error, text) => {
  expect(failureText(error)).toBe(text);
});
