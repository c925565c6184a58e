/*
 * Turns the SQL text of account, role and privilege statements into plain objects and carries none
 * of them out. The exported readers share one cursor whose position is the only state between
 * them, so each call must come in the order of the grammar. The small readers at the bottom of
 * that chain yield account names, role lists, privileges and targets, which the larger ones gather
 * into a statement told apart by its kind. Two readers first try one form of a statement and set
 * the cursor back when another one comes.
 */
import { serverError } from "../errors";
import type { Cursor } from "./cursor";

export interface AccountName {
  user: string;
  host: string;
}

/** An account in a single text, as definers and the list of accounts have it. */
export const accountId = ({ user, host }: AccountName) => `${user}@${host}`;

/** A user's name may hold an "@", a host's cannot. */
export function accountFrom(id: string): AccountName {
  // The id must hold an "@", as accountId writes it: without one, the index of -1 would cut off
  // the last letter of the user. "a@b@LocalHost" gives the user "a@b" and the host "localhost".
  const at = id.lastIndexOf("@");
  return { user: id.slice(0, at), host: id.slice(at + 1).toLowerCase() };
}

/** Somebody who may do nothing. */
export const nobody: AccountName = { user: "", host: "" };

/** What CREATE USER and ALTER USER say about an account; absent means untouched. */
export interface AccountOptions {
  plugin?: string;
  password?: string;
  /** A hash given instead of the password. */
  hash?: string;
  /**
   * Set in place of a password, so the two never come together from readIdentification.
   */
  randomPassword?: boolean;
  /** The password until now, for whoever has to prove to know it. */
  replaced?: string;
  tls?: {
    /**
     * REQUIRE NONE gives "", SSL gives "ANY", and the three texts below are filled for "SPECIFIED"
     * alone.
     */
    type: "" | "ANY" | "X509" | "SPECIFIED";
    cipher: string;
    issuer: string;
    subject: string;
  };
  maxQuestions?: number;
  maxUpdates?: number;
  maxConnections?: number;
  maxUserConnections?: number;
  /**
   * Set by a bare PASSWORD EXPIRE, which leaves the lifetime untouched.
   */
  passwordExpired?: boolean;
  /** Days; null means the server's default. */
  passwordLifetime?: number | null;
  /**
   * Here and in the next two options, null stands for an explicit DEFAULT, unlike absent, which
   * changes nothing.
   */
  passwordHistory?: number | null;
  passwordReuseInterval?: number | null;
  requireCurrentPassword?: boolean | null;
  failedLoginAttempts?: number;
  /**
   * -1 stands for UNBOUNDED.
   */
  passwordLockTime?: number;
  locked?: boolean;
  comment?: string;
  attribute?: string;
  defaultRoles?: AccountName[];
}

export interface Privilege {
  /**
   * In capitals, its words joined by single spaces, with ALL PRIVILEGES shortened to ALL.
   */
  name: string;
  /**
   * Empty when no list in parentheses follows the name.
   */
  columns: string[];
}

export interface GrantTarget {
  kind: "TABLE" | "FUNCTION" | "PROCEDURE";
  /** Absent for the current schema. */
  schema?: string;
  /** "*" for all objects of the schema. */
  object: string;
}

export type AccountStatement =
  | {
      kind: "create user" | "alter user";
      accounts: { account: AccountName; options: AccountOptions }[];
      tolerant: boolean;
    }
  | { kind: "create role"; roles: AccountName[]; tolerant: boolean }
  | { kind: "drop user"; accounts: AccountName[]; tolerant: boolean }
  | { kind: "rename user"; pairs: { from: AccountName; to: AccountName }[] }
  | { kind: "set password"; account: AccountName; password: string; replaced?: string }
  | {
      kind: "grant" | "revoke";
      privileges: Privilege[];
      target: GrantTarget;
      accounts: AccountName[];
      grantOption: boolean;
      tolerant?: boolean;
    }
  | { kind: "revoke all"; accounts: AccountName[]; tolerant: boolean }
  | {
      kind: "grant roles" | "revoke roles";
      roles: AccountName[];
      accounts: AccountName[];
      tolerant: boolean;
    }
  | { kind: "default role"; roles: AccountName[] | "ALL" | "NONE"; accounts: AccountName[] };

/** Chooses the roles that a session uses. */
export interface SetRole {
  kind: "set role";
  roles: AccountName[] | "ALL" | "NONE" | "DEFAULT";
  /** Left out of ALL. */
  except: AccountName[];
}

