import { serverError } from "../errors";
import { encodingOf } from "../types/character-sets";
import { isTypeAhead, readColumnType } from "./column-type";
import type { Cursor } from "./cursor";
import { readDualityObject } from "./duality";
import { isQueryAhead, readQuery } from "./queries";
import type {
  Expression,
  ExpressionKind,
  FunctionCall,
  OrderItem,
  SettingScope,
  Window,
} from "./syntax";

const comparisons = new Set(["=", "<=>", ">=", ">", "<=", "<", "<>", "!="]);

/** How strongly the other operators between two values bind. */
const strengths: Record<string, number> = {
  "|": 6,
  "&": 7,
  "<<": 8,
  ">>": 8,
  "-": 9,
  "+": 9,
  "*": 10,
  "/": 10,
  "%": 10,
  DIV: 10,
  MOD: 10,
  "^": 11,
};

const comparisonStrength = 5;

export const intervalUnits = new Set(
  (
    "MICROSECOND SECOND MINUTE HOUR DAY WEEK MONTH QUARTER YEAR SECOND_MICROSECOND " +
    "MINUTE_MICROSECOND MINUTE_SECOND HOUR_MICROSECOND HOUR_SECOND HOUR_MINUTE DAY_MICROSECOND " +
    "DAY_SECOND DAY_MINUTE DAY_HOUR YEAR_MONTH"
  ).split(" "),
);

/** Functions of the server that are written without parentheses. */
const bareFunctions = new Set([
  "CURRENT_DATE",
  "CURRENT_TIME",
  "CURRENT_TIMESTAMP",
  "CURRENT_USER",
  "LOCALTIME",
  "LOCALTIMESTAMP",
  "UTC_DATE",
  "UTC_TIME",
  "UTC_TIMESTAMP",
]);

/** Notes where an expression stands. It is new, so there is no need for a copy. */
function placed(kind: ExpressionKind, start: number, end: number): Expression {
  return Object.assign(kind, { start, end });
}

/** Reads an expression; with `strength` only up to the next operator that binds less. */
export function readExpression(cursor: Cursor, strength = 0): Expression {
  const start = cursor.token.start;
  const spanned = (kind: ExpressionKind) => placed(kind, start, cursor.end);

  let left: Expression;
  if (!cursor.mode.highNotPrecedence && cursor.isOne("NOT") && strength <= 4) {
    cursor.next();
    left = spanned({ kind: "unary", operator: "NOT", operand: readExpression(cursor, 4) });
  } else {
    left = readUnary(cursor);
  }

  for (;;) {
    const { value, upper, kind } = cursor.token;
    const operator = kind === "operator" ? value : upper;
    const joins =
      operator === "OR" || (operator === "||" && !cursor.mode.pipesAsConcat)
        ? ["OR", 1]
        : operator === "XOR"
          ? ["XOR", 2]
          : operator === "AND" || operator === "&&"
            ? ["AND", 3]
            : operator === "||"
              ? ["||", 12]
              : kind === "operator" || upper === "DIV" || upper === "MOD"
                ? [operator, strengths[operator] ?? 0]
                : ["", 0];
    const [name, binds] = joins as [string, number];
    if (binds > 0) {
      if (binds <= strength) return left;
      cursor.next();
      const right = readExpression(cursor, binds);
      left = spanned({ kind: "binary", operator: name, left, right });
    } else if (strength < comparisonStrength) {
      const compared = readComparison(cursor, left);
      if (!compared) return left;
      left = spanned(compared);
    } else {
      return left;
    }
  }
}

