import { serverError } from "../errors";
import { userFunctions } from "../functions";
import { jsonArguments } from "../functions/json";
import { calculate, decimalConstant } from "../pieces/arithmetic";
import {
  asNumber,
  asTextSql,
  certainNumber,
  collated,
  comparable,
  ignoresCase,
  isBare,
  isBytes,
  isFreeText,
  isNumeric,
  isTemporal,
  tellsCase,
  today,
  unified,
} from "../pieces/comparisons";
import { isStamp, readable, shown } from "../pieces/stamps";
import {
  mayDiffer,
  type Piece,
  quoteText,
  type Translation,
  types,
  writeValue,
} from "../pieces/translation";
import { commonType, numberType, typeOfValue, variableType } from "../pieces/value-types";
import type { Expression, FunctionCall } from "../reading/syntax";
import { encodingOf } from "../types/character-sets";
import { type ColumnType, familyOf, isTextual, type Value } from "../types/column-type";
import { comparableValue, readDecimal } from "../types/decimal";
import {
  formatDate,
  formatDuration,
  formatMoment,
  parseDuration,
  parseMoment,
} from "../types/temporal";
import { callFunction } from "./calls";
import { defaultOf, fitted } from "./column-values";
import { documentKey } from "./documents";
import { children } from "./expression-tree";
import { translateQuery } from "./queries";
import { comparableRows, compare, fields, onlyRow, rowSql, rowsOf } from "./row-values";
import { Scope } from "./scope";

type Kind = Expression["kind"];
type Node<K extends Kind> = Extract<Expression, { kind: K }>;

/** Turns an expression into SQLite's SQL. What it answers can stand inside any other piece. */
export function expression(t: Translation, scope: Scope, node: Expression): Piece {
  const translate = translators[node.kind] as (
    t: Translation,
    scope: Scope,
    node: Expression,
  ) => Piece;
  return t.telling(() => translate(t, scope, node));
}

/** The expression as a condition, with the truth that the server gives to texts. */
export function condition(t: Translation, scope: Scope, node: Expression): string {
  const piece = expression(t, scope, node);
  if (!isNumeric(piece.type) && piece.type) return certainNumber(t, piece);
  // Beside window functions SQLite takes a bare column behind a sub-query's ON for a part of its WHERE.
  const isBareRule = scope.clause === "on clause" && piece.sql.endsWith('"');
  return isBareRule ? `+${piece.sql}` : piece.sql;
}

/**
 * What WHERE or ON asks of rows. Also in a change it refuses no value: SQLite may ask for a part of it first,
 * with rows that the other parts leave out.
 */
export function choice(
  t: Translation,
  scope: Scope,
  clause: "on clause" | "where clause",
  node?: Expression,
): string | undefined {
  scope.clause = clause;
  const { changes } = t;
  t.changes = false;
  const rule = node && condition(t, scope, node);
  t.changes = changes;
  return rule;
}

