import { serverError } from "../errors";
import type { Cursor } from "./cursor";
import { readExpression, readOrder, readStar, readWindow } from "./expressions";
import type {
  Expression,
  Limit,
  Query,
  QueryTail,
  Select,
  SelectItem,
  TableSource,
  Target,
  With,
} from "./syntax";
import type { Token } from "./tokens";

/** Whether a query begins here, or in the parentheses that open here. */
export function isQueryAhead(cursor: Cursor): boolean {
  let depth = 0;
  while (isBracket(cursor.peek(depth), "(")) depth++;
  const word = cursor.peek(depth).upper;
  const begins =
    ["SELECT", "WITH", "TABLE"].includes(word) ||
    (word === "VALUES" && cursor.peek(depth + 1).upper === "ROW");
  // In `((SELECT 1) + 1)` stands a value, in `((SELECT 1) a JOIN b)` a table.
  let open = depth;
  for (let at = depth; begins && depth > 1 && cursor.peek(at).kind !== "end"; at++) {
    if (isBracket(cursor.peek(at), "(")) open++;
    if (isBracket(cursor.peek(at), ")") && --open < depth) {
      depth = open;
      if (!endsQuery(cursor.peek(at + 1))) return false;
    }
  }
  return begins;
}

function isBracket({ kind, value }: Token, bracket: "(" | ")"): boolean {
  return kind === "operator" && value === bracket;
}

/** Whether a query in parentheses can be all or the first part of a larger one, by what follows. */
function endsQuery(next: Token): boolean {
  const tails = ["UNION", "INTERSECT", "EXCEPT", "ORDER", "LIMIT", "FOR", "LOCK", "INTO"];
  return isBracket(next, ")") || (next.kind === "word" && tails.includes(next.upper));
}

export function readQuery(cursor: Cursor): Query {
  const start = cursor.token.start;
  const common = cursor.isOne("WITH") ? readWith(cursor) : undefined;
  const body = readUnion(cursor);
  const tail = readTail(cursor);
  if (!common && Object.keys(tail).length === 0) return body;
  // What stands behind a union or a query in parentheses belongs to the whole.
  const query: Query =
    !isParenthesized(cursor, body) && !body.order && !body.limit
      ? { ...body, ...tail }
      : { ...wrapped(body), ...tail, start: body.start, end: cursor.end };
  return { ...query, with: common ?? query.with, start, end: cursor.end };
}

function isParenthesized(cursor: Cursor, query: Query): boolean {
  return cursor.sql[query.start] === "(";
}

function wrapped(query: Query): Query {
  return {
    kind: "select",
    distinct: false,
    items: [{ expression: { kind: "star", path: [], start: query.start, end: query.start } }],
    from: { kind: "derived", query, alias: "~query", columns: [] },
    windows: [],
    start: query.start,
    end: query.end,
  };
}

export function readWith(cursor: Cursor): With {
  cursor.expect("WITH");
  const recursive = cursor.take("RECURSIVE");
  const tables = cursor.list(() => {
    const name = cursor.name();
    const columns = cursor.isMark("(") ? cursor.columnNames() : [];
    cursor.expect("AS");
    return { name, columns, query: cursor.inParentheses(() => readQuery(cursor)) };
  });
  return { recursive, tables };
}

function readUnion(cursor: Cursor): Query {
  const start = cursor.token.start;
  let left = readIntersection(cursor);
  for (;;) {
    const word = cursor.takeOne("UNION", "EXCEPT");
    if (!word) return left;
    const all = takeAll(cursor, word);
    const operator = word === "EXCEPT" ? "EXCEPT" : all ? "UNION ALL" : "UNION";
    const right = readIntersection(cursor);
    left = { kind: "set", operator, left, right, start, end: cursor.end };
  }
}

/** SQLite keeps equal rows apart in a union only. */
function takeAll(cursor: Cursor, operation: string): boolean {
  const all = cursor.takeOne("ALL", "DISTINCT") === "ALL";
  if (all && operation !== "UNION") throw serverError("notSupported", `${operation} ALL`);
  return all;
}

function readIntersection(cursor: Cursor): Query {
  const start = cursor.token.start;
  let left = readQueryBlock(cursor);
  while (cursor.take("INTERSECT")) {
    takeAll(cursor, "INTERSECT");
    const right = readQueryBlock(cursor);
    left = { kind: "set", operator: "INTERSECT", left, right, start, end: cursor.end };
  }
  return left;
}

