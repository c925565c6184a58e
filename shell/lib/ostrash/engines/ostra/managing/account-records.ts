import { type AccountOptions, accountId } from "../reading/accounts";
import {
  type Account,
  blockedDays,
  type Grant,
  passwordExpiration,
  plainSchema,
} from "../session/accounts";
import { privilegeIn, withPrivileges } from "../session/privilege-text";
import { formatJson, parseJson, patch } from "../types/json";
import { sameName } from "../types/names";
import { localText } from "../types/temporal";

type WireRecord = Record<string, unknown>;

/** An account as the list of all shows it. */
export function listRecord(
  account: Account,
  { defaultLifetime, isRole }: { defaultLifetime: number; isRole: boolean },
): WireRecord {
  const { tls } = account;
  return {
    user: account.user,
    host: account.host,
    plugin: account.plugin,
    account_locked: account.locked,
    temporarily_locked: blockedDays(account) > 0,
    // Roles are born expired, which says nothing: nobody signs in with them.
    password_expired: account.passwordExpired && !account.isRole,
    password_expiration: passwordExpiration(account, defaultLifetime),
    ssl_options:
      tls.type === ""
        ? null
        : {
            requires_certificate: tls.type === "X509" || Boolean(tls.issuer || tls.subject),
            x509_issuer: tls.issuer,
            x509_subject: tls.subject,
            ssl_cipher: tls.cipher,
          },
    roles: account.roles.map(accountId),
    default_roles: account.defaultRoles.map(accountId),
    is_role: isRole,
    global_privileges: account.globalPrivileges,
    ...objectPrivileges(account.grants),
    partial_revokes: Object.fromEntries(
      account.partialRevokes.map(({ schema, privileges }) => [schema, privileges]),
    ),
  };
}

/** Their keys and names go to the page as they are, so they are written as it reads them. */
function objectPrivileges(grants: Grant[]): WireRecord {
  const schemas = new Map<string, string[]>();
  const tables: WireRecord[] = [];
  const columns: WireRecord[] = [];
  const routines: WireRecord[] = [];
  for (const { kind, object, privileges, schema: pattern } of grants) {
    const schema = plainSchema(pattern);
    if (kind === "SCHEMA") {
      // A schema can be granted by its name and by a pattern that means the same.
      schemas.set(schema, [...new Set([...(schemas.get(schema) ?? []), ...privileges])]);
    } else if (kind === "TABLE") {
      const whole = privileges.filter((one) => !one.includes("("));
      if (whole.length > 0) tables.push({ schema, table: object, privileges: whole });
      for (const [column, own] of columnPrivileges(privileges)) {
        columns.push({ schema, table: object, column, privileges: own });
      }
    } else {
      routines.push({ schema, routine: object, routineType: kind, privileges });
    }
  }
  return {
    schema_privileges: Object.fromEntries(schemas),
    table_privileges: tables,
    column_privileges: columns,
    routine_privileges: routines,
  };
}

/** The privileges of each column that has its own. */
function columnPrivileges(privileges: string[]): Map<string, string[]> {
  const found = new Map<string, string[]>();
  for (const { columns, name } of withPrivileges([], privileges).map(privilegeIn)) {
    for (const column of columns) {
      const known = [...found.keys()].find((one) => sameName(one, column)) ?? column;
      found.set(known, [...(found.get(known) ?? []), name]);
    }
  }
  return found;
}

/** An account with all its rules, for the form that changes them. Null where the server's default holds. */
export function fullRecord(account: Account): WireRecord {
  const { tls } = account;
  const attributes = account.attribute ? JSON.parse(account.attribute) : {};
  return {
    user: account.user,
    host: account.host,
    plugin: account.plugin,
    ssl_type: tls.type || null,
    ssl_cipher: tls.cipher || null,
    x509_issuer: tls.issuer || null,
    x509_subject: tls.subject || null,
    max_questions: account.maxQuestions,
    max_updates: account.maxUpdates,
    max_connections: account.maxConnections,
    max_user_connections: account.maxUserConnections,
    password_expire: account.passwordExpired,
    password_last_changed: localText(account.passwordChangedAt),
    password_lifetime: account.passwordLifetime,
    password_reuse_history: account.passwordHistory,
    password_reuse_interval: account.passwordReuseInterval,
    password_require_current: account.requireCurrentPassword,
    failed_login_attempts: account.failedLoginAttempts,
    password_lock_time: account.passwordLockTime,
    account_locked: account.locked,
    comment: attributes.comment ?? null,
    attributes: account.attribute
      ? formatJson(patch(parseJson(account.attribute), { comment: null }))
      : null,
  };
}

const tlsTypes: Record<string, "" | "ANY" | "X509" | "SPECIFIED"> = {
  NONE: "",
  ANY: "ANY",
  X509: "X509",
  SPECIFIED: "SPECIFIED",
};

/** What a request says about an account. Null leaves a value as it is. */
export function accountOptions(request: WireRecord): AccountOptions {
  const given: AccountOptions = {
    plugin: request.plugin as string,
    password: request.random_password ? undefined : (request.auth_string as string),
    randomPassword: request.random_password === true || undefined,
    tls: tlsOptions(request),
    maxQuestions: request.max_questions as number,
    maxUpdates: request.max_updates as number,
    maxConnections: request.max_connections as number,
    maxUserConnections: request.max_user_connections as number,
    passwordExpired: request.password_expire as boolean,
    passwordLifetime: request.password_lifetime as number,
    passwordHistory: request.password_reuse_history as number,
    passwordReuseInterval: request.password_reuse_interval as number,
    requireCurrentPassword: request.password_require_current as boolean,
    failedLoginAttempts: request.failed_login_attempts as number,
    passwordLockTime: request.password_lock_time as number,
    locked: request.account_locked as boolean,
    comment: request.comment as string,
    attribute: request.attributes as string,
  };
  return Object.fromEntries(Object.entries(given).filter(([, value]) => (value ?? null) !== null));
}

function tlsOptions(request: WireRecord): AccountOptions["tls"] {
  if ((request.ssl_type ?? null) === null) return undefined;
  const type = String(request.ssl_type);
  if (!Object.hasOwn(tlsTypes, type)) throw new Error(`"${type}" is no TLS requirement.`);
  // The page's keys hold these capitals, whatever becomes of the others.
  return {
    type: tlsTypes[type],
    cipher: String(request.ssl_cipher ?? ""),
    issuer: String(request.x509Issuer ?? ""),
    subject: String(request.x509Subject ?? ""),
  };
}
