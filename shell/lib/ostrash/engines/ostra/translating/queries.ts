import { quoted } from "../../../../../../protocol/quoted-names";
import { serverError } from "../errors";
import { limitOf } from "../functions/numbers";
import {
  collated,
  isNumeric,
  isTemporal,
  sortable,
  sortsByItself,
  unified,
} from "../pieces/comparisons";
import { stampReader } from "../pieces/stamps";
import {
  type Effects,
  ofRow,
  type Piece,
  quoteName,
  type Translation,
  types,
  writeValue,
} from "../pieces/translation";
import { commonType } from "../pieces/value-types";
import { readQuery } from "../reading/queries";
import type {
  Expression,
  Limit,
  OrderItem,
  Query,
  QueryTail,
  RowList,
  SelectItem,
  SetOperation,
  TableSource,
  Window,
} from "../reading/syntax";
import { familyOf } from "../types/column-type";
import { readDecimal, rounded } from "../types/decimal";
import type { ColumnDefinition, TableDefinition, ViewDefinition } from "../types/definitions";
import { isSystemSchema, sameName } from "../types/names";
import { parseInterval } from "../types/temporal";
import { translateDocuments } from "./documents";
import { hasOneRow } from "./expression-tree";
import { choice, expression } from "./expressions";
import { decided, type Keys, keysOf } from "./grouping";
import { withSubtotals } from "./rollup";
import {
  type CommonTable,
  type Found,
  type OutputColumn,
  pathOf,
  Scope,
  type Source,
} from "./scope";
import { translateSelect, withoutStars } from "./selects";

export interface TranslatedQuery {
  sql: string;
  columns: OutputColumn[];
  effects?: Effects;
  /** Worked out only for a query around this one. */
  keys?: () => Keys;
  /** The query with its values in the form of other types, where it can stand bare in a union. */
  as?(wanted: OutputColumn[]): string;
}

/** Turns a query into SQLite's SQL and tells the columns that it answers. */
export function translateQuery(
  t: Translation,
  query: Query,
  outer?: Scope,
  isSingle = hasOneRow(query),
): TranslatedQuery {
  const scope = new Scope(outer);
  scope.hasOneRow = outer !== undefined && isSingle;
  return t.telling(() => {
    t.note({ isSlow: true });
    if (!query.with) return translateBody(t, query, scope);
    const common = translateWith(t, query, scope);
    const { sql, columns, keys } = translateBody(t, query, scope);
    return { sql: common + sql, columns, keys };
  });
}

function translateBody(t: Translation, query: Query, scope: Scope): TranslatedQuery {
  switch (query.kind) {
    case "select":
      if (!query.rollup) return translateSelect(t, query, scope);
      translateSelect(t, { ...query, rollup: false }, scope);
      return translateQuery(t, withSubtotals(t, withoutStars(query, scope), scope), scope.parent);
    case "set":
      return translateSet(t, query, scope);
    case "rows":
      return translateRows(t, query, scope);
  }
}

export function translateWith(
  t: Translation,
  { with: common }: Pick<Query, "with">,
  scope: Scope,
): string {
  const parts = common!.tables.map(({ name, columns: names, query }) => {
    const sql = quoteName(name);
    const register = ({ columns, effects, keys }: Omit<TranslatedQuery, "sql">): CommonTable => {
      const named = columns.map((column, index) => ({
        ...column,
        name: names[index] ?? column.name,
      }));
      const renamedKeys = keys?.().map((key) =>
        key.map((one) => named[columns.findIndex((column) => sameName(column.name, one))].name),
      );
      const table = { sql, columns: named, keys: renamedKeys, reads: effects?.reads };
      scope.commonTables.set(name.toLowerCase(), table);
      return table;
    };
    let body = query;
    if (common!.recursive && query.kind === "set") {
      // The parts that stand alone tell the columns that the recursive ones may use.
      const first = startOf(query, name);
      const { columns } = register({ columns: translateQuery(t, first, scope).columns });
      body = inTypesOf(columns, query, first);
    }
    const translated = translateQuery(t, body, scope);
    if (names.length > 0 && names.length !== translated.columns.length) {
      throw serverError("viewColumns");
    }
    const { columns } = register(translated);
    const twice = twiceIn(columns);
    if (twice !== undefined) throw serverError("duplicateColumn", twice);
    const list = columns.map((column) => quoteName(column.name)).join(", ");
    const once = translated.effects?.isForOnce ? "MATERIALIZED " : "";
    return `${sql}(${list}) AS ${once}(${translated.sql})`;
  });
  return `WITH ${common!.recursive ? "RECURSIVE " : ""}${parts.join(", ")} `;
}

