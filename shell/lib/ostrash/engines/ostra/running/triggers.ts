import { serverError } from "../errors";
import { mentionsOf } from "../reading/mentions";
import { readProgramStatement } from "../reading/programs";
import type { Statement } from "../reading/statement";
import type { ServerSession } from "../session/server-session";
import type { TableDefinition, TriggerDefinition } from "../types/definitions";
import { findNamed } from "../types/names";

/** What functions and triggers may do, beside the steps of programs. */
export const inFunctions = new Set<Statement["kind"]>([
  "query",
  "insert",
  "update",
  "delete",
  "do",
  "set",
  "call",
  "program",
]);

/** Refuses what a trigger can never do. */
export function checkTrigger(
  session: ServerSession,
  table: TableDefinition,
  { body, event, timing }: TriggerDefinition,
): void {
  const mentions = mentionsOf(session.parse(body, readProgramStatement));
  const { seen, set } = mentions;
  for (const name of [...seen, ...set]) {
    const row = name.slice(0, "new".length);
    const column = name.slice("new.".length);
    const isThere = row === (event === "INSERT" ? "new" : "old") || event === "UPDATE";
    if (!isThere) throw serverError("noRowInTrigger", row.toUpperCase(), event);
    const found = findNamed(table.columns, column);
    if (!found) throw serverError("unknownColumn", column, row.toUpperCase());
    if (!set.has(name)) continue;
    if (row === "old") throw serverError("rowFixed", "OLD", "");
    if (timing === "AFTER") throw serverError("rowFixed", "NEW", "after ");
    if (found.generated) throw serverError("generatedColumn", found.name, table.name);
  }
  if (mentions.answers) throw serverError("answerInTrigger");
  if ([...mentions.statements].some((kind) => !inFunctions.has(kind))) {
    throw serverError("commitInTrigger");
  }
}
