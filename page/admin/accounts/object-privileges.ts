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
export const objectGrants = (account: Account): ObjectGrant[] =>
  directGrants(account).map(({ name, privileges }) => ({
    name,
    privileges: uniqueSortedPrivileges(privileges),
  }));

/** The same with the privileges as the server has listed them. */
export const directGrants = (account: Account): ObjectGrant[] => [
  ...Object.entries(account.schemaPrivileges).map(
    ([schema, privileges]): ObjectGrant => ({ name: { kind: "schema", schema }, privileges }),
  ),
  ...account.tablePrivileges.map(
    ({ privileges, schema, table }): ObjectGrant => ({
      name: { kind: "table", schema, table },
      privileges,
    }),
  ),
  ...account.columnPrivileges.map(
    ({ column, privileges, schema, table }): ObjectGrant => ({
      name: { kind: "column", schema, table, column },
      privileges,
    }),
  ),
  ...account.routinePrivileges.map(
    ({ privileges, routine, routineType, schema }): ObjectGrant => ({
      name: { kind: "routine", schema, routine, routineType },
      privileges,
    }),
  ),
];
