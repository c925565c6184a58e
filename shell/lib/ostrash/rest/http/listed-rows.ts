import { writeJson } from "../../../../../protocol/exact-json";
import type { WorkingSession } from "../../sessions/working-session";
import { keyValues, listIn, nestedIn } from "./document-fields";
import type { DocumentPlan, Mention } from "./document-plan";
import { keyColumns, type Values } from "./mapping";
import type { PlannedRow } from "./planned-row";
import { type Document, documentsAt, type FoundDocument } from "./read-documents";
import { refused } from "./refusal";
import type { StoredReference, StoredTable } from "./stored-tables";

/** A row that a document has in a list. */
interface Listed {
  document: Document;
  owner: PlannedRow;
  held?: FoundDocument;
  /** Whether it comes from the list of another row. */
  isMoved?: boolean;
}

/** Rows that a document has no more in the lists of these owners. */
type Left = Map<PlannedRow, { held: FoundDocument; owner: PlannedRow }>;

/** The rows of lists: those that stay, come from another list, are new, or go. */
export async function listedRows(
  session: WorkingSession,
  plan: DocumentPlan,
  reference: StoredReference,
  mentions: Mention[],
): Promise<Mention[]> {
  const { isUnique, keys, table } = reference;
  // Part of a row's key can be that of the row around it, which the document need not repeat.
  const names = keyColumns(table)
    .map(({ column }) => column)
    .filter((column) => !isUnique && !keys.some(({ to }) => to === column));
  const isPrimary = (column: string) => table.primaryKey.includes(column);
  const nameOf = (fields: Document) => writeJson(keyValues(table, fields, names));
  const listed: Listed[] = [];
  const left: Left = new Map();
  for (const { document, held, row: owner } of mentions) {
    const before = held?.related.get(reference) ?? [];
    const leave = (one: FoundDocument) => left.set(plan.rowOf(table, one), { held: one, owner });
    if (!document) before.forEach(leave);
    const list = document && listIn(document, reference)?.map((one) => withNamedKeys(one, table));
    if (!list || owner.isRepeated([table.schema, table.table, keys, list])) continue;
    for (const { from, to } of keys) if (held && isPrimary(to)) owner.listKeys.add(from);
    const known = new Map(before.map((one) => [nameOf(one.fields), one]));
    if (known.size < before.length || (before.length > 0 && names.length === 0 && !isUnique)) {
      throw refused(table, "changed without a key");
    }
    for (const nested of list) {
      const name = nameOf(nested);
      listed.push({ document: nested, owner, held: known.get(name) });
      known.delete(name);
    }
    for (const one of known.values()) leave(one);
  }
  await findMoved(session, plan, reference, listed, left);
  const staying = listed.map(({ document, held, isMoved, owner }): Mention => {
    const row = held ? plan.rowOf(table, held) : plan.make(table);
    const link = keys.map(({ from, to }) => [to, owner.columnFor(from)] as const);
    for (const [column, value] of !held || isMoved ? link : []) {
      // Whoever has the list, a row stays its user's.
      if (column !== table.owner?.column) row.set(column, value);
    }
    if (!isUnique && table.allows.delete) row.isKept = true;
    const own = held && keyValues(table, document, names.filter(isPrimary));
    return { row, document, held, settled: { ...Object.fromEntries(link), ...own } };
  });
  const going = [...left].flatMap(([row, { held, owner }]): Mention[] => {
    // What belongs to a row that goes may stay behind, if the server lets it.
    if (!table.allows.delete && owner.isGone) return [];
    if (!table.allows.delete) throw refused(table, "deleted");
    if (!owner.isGone) plan.removed.push({ row, table });
    row.isGone = true;
    return [{ row, held }];
  });
  return [...staying, ...going];
}

/** What a row names can be part of its key, as in `{ zone: { id: 1 } }`, which need not be said twice. */
function withNamedKeys(document: Document, { columns, references }: StoredTable): Document {
  const fields: Document = {};
  for (const reference of references.filter(({ isBelow }) => !isBelow)) {
    const named = nestedIn(document, reference) ?? {};
    for (const { from, to } of reference.keys) {
      const own = columns.find(({ column, isKey }) => isKey && column === from);
      const other = reference.table.columns.find(({ column }) => column === to);
      const isSaid = other && Object.hasOwn(named, other.name) && named[other.name] !== null;
      if (own && isSaid) fields[own.name] = named[other.name];
    }
  }
  return { ...fields, ...document };
}

/** Finds out which rows that seem new have only left another list, or are written in other letters. */
async function findMoved(
  session: WorkingSession,
  plan: DocumentPlan,
  { keys, table }: StoredReference,
  listed: Listed[],
  left: Left,
): Promise<void> {
  const added = left.size > 0 ? listed.filter(({ held }) => !held) : [];
  const unique = keyColumns(table)
    .map(({ column }) => column)
    .filter((column) => table.stored.some(({ isUnique, name }) => isUnique && name === column));
  const wanted = added.map(({ document, owner }) => {
    const link = Object.fromEntries(keys.map(({ from, to }) => [to, owner.valueIn(from)]));
    const keyOf = (names: string[]): Values | undefined => {
      const own = names.filter((name) => !Object.hasOwn(link, name));
      const all = { ...link, ...keyValues(table, document, own) };
      const key = names.map((name) => [name, all[name] ?? null]);
      const isKnown = key.length > 0 && key.every(([, value]) => value !== null);
      return isKnown ? Object.fromEntries(key) : undefined;
    };
    // Documents need not show the primary key.
    return keyOf(table.primaryKey) ?? keyOf(unique);
  });
  const found = await documentsAt(session, { ...table, columns: [], references: [] }, wanted);
  for (const [index, one] of added.entries()) {
    const [same] = found[index].map((row) => plan.rowOf(table, row));
    const former = same && left.get(same);
    if (!former) continue;
    left.delete(same);
    one.held = former.held;
    if (former.owner === one.owner) continue;
    // One list loses it, and another one gets it.
    if (!table.allows.delete) throw refused(table, "deleted");
    if (!table.allows.insert) throw refused(table, "inserted");
    if (!table.allows.update) throw refused(table, "updated");
    one.isMoved = true;
  }
}
