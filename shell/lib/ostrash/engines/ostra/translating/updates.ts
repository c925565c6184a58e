import { serverError } from "../errors";
import { type Piece, quoteName, type Translation } from "../pieces/translation";
import type { Update } from "../reading/syntax";
import {
  type Assigned,
  areInTurn,
  assigned,
  assignments,
  newValues,
  openTable,
  readsTable,
  settingAll,
  variablesIn,
} from "./assignments";
import {
  addTarget,
  and,
  boundRows,
  chosenRows,
  columnsOf,
  inPlace,
  keptRows,
  passingRows,
  type RowChange,
  rowNumber,
  type Target,
  type TranslatedChange,
  tableBehind,
  targetTable,
} from "./changes";
import { afterSteps, choice } from "./expressions";
import {
  tableColumns,
  translateLimit,
  translateOrder,
  translateSource,
  translateWith,
} from "./queries";
import { columnSql, Scope, type Source } from "./scope";
import { triggersOf } from "./triggers";

export function translateUpdate(t: Translation, update: Update): TranslatedChange {
  t.changes = true;
  t.lenient = update.ignore;
  const scope = new Scope();
  const common = update.with ? translateWith(t, update, scope) : "";
  if (update.source.kind !== "table") return updateJoined(t, update, scope, common);
  const table = targetTable(t, update.source, "UPDATE", columnsOf(update.assignments));
  const { source, sql } = addTarget(t, scope, table, update.source.alias);
  const other = update.assignments.find(({ path }) => !scope.means(path));
  if (other) throw serverError("unknownColumn", other.path.join("."), "field list");
  const where = choice(t, scope, "where clause", update.where);
  const chosen = chosenRows(t, scope, table, source, sql, where, update);
  const passes = triggersOf(t, table, "UPDATE").length > 0;
  const id = () => `${source.sql}.${rowNumber(table.definition)}`;
  const order = translateOrder(t, scope, update.order);
  const limit = update.limit ? translateLimit(t, scope, { count: update.limit }) : "";
  // With a limit SQLite looks at the rows in their order, and at none beyond it.
  const place = () => inPlace(id(), limit ? undefined : where);
  const found = () =>
    `SELECT ${id()} AS "~row" FROM ${sql}${and(where)}${order || place()}${limit}`;
  scope.clause = "field list";
  const assigned = assignments(t, scope, source, table, update.assignments);
  // What a value reads of the table itself is meant as it was before the first row changes, and what is
  // made to fit brings one warning, however often a row is looked at.
  if (readsTable(assigned, table) || ((update.ignore || assigned.isForOnce) && !passes)) {
    // SQLite sorts last, when all values are worked out, unless a limit keeps the rows in their order before.
    const from = `(${found()}${limit ? "" : " LIMIT -1"}) CROSS JOIN ${sql} WHERE ${id()} = "~row" AND ${afterSteps(assigned.steps, "true")}`;
    return updateKept(t, update, table, source, assigned.values, common, from);
  }
  if (passes) {
    const one = newValues(t, assigned, source, table, `${sql} WHERE ${id()} = $row`);
    return passingRows(table, "UPDATE", update, common + found(), {
      ...one,
      sql: common + one.sql,
    });
  }
  const { sets } = assigned;
  // What an index holds, SQLite tests before it reads the row: values could fail for rows that are not meant.
  const isIndexed =
    where !== undefined &&
    table.definition.keys.some(({ parts }) =>
      [...assigned.values.keys()].every((name) => parts.some(({ column }) => column === name)),
    );
  const changed = isIndexed ? `(SELECT ${assigned.changed})` : assigned.changed;
  const filter = and(chosen ?? where, changed);
  const columns = table.definition.columns.map((column) => column.name);
  const values = columns.map(
    (name) => scope.changed.get(`${source.sql}.${quoteName(name)}`)?.sql ?? quoteName(name),
  );
  const updating = (filter: string) => `${common}UPDATE ${sql} SET ${sets.join(", ")}${filter}`;
  const candidatesOf = (filter: string) => ({
    columns,
    sql: `${common}SELECT ${values.join(", ")} FROM ${sql}${filter}`,
  });
  const change = {
    table,
    event: "UPDATE" as const,
    sets: columnsOf(update.assignments),
    sql: updating(filter),
    candidates: candidatesOf(filter),
  };
  const collisions = update.order
    ? collisionsOf(table, source, assigned, `${sql}${and(chosen ?? where, "true")}`, common)
    : {};
  const isInTurn = areInTurn(update.assignments);
  if (!isInTurn && !collisions.isInTurn && !collisions.meets) return change;
  const isChosen = `${id()} IN ${boundRows}`;
  // They are found already, whatever becomes of the condition meanwhile.
  const chosenFilter = and(isChosen, afterSteps(assigned.steps, changed));
  return {
    ...change,
    byRow: {
      ...(isInTurn ? { isInTurn } : collisions),
      rows: common + found(),
      sql: updating(chosenFilter),
      candidates: candidatesOf(and(isChosen)),
    },
  };
}

/**
 * Rows get in each other's way where one gets what another still has in a unique key. Then their order
 * decides which of them is refused.
 */
