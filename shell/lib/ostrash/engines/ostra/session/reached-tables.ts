import type { TouchedTable, Translation } from "../pieces/translation";
import { mentionsOf } from "../reading/mentions";
import { readProgramStatement } from "../reading/programs";
import { triggersOf } from "../translating/triggers";
import type {
  ForeignKey,
  StoredText,
  TableDefinition,
  TriggerDefinition,
} from "../types/definitions";
import { isSystemSchema, nameKey, sameName } from "../types/names";
import type { LockTarget } from "./connection";
import type { ServerSession } from "./server-session";

type Written = TouchedTable["written"];

/** Tables that a statement changes without naming them, through triggers and foreign keys. */
export function reachedTables(session: ServerSession, t: Translation): LockTarget[] {
  const reached = new Map<string, LockTarget>();
  const programs = new Set<StoredText>();
  const { schemas } = session.connection;
  const fileOf = (schema: string) =>
    isSystemSchema(schema) || !schemas.find(schema) ? undefined : schemas.file(schema);
  const isNew = (schema: string, object: string, written: Written) => {
    const key = nameKey([schema, object, ...written.keys()].join("."));
    if (reached.has(key)) return false;
    reached.set(key, { schema, object });
    return true;
  };
  const followKeys = (schema: string, parent: string, written: Written) => {
    for (const { name, foreignKeys } of schemas.file(schema).referringTables()) {
      for (const key of foreignKeys) {
        const change = sameName(key.table.name, parent) && followed(key, written);
        if (change && isNew(schema, name, change)) followKeys(schema, name, change);
      }
    }
  };
  const followProgram = (home: string, body: StoredText) => {
    if (programs.has(body)) return;
    programs.add(body);
    const { called, written } = mentionsOf(t.around.parse(body, readProgramStatement));
    for (const { columns, table } of written) {
      const schema = table.schema ?? home;
      const definition = fileOf(schema)?.object("table", table.name);
      if (definition) follow(schema, definition, columns);
    }
    for (const { name, schema = home } of called) {
      const procedure = fileOf(schema)?.object("procedure", name);
      if (procedure) followProgram(schema, procedure.body);
    }
  };
  const follow = (schema: string, definition: TableDefinition, written: Written) => {
    if (!isNew(schema, definition.name, written)) return;
    followKeys(schema, definition.name, written);
    const events = [...written.keys()] as TriggerDefinition["event"][];
    const table = { kind: "table" as const, schema, sql: "", definition };
    for (const { body } of triggersOf(t, table, ...events)) followProgram(schema, body);
  };
  for (const { table, written } of t.tables.values()) {
    if (table.kind === "view" || table.definition.temporary || written.size === 0) continue;
    follow(table.schema, table.definition, written);
  }
  return [...reached.values()];
}

/** What a foreign key does to its own table when the rows that it refers to change. */
function followed(key: ForeignKey, written: Written): Written | undefined {
  const changes = (rule: string) => rule === "CASCADE" || rule.startsWith("SET");
  const updated = [...(written.get("UPDATE") ?? [])];
  if (written.has("DELETE") && changes(key.onDelete)) {
    return new Map([[key.onDelete === "CASCADE" ? "DELETE" : "UPDATE", new Set(key.columns)]]);
  }
  const isMoved = key.referencedColumns.some((one) => updated.some((name) => sameName(name, one)));
  return isMoved && changes(key.onUpdate) ? new Map([["UPDATE", new Set(key.columns)]]) : undefined;
}
