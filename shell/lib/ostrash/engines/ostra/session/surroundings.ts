import { serverError } from "../errors";
import { type FoundTable, isTemporary, quoteName, type Surroundings } from "../pieces/translation";
import { isSystemSchema, type ObjectName, tableKey } from "../types/names";
import { clockText, movedStamp } from "../types/temporal";
import type { ServerSession } from "./server-session";
import { rightsOf } from "./table-rights";

/** What a statement of the session finds around it while it is translated. */
export function surroundingsOf(session: ServerSession): Surroundings {
  const { connection, home, settings, statementTime, variables, zone } = session;
  const { mode, strict } = settings;
  const utcNow = clockText(statementTime, "Z");
  return {
    zone,
    home,
    currentSchema: session.currentSchema,
    table: (name, current) => findTable(session, name, current),
    requireSeen: (table, current, privilege, definer) => {
      const { name } = table;
      const schema = session.schemaOf(table, current);
      const isOwn = !definer && session.temporaryTables.has(tableKey(schema, name));
      const rights = rightsOf(session, definer);
      if (isOwn || isSystemSchema(schema) || rights.sees("table", schema, name)) return;
      const { user, host } = rights.account;
      throw serverError("commandDenied", privilege, user, host, name);
    },
    knownPart: (table, definer) => {
      const { definition, schema } = table;
      if (isTemporary(table) || isSystemSchema(schema)) return undefined;
      return rightsOf(session, definer).knownPart(schema, definition.name);
    },
    triggers: (schema) =>
      isSystemSchema(schema) ? [] : connection.schemas.file(schema).objects("trigger"),
    nativeFunction: (name) => connection.natives.use(name),
    storedFunction: (name, schema, user) => session.functions.find(name, schema, user),
    setting: (scope, name) => variables.setting(scope, name),
    variable: (name) => variables.user.get(name) ?? { value: null },
    valueOf: (sql, bindings) => connection.valueOf(sql, bindings),
    local: (name) => variables.findLocal(name),
    parse: session.parse,
    now: clockText(statementTime, zone),
    utcNow,
    stampNow: movedStamp(utcNow, "Z", home),
    strict,
    onlyFullGroups: mode.includes("ONLY_FULL_GROUP_BY"),
    noZeroDates: strict && mode.includes("NO_ZERO_DATE"),
    noZeroDivisors: strict && mode.includes("ERROR_FOR_DIVISION_BY_ZERO"),
    zeroIsNumber: mode.includes("NO_AUTO_VALUE_ON_ZERO"),
    warn: session.warnings.add,
  };
}

/**
 * The connection of a function that a query calls would see neither what the transaction has changed nor the
 * caller's own tables.
 */
export function requireShared(session: ServerSession, schema: string, table: string): void {
  for (let { caller } = session; caller; { caller } = caller) {
    const { changed, written } = caller.connection;
    const alike = caller.isInTrigger ? undefined : caller.changing;
    const isBehind = (one: string) => changed.has(one) && one !== alike;
    if (written.has(schema) && sources(session, schema, table).some(isBehind)) {
      throw serverError(
        "notSupported",
        "functions that read tables after changes in the same transaction",
      );
    }
    if (!caller.isInTrigger && caller.temporaryTables.has(tableKey(schema, table))) {
      throw serverError("notSupported", "functions that read temporary tables in a query");
    }
  }
}

/** A table and those whose changes come to it through foreign keys. */
function sources(
  session: ServerSession,
  schema: string,
  table: string,
  all: string[] = [],
): string[] {
  const key = tableKey(schema, table);
  if (all.includes(key)) return all;
  all.push(key);
  // The callers' own connections are busy with their queries.
  const found = session.connection.schemas.file(schema).object("table", table);
  for (const { onDelete, onUpdate, table } of found?.foreignKeys ?? []) {
    if (/CASCADE|SET/.test(onDelete + onUpdate)) sources(session, schema, table.name, all);
  }
  return all;
}

function findTable(session: ServerSession, name: ObjectName, current: string): FoundTable {
  const { connection, isInTrigger, systemTables, temporaryTables } = session;
  const schema = session.schemaOf(name, current);
  const key = tableKey(schema, name.name);
  requireShared(session, schema, name.name);
  // Whoever writes must not get what a trigger tells others.
  const temporary = isInTrigger ? undefined : temporaryTables.get(key);
  if (temporary) {
    const file = `${temporary.schema}.${temporary.definition.name}`;
    const sql = `temp.${quoteName(file)}`;
    const { database } = connection;
    // A rollback takes the rows only, while SQLite undoes the table as well.
    const isThere = database.prepare("SELECT 1 FROM temp.sqlite_master WHERE name = ?").get(file);
    if (!isThere) database.exec(temporary.text);
    return { kind: "table", schema: temporary.schema, sql, definition: temporary.definition };
  }
  if (isSystemSchema(schema)) return systemTables.find(schema.toLowerCase(), name.name);
  const { schemas } = connection;
  const file = schemas.file(schema);
  const table = file.object("table", name.name);
  const known = schemas.find(schema)!.name;
  if (table) {
    const sql = `${schemas.attach(schema)}.${quoteName(table.name)}`;
    return { kind: "table", schema: known, sql, definition: table };
  }
  const view = file.object("view", name.name);
  if (!view) throw serverError("unknownTableName", schema, name.name);
  return { kind: "view", schema: known, definition: view };
}
