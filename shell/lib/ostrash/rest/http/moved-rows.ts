import { writeJson } from "../../../../../protocol/exact-json";
import { keyValues, listIn } from "./document-fields";
import { type DocumentRows, refused } from "./document-rows";
import { keyColumns, type MappedReference, type MappedTable, type Values } from "./mapping";
import type { Document } from "./read-documents";

/** A row of a list as a document wants it, and as it is. */
export interface ListedRow {
  nested: Document;
  /** What binds it to the row that the list belongs to. */
  link: Values;
  key?: Values;
  known?: Document;
  /** The key in the letters and digits of the table. */
  heldKey?: Values;
  /** Whether it comes from another list. */
  isMoved?: boolean;
}

/** A row that its list does not name any more. */
export interface LeftRow {
  key: Values;
  fields: Document;
}

/** Finds rows that a document takes from one list to another: they stay, with all that no document shows. */
export class MovedRows {
  /** Rows that go with the one that they belong to. */
  private readonly lost = new Set<string>();

  constructor(private readonly rows: DocumentRows) {}

  /** Marks them among those that are wanted. Answers the rows that have really gone. */
  async take(reference: MappedReference, wanted: ListedRow[], left: LeftRow[]): Promise<LeftRow[]> {
    const { table } = reference;
    const added = wanted.filter(({ known }) => !known);
    if (added.length === 0 || left.length + this.lost.size === 0) return left;
    const keyOf = await this.ownKey(reference);
    const former = new Map(left.map((one) => [nameOf(table, keyOf(one.fields)), one]));
    const moved = new Set<LeftRow>();
    for (const one of added) {
      const key = keyOf(one.nested);
      if (!key) continue;
      if (this.lost.has(nameOf(table, key))) throw refused(table, "both kept and left out");
      const found = former.get(nameOf(table, key));
      if (!found || moved.has(found)) continue;
      // One list loses it, and another one gets it.
      if (!table.allows.delete) throw refused(table, "deleted");
      if (!table.allows.insert) throw refused(table, "inserted");
      if (!table.allows.update) throw refused(table, "updated");
      moved.add(found);
      // Whoever has the list, a row stays its user's.
      const { [table.owner?.column ?? ""]: _, ...link } = one.link;
      Object.assign(one, { link, key, heldKey: key, known: found.fields, isMoved: true });
    }
    return left.filter((one) => !moved.has(one));
  }

  /** Of rows that go, the lists that are emptied before: these documents take rows out of them. */
  async emptied(
    { references }: MappedTable,
    documents: Document[],
    gone: LeftRow[],
  ): Promise<Map<LeftRow, Document>> {
    const emptied = new Map<LeftRow, Document>();
    for (const reference of gone.length > 0 ? references : []) {
      const kept = new Set(await this.listed(reference, documents));
      for (const one of gone) {
        const own = await this.listed(reference, [one.fields]);
        if (own.some((name) => kept.has(name))) {
          emptied.set(one, { ...emptied.get(one), [reference.name]: [] });
        } else for (const name of own) this.lost.add(name);
      }
    }
    return emptied;
  }

  /** All rows in a list of documents, and in the lists of these rows. */
  private async listed(reference: MappedReference, documents: Document[]): Promise<string[]> {
    const { isList, table } = reference;
    const list = isList ? documents.flatMap((one) => listIn(one, reference) ?? []) : [];
    if (list.length === 0) return [];
    const keyOf = await this.ownKey(reference);
    const keys = list.map(keyOf).filter((key) => key !== undefined);
    const found = [keys.map((key) => nameOf(table, key))];
    for (const below of table.references) found.push(await this.listed(below, list));
    return found.flat();
  }

  /** What tells a row from all others of its table, whatever list it is in. None where its list counts, too. */
  private async ownKey({ isUnique, keys, table }: MappedReference) {
    const names = keyColumns(table)
      .map(({ column }) => column)
      .filter((column) => !keys.some(({ to }) => to === column));
    const unique = isUnique ? [] : await this.rows.uniqueKeysOf(table);
    const isWhole = unique.some((key) => key.every((name) => names.includes(name)));
    return (fields: Document) => (isWhole ? keyValues(table, fields, names) : undefined);
  }
}

const nameOf = ({ schema, table }: MappedTable, key?: Values) => writeJson([schema, table, key]);
