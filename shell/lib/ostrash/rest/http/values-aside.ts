import { randomUUID } from "node:crypto";
import { quoted } from "../../../../../protocol/quoted-names";
import { queryRows } from "../../sessions/query-rows";
import type { WorkingSession } from "../../sessions/working-session";
import { ChangedRows } from "./changed-rows";
import type { DocumentPlan } from "./document-plan";
import { foreignKeysOf, quotedName, type StoredColumn, type StoredTable } from "./stored-tables";

/**
 * Where rows take unique values from each other, as when two of them change places, no order lets them be written
 * one by one. So they all get values first that nobody else has.
 */
export async function setValuesAside(
  session: WorkingSession,
  { added, changed, gone }: DocumentPlan,
): Promise<void> {
  const all = [...changed, ...gone];
  // Keys follow those of the rows to whose lists they belong, which come after them here.
  const tables = new Map(all.toReversed().map(({ table }) => [quotedName(table), table]));
  for (const [name, table] of tables) {
    const rows = all.filter((row) => quotedName(row.table) === name);
    const coming = [...rows, ...added].filter((row) => quotedName(row.table) === name);
    // Tables that nobody sees here may name a row by its own values, and follow it from one to the next. What it
    // names in turn has no free value but NULL, from which they would not come back.
    const naming = await foreignKeysOf(session, table);
    const fixed = [...table.primaryKey, ...naming.map(({ column }) => column)];
    for (const unique of await uniqueKeysOf(session, table)) {
      const changing = rows.filter(
        ({ isGone, values }) => isGone || unique.some((column) => Object.hasOwn(values, column)),
      );
      const free = table.stored.find(
        ({ isComputed, name: column }) =>
          unique.includes(column) &&
          !isComputed &&
          !fixed.includes(column) &&
          column !== table.owner?.column &&
          changing.every(({ stored = {} }) => Object.hasOwn(stored, column)),
      );
      if (!free || changing.length === 0) continue;
      const values = coming.map((row) => row.valueIn(free.name));
      const valueAt = await unusedValues(session, table, free, values);
      const changes = new ChangedRows(session);
      for (const [index, row] of changing.entries()) {
        await changes.add({ table, key: row.key, values: { [free.name]: valueAt(index) } });
        if (!row.isGone && !Object.hasOwn(row.values, free.name))
          row.set(free.name, row.stored?.[free.name]);
      }
      await changes.write();
    }
  }
}

/** The columns whose values no two rows have together, for each such key. */
async function uniqueKeysOf(
  session: WorkingSession,
  { schema, table }: StoredTable,
): Promise<string[][]> {
  const found = await queryRows(
    session,
    `SELECT INDEX_NAME AS \`index\`, COLUMN_NAME AS name FROM information_schema.STATISTICS
     WHERE TABLE_SCHEMA = ? AND TABLE_NAME = ? AND NON_UNIQUE = 0`,
    [schema, table],
  );
  const keys = new Map<unknown, string[]>();
  for (const { index, name } of found) {
    keys.set(index, [...(keys.get(index) ?? []), String(name)]);
  }
  return [...keys.values()];
}

/**
 * Neither the table has these values, nor do those that come. What does not fit into the column is refused there,
 * and the document with it.
 */
async function unusedValues(
  session: WorkingSession,
  { schema, table }: StoredTable,
  { datatype, name }: StoredColumn,
  coming: unknown[],
): Promise<(index: number) => unknown> {
  const length = /char\((\d+)\)/.exec(datatype)?.[1];
  if (length) return (index) => unusedText(index, Number(length));
  const [{ last }] = await queryRows(
    session,
    `SELECT IFNULL(MAX(${quoted(name)}), 0) AS last FROM ${quoted(schema, table)}`,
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
