import { serverError } from "../errors";
import type { Account, Accounts } from "./accounts";

/** What the session's account may do. */
export class Rights {
  constructor(
    private readonly accounts: Accounts,
    private readonly account: Account,
  ) {}

  allows(privilege: string, schema = "", object = ""): boolean {
    return this.accounts.allows(this.account, privilege, schema, object);
  }

  /** Refuses what the account may not do. */
  require(privilege: string, schema = "", object = ""): void {
    const { account } = this;
    if (!this.allows(privilege, schema, object)) {
      throw object === "" || object === "*"
        ? serverError("accessDeniedToSchema", account.user, account.host, schema || "*")
        : serverError("commandDenied", privilege, account.user, account.host, object);
    }
  }
}