/** The parts of a recursion that do not read it. */
function startOf(query: Query, name: string): Query {
  if (query.kind !== "set") return query;
  const reads = (source?: TableSource): boolean =>
    source?.kind === "join"
      ? reads(source.left) || reads(source.right)
      : source?.kind === "table" && !source.schema && sameName(source.name, name);
  const { left, right } = query;
  const isStart = right.kind !== "select" || !reads(right.from);
  return isStart && startOf(left, name) === left ? query : startOf(left, name);
}

/** Numbers of the recursive parts take the types that the columns have from the start. */
function inTypesOf(columns: OutputColumn[], query: Query, start: Query): Query {
  if (query === start || query.kind !== "set") return query;
  const { right } = query;
  const left = inTypesOf(columns, query.left, start);
  if (right.kind !== "select" || right.items.length !== columns.length) return { ...query, left };
  const items = right.items.map((item, index): SelectItem => {
    const { name: column, type } = columns[index];
    const { expression: operand } = item;
    const isNumber = type && ["integer", "decimal"].includes(familyOf(type));
    if (!isNumber || operand.kind === "star") return item;
    const { start, end } = operand;
    // A column that begins with TRUE can go on with any number.
    const own = type === types.flag ? { ...type } : type;
    return { ...item, expression: { kind: "cast", operand, type: own, column, start, end } };
  });
  return { ...query, left, right: { ...right, items } };
}

/** An item of the select list. */
export interface Item {
  piece: Piece;
  column: OutputColumn;
}

/** The name of a column without an alias: its own, or the text of the expression. */
export function itemName(t: Translation, node: Expression): string {
  if (node.kind === "column") return node.path.at(-1)!;
  if (node.kind === "literal" && typeof node.value === "string" && node.type === "text") {
    return node.value;
  }
  return t.sourceText.slice(node.start, node.end).trim() || "?column?";
}

/** A whole number stands for the place of a column in the select list. */
export function position(item: Expression, count: number): string | undefined {
  if (item.kind !== "literal" || typeof item.value !== "number" || item.value < 0) return undefined;
  if (item.value < 1 || item.value > count) {
    throw serverError("unknownColumn", String(item.value), "order clause");
  }
  return String(item.value);
}

/** SQLite would take a whole number for the place of a column, also one that comes of `1 IS NULL`. */
export const sortKey = (t: Translation, piece: Piece) =>
  piece.effects ? sortable(t, piece) : "NULL";

/** The piece as something that is the same for equal values, which documents can write differently. */
export const together = (t: Translation, piece: Piece) =>
  piece.type?.name === "json" ? t.call("json_order", piece.sql) : collated(piece);

/** A column of the select list that ORDER BY names, or counts from 1. */
export function ownColumn(t: Translation, node: Expression, items: Item[]): string | undefined {
  const item = ownItem(node, items);
  if (!item) return undefined;
  const isItself = sortsByItself(item.piece.type) && item.piece.kept === undefined;
  if (!isItself) {
    t.note(item.piece.effects);
    return sortable(t, item.piece);
  }
  return collated({ ...item.piece, sql: String(items.indexOf(item) + 1) });
}

export function ownItem(node: Expression, items: Item[]): Item | undefined {
  const known = position(node, items.length);
  if (known) return items[Number(known) - 1];
  if (node.kind !== "column" || node.path.length > 1) return undefined;
  return items.find(({ column }) => sameName(column.name, node.path[0]));
}

