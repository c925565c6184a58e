import { writeJson } from "../../../../../protocol/exact-json";
import { quoted } from "../../../../../protocol/quoted-names";
import { changeRows } from "../../sessions/query-rows";
import type { WorkingSession } from "../../sessions/working-session";
import { bound, join, ownRows, withValues } from "./filter";
import type { Values } from "./mapping";
import { checkOne } from "./refusal";
import { RowBatch } from "./row-batch";
import type { UserTable } from "./stored-tables";

interface ChangedRow {
  table: UserTable;
  key: Values;
  values: Values;
}

/** Changes rows, each by its key. */
export class ChangedRows extends RowBatch<ChangedRow> {
  constructor(private readonly session: WorkingSession) {
    // Each row is compared with the keys of all.
    super(500);
  }

  protected formOf({ key, table, values }: ChangedRow): unknown[] {
    const names = Object.keys(values);
    // Where its key changes, a statement cannot tell a row from others by it any more.
    const isAlone = names.some((name) => Object.hasOwn(key, name));
    const keys = isAlone ? [writeJson(key)] : Object.keys(key);
    return [quoted(table.schema, table.table), ...keys, "=", ...names];
  }

  protected async send(rows: ChangedRow[]): Promise<void> {
    const [{ table }] = rows;
    const keys = rows.map(({ key }) => withValues(key));
    const assignments = Object.keys(rows[0].values).map((name) => {
      const places = rows.map(({ values }) => bound(values[name]));
      if (rows.length === 1) return { ...places[0], sql: `${quoted(name)} = ${places[0].sql}` };
      const cases = places.map(({ sql }, index) => `WHEN ${keys[index].sql} THEN ${sql}`);
      return {
        sql: `${quoted(name)} = CASE ${cases.join(" ")} END`,
        values: places.flatMap(({ values }, index) => [...keys[index].values, ...values]),
      };
    });
    // The same key can name rows of other users, too.
    const wanted = join("AND", [join("OR", keys), ownRows(table, "t")]);
    const count = await changeRows(
      this.session,
      `UPDATE ${quoted(table.schema, table.table)} t SET ${assignments.map(({ sql }) => sql)} WHERE ${wanted.sql}`,
      [...assignments, wanted].flatMap(({ values }) => values),
    );
    if (count > rows.length) checkOne(table, count);
  }
}
