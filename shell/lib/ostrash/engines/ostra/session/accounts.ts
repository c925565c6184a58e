import { randomBytes, scryptSync, timingSafeEqual } from "node:crypto";
import { EngineError } from "../../engine";
import { serverError } from "../errors";
import type { AccountName, AccountOptions, GrantTarget, Privilege } from "../reading/accounts";
import type { ServerFile } from "../storage/server-file";
import { utcText } from "../types/temporal";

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
}

export interface Grant {
  kind: GrantTarget["kind"] | "SCHEMA";
  schema: string;
  /** Empty for a whole schema. */
  object: string;
  /** Names with their columns: "SELECT", "UPDATE (price)". */
  privileges: string[];
}

export interface Holdings {
  global: string[];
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

export function quotedAccount({ user, host }: AccountName): string {
  return `\`${user.replace(/`/g, "``")}\`@\`${host.replace(/`/g, "``")}\``;
}

const described = ({ user, host }: AccountName) => `'${user}'@'${host}'`;

function hashed(password: string, salt = randomBytes(12).toString("hex")): string {
  return password === ""
    ? ""
    : `$A$005$${salt}$${scryptSync(password, salt, 32).toString("base64url")}`;
}

function matches(password: string, hash: string): boolean {
  const given = Buffer.from(hashed(password, hash.split("$")[3]));
  const known = Buffer.from(hash);
  return given.length === known.length && timingSafeEqual(given, known);
}

/** The server's accounts and roles, with what they may do. */
export class Accounts {
  constructor(private readonly server: ServerFile) {}

  list(): Account[] {
    return this.server
      .all<{ record: string }>("SELECT record FROM accounts ORDER BY user, host")
      .map(({ record }) => JSON.parse(record));
  }

  find({ user, host }: AccountName): Account | undefined {
    const row = this.server.get<{ record: string }>(
      "SELECT record FROM accounts WHERE user = ? AND host = ?",
      user,
      host,
    );
    return row && JSON.parse(row.record);
  }

  save(account: Account): void {
    this.server.run(
      "INSERT OR REPLACE INTO accounts (user, host, record) VALUES (?, ?, ?)",
      account.user,
      account.host,
      JSON.stringify(account),
    );
  }

  /** Finds the account that a client on this machine signs in with, and checks its password. */
  signIn(user: string, password: string | undefined): Account {
    const refused = () => serverError("accessDenied", user, "localhost", password ? "YES" : "NO");
    const account = ["localhost", "127.0.0.1", "::1", "%"]
      .map((host) => this.find({ user, host }))
      .find((one) => one !== undefined);
    if (!account || account.isRole || !matches(password ?? "", account.hash)) throw refused();
    if (account.locked) throw serverError("userLocked", user, "localhost");
    return account;
  }

  /** Makes an account and answers the password when the server has chosen it. */
  create(name: AccountName, options: AccountOptions, isRole = false): string | undefined {
    if (this.find(name)) {
      throw serverError(
        "cannotCreateUser",
        isRole ? "CREATE ROLE" : "CREATE USER",
        described(name),
      );
    }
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
      roles: [],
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
    const { password, randomPassword, comment, replaced, ...plain } = options;
    if (replaced !== undefined && !matches(replaced, account.hash)) {
      throw serverError("wrongCurrentPassword");
    }
    Object.assign(account, plain);
    const chosen = randomPassword ? randomBytes(15).toString("base64url") : undefined;
    if (password !== undefined || chosen !== undefined) {
      account.hash = hashed(chosen ?? password!);
      account.passwordChangedAt = utcText();
      account.passwordExpired = options.passwordExpired ?? false;
    }
    if (comment !== undefined || options.attribute !== undefined) {
      const known = account.attribute ? JSON.parse(account.attribute) : {};
      const added = options.attribute ? JSON.parse(options.attribute) : {};
      account.attribute = JSON.stringify({
        ...known,
        ...added,
        ...(comment === undefined ? {} : { comment }),
      });
    }
    this.save(account);
    return chosen;
  }

  drop(name: AccountName): void {
    this.existing(name, "DROP USER");
    this.server.run("DELETE FROM accounts WHERE user = ? AND host = ?", name.user, name.host);
    const isSame = (role: AccountName) => role.user === name.user && role.host === name.host;
    for (const account of this.list().filter((one) => one.roles.some(isSame))) {
      account.roles = account.roles.filter((role) => !isSame(role));
      account.defaultRoles = account.defaultRoles.filter((role) => !isSame(role));
      this.save(account);
    }
  }

