import { serverError } from "../../errors";
import { quoteName } from "../../pieces/translation";
import type { StatementOf } from "../../reading/statement";
import type { LockTarget } from "../../session/connection";
import type { ServerSession } from "../../session/server-session";
import type { TableDefinition } from "../../types/definitions";
import { type ObjectName, sameName, tableKey } from "../../types/names";
import { changeStructure, changeTogether, schemaForChange } from "../structure";
import { hasSequence, withoutForeignKeys } from "./build";

export function dropTables(
  session: ServerSession,
  { names, ifExists, temporary }: StatementOf<"drop">,
): void {
  const keys = names.map((one) => tableKey(session.schemaOf(one), one.name));
  const twice = names.find((_, index) => keys.indexOf(keys[index]) !== index);
  if (twice) throw serverError("notUniqueTable", twice.name);
  // Only once all names are right does the first table go.
  const drops = names.flatMap((name) => dropOf(session, name, names, { ifExists, temporary }));
  const dropAll = () => {
    for (const { drop } of drops) drop();
  };
  const targets = drops.flatMap(({ target = [] }) => target);
  if (targets.length === 0) dropAll();
  else withoutForeignKeys(session, () => changeTogether(session, targets, dropAll));
}

/** Checks whether a table may go, and answers what removes it; temporary ones are in nobody's way. */
function dropOf(
  session: ServerSession,
  name: ObjectName,
  dropped: ObjectName[],
  { ifExists, temporary }: Pick<StatementOf<"drop">, "ifExists" | "temporary">,
): { target?: LockTarget; drop: () => void }[] {
  const schema = schemaForChange(session, name);
  const key = tableKey(schema, name.name);
  const own = session.temporaryTables.get(key);
  if (own) return [{ drop: () => dropTemporary(session, own.schema, own.definition) }];
  const file = session.connection.schemas.file(schema);
  const table = temporary ? undefined : file.object("table", name.name);
  if (!table) {
    session.warnings.refuse(serverError("unknownTable", `${schema}.${name.name}`), ifExists);
    return [];
  }
  if (session.settings.get("", "foreign_key_checks")) {
    for (const other of file.referringTables()) {
      const key = other.foreignKeys.find((one) => sameName(one.table.name, table.name));
      const goesToo = dropped.some((one) => sameName(one.name, other.name));
      if (key && !goesToo) throw serverError("referencedTable", table.name, key.name, other.name);
    }
  }
  const target = { schema, object: table.name };
  return [{ target, drop: () => dropTable(session, schema, table) }];
}

export function dropTemporary(
  session: ServerSession,
  schema: string,
  { name }: TableDefinition,
): void {
  session.connection.database.exec(`DROP TABLE IF EXISTS temp.${quoteName(`${schema}.${name}`)}`);
  session.temporaryTables.delete(tableKey(schema, name));
}

function dropTable(session: ServerSession, schema: string, table: TableDefinition): void {
  const { schemas, database } = session.connection;
  const triggers = schemas.file(schema).objects("trigger");
  database.exec(`DROP TABLE ${schemas.attach(schema)}.${quoteName(table.name)}`);
  schemas.remove(schema, "table", table.name);
  for (const trigger of triggers.filter((one) => sameName(one.table, table.name))) {
    schemas.remove(schema, "trigger", trigger.name);
  }
}

export function truncate(session: ServerSession, { table }: StatementOf<"truncate">): void {
  if (sameName(session.schemaOf(table), "performance_schema")) {
    session.parts.statistics.reset(table.name.toLowerCase());
    return;
  }
  const schema = schemaForChange(session, table);
  const found = session.translation().table({ schema, name: table.name });
  if (found.kind !== "table") throw serverError("notATable", schema, table.name, "BASE TABLE");
  const { schemas, database } = session.connection;
  const child = schemas
    .file(schema)
    .referringTables()
    .find(
      (one) =>
        one.name !== found.definition.name &&
        one.foreignKeys.some((key) => sameName(key.table.name, found.definition.name)),
    );
  if (child && session.settings.get("", "foreign_key_checks")) throw serverError("hasReferences");
  changeStructure(
    session,
    schema,
    () => {
      database.exec(`DELETE FROM ${found.sql}`);
      if (hasSequence(found.definition) && !found.definition.temporary) {
        database
          .prepare(`DELETE FROM ${schemas.attach(schema)}.sqlite_sequence WHERE name = ?`)
          .run(found.definition.name);
      }
    },
    found.definition.name,
  );
}
