import { randomBytes, scryptSync, timingSafeEqual } from "node:crypto";
import { EngineError } from "../../engine";
import { serverError } from "../errors";
import type { AccountName, AccountOptions, GrantTarget, Privilege } from "../reading/accounts";
import type { ServerFile } from "../storage/server-file";
import { formatJson, parseJson, patch } from "../types/json";
import { nameKey, sameName } from "../types/names";
import { clockText, timeOf, utcText } from "../types/temporal";
import { privilegeText, withoutPrivileges, withPrivileges } from "./privilege-text";
import type { Settings } from "./settings";

export const sampleUser = "root";

/** Who signs in with a connection. */
export const userOf = ({ user }: Record<string, unknown>): string =>
  typeof user === "string" && user !== "" ? user : sampleUser;

/** An account or role with everything that the server knows of it. */
export interface Account
  extends Required<Omit<AccountOptions, "password" | "randomPassword" | "replaced" | "comment">> {
  user: string;
  host: string;
  isRole: boolean;
  passwordChangedAt: string;
  globalPrivileges: string[];
  grants: Grant[];
  roles: AccountName[];
  /** Global privileges that it does not have in single schemas. */
  partialRevokes: SchemaPrivileges[];
  /** Wrong passwords since the last right one. */
  failedLogins: number;
  /** When there were too many of them, in milliseconds; 0 while it may sign in. */
  blockedAt: number;
  /** Passwords that may not be used again yet, the latest first. */
  formerPasswords: Pick<Account, "hash" | "passwordChangedAt">[];
}

export interface SchemaPrivileges {
  schema: string;
  privileges: string[];
}

/** Accounts from before these existed lack them. */
const laterFields = { partialRevokes: [], failedLogins: 0, blockedAt: 0, formerPasswords: [] };

const accountIn = (record: string): Account => ({ ...laterFields, ...JSON.parse(record) });

export interface Grant {
  kind: GrantTarget["kind"] | "SCHEMA";
  schema: string;
  /** Empty for a whole schema. */
  object: string;
  /** Names with their columns: "SELECT", "UPDATE (price)". */
  privileges: string[];
}

export interface Holdings {
  /** Of the account itself and of each role that it uses. */
  global: Pick<Account, "globalPrivileges" | "partialRevokes">[];
  grants: Grant[];
}

export const globalPrivileges: Record<string, string> = {
  ALTER: "Tables",
  "ALTER ROUTINE": "Functions,Procedures",
  CREATE: "Databases,Tables,Indexes",
  "CREATE ROLE": "Server Admin",
  "CREATE ROUTINE": "Databases",
  "CREATE TABLESPACE": "Server Admin",
  "CREATE TEMPORARY TABLES": "Databases",
  "CREATE USER": "Server Admin",
  "CREATE VIEW": "Tables",
  DELETE: "Tables",
  DROP: "Databases,Tables",
  "DROP ROLE": "Server Admin",
  EVENT: "Server Admin",
  EXECUTE: "Functions,Procedures",
  FILE: "File access on server",
  INDEX: "Tables",
  INSERT: "Tables",
  "LOCK TABLES": "Databases",
  PROCESS: "Server Admin",
  REFERENCES: "Databases,Tables",
  RELOAD: "Server Admin",
  "REPLICATION CLIENT": "Server Admin",
  "REPLICATION SLAVE": "Server Admin",
  SELECT: "Tables",
  "SHOW DATABASES": "Server Admin",
  "SHOW VIEW": "Tables",
  SHUTDOWN: "Server Admin",
  SUPER: "Server Admin",
  TRIGGER: "Tables",
  UPDATE: "Tables",
  BACKUP_ADMIN: "Server Admin",
  CONNECTION_ADMIN: "Server Admin",
  ROLE_ADMIN: "Server Admin",
  SESSION_VARIABLES_ADMIN: "Server Admin",
  SYSTEM_USER: "Server Admin",
  SYSTEM_VARIABLES_ADMIN: "Server Admin",
};