export function translateOrder(
  t: Translation,
  scope: Scope,
  order: OrderItem[] | undefined,
  own: (item: Expression) => string | undefined = () => undefined,
): string {
  if (!order?.length) return "";
  const items = order.map(({ expression: node, descending }) => {
    const sql = own(node) ?? sortKey(t, expression(t, scope, node));
    return descending ? `${sql} DESC` : sql;
  });
  return ` ORDER BY ${items.join(", ")}`;
}

export function translateWindow(t: Translation, scope: Scope, window: Window): string {
  const partition = window.partition.map((item) => together(t, expression(t, scope, item)));
  const parts = [
    window.base && quoteName(window.base),
    partition.length > 0 && `PARTITION BY ${partition.join(", ")}`,
    ...(distanceFrame(t, scope, window) ?? [
      window.order.length > 0 && translateOrder(t, scope, window.order).trim(),
      window.frame,
    ]),
  ];
  return `(${parts.filter(Boolean).join(" ")})`;
}

/** ORDER BY and frame where RANGE tells how far values may lie apart, which takes plain numbers. */
function distanceFrame(t: Translation, scope: Scope, window: Window): string[] | undefined {
  const isDistance = /^RANGE\b.*(?:\d|INTERVAL)/is.test(window.frame);
  const [item] = window.order;
  if (!isDistance || !item) return undefined;
  const { sql, type } = expression(t, scope, item.expression);
  const direction = item.descending ? " DESC" : "";
  if (isNumeric(type) && sortsByItself(type)) {
    if (familyOf(type!) !== "decimal") return undefined;
    // Distances between whole numbers are exact.
    const fractions = (window.frame.match(/\.\d+/g) ?? []).map((digits) => digits.length - 1);
    const scale = Math.max(type!.scale ?? 0, ...fractions);
    const frame = window.frame.replace(/[\d.]+/g, (distance) =>
      String(rounded(readDecimal(distance)!, scale).units),
    );
    return [`ORDER BY CAST(round(${sql} * ${10 ** scale}) AS INTEGER)${direction}`, frame];
  }
  const frame = window.frame.replace(/INTERVAL\s+([\d.]+)\s+(\w+)/gi, (_, amount, unit) => {
    const interval = parseInterval(amount, unit.toUpperCase());
    if (!interval || interval.months) throw serverError("notSupported", `RANGE by ${unit}`);
    return String(interval.micros);
  });
  if (frame === window.frame || !isTemporal(type)) {
    throw serverError("notSupported", "RANGE by a distance that is no number or INTERVAL");
  }
  return [`ORDER BY ${t.call("temporal_micros", sql)}${direction}`, frame];
}

export function translateLimit(t: Translation, scope: Scope, limit?: Limit): string {
  if (!limit) return "";
  const count = (node: Expression) => {
    const { constant, sql } = expression(t, scope, node);
    return constant === undefined
      ? `ifnull(${t.call("limit", sql)}, 0)`
      : writeValue(limitOf(constant));
  };
  return ` LIMIT ${count(limit.count)}${limit.offset ? ` OFFSET ${count(limit.offset)}` : ""}`;
}

function translateSet(
  t: Translation,
  query: SetOperation & QueryTail,
  scope: Scope,
): TranslatedQuery {
  // Scripts write thousands of them in a row.
  const rest = [query];
  let first = query.left;
  for (; first.kind === "set" && isBare(first); first = first.left) rest.push(first);
  const parts = [
    { operator: "", ...translateQuery(t, first, scope) },
    ...rest.reverse().map(({ operator, right }) => {
      const part = translateQuery(t, right, scope);
      return { ...part, operator, as: right.kind === "select" ? part.as : undefined };
    }),
  ];
  const [left] = parts;
  if (parts.some((part) => part.columns.length !== left.columns.length)) {
    throw serverError("intoVariables");
  }
  const columns = left.columns.map(({ name }, index) => ({
    name,
    type: commonType(parts.map((part) => part.columns[index])),
    column: true,
  }));
  for (const column of columns) {
    const { name, type } = column;
    scope.aliases.set(name.toLowerCase(), {
      sql: quoteName(name),
      type,
      column: true,
      effects: ofRow,
    });
  }
  scope.clause = "order clause";
  const as = (wanted: OutputColumn[]) =>
    inGroups(
      parts.map((part) => ({
        operator: part.operator,
        sql: part.as?.(wanted) ?? asTable(t, part, wanted),
      })),
      (sql) => asTable(t, { sql, columns: wanted }, wanted),
    );
  return {
    sql: sorted(t, scope, query, as(columns), columns),
    columns,
    as: isBare(query) ? as : undefined,
  };
}

