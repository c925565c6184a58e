import { serverError } from "../errors";
import type { StatementOf } from "../reading/statement";
import type { ObjectName, Query } from "../reading/syntax";
import type { CreateTable } from "../reading/tables";
import { serverFailure } from "../session/failures";
import type { Run, ServerSession } from "../session/server-session";
import { isSystemSchema } from "../storage/schemas";
import { keyName, keyTexts, tableText } from "../storage/table-text";
import { rowNumberColumn } from "../translating/changes";
import { defaultOf, stored } from "../translating/column-values";
import { translateQuery } from "../translating/queries";
import { sameName } from "../translating/scope";
import { type FoundTable, quoteName, type Translation } from "../translating/translation";
import { isTextual } from "../types/column-type";
import type { ForeignKey, TableDefinition } from "../types/definitions";
import { emptyValue } from "../types/store";
import { type AlteredTable, alteredTable, newTable } from "./table-definition";
import { createTriggers, isAbout, renewTriggers, withoutTriggers } from "./triggers";

/** Checks the schema of a new or changed object and answers its name as it is written. */
export function schemaForChange(session: ServerSession, name: { schema?: string }): string {
  const schema = session.schemaOf(name);
  if (isSystemSchema(schema)) {
    throw serverError("accessDeniedToSchema", session.parts.account.user, "localhost", schema);
  }
  const row = session.connection.schemas.find(schema);
  if (!row) throw serverError("unknownSchema", schema);
  if (row.readOnly) throw serverError("readOnly", `READ ONLY option of schema ${schema}`);
  return row.name;
}

/** Runs changes of definitions and files together, and remembers the functions that they need. */
export function changeStructure(
  session: ServerSession,
  schema: string,
  work: (t: Translation) => void,
  /** The table that changes, for which others may still have a use. */
  table = "",
): void {
  const { connection } = session;
  session.endTransaction();
  const patience = Number(session.settings.get("", "lock_wait_timeout"));
  if (table) session.tableLocks.awaitAlone(schema, table, patience);
  // Another schema may have to make room, which SQLite allows only between transactions.
  connection.schemas.attach(schema);
  connection.natives.used.clear();
  const t = session.translation({ sql: "", parameters: [] }, true);
  t.currentSchema = schema;
  try {
    connection.attempt({ schema, object: table }, () =>
      connection.atomically(() => {
        work(t);
        connection.schemas.saveNatives(schema, connection.natives.used);
      }),
    );
  } catch (error) {
    throw serverFailure(error);
  }
}

export function createTable(session: ServerSession, node: CreateTable, run: Run): void {
  const schema = schemaForChange(session, node.table);
  session.rights.require(
    node.temporary ? "CREATE TEMPORARY TABLES" : "CREATE",
    schema,
    node.table.name,
  );
  const { schemas } = session.connection;
  const { name } = node.table;
  const isTaken = node.temporary
    ? session.temporaryTables.has(`${schema}.${name}`.toLowerCase())
    : schemas.file(schema).object("table", name) || schemas.file(schema).object("view", name);
  if (isTaken) {
    session.warnings.refuse(serverError("tableExists", name), node.ifNotExists);
    return;
  }
  const definition = node.like
    ? copyOf(session, node.like, name)
    : newTable(withColumnsOfQuery(session, node, run), schemas.find(schema)!);
  checkForeignKeys(session, schema, definition);
  if (node.temporary) {
    createTemporary(session, schema, definition);
  } else {
    changeStructure(session, schema, (t) => {
      build(session, t, schema, definition);
      schemas.save(schema, "table", definition);
    });
    startNumbersAt(session, schema, definition, node.options.autoIncrement);
    renewMentions(session, schema, name);
  }
  if (node.query) {
    try {
      fill(session, node, node.query, schema, run);
    } catch (error) {
      // Without its rows the table is not what was asked for.
      if (node.temporary) {
        dropTemporary(session, schema, definition);
      } else {
        dropTable(session, schema, definition);
      }
      throw error;
    }
  }
}

/** Gives a new table the rows of its query, which last as the table does. */
function fill(
  session: ServerSession,
  { table, duplicates, temporary }: CreateTable,
  query: Query,
  schema: string,
  run: Run,
): void {
  const { columns } = translateQuery(session.translation(run), query);
  session.perform(
    {
      kind: "insert",
      replace: duplicates === "REPLACE",
      ignore: duplicates === "IGNORE",
      table: { schema, name: table.name },
      columns: columns.map((column) => column.name),
      query,
    },
    run,
  );
  if (!temporary) session.endTransaction();
}