export const objectPrivileges: Record<Grant["kind"], string[]> = {
  SCHEMA: Object.keys(globalPrivileges).filter(
    (name) => !/Admin|File/.test(globalPrivileges[name]) || name === "EVENT",
  ),
  TABLE: [
    ...["SELECT", "INSERT", "UPDATE", "DELETE", "CREATE", "DROP", "REFERENCES", "INDEX", "ALTER"],
    ...["CREATE VIEW", "SHOW VIEW", "TRIGGER"],
  ],
  FUNCTION: ["EXECUTE", "ALTER ROUTINE"],
  PROCEDURE: ["EXECUTE", "ALTER ROUTINE"],
};

/** Accounts and roles go by both parts of their names. */
export const sameAccount = (one: AccountName, other: AccountName) =>
  one.user === other.user && one.host === other.host;

const described = ({ user, host }: AccountName) => `'${user}'@'${host}'`;

function checkLength({ host, user }: AccountName): void {
  if ([...user].length > 64) throw serverError("tooLongName", user, "user name", 64);
  if ([...host].length > 255) throw serverError("tooLongName", host, "host name", 255);
}

function hashed(password: string, salt = randomBytes(12).toString("hex")): string {
  return password === ""
    ? ""
    : `$A$005$${salt}$${scryptSync(password, salt, 32).toString("base64url")}`;
}

/** Comparing takes long on purpose, and a session that begins anew comes with the same password. */
let lastMatch: { password: string; hash: string } | undefined;

function matches(password: string, hash: string): boolean {
  if (lastMatch?.password === password && lastMatch.hash === hash) return true;
  const given = Buffer.from(hashed(password, hash.split("$")[3]));
  const known = Buffer.from(hash);
  const isRight = given.length === known.length && timingSafeEqual(given, known);
  if (isRight) lastMatch = { password, hash };
  return isRight;
}

/** The server's accounts and roles, with what they may do. */
export class Accounts {
  constructor(
    private readonly server: ServerFile,
    private readonly settings: Pick<Settings, "get">,
  ) {}

  list(): Account[] {
    return this.server
      .all<{ record: string }>("SELECT record FROM accounts ORDER BY user, host")
      .map(({ record }) => accountIn(record));
  }

  find({ user, host }: AccountName): Account | undefined {
    const row = this.server.get<{ record: string }>(
      "SELECT record FROM accounts WHERE user = ? AND host = ?",
      user,
      host,
    );
    return row && accountIn(row.record);
  }

  /** The same, but only to be read. */
  known(name: AccountName): Readonly<Account> | undefined {
    return this.server.lookUp(`account ${described(name)}`, () => this.find(name));
  }

  /**
   * Changes accounts, all that are meant or none. This server has no other way in: whatever can be granted has to
   * stay with somebody who can sign in and grant it.
   */
  alone<Result>(work: () => Result): Result {
    return this.server.alone(() => {
      const before = this.grantable();
      const result = work();
      const after = this.grantable();
      const lost = before.filter((one) => !after.includes(one));
      if (lost.length > 0) {
        throw serverError("lastHolder", after.length > 0 ? lost.join(", ") : "any privilege");
      }
      return result;
    });
  }

  /** The global privileges that clients can give each other. What is missing in one schema is missing. */
  private grantable(): string[] {
    const managing = this.list().filter(
      ({ globalPrivileges, roles }) =>
        roles.length > 0 || globalPrivileges.includes("GRANT OPTION"),
    );
    const users = new Set(managing.map(({ user }) => user));
    const held = [...users].flatMap((user) => {
      const account = this.ofClient(user);
      if (!account || account.isRole || account.locked || blockedDays(account) > 0) return [];
      const { globalPrivileges, partialRevokes } = this.withRoles(account, account.roles);
      const missing = partialRevokes.flatMap(({ privileges }) => privileges);
      const whole = globalPrivileges.filter((one) => !missing.includes(one));
      return whole.includes("GRANT OPTION") ? whole : [];
    });
    return [...new Set(held)];
  }

