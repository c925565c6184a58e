import { writeJson } from "../../../../../protocol/exact-json";
import { quoted } from "../../../../../protocol/quoted-names";
import { isRecord } from "../../arguments";
import { changeRows } from "../../sessions/query-rows";
import type { WorkingSession } from "../../sessions/working-session";
import { ChangedRows } from "./changed-rows";
import {
  checkFixedFields,
  checkKey,
  isEmpty,
  keyValues,
  listIn,
  nestedIn,
  plainChanges,
  withoutFormer,
} from "./document-fields";
import { checkOne, DocumentRows, linkIn, refused, toItself } from "./document-rows";
import { type Condition, join, ownerId, ownRows, withValues } from "./filter";
import { columnValue, isSame, withoutNullMarks } from "./json-text";
import {
  addedNames,
  fieldNames,
  keyColumns,
  leadsTo,
  type MappedReference,
  type MappedTable,
  type Values,
} from "./mapping";
import { type LeftRow, type ListedRow, MovedRows } from "./moved-rows";
import { type NewRow, NewRows } from "./new-rows";
import { type Document, keyRows, keysPerQuery, readDocuments } from "./read-documents";
import { Refusal } from "./refusal";
import { setValuesAside } from "./values-aside";

/**
 * Writes documents into the tables that they come from. Rows of other tables change only as far as the
 * mapping allows it. The caller has begun a transaction.
 */
export class DocumentWriter {
  /** Rows of lists, and whether the document keeps them. They can stand in several lists. */
  private readonly listed = new Map<string, boolean>();
  /** Rows that others name, by their keys, as each place showed them first. */
  private readonly former = new Map<string, Map<MappedTable, Document>>();
  /** The document before anything of it was written. */
  private first?: [MappedTable, Document];
  private readonly rows: DocumentRows;
  private readonly moved: MovedRows;

  /** Rows of a list can take unique values from each other only where these are set aside first. */
  constructor(
    private readonly session: WorkingSession,
    private readonly setsValuesAside = false,
  ) {
    this.rows = new DocumentRows(session);
    this.moved = new MovedRows(this.rows);
  }

  /** Answers the new row's key. */
  async insert(table: MappedTable, document: Document): Promise<Values> {
    const row = await this.newRow(table, document);
    const rows = new NewRows(this.session, table);
    await rows.add(row);
    await rows.write();
    const key = newKey(table, row);
    await this.writeLists(table, [{ document, key }]);
    return key;
  }

  /** What is given holds over what the document says. */
  private async newRow(
    table: MappedTable,
    document: Document,
    given: Values = {},
  ): Promise<NewRow> {
    if (!table.allows.insert) throw refused(table, "inserted");
    const values = { ...(await this.ownValues(table, document)), ...given };
    if (table.owner) values[table.owner.column] = ownerId(table.owner);
    // Rows that were moved or copied bring along what the server computes.
    for (const name of await this.rows.computedColumnsOf(table)) delete values[name];
    const counted = await this.rows.fillKey(table, values);
    const below = await this.rows.referencesOf(table, "below");
    return { values, counted, hasLists: below.some((one) => listIn(document, one) !== undefined) };
  }

  /** `held` is the document as it is now. What is the same in both is left to the server. */
  async update(table: MappedTable, key: Values, document: Document, held: Document): Promise<void> {
    this.first ??= [table, held];
    await this.updateRow(table, key, document, held);
    await this.writeLists(table, [{ document, key, held }]);
  }

