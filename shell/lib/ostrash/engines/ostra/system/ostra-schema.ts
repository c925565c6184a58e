import { type Account, globalPrivileges } from "../session/accounts";
import type { ServerSession } from "../session/server-session";
import type { Row, SystemSchema } from "../session/system-tables";

/** Privileges that have a column of their own, by its name. */
const privilegeColumns: Record<string, string> = Object.fromEntries(
  Object.keys(globalPrivileges)
    .filter((name) => !name.includes("_"))
    .map((name) => [`${name[0]}${name.slice(1).toLowerCase().replace(/ /g, "_")}_priv`, name]),
);

const flag = (value: boolean | null) => (value === null ? null : value ? "Y" : "N");

function userRow(session: ServerSession, account: Account): Row {
  const privileges = Object.entries(privilegeColumns).map(([column, name]) => [
    column,
    flag(account.globalPrivileges.includes(name)),
  ]);
  return {
    Host: account.host,
    User: account.user,
    ...Object.fromEntries(privileges),
    Grant_priv: flag(account.globalPrivileges.includes("GRANT OPTION")),
    ssl_type: account.tls.type,
    ssl_cipher: account.tls.cipher,
    x509_issuer: account.tls.issuer,
    x509_subject: account.tls.subject,
    max_questions: account.maxQuestions,
    max_updates: account.maxUpdates,
    max_connections: account.maxConnections,
    max_user_connections: account.maxUserConnections,
    plugin: account.plugin,
    authentication_string: account.hash,
    password_expired: flag(account.passwordExpired),
    password_last_changed: session.timeHere(account.passwordChangedAt),
    password_lifetime: account.passwordLifetime,
    account_locked: flag(account.locked),
    Password_reuse_history: account.passwordHistory,
    Password_reuse_time: account.passwordReuseInterval,
    Password_require_current: flag(account.requireCurrentPassword),
    User_attributes: attributesOf(account),
  };
}

function attributesOf({
  attribute,
  failedLoginAttempts,
  passwordLockTime,
}: Account): string | null {
  const locking =
    failedLoginAttempts > 0
      ? {
          Password_locking: {
            failed_login_attempts: failedLoginAttempts,
            password_lock_time_days: passwordLockTime,
          },
        }
      : {};
  const metadata = attribute && attribute !== "{}" ? { metadata: JSON.parse(attribute) } : {};
  const all = { ...metadata, ...locking };
  return Object.keys(all).length > 0 ? JSON.stringify(all) : null;
}

const allAccounts = ({ parts }: ServerSession): Account[] => parts.accounts.list();

/** The tables in which the server keeps its accounts, as other servers of this kind show them. */
export const accountTables: SystemSchema = {
  default_roles: {
    columns: "HOST, USER, DEFAULT_ROLE_HOST, DEFAULT_ROLE_USER",
    rows: (session) =>
      allAccounts(session).flatMap((account) =>
        account.defaultRoles.map((role) => ({
          HOST: account.host,
          USER: account.user,
          DEFAULT_ROLE_HOST: role.host,
          DEFAULT_ROLE_USER: role.user,
        })),
      ),
  },
  global_grants: {
    columns: "USER, HOST, PRIV, WITH_GRANT_OPTION",
    rows: (session) =>
      allAccounts(session).flatMap((account) =>
        account.globalPrivileges
          .filter((name) => name.includes("_"))
          .map((name) => ({
            USER: account.user,
            HOST: account.host,
            PRIV: name,
            WITH_GRANT_OPTION: "N",
          })),
      ),
  },
  role_edges: {
    columns: "FROM_HOST, FROM_USER, TO_HOST, TO_USER, WITH_ADMIN_OPTION",
    rows: (session) =>
      allAccounts(session).flatMap((account) =>
        account.roles.map((role) => ({
          FROM_HOST: role.host,
          FROM_USER: role.user,
          TO_HOST: account.host,
          TO_USER: account.user,
          WITH_ADMIN_OPTION: "N",
        })),
      ),
  },
  user: {
    columns:
      `Host, User, ${Object.keys(privilegeColumns).join(", ")}, Grant_priv, ssl_type, ssl_cipher, x509_issuer, x509_subject, ` +
      "max_questions int, max_updates int, max_connections int, max_user_connections int, plugin, authentication_string, " +
      "password_expired, password_last_changed datetime, password_lifetime int, account_locked, Password_reuse_history int, " +
      "Password_reuse_time int, Password_require_current, User_attributes json",
    rows: (session) => allAccounts(session).map((account) => userRow(session, account)),
  },
};
