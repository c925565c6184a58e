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

/** What the page calls the rules that go both ways as they are. */
const rules = {
  plugin: "plugin",
  max_questions: "maxQuestions",
  max_updates: "maxUpdates",
  max_connections: "maxConnections",
  max_user_connections: "maxUserConnections",
  password_expire: "passwordExpired",
  password_lifetime: "passwordLifetime",
  password_reuse_history: "passwordHistory",
  password_reuse_interval: "passwordReuseInterval",
  password_require_current: "requireCurrentPassword",
  failed_login_attempts: "failedLoginAttempts",
  password_lock_time: "passwordLockTime",
  account_locked: "locked",
} satisfies Record<string, keyof AccountOptions>;

/** An account with all its rules, for the form that changes them. Null where the server's default holds. */
export function fullRecord(account: Account): WireRecord {
  const { tls } = account;
  const attributes = account.attribute ? JSON.parse(account.attribute) : {};
  return {
    user: account.user,
    host: account.host,
    ...Object.fromEntries(Object.entries(rules).map(([name, rule]) => [name, account[rule]])),
    ssl_type: tls.type || null,
    ssl_cipher: tls.cipher || null,
    x509_issuer: tls.issuer || null,
    x509_subject: tls.subject || null,
    password_last_changed: localText(account.passwordChangedAt),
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
    ...Object.fromEntries(Object.entries(rules).map(([name, rule]) => [rule, request[name]])),
    password: request.random_password ? undefined : (request.auth_string as string),
    randomPassword: request.random_password === true || undefined,
    tls: tlsOptions(request),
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