  /** Without the lists of its document. */
  private async updateRow(
    table: MappedTable,
    key: Values,
    document: Document,
    held: Document,
    given: Values = {},
  ): Promise<void> {
    this.rows.forgetNamed();
    const isChanged = (name: string) =>
      Object.hasOwn(document, name) && !isSame(withoutNullMarks(document[name]), held[name]);
    // The fields of a merged row count together. Where the document names another row, those that are still as they
    // were say nothing of it, also where there was none.
    const merged = table.references
      .filter((one) => one.isMerged && !keyFields(table, one).some(isChanged))
      .map((one) => fieldNames(one.table));
    const changes = Object.entries(document).filter(([name]) =>
      (merged.find((names) => names.includes(name)) ?? [name]).some(isChanged),
    );
    const meant = withoutFormer(table, Object.fromEntries(changes), held);
    const own = await this.ownValues(table, meant, key, held);
    for (const name of Object.keys(own).filter((one) => Object.hasOwn(key, one))) {
      // A row that the document names would change it.
      if (!(await this.rows.isEqual(table, name, [own[name], key[name]]))) {
        throw refused(table, "given another key");
      }
    }
    const values = { ...own, ...given };
    const changed = Object.entries(values).filter(
      ([name]) => !Object.hasOwn(key, name) && name !== table.owner?.column,
    );
    if (changed.length > 0) {
      const rows = new ChangedRows(this.session, table);
      await rows.add({ key, values: Object.fromEntries(changed) });
      await rows.write();
    }
  }

  async delete(table: MappedTable, keys: Values[]): Promise<void> {
    if (keys.length === 0) return;
    if (!table.allows.delete) throw refused(table, "deleted");
    this.rows.forgetNamed();
    const named = new Set(keys.map((key) => writeJson(key)));
    const count = await this.deleteRows(table, keys);
    if (count > named.size) checkOne(table, count);
  }

  /** The rows with any of these values, after those that name them and may be deleted, too. */
  private async deleteRows(table: MappedTable, wanted: Values[]): Promise<number> {
    let count = 0;
    for (let start = 0; start < wanted.length; start += keysPerQuery) {
      const part = wanted.slice(start, start + keysPerQuery).map((one) => withValues(one, "t."));
      const { sql, values } = join("AND", [join("OR", part), ownRows(table, "t")]);
      const source = `FROM ${quoted(table.schema, table.table)} t WHERE ${sql}`;
      for (const { keys, table: below } of await this.rows.referencesOf(table, "below")) {
        if (!below.allows.delete) continue;
        const columns = keys.map(({ from }) => `t.${quoted(from)}`);
        const rows = await keyRows(this.session, `SELECT DISTINCT ${columns} ${source}`, values);
        const links = rows.map((row) => linkIn(row, { keys })).filter((one) => one !== undefined);
        await this.deleteRows(below, links);
      }
      count += await changeRows(this.session, `DELETE t ${source}`, values);
    }
    return count;
  }

  /** The values of a table's own columns, with the keys of the rows that it names. */
  private async ownValues(
    table: MappedTable,
    document: Document,
    key?: Values,
    before: Document = {},
  ): Promise<Values> {
    const names = new Set([...addedNames, ...fieldNames(table)]);
    const unknown = Object.keys(document).find((name) => !names.has(name));
    if (unknown !== undefined) throw new Refusal(400, `There is no field "${unknown}".`);
    const values: Values = Object.fromEntries(
      table.columns.flatMap((column) =>
        Object.hasOwn(document, column.name)
          ? [[column.column, columnValue(document[column.name], column.datatype)]]
          : [],
      ),
    );
    for (const reference of await this.rows.referencesOf(table, "above")) {
      const nested = nestedIn(document, reference);
      if (nested === undefined) continue;
      const held = key && (await this.rows.linkOf(table, reference, key));
      const own = reference.keys.map(({ from, to }) => [
        from,
        Object.hasOwn(values, from) ? values[from] : held?.[to],
      ]);
      const named = linkIn(Object.fromEntries(own), reference);
      // New rows leave the named one as it is, where they say nothing of it.
      if (reference.isMerged && nested && isEmpty(nested) && !(key && named)) continue;
      const isNamedAnew = reference.keys.some(({ from }) => Object.hasOwn(values, from));
      const former = isNamedAnew ? undefined : nestedIn(before, reference);
      const found = nested && (await this.writeOne(reference, nested, named, former));
      // What still names the same row says nothing, though another place of the document may name another one.
      if (found && writeJson(found) === writeJson(held)) continue;
      for (const { from, to } of reference.keys) {
        // The key may stand in the document itself, too. What differs from before is meant.
        const isChanged =
          Object.hasOwn(values, from) && writeJson(values[from]) !== writeJson(held?.[to]);
        if (!isChanged) values[from] = found ? found[to] : null;
        else if (
          found &&
          !(await this.rows.isEqual(reference.table, to, [values[from], found[to]]))
        ) {
          throw new Refusal(400, `The document names two rows of ${reference.table.table}.`);
        }
      }
    }
    return values;
  }

