import { serverError } from "../errors";
import type { KnownPart } from "../pieces/translation";
import { type AccountName, accountFrom, accountId, nobody } from "../reading/accounts";
import type { LibraryDefinition, ObjectKind, RoutineDefinition } from "../types/definitions";
import { sameName } from "../types/names";
import {
  type Accounts,
  coversSchema,
  type Grant,
  type Holdings,
  objectPrivileges,
  reachesSchema,
  type SchemaPrivileges,
  sameAccount,
  schemaPattern,
} from "./accounts";
import { privilegeIn } from "./privilege-text";

/** Where something is done: on the whole server without a schema, in a whole one without an object. */
export interface Place {
  schema?: string;
  /** Instead of a name: all schemas that a grant for it would open. */
  pattern?: string;
  /** A table or view, unless something else is said. */
  kind?: Exclude<Grant["kind"], "SCHEMA">;
  object?: string;
}

/** One thing that a statement needs: any of the privileges will do. */
export interface Need extends Place {
  any: readonly string[];
  /** Those that are touched, where a privilege for them is enough. */
  columns?: Iterable<string>;
}

const routine = ["EXECUTE", "ALTER ROUTINE", "CREATE ROUTINE"];

/** What has to be held for an object to be seen at all. */
const opening: Record<ObjectKind, Need> = {
  table: { any: objectPrivileges.TABLE },
  view: { any: objectPrivileges.TABLE },
  procedure: { any: routine, kind: "PROCEDURE" },
  function: { any: routine, kind: "FUNCTION" },
  library: { any: routine },
  trigger: { any: ["TRIGGER"] },
  event: { any: ["EVENT"] },
};

/** Whoever may read this table knows all accounts. */
export const accountTable: Place = { schema: "ostra", object: "user" };

/** What an account may do, by itself and through its roles. */
export class Rights {
  private holdings?: Holdings;
  private readonly definers = new Map<string, Rights>();

  constructor(
    private readonly accounts: Accounts,
    readonly account: AccountName,
    /** Those that the session has chosen; the default ones without. */
    private readonly chosenRoles: () => AccountName[] | undefined = () => undefined,
  ) {}

  /** The rights of the account that has written a view or a program. */
  of(definer: string): Rights {
    let rights = this.definers.get(definer);
    if (!rights) {
      const account = accountFrom(definer);
      if (!sameAccount(account, nobody) && !this.accounts.known(account)) {
        throw serverError("unknownDefiner", account.user, account.host);
      }
      rights = new Rights(this.accounts, account);
      this.definers.set(definer, rights);
    }
    return rights;
  }

  /** Reads anew what was granted: others may have changed it since the last statement. */
  renew(): void {
    this.holdings = undefined;
    this.definers.clear();
  }

  /** The same text as long as nothing is granted or revoked. */
  get version(): string {
    return JSON.stringify(this.held);
  }

  private get held(): Holdings {
    this.holdings ??= this.accounts.holdings(this.account, this.chosenRoles());
    return this.holdings;
  }

  allows(privilege: string, place: Place = {}): boolean {
    return this.isHeldGlobally(privilege, place) || this.heldOn(place).includes(privilege);
  }

  private isHeldGlobally(privilege: string, place: Place): boolean {
    // What is missing in a single schema is not held on the server.
    const pattern = patternOf(place) || "%";
    const isMissing = ({ privileges, schema }: SchemaPrivileges) =>
      privileges.includes(privilege) && coversSchema(pattern, schemaPattern(schema));
    return this.held.global.some(
      ({ globalPrivileges, partialRevokes }) =>
        globalPrivileges.includes(privilege) && !partialRevokes.some(isMissing),
    );
  }

  /** What is granted on an object and on its schema. */
  private heldOn(place: Place): string[] {
    const { kind = "TABLE", object = "", schema = "" } = place;
    const pattern = patternOf(place);
    if (!pattern) return [];
    const holds = (grant: Grant) =>
      grant.kind === "SCHEMA"
        ? coversSchema(grant.schema, pattern)
        : grant.kind === kind && sameName(grant.schema, schema) && sameName(grant.object, object);
    return this.held.grants.filter(holds).flatMap(({ privileges }) => privileges);
  }