/** The account of the session, named by CURRENT_USER. */
export const currentAccount: AccountName = { user: "~current", host: "~current" };

export function readAccount(cursor: Cursor): AccountName {
  // The parentheses are optional, but an opened one has to be closed.
  if (cursor.takeOne("CURRENT_USER", "USER")) {
    if (cursor.takeMark("(")) {
      cursor.expectMark(")");
    }
    return currentAccount;
  }
  const user = cursor.textOrName();
  const host = cursor.token.kind === "variable" ? cursor.next().value : "%";
  return { user, host: host.toLowerCase() };
}

const accountList = (cursor: Cursor) => cursor.list(() => readAccount(cursor));

export function readCreateOrAlterUser(
  cursor: Cursor,
  kind: "create user" | "alter user",
): AccountStatement {
  const tolerant = cursor.take("IF", "NOT", "EXISTS") || cursor.take("IF", "EXISTS");
  if (kind === "alter user") {
    // ALTER USER has a form that names one account and then DEFAULT ROLE. The account must be read
    // before that shows, so the position is kept and restored for the general form, which reads
    // the same account again.
    const before = cursor.at;
    const account = readAccount(cursor);
    if (cursor.take("DEFAULT", "ROLE")) {
      return { kind: "default role", roles: readRoles(cursor), accounts: [account] };
    }
    cursor.at = before;
  }
  const accounts = cursor.list(() => {
    const account = readAccount(cursor);
    const options: AccountOptions = {};
    readIdentification(cursor, options);
    return { account, options };
  });
  // What follows the list of accounts holds for all of them, while IDENTIFIED belongs to the
  // single account before it.
  const common: AccountOptions = {};
  readAccountOptions(cursor, common);
  for (const one of accounts) {
    // The two readers fill different fields, so nothing read for one account is overwritten. The
    // copy is shallow: the accounts share the same tls object and the same array of default roles.
    Object.assign(one.options, common);
  }
  return { kind, accounts, tolerant };
}

function readIdentification(cursor: Cursor, options: AccountOptions): void {
  cursor.refuse("AND", "DISCARD", "ADD", "DROP", "MODIFY");
  if (cursor.peek().upper === "FACTOR") throw serverError("notSupported", "FACTOR");
  // Without IDENTIFIED the fields stay absent, which means that the authentication is untouched.
  if (!cursor.take("IDENTIFIED")) return;
  if (cursor.take("WITH")) {
    options.plugin = cursor.textOrName();
    if (cursor.take("AS")) {
      options.hash = cursor.text();
    }
  }
  // A hash rules out BY, even an empty one, hence the comparison with undefined. WITH and a plugin
  // alone may still be followed by BY.
  if (options.hash === undefined && cursor.take("BY")) {
    if (cursor.take("RANDOM", "PASSWORD")) {
      options.randomPassword = true;
    } else {
      options.password = cursor.text();
    }
    if (cursor.take("REPLACE")) options.replaced = cursor.text();
  }
  cursor.refuse("AND", "INITIAL AUTHENTICATION", "RETAIN CURRENT PASSWORD");
}

function readAccountOptions(cursor: Cursor, options: AccountOptions): void {
  // The options may come in any order, and a repeated one replaces the earlier value. Every pass
  // has to consume a word or fail, or the loop would not end.
  while (!cursor.atEnd && !cursor.isMark(";")) {
    if (cursor.take("DEFAULT", "ROLE")) {
      options.defaultRoles = accountList(cursor);
    } else if (cursor.take("REQUIRE")) {
      options.tls = readTls(cursor);
    } else if (cursor.take("WITH")) {
      readLimits(cursor, options);
    } else if (cursor.take("ACCOUNT")) {
      options.locked = (cursor.takeOne("LOCK", "UNLOCK") ?? cursor.fail()) === "LOCK";
    } else if (cursor.take("COMMENT")) {
      options.comment = cursor.text();
    } else if (cursor.take("ATTRIBUTE")) {
      options.attribute = cursor.text();
    } else if (cursor.take("FAILED_LOGIN_ATTEMPTS")) {
      options.failedLoginAttempts = cursor.integer();
    } else if (cursor.take("PASSWORD_LOCK_TIME")) {
      options.passwordLockTime = cursor.take("UNBOUNDED") ? -1 : cursor.integer();
    } else if (cursor.take("PASSWORD")) {
      readPasswordOption(cursor, options);
    } else {
      cursor.fail();
    }
  }
}

