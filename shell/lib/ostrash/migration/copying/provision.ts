import { mkdirSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { Accounts, globalPrivileges } from "../../engines/ostra/session/accounts";
import { ServerFile } from "../../engines/ostra/storage/server-file";
import type { Copying } from ".";
import { type CopyingTasks, keyFile } from "./tasks";

/**
 * Makes a server that has nothing but its administrator. The account is there before anybody can sign in:
 * a server without accounts would get the sample shop.
 */
export async function provision(
  { folder, key, user, password }: CopyingTasks["provision"],
  { log }: Copying,
): Promise<void> {
  const unfinished = `${folder}.new`;
  rmSync(unfinished, { recursive: true, force: true });
  mkdirSync(unfinished, { recursive: true, mode: 0o700 });
  const server = new ServerFile(unfinished);
  // A new account breaks no rule about former passwords.
  const accounts = new Accounts(server, { get: () => 0 });
  const name = { user, host: "%" };
  accounts.create(name, { password });
  const account = accounts.find(name)!;
  account.globalPrivileges = [...Object.keys(globalPrivileges), "GRANT OPTION"];
  accounts.save(account);
  server.close();
  writeFileSync(join(unfinished, keyFile), key, { mode: 0o600 });
  renameSync(unfinished, folder);
  log(`The administrator's account is '${user}'@'%'`);
}
