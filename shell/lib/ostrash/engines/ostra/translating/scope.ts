import { serverError } from "../errors";
import { type KnownPart, ofRow, type Piece, quoteName } from "../pieces/translation";
import type { Expression, FunctionCall } from "../reading/syntax";
import type { ColumnType } from "../types/column-type";
import type { ColumnDefinition, TableDefinition } from "../types/definitions";
import { findNamed, sameName } from "../types/names";
import type { Keys } from "./grouping";
import type { ReadyRows } from "./ready-rows";

export interface OutputColumn {
  name: string;
  type?: ColumnType;
  /** Comes straight from a table, with its rules for comparing texts. */
  column?: boolean;
  invisible?: boolean;
  /** Holds documents, whose key has this name. */
  documentKey?: string;
  /** The column of a table from which all values come, as that declares it. */
  declared?: ColumnDefinition;
  /** Digits behind the point that a quotient has, though its type shows fewer. */
  fraction?: number;
  /** The column's name in SQLite where the statement uses another. */
  origin?: string;
  /** Turns what the file holds into what the session sees. */
  shown?: (sql: string) => string;
  /** Nothing of the row is left where the column could be named. */
  isGone?: boolean;
}

/** A table, view or sub-query behind FROM, under the name that the statement gives it. */
export interface Source {
  name: string;
  schema?: string;
  /** Its name in SQLite's text, unique within the scope. */
  sql: string;
  columns: OutputColumn[];
  /** A table itself, and no sub-query or view. */
  isStored?: boolean;
  /** Lists of its columns that decide all others. */
  keys?: Keys;
  /** Collects the columns that the statement looks at. */
  read?: Set<string>;
  part?: KnownPart;
  /** An outer join gives rows in which it has no values. */
  isOptional?: boolean;
}

/** A column of one of the tables. */
export interface Found {
  source: Source;
  column: OutputColumn;
}

/** What is true of rows that a join brings together. An outer one leaves the optional side empty where it isn't. */
export interface Join {
  rules: Expression[];
  optional: Source[];
}

export interface CommonTable {
  sql: string;
  keys?: Keys;
  columns: OutputColumn[];
  /** The tables behind it, as SQLite calls them. */
  reads?: string[];
}

/** The names that can be seen from one place of a statement. */
export class Scope {
  readonly sources: Source[] = [];
  /** What a star stands for, in its order. `all` are the columns that a join has made one by their name. */
  readonly shown: (Found & { all: Found[] })[] = [];
  readonly joins: Join[] = [];
  /** The select list, which later clauses may name. */
  readonly aliases = new Map<string, Piece>();
  /** Those of them that come before columns of the same name, as in HAVING. */
  itemsFirst = new Set<string>();
  /** For the error about an unknown column. */
  clause = "field list";
  /** What it reads is a single value, which each row around it asks for anew. */
  hasOneRow: boolean;
  /** Set once the rows are worked out, so that columns are found there. */
  ready?: ReadyRows;
  /** Sums of the rows of this query, and names of its columns, that stand in sub-queries. */
  readonly sumsWithin = new Set<FunctionCall>();
  readonly namedWithin = new Set<string[]>();
  /** The table that a column belongs to when several have it. */
  preferred?: Source;
  /** Columns that an UPDATE has changed already, by their SQL, with their new values. */
  readonly changed = new Map<string, Piece>();
  /** Parameters of a stored function whose body stands in the place of the call. */
  readonly parameters = new Map<string, Piece>();
  readonly commonTables = new Map<string, CommonTable>();
  /** The table that an INSERT writes to, whose columns only DEFAULT can name. */
  target?: TableDefinition;
  private isBeside = false;

  constructor(
    readonly parent?: Scope,
    /** Whose rows call the stored function that is worked out here, which sees nothing of them. */
    private readonly caller?: Scope,
  ) {
    this.hasOneRow = caller?.hasOneRow ?? false;
  }

  private get around(): Scope | undefined {
    return this.parent ?? this.caller;
  }

  /** It is worked out for each row of a table, and not only for those around it. */
  get readsRows(): boolean {
    return this.caller?.readsRows ?? this.sources.length > 0;
  }

  parameter(name: string): Piece | undefined {
    return this.parameters.get(name.toLowerCase()) ?? this.parent?.parameter(name);
  }

  commonTable(name: string): CommonTable | undefined {
    return this.commonTables.get(name.toLowerCase()) ?? this.parent?.commonTable(name);
  }

  /** The scope of a sub-query behind FROM, which does not see the tables next to it. */
  beside(): Scope {
    const scope = new Scope(this.parent);
    scope.isBeside = true;
    for (const [name, table] of this.commonTables) {
      scope.commonTables.set(name, table);
    }
    return scope;
  }

