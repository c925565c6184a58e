import { serverError } from "../errors";
import type { Translation } from "../pieces/translation";
import type { Delete } from "../reading/syntax";
import { sameName } from "../types/names";
import {
  addTarget,
  and,
  boundRows,
  chosenRows,
  inPlace,
  keptRows,
  passingRows,
  rowNumber,
  type TranslatedChange,
  tableBehind,
  targetTable,
} from "./changes";
import { choice } from "./expressions";
import { translateOrder, translateSource, translateWith } from "./queries";
import { Scope } from "./scope";
import { triggersOf } from "./triggers";

export function translateDelete(t: Translation, change: Delete): TranslatedChange {
  const scope = new Scope();
  const common = change.with ? translateWith(t, change, scope) : "";
  if (change.source.kind === "table" && !change.targets) {
    const table = targetTable(t, change.source, "DELETE");
    const { source, sql } = addTarget(t, scope, table, change.source.alias);
    const where = choice(t, scope, "where clause", change.where);
    const chosen = chosenRows(t, scope, table, source, sql, where, change);
    const id = () => `${source.sql}.${rowNumber(table.definition)}`;
    const rows = () => `${common}SELECT ${id()} FROM ${sql}${and(chosen ?? where)}`;
    if (triggersOf(t, table, "DELETE").length > 0) {
      const order = change.order ? translateOrder(t, scope, change.order) : inPlace(id(), where);
      return passingRows(table, "DELETE", change, rows() + order);
    }
    const deleting = `${common}DELETE FROM ${sql}`;
    const all = { table, event: "DELETE" as const, sql: deleting + and(chosen ?? where) };
    if (!change.ignore) return all;
    const one = `${deleting} WHERE ${id()} IN ${boundRows}`;
    return { ...all, byRow: { rows: rows(), sql: one, silent: one } };
  }
  const from = translateSource(t, change.source, scope);
  const where = choice(t, scope, "where clause", change.where);
  const targets = change.targets ?? [];
  const changes = targets.map((target, place): TranslatedChange => {
    const { name, schema = t.currentSchema } = target;
    const sources = scope.sources.filter((one) => sameName(one.name, name));
    const source =
      sources.find((one) => sameName(one.schema ?? "", schema)) ??
      sources.find((one) => !target.schema || !one.schema);
    const node = source && tableBehind(t, scope, change.source, source);
    if (!node) throw serverError("unknownTable", name);
    const table = targetTable(t, node, "DELETE");
    const id = rowNumber(table.definition);
    const query = `${common}SELECT ${source.sql}.${id} FROM ${from}${and(where)}`;
    const deleting = (rows: string) => `DELETE FROM ${table.sql} WHERE ${id} IN ${rows}`;
    const { keep, rows } = keptRows(table, place, query);
    if (triggersOf(t, table, "DELETE").length > 0) {
      return { ...passingRows(table, "DELETE", change, rows), keep };
    }
    const one = deleting(boundRows);
    const byRow = change.ignore ? { rows, sql: one, silent: one } : undefined;
    return { table, event: "DELETE", sql: deleting(`(${rows})`), keep, byRow };
  });
  return inOrderOfKeys(changes).reduceRight((next, change) => ({ ...change, next }));
}

/** Rows that refer to others go before them, so that they are still there when their turn comes. */
function inOrderOfKeys(changes: TranslatedChange[]): TranslatedChange[] {
  const [first] = changes.filter(({ table: parent }) =>
    changes.every(
      ({ table: { definition } }) =>
        definition === parent.definition ||
        !definition.foreignKeys.some((key) => sameName(key.table.name, parent.definition.name)),
    ),
  );
  if (!first) return changes;
  return [first, ...inOrderOfKeys(changes.filter((one) => one !== first))];
}