  save(account: Account): void {
    // What is no longer held everywhere cannot be missing somewhere.
    account.partialRevokes = account.partialRevokes
      .map(({ schema, privileges }) => ({
        schema,
        privileges: privileges.filter((one) => account.globalPrivileges.includes(one)),
      }))
      .filter(({ privileges }) => privileges.length > 0);
    this.server.keep(
      "INSERT OR REPLACE INTO accounts (user, host, record) VALUES (?, ?, ?)",
      account.user,
      account.host,
      JSON.stringify(account),
    );
  }

  /** The account that a client on this machine signs in with. */
  ofClient(user: string): Account | undefined {
    return ["localhost", "127.0.0.1", "::1", "%"]
      .map((host) => this.find({ user, host }))
      .find((one) => one !== undefined);
  }

  /** Checks the password. One that has expired opens the server only together with a new one. */
  signIn(user: string, password: string | undefined, newPassword?: string): Account {
    const refused = () => serverError("accessDenied", user, "localhost", password ? "YES" : "NO");
    const account = this.ofClient(user);
    if (!account || account.isRole) throw refused();
    const daysLeft = blockedDays(account);
    if (daysLeft > 0) {
      const { failedLoginAttempts, passwordLockTime } = account;
      const period = passwordLockTime < 0 ? "unlimited" : passwordLockTime;
      const left = passwordLockTime < 0 ? "unlimited" : daysLeft;
      throw serverError("userBlocked", user, "localhost", period, left, failedLoginAttempts);
    }
    const isRight = matches(password ?? "", account.hash);
    this.countFailure(account, isRight);
    if (!isRight) throw refused();
    if (account.locked) throw serverError("userLocked", user, "localhost");
    if (!isPasswordExpired(account, this.setting("default_password_lifetime"))) return account;
    if (!newPassword) throw serverError("passwordExpired");
    if (matches(newPassword, account.hash)) throw reusedPassword(account);
    this.apply(account, { password: newPassword });
    return account;
  }

  private setting(name: string): number {
    return Number(this.settings.get("GLOBAL", name));
  }

  private countFailure(account: Account, isRight: boolean): void {
    const { failedLoginAttempts, passwordLockTime } = account;
    if (failedLoginAttempts === 0 || passwordLockTime === 0) return;
    // After a block has passed, counting begins anew.
    const before = account.blockedAt > 0 ? 0 : account.failedLogins;
    if (isRight && account.failedLogins === 0) return;
    account.failedLogins = isRight ? 0 : before + 1;
    account.blockedAt = account.failedLogins >= failedLoginAttempts ? Date.now() : 0;
    this.save(account);
  }

  /** Makes an account and answers the password when the server has chosen it. */
  create(name: AccountName, options: AccountOptions, isRole = false): string | undefined {
    checkLength(name);
    if (this.find(name)) {
      throw serverError(
        "cannotCreateUser",
        isRole ? "CREATE ROLE" : "CREATE USER",
        described(name),
      );
    }
    for (const role of options.defaultRoles ?? []) this.existing(role, "CREATE USER");
    const account: Account = {
      ...name,
      isRole,
      plugin: "caching_sha2_password",
      hash: "",
      tls: { type: "", cipher: "", issuer: "", subject: "" },
      maxQuestions: 0,
      maxUpdates: 0,
      maxConnections: 0,
      maxUserConnections: 0,
      passwordExpired: isRole,
      passwordLifetime: null,
      passwordHistory: null,
      passwordReuseInterval: null,
      requireCurrentPassword: null,
      failedLoginAttempts: 0,
      passwordLockTime: 0,
      locked: isRole,
      attribute: "",
      defaultRoles: [],
      passwordChangedAt: utcText(),
      globalPrivileges: [],
      grants: [],
      // Those that it begins with are its own from then on.
      roles: options.defaultRoles ?? [],
      ...laterFields,
    };
    return this.apply(account, options);
  }