/** Triggers hold what they know of the tables they write to, and so follow each change of one. */
function renewMentions(session: ServerSession, schema: string, ...tables: string[]): void {
  const triggers = session.connection.schemas.file(schema).objects("trigger");
  for (const table of tables.filter((one) => triggers.some(isAbout(one)))) {
    changeStructure(session, schema, (t) => renewTriggers(session, t, schema, table));
  }
}

function createTemporary(
  session: ServerSession,
  schema: string,
  definition: TableDefinition,
): void {
  const t = session.translation({ sql: "", parameters: [] }, true);
  const table = `temp.${quoteName(`${schema}.${definition.name}`)}`;
  const text = tableText(t, { ...definition, foreignKeys: [] }, table);
  // After a rollback SQLite has a dropped one again.
  session.connection.database.exec(`DROP TABLE IF EXISTS ${table}; ${text}`);
  const key = `${schema}.${definition.name}`.toLowerCase();
  session.temporaryTables.set(key, { schema, definition, text });
}

/** CREATE TABLE … SELECT takes the columns of the query that it does not declare itself. */
function withColumnsOfQuery(session: ServerSession, node: CreateTable, run: Run): CreateTable {
  if (!node.query) return node;
  const { columns } = translateQuery(session.translation(run), node.query);
  const missing = columns.filter(
    (column) => !node.columns.some((one) => sameName(one.name, column.name)),
  );
  return {
    ...node,
    columns: [
      ...node.columns,
      ...missing.map(({ name, type = { name: "varchar", length: 1 } }) => ({
        name,
        type:
          isTextual(type) && type.length === undefined && type.name === "varchar"
            ? { name: "longtext" }
            : type,
        nullable: true,
        comment: "",
      })),
    ],
  };
}

function copyOf(session: ServerSession, like: ObjectName, name: string): TableDefinition {
  const found = session.translation({ sql: "", parameters: [] }).table(like);
  if (found.kind !== "table") throw serverError("notATable", found.schema, like.name, "BASE TABLE");
  return {
    ...structuredClone(found.definition),
    name,
    foreignKeys: [],
    vectorStore: undefined,
  };
}

/** Makes the table and its keys in the file. */
export function build(
  session: ServerSession,
  t: Translation,
  schema: string,
  definition: TableDefinition,
  name = definition.name,
): void {
  const alias = session.connection.schemas.attach(schema);
  const { database } = session.connection;
  database.exec(tableText(t, definition, `${alias}.${quoteName(name)}`));
  if (name === definition.name) {
    buildKeys(session, t, alias, definition);
  }
}

function buildKeys(
  session: ServerSession,
  t: Translation,
  alias: string,
  definition: TableDefinition,
): void {
  for (const text of keyTexts(t, definition, alias)) {
    session.connection.database.exec(text);
  }
}

function startNumbersAt(
  session: ServerSession,
  schema: string,
  definition: TableDefinition,
  start?: number,
): void {
  const counter = rowNumberColumn(definition);
  if (start === undefined || !counter?.autoIncrement) return;
  const { connection } = session;
  const alias = connection.schemas.attach(schema);
  const { name } = definition;
  connection.atomically(() => {
    connection.database.prepare(`DELETE FROM ${alias}.sqlite_sequence WHERE name = ?`).run(name);
    // No number comes twice, however low the counter is to begin.
    connection.database
      .prepare(
        `INSERT INTO ${alias}.sqlite_sequence (name, seq) ` +
          `SELECT ?, max(?, coalesce(max(${quoteName(counter.name)}), 0)) FROM ${alias}.${quoteName(name)}`,
      )
      .run(name, BigInt(start - 1));
  });
}

function checkForeignKeys(
  session: ServerSession,
  schema: string,
  definition: TableDefinition,
): void {
  const { schemas } = session.connection;
  for (const key of definition.foreignKeys) {
    if (key.table.schema && !sameName(key.table.schema, schema)) {
      throw serverError("notSupported", "foreign keys to another schema");
    }
    const target = sameName(key.table.name, definition.name)
      ? definition
      : schemas.file(schema).object("table", key.table.name);
    if (!target) {
      if (session.settings.get("", "foreign_key_checks")) {
        throw serverError("missingReferencedTable", key.table.name);
      }
      continue;
    }
    key.table = { name: target.name };
    if (!hasUniqueKey(target, key.referencedColumns))
      throw serverError("missingReferencedKey", key.name, target.name);
  }
}

