import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { expect, it } from "vitest";
import { Backups } from ".";
import { BackupHome } from "./home";

it("knows the account's new password when two connections to a server from elsewhere open at once", async () => {
  const folder = mkdtempSync(join(tmpdir(), "ostra-account-"));
  const stored = new Map<string, string>();
  const credentials = {
    get: (_: number, url: string) => stored.get(url),
    share: (_: number, url: string, password: string) => stored.set(url, password),
  };
  const sessions = { dataFolder: () => folder };
  const backups = new Backups(folder, { sessions, credentials } as never);
  const home = new BackupHome(folder);
  const place = { uuid: "", datadir: folder, basedir: "", version: "", edition: "" };
  home.saveServer({ ...place, account: "ostrabackup@localhost", options: {} });

  let password = "";
  /** The server's answers need not come in the order of its changes. */
  const connection = (chosen: string, delay: number) => ({
    dataFolder: folder,
    target: { options: { user: "root" } },
    accounts: async (call: string) => {
      if (call === "user") return { comment: "Makes backups" };
      password = chosen;
      await pause(delay);
      return { generated_password: chosen };
    },
  });
  const both = [connection("first", 20), connection("second", 0)];
  await Promise.all(both.map((session) => backups.keepAccount(home, session as never, 1)));
  expect([...stored.values()]).toEqual([password]);
  rmSync(folder, { recursive: true });
});
