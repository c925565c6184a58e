import { type AccountName, currentAccount } from "../reading/accounts";
import type { Statement, StatementOf } from "../reading/statement";
import type { ObjectName } from "../reading/syntax";
import type { Alteration } from "../reading/tables";
import { objectPrivileges } from "../session/accounts";
import type { Need } from "../session/rights";
import type { ServerSession } from "../session/server-session";
import { isSystemSchema } from "../storage/schemas";

type Kind = Statement["kind"];

/** Open to everybody, or asked table by table in `ServerSession.prepare`. */
const nothing = (): Need[] => [];
const server =
  (...any: string[]) =>
  (): Need[] => [{ any }];

const onSchema = (any: string, schema: string): Need => ({ any: [any], schema });

/** A temporary table belongs to its session. */
function onTable(session: ServerSession, name: ObjectName, ...all: string[]): Need[] {
  const schema = session.schemaOf(name);
  const isOwn = session.temporaryTables.has(`${schema}.${name.name}`.toLowerCase());
  if (isOwn || isSystemSchema(schema)) return [];
  return all.map((one) => ({ any: one.split("|"), schema, kind: "TABLE", object: name.name }));
}

const routine = (session: ServerSession, type: string, name: ObjectName): Need => ({
  any: ["ALTER ROUTINE"],
  schema: session.schemaOf(name),
  kind: type === "function" ? "FUNCTION" : "PROCEDURE",
  object: name.name,
});

/** Keys alone can be made and dropped with less. */
function toAlter(session: ServerSession, { table, alterations }: StatementOf<"alter table">) {
  const isKey = (one: Alteration) =>
    one.kind === "add"
      ? one.keys.length > 0 && one.columns.length + one.foreignKeys.length + one.checks.length === 0
      : one.kind === "drop" && one.what === "key";
  const elements = alterations.flatMap((one) => (one.kind === "add" ? [one] : []));
  const parents = elements.flatMap(({ foreignKeys }) => foreignKeys.map((key) => key.table));
  const renamed = alterations.some(({ kind }) => kind === "rename table");
  return [
    ...onTable(session, table, alterations.every(isKey) ? "INDEX|ALTER" : "ALTER"),
    ...(renamed ? onTable(session, table, "DROP") : []),
    ...alterations.flatMap((one) =>
      one.kind === "rename table" ? onTable(session, one.to, "CREATE", "INSERT") : [],
    ),
    ...parents.flatMap((one) => onTable(session, inSchema(session, one, table), "REFERENCES")),
  ];
}

const inSchema = (session: ServerSession, { name, schema }: ObjectName, of: ObjectName) => ({
  schema: schema ?? session.schemaOf(of),
  name,
});

/** Accounts of the system are changed only by their like. */
function accounts(session: ServerSession, names: AccountName[], ...any: string[]): Need[] {
  const others = names.filter((one) => !session.isOwnAccount(one));
  const isSystem = names.some((one) => {
    const name = one === currentAccount ? session.rights.account : one;
    return session.parts.accounts.holdsGlobally(name, "SYSTEM_USER");
  });
  return [...(others.length > 0 ? [{ any }] : []), ...(isSystem ? [{ any: ["SYSTEM_USER"] }] : [])];
}

