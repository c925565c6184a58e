import type { BackupAccountValidation, CheckStatus } from "../../../../protocol/backup-records";
import { credentialUrl } from "../../../../protocol/connection-secrets";
import { EngineError, errorCode } from "../engines/engine";
import { accountId } from "../engines/ostra/managing/account-records";
import { DatabaseSession, type SessionServices } from "../sessions/database-session";
import type { Credentials } from "../store/credentials";
import type { ConnectedServer } from "./server";

/** What an account needs to make backups with. */
const neededPrivileges = ["BACKUP_ADMIN", "LOCK TABLES", "PROCESS", "RELOAD", "SELECT"];

/** An account as the list of all describes it. */
interface ListedAccount {
  user: string;
  host: string;
  is_role: boolean;
  global_privileges: string[];
  roles: string[];
  default_roles: string[];
}

export interface AccountServices {
  sessions: SessionServices;
  credentials: Credentials;
  userId: number;
}

/** An account as the user has typed it: "user@host", with or without quotes. */
function accountNamed(text: string): { user: string; host: string } {
  const plain = (part: string) => part.trim().replace(/^(['"`])(.*)\1$/s, "$2");
  const name = text.trim();
  const at = name.lastIndexOf("@");
  const user = plain(at < 0 ? name : name.slice(0, at));
  if (user === "") throw new Error("Enter the backup Ostra username.");
  return { user, host: at < 0 ? "%" : plain(name.slice(at + 1)).toLowerCase() };
}

/** The account that backups are made with. Its password lies with the user's other ones. */
export class BackupAccount {
  private readonly name: { user: string; host: string };

  constructor(
    account: string,
    private readonly server: Pick<ConnectedServer, "options">,
    private readonly services: AccountServices,
  ) {
    this.name = accountNamed(account);
  }

  get id(): string {
    return accountId(this.name);
  }

  /** Checks account, rights and the stored password; a given one is stored when it is right. */
  async check(session: DatabaseSession, given?: string): Promise<BackupAccountValidation> {
    const accounts = (await session.accounts("users")) as unknown as ListedAccount[];
    const account = accounts.find((one) => accountId(one) === this.id);
    if (!account) {
      return {
        valid: false,
        exists: false,
        passwordStored: false,
        missingGrants: [],
        passwordStatus: { tone: "warn", message: "Password not set." },
        status: { tone: "warn", message: `The account ${this.id} does not exist.` },
      };
    }
    const held = privilegesOf(account, accounts);
    const missingGrants = neededPrivileges.filter((one) => !held.has(one));
    const password = given ?? this.password;
    const passwordStatus = await this.passwordStatus(password);
    const passwordStored = passwordStatus.tone === "ok";
    if (password !== undefined && passwordStored) this.store(password);
    const valid = passwordStored && missingGrants.length === 0;
    const status: CheckStatus = valid
      ? { tone: "ok", message: `The account ${this.id} is ready for backups.` }
      : missingGrants.length > 0
        ? { tone: "warn", message: "Backup account is missing required grants." }
        : passwordStatus;
    return { valid, exists: true, passwordStored, missingGrants, passwordStatus, status };
  }

  /** Makes the account with a password that nobody needs to know. */
  async create(session: DatabaseSession): Promise<BackupAccountValidation> {
    const options = { ...this.name, random_password: true, comment: "Makes backups" };
    this.store(chosenBy(await session.accounts("create", options)));
    return this.grant(session);
  }

  /** Grants what is missing. */
  async grant(session: DatabaseSession): Promise<BackupAccountValidation> {
    const accounts = (await session.accounts("users")) as unknown as ListedAccount[];
    const account = accounts.find((one) => accountId(one) === this.id);
    if (!account) throw new Error(`The account ${this.id} does not exist.`);
    const { user, host } = this.name;
    const held = privilegesOf(account, accounts);
    const missing = neededPrivileges.filter((one) => !held.has(one));
    const all = [...account.global_privileges, ...missing];
    if (missing.length > 0) await session.accounts("setGlobalPrivileges", user, host, all);
    return this.check(session);
  }

  /** Gives it another password: the given one, or one chosen by the server. */
  async resetPassword(
    session: DatabaseSession,
    connectedAs: string,
    password?: string,
  ): Promise<BackupAccountValidation> {
    if (password === undefined && connectedAs === this.id) {
      throw new Error(
        `${this.id} is the account of this connection. With a random password you could not sign in again.`,
      );
    }
    const change = password === undefined ? { random_password: true } : { auth_string: password };
    const answer = await session.accounts("update", { ...this.name, ...change });
    this.store(password ?? chosenBy(answer));
    return this.check(session);
  }

  /** Signs in as a backup does. Rejects with the server's reason. */
  async signIn(password = this.password): Promise<void> {
    const { options } = this.server;
    const target = { dbType: "Ostra", options: { ...options, user: this.name.user }, password };
    const session = await DatabaseSession.open(target, this.services.sessions);
    await session.close();
  }

  private async passwordStatus(password: string | undefined): Promise<CheckStatus> {
    if (password === undefined) return { tone: "warn", message: "Password not set." };
    try {
      await this.signIn(password);
      return { tone: "ok", message: "Password valid." };
    } catch (error) {
      const isRefused = error instanceof EngineError && error.code === errorCode.accessDenied;
      return {
        tone: "warn",
        message: isRefused ? "The password is not accepted." : (error as Error).message,
      };
    }
  }

  /** The user may have a connection with the same account. */
  private get password(): string | undefined {
    const { credentials, userId } = this.services;
    return credentials.get(userId, this.url) ?? credentials.get(userId, this.connectionUrl);
  }

  private store(password: string): void {
    const { credentials, userId } = this.services;
    credentials.set(userId, this.url, password);
    if (credentials.get(userId, this.connectionUrl) !== undefined) {
      credentials.set(userId, this.connectionUrl, password);
    }
  }

  /** Apart from the passwords of connections, which go with these. */
  private get url(): string {
    return `ostrabackup:${this.connectionUrl}`;
  }

  private get connectionUrl(): string {
    return credentialUrl({ ...this.server.options, user: this.name.user });
  }
}

/** What an account may do everywhere, by itself and through the roles that it uses. */
function privilegesOf(account: ListedAccount, all: ListedAccount[]): Set<string> {
  const held = new Set<string>();
  const seen = new Set<ListedAccount>();
  const collect = (one: ListedAccount | undefined) => {
    if (!one || seen.has(one)) return;
    seen.add(one);
    for (const privilege of one.global_privileges) held.add(privilege);
    const roles = one.is_role ? one.roles : one.default_roles;
    for (const role of roles) collect(all.find((other) => accountId(other) === role));
  };
  collect(account);
  return held;
}

function chosenBy(answer: Record<string, unknown>): string {
  return String(answer.generated_password);
}
