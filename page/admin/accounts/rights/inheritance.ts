import { type Account, accountIdentifier } from "../account";
import {
  normalizePrivilegeName,
  type ObjectName,
  type PrivilegeMap,
  uniqueSortedPrivileges,
} from "../object-privileges";
import type { ObjectCatalogues } from "./catalogues";

/** All that an account gets its rights from through roles, also those of roles. Each comes once. */
export function accountsThroughRoles(account: Account, accounts: readonly Account[]): Account[] {
  const known = new Map(accounts.map((one) => [accountIdentifier(one), one]));
  const found = new Map<string, Account | undefined>([[accountIdentifier(account), undefined]]);
  const visit = (roles: readonly string[]) => {
    for (const role of roles) {
      if (found.has(role)) continue;
      found.set(role, known.get(role));
      visit(known.get(role)?.roles ?? []);
    }
  };
  visit(account.roles);
  return [...found.values()].filter((one) => one !== undefined);
}

/** A schema may be called "constructor". */
const ofSchema = (map: Account["partialRevokes"], schema: string) =>
  Object.hasOwn(map, schema) ? map[schema].map(normalizePrivilegeName) : [];

/** What reaches an account's objects from its global privileges and roles. */
export class Inheritance {
  private readonly names;
  private readonly throughRoles: readonly Account[];
  private readonly throughRolesInUse: readonly Account[];

  constructor(
    private readonly account: Account,
    accounts: readonly Account[],
    catalogues: ObjectCatalogues,
    /** Only then does the server tell apart what holds everywhere and what in single schemas. */
    private readonly partialRevokesEnabled: boolean,
  ) {
    const { defaultRoles, isRole, roles } = account;
    this.throughRoles = accountsThroughRoles(account, accounts);
    this.throughRolesInUse = accountsThroughRoles(
      { ...account, roles: isRole ? roles : defaultRoles },
      accounts,
    );
    const namesOf = (kind: ObjectName["kind"]) =>
      new Set(catalogues[kind].map(({ privilege }) => privilege));
    this.names = {
      schema: namesOf("schema"),
      table: namesOf("table"),
      column: namesOf("column"),
      routine: namesOf("routine"),
    };
  }

  /** The account's own global privileges that hold in a schema, so that they can be revoked there. */
  ownIn(schema: string, revokedHere: PrivilegeMap): string[] {
    return this.reach(this.account, schema, "schema").filter(
      (name) => !revokedHere.get(schema)?.includes(name),
    );
  }

  /** What can reach an object without a grant there, if only when a session chooses a role. */
  on(name: ObjectName, revokedHere: PrivilegeMap): string[] {
    return this.through(this.throughRoles, name, revokedHere);
  }

  /** What holds on an object from the login on, so that a grant there would change nothing. */
  inForceOn(name: ObjectName, revokedHere: PrivilegeMap): string[] {
    return this.through(this.throughRolesInUse, name, revokedHere);
  }

  private through(
    roles: readonly Account[],
    { kind, schema }: ObjectName,
    revokedHere: PrivilegeMap,
  ): string[] {
    if (!this.partialRevokesEnabled) return [];
    const own = this.reach(this.account, schema, kind).filter(
      (name) => !revokedHere.get(schema)?.includes(name),
    );
    const fromRoles = roles.flatMap((role) => [
      ...this.reach(role, schema, kind),
      ...(kind === "schema" ? ofSchema(role.schemaPrivileges, schema) : []),
    ]);
    return uniqueSortedPrivileges([...own, ...fromRoles]);
  }

  private reach(holder: Account, schema: string, kind: ObjectName["kind"]): string[] {
    const revoked = ofSchema(holder.partialRevokes, schema);
    return holder.globalPrivileges
      .map(normalizePrivilegeName)
      .filter((name) => this.names[kind].has(name) && !revoked.includes(name));
  }
}