  rename(from: AccountName, to: AccountName): void {
    const account = this.existing(from, "RENAME USER");
    if (this.find(to)) throw serverError("cannotCreateUser", "RENAME USER", described(from));
    this.server.run("DELETE FROM accounts WHERE user = ? AND host = ?", from.user, from.host);
    this.save({ ...account, ...to });
  }

  grant(
    name: AccountName,
    privileges: Privilege[],
    target: GrantTarget & { schema: string },
    option: boolean,
  ): void {
    const account = this.existing(name, "GRANT");
    const wanted = [...expanded(privileges, target), ...(option ? ["GRANT OPTION"] : [])];
    const held = heldPrivileges(account, target, true)!;
    held.push(...wanted.filter((one) => !held.includes(one)));
    this.save(account);
  }

  revoke(
    name: AccountName,
    privileges: Privilege[],
    target: GrantTarget & { schema: string },
  ): void {
    const account = this.existing(name, "REVOKE");
    const held = heldPrivileges(account, target, false);
    if (!held) throw serverError("noSuchGrant", name.user, name.host);
    const all = privileges.some((one) => one.name === "ALL");
    const gone = expanded(privileges, target);
    const kept = held.filter((one) => (all ? one === "GRANT OPTION" : !gone.includes(one)));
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
      if (!account.roles.some((one) => one.user === role.user && one.host === role.host)) {
        account.roles.push(role);
      }
    }
    this.save(account);
  }

  revokeRoles(name: AccountName, roles: AccountName[]): void {
    const account = this.existing(name, "REVOKE");
    const isGone = (one: AccountName) =>
      roles.some((role) => role.user === one.user && role.host === one.host);
    account.roles = account.roles.filter((role) => !isGone(role));
    account.defaultRoles = account.defaultRoles.filter((role) => !isGone(role));
    this.save(account);
  }

  setDefaultRoles(name: AccountName, roles: AccountName[] | "ALL" | "NONE"): void {
    const account = this.existing(name, "ALTER USER");
    const list = roles === "ALL" ? account.roles : roles === "NONE" ? [] : roles;
    const missing = list.find(
      (role) => !account.roles.some((one) => one.user === role.user && one.host === role.host),
    );
    if (missing) {
      throw serverError("roleNotGranted", missing.user, missing.host, name.user, name.host);
    }
    this.save({ ...account, defaultRoles: list });
  }

  /** Everything that an account holds, by itself and through its default roles. */
  holdings(account: AccountName): Holdings {
    const seen = new Set<string>();
    const all: Holdings = { global: [], grants: [] };
    const collect = (name: AccountName) => {
      const known = seen.has(described(name)) ? undefined : this.find(name);
      seen.add(described(name));
      if (!known) return;
      all.global.push(...known.globalPrivileges);
      all.grants.push(...known.grants);
      for (const role of known.isRole ? known.roles : known.defaultRoles) collect(role);
    };
    collect(account);
    return all;
  }
}

/** Grants on schemas may hold the wildcards of LIKE. */
export function matchesSchema(pattern: string, schema: string): boolean {
  if (!/[%_\\]/.test(pattern)) return pattern.toLowerCase() === schema.toLowerCase();
  const source = pattern
    .replace(/[.*+?^${}()|[\]]/g, "\\$&")
    .replace(/(\\?)([%_])/g, (_, escaped, letter) =>
      escaped ? letter : letter === "%" ? ".*" : ".",
    );
  return new RegExp(`^${source}$`, "i").test(schema);
}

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
    return name === "ALL" ? all : [columns.length > 0 ? `${name} (${columns.join(", ")})` : name];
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
      one.schema.toLowerCase() === schema.toLowerCase() &&
      one.object.toLowerCase() === wanted.object.toLowerCase(),
  );
  if (!grant && add) {
    grant = { ...wanted, privileges: [] };
    account.grants.push(grant);
  }
  return grant?.privileges;
}

