import type { GivenValue, Local } from "../pieces/translation";
import { variableType } from "../pieces/value-types";
import { accountId } from "../reading/accounts";
import type { SettingScope } from "../reading/syntax";
import type { Value } from "../types/column-type";
import { storedValue } from "../types/store";
import { quotedAccount } from "./account-statements";
import { fromSqlite } from "./natives";
import type { ServerSession } from "./server-session";

/** What a session remembers from one statement to the next, and what it can tell of itself. */
export class Variables {
  /** The user's own, `@name`. */
  readonly user: Map<string, GivenValue>;
  /** Finds the variables of the stored program that runs. */
  findLocal: (name: string) => Local | undefined = () => undefined;
  lastInsertId: Value = 0;
  rowCount = -1;
  foundRows = 0;

  constructor(private readonly session: ServerSession) {
    this.user = session.caller?.variables.user ?? new Map();
  }

  setUser(name: string, { value, type }: GivenValue): void {
    this.user.set(name, { value, type: type && variableType(type) });
  }

  /** The value of a setting, or of what only a session knows. */
  setting(scope: SettingScope, name: string): Value {
    const value = Object.hasOwn(this.own, name)
      ? this.own[name]()
      : this.session.settings.get(scope, name);
    return typeof value === "boolean" ? Number(value) : value;
  }

  private readonly own: Record<string, () => Value> = {
    "~schema": () => this.session.currentSchema || null,
    "~user": () => `${this.session.parts.account.user}@localhost`,
    "~current_user": () => accountId(this.session.rights.account),
    "~current_role": () => {
      const { accounts, account, chosenRoles } = this.session.parts;
      return accounts.rolesInUse(account, chosenRoles).map(quotedAccount).join(",") || "NONE";
    },
    "~found_rows": () => this.foundRows,
    "~row_count": () => this.rowCount,
    "~thread_id": () => threadId(this.session.parts.host.sessionId),
    last_insert_id: () => this.lastInsertId,
    identity: () => this.lastInsertId,
    warning_count: () => this.session.warnings.list.length,
    error_count: () => this.session.warnings.errors.length,
  };
}

/** The value as a variable, a parameter or a result of a stored program keeps it. */
export function fitted(
  session: ServerSession,
  { name, type, isLenient }: { name: string } & Omit<Local, "value">,
  value: Value,
): Value {
  const target = {
    type,
    column: name,
    nullable: true,
    strict: session.settings.strict && !isLenient,
    warn: session.warnings.add,
    zone: () => session.zone,
  };
  return fromSqlite(storedValue(value, target, 1));
}

/** Threads of clients have numbers above those of the server's own threads. */
export function threadId(sessionId: number): number {
  return sessionId + 40;
}