function readComparison(cursor: Cursor, left: Expression): ExpressionKind | undefined {
  const operand = () => readExpression(cursor, comparisonStrength);
  const mark = cursor.token;
  if (mark.kind === "operator") {
    if (!comparisons.has(mark.value)) return undefined;
    cursor.next();
    const operator = mark.value === "!=" ? "<>" : mark.value;
    const quantity = cursor.takeOne("ANY", "SOME", "ALL");
    if (quantity) {
      const isAll = quantity === "ALL";
      const query = cursor.inParentheses(() => readQuery(cursor));
      return operator === (isAll ? "<>" : "=")
        ? { kind: "in", operand: left, list: query, not: isAll }
        : { kind: "quantified", operator, operand: left, quantity: isAll ? "ALL" : "ANY", query };
    }
    return { kind: "binary", operator, left, right: operand() };
  }
  if (cursor.take("IS")) {
    const not = cursor.take("NOT");
    const test = cursor.takeOne("NULL", "TRUE", "FALSE", "UNKNOWN");
    if (!test) cursor.fail();
    return { kind: "is", operand: left, test: test as "NULL", not };
  }
  const not =
    cursor.is("NOT") && ["IN", "LIKE", "BETWEEN", "REGEXP", "RLIKE"].includes(cursor.peek().upper);
  if (not) {
    cursor.next();
  }
  if (cursor.take("IN")) {
    const isQuery = isQueryAhead(cursor);
    const list = cursor.inParentheses(() =>
      isQuery ? readQuery(cursor) : cursor.list(() => readExpression(cursor)),
    );
    return { kind: "in", operand: left, list, not };
  }
  if (cursor.take("LIKE")) {
    const pattern = operand();
    const mark = cursor.take("ESCAPE") ? operand() : undefined;
    return { kind: "like", operand: left, pattern, escape: mark, not };
  }
  if (cursor.take("BETWEEN")) {
    const low = operand();
    cursor.expect("AND");
    return { kind: "between", operand: left, low, high: operand(), not };
  }
  if (cursor.takeOne("REGEXP", "RLIKE")) {
    return { kind: "regexp", operand: left, pattern: operand(), not };
  }
  if (cursor.take("SOUNDS", "LIKE")) {
    const sound = (value: Expression): Expression => ({
      ...call("SOUNDEX", [value]),
      start: value.start,
      end: value.end,
    });
    return { kind: "binary", operator: "=", left: sound(left), right: sound(operand()) };
  }
  // Alone it is a name: SELECT count(*) member.
  if (cursor.take("MEMBER", "OF") || (cursor.peek().value === "(" && cursor.take("MEMBER"))) {
    const list = cursor.inParentheses(() => readExpression(cursor));
    return call("MEMBER_OF", [left, list]);
  }
  return undefined;
}

function readUnary(cursor: Cursor): Expression {
  const start = cursor.token.start;
  const spanned = (kind: ExpressionKind) => placed(kind, start, cursor.end);
  if (cursor.takeMark("-")) {
    const operand = readUnary(cursor);
    if (operand.kind === "literal" && typeof operand.value !== "string" && operand.value !== null) {
      if (!(operand.value instanceof Uint8Array)) {
        return spanned({ ...operand, value: -operand.value });
      }
    }
    if (operand.kind === "literal" && operand.type === "decimal") {
      const text = String(operand.value);
      const sign = /[1-9]/.test(text) ? "-" : "";
      return spanned({ ...operand, value: text.startsWith("-") ? text.slice(1) : sign + text });
    }
    return spanned({ kind: "unary", operator: "-", operand });
  }
  if (cursor.takeMark("+")) return readUnary(cursor);
  if (cursor.takeMark("~")) {
    return spanned({ kind: "unary", operator: "~", operand: readUnary(cursor) });
  }
  if (cursor.takeMark("!") || (cursor.mode.highNotPrecedence && cursor.take("NOT"))) {
    return spanned({ kind: "unary", operator: "NOT", operand: readUnary(cursor) });
  }
  if (cursor.take("BINARY")) {
    return spanned({ kind: "unary", operator: "BINARY", operand: readUnary(cursor) });
  }
  let value = spanned(readPrimary(cursor));
  for (;;) {
    if (cursor.take("COLLATE")) {
      value = spanned({
        kind: "collate",
        operand: value,
        collation: cursor.textOrName().toLowerCase(),
      });
    } else if (cursor.isMark("->") || cursor.isMark("->>")) {
      const plain = cursor.next().value === "->>";
      const path = spanned(textLiteral(cursor.text()));
      const found = call("JSON_EXTRACT", [value, path]);
      value = spanned(plain ? call("JSON_UNQUOTE", [spanned(found)]) : found);
    } else {
      return value;
    }
  }
}

