import { join } from "node:path";
import { isDeepStrictEqual } from "node:util";
import type Database from "better-sqlite3";
import { serverFile } from "../../backups/program/snapshot";
import { type Account, type Grant, reachesSchema } from "../../engines/ostra/session/accounts";
import { openDatabase } from "../../engines/ostra/storage/open-database";
import type { DumpManifest } from "./manifest";

export function accountsIn(server: Database.Database): Account[] {
  const records = server.prepare("SELECT record FROM accounts ORDER BY user, host").pluck().all();
  return (records as string[]).map((record) => JSON.parse(record) as Account);
}

/** Brings accounts of the source to a server again when they have changed since the last look. */
export class FollowingAccounts {
  private known: Map<string, string>;

  constructor(
    private readonly target: string,
    private readonly manifest: DumpManifest,
    copied: Account[],
  ) {
    this.known = recordsOf(copied);
  }

  /** Whether there is something to bring. */
  differ(current: Account[]): boolean {
    return !isDeepStrictEqual(recordsOf(current), this.known);
  }

  bring(current: Account[]): void {
    const records = recordsOf(current);
    const server = openDatabase(join(this.target, serverFile));
    try {
      const put = server.prepare(
        "INSERT OR REPLACE INTO accounts (user, host, record) VALUES (?, ?, ?)",
      );
      const remove = server.prepare("DELETE FROM accounts WHERE user = ? AND host = ?");
      server.transaction(() => {
        for (const [name, record] of this.known) {
          const { host, user } = JSON.parse(record) as Account;
          if (!records.has(name)) remove.run(user, host);
        }
        for (const account of current) {
          if (this.known.get(nameOf(account)) === records.get(nameOf(account))) continue;
          const copy = copiedAccount(account, current, this.manifest, () => {});
          put.run(account.user, account.host, JSON.stringify(copy));
        }
      })();
    } finally {
      server.close();
    }
    this.known = records;
  }
}

/** As the lists of the migration have it. */
export const nameOf = ({ host, user }: Account) => `${user}@${host}`;

const recordsOf = (accounts: Account[]) =>
  new Map(accounts.map((account) => [nameOf(account), JSON.stringify(account)]));

/** An account as the new server gets it: without rights to what was left out, and roles that are not there. */
export function copiedAccount(
  account: Account,
  all: Account[],
  { schemas, leftOut }: DumpManifest,
  log: (line: string) => void,
): Account {
  const label = `'${account.user}'@'${account.host}'`;
  const isLost = (grant: Grant) => {
    const isKept = schemas.some(({ name }) => reachesSchema(grant, name));
    const isOf = (object: string) =>
      leftOut.some((one) => one.object === object && reachesSchema(grant, one.schema));
    const isObjectLeftOut = grant.object !== "" && isOf(grant.object);
    const isSchemaLeftOut = isOf("");
    return isObjectLeftOut || (isSchemaLeftOut && !isKept);
  };
  const isThere = (role: { user: string; host: string }) =>
    all.some(({ user, host }) => user === role.user && host === role.host);
  for (const { schema, object } of account.grants.filter(isLost)) {
    log(`WARNING: ${label} loses its rights to "${schema}${object && `.${object}`}"`);
  }
  for (const { user, host } of account.roles.filter((role) => !isThere(role))) {
    log(`WARNING: ${label} loses the role '${user}'@'${host}'`);
  }
  return {
    ...account,
    grants: account.grants.filter((grant) => !isLost(grant)),
    roles: account.roles.filter(isThere),
    defaultRoles: account.defaultRoles.filter(isThere),
  };
}