  /** A row that the document names: found by its key, or new. */
  private async writeOne(
    { keys, table }: MappedReference,
    nested: Document,
    held: Values | undefined,
    former: Document | null | undefined,
  ): Promise<Values> {
    const names = keys.map(({ to }) => to);
    const key = await this.rows.keyOfOne(table, nested, names, held);
    if (!key) {
      const added = await this.insert(table, nested);
      // Without its key, the row that names it could not.
      if (names.some((name) => added[name] === undefined)) {
        throw refused(table, "inserted without a key");
      }
      return added;
    }
    // What another place of the document has changed meanwhile is no change of this one.
    const isFormer =
      former &&
      [held, keyValues(table, former, names)].some((one) => writeJson(one) === writeJson(key));
    const known = isFormer ? former : await this.rows.named(table, key);
    const found = this.isAsRead(table, key, nested, known) && keyValues(table, known, names);
    if (found) return found;
    await this.writeKnown(table, key, nested, known);
    const link = await this.rows.linkOf(table, toItself(names), key);
    if (!link) throw refused(table, "named without a key");
    return link;
  }

  /** A document can change a row in one place, and name it elsewhere as it was read. */
  private isAsRead(table: MappedTable, key: Values, nested: Document, known: Document): boolean {
    if (this.former.size === 0 && this.first) this.noteNamed(...this.first);
    const former = this.firstOf(table, key, known);
    return [known, ...former].some((one) => isSame(withoutNullMarks(nested), one));
  }

  private firstOf(place: MappedTable, key: Values, now: Document): Iterable<Document> {
    // All places that show a row alike speak of the same values, though one can nest more rows in it than another.
    const fields = place.columns.map(({ column, name }) => [column, name]);
    const row = writeJson([place.schema, place.table, fields, key]);
    const shown = this.former.get(row) ?? new Map<MappedTable, Document>();
    this.former.set(row, shown);
    if (!shown.has(place)) shown.set(place, now);
    return shown.values();
  }

  /** Notes the rows within a document as they were when it was read. */
  private noteNamed({ references }: MappedTable, held: Document): void {
    for (const { isMerged, keys, name, table } of references) {
      const names = keys.map(({ to }) => to);
      for (const one of [isMerged ? held : held[name]].flat().filter(isRecord)) {
        const key = keyValues(table, one, names);
        if (key) this.firstOf(table, key, one);
        this.noteNamed(table, one);
      }
    }
  }

  /** Writes the rows that name those of the documents, all at once. Those that are not listed any more go. */
  private async writeLists(table: MappedTable, owners: ListOwner[]): Promise<void> {
    for (const reference of await this.rows.referencesOf(table, "below")) {
      const { isMerged, isUnique, table: below } = reference;
      const wanted: ListedRow[] = [];
      const left: LeftRow[] = [];
      for (const owner of owners) {
        const { document, held } = owner;
        const list = listIn(document, reference);
        if (list === undefined) continue;
        // The row can have come or gone by another place of the document.
        if (isMerged && held && isSame(list, listIn(held, reference))) continue;
        const link = await this.linkFrom(table, reference, owner);
        if (link) {
          const before = await this.listBefore(table, reference, owner);
          const compared = await this.compareList(reference, list, link, before);
          for (const one of compared.wanted) wanted.push(one);
          for (const one of compared.left) left.push(one);
        } else if (!list.every((one) => isMerged && isEmpty(one))) {
          throw refused(below, "inserted without a key");
        }
      }
      const gone = await this.moved.take(reference, wanted, left);
      for (const { key } of gone) await this.list(below, key, false);
      const documents = wanted.map(({ nested }) => nested);
      const emptied = await this.moved.emptied(below, documents, gone);
      // First, since new rows may take their places.
      const early = gone.filter((one) => !emptied.has(one));
      await this.delete(below, early.map(keyOfLeft));
      for (const { heldKey, key } of isUnique ? [] : wanted) {
        if (key) await this.list(below, heldKey ?? key, true);
      }
      await this.writeRows(below, wanted, emptied);
      await this.delete(below, [...emptied.keys()].map(keyOfLeft));
    }
  }

