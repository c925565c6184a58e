import { openSession } from "../../engines/ostra/running";
import { Accounts, globalPrivileges } from "../../engines/ostra/session/accounts";
import type { ServerSession } from "../../engines/ostra/session/server-session";
import { defaultVersion, Settings } from "../../engines/ostra/session/settings";
import { Statistics } from "../../engines/ostra/session/statistics";
import { ServerFile } from "../../engines/ostra/storage/server-file";

/** Opens a server that nobody else uses, with an account that may do everything and goes at the end. */
export function openUnattended(folder: string): { session: ServerSession; close(): void } {
  const server = new ServerFile(folder);
  const settings = new Settings(server, { version: defaultVersion, port: 0, sessionId: 1 });
  // The rule for users' sessions would keep this one from its work.
  settings.set("SESSION", "transaction_read_only", 0);
  const accounts = new Accounts(server, settings);
  const name = { user: "unattended", host: "server.invalid" };
  if (!accounts.find(name)) accounts.create(name, {});
  const account = accounts.find(name)!;
  account.globalPrivileges = Object.keys(globalPrivileges);
  accounts.save(account);
  const statistics = new Statistics(server, { id: 1, user: name.user }, settings);
  const host = { sessionId: 1, dataFolder: folder, sessions: () => [], kill: () => false };
  const session = openSession({ server, settings, accounts, statistics, host, account });
  return {
    session,
    close() {
      session.close();
      accounts.drop(name);
      server.close();
    },
  };
}