function textLiteral(value: string): ExpressionKind {
  return { kind: "literal", value, type: "text" };
}

function call(name: string, args: Expression[]): FunctionCall {
  return { kind: "call", name, arguments: args };
}

function readPrimary(cursor: Cursor): ExpressionKind {
  const token = cursor.token;
  switch (token.kind) {
    case "text":
      return textLiteral(cursor.text());
    case "number":
      cursor.next();
      return readNumber(token.value);
    case "bytes":
      cursor.next();
      return { kind: "literal", value: token.bytes!, type: "bytes" };
    case "parameter":
      cursor.next();
      return { kind: "parameter", index: cursor.parameterIndex(token) };
    case "variable":
      cursor.next();
      if (cursor.takeMark(":=")) {
        return { kind: "assign", name: token.value.toLowerCase(), value: readExpression(cursor) };
      }
      return { kind: "variable", name: token.value.toLowerCase() };
    case "setting":
      cursor.next();
      return { kind: "setting", ...readSettingName(token.value, cursor) };
    case "name":
      return readNameOrCall(cursor);
    case "word":
      return readWord(cursor);
  }
  // A dot alone in front means the current schema, as for tables.
  if (cursor.takeMark(".")) return readNameOrCall(cursor);
  if (cursor.isMark("(")) {
    if (isQueryAhead(cursor)) {
      return { kind: "query", query: cursor.inParentheses(() => readQuery(cursor)) };
    }
    const items = cursor.inParentheses(() => cursor.list(() => readExpression(cursor)));
    return items.length === 1 ? items[0] : { kind: "row", items };
  }
  if (cursor.takeMark("{")) {
    const kind = cursor.next().upper;
    const value = readExpression(cursor);
    cursor.expectMark("}");
    const type = { D: "date", T: "time", TS: "datetime" }[kind] as "date" | undefined;
    return type && value.kind === "literal" ? { ...value, type } : value;
  }
  cursor.fail();
}

function readNumber(text: string): ExpressionKind {
  if (/e/i.test(text)) return { kind: "literal", value: Number(text), type: "double" };
  if (/^\d+$/.test(text)) {
    const number = Number(text);
    return {
      kind: "literal",
      value: Number.isSafeInteger(number) ? number : BigInt(text),
      type: "integer",
    };
  }
  return { kind: "literal", value: text.startsWith(".") ? `0${text}` : text, type: "decimal" };
}

export function readSettingName(
  value: string,
  cursor: Cursor,
): { scope: SettingScope; name: string } {
  let name = value;
  // @@global . x and @@`x` come as several tokens.
  while (cursor.takeMark(".")) {
    name += `.${cursor.nameAfterDot()}`;
  }
  const scope = /^(global|session|local|persist|persist_only)\./i.exec(name);
  return {
    scope: (scope?.[1].toUpperCase().replace("LOCAL", "SESSION") ?? "") as SettingScope,
    name: name.slice(scope?.[0].length ?? 0).toLowerCase(),
  };
}