function readQueryBlock(cursor: Cursor): Query {
  const start = cursor.token.start;
  if (cursor.isMark("(")) {
    const query = cursor.inParentheses(() => readQuery(cursor));
    return { ...query, start, end: cursor.end };
  }
  if (cursor.take("TABLE")) {
    const star: Expression = { kind: "star", path: [], start, end: cursor.end };
    const from: TableSource = { kind: "table", start: cursor.token.start, ...cursor.objectName() };
    const select: Select = {
      kind: "select",
      distinct: false,
      items: [{ expression: star }],
      from,
      windows: [],
    };
    return { ...select, start, end: cursor.end };
  }
  if (cursor.take("VALUES")) {
    const rows = cursor.list(() => {
      cursor.expect("ROW");
      if (cursor.isMark("(") && cursor.peek().value === ")") {
        throw serverError("notSupported", "ROW()");
      }
      return cursor.inParentheses(() => cursor.list(() => readExpression(cursor)));
    });
    return { kind: "rows", rows, start, end: cursor.end };
  }
  return readSelect(cursor);
}

const selectOptions = [
  "ALL",
  "HIGH_PRIORITY",
  "STRAIGHT_JOIN",
  "SQL_SMALL_RESULT",
  "SQL_BIG_RESULT",
  "SQL_BUFFER_RESULT",
  "SQL_NO_CACHE",
];

function readSelect(cursor: Cursor): Query {
  const start = cursor.token.start;
  cursor.expect("SELECT");
  let distinct = false;
  let countsAll = false;
  for (;;) {
    if (cursor.takeOne("DISTINCT", "DISTINCTROW")) {
      distinct = true;
    } else if (cursor.take("SQL_CALC_FOUND_ROWS")) {
      countsAll = true;
    } else if (!cursor.takeOne(...selectOptions)) {
      break;
    }
  }
  const select: Select & QueryTail = {
    kind: "select",
    distinct,
    countsAll,
    items: cursor.list(() => readSelectItem(cursor)),
    windows: [],
  };
  if (cursor.isOne("INTO")) {
    select.into = readInto(cursor);
  }
  if (cursor.take("FROM") && !cursor.take("DUAL")) {
    select.from = readSources(cursor);
  }
  if (cursor.take("WHERE")) {
    select.where = readExpression(cursor);
  }
  if (cursor.take("GROUP", "BY")) {
    select.group = cursor.list(() => readExpression(cursor));
    select.rollup = cursor.take("WITH", "ROLLUP");
  }
  if (cursor.take("HAVING")) {
    select.having = readExpression(cursor);
  }
  cursor.refuse("QUALIFY");
  if (cursor.take("WINDOW")) {
    select.windows = cursor.list(() => {
      const name = cursor.name();
      cursor.expect("AS");
      return { name, window: readWindow(cursor) };
    });
  }
  return { ...select, start, end: cursor.end };
}

function readSelectItem(cursor: Cursor): SelectItem {
  const expression = readStar(cursor) ?? readExpression(cursor);
  const aliased = cursor.take("AS");
  if (cursor.token.kind === "text" && (aliased || expression.kind !== "star")) {
    return { expression, alias: cursor.text() };
  }
  return { expression, alias: aliased || cursor.isName() ? cursor.name() : undefined };
}

function readTail(cursor: Cursor): QueryTail {
  const tail: QueryTail = {};
  if (cursor.take("ORDER", "BY")) {
    tail.order = readOrder(cursor);
  }
  if (cursor.isOne("LIMIT")) {
    tail.limit = readLimit(cursor);
  }
  for (;;) {
    if (cursor.isOne("INTO")) {
      tail.into = readInto(cursor);
    } else if (cursor.take("LOCK", "IN")) {
      cursor.expect("SHARE", "MODE");
      tail.lock = { share: true, noWait: false };
    } else if (cursor.is("FOR", "UPDATE") || cursor.is("FOR", "SHARE")) {
      cursor.next();
      const share = cursor.next().upper === "SHARE";
      if (cursor.take("OF")) {
        cursor.list(() => cursor.objectName());
      }
      const noWait = cursor.take("NOWAIT");
      tail.lock = { share, noWait, skips: !noWait && cursor.take("SKIP", "LOCKED") };
    } else {
      return tail;
    }
  }
}

export function readLimit(cursor: Cursor): Limit {
  cursor.expect("LIMIT");
  const first = readAmount(cursor);
  if (cursor.takeMark(",")) return { offset: first, count: readAmount(cursor) };
  return { count: first, offset: cursor.take("OFFSET") ? readAmount(cursor) : undefined };
}

/** Reads a whole number, a parameter or a program's variable. */
function readAmount(cursor: Cursor): Expression {
  const { token } = cursor;
  const isNumber = token.kind === "number" && /^\d+$/.test(token.value);
  if (!isNumber && token.kind !== "parameter" && !cursor.isName()) cursor.fail();
  return readExpression(cursor);
}