export function alterTable(
  session: ServerSession,
  { table, alterations }: StatementOf<"alter table">,
): void {
  const schema = schemaForChange(session, table);
  session.rights.require("ALTER", schema, table.name);
  const found = session
    .translation({ sql: "", parameters: [] })
    .table({ schema, name: table.name });
  if (found.kind !== "table" || found.definition.temporary) {
    throw found.kind === "table"
      ? serverError("notSupported", "ALTER TABLE of a temporary table")
      : serverError("notATable", schema, table.name, "BASE TABLE");
  }
  const altered = alteredTable(found.definition, alterations);
  const renaming: StatementOf<"rename tables"> = {
    kind: "rename tables",
    pairs: altered.renamedTo ? [{ from: { schema, name: table.name }, to: altered.renamedTo }] : [],
  };
  checkRenaming(session, renaming);
  checkForeignKeys(session, schema, altered.definition);
  const children = changedChildren(session, schema, found.definition, altered);
  const alter = (t: Translation) => {
    if (keepsRows(t, found.definition, altered)) {
      replaceKeys(session, t, schema, found.definition, altered.definition);
    } else {
      rebuild(session, t, schema, found, altered);
    }
    session.connection.schemas.save(schema, "table", altered.definition);
    for (const { before, after } of children) {
      const child = session
        .translation({ sql: "", parameters: [] })
        .table({ schema, name: before.name }) as FoundTable & { kind: "table" };
      const formerNames = new Map(after.columns.map(({ name }) => [name, name]));
      rebuild(session, t, schema, child, { definition: after, formerNames });
      session.connection.schemas.save(schema, "table", after);
    }
  };
  withoutForeignKeys(session, () => changeStructure(session, schema, alter, found.definition.name));
  startNumbersAt(session, schema, altered.definition, altered.autoIncrement);
  renewMentions(session, schema, found.definition.name);
  renameTables(session, renaming);
}

/** Other tables whose foreign keys lead to columns that get new names; none may lose its target. */
function changedChildren(
  session: ServerSession,
  schema: string,
  old: TableDefinition,
  { definition, formerNames }: AlteredTable,
): { before: TableDefinition; after: TableDefinition }[] {
  const names = new Map([...formerNames].map(([name, former]) => [former.toLowerCase(), name]));
  const tables = session.connection.schemas.file(schema).objects("table");
  return tables.flatMap((before) => {
    if (sameName(before.name, old.name)) return [];
    const foreignKeys = before.foreignKeys.map((key) => {
      if (!sameName(key.table.name, old.name)) return key;
      const referencedColumns = key.referencedColumns.map((column) => {
        const name = names.get(column.toLowerCase());
        if (!name) throw serverError("neededColumn", column, key.name, before.name);
        return name;
      });
      if (!hasUniqueKey(definition, referencedColumns)) {
        const lost = old.keys.find((one) => !definition.keys.some(({ name }) => name === one.name));
        throw serverError("neededKey", lost?.name ?? "PRIMARY");
      }
      return { ...key, referencedColumns };
    });
    const isSame = JSON.stringify(foreignKeys) === JSON.stringify(before.foreignKeys);
    return isSame ? [] : [{ before, after: { ...before, foreignKeys } }];
  });
}

const hasUniqueKey = ({ keys }: TableDefinition, columns: string[]) =>
  keys.some(
    (key) =>
      key.unique &&
      key.parts.length === columns.length &&
      key.parts.every((part) => columns.some((column) => sameName(column, part.column ?? ""))),
  );

/** Whether every row is right as it stands: the file alone knows no lengths and no enums. */
function keepsRows(
  t: Translation,
  old: TableDefinition,
  { definition, formerNames }: AlteredTable,
): boolean {
  if (definition.columns.some(({ name }) => formerNames.get(name) !== name)) return false;
  const types = ({ columns }: TableDefinition) =>
    JSON.stringify(columns.map(({ name, type, nullable }) => [name, type, nullable]));
  return (
    types(old) === types(definition) && tableText(t, old, "t") === tableText(t, definition, "t")
  );
}

function replaceKeys(
  session: ServerSession,
  t: Translation,
  schema: string,
  old: TableDefinition,
  definition: TableDefinition,
): void {
  const alias = session.connection.schemas.attach(schema);
  if (keyTexts(t, old, alias).join() === keyTexts(t, definition, alias).join()) return;
  for (const key of old.keys) {
    session.connection.database.exec(
      `DROP INDEX IF EXISTS ${alias}.${quoteName(keyName(old.name, key.name))}`,
    );
  }
  buildKeys(session, t, alias, definition);
}