function readTls(cursor: Cursor): AccountOptions["tls"] {
  const tls = { type: "" as "" | "SPECIFIED", cipher: "", issuer: "", subject: "" };
  const word = cursor.takeOne("NONE", "SSL", "X509");
  if (word) {
    // These three words stand alone, so the texts stay empty.
    return { ...tls, type: ({ NONE: "", SSL: "ANY", X509: "X509" } as const)[word as "SSL"] };
  }
  tls.type = "SPECIFIED";
  let found = false;
  for (;;) {
    const item = cursor.takeOne("CIPHER", "ISSUER", "SUBJECT");
    // The list ends at the first other word, but needs at least one item before it.
    if (!item) return found ? tls : cursor.fail();
    found = true;
    // The word in small letters is the field's name. ISSUER 'a' AND SUBJECT 'b' fills issuer with
    // "a" and subject with "b" and leaves cipher empty.
    tls[item.toLowerCase() as "cipher"] = cursor.text();
    cursor.take("AND");
  }
}

function readLimits(cursor: Cursor, options: AccountOptions): void {
  const names = {
    MAX_QUERIES_PER_HOUR: "maxQuestions",
    MAX_UPDATES_PER_HOUR: "maxUpdates",
    MAX_CONNECTIONS_PER_HOUR: "maxConnections",
    MAX_USER_CONNECTIONS: "maxUserConnections",
  } as const;
  for (;;) {
    const word = cursor.takeOne(...Object.keys(names)) as keyof typeof names | undefined;
    // Any other word ends the limits and is left for the loop in readAccountOptions.
    if (!word) return;
    options[names[word]] = cursor.integer();
  }
}

function readPasswordOption(cursor: Cursor, options: AccountOptions): void {
  const numberOrDefault = () => (cursor.take("DEFAULT") ? null : cursor.integer());
  if (cursor.take("HISTORY")) {
    options.passwordHistory = numberOrDefault();
  } else if (cursor.take("REUSE", "INTERVAL")) {
    options.passwordReuseInterval = numberOrDefault();
    cursor.take("DAY");
  } else if (cursor.take("REQUIRE", "CURRENT")) {
    // REQUIRE CURRENT alone gives true, with OPTIONAL false, and with DEFAULT null.
    options.requireCurrentPassword = cursor.take("DEFAULT") ? null : !cursor.take("OPTIONAL");
  } else {
    cursor.expect("EXPIRE");
    if (cursor.take("NEVER")) {
      // NEVER is kept as 0 days, DEFAULT as null, and INTERVAL 90 DAY as 90.
      options.passwordLifetime = 0;
    } else if (cursor.take("DEFAULT")) {
      options.passwordLifetime = null;
    } else if (cursor.take("INTERVAL")) {
      options.passwordLifetime = cursor.integer();
      cursor.expect("DAY");
    } else {
      options.passwordExpired = true;
    }
  }
}

function readRoles(cursor: Cursor): AccountName[] | "ALL" | "NONE" {
  // The keywords are tried first, so a list of names is read only when neither of them comes.
  return (cursor.takeOne("ALL", "NONE") as "ALL" | undefined) ?? accountList(cursor);
}

/** Reads what follows SET DEFAULT ROLE. */
export function readDefaultRole(cursor: Cursor): AccountStatement {
  const roles = readRoles(cursor);
  cursor.expect("TO");
  return { kind: "default role", roles, accounts: accountList(cursor) };
}

/** Reads what follows SET ROLE. */
export function readSetRole(cursor: Cursor): SetRole {
  const roles = cursor.take("DEFAULT") ? "DEFAULT" : readRoles(cursor);
  // EXCEPT is taken only after ALL; after anything else it stays unread.
  const except = roles === "ALL" && cursor.take("EXCEPT") ? accountList(cursor) : [];
  return { kind: "set role", roles, except };
}

/** Reads what follows SET PASSWORD. */
export function readSetPassword(cursor: Cursor): AccountStatement {
  const account = cursor.take("FOR") ? readAccount(cursor) : currentAccount;
  cursor.refuse("TO RANDOM");
  cursor.expectMark("=");
  const password = cursor.text();
  const replaced = cursor.take("REPLACE") ? cursor.text() : undefined;
  cursor.refuse("RETAIN CURRENT PASSWORD");
  return { kind: "set password", account, password, replaced };
}

export function readDropUser(cursor: Cursor): AccountStatement {
  const tolerant = cursor.take("IF", "EXISTS");
  return { kind: "drop user", accounts: accountList(cursor), tolerant };
}

