import type { WorkingSession } from "../../sessions/working-session";
import { changesIn, isEmpty, keyValues, nestedIn } from "./document-fields";
import type { DocumentPlan, Mention } from "./document-plan";
import { keyColumns, linkOf, type Values } from "./mapping";
import type { PlannedRow } from "./planned-row";
import { type Document, documentsAt, type FoundDocument } from "./read-documents";
import { checkOne, Refusal, refused } from "./refusal";
import type { StoredReference, StoredTable } from "./stored-tables";

/** What a place says of a row that its own row names. */
interface Naming {
  mention: Mention;
  document: Document;
  /** Which row that is. None for a new one. */
  key?: Values;
  /** The row as it was read, where it is the same as before. */
  held?: FoundDocument;
  /** Whether a column beside the document names it already. */
  isBeside: boolean;
  /** The row that the document changes by its own key, whatever stands beside it. */
  meant?: FoundDocument;
}

/** The rows that places name by a reference: the former ones, others that are there, or new ones. */
export async function namedRows(
  session: WorkingSession,
  plan: DocumentPlan,
  { columns }: StoredTable,
  reference: StoredReference,
  mentions: Mention[],
): Promise<Mention[]> {
  const { keys, shared, table } = reference;
  const stays = keys.filter(({ from }) => shared.includes(from));
  const naming = mentions.flatMap((mention): Naming[] => {
    const { document = {}, held, row, settled = {} } = mention;
    const former = held?.related.get(reference)?.[0];
    const changed = columns.filter(({ name }) => Object.hasOwn(document, name));
    // That a new row belongs to a tenant names none of his others yet.
    const isBeside = changed.some(
      ({ column }) =>
        !Object.hasOwn(settled, column) &&
        keys.some(({ from }) => from === column && (held || !shared.includes(from))),
    );
    const nested = nestedIn(document, reference);
    if (nested === null && !isBeside) bind(plan, reference, mention);
    if (!nested) return [];
    // What is still said of the former row says nothing of another one.
    const changes = changesIn(nested, former?.fields);
    const link = linkOf(reference, (column) =>
      held && !isBeside ? held.stored[column] : row.valueIn(column),
    );
    if (isBeside && !link) {
      if (isEmpty(changes)) return [];
      throw namesTwo(table);
    }
    const own = otherKey(reference, { ...former?.fields, ...changes }, changes);
    // Documents need not show what stays.
    const whole = own && { ...linkOf({ keys: stays }, (column) => row.valueIn(column)), ...own };
    const other = isBeside ? link : whole;
    const key = other ?? link;
    // The new row of a list belongs to the one around it, which may be new, too.
    const isOwner = keys.some(({ from }) => Object.hasOwn(settled, from) && !shared.includes(from));
    if (!key && isOwner) return [];
    const isMeant = isBeside && !own && otherKey(reference, nested, nested) !== undefined;
    const meant = isMeant && Object.keys(changes).length > 0 ? former : undefined;
    const same = other ? undefined : former;
    return [{ mention, document: changes, key, held: same, isBeside, meant }];
  });
  const wanted = naming.map(({ held, key }) => (held ? undefined : key));
  const found = await documentsAt(session, table, wanted);
  return naming.map((one, index) => {
    const { document, isBeside, key, meant, mention } = one;
    const held = one.held ?? found[index][0];
    checkOne(table, found[index].length);
    const made = key && !held ? plan.newRowWith(table, key) : undefined;
    if (key && !held && !made) throw new Refusal(400, `There is no such row in ${table.table}.`);
    // A new tenant may get his own key only when he is written.
    const { values, stored } = mention.row;
    const stay = linkOf({ keys: stays }, (column) => values[column] ?? stored?.[column]);
    const row = held ? plan.rowOf(table, held) : (made ?? plan.make(table, stay));
    if (meant && plan.rowOf(table, meant) !== row) throw namesTwo(table);
    if (!one.held) row.isKept = true;
    if (!isBeside && !one.held) bind(plan, reference, mention, row);
    return { row, document, held, settled: key };
  });
}

const namesTwo = ({ table }: StoredTable) =>
  new Refusal(400, `The document names two rows of ${table}.`);

/** The key of another row than before: the columns that lead to it, or its own ones, if any of them has changed. */
function otherKey(
  { keys, table }: StoredReference,
  document: Document,
  changes: Document,
): Values | undefined {
  const changed = table.columns.filter(({ name }) => Object.hasOwn(changes, name));
  return [keys.map(({ to }) => to), keyColumns(table).map(({ column }) => column)]
    .filter((names) => changed.some(({ column }) => names.includes(column)))
    .map((names) => keyValues(table, document, names))
    .find((key) => key !== undefined);
}

/** Lets the row of a place name another one than before, or none. */
function bind(
  plan: DocumentPlan,
  reference: StoredReference,
  { held, row, settled = {} }: Mention,
  named?: PlannedRow,
): void {
  const former = held?.related.get(reference)?.[0];
  if (held && named === (former && plan.rowOf(reference.table, former))) return;
  for (const { from, to } of reference.keys) {
    if (!named && reference.shared.includes(from)) continue;
    const value = named?.columnFor(to) ?? null;
    if (!Object.hasOwn(settled, from)) row.set(from, value);
    else if (held && !row.isSame(from, settled[from], value)) {
      throw refused(row.table, "given another key");
    }
  }
}
