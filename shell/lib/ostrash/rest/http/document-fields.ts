import { RawJson, writeJson } from "../../../../../protocol/exact-json";
import { isRecord } from "../../arguments";
import { columnValue, holdsNumbers, isSame, withoutZeros } from "./json-text";
import {
  fieldNames,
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

/** What a client has changed of what it has read. */
export const changesIn = (document: Document, read: Document = {}): Document =>
  Object.fromEntries(
    Object.entries(document).filter(
      ([name, value]) => !Object.hasOwn(read, name) || !isSame(value, read[name]),
    ),
  );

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
  const list = memberOf(document, reference.name);
  if (list === undefined || reference.reducedTo) return undefined;
  if (Array.isArray(list) && list.every(isRecord)) return list;
  throw new Refusal(400, `The field "${reference.name}" must be a list of records.`);
}

/** Where no row is merged, its fields are null. */
export const isEmpty = (document: Document): boolean =>
  Object.values(document).every((value) => value === null);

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
  const nested = memberOf(document, name);
  if (nested === undefined || nested === null) return nested;
  if (!isRecord(nested)) throw new Refusal(400, `The field "${name}" must be a record.`);
  return nested;
}
