import { compareStrings } from "../account";
import {
  normalizePrivilegeName,
  type ObjectKind,
  type ObjectPrivilegeMaps,
} from "../object-privileges";

/** A privilege that the server knows, with the contexts in which it applies. */
export interface PrivilegeCatalogEntry {
  privilege: string;
  category: string;
  description: string;
}

export type ObjectCatalogues = Readonly<Record<ObjectKind, readonly PrivilegeCatalogEntry[]>>;

export const formatCategory = (category: string) =>
  category
    .split(",")
    .map((part) => part.trim())
    .join(", ");

/** The catalogue by names, with those that the account holds although it lacks them. */
export function completed(
  entries: readonly PrivilegeCatalogEntry[],
  ...missing: ReadonlyArray<readonly [names: Iterable<string>, description: string]>
): PrivilegeCatalogEntry[] {
  const known = new Map(
    entries.map((entry) => {
      const privilege = normalizePrivilegeName(entry.privilege);
      return [privilege, { ...entry, privilege }];
    }),
  );
  for (const [names, description] of missing) {
    for (const privilege of names) {
      if (!known.has(privilege)) known.set(privilege, { privilege, category: "", description });
    }
  }
  return [...known.values()].sort((one, other) => compareStrings(one.privilege, other.privilege));
}

export const granted = "Currently granted but not reported by SHOW PRIVILEGES.";
export const inherited = "Currently inherited but not reported by SHOW PRIVILEGES.";

const contexts: Record<ObjectKind, readonly string[]> = {
  schema: ["databases", "tables"],
  table: ["tables"],
  column: ["tables"],
  routine: ["functions", "procedures"],
};

const columnPrivileges = ["SELECT", "INSERT", "UPDATE", "REFERENCES"];

/** What can be granted on each kind of object. */
export function objectCatalogues(
  entries: readonly PrivilegeCatalogEntry[],
  held: ObjectPrivilegeMaps,
): ObjectCatalogues {
  const of = (kind: ObjectKind) =>
    completed(
      entries.filter(
        ({ category, privilege }) =>
          category.split(",").some((part) => contexts[kind].includes(part.trim().toLowerCase())) &&
          (kind !== "column" || columnPrivileges.includes(normalizePrivilegeName(privilege))),
      ),
      [[...held[kind].values()].flat(), granted],
    );
  return { schema: of("schema"), table: of("table"), column: of("column"), routine: of("routine") };
}
