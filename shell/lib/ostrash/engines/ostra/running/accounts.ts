import { serverError } from "../errors";
import {
  type AccountName,
  type AccountStatement,
  currentAccount,
  type SetRole,
} from "../reading/accounts";
import type { StatementOf } from "../reading/statement";
import { sameAccount, userOf } from "../session/accounts";
import type { Run, ServerSession } from "../session/server-session";
import { Catalogue } from "../system/catalogue";
import { sameName } from "../types/names";
import { runRows } from "./rows";

/** Runs the statements that manage accounts, roles and rights. */
export function runAccountStatement(
  session: ServerSession,
  node: AccountStatement,
  run: Run,
): void {
  requireCurrentPassword(session, node);
  session.endTransaction();
  // What they say of several accounts is done for all of them or for none.
  const change = () => session.parts.accounts.alone(() => changeAccounts(session, node));
  const chosen = node.kind === "drop user" ? ending(session, node.accounts, change) : change();
  if (chosen.length > 0) {
    runRows(run, ["user", "host", "generated password", "auth_factor"], chosen);
  } else {
    run.sink.end({ rowsAffected: 0 });
  }
}

/** Ends the sessions of accounts that go: they would have the rights of new ones with these names. */
export function ending<Result>(
  { parts }: ServerSession,
  accounts: AccountName[],
  work: () => Result,
): Result {
  const { host } = parts;
  const ended = host.sessions().filter(({ id, options }) => {
    const account = id === host.sessionId ? undefined : parts.accounts.ofClient(userOf(options));
    return account && accounts.some((one) => sameAccount(one, account));
  });
  const result = work();
  for (const { id } of ended) host.kill(id, "session");
  return result;
}

/** Answers the passwords that the server has chosen, the only time they can be read. */
function changeAccounts(session: ServerSession, node: AccountStatement): (string | number)[][] {
  const { accounts } = session.parts;
  const { account } = session.rights;
  const named = (name: AccountName) => (name === currentAccount ? account : name);
  const chosen: (string | number)[][] = [];
  switch (node.kind) {
    case "create user":
    case "alter user":
      for (const { account: given, options } of node.accounts) {
        forEach(session, [named(given)], node.tolerant, (name) => {
          const password =
            node.kind === "create user"
              ? accounts.create(name, options)
              : accounts.change(name, options);
          if (password !== undefined) chosen.push([name.user, name.host, password, 1]);
        });
      }
      break;
    case "create role":
      forEach(session, node.roles, node.tolerant, (name) => accounts.create(name, {}, true));
      break;
    case "drop user":
      forEach(session, node.accounts, node.tolerant, (name) => accounts.drop(name));
      break;
    case "rename user":
      for (const { from, to } of node.pairs) accounts.rename(named(from), to);
      break;
    case "set password": {
      const { password, replaced } = node;
      accounts.change(named(node.account), { password, replaced });
      break;
    }
    case "grant": {
      const { privileges, target } = asCalled(session, node);
      forEach(session, node.accounts.map(named), node.tolerant, (name) =>
        accounts.grant(name, privileges, target, node.grantOption),
      );
      break;
    }
    case "revoke": {
      const target = { ...node.target, schema: session.schemaOf(node.target) };
      const partially = session.settings.get("", "partial_revokes") === true;
      forEach(session, node.accounts.map(named), node.tolerant, (name) =>
        accounts.revoke(name, node.privileges, target, partially),
      );
      break;
    }
    case "revoke all":
      forEach(session, node.accounts.map(named), node.tolerant, (name) => accounts.revokeAll(name));
      break;
    case "grant roles":
    case "revoke roles":
      forEach(session, node.accounts.map(named), node.tolerant, (name) =>
        node.kind === "grant roles"
          ? accounts.grantRoles(name, node.roles)
          : accounts.revokeRoles(name, node.roles),
      );
      break;
    case "default role":
      for (const name of node.accounts) accounts.setDefaultRoles(named(name), node.roles);
      break;
  }
  return chosen;
}

/** What a grant is for, by the names that its objects have in their lists. They need not be there yet. */
function asCalled(session: ServerSession, { privileges, target }: StatementOf<"grant">) {
  const { kind, object } = target;
  const given = session.schemaOf(target);
  const { schemas } = session.connection;
  const schema = schemas.find(given)?.name;
  if (schema === undefined) return { privileges, target: { kind, schema: given, object } };
  const file = schemas.file(schema);
  const known =
    kind === "TABLE"
      ? (file.object("table", object) ?? file.object("view", object))
      : file.object(kind === "FUNCTION" ? "function" : "procedure", object);
  const hasColumns = known && privileges.some(({ columns }) => columns.length > 0);
  const all = hasColumns ? new Catalogue(session).tableObjects(schema, known.name, "Column") : [];
  const called = (column: string) => all.find((one) => sameName(one, column)) ?? column;
  return {
    privileges: privileges.map(({ columns, name }) => ({ name, columns: columns.map(called) })),
    target: { kind, schema, object: known?.name ?? object },
  };
}

/** Only this session uses other roles then, and only for as long as its account has them. */
export function setRole({ parts }: ServerSession, { except, roles }: SetRole): void {
  const account = parts.accounts.existing(parts.account, "SET ROLE");
  const isExcepted = (role: AccountName) => except.some((one) => sameAccount(one, role));
  const chosen = roles === "ALL" ? account.roles.filter((role) => !isExcepted(role)) : roles;
  if (typeof chosen === "object") parts.accounts.requireRoles(account, chosen);
  parts.chosenRoles = chosen === "DEFAULT" ? undefined : chosen === "NONE" ? [] : chosen;
}

/** Whoever may change all accounts need not know the old password. */
function requireCurrentPassword({ parts, rights }: ServerSession, node: AccountStatement): void {
  const isMissing =
    (node.kind === "set password" && !node.replaced) ||
    (node.kind === "alter user" &&
      node.accounts.some(({ options }) => options.password !== undefined && !options.replaced));
  if (isMissing && !rights.allows("CREATE USER")) {
    const { accounts } = parts;
    const own = accounts.existing(rights.account, "ALTER USER");
    if (own.hash && accounts.requiresCurrentPassword(own)) {
      throw serverError("currentPasswordMissing");
    }
  }
}

function forEach(
  session: ServerSession,
  names: AccountName[],
  tolerant: boolean | undefined,
  work: (name: AccountName) => void,
): void {
  for (const name of names) {
    try {
      work(name);
    } catch (error) {
      if (!tolerant) throw error;
      session.warnings.add((error as Error).message, 3162, "Note");
    }
  }
}