function readWord(cursor: Cursor): ExpressionKind {
  const word = cursor.token.upper;
  const isCall = cursor.peek().kind === "operator" && cursor.peek().value === "(";
  if (cursor.peek().kind === "text" && !isCall) {
    // DATE '2024-01-31', and texts with the name of their character set in front.
    const type = { DATE: "date", TIME: "time", TIMESTAMP: "datetime" }[word];
    if (type || word.startsWith("_")) {
      cursor.next();
      return { kind: "literal", value: cursor.text(), type: (type ?? "text") as "date" };
    }
  }
  if (word.startsWith("_") && cursor.peek().kind === "bytes") {
    cursor.next();
    const bytes = cursor.next().bytes!;
    if (word === "_BINARY") return { kind: "literal", value: bytes, type: "bytes" };
    const encoding = encodingOf(word.slice(1).toLowerCase());
    return textLiteral(new TextDecoder(encoding, { ignoreBOM: true }).decode(bytes));
  }
  switch (word) {
    case "NULL":
      cursor.next();
      return { kind: "literal", value: null, type: "null" };
    case "TRUE":
    case "FALSE":
      cursor.next();
      return { kind: "literal", value: word === "TRUE" ? 1 : 0, type: "boolean" };
    case "CASE":
      return readCase(cursor);
    case "EXISTS":
      cursor.next();
      return { kind: "exists", query: cursor.inParentheses(() => readQuery(cursor)) };
    case "INTERVAL":
      return readInterval(cursor);
    case "DEFAULT":
      cursor.next();
      return {
        kind: "default",
        path: isCall ? cursor.inParentheses(() => readPath(cursor)) : undefined,
      };
    case "MATCH":
      return readMatch(cursor);
  }
  if (bareFunctions.has(word)) {
    cursor.next();
    const args = cursor.takeMark("(") ? readArguments(cursor) : [];
    return call(word, args);
  }
  if (isCall) {
    const { start } = cursor.next();
    cursor.next();
    return readCall(cursor, word, start);
  }
  return readNameOrCall(cursor);
}

/** Reads a column's name, which may have its table and schema in front. */
function readPath(cursor: Cursor): string[] {
  const path = [cursor.name()];
  while (cursor.takeMark(".")) path.push(cursor.nameAfterDot());
  return path;
}

function readNameOrCall(cursor: Cursor): ExpressionKind {
  const nameStart = cursor.token.start;
  const path = [cursor.name()];
  while (cursor.isMark(".")) {
    cursor.next();
    if (cursor.takeMark("*")) return { kind: "star", path };
    path.push(cursor.nameAfterDot());
  }
  if (cursor.isMark("(") && path.length <= 2) {
    cursor.next();
    const [schema, name] = path.length === 2 ? path : [undefined, path[0]];
    return { kind: "call", schema, name, nameStart, arguments: readArguments(cursor) };
  }
  if (path.length > 3) cursor.fail();
  return { kind: "column", path, nameStart, nameEnd: cursor.end };
}

/** Reads the arguments of a call whose parenthesis has been read. */
function readArguments(cursor: Cursor): Expression[] {
  if (cursor.takeMark(")")) return [];
  const args = cursor.list(() => readExpression(cursor));
  cursor.expectMark(")");
  return args;
}

function word(cursor: Cursor): Expression {
  const token = cursor.next();
  return { ...textLiteral(token.upper), start: token.start, end: token.end };
}