  add(source: Omit<Source, "sql">, sqlName?: string): Source {
    const same = this.sources.filter((one) => sameName(one.name, source.name));
    if (same.some((one) => sameName(one.schema ?? "", source.schema ?? ""))) {
      throw serverError("notUniqueTable", source.name);
    }
    const added = { ...source, sql: quoteName(sqlName ?? this.freeName(source.name)) };
    this.sources.push(added);
    const found = source.columns.map((column) => ({ source: added, column }));
    this.shown.push(...found.map((one) => ({ ...one, all: [one] })));
    return added;
  }

  /** A name for SQLite that hides no table around it: one of another schema can be meant, and any by `perRow`. */
  private freeName(name: string): string {
    const taken = this.sources.map(({ sql }) => sql);
    for (let { around } = this as Scope; around; { around } = around) {
      taken.push(...around.sources.map(({ sql }) => sql));
    }
    let free = name;
    while (taken.some((sql) => sameName(sql, quoteName(free)))) free += "~";
    return free;
  }

  /** Those that can be meant by what stands before a column's name. */
  private meant(path: string[]): Source[] {
    const [table, schema] = path.slice(0, -1).reverse();
    return this.sources.filter(
      (source) =>
        (table === undefined || sameName(source.name, table)) &&
        (schema === undefined || sameName(source.schema ?? "", schema)),
    );
  }

  /** Whether a table of this scope is meant by what stands before a column's name. */
  means(path: string[]): boolean {
    return this.meant(path).length > 0;
  }

  /** Refuses a name that may be that of a closed column, in the same words whether there is one. */
  refuseClosed(path: string[], privilege = "SELECT"): void {
    const name = path.at(-1)!;
    for (const { part } of this.meant(path))
      if (part && !part.knows(name)) part.refuse(privilege, name);
    this.parent?.refuseClosed(path, privilege);
  }

  /** The query whose rows a sum takes: the innermost of which it names a column. */
  ownerOfSum(sum: FunctionCall, columns: string[][]): Scope | undefined {
    const isOwn = this.sumsWithin.has(sum) || columns.some((path) => this.find(path).length > 0);
    return isOwn ? this : this.parent?.ownerOfSum(sum, columns);
  }

  /** The same once a sum is translated whose sub-queries alone name columns. */
  ownerOfNames(columns: string[][]): Scope | undefined {
    const isOwn = columns.some((path) => this.namedWithin.has(path));
    return isOwn ? this : this.parent?.ownerOfNames(columns);
  }

  /** The tables of this scope alone that have a column. */
  find(path: string[]): Found[] {
    const name = path.at(-1)!;
    const found = this.meant(path).flatMap((source) => {
      const column = source.columns.find((one) => sameName(one.name, name));
      return column ? [{ source, column }] : [];
    });
    const preferred = found.filter(({ source }) => source === this.preferred);
    return preferred.length > 0 ? preferred : found;
  }

  /** Finds a column; undefined when no table in sight has it. */
  column(path: string[], from: Scope = this): Piece | undefined {
    const found = this.find(path);
    if (found.length === 0) return this.parent?.column(path, from);
    if (from !== this) this.namedWithin.add(path);
    if (found.some((one) => one.source.part?.knows(one.column.name) === false)) {
      from.refuseClosed(path);
    }
    const only = this.only(found);
    if (!only) throw serverError("ambiguousColumn", path.join("."), this.clause);
    const { source, column } = only;
    if (column.isGone) {
      throw serverError("notSupported", `${path.join(".")} behind ON DUPLICATE KEY UPDATE`);
    }
    for (const one of found) one.source.read?.add(one.column.origin ?? one.column.name);
    const sql = this.sqlOf(columnSql(source, column));
    const { column: isColumn, declared, type } = source.isOptional ? maybeNull(column) : column;
    const piece = this.changed.get(sql) ?? {
      sql,
      type,
      column: isColumn,
      declared,
      fraction: column.fraction,
      effects: ofRow,
    };
    return column.shown ? { ...piece, sql: column.shown(piece.sql), kept: piece.sql } : piece;
  }

  /** The one of them, or the one that a join has made of all. */
  only(found: Found[]): Found | undefined {
    if (found.length <= 1) return found[0];
    const [{ column }] = found;
    return this.shown.find(
      (one) => one.all.length === found.length && sameName(one.column.name, column.name),
    );
  }

  /** The table of a column that is named without it, where others are in sight or may come to be. */
  tableOf(
    path: string[],
    isAlone = this.sources.length === 1 && !this.parent,
  ): string[] | undefined {
    const found = this.find(path);
    if (found.length === 0) return this.parent?.tableOf(path, isAlone);
    const only = isAlone ? undefined : this.only(found);
    return only && this.clearPath(pathOf(only))?.slice(0, -1);
  }

