import { serverError } from "../errors";
import type { Expression, QueryTail, Select } from "../reading/syntax";
import type { TableDefinition } from "../types/definitions";
import { sameName } from "../types/names";
import {
  aggregates,
  children,
  childrenOfWindow,
  formOf,
  isAggregate,
  queryIn,
} from "./expression-tree";
import type { Join, Scope, Source } from "./scope";

type Grouped = Select & QueryTail;

/** Each list of columns has different values in every row, and so decides all others. */
export type Keys = string[][];

export function keysOf({ keys, columns }: Pick<TableDefinition, "keys" | "columns">): Keys {
  const isFilled = (name?: string) =>
    columns.some((column) => !column.nullable && sameName(column.name, name ?? ""));
  return keys
    .filter(
      ({ unique, parts }) => unique && parts.every((part) => !part.length && isFilled(part.column)),
    )
    .map(({ parts }) => parts.map((part) => part.column!));
}

/** The server's own tables have no declared keys: there every column counts as decided. */
export const decided: Keys = [[]];

/** What the conditions and keys of a query say of its columns: which of them decide others. */
export class Dependencies {
  private readonly equal: { column: Expression; value: Expression; join: Join }[] = [];

  constructor(
    private readonly scope: Scope,
    { where }: Pick<Select, "where">,
  ) {
    const all = { rules: where ? [where] : [], optional: [] };
    for (const join of [all, ...scope.joins]) {
      for (const rule of join.rules) this.addEqual(rule, join);
    }
  }

  private addEqual(node: Expression, join: Join): void {
    if (node.kind !== "binary") return;
    const { left, operator, right } = node;
    if (operator === "AND") {
      this.addEqual(left, join);
      this.addEqual(right, join);
    } else if (operator === "=") {
      this.equal.push({ column: left, value: right, join }, { column: right, value: left, join });
    }
  }

  /** The name of a column that no other has; none for what comes from outside the query. */
  idOf(node: Expression): string | undefined {
    const found = node.kind === "column" && this.scope.only(this.scope.find(node.path));
    return found ? idIn(found.source, found.column.name) : undefined;
  }

  /** Everything that has one value only, where the given columns have. */
  closure(given: Iterable<string | undefined>): Set<string> {
    const known = new Set<string>();
    for (const id of given) if (id !== undefined) known.add(id);
    let size: number;
    do {
      size = known.size;
      for (const source of this.scope.sources) this.addDecided(source, known);
      for (const { column, join, value } of this.equal) {
        const id = this.idOf(column);
        const isDecided = this.firstLoose(value, known) === undefined;
        if (id && isDecided && this.decides(join, column, known)) known.add(id);
      }
    } while (known.size > size);
    return known;
  }

  /** What an outer join finds follows from the rows that it keeps, and never the other way round. */
  private decides({ optional, rules }: Join, column: Expression, known: Set<string>): boolean {
    if (optional.length === 0) return true;
    const isFound = (node: Expression) =>
      node.kind === "column" &&
      this.scope.find(node.path).some(({ source }) => optional.includes(source));
    return (
      isFound(column) && rules.every((rule) => this.firstLoose(rule, known, isFound) === undefined)
    );
  }

  /** Finds in an expression the first column that can differ where these do not. Sums differ as their groups do. */
  looseBeside(given: Expression[], groups: Expression[] = []) {
    const known = this.closure(given.map((node) => this.idOf(node)));
    const formIn = (node: Expression) => formOf(node, (column) => this.idOf(column));
    const forms = new Set(given.map(formIn));
    const isGiven = (node: Expression) => forms.has(formIn(node));
    const [ofSums] = groups.flatMap((node) => this.firstLoose(node, known, isGiven) ?? []);
    return (node: Expression, isKnown = (_: Expression) => false) =>
      this.firstLoose(node, known, (one) => isGiven(one) || isKnown(one), ofSums);
  }

  private addDecided(source: Source, known: Set<string>): void {
    const isDecided = source.keys?.some((key) =>
      key.every((name) => known.has(idIn(source, name))),
    );
    if (!isDecided) return;
    for (const { name } of source.columns) known.add(idIn(source, name));
  }

  /** The first column in an expression that is not among the known ones. */
  firstLoose(
    node: Expression,
    known: Set<string>,
    isKnown = (_: Expression) => false,
    /** The column by which sums can differ. */
    ofSums?: string,
  ): string | undefined {
    if (isKnown(node)) return undefined;
    if (node.kind === "call" && node.name === "ANY_VALUE") return undefined;
    if (node.kind === "call" && isSummedUp(node)) return ofSums;
    const id = this.idOf(node);
    if (id !== undefined) return known.has(id) ? undefined : id;
    for (const child of children(node)) {
      const loose = this.firstLoose(child, known, isKnown, ofSums);
      if (loose !== undefined) return loose;
    }
    const query = queryIn(node);
    return query && this.firstLooseWithin(query, known, isKnown);
  }

