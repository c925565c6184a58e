import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { HostMessage } from "../../protocol/host-messages";
import { channels } from "../channels";
import { settleConfiguration } from "../configuration";
import { DesktopHost } from "../desktop-host";
import { createPrivateFiles } from "../private-files";
import { FakeShell, type FakeWindow } from "./fake-shell";

/** A started host on a fake desktop, in folders of its own, with a script for its backend. */
export async function startTestHost(backend = "") {
  const folder = mkdtempSync(join(tmpdir(), "test-host-"));
  for (const path of ["frontend/build", "shell/bin", "user/ostrash"]) {
    mkdirSync(join(folder, path), { recursive: true });
  }
  const ostrash = `#!${process.execPath}\n${backend}`;
  writeFileSync(join(folder, "shell", "bin", "ostrash"), ostrash, { mode: 0o755 });
  const args = [`--desktop-user-data-dir=${join(folder, "user")}`, "--color=blue"];
  const configuration = settleConfiguration(["host", ...args], {}, join(folder, "dist"));
  const shell = new FakeShell();
  const host = new DesktopHost({
    shell,
    configuration,
    adminPages: [{ desktopCommandId: "database.admin.serverStatus", label: "Server Status" }],
    privateFiles: createPrivateFiles(),
    bridges: { page: "", fileViewer: "" },
  });
  await host.start();
  const [main] = shell.windows;
  return {
    folder,
    shell,
    main,
    remove: () => rmSync(folder, { recursive: true, force: true }),

    /** A page posts a host message. */
    say(window: FakeWindow, command: string, data?: unknown) {
      shell.receive(window, channels.hostMessageFromPage, { source: "app", command, data });
    },

    /** What the host has said to a page since the last question, as command and data. */
    heard(window: FakeWindow) {
      return window.posted
        .splice(0)
        .filter(({ channel }) => channel === channels.hostMessageToPage)
        .map(({ payload }) => payload as HostMessage)
        .map(({ command, data }) => (data === undefined ? [command] : [command, data]));
    },
  };
}

export type TestHost = Awaited<ReturnType<typeof startTestHost>>;
