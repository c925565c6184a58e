import { serverError } from "../errors";
import type { AccountName, Privilege } from "../reading/accounts";
import { sameName } from "../translating/scope";
import type { ObjectKind } from "../types/definitions";
import {
  type Accounts,
  type Grant,
  type Holdings,
  matchesSchema,
  objectPrivileges,
  revokedIn,
  sameAccount,
} from "./accounts";
import { privilegeIn } from "./privilege-text";

/** Stands for any object of a schema; a "*" in a statement stands for the schema itself. */
const anything = "\0";

/** What has to be held for an object to be seen at all: any of these will do. */
const opening: Record<ObjectKind, string[]> = {
  table: objectPrivileges.TABLE,
  view: objectPrivileges.TABLE,
  procedure: ["EXECUTE", "ALTER ROUTINE", "CREATE ROUTINE"],
  function: ["EXECUTE", "ALTER ROUTINE", "CREATE ROUTINE"],
  library: ["EXECUTE", "ALTER ROUTINE", "CREATE ROUTINE"],
  trigger: ["TRIGGER"],
  event: ["EVENT"],
};

/** One thing that a statement needs: any of the privileges, on the server, a schema or an object. */
export interface Need {
  any: string[];
  schema?: string;
  kind?: Grant["kind"];
  object?: string;
}

/** What an account may do, by itself and through its roles. */
export class Rights {
  private holdings?: Holdings;

  constructor(
    private readonly accounts: Accounts,
    readonly account: AccountName,
    /** Those that the session has chosen; the default ones without. */
    private readonly chosenRoles: () => AccountName[] | undefined = () => undefined,
  ) {}

  /** The rights of the account that has written a view or a program. */
  of(definer: string): Rights {
    const at = definer.lastIndexOf("@");
    const account = { user: definer.slice(0, at), host: definer.slice(at + 1) };
    if (!this.accounts.find(account)) {
      throw serverError("unknownDefiner", account.user, account.host);
    }
    return new Rights(this.accounts, account);
  }

  /** Reads anew what was granted: others may have changed it since the last statement. */
  renew(): void {
    this.holdings = undefined;
  }

  /** The same text as long as nothing is granted or revoked. */
  get version(): string {
    return JSON.stringify(this.held);
  }

  private get held(): Holdings {
    this.holdings ??= this.accounts.holdings(this.account, this.chosenRoles());
    return this.holdings;
  }

  /** Whether something may be done, if only with some of an object's columns. */
  allows(privilege: string, schema = "", object = ""): boolean {
    return (
      this.holdsGlobally(privilege, schema) ||
      this.privilegesOn(schema, object).some(
        (one) => one === privilege || one.startsWith(`${privilege} (`),
      )
    );
  }

  private holdsGlobally(privilege: string, schema: string): boolean {
    return this.held.global.some(
      (one) =>
        one.globalPrivileges.includes(privilege) &&
        (schema === "" || !revokedIn(one, schema).includes(privilege)),
    );
  }

  /** With `anything` for the object: on whatever the schema holds. */
  private privilegesOn(schema: string, object: string): string[] {
    return this.held.grants
      .filter(
        (grant) =>
          schema !== "" &&
          matchesSchema(grant.schema, schema) &&
          (grant.object === "" ||
            object === anything ||
            grant.object.toLowerCase() === object.toLowerCase()),
      )
      .flatMap((grant) => grant.privileges);
  }

  meet({ any, kind = "SCHEMA", object = "", schema = "" }: Need): void {
    const holds = (privilege: string) =>
      this.holdsGlobally(privilege, schema) ||
      this.held.grants.some(
        (grant) =>
          schema !== "" &&
          matchesSchema(grant.schema, schema) &&
          (grant.object === "" ||
            (grant.kind === kind && grant.object.toLowerCase() === object.toLowerCase())) &&
          grant.privileges.includes(privilege),
      );
    if (any.some(holds)) return;
    const { user, host } = this.account;
    if (schema !== "" && object !== "") {
      throw serverError("commandDenied", any[0], user, host, object);
    }
    throw schema === ""
      ? serverError("missingPrivilege", any.join(", "))
      : serverError("accessDeniedToSchema", user, host, schema);
  }

  /** Refuses what the account may not do. */
  require(privilege: string, schema = "", object = ""): void {
    if (this.allows(privilege, schema, object)) return;
    const { user, host } = this.account;
    throw object === "" || object === "*"
      ? serverError("accessDeniedToSchema", user, host, schema || "*")
      : serverError("commandDenied", privilege, user, host, object);
  }

  /** Refuses a statement that touches columns which are not its account's to touch. */
  requireColumns(
    privilege: string,
    schema: string,
    table: string,
    columns: Iterable<string>,
  ): void {
    this.require(privilege, schema, table);
    const own = this.privilegesOn(schema, table);
    if (this.holdsGlobally(privilege, schema) || own.includes(privilege)) return;
    const granted = own
      .map(privilegeIn)
      .flatMap((one) => (one.name === privilege ? one.columns : []));
    for (const column of columns) {
      if (granted.some((one) => sameName(one, column))) continue;
      const { user, host } = this.account;
      throw serverError("columnDenied", privilege, user, host, column, table);
    }
  }

  /** Others can be given, and lose, only what one holds with the right to pass it on. */
  requireToGrant(privileges: readonly Privilege[], schema = "", object = ""): void {
    this.require("GRANT OPTION", schema, object);
    // Others would have everywhere what is missing here in some schemas.
    const isPartial = (one: string) =>
      this.held.global.every(
        ({ globalPrivileges: all, partialRevokes }) =>
          !all.includes(one) || partialRevokes.some(({ privileges: gone }) => gone.includes(one)),
      );
    const partial = schema === "" && privileges.find(({ name }) => isPartial(name));
    if (partial) throw serverError("missingPrivilege", partial.name);
    for (const { name, columns } of privileges) {
      this.requireColumns(name, schema, object, columns.length > 0 ? columns : ["*"]);
    }
  }

  /** Whether the lists of the server name an object; a trigger goes with its table. */
  sees(kind: ObjectKind, schema: string, object: string): boolean {
    return opening[kind].some((privilege) => this.allows(privilege, schema, object));
  }

  /** Answers which of a table's columns can be seen: those of any privilege. */
  seenColumns(schema: string, table: string): (column: string) => boolean {
    const held = this.privilegesOn(schema, table);
    const isWhole = (one: string) => held.includes(one) || this.holdsGlobally(one, schema);
    if (objectPrivileges.TABLE.some(isWhole)) return () => true;
    const granted = held.flatMap((one) => privilegeIn(one).columns);
    return (column) => granted.some((one) => sameName(one, column));
  }

  /** Accounts are known to those who manage them; others know their own. */
  seesAccount(account: AccountName): boolean {
    return (
      sameAccount(account, this.account) ||
      this.allows("CREATE USER") ||
      this.allows("SELECT", "ostra", "user")
    );
  }

  seesSchema(schema: string): boolean {
    return (
      this.allows("SHOW DATABASES") ||
      objectPrivileges.SCHEMA.some((one) => this.holdsGlobally(one, schema)) ||
      this.privilegesOn(schema, anything).length > 0
    );
  }
}
