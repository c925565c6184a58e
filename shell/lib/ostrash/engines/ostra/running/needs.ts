import { type AccountName, currentAccount } from "../reading/accounts";
import type { Statement, StatementOf } from "../reading/statement";
import type { TableElements } from "../reading/tables";
import { objectPrivileges, privilegesOf, sameAccount } from "../session/accounts";
import type { Need, Place } from "../session/rights";
import type { ServerSession } from "../session/server-session";
import { isSystemSchema, type ObjectName, tableKey } from "../types/names";

type Kind = Statement["kind"];

const nothing = (): Need[] => [];

/** Reads and changes rows: `requireTables` asks for each table and column that it touches. */
const itsTables = nothing;

const onServer =
  (...any: string[]) =>
  (): Need[] => [{ any }];

const onSchema =
  (privilege: string) =>
  (session: ServerSession, name: { schema?: string }): Need[] => [
    { any: [privilege], schema: session.schemaOf(name) },
  ];

/** All of the privileges; where one of several will do, a "|" stands between them. */
function onTable(session: ServerSession, name: ObjectName, ...all: string[]): Need[] {
  const schema = session.schemaOf(name);
  // The server keeps its own tables to itself.
  if (isSystemSchema(schema)) return [];
  return all.map((one) => ({ any: one.split("|"), schema, object: name.name }));
}

/** The same where a temporary table comes first, which belongs to its session. */
function onFound(session: ServerSession, name: ObjectName, ...all: string[]): Need[] {
  const key = tableKey(session.schemaOf(name), name.name);
  return session.temporaryTables.has(key) ? [] : onTable(session, name, ...all);
}

const onRoutine = (session: ServerSession, type: string, name: ObjectName): Need => ({
  any: ["ALTER ROUTINE"],
  schema: session.schemaOf(name),
  kind: type.toUpperCase() as "FUNCTION" | "PROCEDURE",
  object: name.name,
});

/** Foreign keys lie in the schema of their table unless they say something else. */
const toReference = (session: ServerSession, of: ObjectName, all: TableElements[]): Need[] =>
  all
    .flatMap(({ foreignKeys }) => foreignKeys)
    .flatMap(({ table }) => onTable(session, { schema: of.schema, ...table }, "REFERENCES"));

const toRename = (session: ServerSession, from: ObjectName, to: ObjectName): Need[] => [
  ...onTable(session, from, "ALTER", "DROP"),
  ...onTable(session, { ...to, schema: to.schema ?? from.schema }, "CREATE", "INSERT"),
];

/** Keys alone are made and dropped with less. */
function toAlter(session: ServerSession, { table, alterations }: StatementOf<"alter table">) {
  const isKey = alterations.every((one) =>
    one.kind === "add"
      ? one.columns.length + one.foreignKeys.length + one.checks.length === 0
      : one.kind === "drop" && one.what === "key",
  );
  const elements = alterations.flatMap((one) =>
    one.kind === "add" ? [one] : one.kind === "change" ? [one.elements] : [],
  );
  return [
    ...onTable(session, table, isKey ? "INDEX|ALTER" : "ALTER"),
    ...alterations.flatMap((one) =>
      one.kind === "rename table" ? toRename(session, table, one.to) : [],
    ),
    ...toReference(session, table, elements),
  ];
}

function toDrop(session: ServerSession, { names, temporary, what }: StatementOf<"drop">): Need[] {
  return names.flatMap((name) => {
    switch (what) {
      case "table":
        return temporary ? [] : onFound(session, name, "DROP");
      case "view":
        return onTable(session, name, "DROP");
      case "event":
        return onSchema("EVENT")(session, name);
      case "library":
        return onSchema("ALTER ROUTINE")(session, name);
      case "trigger": {
        const schema = session.schemaOf(name);
        const { schemas } = session.connection;
        const trigger = schemas.find(schema) && schemas.file(schema).object("trigger", name.name);
        return trigger
          ? onTable(session, { schema, name: trigger.table }, "TRIGGER")
          : onSchema("TRIGGER")(session, name);
      }
      default:
        return onRoutine(session, what, name);
    }
  });
}