/** Whether the file itself remembers the last number. Counters beside the primary key follow the rows. */
const hasSequence = (definition: TableDefinition) =>
  rowNumberColumn(definition)?.autoIncrement === true;

/** Fills a new table with the old one's rows and puts it in its place. */
function rebuild(
  session: ServerSession,
  lasting: Translation,
  schema: string,
  old: FoundTable & { kind: "table" },
  { definition, formerNames }: AlteredTable,
): void {
  const { database, schemas } = session.connection;
  const alias = schemas.attach(schema);
  build(session, lasting, schema, definition, "~new");
  // The file has its list of counters since its first table that counts.
  const sequence = hasSequence(definition)
    ? database.prepare(`SELECT seq FROM ${alias}.sqlite_sequence WHERE name = ?`).pluck()
    : undefined;
  const number = hasSequence(old.definition) ? sequence?.get(old.definition.name) : undefined;

  const t = session.translation({ sql: "", parameters: [] });
  const columns = definition.columns.filter((column) => !column.generated);
  const values = columns.map((column) => {
    const former = formerNames.get(column.name);
    const before = old.definition.columns.find((one) => one.name === former);
    if (!before) {
      const added = column.autoIncrement
        ? { ...column, autoIncrement: false, nullable: true }
        : column;
      return added.nullable || added.default
        ? defaultOf(t, added, 1, false)
        : stored(t, { sql: "", constant: emptyValue(column.type) }, column, 1, false);
    }
    return stored(t, { sql: quoteName(before.name), type: before.type, column: true }, column, 1);
  });
  const names = columns.map((column) => quoteName(column.name)).join(", ");
  const sql = `INSERT INTO ${alias}."~new" (${names}) SELECT ${values.join(", ")} FROM ${old.sql}`;
  session.connection.change({ table: { ...old, definition }, sql }, t.bindings);
  database.exec(
    `DROP TABLE ${old.sql}; ALTER TABLE ${alias}."~new" RENAME TO ${quoteName(definition.name)}`,
  );
  if (number !== undefined) {
    database
      .prepare(`UPDATE ${alias}.sqlite_sequence SET seq = max(seq, ?) WHERE name = ?`)
      .run(number, definition.name);
  }
  buildKeys(session, lasting, alias, definition);
  createTriggers(session, lasting, schema, definition);
  if (definition.foreignKeys.length > old.definition.foreignKeys.length) {
    const wrong = database
      .prepare(`PRAGMA ${alias}.foreign_key_check(${quoteName(definition.name)})`)
      .all();
    if (wrong.length > 0) throw serverError("missingParent");
  }
}

/** SQLite checks references by name, so they survive a table that goes and comes back. */
function withoutForeignKeys(session: ServerSession, work: () => void): void {
  const { database } = session.connection;
  session.endTransaction();
  const before = database.pragma("foreign_keys", { simple: true });
  database.exec("PRAGMA foreign_keys = off; PRAGMA legacy_alter_table = on");
  try {
    work();
  } finally {
    database.exec(`PRAGMA foreign_keys = ${before}; PRAGMA legacy_alter_table = off`);
  }
}

/** Refuses the whole statement before its first table gets another name. */
function checkRenaming(session: ServerSession, { pairs }: StatementOf<"rename tables">): void {
  const names = new Map<string, boolean>();
  for (const { from, to } of pairs) {
    const schema = schemaForChange(session, from);
    session.rights.require("ALTER", schema, from.name);
    if (!sameName(schema, schemaForChange(session, { schema: to.schema ?? schema }))) {
      throw serverError("notSupported", "moving a table to another schema");
    }
    const file = session.connection.schemas.file(schema);
    const key = (name: string) => `${schema}.${name}`.toLowerCase();
    const isThere = (name: string) =>
      names.get(key(name)) ?? Boolean(file.object("table", name) || file.object("view", name));
    if (!isThere(from.name)) throw serverError("unknownTableName", schema, from.name);
    if (isThere(to.name) && !sameName(from.name, to.name))
      throw serverError("tableExists", to.name);
    names.set(key(from.name), false);
    names.set(key(to.name), true);
  }
}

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
      for (const key of table.keys) {
        database.exec(`DROP INDEX IF EXISTS ${alias}.${quoteName(keyName(table.name, key.name))}`);
      }
      // SQLite takes a name that differs in its case alone for the same.
      for (const [from, to] of [
        [table.name, "~new"],
        ["~new", name],
      ]) {
        database.exec(`ALTER TABLE ${alias}.${quoteName(from)} RENAME TO ${quoteName(to)}`);
      }
      buildKeys(session, t, alias, renamed);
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