export function readCreateRole(cursor: Cursor): AccountStatement {
  const tolerant = cursor.take("IF", "NOT", "EXISTS");
  return { kind: "create role", roles: accountList(cursor), tolerant };
}

export function readRenameUser(cursor: Cursor): AccountStatement {
  // The pairs keep the order in which they are written.
  const pairs = cursor.list(() => {
    const from = readAccount(cursor);
    cursor.expect("TO");
    return { from, to: readAccount(cursor) };
  });
  return { kind: "rename user", pairs };
}

/** Reads what follows GRANT or REVOKE. */
export function readGrant(cursor: Cursor, kind: "grant" | "revoke"): AccountStatement {
  const direction = kind === "grant" ? "TO" : "FROM";
  const ifExists = cursor.take("IF", "EXISTS");
  // A function, because these words come after the accounts. Calling it moves the cursor, so it
  // has to run once the list of accounts is read; in the objects returned below, accounts must
  // therefore stand before tolerant.
  const isTolerant = () => cursor.take("IGNORE", "UNKNOWN", "USER") || ifExists;
  // Lies behind IF EXISTS, so that a second reading starts at the first name.
  const start = cursor.at;
  cursor.refuse("PROXY");
  const privileges = readPrivileges(cursor, direction);
  if (privileges && cursor.take("ON")) {
    const target = readGrantTarget(cursor);
    cursor.expect(direction);
    const accounts = accountList(cursor);
    const tolerant = isTolerant();
    const grantOption = cursor.take("WITH", "GRANT", "OPTION");
    cursor.refuse("AS USER");
    return { kind, privileges, target, accounts, grantOption, tolerant };
  }
  // REVOKE ALL PRIVILEGES, GRANT OPTION gives "ALL,GRANT OPTION" here. Quoted names leave it
  // undefined.
  const names = privileges?.map((privilege) => privilege.name).join();
  if (kind === "revoke" && (names === "ALL,GRANT OPTION" || names === "ALL")) {
    cursor.expect("FROM");
    return { kind: "revoke all", accounts: accountList(cursor), tolerant: isTolerant() };
  }
  // A name of several words, such as CREATE VIEW, or a list of columns shows that privileges are
  // meant and not roles.
  const arePrivileges = privileges?.some(({ name, columns }) => / /.test(name) || columns[0]);
  if (arePrivileges && !cursor.isMark(".")) {
    throw serverError("notSupported", `${kind.toUpperCase()} of privileges without ON`);
  }
  // Roles look like privileges until ON fails to come. They are read anew as accounts, since the
  // first reading put the names in capitals and knows no hosts.
  cursor.at = start;
  const roles = accountList(cursor);
  if (cursor.isMark("(")) throw serverError("notSupported", "privileges in quotes");
  cursor.expect(direction);
  const accounts = accountList(cursor);
  if (cursor.isOne("WITH")) throw serverError("notSupported", "WITH ADMIN OPTION");
  return { kind: `${kind} roles`, roles, accounts, tolerant: isTolerant() };
}

/** Privileges have names of several words; undefined when quoted names of roles come. */
function readPrivileges(cursor: Cursor, direction: string): Privilege[] | undefined {
  const privileges: Privilege[] = [];
  do {
    const words: string[] = [];
    // Stopping at ON and at TO or FROM keeps these words out of the last privilege's name.
    while (cursor.token.kind === "word" && !cursor.isOne("ON", direction)) {
      words.push(cursor.next().upper);
    }
    if (words.length === 0) return undefined;
    const name = words.join(" ").replace(/^ALL PRIVILEGES$/, "ALL");
    privileges.push({ name, columns: cursor.isMark("(") ? cursor.columnNames() : [] });
  } while (cursor.takeMark(","));
  return privileges;
}

function readGrantTarget(cursor: Cursor): GrantTarget {
  const kind = (cursor.takeOne("TABLE", "FUNCTION", "PROCEDURE") ?? "TABLE") as "TABLE";
  cursor.refuse("LIBRARY");
  cursor.takeMark(".");
  const part = () => (cursor.takeMark("*") ? "*" : cursor.nameAfterDot());
  const first = part();
  // A single part is an object of the current schema: "*" gives only the object "*", while shop.*
  // gives the schema "shop" and the object "*".
  if (!cursor.takeMark(".")) return { kind, object: first };
  cursor.takeMark(".");
  return { kind, schema: first, object: part() };
}