const named = ({ rights }: ServerSession, account: AccountName) =>
  account === currentAccount ? rights.account : account;

/** Accounts of the system are changed, and given to others as roles, only by their like. */
export function likeOf(session: ServerSession, accounts: AccountName[]): Need[] {
  const isSystem = accounts.some((one) =>
    session.parts.accounts.holdsGlobally(named(session, one), "SYSTEM_USER"),
  );
  return isSystem ? [{ any: ["SYSTEM_USER"] }] : [];
}

const toChange =
  (...any: string[]) =>
  (session: ServerSession, { accounts }: { accounts: AccountName[] }): Need[] => [
    { any },
    ...likeOf(session, accounts),
  ];

/** What everybody may change of the own account. */
const toChangeOthers =
  (...any: string[]): ReturnType<typeof toChange> =>
  (session, node) =>
    node.accounts.every((one) => sameAccount(named(session, one), session.rights.account))
      ? []
      : toChange(...any)(session, node);

const toGive = (session: ServerSession, roles: AccountName[] = []): Need[] =>
  roles.length > 0 ? toChange("ROLE_ADMIN", "SUPER")(session, { accounts: roles }) : [];

/** Others can be given, and lose, only what one holds with the right to pass it on. */
function toPassOn(
  session: ServerSession,
  { accounts, privileges, target }: StatementOf<"grant">,
): Need[] {
  const { kind, object } = target;
  const schema = session.schemaOf(target);
  const place: Place =
    schema === "*" ? {} : object === "*" ? { pattern: schema } : { schema, kind, object };
  const all = privilegesOf(privileges, { ...target, schema }).map(({ columns, name }) => ({
    any: [name],
    columns: columns.length > 0 ? columns : undefined,
    ...place,
  }));
  return [{ any: ["GRANT OPTION"], ...place }, ...all, ...likeOf(session, accounts)];
}