const isBare = (query: QueryTail & Pick<Query, "with">) =>
  !query.with && !query.order && !query.limit;

/** SQLite takes no more than 500 parts in a row, so longer rows are made of shorter ones. */
function inGroups(
  parts: { operator: string; sql: string }[],
  asOne: (sql: string) => string,
  depth = 0,
): string {
  const most = 400;
  if (parts.length <= most) return parts.map(({ operator, sql }) => `${operator} ${sql}`).join(" ");
  // It would need more memory for calls than there is.
  if (depth > 8) throw serverError("notSupported", "thousands of mixed set operations");
  const groups: (typeof parts)[] = [];
  for (const part of parts) {
    const group = groups.at(-1);
    // What stands first is done first anyway; behind it, only like operations can be.
    const joins =
      groups.length === 1 || (part.operator === group?.[0].operator && part.operator !== "EXCEPT");
    if (group && joins && group.length < most) group.push(part);
    else groups.push([part]);
  }
  const joined = groups.map(([first, ...others]) => {
    if (others.length === 0) return first;
    const sql = inGroups([{ ...first, operator: "" }, ...others], asOne);
    return { ...first, sql: asOne(sql) };
  });
  return inGroups(joined, asOne, depth + 1);
}

/** Adds ORDER BY and LIMIT to what has no scope of its own. */
function sorted(
  t: Translation,
  scope: Scope,
  { order, limit }: QueryTail,
  sql: string,
  columns: OutputColumn[],
): string {
  const items = columns.map((column) => ({
    piece: { sql: quoteName(column.name), type: column.type },
    column,
  }));
  const sorting = translateOrder(t, scope, order, (item) => ownColumn(t, item, items));
  // Behind a union SQLite takes nothing but columns. With COLLATE it would group the whole union as its
  // last part says.
  const isPlain = order?.every(({ expression: node }) => {
    const piece = ownItem(node, items)?.piece;
    return piece && sortable(t, piece) === piece.sql;
  });
  const isWrapped = order && !isPlain;
  return (isWrapped ? `SELECT * FROM (${sql})` : sql) + sorting + translateLimit(t, scope, limit);
}

/** SQLite takes no parentheses between its set operations, only whole tables. */
function asTable(
  t: Translation,
  { sql, columns }: TranslatedQuery,
  wanted: OutputColumn[],
): string {
  const names = columns.map((_, index) => `"~${index}"`);
  const pieces = columns.map(({ type, column }, index) => ({ sql: names[index], type, column }));
  const list = sharedForm(t, pieces, wanted);
  return `SELECT ${list} FROM (WITH "~s"(${names.join(", ")}) AS (${sql}) SELECT * FROM "~s")`;
}

/** A select list in the form that the parts of a union share, so that equal values are found. */
export function sharedForm(t: Translation, pieces: Piece[], wanted: OutputColumn[]): string {
  const items = pieces.map((piece, index) => {
    const { name, type } = wanted[index];
    const sql = unified(t, piece, type);
    const column = piece.column && sql === piece.sql;
    return `${collated({ sql, type, column })} AS ${quoteName(name)}`;
  });
  return items.join(", ");
}

