import { serverError } from "../../errors";
import { quoteName } from "../../pieces/translation";
import type { StatementOf } from "../../reading/statement";
import type { ServerSession } from "../../session/server-session";
import type { ForeignKey, TableDefinition } from "../../types/definitions";
import { sameName, tableKey } from "../../types/names";
import { changeTogether, schemaForChange } from "../structure";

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
    const key = (name: string) => tableKey(schema, name);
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
  const alias = schemas.attach(schema);
  const renamed = {
    ...table,
    name,
    checks: namedAfter(name, table.name, table.checks),
    foreignKeys: namedAfter(name, table.name, table.foreignKeys),
  };
  renameParts(session, alias, table, renamed);
  // What refers to the table is to follow its name, which SQLite does not in its old way.
  database.pragma("legacy_alter_table = off");
  // SQLite takes a name that differs in its case alone for the same.
  const rename = (from: string, to: string) =>
    database.exec(`ALTER TABLE ${alias}.${quoteName(from)} RENAME TO ${quoteName(to)}`);
  const isSame = sameName(table.name, name);
  if (isSame) rename(table.name, "~new");
  rename(isSame ? "~new" : table.name, name);
  schemas.remove(schema, "table", table.name);
  schemas.save(schema, "table", renamed);
  for (const trigger of triggers) {
    schemas.save(schema, "trigger", { ...trigger, table: name });
  }
  const follow = (key: ForeignKey) =>
    sameName(key.table.name, table.name) ? { ...key, table: { name } } : key;
  for (const other of others.filter((one) => one.foreignKeys.some((key) => follow(key) !== key))) {
    const target = other.name === table.name ? renamed : other;
    schemas.save(schema, "table", { ...target, foreignKeys: target.foreignKeys.map(follow) });
  }
}

/** The names that the server gives begin with the table's, so that no two of a schema are the same. */
function namedAfter<T extends { name: string }>(table: string, before: string, all: T[]): T[] {
  return all.map((one) => {
    const end = one.name.slice(before.length);
    const isGiven = one.name.startsWith(before) && /^_(chk|fk)_\d+$/.test(end);
    const isTaken = all.some((other) => other !== one && sameName(other.name, table + end));
    return isGiven && !isTaken ? { ...one, name: table + end } : one;
  });
}

/**
 * The names of keys begin with that of their table. SQLite has no statement for it, and would build them
 * anew, which takes long and holds off all who write.
 */
function renameParts(
  { connection }: ServerSession,
  alias: string,
  table: TableDefinition,
  renamed: TableDefinition,
): void {
  const { database } = connection;
  const [from, to] = [table.name, renamed.name];
  const file = `${alias}.sqlite_schema`;
  const keys = database
    .prepare(`SELECT name, sql FROM ${file} WHERE type = 'index' AND tbl_name = ? AND sql NOT NULL`)
    .all(from) as { name: string; sql: string }[];
  database.unsafeMode(true).pragma("writable_schema = on");
  try {
    const rename = database.prepare(
      `UPDATE ${file} SET name = ?, sql = ? WHERE type = 'index' AND name = ?`,
    );
    for (const { name, sql } of keys) {
      const renamed = to + name.slice(from.length);
      rename.run(
        renamed,
        sql.replace(quoteName(name), () => quoteName(renamed)),
        name,
      );
    }
    const constraint = database.prepare(
      `UPDATE ${file} SET sql = replace(sql, ?, ?) WHERE type = 'table' AND name = ?`,
    );
    const after = [...renamed.checks, ...renamed.foreignKeys];
    for (const [index, { name }] of [...table.checks, ...table.foreignKeys].entries()) {
      if (name === after[index].name) continue;
      const text = (name: string) => `CONSTRAINT ${quoteName(name)} `;
      constraint.run(text(name), text(after[index].name), from);
    }
    // What ANALYZE has found would be taken for that of the next table called so.
    const lists = database.prepare(`SELECT name FROM ${file} WHERE name LIKE 'sqlite_stat_'`);
    for (const list of lists.pluck().all()) {
      database.prepare(`DELETE FROM ${alias}.${list} WHERE tbl = ?`).run(from);
    }
  } finally {
    // SQLite reads the names again, and what follows changes the schema for the others.
    database.pragma("writable_schema = reset");
    database.unsafeMode(false);
  }
}
