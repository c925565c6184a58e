import type { ColumnType, Value } from "../types/column-type";
import type { DualityOperation } from "../types/definitions";
import type { ObjectName } from "../types/names";

/** Where a piece of a statement stands in the statement's text. */
export interface Span {
  start: number;
  end: number;
}

export type LiteralKind =
  | "null"
  | "boolean"
  | "integer"
  | "decimal"
  | "double"
  | "text"
  | "bytes"
  | "date"
  | "time"
  | "datetime";

export type ExpressionKind =
  | { kind: "literal"; value: Value; type: LiteralKind }
  /** Its name stands between the two, whatever parentheses are around it. */
  | { kind: "column"; path: string[]; nameStart?: number; nameEnd?: number }
  | { kind: "star"; path: string[] }
  | { kind: "parameter"; index: number }
  | { kind: "variable"; name: string }
  | { kind: "assign"; name: string; value: Expression }
  | { kind: "setting"; scope: SettingScope; name: string }
  | { kind: "unary"; operator: "-" | "+" | "~" | "NOT" | "BINARY"; operand: Expression }
  | { kind: "binary"; operator: string; left: Expression; right: Expression }
  | {
      kind: "is";
      operand: Expression;
      test: "NULL" | "TRUE" | "FALSE" | "UNKNOWN";
      not: boolean;
    }
  | { kind: "between"; operand: Expression; low: Expression; high: Expression; not: boolean }
  | { kind: "in"; operand: Expression; list: Expression[] | Query; not: boolean }
  | {
      kind: "like";
      operand: Expression;
      pattern: Expression;
      escape?: Expression;
      not: boolean;
    }
  | { kind: "regexp"; operand: Expression; pattern: Expression; not: boolean }
  | {
      kind: "case";
      operand?: Expression;
      branches: { when: Expression; result: Expression }[];
      otherwise?: Expression;
    }
  /** For a column, a value that does not fit is refused as in a table. */
  | { kind: "cast"; operand: Expression; type: ColumnType; column?: string }
  | { kind: "collate"; operand: Expression; collation: string }
  | FunctionCall
  | { kind: "interval"; amount: Expression; unit: string }
  | { kind: "exists"; query: Query }
  | { kind: "query"; query: Query }
  | { kind: "row"; items: Expression[] }
  | {
      kind: "quantified";
      operator: string;
      operand: Expression;
      quantity: "ANY" | "ALL";
      query: Query;
    }
  | { kind: "match"; columns: Expression[]; search: Expression }
  | { kind: "default"; path?: string[] };

export type Expression = ExpressionKind & Span;

export interface FunctionCall {
  kind: "call";
  schema?: string;
  /** Upper case for the server's own functions when written without a schema. */
  name: string;
  /** Where the text writes the name: parentheses around the call begin before it. */
  nameStart?: number;
  arguments: Expression[];
  distinct?: boolean;
  order?: OrderItem[];
  separator?: string;
  /** ABSENT ON NULL */
  withoutNulls?: boolean;
  /** What a JSON duality view lets its users do with an object. */
  allows?: DualityOperation[];
  over?: Window | string;
}

export type SettingScope = "" | "GLOBAL" | "SESSION" | "PERSIST" | "PERSIST_ONLY";

export interface Window {
  base?: string;
  partition: Expression[];
  order: OrderItem[];
  /** The frame as written; both sides read it alike. */
  frame: string;
}

export interface OrderItem {
  expression: Expression;
  descending: boolean;
}

export interface Limit {
  count: Expression;
  offset?: Expression;
}

export type Query = Span & QueryTail & (Select | SetOperation | RowList);

export interface QueryTail {
  with?: With;
  order?: OrderItem[];
  limit?: Limit;
  lock?: { share: boolean; noWait: boolean; skips?: boolean };
  /** Variables that take the single row, `@x` or local. */
  into?: Target[];
}

export interface With {
  recursive: boolean;
  tables: { name: string; columns: string[]; query: Query }[];
}

export interface Select {
  kind: "select";
  distinct: boolean;
  /** FOUND_ROWS() is to tell how many rows there are without the limit. */
  countsAll?: boolean;
  items: SelectItem[];
  from?: TableSource;
  where?: Expression;
  group?: Expression[];
  rollup?: boolean;
  having?: Expression;
  windows: { name: string; window: Window }[];
}

export interface SelectItem {
  expression: Expression;
  alias?: string;
}

export interface SetOperation {
  kind: "set";
  operator: "UNION" | "UNION ALL" | "INTERSECT" | "EXCEPT";
  left: Query;
  right: Query;
}

export interface RowList {
  kind: "rows";
  rows: Expression[][];
}

export type TableSource =
  /** The place of its name, where a query mentions it. */
  | ({ kind: "table"; alias?: string; start?: number } & ObjectName)
  | { kind: "derived"; query: Query; alias: string; columns: string[] }
  | {
      kind: "join";
      left: TableSource;
      right: TableSource;
      /** "JOIN", "LEFT JOIN", "RIGHT JOIN", with "NATURAL " in front where given. */
      join: string;
      on?: Expression;
      using?: string[];
      /** Where NATURAL and USING stand, or could stand. */
      byName?: { natural?: Span; using: Span };
    };

export type Target = { variable: string } | { local: string };

export interface Assignment {
  /** `[schema,] [table,] column` */
  path: string[];
  value: Expression;
}

export interface Insert {
  kind: "insert";
  replace: boolean;
  ignore: boolean;
  table: ObjectName;
  columns?: string[];
  rows?: Expression[][];
  query?: Query;
  /** `VALUES … AS new (a, b)`, usable in the update part. */
  rowAlias?: { name: string; columns: string[] };
  onDuplicate?: Assignment[];
}

export interface Update {
  kind: "update";
  ignore: boolean;
  with?: With;
  source: TableSource;
  assignments: Assignment[];
  where?: Expression;
  order?: OrderItem[];
  limit?: Expression;
}

export interface Delete {
  kind: "delete";
  ignore: boolean;
  with?: With;
  /** Names or aliases of the tables to delete from, when the source joins several. */
  targets?: ObjectName[];
  source: TableSource;
  where?: Expression;
  order?: OrderItem[];
  limit?: Expression;
}

export type Change = Insert | Update | Delete;