  change(name: AccountName, options: AccountOptions): string | undefined {
    return this.apply(this.existing(name, "ALTER USER"), options);
  }

  existing(name: AccountName, operation: string): Account {
    const account = this.find(name);
    if (!account) throw serverError("cannotCreateUser", operation, described(name));
    return account;
  }

  private apply(account: Account, options: AccountOptions): string | undefined {
    const { attribute, comment, password, randomPassword, replaced, ...plain } = options;
    if (replaced !== undefined && !matches(replaced, account.hash)) {
      throw serverError("wrongCurrentPassword");
    }
    requireNumbers(options);
    this.requireRoles(account, options.defaultRoles ?? []);
    Object.assign(account, plain);
    if (options.locked === false) Object.assign(account, { failedLogins: 0, blockedAt: 0 });
    const chosen = randomPassword ? randomBytes(15).toString("base64url") : undefined;
    if (password !== undefined || chosen !== undefined) {
      const recent = this.recentPasswords(account);
      if (password && recent.some(({ hash }) => matches(password, hash))) {
        throw reusedPassword(account);
      }
      account.formerPasswords = recent;
      account.hash = hashed(chosen ?? password!);
      account.passwordChangedAt = utcText();
      account.passwordExpired = options.passwordExpired ?? false;
    }
    if (comment !== undefined || attribute !== undefined) {
      const read = (text?: string) => (text ? parseJson(text) : {});
      const changed = patch(read(account.attribute), read(attribute));
      account.attribute = formatJson(comment === undefined ? changed : patch(changed, { comment }));
    }
    this.save(account);
    return chosen;
  }

  /** Those that the account's rules, or else the server's, keep from being used again. */
  private recentPasswords(account: Account): Account["formerPasswords"] {
    const { formerPasswords, hash, passwordChangedAt } = account;
    const count = account.passwordHistory ?? this.setting("password_history");
    const days = account.passwordReuseInterval ?? this.setting("password_reuse_interval");
    const all = hash ? [{ hash, passwordChangedAt }, ...formerPasswords] : formerPasswords;
    return all.filter((one, index) => index < count || daysSince(one.passwordChangedAt) < days);
  }

  /** Whether somebody has to prove to know the old password when changing the own one. */
  requiresCurrentPassword({ requireCurrentPassword }: Account): boolean {
    return requireCurrentPassword ?? this.setting("password_require_current") === 1;
  }

  drop(name: AccountName): void {
    this.existing(name, "DROP USER");
    this.server.keep("DELETE FROM accounts WHERE user = ? AND host = ?", name.user, name.host);
    const isOther = (role: AccountName) => !sameAccount(role, name);
    for (const account of this.list()) {
      if ([...account.roles, ...account.defaultRoles].every(isOther)) continue;
      account.roles = account.roles.filter(isOther);
      account.defaultRoles = account.defaultRoles.filter(isOther);
      this.save(account);
    }
  }

  rename(from: AccountName, to: AccountName): void {
    checkLength(to);
    const account = this.existing(from, "RENAME USER");
    if (this.find(to)) throw serverError("cannotCreateUser", "RENAME USER", described(from));
    this.server.keep("DELETE FROM accounts WHERE user = ? AND host = ?", from.user, from.host);
    this.save({ ...account, ...to });
    // Those who have it as a role keep it.
    const renamed = (role: AccountName) => (sameAccount(role, from) ? to : role);
    for (const other of this.list().filter(({ roles }) =>
      roles.some((one) => sameAccount(one, from)),
    )) {
      other.roles = other.roles.map(renamed);
      other.defaultRoles = other.defaultRoles.map(renamed);
      this.save(other);
    }
  }

