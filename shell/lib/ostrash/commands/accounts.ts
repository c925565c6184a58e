import type { CommandArguments } from "../arguments";
import type { EngineAccounts } from "../engines/engine";
import type { CommandFamily, CommandFunction } from "./command";
import { sessionArgument } from "./connection-argument";

/** The accounts of a server. They are changed with the rights of whoever is connected. */
export const accounts: CommandFamily<"gui.ostra"> = {
  list_users: account("users"),
  get_user: account("user", "user", "host"),
  create_user: account("create", "options"),
  update_user: account("update", "options"),
  delete_user: account("remove", "user", "host"),
  set_granted_roles: account("setRoles", "user", "host", "roles", "default_roles"),
  set_user_global_privileges: account("setGlobalPrivileges", "user", "host", "privileges"),
  set_user_object_privileges: account(
    "setObjectPrivileges",
    ...(["user", "host", "target", "privileges"] as const),
  ),
  list_global_privilege_catalog: account("globalCatalog"),
  list_schema_privilege_catalog: account("objectCatalog"),
  list_object_privilege_schema_targets: account("schemaObjects", "schema"),
  list_authentication_plugins: account("authenticationPlugins"),
  get_create_user_defaults: account("defaults"),
};

type Reader = <Name extends string>(args: CommandArguments<Name>, name: Name) => unknown;

const readers: Record<string, Reader> = {
  options: (args, name) => args.record(name),
  target: (args, name) => args.record(name),
  roles: textList,
  default_roles: textList,
  privileges: textList,
};

function textList<Name extends string>(args: CommandArguments<Name>, name: Name): string[] {
  const list = args.list(name);
  if (!list.every((one) => typeof one === "string")) {
    throw new Error(`The argument "${name}" must be a list of texts.`);
  }
  return list as string[];
}

/** Runs in the session that the page has for itself, beside the user's own statements. */
function account<Name extends string>(
  name: keyof EngineAccounts,
  ...names: Name[]
): CommandFunction<Name | "module_session_id"> {
  return (args, context) => {
    const values = names.map((one) => (readers[one] ?? textOf)(args, one));
    return sessionArgument(args, context).serviceSession.accounts(name, ...(values as never));
  };
}

const textOf: Reader = (args, name) => args.text(name);