function collisionsOf(
  { definition, sql }: Target,
  source: Source,
  { values }: Pick<Assigned, "values">,
  /** The rows, behind a condition. */
  from: string,
  common = "",
): Pick<RowChange, "isInTurn" | "meets"> {
  const id = rowNumber(definition);
  const columnOf = (name?: string) =>
    definition.columns.find((one) => one.name === name && !one.generated);
  const moved = definition.keys.filter(
    ({ parts, unique }) =>
      unique && parts.some(({ column }) => !columnOf(column) || values.has(column!)),
  );
  if (moved.length === 0) return {};
  if (moved.some(({ parts }) => !parts.every(({ column }) => columnOf(column)))) {
    return { isInTurn: true };
  }
  const met = moved.map(({ parts }) => {
    const same = parts.map(({ column: name = "" }) => {
      const value = values.get(name)?.sql ?? columnSql(source, { name });
      return `"~other".${quoteName(name)} = ${value}`;
    });
    const isOther = `"~other".${id} <> ${source.sql}.${id}`;
    return `EXISTS (SELECT 1 FROM ${sql} AS "~other" WHERE ${[...same, isOther].join(" AND ")})`;
  });
  return { meets: `${common}SELECT EXISTS (SELECT 1 FROM ${from} AND (${met.join(" OR ")}))` };
}

function updateJoined(
  t: Translation,
  update: Update,
  scope: Scope,
  common: string,
): TranslatedChange {
  t.changing.push(...variablesIn(update.assignments));
  const from = translateSource(t, update.source, scope);
  const owners = [...new Set(update.assignments.map(({ path }) => ownerOf(scope, path)))];
  const where = choice(t, scope, "where clause", update.where);
  scope.clause = "field list";
  // Several tables are changed one after the other, but from rows that were read before the first.
  const changes = owners.map((owner, place): TranslatedChange => {
    const nodes = update.assignments.filter(({ path }) => ownerOf(scope, path) === owner);
    const node = tableBehind(t, scope, update.source, owner);
    if (!node) throw serverError("notUpdatableView", owner.name, "UPDATE");
    const table = targetTable(t, node, "UPDATE", columnsOf(nodes));
    const open = openTable(t, table);
    const values = new Map<string, Piece>();
    for (const one of nodes) {
      // A default names columns of its own table alone.
      scope.preferred = one.value.kind === "default" ? owner : undefined;
      const [{ name }, value] = assigned(t, scope, open, one);
      if (value) values.set(name, value);
    }
    return updateKept(t, update, table, owner, values, common, from + and(where), place);
  });
  return changes.reduceRight((next, change) => ({ ...change, next }));
}

/** Changes a table after the new values of all rows are known. */
function updateKept(
  t: Translation,
  update: Update,
  table: Target,
  { name, sql: owner }: Source,
  found: Map<string, Piece>,
  common: string,
  from: string,
  /** The place among the tables of a join, whose rows have no order. */
  place?: number,
): TranslatedChange {
  const id = rowNumber(table.definition);
  const names = [...found.keys()].map((_, index) => `"~${index}"`);
  const list = [`${owner}.${id}`, ...[...found.values()].map(({ sql }) => sql)].join(", ");
  const query = `${common}SELECT ${list} FROM ${from}`;
  const { keep, rows } = keptRows(table, place ?? 0, query, names, place === undefined);
  const values = new Map(
    [...found].map(([column, { type }], index) => [
      column,
      { sql: `"~new".${names[index]}`, type },
    ]),
  );
  const target = '"~target"';
  const columns = tableColumns(table.definition, t);
  const source = { name, sql: target, columns };
  const all = settingAll(t, source, table, values);
  const isSame = `${target}.${id} = "~new"."~id"`;
  const passes = triggersOf(t, table, "UPDATE").length > 0;
  // Programs come here again and again, and a table that is made each time takes longer than the change.
  // What a variable counts may count once only, also if SQLite refuses the change and is asked why.
  const isStep =
    t.isKept &&
    place === undefined &&
    !passes &&
    !update.ignore &&
    !update.order &&
    !areInTurn(update.assignments);
  const kept = isStep
    ? `(WITH "~kept"(${['"~id"', ...names].join(", ")}) AS MATERIALIZED (${query}) SELECT * FROM "~kept")`
    : keep.table;
  const both = `${table.sql} AS ${target} JOIN ${kept} AS "~new"`;
  if (passes) {
    const one = newValues(t, all, source, table, `${both}${and(isSame, '"~id" = $row')}`);
    return { ...passingRows(table, "UPDATE", update, rows, one), keep };
  }
  const updating = (more?: string, conflict = "") =>
    `UPDATE ${conflict}${table.sql} AS ${target} SET ${all.sets.join(", ")} ` +
    `FROM ${kept} AS "~new"${and(isSame, more, all.changed)}`;
  const candidates = (more?: string) => ({
    columns: columns.map((column) => column.name),
    sql:
      `SELECT ${columns.map((column) => all.values.get(column.name)?.sql ?? columnSql(source, column)).join(", ")} ` +
      `FROM ${both}${and(isSame, more, all.changed)}`,
  });
  const change = {
    table,
    event: "UPDATE" as const,
    sets: [...found.keys()],
    sql: updating(),
    keep: isStep ? undefined : keep,
    candidates: candidates(),
  };
  const collisions =
    update.ignore || update.order ? collisionsOf(table, source, all, `${both}${and(isSame)}`) : {};
  if (!update.ignore && !collisions.isInTurn && !collisions.meets) return change;
  const isChosen = `"~new"."~id" IN ${boundRows}`;
  return {
    ...change,
    byRow: {
      ...collisions,
      rows,
      sql: updating(isChosen),
      silent: update.ignore ? updating(isChosen, "OR IGNORE ") : undefined,
      candidates: candidates(isChosen),
    },
  };
}

function ownerOf(scope: Scope, path: string[]): Source {
  const name = path.at(-1)!;
  const owners = scope.find(path).map(({ source }) => source);
  if (owners.length === 0 || owners.some(({ part }) => part?.knows(name) === false)) {
    scope.refuseClosed(path, "UPDATE");
    throw serverError("unknownColumn", path.join("."), "field list");
  }
  if (owners.length > 1) throw serverError("ambiguousColumn", path.join("."), "field list");
  return owners[0];
}