/** What a statement's account must hold before anything of it runs. */
const needs: { [K in Kind]: (session: ServerSession, node: StatementOf<K>) => Need[] } = {
  query: itsTables,
  insert: itsTables,
  update: itsTables,
  delete: itsTables,
  explain: itsTables,
  do: itsTables,
  set: (_, { items }) => {
    const isShared = items.some(
      (item) => "scope" in item && item.scope !== "" && item.scope !== "SESSION",
    );
    return isShared ? [{ any: ["SYSTEM_VARIABLES_ADMIN", "SUPER"] }] : [];
  },
  "create table": (session, node) => [
    ...(node.temporary
      ? onSchema("CREATE TEMPORARY TABLES")(session, node.table)
      : onTable(session, node.table, "CREATE", ...(node.query ? ["INSERT"] : []))),
    ...(node.like ? onFound(session, node.like, "SELECT") : []),
    ...toReference(session, node.table, [node]),
  ],
  "alter table": toAlter,
  "rename tables": (session, { pairs }) =>
    pairs.flatMap(({ from, to }) => toRename(session, from, to)),
  truncate: (session, { table }) => {
    const schema = session.schemaOf(table);
    return isSystemSchema(schema)
      ? [{ any: ["DROP"], schema, object: table.name }]
      : onFound(session, table, "DROP");
  },
  "create schema": (session, { name }) => onSchema("CREATE")(session, { schema: name }),
  "alter schema": (session, { name }) => onSchema("ALTER")(session, { schema: name }),
  "drop schema": (session, { name }) => onSchema("DROP")(session, { schema: name }),
  "create view": (session, { alter, definition, orReplace, schema }) =>
    onTable(
      session,
      { schema, name: definition.name },
      ...["CREATE VIEW", ...(orReplace || alter ? ["DROP"] : [])],
    ),
  "create routine": (session, node) => [
    ...onSchema("CREATE ROUTINE")(session, node),
    ...(node.orReplace
      ? [onRoutine(session, node.definition.type, { ...node, name: node.definition.name })]
      : []),
  ],
  "create library": onSchema("CREATE ROUTINE"),
  "create event": onSchema("EVENT"),
  "create trigger": (session, { definition, schema }) =>
    onTable(session, { schema, name: definition.table }, "TRIGGER"),
  "alter routine": (session, { name, type }) =>
    type === "library"
      ? onSchema("ALTER ROUTINE")(session, name)
      : [onRoutine(session, type, name)],
  "alter event": (session, { name, to = name }) =>
    [name, to].flatMap((one) => onSchema("EVENT")(session, one)),
  drop: toDrop,
  "lock tables": (session, { tables }) =>
    tables.flatMap(({ table }) => onFound(session, table, "LOCK TABLES", "SELECT")),
  maintain: (session, { operation, tables }) => {
    const all = operation === "check" ? [objectPrivileges.TABLE.join("|")] : ["SELECT", "INSERT"];
    return tables.flatMap((one) => onFound(session, one, ...all));
  },
  flush: onServer("RELOAD"),
  shutdown: onServer("SHUTDOWN"),
  // Whose session it is tells only the number that the statement works out.
  kill: nothing,
  // Procedures are asked for where they are found, as functions are.
  call: nothing,
  use: nothing,
  show: (session, { object, what }) => {
    if (what === "create view") return onTable(session, object!, "SHOW VIEW", "SELECT");
    if (what === "engine status") return [{ any: ["PROCESS"] }];
    if (what === "replicas") return [{ any: ["REPLICATION SLAVE"] }];
    return /^binary|^replica/.test(what) ? [{ any: ["REPLICATION CLIENT", "SUPER"] }] : [];
  },
  begin: nothing,
  commit: nothing,
  rollback: nothing,
  savepoint: nothing,
  "rollback to": nothing,
  release: nothing,
  "unlock tables": nothing,
  prepare: nothing,
  "run prepared": nothing,
  deallocate: nothing,
  program: nothing,
  nothing,
  "set role": nothing,
  "create user": (session, { accounts }) => [
    { any: ["CREATE USER"] },
    ...accounts.flatMap(({ options }) => toGive(session, options.defaultRoles)),
  ],
  "alter user": (session, node) =>
    node.accounts.flatMap(({ account, options }) => {
      const { defaultRoles, password, randomPassword, replaced, ...rules } = options;
      // Of one's own account only the password is one's own matter.
      const ask = Object.keys(rules).length > 0 ? toChange : toChangeOthers;
      return [
        ...ask("CREATE USER")(session, { accounts: [account] }),
        ...toGive(session, defaultRoles),
      ];
    }),
  "set password": (session, { account }) =>
    toChangeOthers("CREATE USER")(session, { accounts: [account] }),
  "default role": toChangeOthers("CREATE USER", "ROLE_ADMIN"),
  "create role": onServer("CREATE ROLE", "CREATE USER"),
  "drop user": (session, { accounts }) => {
    const areRoles = accounts.every((one) => session.parts.accounts.find(one)?.isRole);
    return toChange("CREATE USER", ...(areRoles ? ["DROP ROLE"] : []))(session, { accounts });
  },
  "rename user": (session, { pairs }) =>
    toChange("CREATE USER")(session, { accounts: pairs.map(({ from }) => from) }),
  "revoke all": toChange("CREATE USER"),
  "grant roles": (session, { accounts, roles }) => [
    ...toGive(session, roles),
    ...likeOf(session, accounts),
  ],
  "revoke roles": toChange("ROLE_ADMIN", "SUPER"),
  grant: toPassOn,
  revoke: toPassOn,
};

/** Refuses a statement that its account has no right to. */
export function requireRights(session: ServerSession, node: Statement): void {
  const find = needs[node.kind] as (session: ServerSession, node: Statement) => Need[];
  for (const need of find(session, node)) session.rights.meet(need);
}
