import { EngineError } from "../../engine";
import {
  type Account,
  type Grant,
  globalPrivileges,
  objectPrivileges,
  plainSchema,
  revokedIn,
  schemaPattern,
  setRevokedIn,
} from "../session/accounts";
import {
  privilegeIn,
  privilegeText,
  withoutPrivileges,
  withPrivileges,
} from "../session/privilege-text";
import { sameName } from "../types/names";

/** An object on which privileges are set, as requests name it. */
export interface ObjectTarget {
  kind: "schema" | "table" | "routine" | "column";
  schema: string;
  object_name: string | null;
  routine_type: "FUNCTION" | "PROCEDURE" | null;
  column: string | null;
}

export interface PrivilegeEntry {
  privilege: string;
  /** What it applies to, separated by commas. */
  category: string;
  description: string;
}

const allCategories: Record<string, string> = {
  ...globalPrivileges,
  "GRANT OPTION": "Databases,Tables,Functions,Procedures",
};

/** What can be held for a whole schema. The page learns it from the catalogue and sends lists of it. */
const schemaPrivileges = [...objectPrivileges.SCHEMA, "GRANT OPTION"];

const entries = (categories: Record<string, string>): PrivilegeEntry[] =>
  Object.entries(categories).map(([privilege, category]) => ({
    privilege,
    category,
    description: "",
  }));

export const globalCatalog = (): PrivilegeEntry[] => entries(allCategories);

/** Some hold for whole schemas, although the server's own list names only what is in them. */
export function objectCatalog(): PrivilegeEntry[] {
  const names = schemaPrivileges.map((name) => {
    const category = allCategories[name].replace("Server Admin", "");
    const isNamed = /Databases|Tables/.test(category);
    return [name, isNamed ? category : ["Databases", category].filter(Boolean).join(",")];
  });
  return entries(Object.fromEntries(names));
}

const grantable: Record<Grant["kind"] | "COLUMN", readonly string[]> = {
  ...objectPrivileges,
  COLUMN: ["SELECT", "INSERT", "UPDATE", "REFERENCES"],
};

function requireGrantable(
  wanted: string[],
  held: string[],
  kind: Grant["kind"] | "COLUMN" | "ALL",
): void {
  const known = kind === "ALL" ? Object.keys(globalPrivileges) : grantable[kind];
  const wrong = wanted.find(
    (name) =>
      !known.includes(name) &&
      !held.includes(name) &&
      (name !== "GRANT OPTION" || kind === "COLUMN"),
  );
  if (wrong !== undefined) throw new EngineError(`${wrong} cannot be granted here`, 1144);
}

/** Sets the global privileges, and answers which of them are new or gone. */
export function setGlobalPrivileges(account: Account, wanted: string[]): string[] {
  const before = account.globalPrivileges;
  requireGrantable(wanted, before, "ALL");
  account.globalPrivileges = [...new Set(wanted)];
  return difference(before, account.globalPrivileges);
}

const difference = (some: string[], others: string[]) => [
  ...some.filter((one) => !others.includes(one)),
  ...others.filter((one) => !some.includes(one)),
];

/**
 * Makes a list of privileges hold for a schema. What the account has everywhere needs no grant there;
 * when it is missing from the list, it is revoked for this schema alone.
 */
export function setSchemaPrivileges(
  account: Account,
  schema: string,
  wanted: string[],
  canRevokePartially: boolean,
): string[] {
  const isSame = (name: string) => sameName(plainSchema(name), schema);
  const grants = account.grants.filter((one) => one.kind === "SCHEMA" && isSame(one.schema));
  const before = grants.flatMap(({ privileges }) => privileges);
  requireGrantable(wanted, before, "SCHEMA");

  const own = account.globalPrivileges.filter((one) => schemaPrivileges.includes(one));
  const direct = wanted.filter((one) => !own.includes(one) || before.includes(one));
  for (const grant of grants) {
    grant.privileges = grant.privileges.filter((one) => direct.includes(one));
  }
  const added = direct.filter((one) => !before.includes(one));
  if (added.length > 0) {
    const pattern = schemaPattern(schema);
    const exact = grants.find((one) => sameName(one.schema, pattern));
    if (exact) exact.privileges.push(...added);
    else account.grants.push({ kind: "SCHEMA", schema: pattern, object: "", privileges: added });
  }

  account.grants = account.grants.filter(({ privileges }) => privileges.length > 0);

  const revokedBefore = revokedIn(account, schema);
  const missing = own.filter((one) => !wanted.includes(one));
  const revoked = missing.filter((one) => canRevokePartially || revokedBefore.includes(one));
  setRevokedIn(account, schema, revoked);
  return [...difference(before, direct), ...difference(revokedBefore, revoked)];
}

/**
 * Sets what is granted on a table, routine or column itself. `inherited` holds there without a grant:
 * such a privilege may be missing from the list and stays.
 */
export function setDirectPrivileges(
  account: Account,
  target: ObjectTarget,
  wanted: string[],
  inherited: readonly string[],
): string[] {
  const kind = target.kind === "routine" ? (target.routine_type ?? "PROCEDURE") : "TABLE";
  const object = target.object_name ?? "";
  const isSame = (one: Grant) =>
    one.kind === kind && sameName(one.schema, target.schema) && sameName(one.object, object);
  const grant: Grant = account.grants.find(isSame) ?? {
    kind,
    schema: target.schema,
    object,
    privileges: [],
  };
  const columns = target.kind === "column" ? [target.column ?? ""] : [];
  const before = grant.privileges.map(privilegeIn).flatMap((one) => {
    const isSame =
      columns.length > 0
        ? one.columns.some((name) => sameName(name, columns[0]))
        : one.columns.length === 0;
    return isSame ? one.name : [];
  });
  requireGrantable(wanted, before, target.kind === "column" ? "COLUMN" : kind);

  const kept = before.filter((one) => inherited.includes(one));
  const after = [...new Set([...wanted, ...kept])];
  const textOf = (name: string) => privilegeText({ name, columns });
  const others =
    columns.length > 0
      ? withoutPrivileges(grant.privileges, before.map(textOf))
      : grant.privileges.filter((one) => privilegeIn(one).columns.length > 0);
  grant.privileges = withPrivileges(others, after.map(textOf));
  account.grants = [
    ...account.grants.filter((one) => one !== grant),
    ...(grant.privileges.length > 0 ? [grant] : []),
  ];
  return difference(before, after);
}
