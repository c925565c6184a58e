import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";

/** A runtime folder whose `ostrash` is the given JavaScript. */
export function createRuntimeFolder(script: string, mode = 0o755) {
  const folder = mkdtempSync(join(tmpdir(), "ostrash-runtime-"));
  mkdirSync(join(folder, "bin"));
  writeFileSync(join(folder, "bin", "ostrash"), `#!${process.execPath}\n${script}`, { mode });
  return { folder, remove: () => rmSync(folder, { recursive: true, force: true }) };
}

/** Says ready, names a session after its process, and answers each request with its own text. */
export const echoingBackend = `
const say = (record) => process.stdout.write(JSON.stringify(record) + "\\n");
say({ event: "ready" });
say({ session_uuid: String(process.pid) });
require("readline").createInterface({ input: process.stdin }).on("line", (line) => {
  const { request_id, states = ["OK"] } = JSON.parse(line);
  for (const type of states) say({ request_id, request_state: { type }, line });
}).on("close", () => process.exit());
`;
