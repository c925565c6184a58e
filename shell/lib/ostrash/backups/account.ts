import type { BackupAccountValidation, CheckStatus } from "../../../../protocol/backup-records";
import { credentialUrl } from "../../../../protocol/connection-secrets";
import { EngineError, errorCode } from "../engines/engine";
import { accountId } from "../engines/ostra/reading/accounts";
import {
  DatabaseSession,
  type SessionServices,
  type SessionTarget,
} from "../sessions/database-session";
import { isAccepted } from "../sessions/is-accepted";
import type { Credentials } from "../store/credentials";
import type { ConnectedServer } from "./server";

/** What an account needs to make backups with. */
const neededPrivileges = ["BACKUP_ADMIN", "LOCK TABLES", "PROCESS", "RELOAD", "SELECT"];

/** Tells accounts that were made for backups from those that are somebody's own. */
const purpose = "Makes backups";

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
    if (!(await this.find(session))) {
      return {
        valid: false,
        exists: false,
        passwordStored: false,
        missingGrants: [],
        passwordStatus: { tone: "warn", message: "Password not set." },
        status: { tone: "warn", message: `The account ${this.id} does not exist.` },
      };
    }
    const missingGrants = await this.missingGrants(session);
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
    const options = { ...this.name, random_password: true, comment: purpose };
    this.store(chosenBy(await session.accounts("create", options)));
    return this.grant(session);
  }

  /** Grants what is missing. */
  async grant(session: DatabaseSession): Promise<BackupAccountValidation> {
    const account = await this.find(session);
    if (!account) throw new Error(`The account ${this.id} does not exist.`);
    const missing = await this.missingGrants(session);
    if (missing.length > 0) {
      const { user, host } = this.name;
      const all = [...account.global_privileges, ...missing];
      await session.accounts("setGlobalPrivileges", user, host, all);
    }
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

  /** Signs in as a backup does, and refuses one that the account may not make. */
  async withRights<T>(work: (session: DatabaseSession) => Promise<T>): Promise<T> {
    const session = await this.signIn(this.password).catch((error) => {
      if (!isRefused(error)) throw error;
      const advice = 'Choose "Configure" to enter or reset the password for backups.';
      throw new EngineError(`${error.message}. ${advice}`, error.code, { cause: error });
    });
    try {
      const missing = await this.missingGrants(session);
      if (missing.length === 0) return await work(session);
      throw new Error(`The account ${this.id} lacks privileges: ${missing.join(", ")}.`);
    } finally {
      await session.close();
    }
  }

  /** A restore has brought the accounts of its backup, which may have had another password then. */
  async forgetFormer(): Promise<void> {
    const { credentials, sessions } = this.services;
    const isKnown = await isAccepted(this.target(this.password), sessions).catch(() => true);
    if (!isKnown) credentials.unshare(this.url);
  }

  /** Gives an account that was made for backups another password when the client does not know its own. */
  async keep(helper: DatabaseSession): Promise<void> {
    const { host, user } = this.name;
    if (this.password !== undefined || helper.target.options.user === user) return;
    const { comment } = await helper.accounts("user", user, host);
    if (comment !== purpose) return;
    const answer = await helper.accounts("update", { ...this.name, random_password: true });
    this.store(chosenBy(answer));
  }

  private signIn(password: string | undefined): Promise<DatabaseSession> {
    return DatabaseSession.open(this.target(password), this.services.sessions);
  }

  private target(password: string | undefined): SessionTarget {
    // The schema of the user's connection may be closed to it.
    const options = { ...this.server.options, user: this.name.user, schema: undefined };
    return { dbType: "Ostra", options, password };
  }

  private async find(session: DatabaseSession): Promise<ListedAccount | undefined> {
    return (await listed(session)).find((one) => accountId(one) === this.id);
  }

  private async missingGrants(session: DatabaseSession): Promise<string[]> {
    const all = await listed(session);
    const held = privilegesOf(this.id, all);
    return neededPrivileges.filter((one) => !held.has(one));
  }

  private async passwordStatus(password: string | undefined): Promise<CheckStatus> {
    if (password === undefined) return { tone: "warn", message: "Password not set." };
    try {
      await (await this.signIn(password)).close();
      return { tone: "ok", message: "Password valid." };
    } catch (error) {
      const message = isRefused(error) ? "The password is not accepted." : (error as Error).message;
      return { tone: "warn", message };
    }
  }

  /** The user may have a connection with the same account. */
  private get password(): string | undefined {
    const { credentials, userId } = this.services;
    return credentials.get(userId, this.url) ?? credentials.get(userId, this.connectionUrl);
  }

  private store(password: string): void {
    const { credentials, userId } = this.services;
    credentials.share(userId, this.url, password);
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

const isRefused = (error: unknown): error is EngineError =>
  error instanceof EngineError && error.code === errorCode.accessDenied;

const listed = async (session: DatabaseSession) =>
  (await session.accounts("users")) as unknown as ListedAccount[];

/** What an account may do everywhere, by itself and through the roles that it uses. */
function privilegesOf(id: string, all: ListedAccount[], seen = new Set<string>()): Set<string> {
  const account = all.find((one) => accountId(one) === id);
  if (!account || seen.has(id)) return new Set();
  seen.add(id);
  const roles = account.is_role ? account.roles : account.default_roles;
  return new Set([
    ...account.global_privileges,
    ...roles.flatMap((role) => [...privilegesOf(role, all, seen)]),
  ]);
}

function chosenBy(answer: Record<string, unknown>): string {
  return String(answer.generated_password);
}
