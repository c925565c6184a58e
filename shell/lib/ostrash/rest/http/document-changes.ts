import { isRecord } from "../../arguments";
import type { WorkingSession } from "../../sessions/working-session";
import { changesIn } from "./document-fields";
import type { DocumentPlan, Mention } from "./document-plan";
import { columnValue } from "./json-text";
import { listedRows } from "./listed-rows";
import { addedNames, fieldNames, nothingMerged } from "./mapping";
import { namedRows } from "./named-rows";
import type { Document, FoundDocument } from "./read-documents";
import { fixed, Refusal, refused } from "./refusal";
import type { StoredTable } from "./stored-tables";

/**
 * Compares a document with what the tables hold, and plans what it changes. A place that says what was read says
 * nothing. All places with the same mapping are compared at once, so that the rows that they name are read at once.
 */
export async function planChanges(
  session: WorkingSession,
  plan: DocumentPlan,
  table: StoredTable,
  mentions: Mention[],
): Promise<void> {
  const changing = mentions.flatMap((mention) => planFields(plan, table, mention));
  if (changing.length === 0) return;
  for (const reference of table.references.filter(({ isBelow }) => !isBelow)) {
    const named = await namedRows(session, plan, table, reference, changing);
    await planChanges(session, plan, reference.table, named);
  }
  for (const { row } of changing) if (!row.stored) plan.added.add(row);
  for (const reference of table.references.filter(({ isBelow }) => isBelow)) {
    const listed = await listedRows(session, plan, reference, changing);
    await planChanges(session, plan, reference.table, listed);
  }
}

/** Plans the values of a row's own columns. Answers the place with what it changes, if that is anything. */
function planFields(plan: DocumentPlan, table: StoredTable, mention: Mention): Mention[] {
  const { document, held, row, settled = {} } = mention;
  if (!document) return [mention];
  const sent = Object.entries(document).filter(([name]) => !addedNames.includes(name));
  const changes = changesIn(Object.fromEntries(sent), held?.fields ?? nothingMerged(table));
  const names = Object.keys(changes);
  if (held) keepLists(plan, table, document, held, names);
  if (held && names.length === 0) return [];
  if (held && !table.allows.update) throw refused(table, "updated");
  const known = fieldNames(table);
  const unknown = names.find((name) => !known.includes(name));
  if (unknown !== undefined) throw new Refusal(400, `There is no field "${unknown}".`);
  for (const { column, datatype, isKey, name, noUpdate } of table.columns) {
    if (!Object.hasOwn(changes, name)) continue;
    const value = columnValue(changes[name], datatype);
    const isSettled = Object.hasOwn(settled, column);
    if (isSettled && (!held || row.isSame(column, settled[column], value))) continue;
    // The server gives it.
    if (!held && isKey && value === null) continue;
    const isFixed = isSettled || noUpdate || table.primaryKey.includes(column);
    if (held && isFixed) throw fixed(name);
    if (column !== table.owner?.column) row.set(column, value);
  }
  for (const { name, reducedTo } of held ? table.references : []) {
    if (reducedTo && Object.hasOwn(changes, name)) throw fixed(name);
  }
  return [{ ...mention, document: changes }];
}

/** What a document says again of lists keeps their rows, whatever other places say of these. */
function keepLists(
  plan: DocumentPlan,
  { references }: StoredTable,
  document: Document,
  held: FoundDocument,
  changed: string[] = [],
): void {
  for (const reference of references) {
    const { isList, isMerged, name, table } = reference;
    if (!isMerged && (!Object.hasOwn(document, name) || changed.includes(name))) continue;
    const places = [isMerged ? document : document[name]].flat();
    for (const [index, row] of (held.related.get(reference) ?? []).entries()) {
      const place = places[index];
      if (isList && table.allows.delete) plan.rowOf(table, row).isKept = true;
      if (isRecord(place)) keepLists(plan, table, place, row, isMerged ? changed : []);
    }
  }
}