export function dropTables(
  session: ServerSession,
  { names, ifExists, temporary }: StatementOf<"drop">,
): void {
  const keys = names.map((one) => `${session.schemaOf(one)}.${one.name}`.toLowerCase());
  const twice = names.find((_, index) => keys.indexOf(keys[index]) !== index);
  if (twice) throw serverError("notUniqueTable", twice.name);
  // Only once all names are right does the first table go.
  const drops = names.map((name) => dropOf(session, name, names, { ifExists, temporary }));
  for (const drop of drops) {
    drop?.();
  }
}

/** Checks whether a table may go, and answers what removes it. */
function dropOf(
  session: ServerSession,
  name: ObjectName,
  dropped: ObjectName[],
  { ifExists, temporary }: Pick<StatementOf<"drop">, "ifExists" | "temporary">,
): (() => void) | undefined {
  const schema = schemaForChange(session, name);
  const key = `${schema}.${name.name}`.toLowerCase();
  const own = session.temporaryTables.get(key);
  if (own) return () => dropTemporary(session, own.schema, own.definition);
  const file = session.connection.schemas.file(schema);
  const table = temporary ? undefined : file.object("table", name.name);
  if (!table) {
    session.warnings.refuse(serverError("unknownTable", `${schema}.${name.name}`), ifExists);
    return undefined;
  }
  session.rights.require("DROP", schema, table.name);
  if (session.settings.get("", "foreign_key_checks")) {
    for (const other of file.objects("table")) {
      const key = other.foreignKeys.find((one) => sameName(one.table.name, table.name));
      const goesToo = dropped.some((one) => sameName(one.name, other.name));
      if (key && !goesToo) throw serverError("referencedTable", table.name, key.name, other.name);
    }
  }
  return () => dropTable(session, schema, table);
}

function dropTemporary(session: ServerSession, schema: string, { name }: TableDefinition): void {
  const file = `${schema}.${name}`;
  session.connection.database.exec(`DROP TABLE IF EXISTS temp.${quoteName(file)}`);
  session.temporaryTables.delete(file.toLowerCase());
}

function dropTable(session: ServerSession, schema: string, table: TableDefinition): void {
  const { schemas, database } = session.connection;
  const triggers = schemas
    .file(schema)
    .objects("trigger")
    .filter((trigger) => sameName(trigger.table, table.name));
  withoutForeignKeys(session, () =>
    changeStructure(
      session,
      schema,
      () => {
        database.exec(`DROP TABLE ${schemas.attach(schema)}.${quoteName(table.name)}`);
        schemas.remove(schema, "table", table.name);
        for (const trigger of triggers) {
          schemas.remove(schema, "trigger", trigger.name);
        }
      },
      table.name,
    ),
  );
  renewMentions(session, schema, table.name);
}

export function truncate(session: ServerSession, { table }: StatementOf<"truncate">): void {
  if (sameName(session.schemaOf(table), "performance_schema")) {
    session.parts.statistics.reset(table.name.toLowerCase());
    return;
  }
  const schema = schemaForChange(session, table);
  session.rights.require("DROP", schema, table.name);
  const found = session
    .translation({ sql: "", parameters: [] })
    .table({ schema, name: table.name });
  if (found.kind !== "table") throw serverError("notATable", schema, table.name, "BASE TABLE");
  const { schemas, database } = session.connection;
  const child = schemas
    .file(schema)
    .objects("table")
    .find(
      (one) =>
        one.name !== found.definition.name &&
        one.foreignKeys.some((key) => sameName(key.table.name, found.definition.name)),
    );
  if (child && session.settings.get("", "foreign_key_checks")) throw serverError("hasReferences");
  changeStructure(
    session,
    schema,
    (t) => {
      const empty = () => database.exec(`DELETE FROM ${found.sql}`);
      if (found.definition.temporary) {
        empty();
      } else {
        withoutTriggers(session, t, schema, found.definition, empty);
      }
      if (hasSequence(found.definition) && !found.definition.temporary) {
        database
          .prepare(`DELETE FROM ${schemas.attach(schema)}.sqlite_sequence WHERE name = ?`)
          .run(found.definition.name);
      }
    },
    found.definition.name,
  );
}
