import { quoted } from "../../../../../../protocol/quoted-names";
import type { AccountName } from "../reading/accounts";
import { quotedText } from "../types/quoted-text";
import { type Account, globalPrivileges, objectPrivileges } from "./accounts";
import { withPrivileges } from "./privilege-text";

export const quotedAccount = ({ user, host }: AccountName): string =>
  `${quoted(user)}@${quoted(host)}`;

/** The statements that would give an account what it has. */
export function grantStatements(account: Account): string[] {
  const to = quotedAccount(account);
  const line = (privileges: string[], all: string[], target: string) => {
    const plain = privileges.filter((one) => one !== "GRANT OPTION");
    const whole = all.length > 1 && all.every((one) => plain.includes(one));
    const list = whole
      ? "ALL PRIVILEGES"
      : plain.length > 0
        ? withPrivileges([], plain).join(", ")
        : "USAGE";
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
      const object = grant.object === "" ? "*" : quoted(grant.object);
      return line(
        grant.privileges,
        objectPrivileges[grant.kind],
        `${kind}${quoted(grant.schema)}.${object}`,
      );
    }),
    ...account.partialRevokes.map(
      ({ schema, privileges }) =>
        `REVOKE ${privileges.join(", ")} ON ${quoted(schema)}.* FROM ${quotedAccount(account)}`,
    ),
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
    tls.subject && `SUBJECT ${quotedText(tls.subject)}`,
    tls.issuer && `ISSUER ${quotedText(tls.issuer)}`,
    tls.cipher && `CIPHER ${quotedText(tls.cipher)}`,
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
  const { failedLoginAttempts: attempts, passwordLockTime: days } = account;
  if (attempts > 0) {
    parts.push(
      `FAILED_LOGIN_ATTEMPTS ${attempts} PASSWORD_LOCK_TIME ${days < 0 ? "UNBOUNDED" : days}`,
    );
  }
  if (account.attribute && account.attribute !== "{}") {
    parts.push(`ATTRIBUTE ${quotedText(account.attribute)}`);
  }
  return parts.join(" ");
}