const translators: { [K in Kind]: (t: Translation, scope: Scope, node: Node<K>) => Piece } = {
  literal(t, _, { value, type }) {
    if (type === "date" || type === "time" || type === "datetime") {
      return temporalLiteral(String(value), type, t.around.zone);
    }
    const known: Record<string, ColumnType | undefined> = {
      boolean: types.flag,
      double: types.double,
      text: types.text,
      bytes: types.bytes,
    };
    const isBeyond = typeof value === "bigint" && (value >= 2n ** 64n || value < -(2n ** 63n));
    if (type === "decimal" || isBeyond) return decimalConstant(String(value));
    if (type === "integer")
      return { sql: writeValue(value), type: typeOfValue(value), constant: value };
    return { sql: writeValue(value), type: known[type], constant: value };
  },

  column(t, scope, { path, nameStart }) {
    if (path.length <= 2) {
      const parameter = path.length === 1 ? scope.parameter(path[0]) : undefined;
      const local = t.depth === 0 ? t.around.local(path.join(".")) : undefined;
      if (parameter) return parameter;
      if (local) {
        const { value, type } = local;
        const sql = t.bindLocal(path.join("."), local);
        return { sql, type, constant: t.isKept ? undefined : value, fraction: type.scale };
      }
    }
    const name = path.length === 1 ? path[0].toLowerCase() : "";
    const item = scope.aliases.get(name);
    const column = scope.itemsFirst.has(name) ? undefined : scope.column(path);
    const table = t.view && column && name ? scope.tableOf(path) : undefined;
    if (table && nameStart !== undefined) t.spellTable(nameStart, table);
    const found = column ?? item;
    if (found) return found;
    scope.refuseClosed(path);
    throw serverError("unknownColumn", path.join("."), scope.clause);
  },

  star() {
    return { sql: "*" };
  },

  parameter(t, _, { index }) {
    const given = t.parameters[index];
    if (!given) throw serverError("parameterCount", "EXECUTE");
    const { value, type = typeOfValue(value) } = given;
    // A quotient has more digits than its type shows.
    const fraction = type && familyOf(type) === "decimal" ? readDecimal(value)?.scale : undefined;
    const sql = t.bind(comparableValue(value, type));
    return { sql, type, constant: value, fraction };
  },

  variable(t, scope, { name }) {
    const { value, type } = t.around.variable(name);
    const known = t.assigned.get(name) ?? type ?? typeOfValue(value);
    const sql = t.call("variable", writeValue(name));
    const isChanging = t.changing.includes(name) || t.assigned.has(name);
    if (isChanging) t.note({ isForOnce: true });
    return { sql: isChanging ? scope.perRow(sql) : sql, type: known };
  },

  assign(t, scope, { name, value }) {
    const piece = expression(t, scope, value);
    const type = piece.type && variableType(piece.type);
    if (type) t.assigned.set(name, type);
    t.note({ isForOnce: true, setsVariable: true });
    const digits =
      type && familyOf(type) === "decimal" ? [type.length ?? 10, type.scale ?? 0].map(String) : [];
    const sql = t.call("set_variable", writeValue(name), readable(piece), ...digits);
    const isPerRow = t.changing.includes(name) || scope.hasOneRow;
    return { sql: isPerRow ? scope.perRow(sql) : sql, type };
  },

  setting(t, _, { scope, name }) {
    const value = t.around.setting(scope, name);
    return { sql: writeValue(value), type: typeOfValue(value), constant: value };
  },

  unary(t, scope, { operator, operand }) {
    const piece = expression(t, scope, operand);
    switch (operator) {
      case "NOT":
        return {
          sql: `(NOT ${certainNumber(t, piece)})`,
          type: types.flag,
        };
      case "BINARY":
        return { sql: `(${piece.sql} COLLATE BINARY)`, type: binaryType(piece.type) };
      case "~":
        return isBytes(piece.type) && piece.constant === undefined
          ? { sql: t.call("inverted_bytes", piece.sql), type: types.bytes }
          : { sql: t.call("bit_not", asNumber(t, piece)), type: types.unsigned };
      default:
        return negated(t, piece);
    }
  },

  binary(t, scope, { operator, left, right }) {
    if (operator === "AND" || operator === "OR") {
      const nodes = [right];
      let first = left;
      for (; first.kind === "binary" && first.operator === operator; first = first.left) {
        nodes.push(first.right);
      }
      const conditions = [...nodes, first].reverse().map((node) => condition(t, scope, node));
      return { sql: joined(conditions, operator), type: types.flag };
    }
    if (operator === "XOR") {
      const [one, other] = [condition(t, scope, left), condition(t, scope, right)];
      return { sql: `((NOT ${one}) <> (NOT ${other}))`, type: types.flag };
    }
    if (comparisonOperators[operator]) {
      return compare(t, scope, comparisonOperators[operator], left, right);
    }
    if (operator === "||") {
      return callFunction(t, scope, {
        kind: "call",
        name: "CONCAT",
        arguments: [left, right],
      });
    }
    return left.kind === "interval" || right.kind === "interval"
      ? moved(t, scope, operator, left, right)
      : calculate(t, operator, expression(t, scope, left), expression(t, scope, right));
  },

  is(t, scope, { operand, test, not }) {
    const piece = expression(t, scope, operand);
    const value = test === "NULL" || test === "UNKNOWN" ? "NULL" : test;
    const sql =
      value === "NULL" ? piece.sql : `(${isNumeric(piece.type) ? piece.sql : asNumber(t, piece)})`;
    return { sql: `(${sql} IS ${not ? "NOT " : ""}${value})`, type: types.flag };
  },

  between(t, scope, { operand, low, high, not }) {
    const given = expression(t, scope, operand);
    const [least, most] = [low, high].map((node) => beside(t, scope, given, node));
    const value = documentKey(scope, operand, [least, most]) ?? given;
    const [from, lowest] = comparable(t, value, least, true);
    const [to, highest] = comparable(t, value, most, true);
    const word = not ? "NOT " : "";
    if (from === to) {
      return { sql: `(${from} ${word}BETWEEN ${lowest} AND ${highest})`, type: types.flag };
    }
    const { known, after } = workedOutOnce(t, [value]);
    const above = comparable(t, known[0], least, true).join(" >= ");
    const below = comparable(t, known[0], most, true).join(" <= ");
    return { sql: after(`(${word}(${above} AND ${below}))`), type: types.flag };
  },

  in(t, scope, { operand, list, not }) {
    const word = not ? "NOT IN" : "IN";
    const given = fields(t, scope, operand);
    const valueBeside = (others: Piece[]) => {
      const key = documentKey(scope, operand, others);
      return key ? [key] : given;
    };
    if (!Array.isArray(list)) {
      const { items, select } = rowsOf(t, scope, list);
      const [value, item] = comparableRows(t, valueBeside(items), items);
      return { sql: `(${rowSql(value)} ${word} ${select(item)})`, type: types.flag };
    }
    const others = list.map((item) => fields(t, scope, item));
    // IN would leave out the rules for comparing texts that each column brings.
    const isBound = others.some((other) => other.some(({ column }) => column));
    const { after, tests, value } = compareAll(t, valueBeside(others.flat()), others, !isBound);
    if (value !== undefined) {
      const values = tests.join(", ");
      const all = operand.kind === "row" ? `VALUES ${values}` : values;
      return { sql: `(${value} ${word} (${all}))`, type: types.flag };
    }
    return { sql: after(`(${not ? "NOT " : ""}${joined(tests, "OR")})`), type: types.flag };
  },

  like(t, scope, { operand, pattern, escape: mark, not }) {
    const value = expression(t, scope, operand);
    const wanted = settled(t, scope, pattern);
    const escaping = mark ? expression(t, scope, mark).constant : "\\";
    const [text, form] = [asTextSql(t, value), asTextSql(t, wanted)];
    // A pattern known now without escapes needs nothing but SQLite's own operator.
    const simple =
      typeof wanted.constant === "string" && !wanted.constant.includes(String(escaping));
    // Where a key finds all of "a%", SQLite drops the test, and its LEFT JOIN then the rows without a match.
    const tested = simple ? form.replace(/%'$/, "%%'") : `(${form} || '')`;
    const isExact = [value, wanted].some(({ type }) => tellsCase(type) || isBytes(type));
    const sql = isExact
      ? t.call("like_exact", text, form, writeValue(escaping ?? "\\"))
      : `${text} LIKE ${tested}${simple || !escaping ? "" : ` ESCAPE ${writeValue(escaping)}`}`;
    const start = (isExact || isTemporal(value.type)) && startOf(value, wanted.constant, escaping);
    const narrowed = start ? `${value.sql} GLOB ${quoteText(`${start}*`)} AND ${sql}` : sql;
    return { sql: `(${not ? "NOT " : ""}(${narrowed}))`, type: types.flag };
  },

  regexp(t, scope, { operand, pattern, not }) {
    const pieces = [operand, pattern].map((side) => expression(t, scope, side));
    const sides = pieces.map((piece) => asTextSql(t, piece));
    const isExact = pieces.some(({ type }) => tellsCase(type) || isBytes(type));
    const sql = t.call("regexp_like", ...sides, ...(isExact ? ["'c'"] : []));
    return { sql: `(${not ? "NOT " : ""}${sql})`, type: types.flag };
  },

  case(t, scope, { operand, branches, otherwise }) {
    const results = branches.map(({ result }) => expression(t, scope, result));
    const rest = otherwise && expression(t, scope, otherwise);
    const type = commonType([...results, ...(rest ? [rest] : [])]);
    const whens = branches.map(({ when }) => when);
    const {
      value = "",
      tests,
      after,
    } = operand
      ? compareAll(
          t,
          fields(t, scope, operand),
          whens.map((when) => fields(t, scope, when)),
        )
      : { tests: whens.map((when) => condition(t, scope, when)), after: (sql: string) => sql };
    const parts = tests.map(
      (test, index) => `WHEN ${test} THEN ${unified(t, results[index], type)}`,
    );
    const last = rest ? ` ELSE ${unified(t, rest, type)}` : "";
    return { sql: after(`CASE ${value} ${parts.join(" ")}${last} END`), type };
  },

  cast(t, scope, { operand, type, column: name }) {
    const piece = expression(t, scope, operand);
    if (!name) return cast(t, piece, type);
    const isWhole = [piece.type, type].every((one) => one && familyOf(one) === "integer");
    const column = { name, type, nullable: true, comment: "" };
    return { sql: isWhole ? piece.sql : fitted(t, piece, column, 1), type };
  },

  collate(t, scope, { operand, collation }) {
    const piece = expression(t, scope, operand);
    const type: ColumnType = { ...(piece.type ?? types.text), collation };
    return {
      sql: `(${piece.sql} COLLATE ${ignoresCase(type) ? "NOCASE" : "BINARY"})`,
      type,
      column: true,
    };
  },

  call(t, scope, node) {
    return callFunction(t, scope, node);
  },

  interval() {
    throw serverError("notSupported", "INTERVAL outside of date arithmetic");
  },

  exists(t, scope, { query }) {
    return { sql: `EXISTS (${translateQuery(t, query, scope).sql})`, type: types.flag };
  },

  query(t, scope, { query }) {
    const { items, select } = onlyRow(t, scope, query);
    if (items.length !== 1) throw serverError("operandColumns", 1);
    const [{ sql, type }] = items;
    return { sql: select([sql]), type };
  },

  row(t, scope, node) {
    return { sql: rowSql(fields(t, scope, node).map(collated)) };
  },

  quantified(t, scope, { operator, operand, quantity, query }) {
    const { items, select } = rowsOf(t, scope, query);
    const steps: string[] = [];
    const kept: string[] = [];
    const value = fields(t, scope, operand).map((piece): Piece => {
      if (!piece.effects?.sumsUp && !mayDiffer(piece)) return piece;
      // Within the sub-query SQLite would sum up that one's rows, or work it out for each of them.
      const { step, known } = workedOutBefore(t, piece);
      const sql = `"~value${steps.push(step)}"`;
      kept.push(`${new Scope(scope).perRow(known.sql)} AS ${sql}`);
      return { ...known, sql };
    });
    const [left, right] = comparableRows(t, value, items, /[<>]/.test(operator));
    const test = `${left} ${operator} ${right} AS "~t"`;
    const tests = select([test], kept.length > 0 ? `, (SELECT ${kept.join(", ")})` : "");
    // Only a clear answer decides: after it comes NULL, if some row compares to that.
    const [clear, other] = quantity === "ALL" ? ["NOT min", 1] : ["max", 0];
    const answer = `CASE WHEN ${clear}("~t") THEN ${1 - other} WHEN count(*) > count("~t") THEN NULL ELSE ${other} END`;
    return {
      sql: afterSteps(steps, `(SELECT ${answer} FROM ${tests})`),
      type: types.flag,
    };
  },

  match(t, scope, { columns, search }) {
    const texts = columns.map((column) => asTextSql(t, expression(t, scope, column)));
    return {
      sql: t.call("match_text", expression(t, scope, search).sql, ...texts),
      type: types.double,
    };
  },

  default(t, scope, { path, ...at }) {
    if (!path) throw serverError("notSupported", "DEFAULT as a part of an expression");
    const column = scope.declared(path);
    // Asked like any other, a column is refused where it is closed, missing or not the only one.
    if (!column || !scope.target) expression(t, scope, { ...at, kind: "column", path });
    if (!column) throw serverError("noDefault", path.at(-1)!);
    const sql = defaultOf(t, column, 1, true);
    return { sql: shown(t, sql, column.type), type: column.type };
  },
};

/**
 * What a value is compared with. Moments that are known are found by keys over TIMESTAMPs in any zone, and
 * texts beside dates are refused where they are none.
 */
export function beside(
  t: Translation,
  scope: Scope,
  { kept, type }: Piece,
  node: Expression,
  piece = expression(t, scope, node),
): Piece {
  const isText = isTemporal(type) && isFreeText(piece.type);
  const isStamp = kept !== undefined && !isNumeric(piece.type);
  return isText || isStamp ? settled(t, scope, node, piece) : piece;
}

/** The expression with its value, where that can be known before the statement runs. */
function settled(
  t: Translation,
  scope: Scope,
  node: Expression,
  piece = expression(t, scope, node),
): Piece {
  const isSettled = (one: Expression): boolean => {
    if (one.kind === "variable") return !t.sourceText.includes(":=");
    if (one.kind === "column") return expression(t, scope, one).constant !== undefined;
    const isPlain =
      one.kind === "call"
        ? !one.schema && Object.hasOwn(userFunctions, one.name) && !userFunctions[one.name].varies
        : plainKinds.has(one.kind);
    return isPlain && children(one).every(isSettled);
  };
  if (piece.constant !== undefined || t.lasting || !isSettled(node)) return piece;
  const constant = t.around.valueOf(piece.sql, t.bindings);
  return constant === undefined ? piece : { ...piece, sql: writeValue(constant), constant };
}

/** Expressions that read no rows themselves. */
const plainKinds = new Set<Kind>([
  "literal",
  "parameter",
  "setting",
  "unary",
  "binary",
  "interval",
  "cast",
  "collate",
]);

/**
 * What the texts of a column begin with that fit a pattern, as far as GLOB takes it literally. That finds
 * them by keys that tell letters' case, and LIKE by the others.
 */
function startOf(value: Piece, pattern?: Value, mark?: Value): string {
  const { type } = value;
  const isText = isBare(value) && type && (isTextual(type) || isTemporal(type));
  if (!isText || typeof pattern !== "string") return "";
  const special = `%_*?[\0${mark ?? "\\"}${isStamp(type) ? ":" : ""}`;
  const letters = [...pattern];
  const end = letters.findIndex((letter) => special.includes(letter));
  return letters.slice(0, end < 0 ? undefined : end).join("");
}

/**
 * Compares a value with each of several others. Where it has the same form for all of them, it is
 * answered alone, to be written once, and the tests are the bare others.
 */
function compareAll(
  t: Translation,
  value: Piece[],
  others: Piece[][],
  mayShare = true,
): { value?: string; tests: string[]; after: (sql: string) => string } {
  const pairs = others.map((other) => comparableRows(t, value, other).map(rowSql));
  const [[form]] = pairs;
  if (mayShare && pairs.every(([one]) => one === form)) {
    return { value: form, tests: pairs.map(([, other]) => other), after: (sql) => sql };
  }
  const { known, after } = workedOutOnce(t, value);
  const tests = others.map((other) => comparableRows(t, known, other).map(rowSql).join(" = "));
  return { tests, after };
}

const longestRepeated = 300;

/**
 * A value that SQL is to name several times. What is long or differs each time is worked out once, before
 * that SQL: written again at every level, nested expressions would have no end.
 */
export function workedOutOnce(
  t: Translation,
  value: Piece[],
): { known: Piece[]; after: (sql: string) => string } {
  const isKept = (piece: Piece) =>
    piece.constant === undefined &&
    (t.lasting ? piece.effects?.isForOnce : mayDiffer(piece) || piece.sql.length > longestRepeated);
  if (!value.some(isKept)) return { known: value, after: (sql) => sql };
  const steps: string[] = [];
  const known = value.map((piece): Piece => {
    if (!isKept(piece)) return piece;
    const { step, known } = workedOutBefore(t, piece);
    steps.push(step);
    return known;
  });
  return { known, after: (sql) => afterSteps(steps, sql) };
}

/** A value as the SQL behind a step knows it. */
export function workedOutBefore(t: Translation, { fraction, sql, type }: Piece) {
  const name = quoteText(`~value ${t.keptValues++}`);
  const known: Piece = { sql: t.call("variable", name), type, fraction };
  return { step: t.call("set_variable", name, sql), known };
}

/**
 * SQL behind steps, each of which is done once, in their order: SQLite can leave out or put off a side of
 * an operator, but never what CASE begins with.
 */
export const afterSteps = (steps: string[], sql: string) =>
  steps.reduceRight((rest, step) => `CASE ${step} IS NULL WHEN -1 THEN NULL ELSE ${rest} END`, sql);

/** SQLite takes no more than a thousand conditions one within the other, so they are joined by halves. */
function joined(conditions: string[], operator: "AND" | "OR"): string {
  if (conditions.length <= 2) return `(${conditions.join(` ${operator} `)})`;
  const half = Math.ceil(conditions.length / 2);
  const [one, other] = [conditions.slice(0, half), conditions.slice(half)];
  return `(${joined(one, operator)} ${operator} ${joined(other, operator)})`;
}

/** DATE '2024-1-31' and its like, in the form that columns keep. */
function temporalLiteral(text: string, name: "date" | "time" | "datetime", zone: string): Piece {
  const digits = Math.min(6, /\.(\d+)\s*$/.exec(text)?.[1].length ?? 0);
  const [moment, duration] = [parseMoment(text, false, zone), parseDuration(text, zone)];
  const value = {
    date: moment && formatDate(moment),
    datetime: moment && formatMoment(moment, digits),
    time: duration === null ? null : formatDuration(duration, digits),
  }[name];
  if (value === null) throw serverError("incorrectLiteral", name.toUpperCase(), text);
  return { sql: quoteText(value), type: { name, length: digits || undefined }, constant: value };
}

const comparisonOperators: Record<string, string | undefined> = {
  "=": "=",
  "<>": "<>",
  "<": "<",
  "<=": "<=",
  ">": ">",
  ">=": ">=",
  "<=>": "IS",
};

/** A date with an interval added or taken away. */
function moved(
  t: Translation,
  scope: Scope,
  operator: string,
  left: Expression,
  right: Expression,
): Piece {
  const args = left.kind === "interval" ? [right, left] : [left, right];
  const name = operator === "-" ? "DATE_SUB" : "DATE_ADD";
  return callFunction(t, scope, { kind: "call", name, arguments: args } as FunctionCall);
}

function negated(t: Translation, piece: Piece): Piece {
  const type = numberType(piece.type);
  if (familyOf(type) === "float") return { sql: `(- ${asNumber(t, piece)})`, type };
  const signed = { ...piece, sql: asNumber(t, piece), type: { ...type, unsigned: undefined } };
  return calculate(t, "-", { sql: "0", type: types.bigint, constant: 0 }, signed);
}

function binaryType(type?: ColumnType): ColumnType {
  return type && isTextual(type) ? { ...type, collation: "utf8mb4_bin" } : (type ?? types.text);
}

export function cast(t: Translation, piece: Piece, type: ColumnType): Piece {
  const { name, length, scale, unsigned } = type;
  const given = piece.type;
  if (
    given?.name === name &&
    given.length === length &&
    given.scale === scale &&
    given.unsigned === unsigned
  ) {
    return piece;
  }
  switch (familyOf(type)) {
    case "text": {
      const text =
        piece.type && familyOf(piece.type) === "bytes"
          ? t.call(
              "bytes_text",
              piece.sql,
              String(Number(t.isStrictChange)),
              quoteText(encodingOf(type.charset)),
            )
          : asTextSql(t, piece);
      const sql = piece.constant === undefined ? `CAST(${text} AS TEXT)` : text;
      return { sql: type.length === undefined ? sql : `substr(${sql}, 1, ${type.length})`, type };
    }
    case "bytes": {
      const bytes = isNumeric(given) ? asTextSql(t, piece) : piece.sql;
      return { sql: t.call("cast_bytes", bytes, String(type.length ?? -1)), type };
    }
    case "float":
      return { sql: `CAST(${asNumber(t, piece)} AS REAL)`, type };
    case "integer": {
      // Numbers are rounded, but a text counts only as far as its first digits go.
      const number = isFreeText(piece.type)
        ? t.call("leading_integer", piece.sql)
        : asNumber(t, piece);
      return { sql: t.call("cast_integer", number, type.unsigned ? "1" : "0"), type };
    }
    default: {
      if (name === "json" && (isNumeric(given) || isTemporal(given))) {
        return { sql: t.call("build_value", ...jsonArguments(t, [piece])), type };
      }
      const strict = isTemporal(type) && t.isStrictChange;
      const target = { type, column: "", nullable: true, strict };
      const isOfToday = piece.type?.name === "time" && isTemporal(type) && name !== "time";
      const value = isOfToday ? today(t, piece) : piece.sql;
      return { sql: t.call("cast_value", value, writeValue(JSON.stringify(target))), type };
    }
  }
}
