import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createShell } from "../windowing";
import { appendDesktopLog, describeError } from "./desktop-log";
import { missingDisplay } from "./display";

/**
 * Shows why the client cannot start to whoever has no terminal to read it in, and ends the process. The
 * window has a folder of its own meanwhile: the user's may be what cannot be used.
 */
export async function showStartFailure(name: string, message: string): Promise<void> {
  if (process.stderr.isTTY || (await missingDisplay(process.env))) process.exit(1);
  const userData = mkdtempSync(join(tmpdir(), "start-failure-"));
  const shell = createShell({ name });
  try {
    await shell.start({
      userData,
      hidden: false,
      serve: async () => ({ status: 404, headers: {}, body: new Uint8Array() }),
      beforeExit: async () => rmSync(userData, { recursive: true, force: true }),
    });
    await shell.messageBox(undefined, { kind: "error", title: `${name} Cannot Start`, message });
  } catch (error) {
    appendDesktopLog(`failed to show why: ${describeError(error)}`);
  }
  shell.exit(1);
}
