import { type EngineAccounts, EngineError } from "../../engine";
import {
  type AccountName,
  type AccountStatement,
  accountFrom,
  accountId,
  type GrantTarget,
} from "../reading/accounts";
import { ending } from "../running/accounts";
import { requireRights } from "../running/needs";
import { type Account, revokedIn, schemaPattern } from "../session/accounts";
import { accountTable } from "../session/rights";
import type { ServerSession } from "../session/server-session";
import { Catalogue } from "../system/catalogue";
import { eachSchema } from "../system/schema-objects";
import { pluginRows } from "../system/server-parts";
import { accountOptions, fullRecord, listRecord } from "./account-records";
import {
  globalCatalog,
  type ObjectTarget,
  objectCatalog,
  setDirectPrivileges,
  setGlobalPrivileges,
  setSchemaPrivileges,
} from "./privilege-lists";

type WireRecord = Record<string, unknown>;
/** Triggers and events always run with the rights of their definer. */
type Defined = { name: string; definer: string; security?: string };

/** Shows and changes accounts without a statement, so that no password gets into a history. */
export class AccountManager implements EngineAccounts {
  constructor(private readonly session: ServerSession) {}

  private get accounts() {
    return this.session.parts.accounts;
  }

  users(): WireRecord[] {
    this.requireList();
    const all = this.accounts.list();
    const granted = new Set(all.flatMap(({ roles }) => roles.map(accountId)));
    const defaultLifetime = Number(this.setting("default_password_lifetime"));
    return all.map((account) =>
      listRecord(account, {
        defaultLifetime,
        isRole: account.isRole || granted.has(accountId(account)),
      }),
    );
  }

  user(user: string, host: string): WireRecord {
    this.requireList();
    return fullRecord(this.accounts.existing({ user, host }, "SHOW CREATE USER"));
  }

  create(options: WireRecord): WireRecord {
    const name = nameFrom(options);
    this.requireFor({
      kind: "create user",
      tolerant: false,
      accounts: [{ account: name, options: {} }],
    });
    const chosen = this.alone(() => this.accounts.create(name, accountOptions(options)));
    return { generated_password: chosen ?? null };
  }

  update(options: WireRecord): WireRecord {
    const name = nameFrom(options);
    this.requireFor({
      kind: "alter user",
      tolerant: false,
      accounts: [{ account: name, options: accountOptions(options) }],
    });
    if (options.account_locked === true) this.refuseOwn(name, "locked");
    const chosen = this.alone(() => this.accounts.change(name, accountOptions(options)));
    return { generated_password: chosen ?? null };
  }

  remove(user: string, host: string): void {
    this.requireFor({ kind: "drop user", accounts: [{ user, host }], tolerant: false });
    this.refuseOwn({ user, host }, "deleted");
    this.refuseDefiner(this.accounts.existing({ user, host }, "DROP USER"));
    ending(this.session, [{ user, host }], () =>
      this.alone(() => this.accounts.drop({ user, host })),
    );
  }

  setRoles(user: string, host: string, roles: string[], defaultRoles: string[]): void {
    this.change({ user, host }, (account) => {
      const before = account.roles.map(accountId);
      const added = roles.filter((one) => !before.includes(one)).map(accountFrom);
      const others = { accounts: [account], tolerant: false };
      this.requireFor({ kind: "grant roles", roles: added, ...others });
      this.requireFor({ kind: "revoke roles", roles: [], ...others });
      account.roles = roles.map(accountFrom);
      for (const role of account.roles) this.accounts.existing(role, "GRANT");
      account.defaultRoles = defaultRoles.filter((role) => roles.includes(role)).map(accountFrom);
    });
  }

  setGlobalPrivileges(user: string, host: string, privileges: string[]): void {
    this.change({ user, host }, (account) => {
      const changed = setGlobalPrivileges(account, privileges);
      this.requireToGrant(account, changed, { kind: "TABLE", schema: "*", object: "*" });
    });
  }

  setObjectPrivileges(user: string, host: string, request: WireRecord, wanted: string[]): void {
    const target = request as unknown as ObjectTarget;
    const { schema } = target;
    const partially = this.setting("partial_revokes") === true;
    this.change({ user, host }, (account) => {
      const changed =
        target.kind === "schema"
          ? setSchemaPrivileges(account, schema, wanted, partially)
          : setDirectPrivileges(
              account,
              target,
              wanted,
              partially ? this.inherited(account, schema) : [],
            );
      this.requireToGrant(account, changed, {
        kind: target.routine_type ?? "TABLE",
        schema: target.kind === "schema" ? schemaPattern(schema) : schema,
        object: target.object_name ?? "*",
      });
    });
  }