  grant(
    name: AccountName,
    privileges: Privilege[],
    target: GrantTarget & { schema: string },
    option: boolean,
  ): void {
    const account = this.existing(name, "GRANT");
    const given = [...expanded(privileges, target), ...(option ? ["GRANT OPTION"] : [])];
    // What is missing in a schema comes back with a grant on the schema, not with one on a table.
    const revoked = target.object === "*" ? revokedIn(account, target.schema) : [];
    const wanted = given.filter((one) => !revoked.includes(one));
    if (revoked.length > 0) {
      const left = revoked.filter((one) => !given.includes(one));
      setRevokedIn(account, target.schema, left);
    }
    if (wanted.length === 0 && given.length > 0) {
      this.save(account);
      return;
    }
    const held = heldPrivileges(account, target, true)!;
    held.splice(0, held.length, ...withPrivileges(held, wanted));
    this.save(account);
  }

  revoke(
    name: AccountName,
    privileges: Privilege[],
    target: GrantTarget & { schema: string },
    /** Global privileges can be taken away for a single schema. */
    partially: boolean,
  ): void {
    const account = this.existing(name, "REVOKE");
    const gone = expanded(privileges, target);
    const global = account.globalPrivileges.filter((one) => gone.includes(one));
    const restricts = partially && target.object === "*" && target.schema !== "*";
    const held = heldPrivileges(account, target, restricts && global.length > 0);
    if (!held) throw serverError("noSuchGrant", name.user, name.host);
    if (restricts) {
      const { schema } = target;
      setRevokedIn(account, schema, [...new Set([...revokedIn(account, schema), ...global])]);
    }
    const all = privileges.some((one) => one.name === "ALL");
    const kept = all ? held.filter((one) => one === "GRANT OPTION") : withoutPrivileges(held, gone);
    held.splice(0, held.length, ...kept);
    account.grants = account.grants.filter((grant) => grant.privileges.length > 0);
    this.save(account);
  }

  revokeAll(name: AccountName): void {
    this.save({ ...this.existing(name, "REVOKE"), globalPrivileges: [], grants: [] });
  }

  grantRoles(name: AccountName, roles: AccountName[]): void {
    const account = this.existing(name, "GRANT");
    for (const role of roles) {
      this.existing(role, "GRANT");
      if (!account.roles.some((one) => sameAccount(one, role))) {
        account.roles.push(role);
      }
    }
    this.save(account);
  }

  revokeRoles(name: AccountName, roles: AccountName[]): void {
    const account = this.existing(name, "REVOKE");
    const isGone = (one: AccountName) => roles.some((role) => sameAccount(role, one));
    account.roles = account.roles.filter((role) => !isGone(role));
    account.defaultRoles = account.defaultRoles.filter((role) => !isGone(role));
    this.save(account);
  }

  setDefaultRoles(name: AccountName, roles: AccountName[] | "ALL" | "NONE"): void {
    const account = this.existing(name, "ALTER USER");
    const list = roles === "ALL" ? account.roles : roles === "NONE" ? [] : roles;
    this.requireRoles(account, list);
    this.save({ ...account, defaultRoles: list });
  }

  /** The roles that work for an account: the chosen ones that it still has, or else its default ones. */
  rolesInUse(account: AccountName, chosen?: AccountName[]): AccountName[] {
    const { defaultRoles = [], roles = [] } = this.known(account) ?? {};
    return roles.filter((role) => (chosen ?? defaultRoles).some((one) => sameAccount(one, role)));
  }

  holdsGlobally(account: AccountName, privilege: string): boolean {
    return this.holdings(account).global.some((one) => one.globalPrivileges.includes(privilege));
  }

  /** Refuses roles that an account doesn't have. */
  requireRoles({ host, roles, user }: Account, wanted: AccountName[]): void {
    const missing = wanted.find((role) => !roles.some((one) => sameAccount(one, role)));
    if (missing) throw serverError("roleNotGranted", missing.user, missing.host, user, host);
  }

