import { serverError } from "../../errors";
import type { StatementOf } from "../../reading/statement";
import type { ServerSession } from "../../session/server-session";
import { nameKey, sameName } from "../../translating/scope";
import { quoteName } from "../../translating/translation";
import type { ForeignKey, TableDefinition } from "../../types/definitions";
import { changeTogether, schemaForChange } from "../structure";
import { buildKeys, dropKeys, renewMentions } from "./build";

export function renameTables(session: ServerSession, node: StatementOf<"rename tables">): void {
  checkRenaming(session, node);
  const targets = node.pairs.map(({ from }) => {
    const schema = schemaForChange(session, from);
    const table = session.connection.schemas.file(schema).object("table", from.name);
    return { schema, object: table?.name ?? "" };
  });
  changeTogether(session, targets, () => {
    for (const [index, { from, to }] of node.pairs.entries()) {
      rename(session, targets[index].schema, from.name, to.name);
    }
  });
}

function rename(session: ServerSession, schema: string, from: string, to: string): void {
  const { schemas } = session.connection;
  const table = schemas.file(schema).object("table", from);
  if (table) {
    renameTable(session, schema, table, to);
  } else {
    const view = schemas.file(schema).object("view", from)!;
    schemas.remove(schema, "view", view.name);
    schemas.save(schema, "view", { ...view, name: to });
  }
  renewMentions(session, schema, from, to);
}

/** Refuses the whole statement before its first table gets another name. */
export function checkRenaming(
  session: ServerSession,
  { pairs }: StatementOf<"rename tables">,
): void {
  const names = new Map<string, boolean>();
  for (const { from, to } of pairs) {
    const schema = schemaForChange(session, from);
    if (!sameName(schema, schemaForChange(session, { schema: to.schema ?? schema }))) {
      throw serverError("notSupported", "moving a table to another schema");
    }
    const file = session.connection.schemas.file(schema);
    const key = (name: string) => nameKey(`${schema}.${name}`);
    const isThere = (name: string) =>
      names.get(key(name)) ?? Boolean(file.object("table", name) || file.object("view", name));
    if (!isThere(from.name)) throw serverError("unknownTableName", schema, from.name);
    if (isThere(to.name) && !sameName(from.name, to.name))
      throw serverError("tableExists", to.name);
    names.set(key(from.name), false);
    names.set(key(to.name), true);
  }
}

function renameTable(
  session: ServerSession,
  schema: string,
  table: TableDefinition,
  name: string,
): void {
  const { schemas, database } = session.connection;
  const others = schemas.file(schema).referringTables();
  const triggers = schemas
    .file(schema)
    .objects("trigger")
    .filter((one) => sameName(one.table, table.name));
  const t = session.translation({ sql: "", parameters: [] }, schema);
  const alias = schemas.attach(schema);
  const renamed = { ...table, name };
  dropKeys(session, schema, table);
  // What refers to the table is to follow its name, which SQLite does not in its old way.
  database.pragma("legacy_alter_table = off");
  // SQLite takes a name that differs in its case alone for the same.
  for (const [from, to] of [
    [table.name, "~new"],
    ["~new", name],
  ]) {
    database.exec(`ALTER TABLE ${alias}.${quoteName(from)} RENAME TO ${quoteName(to)}`);
  }
  buildKeys(session, t, schema, renamed);
  schemas.remove(schema, "table", table.name);
  schemas.save(schema, "table", renamed);
  for (const trigger of triggers) {
    schemas.save(schema, "trigger", { ...trigger, table: name });
  }
  const follow = (key: ForeignKey) =>
    sameName(key.table.name, table.name) ? { ...key, table: { name } } : key;
  for (const other of others.filter((one) => one.foreignKeys.some((key) => follow(key) !== key))) {
    const target = other.name === table.name ? renamed : other;
    schemas.save(schema, "table", { ...target, foreignKeys: other.foreignKeys.map(follow) });
  }
}
