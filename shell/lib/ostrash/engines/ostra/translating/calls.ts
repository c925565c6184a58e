import { serverError } from "../errors";
import { lackingFunctions, userFunctions } from "../functions";
import { type Kind, kindOf } from "../functions/arguments";
import type { ServerFunction } from "../functions/function-table";
import { jsonArguments, jsonFunctions } from "../functions/json";
import { textHelpers } from "../functions/text";
import { calculate, longestFraction, quotientDigits } from "../pieces/arithmetic";
import {
  asNumber,
  asTextSql,
  collated,
  comparison,
  ignoresCase,
  isBytes,
  isFreeText,
  keyReader,
  sortable,
  tellsCase,
  unified,
} from "../pieces/comparisons";
import { stampReader } from "../pieces/stamps";
import {
  decimalType,
  mayDiffer,
  ofRow,
  type Piece,
  quoteName,
  quoteText,
  type StoredFunction,
  type Translation,
  types,
  writeValue,
} from "../pieces/translation";
import { commonType, numberType, textOf } from "../pieces/value-types";
import type { Expression, FunctionCall } from "../reading/syntax";
import { type ColumnType, familyOf, isTextual } from "../types/column-type";
import { type ObjectName, sameName } from "../types/names";
import { fitted } from "./column-values";
import { objectPiece } from "./duality";
import { aggregates, columnsIn, columnsWithin, hasQuery, isAggregate } from "./expression-tree";
import { beside, condition, expression, workedOutOnce } from "./expressions";
import { position, translateOrder, translateWindow } from "./queries";
import { Scope } from "./scope";

/** Whether a call can only mean a function that a user has stored. */
export function isStoredCall({ name, schema }: FunctionCall): boolean {
  const key = name.toUpperCase();
  const isOwn = [specialForms, rowFunctions, userFunctions, readerFunctions].some((table) =>
    Object.hasOwn(table, key),
  );
  return !isOwn || (schema !== undefined && schema.toLowerCase() !== "sys");
}

/** The name of a stored function as the text writes it, since the reader raises names that the server may know. */
export function nameIn(text: string, node: FunctionCall): ObjectName {
  const { name, nameStart = 0, schema } = node;
  const written = text.slice(nameStart, nameStart + name.length);
  return { schema, name: sameName(written, name) ? written : name };
}

/** Calls one of the server's functions, a stored one, or sums up rows. */
export function callFunction(t: Translation, scope: Scope, node: FunctionCall): Piece {
  const own = node.schema === undefined || node.schema.toLowerCase() === "sys";
  const name = node.name.toUpperCase();
  if (own) {
    const form = specialForms[name];
    const rowForm = rowFunctions[name];
    if (form || rowForm) checkForm(node, name);
    if (form) {
      const piece = form(t, scope, node);
      return node.over ? { ...piece, sql: piece.sql + over(t, scope, node) } : piece;
    }
    if (rowForm) return callOverRows(t, scope, node, rowForm);
    const known = Object.hasOwn(userFunctions, name) ? userFunctions[name] : readerFunctions[name];
    if (known) return callKnown(t, scope, known, name, node.arguments);
  }
  const called = nameIn(t.sourceText, node);
  const found = t.around.storedFunction(called, t.currentSchema, t.definer);
  if (!found) {
    if (own && lackingFunctions.test(name)) throw serverError("notSupported", `${name}()`);
    const schema = node.schema ?? t.currentSchema;
    const fullName = schema ? `${schema}.${called.name}` : called.name;
    throw serverError("unknownRoutine", "FUNCTION", fullName);
  }
  if (!node.schema && node.nameStart !== undefined) t.spellSchema(node.nameStart, found.schema);
  return callStored(t, scope, found, node);
}

/** Refuses what the grammar lets pass. */
function checkForm({ arguments: args, distinct, over }: FunctionCall, name: string): void {
  const [least, most] = argumentCounts[name] ?? [1, name === "COUNT" && distinct ? 99 : 1];
  if (args.length < least || args.length > most) throw serverError("functionArguments", name);
  if (over && distinct) throw serverError("notSupported", `${name}(DISTINCT) OVER`);
}

