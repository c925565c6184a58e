import type { LockTarget } from "../session/connection";
import type { ServerSession } from "../session/server-session";
import { nameKey, sameName } from "../translating/scope";
import type { TouchedTable, Translation } from "../translating/translation";
import type { ForeignKey } from "../types/definitions";
import { touchedBy, triggersAt } from "./triggers";

type Written = TouchedTable["written"];

/** Tables that a statement changes without naming them, through triggers and foreign keys. */
export function reachedTables(session: ServerSession, t: Translation): LockTarget[] {
  const reached = new Map<string, LockTarget>();
  const isNew = (schema: string, object: string, written: Written) => {
    const key = nameKey([schema, object, ...written.keys()].join("."));
    if (reached.has(key)) return false;
    reached.set(key, { schema, object });
    return true;
  };
  const followKeys = (schema: string, parent: string, written: Written) => {
    for (const { name, foreignKeys } of session.connection.schemas.file(schema).objects("table")) {
      for (const key of foreignKeys) {
        const change = sameName(key.table.name, parent) && followed(key, written);
        if (change && isNew(schema, name, change)) followKeys(schema, name, change);
      }
    }
  };
  const followAll = ({ tables }: Translation) => {
    for (const { table, written } of tables.values()) {
      const { definition, schema } = table;
      const isLasting = table.kind === "table" && !table.definition.temporary;
      if (!isLasting || written.size === 0 || !isNew(schema, definition.name, written)) continue;
      followKeys(schema, definition.name, written);
      for (const trigger of triggersAt(session, schema, definition.name, written)) {
        followAll(touchedBy(session, schema, table.definition, trigger));
      }
    }
  };
  followAll(t);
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
