import { createRoot } from "react-dom/client";
import { type Account, accountKey } from "../page/admin/accounts/account";
import { RightsDialog } from "../page/admin/accounts/rights/rights-dialog";
import { UserAccounts } from "../page/admin/accounts/user-accounts";

const objects = (count: number) =>
  Array.from({ length: count }, (_, index) => ({
    kind: "table",
    objectName: `table_${index}`,
    routineType: null,
  }));

const accounts = Array.from({ length: 5000 }, (_, index) => {
  const user = `user_${index}`;
  const tablePrivileges = objects(50).map(({ objectName }, table) => ({
    schema: `schema_${index % 20}`,
    table: objectName,
    privileges: table % 2 ? ["SELECT"] : ["SELECT", "INSERT"],
  }));
  return {
    id: accountKey(user, "%"),
    user,
    host: "%",
    plugin: "caching_sha2_password",
    sslOptions: null,
    roles: [],
    defaultRoles: [],
    globalPrivileges: ["PROCESS"],
    schemaPrivileges: {},
    tablePrivileges,
    columnPrivileges: [],
    routinePrivileges: [],
    partialRevokes: {},
  } as unknown as Account;
});

const backend = {
  listOstraUsers: async () => accounts,
  listOstraAuthenticationPlugins: async () => [],
  getOstraCreateUserDefaults: async () => ({}),
  isPartialRevokesEnabled: async () => true,
  executeService: async () => ({ rows: [] }),
  listOstraGlobalPrivilegeCatalog: async () => [],
  listOstraSchemaPrivilegeCatalog: async () =>
    ["SELECT", "INSERT"].map((privilege) => ({ privilege, category: "Tables", description: "" })),
  getCatalogObjects: async () => ["schema_0", "schema_1"],
  listOstraObjectPrivilegeSchemaTargets: async () => objects(5000),
} as never;

function newHost() {
  const host = document.createElement("div");
  host.style.cssText = "display: flex; width: 1200px; height: 700px";
  document.body.replaceChildren(host);
  return createRoot(host);
}

Object.assign(window, {
  showAccounts: () =>
    newHost().render(
      <UserAccounts backend={backend} toolbar={{ navigation: [], auxiliary: [] }} unopened={{}} />,
    ),
  showRights: () =>
    newHost().render(
      <RightsDialog
        ref={(dialog) => {
          const { signal } = new AbortController();
          void dialog?.show(accounts[0], accounts, "objectPrivileges", signal);
        }}
        backend={backend}
        reload={async () => {}}
      />,
    ),
});