/** Sums up rows, which can be those of a query around this one, or looks at them in a window. */
function callOverRows(t: Translation, scope: Scope, node: FunctionCall, form: RowForm): Piece {
  const columns = node.arguments.flatMap(columnsIn);
  const isSum = aggregates.has(node.name.toUpperCase()) && !node.over;
  const named = isSum && scope.ownerOfSum(node, columns);
  const owner = named || scope;
  const { itemsFirst } = scope;
  const { ready } = owner;
  // What is summed up are columns, whatever the select list calls the sum.
  scope.itemsFirst = new Set();
  // Groups that are ready bring their sums along.
  const isReady = !node.over && ready?.areGrouped;
  if (isReady) owner.ready = ready.before;
  const { finish, ...piece } = form(t, scope, node);
  // Also COUNT(*) tells of rows, although it names no column.
  t.note({ ...ofRow, sumsUp: true });
  const summed = named || (isSum && scope.ownerOfNames(columnsWithin(node.arguments))) || scope;
  // SQLite itself refuses sums in WHERE.
  if (summed !== scope && summed.clause !== "where clause") summed.sumsWithin.add(node);
  scope.itemsFirst = itemsFirst;
  owner.ready = ready;
  // A parameter can stand for a column of whoever calls the function, and SQLite would sum up those rows.
  const isGiven = isSum && !named && columns.some(([name]) => scope.parameter(name));
  const own = isGiven ? ` FILTER (WHERE ${scope.perRow("true")})` : "";
  const value = piece.sql + (node.over ? over(t, scope, node) : own);
  const sql = finish ? finish(value) : value;
  return { ...piece, sql: isReady ? ready.add(sql) : sql };
}

function callStored(
  t: Translation,
  scope: Scope,
  found: StoredFunction,
  node: FunctionCall,
): Piece {
  const { definition } = found;
  const returns = definition.returns!;
  if (node.arguments.length !== definition.parameters.length) {
    throw serverError(
      "argumentCount",
      "FUNCTION",
      `${found.schema}.${definition.name}`,
      definition.parameters.length,
      node.arguments.length,
    );
  }
  const { effects } = t;
  const pieces = node.arguments.map((item) => expression(t, scope, item));
  const user = t.rightsFor(found);
  if (!found.expression) {
    const args = pieces.map(({ sql }) => sql);
    t.note(definition.deterministic ? { isSlow: true } : { isSlow: true, runsProgram: true });
    // What lasts cannot use a name that only this session knows.
    const sql = t.lasting
      ? t.call("stored", ...[found.schema, definition.name, user!].map(quoteText), ...args)
      : `${found.sql(user)}(${args.join(", ")})`;
    // With rows of its own, the sub-query would take rows times rows.
    const isPerRow = !definition.deterministic && scope.hasOneRow && !scope.readsRows;
    return { sql: isPerRow ? scope.perRow(sql) : sql, type: returns };
  }
  // Its body can name a sum in a sub-query, like one that stands there itself.
  const isSummedUp = scope.clause !== "where clause" && node.arguments.some(isAggregate);
  if (isSummedUp && hasQuery(found.expression)) {
    (scope.ownerOfSum(node, node.arguments.flatMap(columnsIn)) ?? scope).sumsWithin.add(node);
  }
  const inner = new Scope(undefined, scope);
  for (const [index, parameter] of definition.parameters.entries()) {
    const value = t.telling(() => passed(t, pieces[index], parameter));
    inner.parameters.set(parameter.name.toLowerCase(), value);
  }
  // What an argument does counts where the function names it.
  t.effects = effects;
  const result = t.inside(
    found.schema,
    definition.body.text,
    () => expression(t, inner, found.expression!),
    user,
  );
  return passed(t, result, { name: definition.name, type: returns });
}

/** The value as a parameter or a result of the type, which refuses what does not fit. */
function passed(t: Translation, piece: Piece, { name, type }: { name: string; type: ColumnType }) {
  const sql = fitted(t, piece, { name, type, nullable: true, comment: "" }, 1);
  return { sql, type, effects: piece.effects };
}

function callKnown(
  t: Translation,
  scope: Scope,
  known: ServerFunction,
  name: string,
  nodes: Expression[],
): Piece {
  const [least, most = least] = known.count ?? [1];
  if (nodes.length < least || nodes.length > most) throw serverError("functionArguments", name);
  const pieces = nodes.map((node): Piece => {
    if (node.kind === "interval" && /^(DATE_(ADD|SUB)|(ADD|SUB)DATE)$/.test(name)) {
      // Amount and unit travel as two arguments of one place.
      const { type, constant, ...amount } = expression(t, scope, node.amount);
      const sql = `${asTextSql(t, { type, constant, ...amount })}, '${node.unit}'`;
      return { sql, type, constant };
    }
    return expression(t, scope, node);
  });
  const args = pieces.map((piece, index) => forms[kindOf(known.takes, index)](t, piece));
  if (known.varies) t.note({ isForOnce: true });
  const result = typeof known.type === "function" ? known.type(pieces, t) : known.type;
  const isText = result !== undefined && isTextual(result);
  const answer = known.sql ? known.sql(args, t, pieces) : t.call(name.toLowerCase(), ...args);
  // UPDATE … SET code = (SELECT UUID()) gives each row its own.
  const sql = known.varies && scope.hasOneRow ? scope.perRow(answer) : answer;
  const isBinary = pieces.some(
    ({ type }, index) => kindOf(known.takes, index) === "letters" && isBytes(type),
  );
  if (isText && isBinary) return { sql: `CAST(${sql} AS BLOB)`, type: types.bytes };
  return { sql, type: isText ? textOf(pieces, result) : result };
}

