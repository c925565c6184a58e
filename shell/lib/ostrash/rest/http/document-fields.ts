import { RawJson, writeJson } from "../../../../../protocol/exact-json";
import { isRecord } from "../../arguments";
import { columnValue, holdsNumbers, isSame, withoutNullMarks, withoutZeros } from "./json-text";
import {
  addedNames,
  fieldNames,
  keyColumns,
  type MappedColumn,
  type MappedReference,
  type MappedTable,
  type Values,
} from "./mapping";
import type { Document } from "./read-documents";
import { Refusal } from "./refusal";

/** Columns can have names like "constructor", which all records know. */
const memberOf = (document: Document, name: string): unknown =>
  Object.hasOwn(document, name) ? document[name] : undefined;

/** Numbers and texts of the same digits are the same key. */
export const keyText = (value: unknown): string => writeJson(value).replaceAll('"', "");

/** A key stays as it is, though clients may write it as the server would not. */
export function checkKey(table: MappedTable, key: Values, document: Document, held: Document) {
  const changed = table.columns.find(
    ({ column, datatype, isKey, name }) =>
      (isKey || Object.hasOwn(key, column)) &&
      Object.hasOwn(document, name) &&
      !isSame(withoutNullMarks(document[name]), held[name]) &&
      keyText(columnValue(document[name], datatype)) !== keyText(key[column]),
  );
  if (changed) throw new Refusal(400, `The field "${changed.name}" cannot be updated.`);
}

/** Refuses changes of fields that are not to be updated, and of single values that stand for whole rows. */
export function checkFixedFields(
  { columns, references }: MappedTable,
  document: Document,
  held: Document,
): void {
  const all = [
    ...columns.filter(({ noUpdate }) => noUpdate),
    ...references.filter(({ reducedTo }) => reducedTo),
  ];
  const fixed = all.find(
    ({ name }) =>
      Object.hasOwn(document, name) && !isSame(withoutNullMarks(document[name]), held[name]),
  );
  if (fixed) throw new Refusal(400, `The field "${fixed.name}" cannot be updated.`);
}

/**
 * What a document says of the row around it. Where it names another one than before, values that are still those of
 * the former one say nothing of it.
 */
export function withoutFormer(
  { columns, references }: MappedTable,
  document: Document,
  held: Document,
): Document {
  const meant = { ...document };
  for (const { isMerged, keys, name, table } of references) {
    const [nested, former] = [document[name], held[name]];
    if (isMerged || !isRecord(nested) || !isRecord(former)) continue;
    const isChanged = (one: string) =>
      Object.hasOwn(nested, one) && !isSame(withoutNullMarks(nested[one]), former[one]);
    // Either of both names a row. What is left of the other one is the former row's, too.
    const ownKeys = [
      keyColumns(table),
      table.columns.filter(({ column }) => keys.some(({ to }) => to === column)),
    ].map((columns) => columns.map((one) => one.name));
    const changedKeys = ownKeys.filter((names) => names.some(isChanged));
    // A column beside it can name another one, too.
    const isNamedBeside = columns.some(
      (one) => Object.hasOwn(document, one.name) && keys.some(({ from }) => from === one.column),
    );
    if (changedKeys.length === 0 && !isNamedBeside) continue;
    const named = (changedKeys.length > 0 ? changedKeys : ownKeys).flat();
    const changes = Object.entries(nested).filter(([one]) => named.includes(one) || isChanged(one));
    meant[name] = withoutFormer(table, Object.fromEntries(changes), former);
  }
  return meant;
}

/** The new values of a row's own columns, where nothing else of its document differs but these lists. */
export function plainChanges(
  { columns, owner, references }: MappedTable,
  key: Values,
  document: Document,
  held: Document,
  lists: MappedReference[],
): Values | undefined {
  const others = [...addedNames, ...lists.map(({ name }) => name)];
  const changed = Object.keys(document).filter(
    (name) => !others.includes(name) && !isSame(withoutNullMarks(document[name]), held[name]),
  );
  const own = changed.map((name) => columns.find((one) => one.name === name));
  const fixed = [...Object.keys(key), owner?.column];
  const isPlain = own.every((one) => one && !fixed.includes(one.column));
  if (!isPlain || references.some(({ isMerged }) => isMerged)) return undefined;
  const entries = (own as MappedColumn[]).map(({ column, datatype, name }) => [
    column,
    columnValue(document[name], datatype),
  ]);
  return Object.fromEntries(entries);
}

/** The values of these columns in a document, if it has all of them. */
export function keyValues(
  table: MappedTable,
  document: Document,
  names: string[],
): Values | undefined {
  const entries = names.map((name) => {
    const column = table.columns.find((one) => one.column === name);
    const value = (column && memberOf(document, column.name)) ?? undefined;
    return [name, column && value !== undefined ? plainValue(value, column) : undefined];
  });
  return entries.some(([, value]) => value === undefined) ? undefined : Object.fromEntries(entries);
}

/** As it is bound to a statement, in one form whether a client has sent it or it was read. */
function plainValue(value: unknown, { datatype }: MappedColumn): unknown {
  const plain = value instanceof RawJson ? value.text : columnValue(value, datatype);
  if (plain === null || !holdsNumbers(datatype)) return plain;
  const digits = withoutZeros(String(plain));
  const number = Number(digits);
  return Number.isSafeInteger(number) && String(number) === digits ? number : digits;
}

/** Undefined where the document doesn't speak of the rows below it. */
export function listIn(document: Document, reference: MappedReference): Document[] | undefined {
  if (!reference.isList) {
    const nested = nestedIn(document, reference);
    return nested ? [nested] : nested === null ? [] : undefined;
  }
  const list = withoutNullMarks(memberOf(document, reference.name));
  if (list === undefined || reference.reducedTo) return undefined;
  if (Array.isArray(list) && list.every(isRecord)) return list;
  throw new Refusal(400, `The field "${reference.name}" must be a list of records.`);
}

/** Where no row is merged, its fields are null. */
export const isEmpty = (document: Document): boolean =>
  Object.values(document).every((value) => withoutNullMarks(value) === null);

/** Undefined where the document doesn't speak of the other row, null where it names none. */
export function nestedIn(
  document: Document,
  { isMerged, keys, name, reducedTo, table }: MappedReference,
): Document | null | undefined {
  if (reducedTo) return undefined;
  if (isMerged) {
    const names = fieldNames(table).filter((one) => Object.hasOwn(document, one));
    if (names.length === 0) return undefined;
    const nested = Object.fromEntries(names.map((one) => [one, document[one]]));
    const hasKey = table.columns.some(
      (one) => Object.hasOwn(nested, one.name) && keys.some(({ to }) => to === one.column),
    );
    return hasKey && isEmpty(nested) ? null : nested;
  }
  const nested = withoutNullMarks(memberOf(document, name));
  if (nested === undefined || nested === null) return nested;
  if (!isRecord(nested)) throw new Refusal(400, `The field "${name}" must be a record.`);
  return nested;
}
