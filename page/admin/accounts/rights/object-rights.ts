import { hiddenSystemSchemas } from "../../../app/entries/entity-types";
import { type Account, compareStrings, type RoutineType } from "../account";
import {
  type ObjectGrant,
  type ObjectKind,
  type ObjectName,
  type ObjectPrivilegeMaps,
  objectGrants,
  objectLabel,
  objectTargetMapKey,
  type PrivilegeMap,
} from "../object-privileges";
import type { ObjectCatalogues } from "./catalogues";
import type { Inheritance } from "./inheritance";

/** A node of the tree of objects. */
export interface ObjectTarget {
  id: string;
  name: ObjectName;
  /** Under which its privileges are kept. */
  key: string;
  label: string;
  /** False for what is known only from the account's grants. */
  available: boolean;
  hasChildren: boolean;
}

/** An account's rights on objects, as the user edits them. Never changed in place. */
export interface ObjectRights {
  catalogues: ObjectCatalogues;
  inheritance: Inheritance;
  partialRevokesEnabled: boolean;
  /** The schemas, and what was loaded of them. */
  targets: readonly ObjectTarget[];
  privileges: ObjectPrivilegeMaps;
  /** Global privileges that were revoked for a schema since the dialog opened. */
  revoked: PrivilegeMap;
  selectedTargetId: string;
  /** What is below a schema or table. */
  loadChildren(target: ObjectTarget): Promise<readonly ObjectTarget[]>;
}

export function objectTarget(name: ObjectName, available: boolean, hasChildren = false) {
  const { kind, schema } = name;
  const parts =
    kind === "routine"
      ? [name.routine, name.routineType]
      : [kind === "schema" ? null : name.table, kind === "column" ? name.column : null];
  return {
    id: JSON.stringify([kind, schema, ...parts]),
    name,
    key: objectTargetMapKey(name),
    label: objectLabel(name),
    available,
    hasChildren,
  };
}

export function ownName(name: ObjectName): string {
  return name.kind === "schema"
    ? name.schema
    : name.kind === "table"
      ? name.table
      : name.kind === "column"
        ? name.column
        : name.routine;
}

export function directPrivileges(grants: readonly ObjectGrant[]): ObjectPrivilegeMaps {
  const of = (kind: ObjectKind) =>
    new Map(
      grants
        .filter(({ name }) => name.kind === kind)
        .map(({ name, privileges }) => [objectTargetMapKey(name), privileges]),
    );
  return { schema: of("schema"), table: of("table"), column: of("column"), routine: of("routine") };
}

const systemSchemas = ["information_schema", "ostra", "performance_schema", "sys"];

/** The schemas that are there, as the side bar has them, and those that the account's grants name. */
export function schemaTargets(account: Account, existing: readonly string[]): ObjectTarget[] {
  const named = objectGrants(account).map(({ name }) => name.schema);
  const offered = existing.filter((schema) => !hiddenSystemSchemas.has(schema));
  const names = new Set([...offered, ...named, ...Object.keys(account.partialRevokes)]);
  return [...names]
    .filter((schema) => !systemSchemas.includes(schema.toLowerCase()))
    .sort(compareStrings)
    .map((schema) => objectTarget({ kind: "schema", schema }, existing.includes(schema), true));
}

/** What the server lists of a schema. */
export interface SchemaObject {
  kind: "table" | "routine";
  objectName: string;
  routineType: string | null;
}

export function schemaChildren(
  account: Account,
  schema: string,
  objects: readonly SchemaObject[],
): ObjectTarget[] {
  const own = objectGrants(account)
    .map(({ name }) => name)
    .filter((name) => name.schema === schema);
  const tables = objects.filter(({ kind }) => kind === "table").map((one) => one.objectName);
  const existing = new Set(tables);
  const withColumns = new Set(own.flatMap((name) => (name.kind === "column" ? name.table : [])));
  const named = own.flatMap((name) =>
    name.kind === "table" || name.kind === "column" ? name.table : [],
  );
  const tableTargets = [...new Set([...tables, ...named])]
    .sort(compareStrings)
    .map((table) =>
      objectTarget(
        { kind: "table", schema, table },
        existing.has(table),
        existing.has(table) || withColumns.has(table),
      ),
    );

  const routines = new Map<string, ObjectTarget>();
  const add = (routine: string, routineType: string | null, available: boolean) => {
    if (routineType !== "FUNCTION" && routineType !== "PROCEDURE") return;
    const name = { kind: "routine", schema, routine, routineType: routineType as RoutineType };
    const target = objectTarget(name as ObjectName, available);
    if (!routines.has(target.id)) routines.set(target.id, target);
  };
  for (const one of objects) {
    if (one.kind === "routine") add(one.objectName, one.routineType, true);
  }
  for (const name of own) {
    if (name.kind === "routine") add(name.routine, name.routineType, false);
  }
  // Functions come before procedures of the same name.
  const order = ({ name }: ObjectTarget) => (name.kind === "routine" ? name.routineType : "");
  return [
    ...tableTargets,
    ...[...routines.values()].sort(
      (one, other) =>
        compareStrings(one.label, other.label) || compareStrings(order(one), order(other)),
    ),
  ];
}

export function columnTargets(
  account: Account,
  { schema, table }: { schema: string; table: string },
  existing: readonly string[],
): ObjectTarget[] {
  const named = account.columnPrivileges.flatMap((one) =>
    one.schema === schema && one.table === table ? one.column : [],
  );
  return [...new Set([...existing, ...named])]
    .sort(compareStrings)
    .map((column) =>
      objectTarget({ kind: "column", schema, table, column }, existing.includes(column)),
    );
}

/** Adds what was loaded below a target, to the rights as they are by then. */
export function mergeLoadedTargets(
  rights: ObjectRights,
  parent: ObjectTarget,
  loaded: readonly ObjectTarget[],
): ObjectRights {
  const fresh = new Map(loaded.map((target) => [target.id, target]));
  const known = rights.targets.map((target) => {
    const newer = fresh.get(target.id) ?? target;
    fresh.delete(target.id);
    return target.id === parent.id ? { ...newer, hasChildren: loaded.length > 0 } : newer;
  });
  return { ...rights, targets: [...known, ...fresh.values()] };
}

export const assignedTo = ({ privileges }: ObjectRights, { key, name }: ObjectTarget) =>
  privileges[name.kind].get(key) ?? [];

export function updateAssigned(
  rights: ObjectRights,
  { key, name }: ObjectTarget,
  privileges: readonly string[],
): ObjectRights {
  const map = new Map(rights.privileges[name.kind]).set(key, [...privileges].sort(compareStrings));
  return { ...rights, privileges: { ...rights.privileges, [name.kind]: map } };
}

export function revokeInherited(
  rights: ObjectRights,
  schema: string,
  privilege: string,
): ObjectRights {
  const revoked = [...(rights.revoked.get(schema) ?? []), privilege];
  return { ...rights, revoked: new Map(rights.revoked).set(schema, revoked) };
}