  /** What binds the rows of a list to the one that they belong to. */
  private async linkFrom(
    table: MappedTable,
    reference: MappedReference,
    { held, key, link: own }: ListOwner,
  ): Promise<Values | undefined> {
    const names = reference.keys.map(({ from }) => from);
    const isInKey = names.every((name) => Object.hasOwn(key, name));
    // The table can hold a key in other letters than a request names it.
    const known = held ? keyValues(table, held, names) : key;
    const isCertain = isInKey && (held || (await this.rows.isNamedBy(table, reference)));
    const link = isCertain && known ? linkIn({ ...known, ...own }, reference) : undefined;
    return link ?? this.rows.linkOf(table, reference, key);
  }

  /** A list as it was before anything of the document was written, where that is known. */
  private async listBefore(
    table: MappedTable,
    reference: MappedReference,
    { held }: ListOwner,
  ): Promise<Document[] | undefined> {
    if (held) return reference.isMerged ? undefined : listIn(held, reference);
    // Nothing can have named a new row, where the server sees to that.
    return (await this.rows.isNamedBy(table, reference)) ? [] : undefined;
  }

  /** Finds out which rows of a list are there already, and which ones the document has left out. */
  private async compareList(
    { isMerged, isUnique, table }: MappedReference,
    list: Document[],
    link: Values,
    before?: Document[],
  ): Promise<{ wanted: ListedRow[]; left: LeftRow[] }> {
    // Part of a row's key can be that of the row around it, which the document need not repeat.
    const keyNames = keyColumns(table).flatMap(({ column }) =>
      Object.hasOwn(link, column) ? [] : [column],
    );
    const isKeyless = keyNames.length === 0 && !isUnique;
    const keyOf = (fields: Document) => {
      const own = isUnique ? {} : keyValues(table, fields, keyNames);
      return own && { ...link, ...own };
    };
    const read = async (condition: Condition) =>
      (await readDocuments(this.session, table, { condition, limit: 100_000 })).map(
        ({ fields }) => fields,
      );
    const held = before ?? (await read(withValues(link, "t.")));
    const unchanged = { wanted: [], left: [] };
    if (held.length === 0 && list.every((one) => isMerged && isEmpty(one))) return unchanged;
    const gone = new Map(held.map((fields) => [writeJson(keyOf(fields)), fields]));
    if (gone.size < held.length || (isKeyless && held.length > 0)) {
      // Nothing tells these rows from each other.
      if (isSame(list, held)) return unchanged;
      throw refused(table, "changed without a key");
    }
    const wanted: ListedRow[] = list.map((nested) => {
      const key = isKeyless ? undefined : keyOf(nested);
      const name = writeJson(key);
      const known = gone.get(name);
      gone.delete(name);
      return { nested, link, key, known };
    });
    // The server may know others in other letters or digits.
    const unknown = wanted.filter(({ key, known }) => key && !known);
    for (let start = 0; gone.size > 0 && start < unknown.length; start += keysPerQuery) {
      const part = unknown.slice(start, start + keysPerQuery);
      const keys = part.map(({ key = {} }) => withValues(key, "t."));
      if ((await read(join("OR", keys))).length === 0) continue;
      for (const [index, one] of part.entries()) {
        const [same] = await read(keys[index]);
        const name = same && writeJson(keyOf(same));
        one.known = gone.get(name);
        gone.delete(name);
      }
    }
    for (const one of wanted) one.heldKey = one.known && keyOf(one.known);
    const left = [...gone.values()].map((fields) => ({ fields, key: keyOf(fields) as Values }));
    return { wanted, left };
  }

