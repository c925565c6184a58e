import { type Account, compareStrings, type RoutineType } from "./account";

/** Something on which rights can be granted. */
export type ObjectName =
  | { kind: "schema"; schema: string }
  | { kind: "table"; schema: string; table: string }
  | { kind: "column"; schema: string; table: string; column: string }
  | { kind: "routine"; schema: string; routine: string; routineType: RoutineType };

export type ObjectKind = ObjectName["kind"];

/** The privileges of objects, by `objectTargetMapKey`. */
export type PrivilegeMap = ReadonlyMap<string, readonly string[]>;

export type ObjectPrivilegeMaps = Readonly<Record<ObjectKind, PrivilegeMap>>;

export function objectTargetMapKey(name: ObjectName): string {
  const { kind, schema } = name;
  if (kind === "schema") return schema;
  if (kind === "routine") return JSON.stringify([kind, schema, name.routine, name.routineType]);
  return JSON.stringify([kind, schema, name.table, null, kind === "column" ? name.column : null]);
}

export function objectLabel(name: ObjectName): string {
  if (name.kind === "schema") return name.schema;
  if (name.kind === "routine") return `${name.schema}.${name.routine}`;
  const table = `${name.schema}.${name.table}`;
  return name.kind === "column" ? `${table}.${name.column}` : table;
}

export const normalizePrivilegeName = (name: string) =>
  name.trim().toLocaleUpperCase().replace(/\s+/g, " ");

export const uniqueSortedPrivileges = (names: Iterable<string>) =>
  [...new Set(Array.from(names, normalizePrivilegeName))].sort(compareStrings);

export interface ObjectGrant {
  name: ObjectName;
  privileges: readonly string[];
}

/** What an account holds on objects by itself: schemas first, then tables, columns and routines. */
export function objectGrants(account: Account): ObjectGrant[] {
  const grant = (name: ObjectName, privileges: readonly string[]) => ({
    name,
    privileges: uniqueSortedPrivileges(privileges),
  });
  return [
    ...Object.entries(account.schemaPrivileges).map(([schema, privileges]) =>
      grant({ kind: "schema", schema }, privileges),
    ),
    ...account.tablePrivileges.map(({ privileges, ...name }) =>
      grant({ kind: "table", ...name }, privileges),
    ),
    ...account.columnPrivileges.map(({ privileges, ...name }) =>
      grant({ kind: "column", ...name }, privileges),
    ),
    ...account.routinePrivileges.map(({ privileges, ...name }) =>
      grant({ kind: "routine", ...name }, privileges),
    ),
  ];
}
