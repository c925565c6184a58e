import { quoted } from "../../../../../../protocol/quoted-names";
import { serverError } from "../errors";
import { collated } from "../pieces/comparisons";
import {
  type Effects,
  mayDiffer,
  ofRow,
  type Piece,
  quoteName,
  type Translation,
} from "../pieces/translation";
import type { Expression, OrderItem, QueryTail, Select, SelectItem } from "../reading/syntax";
import { sameName } from "../types/names";
import { and } from "./changes";
import { hasWindow, isAggregate, variablesSet } from "./expression-tree";
import { choice, condition, expression } from "./expressions";
import { checkGroups, resultKeys } from "./grouping";
import {
  type Item,
  itemName,
  ownColumn,
  ownItem,
  position,
  sharedForm,
  sortKey,
  type TranslatedQuery,
  together,
  translateLimit,
  translateOrder,
  translateSource,
  translateWindow,
} from "./queries";
import { ReadyRows } from "./ready-rows";
import { besideColumn, maybeNull, type Scope } from "./scope";

export function translateSelect(
  t: Translation,
  query: Select & QueryTail,
  scope: Scope,
): TranslatedQuery {
  const from = query.from ? ` FROM ${translateSource(t, query.from, scope)}` : "";
  scope.clause = "field list";
  const nodes = query.items.map((item) => item.expression);
  if (query.where) nodes.push(query.where);
  t.changing.push(...nodes.flatMap(variablesSet));
  const items = query.items.flatMap((item) => translateItem(t, item, scope));
  const where = choice(t, scope, "where clause", query.where);
  const plain = withoutStars(query, scope);
  const clauses = new Clauses(t, plain, scope, items, (filter) => from + and(where, filter));
  const { pieces, select } = clauses.translate();
  const names = items.map(({ column }) => column.name);
  if (t.around.onlyFullGroups) checkGroups(scope, plain, names);
  const list = pieces.map((piece, index) => {
    const sql = query.distinct ? collated(piece) : piece.sql;
    return `${sql} AS ${quoteName(names[index])}`;
  });
  // Without any row there is still a group, which has no values.
  const isOneGroup = !query.group && isSummedUp(query);
  return {
    sql: select(list.join(", ")),
    columns: items.map(({ column }) => (isOneGroup ? maybeNull(column) : column)),
    keys: () => resultKeys(scope, plain, names),
    as: query.order || query.limit ? undefined : (wanted) => select(sharedForm(t, pieces, wanted)),
  };
}

const sumsInList = ({ items }: Select) => items.some((item) => isAggregate(item.expression));

const isSummedUp = (query: Select) =>
  sumsInList(query) || (query.having !== undefined && isAggregate(query.having));

/**
 * GROUP BY and all behind it, in the order in which the server reads it: each clause knows names of those
 * before. Where SQLite would work out a value again that could then be another, the rows are made ready first.
 */
class Clauses {
  constructor(
    private readonly t: Translation,
    private readonly query: Select & QueryTail,
    private readonly scope: Scope,
    private items: Item[],
    /** FROM and WHERE, with one more condition. */
    private rows: (filter?: string) => string,
  ) {
    this.nameItems();
  }

  translate(): { pieces: Piece[]; select: (values: string) => string } {
    const { query, scope, t } = this;
    let group = this.group();
    if (group?.some(mayDiffer)) {
      this.makeReady("", (node) => !isAggregate(node) && !hasWindow(node));
      group = this.group();
    }
    // Where a sub-query comes sorted, SQLite takes its groups for sorted too, also when they are to come the other
    // way round. It does not know a key with a sign.
    const isTurned =
      query.order?.some(({ descending }) => descending) ||
      query.items.some((item) => hasWindow(item.expression));
    const sign = isTurned && scope.sources.some(({ isStored }) => !isStored) ? "+" : "";
    const keys = group?.map((piece) => (piece.effects ? sign + together(t, piece) : "NULL"));
    let grouping = keys ? ` GROUP BY ${keys.join(", ")}` : "";
    let isGrouped = query.group !== undefined || isSummedUp(query);
    let { limit, order } = query;
    const setsVariable = this.items.some(({ piece }) => piece.effects?.setsVariable);
    if (order && query.from && setsVariable && (query.group || !isGrouped)) {
      this.sortFirst(order);
      limit = undefined;
      order = undefined;
    }
    let rest = this.rest(order);
    const differs = mayDiffer(rest) && this.items.some(({ piece }) => mayDiffer(piece));
    // SQLite takes few of the sums that a sub-query names of the rows around it.
    const isSummedWithin = scope.sumsWithin.size > 0;
    if (differs || isSummedWithin) {
      const isReady = (node: Expression, piece: Piece) =>
        !hasWindow(node) && (!isSummedWithin || mayDiffer(piece));
      this.makeReady(grouping, isReady, true);
      grouping = "";
      isGrouped = false;
      rest = this.rest(order);
    }
    const { having, sorting, windows } = rest;
    const end =
      grouping +
      (isGrouped && having !== undefined ? ` HAVING ${having}` : "") +
      (windows.length > 0 ? ` WINDOW ${windows.join(", ")}` : "") +
      sorting +
      translateLimit(t, scope, limit);
    const pieces = this.items.map(({ piece }) => piece);
    if (isGrouped && !query.group && !sumsInList(query)) {
      // Of one group of all rows SQLite learns from the select list alone, never from HAVING.
      pieces[0] = { ...pieces[0], sql: besideColumn(pieces[0].sql, "count(*)") };
    }
    return {
      pieces,
      // SQLite knows HAVING only for groups; without any it filters rows like WHERE.
      select: (values) =>
        `SELECT ${query.distinct ? "DISTINCT " : ""}${values}${this.rows(isGrouped ? undefined : having)}${end}`,
    };
  }