/** Some of the server's functions have a grammar of their own between the parentheses. */
const ownGrammar: Record<string, (cursor: Cursor) => ExpressionKind> = {
  CAST: (cursor) => {
    const operand = readExpression(cursor);
    cursor.refuse("AT LOCAL", "AT TIME ZONE");
    cursor.expect("AS");
    const type = readCastType(cursor);
    cursor.refuse("ARRAY");
    cursor.expectMark(")");
    return { kind: "cast", operand, type };
  },
  CONVERT: (cursor) => {
    const operand = readExpression(cursor);
    if (cursor.take("USING")) {
      const charset = cursor.textOrName().toLowerCase();
      cursor.expectMark(")");
      const name = charset === "binary" ? "binary" : "char";
      return { kind: "cast", operand, type: { name, charset } };
    }
    cursor.expectMark(",");
    const type = readCastType(cursor);
    cursor.expectMark(")");
    return { kind: "cast", operand, type };
  },
  EXTRACT: (cursor) => {
    const unit = word(cursor);
    cursor.expect("FROM");
    return call("EXTRACT", [unit, ...readArguments(cursor)]);
  },
  POSITION: (cursor) => {
    const part = readExpression(cursor, comparisonStrength);
    cursor.expect("IN");
    return call("LOCATE", [part, ...readArguments(cursor)]);
  },
  TRIM: (cursor) => {
    const side = cursor.takeOne("LEADING", "TRAILING", "BOTH") ?? "BOTH";
    const name = { LEADING: "TRIM_LEADING", TRAILING: "TRIM_TRAILING", BOTH: "TRIM" }[side]!;
    const first = cursor.isOne("FROM") ? undefined : readExpression(cursor);
    if (cursor.take("FROM")) {
      return call(name, [...readArguments(cursor), ...(first ? [first] : [])]);
    }
    cursor.expectMark(")");
    return call(name, [first!]);
  },
  SUBSTRING: (cursor) => {
    const args = [readExpression(cursor)];
    while (cursor.takeMark(",") || cursor.takeOne("FROM", "FOR")) {
      args.push(readExpression(cursor));
    }
    cursor.expectMark(")");
    return call("SUBSTRING", args);
  },
  TIMESTAMPDIFF: (cursor) => readWithUnit(cursor, "TIMESTAMPDIFF"),
  TIMESTAMPADD: (cursor) => readWithUnit(cursor, "TIMESTAMPADD"),
  GET_FORMAT: (cursor) => readWithUnit(cursor, "GET_FORMAT"),
  CHAR: (cursor) => {
    const { start } = cursor.token;
    const args = cursor.list(() => readExpression(cursor));
    const charset = cursor.take("USING") ? cursor.textOrName().toLowerCase() : "binary";
    cursor.expectMark(")");
    const bytes = call("CHAR", args);
    if (charset === "binary") return bytes;
    const operand = { ...bytes, start, end: cursor.end };
    return { kind: "cast", operand, type: { name: "char", charset } };
  },
  JSON_DUALITY_OBJECT: readDualityObject,
  JSON_VALUE: (cursor) => {
    const operand = readExpression(cursor);
    cursor.expectMark(",");
    const found = call("JSON_VALUE", [operand, readExpression(cursor)]);
    const type = cursor.take("RETURNING") ? readCastType(cursor) : undefined;
    while (cursor.take("NULL", "ON")) cursor.takeOne("EMPTY", "ERROR");
    cursor.refuse("ERROR", "DEFAULT");
    cursor.expectMark(")");
    const value = { ...found, start: operand.start, end: cursor.end };
    return type ? { kind: "cast", operand: value, type } : found;
  },
  ROW: (cursor) => ({ kind: "row", items: readArguments(cursor) }),
  VALUES: (cursor) => {
    const name = readPath(cursor).at(-1)!;
    cursor.expectMark(")");
    return { kind: "column", path: ["excluded", name] };
  },
};
ownGrammar.SUBSTR = ownGrammar.SUBSTRING;
ownGrammar.MID = ownGrammar.SUBSTRING;

function readWithUnit(cursor: Cursor, name: string): ExpressionKind {
  const unit = word(cursor);
  cursor.expectMark(",");
  return call(name, [unit, ...readArguments(cursor)]);
}

function readCastType(cursor: Cursor) {
  const unsigned = cursor.takeOne("SIGNED", "UNSIGNED");
  if (unsigned) {
    cursor.takeOne("INTEGER", "INT");
    return { name: "bigint", unsigned: unsigned === "UNSIGNED" };
  }
  if (!isTypeAhead(cursor)) cursor.fail();
  const bare = !(cursor.peek().kind === "operator" && cursor.peek().value === "(");
  const type = readColumnType(cursor);
  // CHAR without a length keeps the whole text here, unlike a column of that type.
  return bare && ["char", "binary"].includes(type.name) ? { ...type, length: undefined } : type;
}

/** Reads the `*` for all columns, where one can stand. */
export function readStar(cursor: Cursor): Expression | undefined {
  const { start, end } = cursor.token;
  return cursor.takeMark("*") ? { kind: "star", path: [], start, end } : undefined;
}