/** How an argument of a kind leaves SQLite; the rest is done where the function is called. */
const forms: Record<Kind, (t: Translation, piece: Piece) => string> = {
  any: (_, piece) => piece.sql,
  date: (t, { sql, type }) =>
    t.isStrictChange && isFreeText(type) ? t.call("certain_moment", sql) : sql,
  moment: (_, piece) => piece.sql,
  bytes: asTextSql,
  text: asTextSql,
  letters: asTextSql,
  number: asNumber,
  whole: textOrNumber,
  bits: textOrNumber,
};

function textOrNumber(t: Translation, piece: Piece): string {
  return isFreeText(piece.type) ? piece.sql : asNumber(t, piece);
}

/** What the grammar of some functions comes to; nobody can call these by name. */
const readerFunctions: Record<string, ServerFunction | undefined> = {
  MEMBER_OF: jsonFunctions.MEMBER_OF,
  TRIM_LEADING: textHelpers.TRIM_LEADING,
  TRIM_TRAILING: textHelpers.TRIM_TRAILING,
};

function over(t: Translation, scope: Scope, { over: window }: FunctionCall): string {
  return typeof window === "string"
    ? ` OVER ${quoteName(window)}`
    : ` OVER ${translateWindow(t, scope, window!)}`;
}

type Form<Made = Piece> = (t: Translation, scope: Scope, node: FunctionCall) => Made;

/** `finish` is done to the value once a window has been chosen. */
type RowForm = Form<Piece & { finish?: (sql: string) => string }>;

/** How many arguments the forms below take, if not one. */
const argumentCounts: Record<string, [least: number, most: number] | undefined> = {
  IF: [3, 3],
  IFNULL: [2, 2],
  COALESCE: [1, 999],
  NULLIF: [2, 2],
  MOD: [2, 2],
  GROUP_CONCAT: [1, 999],
  JSON_DUALITY_OBJECT: [2, 9999],
  JSON_OBJECTAGG: [2, 2],
  ROW_NUMBER: [0, 0],
  RANK: [0, 0],
  DENSE_RANK: [0, 0],
  PERCENT_RANK: [0, 0],
  CUME_DIST: [0, 0],
  LAG: [1, 3],
  LEAD: [1, 3],
  NTH_VALUE: [2, 2],
  GROUPING: [1, 999],
};

/** Forms that do not look at all their arguments, so that SQLite must see them. */
const specialForms: Record<string, Form | undefined> = {
  IF(t, scope, { arguments: [test, yes, no] }) {
    const isTrue = condition(t, scope, test);
    const [one, other] = [expression(t, scope, yes), expression(t, scope, no)];
    const type = commonType([one, other]);
    const sql = `CASE WHEN ${isTrue} THEN ${unified(t, one, type)} ELSE ${unified(t, other, type)} END`;
    return { sql, type };
  },
  IFNULL: (t, scope, node) => firstKnown(t, scope, node.arguments),
  COALESCE: (t, scope, node) => firstKnown(t, scope, node.arguments),
  ISNULL(t, scope, { arguments: [value] }) {
    return { sql: `(${expression(t, scope, value).sql} IS NULL)`, type: types.flag };
  },
  NULLIF(t, scope, { arguments: [one, other] }) {
    const value = expression(t, scope, one);
    const unwanted = beside(t, scope, value, other);
    const { known, after } = workedOutOnce(t, [value]);
    const test = comparison(t, "=", known[0], unwanted);
    const sql = after(`CASE WHEN ${test} THEN NULL ELSE ${known[0].sql} END`);
    return { sql, type: value.type };
  },
  MOD(t, scope, { arguments: [one, other] }) {
    return calculate(t, "%", expression(t, scope, one), expression(t, scope, other));
  },
  JSON_DUALITY_OBJECT: (t, scope, node) => objectPiece(t, scope, node),
  ANY_VALUE: (t, scope, { arguments: [value] }) => expression(t, scope, value),
};

