import { isTemporary, type Translation } from "../pieces/translation";
import { mentionsOf } from "../reading/mentions";
import { readProgramStatement } from "../reading/programs";
import { triggersOf } from "../translating/triggers";
import type { TriggerDefinition } from "../types/definitions";
import { isSystemSchema } from "../types/names";
import { accountTable } from "./rights";
import type { ServerSession } from "./server-session";

/** Those of the session, or below a view, function or trigger those of its definer. */
export const rightsOf = ({ rights }: ServerSession, definer?: string) =>
  definer ? rights.of(definer) : rights;

/** Refuses to touch what is closed to whoever's rights count there: below a view its definer's. */
export function requireTables(session: ServerSession, t: Translation): void {
  for (const { definer, read, table, written } of t.tables.values()) {
    const { definition, schema } = table;
    // Of the server's own tables only those of its accounts are not open to all.
    if (isTemporary(table) || (isSystemSchema(schema) && schema !== accountTable.schema)) continue;
    const rights = rightsOf(session, definer);
    const place = { schema, object: definition.name };
    if (read.size > 0 || written.size === 0) {
      rights.meet({ any: ["SELECT"], columns: read, ...place });
    }
    for (const [privilege, columns] of written) {
      rights.meet({ any: [privilege], columns, ...place });
    }
    const events = [...written.keys()] as TriggerDefinition["event"][];
    for (const trigger of triggersOf(t, table, ...events)) {
      requireTrigger(session, schema, definition.name, trigger);
    }
  }
}

/** Locked rows hold off all writers of their schema, so only those may lock them who may write there. */
export function requireWriter(session: ServerSession, { tables }: Translation): void {
  const any = ["UPDATE", "DELETE", "INSERT", "LOCK TABLES"];
  const needs = [...tables.values()]
    .filter(({ table }) => !isSystemSchema(table.schema))
    .map(({ definer, table: { definition, schema } }) => ({
      rights: rightsOf(session, definer),
      need: { any, columns: [], schema, object: definition.name },
    }));
  const [first] = needs;
  if (!needs.some(({ need, rights }) => rights.holds(need))) first?.rights.meet(first.need);
}

/** A trigger sees no more of a row than the one who has written it may see now. */
export function requireTrigger(
  session: ServerSession,
  schema: string,
  table: string,
  { body, definer }: TriggerDefinition,
): void {
  const rights = session.rights.of(definer);
  const place = { schema, object: table };
  rights.meet({ any: ["TRIGGER"], ...place });
  const { seen } = mentionsOf(session.parse(body, readProgramStatement));
  const columns = [...seen].map((name) => name.slice("new.".length));
  if (columns.length > 0) rights.meet({ any: ["SELECT"], columns, ...place });
}

/** Whoever writes a trigger is told at once of tables that are closed or missing. */
export function requireWritten(
  session: ServerSession,
  schema: string,
  { body, definer }: TriggerDefinition,
): void {
  const { around } = session.translation();
  for (const { columns, table } of mentionsOf(around.parse(body, readProgramStatement)).written) {
    for (const privilege of columns.keys()) {
      around.requireSeen(table, schema, privilege, definer);
    }
  }
}