  holds(need: Need): boolean {
    return need.any.some(
      (privilege) => this.allows(privilege, need) || this.closedColumn(privilege, need) === "",
    );
  }

  /** The first column that a privilege is missing for; empty when there is none. */
  private closedColumn(privilege: string, { columns, ...place }: Need): string | undefined {
    const granted = columns ? this.columnsOn(place, privilege) : [];
    if (!columns || granted.length === 0) return undefined;
    return [...columns].find((one) => !granted.some((name) => sameName(name, one))) ?? "";
  }

  /** Refuses what the account may not do. */
  meet(need: Need): void {
    if (this.holds(need)) return;
    const { any, kind = "TABLE", object, pattern, schema = pattern } = need;
    const [privilege] = any;
    const { user, host } = this.account;
    const column = this.closedColumn(privilege, need);
    if (column) throw serverError("columnDenied", privilege, user, host, column, object!);
    if (!schema) throw serverError("missingPrivilege", any.join(", "));
    if (!object) throw serverError("accessDeniedToSchema", user, host, schema);
    throw kind === "TABLE"
      ? serverError("commandDenied", privilege, user, host, object)
      : serverError("routineDenied", privilege, user, host, `${schema}.${object}`);
  }

  /** The columns that are granted one by one, with a privilege or with any. */
  private columnsOn(place: Place, privilege?: string): string[] {
    return this.heldOn(place)
      .map(privilegeIn)
      .flatMap(({ columns, name }) => (name === (privilege ?? name) ? columns : []));
  }

  /** Whether the lists of the server name an object; a trigger goes with its table. */
  sees(kind: ObjectKind, schema: string, object: string): boolean {
    const { any, ...place } = { ...opening[kind], schema, object };
    const hasColumns = kind === "table" || kind === "view";
    return (
      any.some((privilege) => this.allows(privilege, place)) ||
      (hasColumns && this.columnsOn(place).length > 0)
    );
  }

  /** Whoever may only run a routine or library does not read its text. */
  readsRoutine(schema: string, routine: RoutineDefinition | LibraryDefinition): boolean {
    const place =
      "type" in routine ? { schema, kind: routine.type, object: routine.name } : { schema };
    return (
      accountId(this.account) === routine.definer ||
      this.allows("SELECT") ||
      ["ALTER ROUTINE", "CREATE ROUTINE"].some((one) => this.allows(one, place))
    );
  }

  /** Of a table with privileges on single columns alone, those are known; of others all. */
  knownPart(schema: string, object: string): KnownPart | undefined {
    const place = { schema, object };
    if (objectPrivileges.TABLE.some((one) => this.allows(one, place))) return undefined;
    const granted = this.columnsOn(place);
    const { user, host } = this.account;
    return {
      knows: (column) => granted.some((one) => sameName(one, column)),
      refuse: (privilege, column) => {
        throw column === undefined || this.columnsOn(place, privilege).length === 0
          ? serverError("commandDenied", privilege, user, host, object)
          : serverError("columnDenied", privilege, user, host, column, object);
      },
    };
  }

  /** Accounts are known to those who manage them; others know their own. */
  seesAccount(account: AccountName): boolean {
    return (
      sameAccount(account, this.account) ||
      this.allows("CREATE USER") ||
      this.allows("SELECT", accountTable)
    );
  }

  seesSchema(schema: string): boolean {
    return (
      this.allows("SHOW DATABASES") ||
      objectPrivileges.SCHEMA.some((one) => this.isHeldGlobally(one, { schema })) ||
      this.held.grants.some((grant) => reachesSchema(grant, schema))
    );
  }
}

const patternOf = ({ pattern, schema = "" }: Place) => pattern ?? schemaPattern(schema);