/** What a statement's account must hold before anything of it runs. */
const needs: { [K in Kind]: (session: ServerSession, node: StatementOf<K>) => Need[] } = {
  query: nothing,
  insert: nothing,
  update: nothing,
  delete: nothing,
  explain: nothing,
  do: nothing,
  set: (_, { items }) =>
    items.flatMap((item) =>
      "scope" in item && item.scope !== "" && item.scope !== "SESSION"
        ? server("SYSTEM_VARIABLES_ADMIN", "SUPER")()
        : [],
    ),
  "create table": (session, node) => [
    ...(node.temporary
      ? [onSchema("CREATE TEMPORARY TABLES", session.schemaOf(node.table))]
      : onTable(session, node.table, "CREATE")),
    ...(node.like ? onTable(session, node.like, "SELECT") : []),
    ...node.foreignKeys.flatMap((key) =>
      onTable(session, inSchema(session, key.table, node.table), "REFERENCES"),
    ),
  ],
  "alter table": toAlter,
  "rename tables": (session, { pairs }) =>
    pairs.flatMap(({ from, to }) => [
      ...onTable(session, from, "ALTER", "DROP"),
      ...onTable(session, inSchema(session, to, from), "CREATE", "INSERT"),
    ]),
  truncate: (session, { table }) =>
    isSystemSchema(session.schemaOf(table))
      ? [{ any: ["DROP"], schema: session.schemaOf(table), kind: "TABLE", object: table.name }]
      : onTable(session, table, "DROP"),
  "create schema": (_, { name }) => [onSchema("CREATE", name)],
  "alter schema": (session, { name }) => [onSchema("ALTER", session.schemaOf({ schema: name }))],
  "drop schema": (_, { name }) => (isSystemSchema(name) ? [] : [onSchema("DROP", name)]),
  "create view": (session, node) => {
    const name = { schema: node.schema, name: node.definition.name };
    return onTable(session, name, "CREATE VIEW", ...(node.orReplace || node.alter ? ["DROP"] : []));
  },
  "create routine": (session, node) => [onSchema("CREATE ROUTINE", session.schemaOf(node))],
  "create library": (session, node) => [onSchema("CREATE ROUTINE", session.schemaOf(node))],
  "create event": (session, node) => [onSchema("EVENT", session.schemaOf(node))],
  "create trigger": (session, node) =>
    onTable(session, { schema: session.schemaOf(node), name: node.definition.table }, "TRIGGER"),
  "alter routine": (session, { name, type }) => [routine(session, type, name)],
  "alter event": (session, { name }) => [onSchema("EVENT", session.schemaOf(name))],
  drop: (session, { names, temporary, what }) =>
    names.flatMap((name) => {
      if (what === "table" || what === "view")
        return temporary ? [] : onTable(session, name, "DROP");
      if (what === "event") return [onSchema("EVENT", session.schemaOf(name))];
      if (what === "trigger") {
        const schema = session.schemaOf(name);
        const trigger =
          isSystemSchema(schema) || !session.connection.schemas.find(schema)
            ? undefined
            : session.connection.schemas.file(schema).object("trigger", name.name);
        return trigger
          ? onTable(session, { schema, name: trigger.table }, "TRIGGER")
          : [onSchema("TRIGGER", schema)];
      }
      return what === "library"
        ? [onSchema("ALTER ROUTINE", session.schemaOf(name))]
        : [routine(session, what, name)];
    }),
  "lock tables": (session, { tables }) =>
    tables.flatMap(({ table }) => onTable(session, table, "LOCK TABLES", "SELECT")),
  maintain: (session, { operation, tables }) =>
    tables.flatMap((one) =>
      operation === "check"
        ? onTable(session, one, objectPrivileges.TABLE.join("|"))
        : onTable(session, one, "SELECT", "INSERT"),
    ),
  flush: server("RELOAD"),
  shutdown: server("SHUTDOWN"),
  kill: nothing,
  call: nothing,
  use: nothing,
  show: (_, { what }) =>
    what === "engine status"
      ? [{ any: ["PROCESS"] }]
      : /^binary|^replica/.test(what)
        ? [{ any: ["REPLICATION CLIENT", "REPLICATION SLAVE", "SUPER"] }]
        : [],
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
  "create user": (session, node) => [
    { any: ["CREATE USER"] },
    ...node.accounts.flatMap(({ options }) => toGive(session, options.defaultRoles)),
  ],
  "alter user": (session, node) =>
    node.accounts.flatMap(({ account, options }) => {
      const { password, randomPassword, replaced, ...others } = options;
      // Of one's own account only the password is one's own matter.
      const own = Object.keys(others).length > 0 ? [{ any: ["CREATE USER"] }] : [];
      return [
        ...own,
        ...accounts(session, [account], "CREATE USER"),
        ...toGive(session, options.defaultRoles),
      ];
    }),
  "set password": (session, { account }) => accounts(session, [account], "CREATE USER"),
  "default role": (session, node) => accounts(session, node.accounts, "CREATE USER", "ROLE_ADMIN"),
  "create role": server("CREATE ROLE", "CREATE USER"),
  "drop user": (session, node) => {
    const areRoles = node.accounts.every((one) => session.parts.accounts.find(one)?.isRole);
    const any = areRoles ? ["CREATE USER", "DROP ROLE"] : ["CREATE USER"];
    return [{ any }, ...accounts(session, node.accounts, ...any)];
  },
  "rename user": (session, { pairs }) => [
    { any: ["CREATE USER"] },
    ...accounts(
      session,
      pairs.map(({ from }) => from),
      "CREATE USER",
    ),
  ],
  "revoke all": (session, node) => [
    { any: ["CREATE USER"] },
    ...accounts(session, node.accounts, "CREATE USER"),
  ],
  "grant roles": (session, node) => toGive(session, node.roles),
  "revoke roles": (session, node) => [
    { any: ["ROLE_ADMIN", "SUPER"] },
    ...accounts(session, node.accounts, "ROLE_ADMIN", "SUPER"),
  ],
  // What may be passed on is asked for privilege by privilege.
  grant: (session, node) => accounts(session, node.accounts).filter(({ any }) => any.length > 0),
  revoke: (session, node) => accounts(session, node.accounts).filter(({ any }) => any.length > 0),
};

function toGive(session: ServerSession, roles: AccountName[] = []): Need[] {
  return roles.length > 0
    ? [{ any: ["ROLE_ADMIN", "SUPER"] }, ...accounts(session, roles, "ROLE_ADMIN", "SUPER")]
    : [];
}

export function requireRights(session: ServerSession, node: Statement): void {
  const find = needs[node.kind] as (session: ServerSession, node: Statement) => Need[];
  for (const need of find(session, node)) session.rights.meet(need);
}