  private nameItems(): void {
    // Of several with one name the first counts.
    for (const { piece, column } of this.items.toReversed()) {
      this.scope.aliases.set(column.name.toLowerCase(), piece);
    }
  }

  private group(): Piece[] | undefined {
    const { items, query, scope, t } = this;
    scope.clause = "group statement";
    return query.group?.map((item) => {
      const place = position(item, items.length);
      return place ? items[Number(place) - 1].piece : expression(t, scope, item);
    });
  }

  private rest(order?: OrderItem[]) {
    const { items, query, scope, t } = this;
    return t.telling(() => {
      scope.clause = "having clause";
      scope.itemsFirst = itemsBeforeColumns(query, items);
      const having = query.having && condition(t, scope, query.having);
      scope.itemsFirst = new Set();
      const windows = query.windows.map(
        ({ name, window }) => `${quoteName(name)} AS ${translateWindow(t, scope, window)}`,
      );
      scope.clause = "order clause";
      const sorting = translateOrder(t, scope, order, (node) => ownColumn(t, node, items));
      return { having, windows, sorting, effects: undefined as Effects | undefined };
    });
  }

  /** SQLite works out the select list before it sorts, but a running number counts sorted rows. */
  private sortFirst(order: OrderItem[]): void {
    const { items, query, scope, t } = this;
    scope.clause = "order clause";
    const { effects, sql } = t.telling((): Piece => {
      const sql = translateOrder(t, scope, order, (node) => {
        const piece = ownItem(node, items)?.piece;
        t.note(piece?.effects);
        return piece && sortKey(t, piece);
      });
      return { sql };
    });
    // A window would bring the rows into an order of its own again.
    const isPlain =
      !query.group &&
      !query.distinct &&
      !query.having &&
      !query.items.some((item) => hasWindow(item.expression));
    if (!isPlain || effects?.setsVariable) {
      throw serverError("notSupported", "variables set by the select list of such a sorted query");
    }
    this.makeReady(sql + translateLimit(t, scope, query.limit), () => false);
  }

  /** From now on all clauses name what these rows bring along, and with it the items that are ready. */
  private makeReady(
    /** What stands behind FROM and WHERE. */
    end: string,
    isReady: (node: Expression, piece: Piece) => boolean,
    areGrouped = false,
  ): void {
    const { items, query, rows, scope, t } = this;
    const ready = new ReadyRows(t, scope.ready, areGrouped);
    const nodes = query.items.map((item) => item.expression);
    const known = items.map(
      ({ piece }, index) => isReady(nodes[index], piece) && ready.addPiece(piece),
    );
    scope.ready = ready;
    scope.clause = "field list";
    this.items = items.map(({ column }, index) => ({
      column,
      piece: known[index] || expression(t, scope, nodes[index]),
    }));
    this.nameItems();
    this.rows = (filter) => ready.from(rows() + end) + and(filter);
  }
}

/** HAVING looks for a name in the select list, unless a column of that name makes the groups. */
function itemsBeforeColumns({ group = [], items }: Select, shown: Item[]): Set<string> {
  const isGroup = (name: string) =>
    group.some((node) => node.kind === "column" && sameName(node.path.at(-1)!, name));
  const first = shown
    .map(({ column }) => column.name)
    .filter((name, index) => items[index].expression.kind === "column" || !isGroup(name));
  return new Set(first.map((name) => name.toLowerCase()));
}

/** The same query with the columns that its stars stand for. */
export function withoutStars(query: Select & QueryTail, scope: Scope): Select & QueryTail {
  if (!hasStar(query)) return query;
  const at = { start: 0, end: 0 };
  const items = query.items.flatMap((item): SelectItem[] => {
    if (item.expression.kind !== "star") return [item];
    return scope
      .star(item.expression.path)
      .map(({ path }) => ({ expression: { kind: "column", path, ...at } }));
  });
  return { ...query, items };
}

const hasStar = ({ items }: Select) => items.some(({ expression }) => expression.kind === "star");

function translateItem(
  t: Translation,
  { expression: node, alias }: SelectItem,
  scope: Scope,
): Item[] {
  if (node.kind === "star") {
    const found = scope.star(node.path);
    if (t.view && node.end > node.start) {
      const columns = found.map(({ path }) => scope.clearPath(path));
      if (columns.every((path) => path !== undefined)) {
        const names = columns.map((path) => quoted(...path)).join(", ");
        const isTable = t.sourceText[node.end - 1] !== "*";
        t.spell(node, isTable ? `SELECT ${names} FROM` : names);
      }
    }
    return found.map(({ column, kept, sql }) => ({
      piece: { sql, kept, type: column.type, column: column.column, effects: ofRow },
      column: { ...column, origin: undefined },
    }));
  }
  const spelled = t.view?.edits.size;
  const piece = expression(t, scope, node);
  const name = alias ?? itemName(t, node);
  const isNamedByText = alias === undefined && node.kind !== "column";
  if (isNamedByText && t.view?.edits.size !== spelled) t.spellName(node, name);
  const { column, declared, fraction, type } = piece;
  return [{ piece, column: { name, type, column, declared, fraction } }];
}
