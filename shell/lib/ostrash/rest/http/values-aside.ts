import { randomUUID } from "node:crypto";
import { quoted } from "../../../../../protocol/quoted-names";
import { queryRows } from "../../sessions/query-rows";
import type { WorkingSession } from "../../sessions/working-session";
import { ChangedRows } from "./changed-rows";
import type { DocumentRows } from "./document-rows";
import { columnValue, isSame, withoutNullMarks } from "./json-text";
import type { MappedColumn, MappedTable } from "./mapping";
import type { ListedRow } from "./moved-rows";

/**
 * Where rows take unique values from each other, as when two of them change places, no order lets them be written
 * one by one. So they all get values first that nobody else has, and then count as changed.
 */
export async function setValuesAside(
  session: WorkingSession,
  rows: DocumentRows,
  table: MappedTable,
  wanted: ListedRow[],
): Promise<void> {
  for (const unique of await rows.uniqueKeysOf(table)) {
    const columns = table.columns.filter(({ column }) => unique.includes(column));
    const changed = wanted.filter(({ isMoved, known, link, nested }) => {
      const comes = isMoved && unique.some((name) => Object.hasOwn(link, name));
      return known && (comes || columns.some(({ name }) => !isSameField(nested, known, name)));
    });
    // Only what a document can change comes back into its place.
    const isFixed = ({ column, isKey, noUpdate }: MappedColumn) =>
      isKey || noUpdate || column === table.owner?.column;
    // Tables that nobody sees here may name a row by its own values, and follow it from one to the next. What it
    // names in turn has no free value but NULL, from which they would not come back.
    const naming = await rows.namingColumnsOf(table);
    const free = columns.find(
      (one) =>
        !isFixed(one) &&
        !naming.includes(one.column) &&
        changed.every(({ link }) => !Object.hasOwn(link, one.column)),
    );
    if (!free || changed.length === 0) continue;
    const coming = wanted.map(({ nested }) =>
      columnValue(nested[free.name] ?? null, free.datatype),
    );
    const valueAt = await unusedValues(session, table, free, coming);
    const changes = new ChangedRows(session, table);
    for (const [index, row] of changed.entries()) {
      const { key = {}, known = {}, nested } = row;
      await changes.add({ key, values: { [free.column]: valueAt(index) } });
      row.nested = { [free.name]: known[free.name], ...nested };
      row.known = { ...known, [free.name]: undefined };
    }
    await changes.write();
  }
}

const isSameField = (sent: ListedRow["nested"], held: ListedRow["nested"], name: string) =>
  !Object.hasOwn(sent, name) || isSame(withoutNullMarks(sent[name]), held[name]);

/**
 * Neither the table has these values, nor do those that come. What does not fit into the column is refused there,
 * and the document with it.
 */
async function unusedValues(
  session: WorkingSession,
  { schema, table }: MappedTable,
  { column, datatype }: MappedColumn,
  coming: unknown[],
): Promise<(index: number) => unknown> {
  const length = /char\((\d+)\)/.exec(datatype)?.[1];
  if (length) return (index) => unusedText(index, Number(length));
  const [{ last }] = await queryRows(
    session,
    `SELECT IFNULL(MAX(${quoted(column)}), 0) AS last FROM ${quoted(schema, table)}`,
  );
  const all = [last, ...coming]
    .filter((one) => ["string", "number"].includes(typeof one))
    .map(String);
  const day = all
    .flatMap((one) => /^\d+-\d\d-\d\d/.exec(one) ?? [])
    .toSorted()
    .at(-1);
  if (day) {
    return (index) =>
      new Date(Date.parse(day) + (index + 1) * 86_400_000).toISOString().slice(0, 10);
  }
  const numbers = all.map((one) => BigInt(one.split(/[.:]/)[0]));
  const [highest] = numbers.toSorted((one, other) => (one < other ? 1 : -1));
  const rest = datatype.startsWith("time") ? ":00:00" : "";
  return (index) => `${highest + BigInt(index + 1)}${rest}`;
}

/** Even of one letter, it is no text that somebody uses. */
const unusedText = (index: number, length: number) =>
  `${randomUUID()}${index.toString(16)}`
    .slice(-length)
    .replace(/\w/g, (digit) => "~}|{`^]\\[@?>=<;:"[Number.parseInt(digit, 16)]);
