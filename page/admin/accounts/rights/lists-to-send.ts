import type { ShellInterfaceSqlEditor } from "../../../messaging";
import type { Account } from "../account";
import type { ObjectKind, ObjectName } from "../object-privileges";
import { Inheritance } from "./inheritance";
import { assignedTo, type ObjectRights, type ObjectTarget } from "./object-rights";

/** All rights of an account, as its dialog edits them. */
export interface AccountRights {
  roles: readonly string[];
  defaultRoles: readonly string[];
  globalPrivileges: readonly string[];
  objects: ObjectRights;
}

type Backend = Pick<
  ShellInterfaceSqlEditor,
  "setOstraUserRoles" | "setOstraUserGlobalPrivileges" | "setOstraUserObjectPrivileges"
>;

/** One list that has to go to the server. */
export interface RightsRequest {
  scope: "account roles" | "global privileges" | "object privileges";
  send(backend: Backend): Promise<void>;
  /** What was taken away and holds all the same. */
  kept?: string;
  /** What was added and held already. */
  held?: string;
}

const isSame = (one: readonly string[], other: readonly string[]) =>
  one.length === other.length && one.every((entry) => other.includes(entry));

const kinds: readonly ObjectKind[] = ["schema", "table", "routine", "column"];

/**
 * Makes the changes of an edit in the rights as they are by now: others may have granted or revoked
 * something since the dialog opened, and a part of the edit may have been sent before.
 */
export function changedFrom(
  now: AccountRights,
  opened: AccountRights,
  edited: AccountRights,
): AccountRights {
  const change = (
    list: readonly string[] = [],
    before: readonly string[] = [],
    after: readonly string[] = [],
  ) => {
    const added = after.filter((entry) => !before.includes(entry) && !list.includes(entry));
    const isKept = (entry: string) => after.includes(entry) || !before.includes(entry);
    return [...list.filter(isKept), ...added];
  };
  const changeAll = (kind: ObjectKind) => {
    const [list, before, after] = [now, opened, edited].map((one) => one.objects.privileges[kind]);
    const keys = new Set([...list.keys(), ...after.keys()]);
    return new Map(
      Array.from(keys, (key) => [key, change(list.get(key), before.get(key), after.get(key))]),
    );
  };
  const roles = change(now.roles, opened.roles, edited.roles);
  const defaultRoles = change(now.defaultRoles, opened.defaultRoles, edited.defaultRoles);
  return {
    roles,
    defaultRoles: defaultRoles.filter((role) => roles.includes(role)),
    globalPrivileges: change(
      now.globalPrivileges,
      opened.globalPrivileges,
      edited.globalPrivileges,
    ),
    objects: {
      ...edited.objects,
      privileges: {
        schema: changeAll("schema"),
        table: changeAll("table"),
        routine: changeAll("routine"),
        column: changeAll("column"),
      },
    },
  };
}

/** What an edit changes, in the order in which it must be sent. */
export function listsToSend(
  account: Account,
  accounts: readonly Account[],
  opened: AccountRights,
  edited: AccountRights,
): RightsRequest[] {
  const { defaultRoles, globalPrivileges, objects, roles } = edited;
  const { host, user } = account;
  const requests: RightsRequest[] = [];

  const hasRoles = isSame(roles, opened.roles) && isSame(defaultRoles, opened.defaultRoles);
  if (!hasRoles) {
    requests.push({
      scope: "account roles",
      send: (backend) => backend.setOstraUserRoles(user, host, roles, defaultRoles),
    });
  }
  if (!isSame(globalPrivileges, opened.globalPrivileges)) {
    requests.push({
      scope: "global privileges",
      send: (backend) => backend.setOstraUserGlobalPrivileges(user, host, globalPrivileges),
    });
  }

  // The lists before these will be in effect by then.
  const after = { ...account, roles, defaultRoles, globalPrivileges };
  const inheritance = new Inheritance(
    after,
    accounts,
    objects.catalogues,
    objects.partialRevokesEnabled,
  );
  for (const kind of kinds) {
    for (const target of objects.targets.filter(({ name }) => name.kind === kind)) {
      const assigned = assignedTo(objects, target);
      const before = assignedTo(opened.objects, target);
      const isRevoked = kind === "schema" && objects.revoked.has(target.key);
      if (!isRevoked && isSame(assigned, before)) continue;
      const list = listFor(target, assigned, objects, inheritance);
      const kept = before.filter((name) => !assigned.includes(name) && list.includes(name));
      const global =
        kind === "schema"
          ? inheritance.ownIn(target.name.schema, objects.revoked)
          : inheritance.inForceOn(target.name, objects.revoked);
      const held = assigned.filter((name) => !before.includes(name) && global.includes(name));
      requests.push({
        scope: "object privileges",
        send: (backend) =>
          backend.setOstraUserObjectPrivileges(user, host, requestTarget(target.name), list),
        ...(kept.length > 0 && { kept: `${kept.join(", ")} on ${target.label}` }),
        ...(held.length > 0 && { held: `${held.join(", ")} on ${target.label}` }),
      });
    }
  }
  return requests;
}

/** For a schema what shall hold there, wherever it comes from; for all else what is granted on it. */
function listFor(
  { name }: ObjectTarget,
  assigned: readonly string[],
  { revoked }: ObjectRights,
  inheritance: Inheritance,
): string[] {
  if (name.kind === "schema") {
    return [...new Set([...assigned, ...inheritance.ownIn(name.schema, revoked)])];
  }
  const inherited = inheritance.inForceOn(name, revoked);
  return assigned.filter((privilege) => !inherited.includes(privilege));
}

function requestTarget(name: ObjectName) {
  const { kind, schema } = name;
  return {
    kind,
    schema,
    objectName: kind === "schema" ? null : kind === "routine" ? name.routine : name.table,
    routineType: kind === "routine" ? name.routineType : null,
    column: kind === "column" ? name.column : null,
  };
}
