import { action, type BackendRecord, query } from "./command-family";

const nothing = () => undefined;
const inSession = { withoutSession: nothing };

/** An account's privileges are keyed by the names of schemas, tables, columns and routines. */
const privilegeKeys = [
  "schemaPrivileges",
  "tablePrivileges",
  "columnPrivileges",
  "routinePrivileges",
  "partialRevokes",
  "schema_privileges",
  "table_privileges",
  "column_privileges",
  "routine_privileges",
  "partial_revokes",
];

/** The accounts of a server. The backend writes their statements. */
export const accountCommands = {
  listOstraUsers: query<[], BackendRecord[] | undefined>("gui.ostra.list_users", {
    ...inSession,
    exempt: privilegeKeys,
  }),
  setOstraUserRoles: action<
    [user: string, host: string, roles: readonly string[], defaultRoles?: readonly string[]]
  >("gui.ostra.set_granted_roles", {
    defaults: { defaultRoles: [] },
    withoutSession: nothing,
  }),
  listOstraGlobalPrivilegeCatalog: query<[], BackendRecord[] | undefined>(
    "gui.ostra.list_global_privilege_catalog",
    inSession,
  ),
  listOstraSchemaPrivilegeCatalog: query<[], BackendRecord[] | undefined>(
    "gui.ostra.list_schema_privilege_catalog",
    inSession,
  ),
  listOstraObjectPrivilegeSchemaTargets: query<[schema: string], BackendRecord[] | undefined>(
    "gui.ostra.list_object_privilege_schema_targets",
    inSession,
  ),
  listOstraAuthenticationPlugins: query<[], string[] | undefined>(
    "gui.ostra.list_authentication_plugins",
    inSession,
  ),
  getOstraCreateUserDefaults: query<[], BackendRecord | undefined>(
    "gui.ostra.get_create_user_defaults",
    inSession,
  ),
  setOstraUserGlobalPrivileges: action<[user: string, host: string, privileges: readonly string[]]>(
    "gui.ostra.set_user_global_privileges",
    inSession,
  ),
  setOstraUserObjectPrivileges: action<
    [user: string, host: string, target: BackendRecord, privileges: readonly string[]]
  >("gui.ostra.set_user_object_privileges", inSession),
  getOstraUser: query<[user: string, host: string], BackendRecord | null>("gui.ostra.get_user", {
    withoutSession: () => null,
  }),
  createOstraUser: query<[options: BackendRecord], BackendRecord | null>("gui.ostra.create_user", {
    withoutSession: () => null,
  }),
  deleteOstraUser: action<[user: string, host: string]>("gui.ostra.delete_user", inSession),
  updateOstraUser: query<[options: BackendRecord], BackendRecord | null>("gui.ostra.update_user", {
    withoutSession: () => null,
  }),
};
