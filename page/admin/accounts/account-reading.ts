import type { ShellInterfaceSqlEditor } from "../../messaging";
import { queryValues } from "../../messaging/shell/query-records";
import { type Account, accountKey } from "./account";
import { policyFrom, type ServerPolicy, variablesQuery } from "./policy-summary";

export async function readAccounts(backend: ShellInterfaceSqlEditor): Promise<Account[]> {
  const accounts = (await backend.listOstraUsers()) as unknown as Account[] | undefined;
  // Without a session there is no answer, which must not look like an empty list.
  if (!accounts) throw new Error("The connection is closed.");
  return accounts.map((account) => ({ ...account, id: accountKey(account.user, account.host) }));
}

export interface ServerRules {
  plugins: readonly string[];
  policy: ServerPolicy;
  partialRevokesEnabled: boolean;
}

/** What goes with the accounts. Whatever cannot be read is missing, or stays as it was. */
export async function readRules(
  backend: ShellInterfaceSqlEditor,
  accounts: readonly Account[],
  before: ServerPolicy,
): Promise<ServerRules> {
  // The defaults name the rules for passwords as the policy does.
  const [plugins, defaults, variables] = await Promise.all([
    backend.listOstraAuthenticationPlugins().catch(() => []),
    backend.getOstraCreateUserDefaults().catch(() => ({})),
    queryValues(backend, variablesQuery).then(policyFrom, () => variablesOf(before)),
  ]);
  const hasGlobal = accounts.some(({ globalPrivileges }) => globalPrivileges.length > 0);
  return {
    plugins: plugins ?? [],
    policy: { ...variables, ...(defaults as ServerPolicy) },
    partialRevokesEnabled: hasGlobal && (await backend.isPartialRevokesEnabled()),
  };
}

/** A policy without the defaults, which are read anew. */
function variablesOf(policy: ServerPolicy): ServerPolicy {
  const {
    maxUserConnections: _connections,
    passwordLifetime: _lifetime,
    passwordRequireCurrent: _current,
    passwordReuseHistory: _history,
    passwordReuseInterval: _interval,
    ...variables
  } = policy;
  return variables;
}