function translateRows(t: Translation, query: RowList & QueryTail, scope: Scope): TranslatedQuery {
  const rows = query.rows.map((row) => row.map((item) => expression(t, scope, item)));
  const other = rows.findIndex((row) => row.length !== rows[0].length);
  if (other > 0) throw serverError("valueCount", other + 1);
  const columns = rows[0].map((_, index) => ({
    name: `column_${index}`,
    type: commonType(rows.map((row) => row[index])),
  }));
  const names = columns.map(({ name }) => quoteName(name)).join(", ");
  const values = rows.map((row) => `(${row.map((item) => item.sql).join(", ")})`).join(", ");
  const sql = `SELECT * FROM (WITH "~rows"(${names}) AS (VALUES ${values}) SELECT * FROM "~rows")`;
  return { sql: sorted(t, scope, query, sql, columns), columns };
}

/** Translates what stands behind FROM and makes its columns known to the scope. */
export function translateSource(t: Translation, source: TableSource, scope: Scope): string {
  switch (source.kind) {
    case "table":
      return translateTable(t, source, scope);
    case "derived": {
      const { columns, keys, ...rows } = translateQuery(t, source.query, scope.beside());
      if (source.columns.length > 0 && source.columns.length !== columns.length) {
        throw serverError("viewColumns");
      }
      return addDerived(
        scope,
        rows,
        renamed(columns, source.columns),
        { name: source.alias, keys: source.columns.length > 0 ? undefined : keys?.() },
        source.columns.length > 0,
      );
    }
    case "join":
      return translateJoin(t, source, scope);
  }
}

const materialized = (sql: string) => `WITH "~all" AS MATERIALIZED (${sql}) SELECT * FROM "~all"`;

function renamed(columns: OutputColumn[], names: string[]): OutputColumn[] {
  return columns.map((column, index) => ({ ...column, name: names[index] ?? column.name }));
}

function twiceIn(columns: OutputColumn[]): string | undefined {
  const names = columns.map(({ name }) => name.toLowerCase());
  return names.find((one, index) => names.indexOf(one) !== index);
}

function addDerived(
  scope: Scope,
  { effects, sql }: Pick<TranslatedQuery, "effects" | "sql">,
  columns: OutputColumn[],
  name: Pick<Source, "name" | "schema" | "keys" | "part" | "read">,
  renames: boolean,
): string {
  const twice = twiceIn(columns);
  if (twice !== undefined && name.name !== "~query") throw serverError("duplicateColumn", twice);
  // A query in parentheses may name two columns alike, which are told apart by their places.
  const own = twice
    ? columns.map((column, index) => ({ ...column, origin: `~${index}` }))
    : columns;
  const { sql: alias } = scope.add({ ...name, columns: own });
  // SQLite would work these out again for each mention of their column, and not at all without any.
  const rows = effects?.isForOnce ? materialized(sql) : sql;
  if (!renames && !twice) return `(${rows}) AS ${alias}`;
  const list = own.map((column) => quoteName(column.origin ?? column.name)).join(", ");
  return `(WITH "~t"(${list}) AS (${rows}) SELECT * FROM "~t") AS ${alias}`;
}

function translateTable(
  t: Translation,
  source: Extract<TableSource, { kind: "table" }>,
  scope: Scope,
): string {
  const common = source.schema ? undefined : scope.commonTable(source.name);
  if (common) {
    const { columns, keys, reads } = common;
    t.note({ reads });
    const added = scope.add({ name: source.alias ?? source.name, columns, keys });
    return `${common.sql} AS ${added.sql}`;
  }
  const { table, read, part } = t.touch(source, "SELECT");
  if (!source.schema && source.start !== undefined) t.spellSchema(source.start, table.schema);
  const name = {
    name: source.alias ?? source.name,
    schema: source.alias ? undefined : table.schema,
  };
  if (table.kind === "table") {
    const { definition } = table;
    const isSystem = isSystemSchema(table.schema);
    const keys = isSystem ? decided : keysOf(definition);
    const columns = tableColumns(definition, isSystem ? undefined : t);
    const { sql } = scope.add({ ...name, columns, isStored: true, keys, read, part });
    t.named.set(sql.slice(1, -1), table);
    t.note({ reads: [table.sql] });
    return `${table.sql} AS ${sql}`;
  }
  const { definition } = table;
  const translate = definition.duality ? translateDocuments : translateView;
  const view = translate(t, definition, definition.schema ?? table.schema);
  return addDerived(
    scope,
    view,
    renamed(view.columns, definition.columns),
    { ...name, keys: definition.columns.length > 0 ? undefined : view.keys?.(), read, part },
    definition.columns.length > 0,
  );
}

