import type { ShellInterfaceSqlEditor } from "../../../messaging";
import { type Account, accountIdentifier, compareStrings } from "../account";
import { objectGrants, uniqueSortedPrivileges } from "../object-privileges";
import {
  completed,
  granted,
  inherited,
  objectCatalogues,
  type PrivilegeCatalogEntry,
} from "./catalogues";
import type { GlobalPrivileges } from "./global-privilege-editor";
import { accountsThroughRoles, Inheritance } from "./inheritance";
import {
  assignedTo,
  columnTargets,
  directPrivileges,
  type ObjectRights,
  type SchemaObject,
  schemaChildren,
  schemaTargets,
} from "./object-rights";
import type { RoleAssignment } from "./role-assignment-editor";

/** What cannot be read must not look like a server without it. */
function answered<Answer>(answer: Answer | undefined): Answer {
  if (answer === undefined) throw new Error("The connection is closed.");
  return answer;
}

/** Roles of other hosts stay where they are granted, but are not offered. */
export function roleAssignment(account: Account, accounts: readonly Account[]): RoleAssignment {
  const own = accountIdentifier(account);
  const selectedRoles = account.roles.filter((role) => role !== own).sort(compareStrings);
  const offered = accounts.filter(({ host, isRole }) => isRole && host === "%");
  const all = new Set([...offered.map(accountIdentifier), ...selectedRoles]);
  all.delete(own);
  return {
    availableRoles: [...all].sort(compareStrings),
    selectedRoles,
    defaultRoles: selectedRoles.filter((role) => account.defaultRoles.includes(role)),
  };
}

export async function loadGlobalPrivileges(
  backend: ShellInterfaceSqlEditor,
  account: Account,
  accounts: readonly Account[],
): Promise<GlobalPrivileges> {
  const entries = answered(await backend.listOstraGlobalPrivilegeCatalog());
  const selectedPrivileges = uniqueSortedPrivileges(account.globalPrivileges);
  const inheritedPrivileges = uniqueSortedPrivileges(
    accountsThroughRoles(account, accounts).flatMap((role) => role.globalPrivileges),
  );
  return {
    catalog: completed(
      entries as PrivilegeCatalogEntry[],
      [selectedPrivileges, granted],
      [inheritedPrivileges, inherited],
    ),
    selectedPrivileges,
    inheritedPrivileges,
  };
}

export async function loadObjectRights(
  backend: ShellInterfaceSqlEditor,
  account: Account,
  accounts: readonly Account[],
): Promise<ObjectRights> {
  const schemas = await backend.getCatalogObjects("Schema");
  const entries = answered(await backend.listOstraSchemaPrivilegeCatalog());
  const partialRevokesEnabled = await backend.isPartialRevokesEnabled();
  const privileges = directPrivileges(objectGrants(account));
  const catalogues = objectCatalogues(entries as PrivilegeCatalogEntry[], privileges);
  const targets = schemaTargets(account, schemas as string[]);
  const rights: ObjectRights = {
    catalogues,
    inheritance: new Inheritance(account, accounts, catalogues, partialRevokesEnabled),
    partialRevokesEnabled,
    targets,
    privileges,
    revoked: new Map(),
    selectedTargetId: "",
    loadChildren: async ({ available, name }) => {
      const { schema } = name;
      if (name.kind === "table") {
        const columns = available
          ? await backend.getTableObjectNames(schema, name.table, "Column")
          : [];
        return columnTargets(account, name, columns as string[]);
      }
      const objects = available
        ? answered(await backend.listOstraObjectPrivilegeSchemaTargets(schema))
        : [];
      return schemaChildren(account, schema, objects as SchemaObject[]);
    },
  };
  const first = targets.find((target) => assignedTo(rights, target).length > 0) ?? targets[0];
  return { ...rights, selectedTargetId: first?.id ?? "" };
}