  /** A column's name with its table, if that tells it from all others. */
  clearPath(path: string[]): string[] | undefined {
    const paths = [path.slice(-2), path];
    // Only tables of one name need their schemas, and an alias can be the name of another table.
    return (
      paths.find((one) => this.meant(one).length === 1) ??
      paths.find((one) => this.find(one).length === 1)
    );
  }

  sqlOf(column: string): string {
    return this.ready?.column(column) ?? column;
  }

  /** A column of each query whose rows can be seen from here, this one's last. */
  private columnsInSight(): string[] {
    const { around, isBeside, sources } = this;
    const [source] = sources.filter(({ columns }) => columns.length > 0);
    const own = source ? [this.sqlOf(columnSql(source, source.columns[0]))] : [];
    return [...((!isBeside && around?.columnsInSight()) || []), ...own];
  }

  /** A value that the rows around a sub-query find changed, although it names no column of theirs. */
  perRow(value: string): string {
    if (this.caller) return this.caller.perRow(value);
    if (this.isBeside || !this.around?.columnsInSight().length) return value;
    // SQLite would have a sum that names no column of its own query sum up the rows around.
    return besideColumn(value, this.columnsInSight().join(" + "));
  }

  /** A column as its table declares it, for DEFAULT. */
  declared(path: string[]): ColumnDefinition | undefined {
    const [found] = this.find(path);
    if (found) return found.column.declared;
    return (
      (this.target && findNamed(this.target.columns, path.at(-1)!)) ?? this.parent?.declared(path)
    );
  }

  /** The columns that a star stands for. */
  star(path: string[]): { column: OutputColumn; sql: string; kept?: string; path: string[] }[] {
    const table = path.at(-1);
    const sources = this.meant([...path, "*"]);
    if (sources.length === 0) {
      throw table === undefined ? serverError("noTablesUsed") : serverError("unknownTable", table);
    }
    for (const { columns, part } of sources) {
      const isClosed = ({ invisible, name }: OutputColumn) => !invisible && !part!.knows(name);
      if (part && columns.some(isClosed)) part.refuse("SELECT");
    }
    for (const source of sources) {
      for (const { name, invisible } of source.columns) if (!invisible) source.read?.add(name);
    }
    const all = sources.flatMap((source) => source.columns.map((column) => ({ source, column })));
    return (table === undefined ? this.shown : all)
      .filter(({ column }) => !column.invisible)
      .map((found) => {
        const { shown, ...column } = found.column;
        const sql = this.sqlOf(columnSql(found.source, column));
        const own = found.source.isOptional ? maybeNull(column) : column;
        return { column: own, sql: shown?.(sql) ?? sql, kept: shown && sql, path: pathOf(found) };
      });
  }

  /**
   * Makes one column of those with the same name on both sides of a join, which start at these places of
   * `shown`. Its value comes from the side that keeps all its rows. Answers what the two sides have.
   */
  joinByName(
    left: number,
    right: number,
    names: string[] | undefined,
    isRight: boolean,
  ): (typeof this.shown)[] {
    const sides = [this.shown.slice(left, right), this.shown.slice(right)];
    const named = (side: Found[], name: string) =>
      side.filter(({ column }) => sameName(column.name, name));
    const shared = sides[0]
      .map(({ column }) => column.name)
      .filter((name) => !names || names.some((one) => sameName(one, name)))
      .filter((name) => named(sides[1], name).length > 0);
    const missing = names?.find((name) => !shared.some((one) => sameName(one, name)));
    if (missing !== undefined) {
      this.refuseClosed([missing]);
      throw serverError("unknownColumn", missing, "from clause");
    }
    const pairs = shared.map((name) => {
      const both = this.shown.slice(left).filter(({ column }) => sameName(column.name, name));
      if (both.length > 2) throw serverError("ambiguousColumn", name, "from clause");
      return both;
    });
    const joined = pairs.map((both) => {
      return { ...both[isRight ? 1 : 0], all: both.flatMap(({ all }) => all) };
    });
    const rest = sides.flat().filter(({ column }) => named(joined, column.name).length === 0);
    this.shown.splice(left, this.shown.length, ...joined, ...rest);
    return pairs;
  }
}

export const pathOf = ({ source, column }: Found): string[] =>
  [source.schema, source.name, column.name].filter((name) => name !== undefined);

export function maybeNull({ declared, ...column }: OutputColumn): OutputColumn {
  return { ...column, declared: declared && { ...declared, nullable: true } };
}

export function columnSql(source: Source, { name, origin }: OutputColumn): string {
  return `${source.sql}.${quoteName(origin ?? name)}`;
}

/**
 * A value beside a column that is never looked at: SQLite answers a sub-query that names no column around
 * it only once for all rows.
 */
export const besideColumn = (value: string, column: string) => `iif(true, ${value}, ${column})`;