function readInto(cursor: Cursor): Target[] {
  cursor.expect("INTO");
  if (cursor.isOne("OUTFILE", "DUMPFILE")) throw serverError("notSupported", "SELECT INTO a file");
  return cursor.list(() => readTarget(cursor));
}

export function readTarget(cursor: Cursor): Target {
  if (cursor.token.kind === "variable") return { variable: cursor.next().value.toLowerCase() };
  const name = cursor.name();
  return { local: cursor.takeMark(".") ? `${name}.${cursor.nameAfterDot()}` : name };
}

/** Reads what follows FROM: tables, joins and derived tables. */
export function readSources(cursor: Cursor): TableSource {
  let left = readJoins(cursor);
  while (cursor.takeMark(",")) {
    left = { kind: "join", join: "JOIN", left, right: readJoins(cursor) };
  }
  return left;
}

function readJoins(cursor: Cursor): TableSource {
  let left = readSource(cursor);
  for (;;) {
    const word = { start: cursor.token.start, end: cursor.peek().start };
    const join = readJoinWords(cursor);
    if (!join) return left;
    const right = readSource(cursor);
    const source: TableSource = { kind: "join", join, left, right };
    const start = cursor.end;
    if (cursor.take("ON")) {
      source.on = readExpression(cursor);
    } else if (cursor.take("USING")) {
      source.using = cursor.columnNames();
    }
    const isNatural = join.startsWith("NATURAL");
    if (isNatural || source.using) {
      source.byName = { natural: isNatural ? word : undefined, using: { start, end: cursor.end } };
    }
    left = source;
  }
}

function readJoinWords(cursor: Cursor): string | undefined {
  const natural = cursor.take("NATURAL") ? "NATURAL " : "";
  const side = cursor.takeOne("LEFT", "RIGHT");
  if (side) {
    cursor.take("OUTER");
    cursor.expect("JOIN");
    return `${natural}${side} JOIN`;
  }
  if (cursor.takeOne("INNER", "CROSS")) {
    cursor.expect("JOIN");
    return `${natural}JOIN`;
  }
  if (cursor.takeOne("JOIN", "STRAIGHT_JOIN")) return `${natural}JOIN`;
  return natural ? cursor.fail() : undefined;
}

function readSource(cursor: Cursor): TableSource {
  cursor.refuse("LATERAL", "JSON_TABLE");
  // The way in which other programs write outer joins.
  if (cursor.isMark("{") && cursor.peek().upper === "OJ") {
    cursor.at += 2;
    const joined = readJoins(cursor);
    cursor.expectMark("}");
    return joined;
  }
  if (cursor.isMark("(")) {
    if (!isQueryAhead(cursor)) return cursor.inParentheses(() => readSources(cursor));
    const query = cursor.inParentheses(() => readQuery(cursor));
    const alias = readAlias(cursor);
    if (!alias) throw serverError("missingAlias");
    return {
      kind: "derived",
      query,
      alias,
      columns: cursor.isMark("(") ? cursor.columnNames() : [],
    };
  }
  const { start } = cursor.token;
  const name = cursor.objectName();
  refusePartition(cursor);
  cursor.refuse("TABLESAMPLE");
  const alias = readAlias(cursor);
  const isHintAt = (distance: number) =>
    ["USE", "IGNORE", "FORCE"].includes(cursor.peek(distance).upper) &&
    ["INDEX", "KEY"].includes(cursor.peek(distance + 1).upper);
  while (isHintAt(0) || (cursor.isMark(",") && isHintAt(1))) {
    cursor.takeMark(",");
    cursor.at += 2;
    if (cursor.take("FOR") && !cursor.take("JOIN")) {
      cursor.takeOne("ORDER", "GROUP");
      cursor.expect("BY");
    }
    cursor.inParentheses(() => {
      while (cursor.takeMark(",") || cursor.isOne("PRIMARY") || cursor.isName()) {
        if (!cursor.isMark(")")) {
          cursor.next();
        }
      }
    });
  }
  cursor.refuse("TABLESAMPLE");
  return { kind: "table", ...name, alias, start };
}

/** All rows lie together, so a statement for one partition would meet the others too. */
export function refusePartition(cursor: Cursor): void {
  if (cursor.isOne("PARTITION")) {
    throw serverError("notSupported", "PARTITION behind the name of a table");
  }
}

function readAlias(cursor: Cursor): string | undefined {
  const aliased = cursor.take("AS");
  if (cursor.token.kind === "text" && aliased) return cursor.text();
  return aliased || cursor.isName() ? cursor.name() : undefined;
}