/** The statements that would give an account what it has. */
export function grantStatements(account: Account): string[] {
  const to = quotedAccount(account);
  const line = (privileges: string[], all: string[], target: string) => {
    const plain = privileges.filter((one) => one !== "GRANT OPTION");
    const whole = all.length > 1 && all.every((one) => plain.includes(one));
    const list = whole ? "ALL PRIVILEGES" : plain.length > 0 ? plain.join(", ") : "USAGE";
    return `GRANT ${list} ON ${target} TO ${to}${plain.length < privileges.length ? " WITH GRANT OPTION" : ""}`;
  };
  const dynamic = account.globalPrivileges.filter((name) => name.includes("_"));
  const fixed = account.globalPrivileges.filter((name) => !name.includes("_"));
  const allFixed = Object.keys(globalPrivileges).filter((name) => !name.includes("_"));
  return [
    // The server lists them one by one even when the account has all.
    line(fixed, fixed.length === 0 ? allFixed : [], "*.*"),
    ...(dynamic.length > 0 ? [line(dynamic, [], "*.*")] : []),
    ...account.grants.map((grant) => {
      const kind = grant.kind === "FUNCTION" || grant.kind === "PROCEDURE" ? `${grant.kind} ` : "";
      const object = grant.object === "" ? "*" : `\`${grant.object}\``;
      return line(
        grant.privileges,
        objectPrivileges[grant.kind],
        `${kind}\`${grant.schema}\`.${object}`,
      );
    }),
    ...(account.roles.length > 0
      ? [`GRANT ${account.roles.map(quotedAccount).join(",")} TO ${to}`]
      : []),
  ];
}

export function createStatement(account: Account): string {
  const { tls } = account;
  const parts = [`CREATE USER ${quotedAccount(account)} IDENTIFIED WITH '${account.plugin}'`];
  if (account.hash) {
    parts.push(`AS '${account.hash}'`);
  }
  if (account.defaultRoles.length > 0) {
    parts.push(`DEFAULT ROLE ${account.defaultRoles.map(quotedAccount).join(",")}`);
  }
  const specified = [
    tls.subject && `SUBJECT '${tls.subject}'`,
    tls.issuer && `ISSUER '${tls.issuer}'`,
    tls.cipher && `CIPHER '${tls.cipher}'`,
  ].filter(Boolean);
  parts.push(
    `REQUIRE ${{ "": "NONE", ANY: "SSL", X509: "X509", SPECIFIED: specified.join(" ") }[tls.type]}`,
  );
  const limits = [
    account.maxQuestions > 0 && `MAX_QUERIES_PER_HOUR ${account.maxQuestions}`,
    account.maxUpdates > 0 && `MAX_UPDATES_PER_HOUR ${account.maxUpdates}`,
    account.maxConnections > 0 && `MAX_CONNECTIONS_PER_HOUR ${account.maxConnections}`,
    account.maxUserConnections > 0 && `MAX_USER_CONNECTIONS ${account.maxUserConnections}`,
  ].filter(Boolean);
  if (limits.length > 0) {
    parts.push(`WITH ${limits.join(" ")}`);
  }
  const lifetime =
    account.passwordLifetime === null
      ? " DEFAULT"
      : account.passwordLifetime === 0
        ? " NEVER"
        : ` INTERVAL ${account.passwordLifetime} DAY`;
  const current = account.requireCurrentPassword;
  parts.push(
    `PASSWORD EXPIRE${account.passwordExpired ? "" : lifetime}`,
    `ACCOUNT ${account.locked ? "LOCK" : "UNLOCK"}`,
    `PASSWORD HISTORY ${account.passwordHistory ?? "DEFAULT"}`,
    `PASSWORD REUSE INTERVAL ${account.passwordReuseInterval === null ? "DEFAULT" : `${account.passwordReuseInterval} DAY`}`,
    `PASSWORD REQUIRE CURRENT${current === null ? " DEFAULT" : current ? "" : " OPTIONAL"}`,
  );
  if (account.failedLoginAttempts > 0) {
    parts.push(
      `FAILED_LOGIN_ATTEMPTS ${account.failedLoginAttempts} PASSWORD_LOCK_TIME ${account.passwordLockTime}`,
    );
  }
  if (account.attribute && account.attribute !== "{}") {
    parts.push(`ATTRIBUTE '${account.attribute.replace(/'/g, "''")}'`);
  }
  return parts.join(" ");
}