  /** An account as if what its roles hold were its own. */
  withRoles(account: Account, chosen?: AccountName[]): Account {
    const { global, grants } = this.holdings(account, chosen);
    const globalPrivileges = [...new Set(global.flatMap((holder) => holder.globalPrivileges))];
    const isMissing = (privilege: string, schema: string) =>
      !global.some(
        (holder) =>
          holder.globalPrivileges.includes(privilege) &&
          !revokedIn(holder, schema).includes(privilege),
      );
    const schemas = new Set(
      global.flatMap(({ partialRevokes }) => partialRevokes.map(({ schema }) => schema)),
    );
    const partialRevokes = [...schemas]
      .map((schema) => ({
        schema,
        privileges: globalPrivileges.filter((one) => isMissing(one, schema)),
      }))
      .filter(({ privileges }) => privileges.length > 0);
    const joined: Account = { ...account, globalPrivileges, partialRevokes, grants: [] };
    for (const { kind, object, privileges, schema } of grants) {
      const target = { kind: kind === "SCHEMA" ? "TABLE" : kind, schema, object: object || "*" };
      const held = heldPrivileges(joined, target, true)!;
      held.splice(0, held.length, ...withPrivileges(held, privileges));
    }
    return joined;
  }

  /** Everything that an account holds, by itself and through the roles in use. */
  holdings(account: AccountName, chosen?: AccountName[]): Holdings {
    const seen = new Set<string>();
    const all: Holdings = { global: [], grants: [] };
    const collect = (name: AccountName) => {
      const known = seen.has(described(name)) ? undefined : this.known(name);
      seen.add(described(name));
      if (!known) return;
      const { globalPrivileges, partialRevokes } = known;
      all.global.push({ globalPrivileges, partialRevokes });
      all.grants.push(...known.grants);
      const own = name === account ? chosen : undefined;
      for (const role of known.isRole ? known.roles : this.rolesInUse(known, own)) collect(role);
    };
    collect(account);
    return all;
  }
}

/** The highest numbers that an account's rules take. */
const highest = {
  maxQuestions: 2 ** 32 - 1,
  maxUpdates: 2 ** 32 - 1,
  maxConnections: 2 ** 32 - 1,
  maxUserConnections: 2 ** 32 - 1,
  passwordLifetime: 65_535,
  passwordHistory: 65_535,
  passwordReuseInterval: 65_535,
  failedLoginAttempts: 32_767,
  passwordLockTime: 32_767,
} satisfies Partial<Record<keyof AccountOptions, number>>;

function requireNumbers(options: AccountOptions): void {
  for (const [name, most] of Object.entries(highest)) {
    const value = options[name as keyof typeof highest] ?? 0;
    const isUnbounded = name === "passwordLockTime" && value === -1;
    if (!isUnbounded && !(Number.isInteger(value) && value >= 0 && value <= most)) {
      const words = name.replace(/[A-Z]/g, (letter) => `_${letter}`).toUpperCase();
      throw serverError("incorrectLiteral", words, value);
    }
  }
}

const reusedPassword = ({ host, user }: Account) => serverError("passwordReused", user, host);

const day = 86_400_000;
const daysSince = (utc: string) => (Date.now() - timeOf(utc).getTime()) / day;

/** The last day of a password on the calendar here, as in "2027-01-31"; empty when it never expires. */
export function passwordExpiration(account: Account, defaultLifetime: number): string {
  const lifetime = account.passwordLifetime ?? defaultLifetime;
  if (lifetime === 0 || account.isRole) return "";
  const end = timeOf(account.passwordChangedAt).getTime() + lifetime * day;
  return clockText(new Date(end)).slice(0, 10);
}

function isPasswordExpired(account: Account, defaultLifetime: number): boolean {
  const lastDay = passwordExpiration(account, defaultLifetime);
  return (
    account.passwordExpired || (lastDay !== "" && lastDay < clockText(new Date()).slice(0, 10))
  );
}

/** How many days an account stays shut after too many wrong passwords; 0 when it is not. */
export function blockedDays({ blockedAt, passwordLockTime }: Account): number {
  if (blockedAt === 0) return 0;
  if (passwordLockTime < 0) return Number.POSITIVE_INFINITY;
  return Math.max(0, Math.ceil(passwordLockTime - (Date.now() - blockedAt) / day));
}

