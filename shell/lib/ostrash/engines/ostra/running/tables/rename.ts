import { serverError } from "../../errors";
import type { StatementOf } from "../../reading/statement";
import type { ServerSession } from "../../session/server-session";
import { nameKey, sameName } from "../../translating/scope";
import { quoteName } from "../../translating/translation";
import type { ForeignKey, TableDefinition } from "../../types/definitions";
import { changeStructure, schemaForChange } from "../structure";
import { buildKeys, dropKeys, renewMentions } from "./build";

export function renameTables(session: ServerSession, node: StatementOf<"rename tables">): void {
  checkRenaming(session, node);
  for (const { from, to } of node.pairs) {
    const schema = schemaForChange(session, from);
    const file = session.connection.schemas.file(schema);
    const table = file.object("table", from.name);
    if (table) {
      renameTable(session, schema, table, to.name);
    } else {
      const view = file.object("view", from.name)!;
      changeStructure(session, schema, () => {
        session.connection.schemas.remove(schema, "view", view.name);
        session.connection.schemas.save(schema, "view", { ...view, name: to.name });
      });
    }
    renewMentions(session, schema, from.name, to.name);
  }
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
  const others = schemas.file(schema).objects("table");
  const triggers = schemas
    .file(schema)
    .objects("trigger")
    .filter((one) => sameName(one.table, table.name));
  changeStructure(
    session,
    schema,
    (t) => {
      const alias = schemas.attach(schema);
      const renamed = { ...table, name };
      dropKeys(session, schema, table);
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
      for (const other of others.filter((one) =>
        one.foreignKeys.some((key) => follow(key) !== key),
      )) {
        const target = other.name === table.name ? renamed : other;
        schemas.save(schema, "table", { ...target, foreignKeys: other.foreignKeys.map(follow) });
      }
    },
    table.name,
  );
}
