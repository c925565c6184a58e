import { serverError } from "../errors";
import { type KnownPart, type Piece, quoteName } from "../pieces/translation";
import type { ColumnType } from "../types/column-type";
import type { ColumnDefinition, TableDefinition } from "../types/definitions";
import { findNamed, sameName } from "../types/names";
import type { Keys } from "./grouping";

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
  /** Lists of its columns that decide all others. */
  keys?: Keys;
  /** Collects the columns that the statement looks at. */
  read?: Set<string>;
  part?: KnownPart;
  /** An outer join gives rows in which it has no values. */
  isOptional?: boolean;
  /** Its columns are found only with its name in front, as those of NEW and OLD. */
  onlyQualified?: boolean;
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
  /** Columns joined by name, which belong to no single table any more. */
  readonly merged = new Set<string>();
  /** The select list, which later clauses may name. */
  readonly aliases = new Map<string, Piece>();
  /** Those of them that come before columns of the same name, as in HAVING. */
  itemsFirst = new Set<string>();
  /** For the error about an unknown column. */
  clause = "field list";
  /** The table that a column belongs to when several have it. */
  preferred?: Source;
  /** Columns that an UPDATE has changed already, by their SQL, with their new values. */
  readonly changed = new Map<string, Piece>();
  /** Parameters of a stored function whose body stands in the place of the call. */
  readonly parameters = new Map<string, Piece>();
  readonly commonTables = new Map<string, CommonTable>();
  /** The table that an INSERT writes to, whose columns only DEFAULT can name. */
  target?: TableDefinition;

  constructor(readonly parent?: Scope) {}

  parameter(name: string): Piece | undefined {
    return this.parameters.get(name.toLowerCase()) ?? this.parent?.parameter(name);
  }

  commonTable(name: string): CommonTable | undefined {
    return this.commonTables.get(name.toLowerCase()) ?? this.parent?.commonTable(name);
  }

  /** The scope of a sub-query behind FROM, which does not see the tables next to it. */
  beside(): Scope {
    const scope = new Scope(this.parent);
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
    const added = { ...source, sql: quoteName(sqlName ?? this.freeName(source)) };
    this.sources.push(added);
    return added;
  }

  /** A name for SQLite that hides no table which can still be meant, as one of another schema can. */
  private freeName({ name, schema = "" }: Pick<Source, "name" | "schema">): string {
    const taken = this.sources.map(({ sql }) => sql);
    for (let { parent } = this as Scope; parent; { parent } = parent) {
      for (const one of parent.sources) {
        if (one.schema && !sameName(one.schema, schema)) taken.push(one.sql);
      }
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
        (table === undefined ? !source.onlyQualified : sameName(source.name, table)) &&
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

  /** The tables of this scope alone that have a column. */
  find(path: string[]): { source: Source; column: OutputColumn }[] {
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
    const [{ source, column }] = found;
    if (found.some((one) => one.source.part?.knows(one.column.name) === false)) {
      from.refuseClosed(path);
    }
    if (found.length > 1 && !this.merged.has(column.name.toLowerCase())) {
      throw serverError("ambiguousColumn", path.join("."), this.clause);
    }
    if (column.isGone) {
      throw serverError("notSupported", `${path.join(".")} behind ON DUPLICATE KEY UPDATE`);
    }
    for (const one of found) one.source.read?.add(one.column.origin ?? one.column.name);
    const sql = found.length > 1 ? quoteName(column.name) : columnSql(source, column);
    const { column: isColumn, declared, type } = source.isOptional ? maybeNull(column) : column;
    const piece = this.changed.get(sql) ?? { sql, type, column: isColumn, declared };
    return column.shown ? { ...piece, sql: column.shown(piece.sql), kept: piece.sql } : piece;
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
    const [table, schema] = [...path].reverse();
    const sources = this.sources.filter(
      (source) =>
        (table === undefined || sameName(source.name, table)) &&
        (schema === undefined || sameName(source.schema ?? "", schema)),
    );
    if (sources.length === 0) {
      throw table === undefined ? serverError("noTablesUsed") : serverError("unknownTable", table);
    }
    for (const { columns, part } of sources) {
      const isClosed = ({ invisible, name }: OutputColumn) => !invisible && !part!.knows(name);
      if (part && columns.some(isClosed)) part.refuse("SELECT");
    }
    const all = sources.flatMap((source) =>
      source.columns
        .filter((column) => !column.invisible)
        .map(({ shown, ...column }) => {
          const sql = columnSql(source, column);
          const path = [...(source.schema ? [source.schema] : []), source.name, column.name];
          const own = source.isOptional ? maybeNull(column) : column;
          return { column: own, sql: shown?.(sql) ?? sql, kept: shown && sql, path };
        }),
    );
    for (const source of sources) {
      for (const { name, invisible } of source.columns) if (!invisible) source.read?.add(name);
    }
    if (table !== undefined || this.merged.size === 0) return all;
    const isMerged = ({ column }: { column: OutputColumn }) =>
      this.merged.has(column.name.toLowerCase());
    const merged = new Map(all.filter(isMerged).map((one) => [one.column.name.toLowerCase(), one]));
    const joined = [...merged.values()].map(({ column }) => ({
      column,
      sql: quoteName(column.name),
      path: [column.name],
    }));
    return [...joined, ...all.filter((one) => !isMerged(one))];
  }
}

export function maybeNull({ declared, ...column }: OutputColumn): OutputColumn {
  return { ...column, declared: declared && { ...declared, nullable: true } };
}

export function columnSql(source: Source, { name, origin }: OutputColumn): string {
  return `${source.sql}.${quoteName(origin ?? name)}`;
}