function firstKnown(t: Translation, scope: Scope, nodes: Expression[]): Piece {
  const pieces = nodes.map((node) => expression(t, scope, node));
  const type = commonType(pieces);
  const args = pieces.map((piece) => unified(t, piece, type));
  return { sql: args.length === 1 ? args[0] : `coalesce(${args.join(", ")})`, type };
}

/** Functions over several rows: sums of groups and those of windows. */
const rowFunctions: Record<string, RowForm | undefined> = {
  COUNT(t, scope, { arguments: args, distinct }) {
    if (args[0].kind === "star") {
      return { sql: "count(*)", type: types.bigint };
    }
    const pieces = args.map((item) => expression(t, scope, item));
    if (pieces.length === 1) {
      const sql = `count(${distinct ? "DISTINCT " : ""}${collated(pieces[0])})`;
      return { sql, type: types.bigint };
    }
    const items = pieces.map(({ sql, type }) => {
      if (isBytes(type)) return `hex(${sql})`;
      return ignoresCase(type) ? `lower(${sql})` : sql;
    });
    const anyNull = pieces.map(({ sql }) => `${sql} IS NULL`).join(" OR ");
    const row = `CASE WHEN ${anyNull} THEN NULL ELSE json_array(${items.join(", ")}) END`;
    return { sql: `count(DISTINCT ${row})`, type: types.bigint };
  },
  SUM: (t, scope, node) => total(t, scope, node, "sum"),
  AVG: (t, scope, node) => total(t, scope, node, "avg"),
  MIN: (t, scope, node) => extreme(t, scope, node, "min"),
  MAX: (t, scope, node) => extreme(t, scope, node, "max"),
  GROUP_CONCAT(t, scope, { arguments: args, distinct, order, separator = "," }) {
    const pieces = args.map((item) => expression(t, scope, item));
    const value = pieces.map((piece) => asTextSql(t, piece)).join(" || ");
    const isBinary = pieces.some(({ type }) => isBytes(type));
    const sorting = translateOrder(t, scope, order, (item) => {
      const place = position(item, args.length);
      return place && sortable(t, expression(t, scope, args[Number(place) - 1]));
    });
    const longest = writeValue(t.around.setting("", "group_concat_max_len"));
    const finish = (list: string) =>
      t.call("cut_list", isBinary ? `CAST(${list} AS BLOB)` : list, longest);
    const type = isBinary ? types.bytes : types.longtext;
    if (!distinct) {
      const sql = `group_concat(${value}, ${writeValue(separator)}${sorting})`;
      return { sql, type, finish };
    }
    if (isBinary) {
      // JSON holds no bytes.
      const list = `json_group_array(DISTINCT hex(${value})${sorting})`;
      return { sql: t.call("join_hex_list", list, writeValue(separator)), type, finish };
    }
    // SQLite takes a separator only without DISTINCT.
    const isExact = pieces.some(({ type }) => tellsCase(type));
    const rule = isExact ? "BINARY" : "NOCASE";
    const list = `json_group_array(DISTINCT (${value}) COLLATE ${rule}${sorting})`;
    const sql = t.call("join_list", list, writeValue(separator));
    return { sql, type, finish };
  },
  BIT_AND: (t, scope, node) => summedUp(t, scope, node, "bit_and", types.unsigned),
  BIT_OR: (t, scope, node) => summedUp(t, scope, node, "bit_or", types.unsigned),
  BIT_XOR: (t, scope, node) => summedUp(t, scope, node, "bit_xor", types.unsigned),
  STD: (t, scope, node) => summedUp(t, scope, node, "stddev_pop"),
  STDDEV: (t, scope, node) => summedUp(t, scope, node, "stddev_pop"),
  STDDEV_POP: (t, scope, node) => summedUp(t, scope, node, "stddev_pop"),
  STDDEV_SAMP: (t, scope, node) => summedUp(t, scope, node, "stddev_samp"),
  VARIANCE: (t, scope, node) => summedUp(t, scope, node, "var_pop"),
  VAR_POP: (t, scope, node) => summedUp(t, scope, node, "var_pop"),
  VAR_SAMP: (t, scope, node) => summedUp(t, scope, node, "var_samp"),
  JSON_ARRAYAGG(t, scope, { arguments: [item], withoutNulls, over: window }) {
    const piece = expression(t, scope, item);
    const filter = withoutNulls ? ` FILTER (WHERE ${piece.sql} IS NOT NULL)` : "";
    const name = window ? "moving_json_list" : "json_list";
    return { sql: t.call(name, ...jsonArguments(t, [piece])) + filter, type: types.json };
  },
  JSON_OBJECTAGG(t, scope, { arguments: [key, item], over: window }) {
    const piece = expression(t, scope, item);
    const [kind, value] = jsonArguments(t, [piece]);
    const name = window ? "moving_json_map" : "json_map";
    return { sql: t.call(name, kind, expression(t, scope, key).sql, value), type: types.json };
  },
  ROW_NUMBER: ranking("row_number"),
  RANK: ranking("rank"),
  DENSE_RANK: ranking("dense_rank"),
  PERCENT_RANK: ranking("percent_rank"),
  CUME_DIST: ranking("cume_dist"),
  NTILE: ranking("ntile"),
  LAG: ranking("lag"),
  LEAD: ranking("lead"),
  FIRST_VALUE: ranking("first_value"),
  LAST_VALUE: ranking("last_value"),
  NTH_VALUE: ranking("nth_value"),
  GROUPING: () => ({ sql: "0", type: types.bigint }),
};