  /** The same for a part of a sub-query, which can name columns of this query anywhere. */
  private firstLooseWithin(
    part: unknown,
    known: Set<string>,
    isKnown: (node: Expression) => boolean,
  ): string | undefined {
    if (part === null || typeof part !== "object" || ArrayBuffer.isView(part)) return undefined;
    const node = part as Expression;
    const { namedWithin, sumsWithin } = this.scope;
    if (node.kind === "column") {
      return namedWithin.has(node.path) ? this.firstLoose(node, known, isKnown) : undefined;
    }
    if (node.kind === "call" && (sumsWithin.has(node) || node.name === "ANY_VALUE")) {
      return undefined;
    }
    for (const child of Object.values(node)) {
      const loose = this.firstLooseWithin(child, known, isKnown);
      if (loose !== undefined) return isKnown(node) ? undefined : loose;
    }
    return undefined;
  }
}

const isSummedUp = (node: Extract<Expression, { kind: "call" }>) =>
  (aggregates.has(node.name) && !node.over) || node.name === "GROUPING";

const idIn = (source: Source, column: string) =>
  [source.schema, source.name, column].filter(Boolean).join(".").toLowerCase();

/** Refuses what would be an arbitrary value: a column that can differ within its group. */
export function checkGroups(scope: Scope, query: Grouped, names: string[]): void {
  const isGrouped =
    query.group ||
    scope.sumsWithin.size > 0 ||
    query.items.some((item) => isAggregate(item.expression)) ||
    (query.having && isAggregate(query.having));
  if (!isGrouped && !query.distinct) return;
  const dependencies = new Dependencies(scope, query);
  const isItem = (node: Expression) =>
    node.kind === "column" &&
    node.path.length === 1 &&
    names.some((name) => sameName(name, node.path[0]));
  const groups = groupsOf(dependencies, query, names);
  // Within an expression of ORDER BY, a name means a column first.
  const order = [...(query.order ?? []).entries()].filter(([, item]) => !isItem(item.expression));
  if (query.distinct) {
    // One row stays of several, which can differ in what they are sorted by.
    const items = query.items.map(({ expression }) => expression);
    const looseIn = dependencies.looseBeside(items, groups);
    for (const [index, { expression }] of order) {
      const loose = looseIn(expression);
      if (loose !== undefined) throw serverError("notInDistinct", index + 1, loose);
    }
  }
  if (!isGrouped) return;
  const sum = query.items.findIndex(
    ({ expression }) => groups.includes(expression) && isAggregate(expression),
  );
  if (sum >= 0) throw serverError("cannotGroup", names[sum]);
  const looseIn = dependencies.looseBeside(groups);

  for (const [index, { expression }] of query.items.entries()) {
    const loose = looseIn(expression);
    if (loose === undefined) continue;
    throw query.group
      ? serverError("notInGroup", index + 1, "SELECT list", loose)
      : serverError("mixedWithGroups", index + 1, loose);
  }
  const windows = query.windows.flatMap(({ window }) => childrenOfWindow(window));
  for (const [index, node] of windows.entries()) {
    const loose = looseIn(node);
    if (loose !== undefined) throw serverError("notInGroup", index + 1, "WINDOW clause", loose);
  }
  for (const [index, { expression }] of query.group ? order : []) {
    const loose = looseIn(expression);
    if (loose !== undefined) throw serverError("notInGroup", index + 1, "ORDER BY clause", loose);
  }
  const loose = query.having && looseIn(query.having, isItem);
  if (loose) throw serverError("notGrouped", loose);
}

/** The keys of a query's result, for the query that reads from it. */
export function resultKeys(scope: Scope, query: Grouped, names: string[]): Keys {
  const isSingle = !query.group && query.items.some((item) => isAggregate(item.expression));
  if (isSingle) return decided;
  const dependencies = new Dependencies(scope, query);
  const ids = query.items.map(({ expression }) => dependencies.idOf(expression));
  const nameOf = (id: string): string | undefined => names[ids.indexOf(id)];
  const groups = groupsOf(dependencies, query, names);
  const candidates = scope.sources.flatMap((source) =>
    (source.keys ?? []).map((key) => key.map((name) => idIn(source, name))),
  );
  if (query.group) candidates.push(groups.map((node) => dependencies.idOf(node) ?? ""));
  const decidesAll = (known: Set<string>) =>
    query.group
      ? groups.every((node) => dependencies.firstLoose(node, known) === undefined)
      : scope.sources.every((source) =>
          source.columns.every(({ name }) => known.has(idIn(source, name))),
        );
  return candidates.flatMap((key) => {
    const named = key.flatMap((id) => nameOf(id) ?? []);
    return named.length === key.length && decidesAll(dependencies.closure(key)) ? [named] : [];
  });
}

/** What GROUP BY names: columns, expressions, and items of the select list by name or place. */
function groupsOf(dependencies: Dependencies, query: Grouped, names: string[]): Expression[] {
  return (query.group ?? []).map((node) => {
    if (node.kind === "literal" && typeof node.value === "number") {
      return query.items[node.value - 1]?.expression ?? node;
    }
    const isName =
      node.kind === "column" && node.path.length === 1 && dependencies.idOf(node) === undefined;
    const index = isName ? names.findIndex((name) => sameName(name, node.path[0])) : -1;
    return query.items[index]?.expression ?? node;
  });
}