/** The global privileges that an account does not have in a schema. */
export function revokedIn(
  { partialRevokes }: Pick<Account, "partialRevokes">,
  schema: string,
): string[] {
  return partialRevokes.find((one) => sameName(one.schema, plainSchema(schema)))?.privileges ?? [];
}

export function setRevokedIn(account: Account, name: string, privileges: string[]): void {
  const schema = plainSchema(name);
  account.partialRevokes = [
    ...account.partialRevokes.filter((one) => !sameName(one.schema, schema)),
    { schema, privileges },
  ];
}

/** The name of a schema as a grant needs it, which would take its "_" for any letter. */
export const schemaPattern = (schema: string) => schema.replace(/[%_]/g, "\\$&");

export const plainSchema = (pattern: string) => pattern.replace(/\\([%_])/g, "$1");

const signsOf = (pattern: string) => nameKey(pattern).match(/\\[%_]|./gsu) ?? [];

/**
 * Whether a grant for one pattern holds for all schemas that another means. "%" stands for any number
 * of signs and "_" for one of them, unless a backslash stands before.
 */
export function coversSchema(pattern: string, other: string): boolean {
  const signs = signsOf(pattern);
  const others = signsOf(other);
  let [at, next] = [0, 0];
  /** The last "%" takes one sign more whenever the rest does not fit. */
  let any: { at: number; next: number } | undefined;
  while (next < others.length) {
    const isOne = signs[at] === "_" || signs[at] === others[next];
    if (signs[at] === "%") {
      any = { at: ++at, next };
    } else if (isOne && others[next] !== "%") {
      at++;
      next++;
    } else if (any) {
      at = any.at;
      next = ++any.next;
    } else {
      return false;
    }
  }
  return signs.slice(at).every((sign) => sign === "%");
}

/** Whether a grant opens anything in a schema. */
export const reachesSchema = (grant: Grant, schema: string): boolean =>
  grant.kind === "SCHEMA"
    ? coversSchema(grant.schema, schemaPattern(schema))
    : sameName(grant.schema, schema);

/** What somebody must hold to grant this; of ALL, everything that there is. */
export function privilegesOf(
  privileges: Privilege[],
  target: GrantTarget & { schema: string },
): Privilege[] {
  return privileges.flatMap((one) =>
    one.name === "ALL"
      ? expanded([one], target).map((name) => ({ name, columns: [] }))
      : isPrivilege(one.name)
        ? [one]
        : [],
  );
}

/** Nobody has to hold what is none, to be told so. Those with "_" may be anybody's own. */
const isPrivilege = (name: string) => name in globalPrivileges || name.includes("_");

function expanded(privileges: Privilege[], target: GrantTarget & { schema: string }): string[] {
  const kind = target.object === "*" ? "SCHEMA" : target.kind;
  const all = target.schema === "*" ? Object.keys(globalPrivileges) : objectPrivileges[kind];
  return privileges.flatMap(({ name, columns }) => {
    if (name === "USAGE") return [];
    if (name !== "GRANT OPTION" && name !== "ALL" && !all.includes(name) && !/_/.test(name)) {
      throw new EngineError(
        "Illegal GRANT/REVOKE command; please consult the manual to see which privileges can be used",
        1144,
      );
    }
    return name === "ALL" ? all : [privilegeText({ name, columns })];
  });
}

function heldPrivileges(
  account: Account,
  { kind, schema, object }: GrantTarget & { schema: string },
  add: boolean,
): string[] | undefined {
  if (schema === "*") return account.globalPrivileges;
  const wanted = {
    kind: object === "*" ? ("SCHEMA" as const) : kind,
    schema,
    object: object === "*" ? "" : object,
  };
  let grant = account.grants.find(
    (one) =>
      one.kind === wanted.kind &&
      sameName(one.schema, schema) &&
      sameName(one.object, wanted.object),
  );
  if (!grant && add) {
    grant = { ...wanted, privileges: [] };
    account.grants.push(grant);
  }
  return grant?.privileges;
}