  /** In their order, since one can take the place that another has left. What belongs to them comes last. */
  private async writeRows(
    table: MappedTable,
    wanted: ListedRow[],
    emptied: Map<LeftRow, Document>,
  ): Promise<void> {
    // Otherwise one of them could name another.
    const canWait = !leadsTo(table, table);
    const added = wanted.flatMap(({ known, nested }) => (known ? [] : [nested]));
    if (canWait && added.length > 1) await this.rows.readNamed(table, added);
    if (this.setsValuesAside) {
      // Those that go last have values that others may take.
      const going = Array.from(emptied.keys(), ({ fields, key }) => {
        return { nested: fields, link: key, key, known: {} };
      });
      await setValuesAside(this.session, this.rows, table, [...wanted, ...going]);
    }
    const lists = await this.rows.referencesOf(table, "below");
    const rows = new NewRows(this.session, table);
    const changes = new ChangedRows(this.session, table);
    const owners: Array<() => ListOwner> = Array.from(emptied, ([{ fields, key }, document]) => {
      return () => ({ document, key, held: fields });
    });
    for (const { isMoved, key, known, link, nested } of wanted) {
      if (key && known) {
        const isChanged = !isSame(withoutNullMarks(nested), known);
        if (!isChanged && !isMoved) continue;
        await rows.write();
        this.rows.forgetNamed();
        if (isChanged) this.checkUpdate(table, key, nested, known);
        const plain = plainChanges(table, key, nested, known, lists);
        if (plain) {
          const values = isMoved ? { ...plain, ...link } : plain;
          if (Object.keys(values).length > 0) await changes.add({ key, values });
        } else {
          await changes.write();
          await this.updateRow(table, key, nested, known, link);
        }
        owners.push(() => ({ document: nested, key: { ...key, ...link }, held: known, link }));
      } else {
        await changes.write();
        const row = await this.newRow(table, nested, link);
        await rows.add(row);
        if (row.hasLists) owners.push(() => ({ document: nested, key: newKey(table, row, link) }));
      }
      if (canWait) continue;
      await changes.write();
      await rows.write();
    }
    await changes.write();
    await rows.write();
    const owning = owners.map((owner) => owner());
    if (owning.length > 0) await this.writeLists(table, owning);
  }

  /** A row that one list keeps must not go, or come back without what no list shows. */
  private async list(table: MappedTable, key: Values, isKept: boolean): Promise<void> {
    const names = await this.rows.primaryKeyOf(table);
    if (names.length === 0) return;
    const isWhole = names.every((name) => Object.hasOwn(key, name));
    const own = isWhole ? key : await this.rows.linkOf(table, toItself(names), key);
    if (!own) return;
    const row = writeJson([table.schema, table.table, ...names.map((name) => own[name])]);
    if ((this.listed.get(row) ?? isKept) !== isKept) throw refused(table, "both kept and left out");
    this.listed.set(row, isKept);
  }

  /** Only what differs needs a permission: clients send back what they have read. */
  private async writeKnown(
    table: MappedTable,
    key: Values,
    nested: Document,
    held: Document,
  ): Promise<void> {
    if (isSame(withoutNullMarks(nested), held)) return;
    this.checkUpdate(table, key, nested, held);
    await this.update(table, key, nested, held);
  }

  private checkUpdate(table: MappedTable, key: Values, nested: Document, held: Document): void {
    if (!table.allows.update) throw refused(table, "updated");
    checkKey(table, key, nested, held);
    checkFixedFields(table, nested, held);
  }
}

/** A row whose document has lists. Of new ones nothing was held before. */
interface ListOwner {
  document: Document;
  key: Values;
  held?: Document;
  /** What binds the row to its own list, which can be another one than before. */
  link?: Values;
}

const keyOfLeft = ({ key }: LeftRow) => key;

/** None where nothing tells the row from others. */
function newKey(table: MappedTable, { values }: NewRow, given: Values = {}): Values {
  const keys = keyColumns(table).map(({ column }) => [column, values[column]]);
  return keys.length > 0 ? { ...given, ...Object.fromEntries(keys) } : {};
}

/** The fields that say which row a reference means: the table's own ones, and those of the other row. */
function keyFields({ columns }: MappedTable, { keys, table }: MappedReference): string[] {
  const names = new Set(keys.map(({ from }) => from));
  const others = new Set(keys.map(({ to }) => to));
  return [
    ...columns.filter(({ column }) => names.has(column)),
    ...table.columns.filter(({ column }) => others.has(column)),
  ].map(({ name }) => name);
}