function total(
  t: Translation,
  scope: Scope,
  { arguments: [item], distinct, over: window }: FunctionCall,
  name: "sum" | "avg",
): ReturnType<RowForm> {
  const piece = expression(t, scope, item);
  const number = numberType(piece.type);
  const word = distinct ? "DISTINCT " : "";
  const value = asNumber(t, piece);
  if (familyOf(number) === "float") return { sql: `${name}(${word}${value})`, type: types.double };
  const digits = number.scale ?? 0;
  const scale = digits + (name === "avg" ? quotientDigits(t) : 0);
  const type = decimalType((number.length ?? 20) + 22, scale);
  if (isShort(piece) && (name === "sum" || !(window || mayDiffer(piece)))) {
    // As whole numbers of the smallest unit, SQLite sums them exactly and fast.
    const units = digits > 0 ? `CAST(round(${value} * ${10 ** digits}) AS INTEGER)` : value;
    const sum = `sum(${word}${units})`;
    const count = name === "avg" ? `count(${word}${units})` : "1";
    const finish = (sql: string) =>
      scale > 0 || name === "avg"
        ? t.call("decimal_share", sql, count, String(digits), String(scale))
        : sql;
    return { sql: sum, type, finish };
  }
  if (!distinct) return { sql: t.call(`decimal_${name}`, value, String(scale)), type };
  // SQLite takes DISTINCT only before a single argument. Quotients have more digits than their type shows.
  const text = t.call("decimal_text", value, String(longestFraction));
  const list = `json_group_array(DISTINCT ${text})`;
  return { sql: t.call(`list_${name}`, list, String(scale)), type };
}

/** Whether millions of such values can be summed up within 64 bits. */
const isShort = ({ digits = 20, type }: Piece) =>
  type !== undefined &&
  (/^(tiny|small|medium)?int$/.test(type.name) ||
    (familyOf(type) === "decimal" ? (type.length ?? 10) : digits) <= 13);

function extreme(
  t: Translation,
  scope: Scope,
  { arguments: [item] }: FunctionCall,
  name: string,
): ReturnType<RowForm> {
  const piece = expression(t, scope, item);
  const { type } = piece;
  const finish = piece.kept === undefined ? keyReader(t, type) : stampReader(t, type);
  return { sql: `${name}(${finish ? sortable(t, piece) : collated(piece)})`, type, finish };
}

function summedUp(
  t: Translation,
  scope: Scope,
  { arguments: [item], over: window }: FunctionCall,
  plainName: string,
  type: Piece["type"] = types.double,
): Piece {
  const name = window ? `moving_${plainName}` : plainName;
  const piece = expression(t, scope, item);
  if (type === types.unsigned && isBytes(piece.type)) {
    throw serverError("notSupported", `${plainName.toUpperCase()} of binary values`);
  }
  return { sql: t.call(name, asNumber(t, piece)), type };
}

function ranking(name: string): RowForm {
  return (t, scope, { arguments: args }) => {
    const pieces = args.map((item) => expression(t, scope, item));
    const [value, offset = value] = pieces;
    const least = ({ ntile: 1, nth_value: 1, lag: 0, lead: 0 } as Record<string, number>)[name];
    const isCounted = least !== undefined && (args.length > 1 || name === "ntile");
    if (isCounted && offset.constant !== undefined && !(Number(offset.constant ?? -1) >= least)) {
      throw serverError("parameterCount", name);
    }
    const shares = name === "percent_rank" || name === "cume_dist";
    const type = /rank|number|ntile/.test(name) ? types.bigint : pieces[0]?.type;
    return {
      sql: `${name}(${pieces.map(({ sql }) => sql).join(", ")})`,
      type: shares ? types.double : type,
    };
  };
}