/** Without a translation the columns as the file itself reads them. */
export function tableColumns(
  definition: Pick<TableDefinition, "columns">,
  t?: Translation,
): OutputColumn[] {
  return definition.columns.map((declared) => ({
    name: declared.name,
    type: declared.type,
    invisible: declared.invisible,
    column: true,
    declared: t && declared,
    shown: t && stampReader(t, declared.type),
  }));
}

export function translateView(
  t: Translation,
  { query, security, definer }: Pick<ViewDefinition, "query" | "security" | "definer">,
  schema: string,
): TranslatedQuery {
  const translate = () => translateQuery(t, t.around.parse(query, readQuery));
  return security === "DEFINER"
    ? t.inside(schema, query.text, translate, definer)
    : t.hostedBy("view", () => t.inside(schema, query.text, translate));
}

/** A view's columns as a table has them. */
export function viewColumns(
  t: Translation,
  view: ViewDefinition,
  schema: string,
): ColumnDefinition[] {
  const { columns } = translateView(t, view, view.schema ?? schema);
  return renamed(columns, view.columns).map(({ declared, name, type = types.text }) => ({
    name,
    type,
    nullable: declared?.nullable ?? true,
    comment: "",
  }));
}

function translateJoin(
  t: Translation,
  { left, right, join, on, using, byName }: Extract<TableSource, { kind: "join" }>,
  scope: Scope,
): string {
  const start = scope.sources.length;
  const leftColumns = scope.shown.length;
  const first = translateSource(t, left, scope);
  const before = scope.sources.length;
  const rightColumns = scope.shown.length;
  const second = translateSource(t, right, scope);
  const isRight = join.includes("RIGHT");
  const isOuter = isRight || join.includes("LEFT");
  const optional = isRight ? scope.sources.slice(start, before) : scope.sources.slice(before);
  if (isOuter) for (const source of optional) source.isOptional = true;
  const nested = right.kind === "join" ? `(${second})` : second;
  const sides = byName ? scope.joinByName(leftColumns, rightColumns, using, isRight) : [];
  scope.joins.push({
    optional: isOuter ? optional : [],
    rules: on ? [on] : sides.map(equalColumns),
  });
  const names = sides.map((both) => both.map((one) => scope.clearPath(pathOf(one))));
  if (byName && names.flat().every((path) => path !== undefined)) {
    // Columns that come later may have the same name by chance.
    const rules = names.map((both) => both.map((path) => quoted(...path!)).join(" = "));
    if (byName.natural) t.spell(byName.natural, "");
    t.spell(byName.using, ` ON ${rules.join(" AND ") || "TRUE"}`);
  }
  for (const same of sides.map((both) => both.flatMap(({ all }) => all))) {
    for (const one of same) scope.column(pathOf(one));
    const [{ column }] = same;
    if (same.some((one) => Boolean(one.column.shown) !== Boolean(column.shown))) {
      const what = `joining a TIMESTAMP by its name '${column.name}' in this time zone`;
      throw serverError("notSupported", what);
    }
  }
  const asked = choice(t, scope, "on clause", on);
  const rule = asked ? ` ON ${asked}` : using ? ` USING (${using.map(quoteName).join(", ")})` : "";
  if (!isRight) return `${first} ${join} ${nested}${rule}`;
  // SQLite forgets conditions on a union that has a RIGHT JOIN in one of its parts.
  const last = left.kind === "join" ? `(${first})` : first;
  return `${nested} ${join.replace("RIGHT", "LEFT")} ${last}${rule}`;
}

function equalColumns(both: Found[]): Expression {
  const at = { start: 0, end: 0 };
  const [left, right] = both.map(
    (one): Expression => ({ kind: "column", path: pathOf(one), ...at }),
  );
  return { kind: "binary", operator: "=", left, right, ...at };
}