  globalCatalog = globalCatalog;
  objectCatalog = objectCatalog;

  schemaObjects(schema: string): WireRecord[] {
    const catalogue = new Catalogue(this.session);
    const tables = ["Table", "View"].flatMap((type) => catalogue.schemaObjects(schema, type));
    return [
      ...tables.map((name) => ({ kind: "table", object_name: name, routine_type: null })),
      ...catalogue
        .routines(schema)
        .map(({ name, type }) => ({ kind: "routine", object_name: name, routine_type: type })),
    ];
  }

  authenticationPlugins(): string[] {
    return pluginRows
      .filter(({ PLUGIN_TYPE }) => PLUGIN_TYPE === "AUTHENTICATION")
      .map(({ PLUGIN_NAME }) => String(PLUGIN_NAME));
  }

  defaults(): WireRecord {
    return {
      password_lifetime: this.setting("default_password_lifetime"),
      password_reuse_history: this.setting("password_history"),
      password_reuse_interval: this.setting("password_reuse_interval"),
      password_require_current: this.setting("password_require_current"),
      max_user_connections: this.setting("max_user_connections"),
    };
  }

  /** The global privileges that reach a schema, also those that come through roles from the login on. */
  private inherited(account: Account, schema: string, seen = new Set<string>()): string[] {
    if (seen.has(accountId(account))) return [];
    seen.add(accountId(account));
    const revoked = revokedIn(account, schema);
    const inUse = account.isRole ? account.roles : account.defaultRoles;
    const roles = inUse.flatMap((role) => this.accounts.find(role) ?? []);
    return [
      ...account.globalPrivileges.filter((one) => !revoked.includes(one)),
      ...roles.flatMap((role) => this.inherited(role, schema, seen)),
    ];
  }

  private setting(name: string) {
    return this.session.settings.get("GLOBAL", name);
  }

  private requireList(): void {
    this.session.rights.renew();
    this.session.rights.meet({ any: ["SELECT"], ...accountTable });
  }

  /** The same as for the statement that would do it. */
  private requireFor(statement: AccountStatement): void {
    this.session.rights.renew();
    requireRights(this.session, statement);
  }

  private requireToGrant(account: AccountName, privileges: string[], target: GrantTarget): void {
    if (privileges.length === 0) return;
    this.requireFor({
      kind: "grant",
      privileges: privileges.map((name) => ({ name, columns: [] })),
      target,
      accounts: [account],
      grantOption: false,
    });
  }

  /** Nobody shuts the door behind himself: there may be no other account to open it again. */
  private refuseOwn({ user, host }: AccountName, what: string): void {
    const { account } = this.session.parts;
    if (account.user !== user || account.host !== host) return;
    throw new EngineError(
      `'${user}'@'${host}' is the account of this connection and cannot be ${what} here.`,
      1396,
    );
  }

  /** What runs with an account's rights fails for everybody once that is gone. */
  private refuseDefiner(account: Account): void {
    const kinds = ["view", "procedure", "function", "trigger", "event"] as const;
    const [first, ...others] = eachSchema(this.session, (schema, view) =>
      kinds
        .flatMap((kind): Defined[] => view.objects(kind))
        .filter((one) => one.definer === accountId(account) && one.security !== "INVOKER")
        .map(({ name }) => `${schema.name}.${name}`),
    );
    if (first === undefined) return;
    const what = others.length > 0 ? `${first} and ${others.length} more` : first;
    throw new EngineError(
      `'${account.user}'@'${account.host}' is the definer of ${what}, which would no longer work. Instead, lock the account and kill its connections.`,
      4006,
    );
  }

  private change(name: AccountName, work: (account: Account) => void): void {
    this.alone(() => {
      const account = this.accounts.existing(name, "GRANT");
      work(account);
      this.accounts.save(account);
    });
  }

  private alone<Result>(work: () => Result): Result {
    this.session.endTransaction();
    return this.accounts.alone(work);
  }
}

function nameFrom({ host, user }: WireRecord): AccountName {
  if (typeof user !== "string" || typeof host !== "string") {
    throw new Error("An account needs a user and a host.");
  }
  return { user, host: host.toLowerCase() };
}