function readCall(cursor: Cursor, name: string, nameStart: number): ExpressionKind {
  const own = ownGrammar[name];
  if (own) return own(cursor);
  const result: FunctionCall = { ...call(name, []), nameStart };
  if (name === "COUNT" && cursor.peek().value === "*") cursor.take("ALL");
  const star = name === "COUNT" ? readStar(cursor) : undefined;
  if (star) {
    result.arguments = [star];
  } else if (!cursor.isMark(")")) {
    result.distinct = cursor.takeOne("DISTINCT", "ALL") === "DISTINCT";
    cursor.take("ALL");
    result.arguments = cursor.list(() => readExpression(cursor));
    if (cursor.take("ORDER", "BY")) {
      result.order = readOrder(cursor);
    }
    if (cursor.take("SEPARATOR")) {
      result.separator = cursor.text();
    }
    if (name === "JSON_ARRAYAGG" && !cursor.take("NULL", "ON", "NULL")) {
      result.withoutNulls = cursor.take("ABSENT", "ON", "NULL");
    }
  }
  cursor.expectMark(")");
  cursor.refuse("IGNORE");
  cursor.take("RESPECT", "NULLS");
  if (cursor.take("OVER")) {
    result.over = cursor.isMark("(") ? readWindow(cursor) : cursor.name();
  }
  return result;
}

export function readOrder(cursor: Cursor): OrderItem[] {
  return cursor.list(() => {
    const expression = readExpression(cursor);
    return { expression, descending: cursor.takeOne("ASC", "DESC") === "DESC" };
  });
}

/** Groups may name an order, which tells nothing about them. */
function readGroups(cursor: Cursor): Expression[] {
  return readOrder(cursor).map(({ expression }) => expression);
}

export function readWindow(cursor: Cursor): Window {
  return cursor.inParentheses(() => {
    const base = cursor.isName() ? cursor.name() : undefined;
    const partition = cursor.take("PARTITION", "BY") ? readGroups(cursor) : [];
    const order = cursor.take("ORDER", "BY") ? readOrder(cursor) : [];
    const start = cursor.token.start;
    if (cursor.isOne("ROWS", "RANGE", "GROUPS")) {
      while (!cursor.isMark(")") && !cursor.atEnd) {
        const token = cursor.next();
        if (token.kind !== "word" && token.kind !== "number") {
          throw serverError("notSupported", `a window's frame with ${cursor.slice(token.start)}`);
        }
      }
    }
    return { base, partition, order, frame: cursor.slice(start, cursor.token.start).trim() };
  });
}

function readCase(cursor: Cursor): ExpressionKind {
  cursor.expect("CASE");
  const operand = cursor.isOne("WHEN") ? undefined : readExpression(cursor);
  const branches = [];
  while (cursor.take("WHEN")) {
    const when = readExpression(cursor);
    cursor.expect("THEN");
    branches.push({ when, result: readExpression(cursor) });
  }
  if (branches.length === 0) cursor.fail();
  const otherwise = cursor.take("ELSE") ? readExpression(cursor) : undefined;
  cursor.expect("END");
  return { kind: "case", operand, branches, otherwise };
}

function readInterval(cursor: Cursor): ExpressionKind {
  cursor.expect("INTERVAL");
  const start = cursor.at;
  const amount = readExpression(cursor);
  if (intervalUnits.has(cursor.token.upper)) {
    return { kind: "interval", amount, unit: cursor.next().upper };
  }
  // INTERVAL(5, 1, 10) tells the place of a number in a list. What follows is no part of it.
  if (cursor.tokens[start].value !== "(") cursor.fail();
  cursor.at = start + 1;
  return call("INTERVAL", readArguments(cursor));
}

function readMatch(cursor: Cursor): ExpressionKind {
  cursor.expect("MATCH");
  const columns = cursor.takeMark("(")
    ? readArguments(cursor)
    : cursor.list(() => readExpression(cursor, comparisonStrength));
  cursor.expect("AGAINST");
  cursor.expectMark("(");
  const search = readExpression(cursor, comparisonStrength);
  while (!cursor.isMark(")") && cursor.token.kind === "word") {
    cursor.refuse("EXPANSION");
    cursor.next();
  }
  cursor.expectMark(")");
  return { kind: "match", columns, search };
}
