import { serverError } from "../errors";
import { kept } from "../pieces/stamps";
import { quoteName, type Translation } from "../pieces/translation";
import type { Insert } from "../reading/syntax";
import type { ColumnDefinition, TableDefinition } from "../types/definitions";
import { sameName } from "../types/names";
import { assignments, newValues, readsTable } from "./assignments";
import { type NewValues, rowNumber, rowNumberColumn, type Target } from "./changes";
import { afterSteps } from "./expressions";
import { tableColumns, translateSource, translateWith } from "./queries";
import { type OutputColumn, Scope, type Source } from "./scope";
import { triggersOf } from "./triggers";

/** The update part of an INSERT, which may name the row that was not inserted. */
function foundRow(t: Translation, table: Target, insert: Insert, isAgain = false) {
  const scope = new Scope();
  const columns = tableColumns(table.definition, t);
  const { read: seen } = t.touch({ schema: table.schema, name: table.definition.name });
  const source = scope.add({
    name: table.definition.name,
    schema: table.schema,
    columns,
    read: seen,
  });
  scope
    .add({ name: "excluded", columns: [] })
    .columns.push(...columns.map((column) => ({ ...column })));
  if (insert.rowAlias) {
    const { name, columns: names } = insert.rowAlias;
    const given = insert.columns ?? columns.map((column) => column.name);
    const renamed: OutputColumn[] = columns.map((column) => {
      const index = given.findIndex((one) => sameName(one, column.name));
      return { ...column, name: names[index] ?? column.name, origin: column.name };
    });
    scope.add({ name, columns: renamed }, "excluded");
  }
  for (const read of sourcesRead(t, table, insert)) scope.add(read, "excluded");
  scope.preferred = source;
  return { source, assigned: assignments(t, scope, source, table, insert.onDuplicate!, isAgain) };
}

/** What becomes of rows that are there already, in the statement that adds the others. */
export function onDuplicate(t: Translation, table: Target, insert: Insert): string {
  const { assigned, source } = foundRow(t, table, insert, true);
  const { sets, changed } = assigned;
  const counted = table.definition.columns.find((column) => column.autoIncrement);
  const numbers = [source.sql, '"excluded"'].map((row) =>
    counted ? `${row}.${quoteName(counted.name)}` : "NULL",
  );
  const next = (counted && assigned.values.get(counted.name)?.sql) ?? "NULL";
  const found = t.call("note_found", numbers[0], changed, numbers[1], next);
  const filter = afterSteps(assigned.steps, found);
  return conflicts(table.definition)
    .map((target) => ` ON CONFLICT${target} DO UPDATE SET ${sets.join(", ")} WHERE ${filter}`)
    .join("");
}

/** The same for rows that pass one at a time: the new values, beside the row that was to be added. */
export function updateFound(
  t: Translation,
  table: Target,
  columns: ColumnDefinition[],
  insert: Insert,
): NewValues {
  const { assigned, source } = foundRow(t, table, insert);
  if (readsTable(assigned, table) && insert.rows?.length !== 1) {
    throw serverError("notSupported", "ON DUPLICATE KEY UPDATE by other rows beside triggers");
  }
  const names = columns.map(({ name }) => quoteName(name)).join(", ");
  const values = columns.map(({ type }, index) => kept(t, `$value${index}`, type)).join(", ");
  const from = `(WITH "new"(${names}) AS (SELECT ${values}) SELECT * FROM "new") AS "excluded"`;
  const id = `${source.sql}.${rowNumber(table.definition)}`;
  const both = `${table.sql} AS ${source.sql}, ${from}`;
  return newValues(t, assigned, source, table, `${both} WHERE ${id} = $row`);
}

/** Lets the row that is there already stay as it is, and tells its number. */
export function meetingRow(t: Translation, { definition }: Target): string {
  const id = rowNumber(definition);
  const met = t.call("note_met", id);
  return conflicts(definition)
    .map((target) => ` ON CONFLICT${target} DO UPDATE SET ${id} = ${id} WHERE ${met}`)
    .join("");
}

/** SQLite looks at the youngest key first, unless it is told their order. The last place is for all others. */
function conflicts(definition: TableDefinition): string[] {
  const number = rowNumberColumn(definition);
  // A key that holds the row's number and more is met only after the number itself, and SQLite finds none such.
  const keys = definition.keys.filter(
    ({ parts, unique }) =>
      unique && !(number && parts.length > 1 && parts.some(({ column }) => column === number.name)),
  );
  const isInOrder = keys.length < (number ? 3 : 2);
  const lists = keys
    .filter(({ parts }) => parts.every((one) => one.column && !one.length))
    .map(({ parts }) => ` (${parts.map(({ column }) => quoteName(column!)).join(", ")})`);
  return isInOrder ? [""] : [...lists.slice(0, keys.length - 1), ""];
}

/**
 * What INSERT … SELECT reads. Of a single table those columns are at hand that arrive in the new row
 * just as they are. SQLite knows no others once the row is there.
 */
function sourcesRead(
  t: Translation,
  table: Target,
  { query, columns }: Insert,
): Omit<Source, "sql">[] {
  const { definition } = table;
  if (query?.kind !== "select" || query.group || query.distinct || !query.from) return [];
  const { from, items } = query;
  const scope = new Scope();
  if (query.with) translateWith(t, query, scope);
  translateSource(t, from, scope);
  const isTable =
    from.kind === "table" &&
    (from.schema || !scope.commonTable(from.name)) &&
    t.touch(from).table.kind === "table";
  const isChanged = triggersOf(t, table, "INSERT").length > 0;
  const given =
    columns ?? definition.columns.filter((one) => !one.invisible).map((one) => one.name);
  return scope.sources
    .filter(({ name }) => !sameName(name, definition.name))
    .map(({ name, schema: home, columns: all }) => {
      const arriving = items.flatMap(({ expression: node }) => {
        if (node.kind === "star") return all.flatMap((one) => (one.invisible ? [] : one.name));
        return node.kind === "column" ? node.path.at(-1)! : "";
      });
      const read = all.map((column): OutputColumn => {
        const index = arriving.findIndex((one) => sameName(one, column.name));
        const after = definition.columns.find((one) => sameName(one.name, given[index] ?? ""));
        const isSame = after && JSON.stringify(column.type) === JSON.stringify(after.type);
        const isGone = !isTable || isChanged || !isSame;
        return { ...column, origin: after?.name, isGone };
      });
      return { name, schema: home, columns: read };
    });
}
