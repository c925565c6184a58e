import { serverError } from "../errors";
import { allFunctions } from "../functions";
import type { ServerFunction } from "../functions/function-table";
import type { Expression, FunctionCall } from "../reading/syntax";
import { familyOf } from "../types/column-type";
import { asNumber, asTextSql, collated } from "./comparisons";
import { cast, condition, expression, unified } from "./expressions";
import { translateOrder, translateWindow } from "./queries";
import { Scope } from "./scope";
import {
  decimalType,
  type Piece,
  quoteName,
  type StoredFunction,
  type Translation,
  types,
  writeValue,
} from "./translation";
import { commonType, numberType } from "./value-types";

/** Calls one of the server's functions, a stored one, or sums up rows. */
export function callFunction(t: Translation, scope: Scope, node: FunctionCall): Piece {
  const own = node.schema === undefined || node.schema.toLowerCase() === "sys";
  const name = node.name.toUpperCase();
  if (own) {
    const special = specialForms[name] ?? rowFunctions[name];
    if (special) {
      const piece = special(t, scope, node);
      return node.over ? { ...piece, sql: piece.sql + over(t, scope, node) } : piece;
    }
    const known = allFunctions[name];
    if (known) return callKnown(t, scope, known, name, node.arguments);
  }
  const stored = t.around.storedFunction({ schema: node.schema, name: node.name }, t.currentSchema);
  if (!stored) {
    const schema = node.schema ?? t.currentSchema;
    throw serverError("unknownRoutine", "FUNCTION", schema ? `${schema}.${node.name}` : node.name);
  }
  return callStored(t, scope, stored, node);
}

function callStored(
  t: Translation,
  scope: Scope,
  stored: StoredFunction,
  node: FunctionCall,
): Piece {
  const { definition } = stored;
  const returns = definition.returns!;
  if (node.arguments.length !== definition.parameters.length) {
    throw serverError(
      "argumentCount",
      "FUNCTION",
      `${stored.schema}.${definition.name}`,
      definition.parameters.length,
      node.arguments.length,
    );
  }
  const pieces = node.arguments.map((item) => expression(t, scope, item));
  if (!stored.expression) {
    return { sql: `${stored.sql()}(${pieces.map(({ sql }) => sql).join(", ")})`, type: returns };
  }
  const inner = new Scope();
  for (const [index, parameter] of definition.parameters.entries()) {
    const value = cast(t, pieces[index], parameter.type);
    inner.parameters.set(parameter.name.toLowerCase(), value);
  }
  const result = t.inside(stored.schema, definition.body.text, () =>
    expression(t, inner, stored.expression!),
  );
  return cast(t, result, returns);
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
    if (node.kind === "interval") {
      // Amount and unit travel as two arguments of one place.
      return { sql: `${asTextSql(t, expression(t, scope, node.amount))}, '${node.unit}'` };
    }
    return expression(t, scope, node);
  });
  const forms = { text: asTextSql, numbers: asNumber };
  const args = pieces.map((piece) => (known.takes ? forms[known.takes](t, piece) : piece.sql));
  const type = typeof known.type === "function" ? known.type(pieces, t) : known.type;
  const sql = known.sql ? known.sql(args, t, pieces) : t.call(name.toLowerCase(), ...args);
  return { sql, type };
}

function over(t: Translation, scope: Scope, { over: window }: FunctionCall): string {
  return typeof window === "string"
    ? ` OVER ${quoteName(window)}`
    : ` OVER ${translateWindow(t, scope, window!)}`;
}

type Form = (t: Translation, scope: Scope, node: FunctionCall) => Piece;

/** Forms that do not look at all their arguments, so that SQLite must see them. */
const specialForms: Record<string, Form | undefined> = {
  IF(t, scope, { arguments: [test, yes, no] }) {
    if (!no) throw serverError("functionArguments", "IF");
    const [one, other] = [expression(t, scope, yes), expression(t, scope, no)];
    const type = commonType([one, other]);
    const sql = `CASE WHEN ${condition(t, scope, test)} THEN ${unified(t, one, type)} ELSE ${unified(t, other, type)} END`;
    return { sql, type };
  },
  IFNULL: (t, scope, node) => firstKnown(t, scope, node.arguments),
  COALESCE: (t, scope, node) => firstKnown(t, scope, node.arguments),
  ISNULL(t, scope, { arguments: [value] }) {
    return { sql: `(${expression(t, scope, value).sql} IS NULL)`, type: types.flag };
  },
  NULLIF(t, scope, { arguments: [one, other] }) {
    const [left, right] = [expression(t, scope, one), expression(t, scope, other)];
    return { sql: `nullif(${collated(left)}, ${right.sql})`, type: left.type };
  },
  ANY_VALUE: (t, scope, { arguments: [value] }) => expression(t, scope, value),
};

function firstKnown(t: Translation, scope: Scope, nodes: Expression[]): Piece {
  const pieces = nodes.map((node) => expression(t, scope, node));
  const type = commonType(pieces);
  const args = pieces.map((piece) => unified(t, piece, type));
  return { sql: args.length === 1 ? args[0] : `coalesce(${args.join(", ")})`, type };
}

/** Functions over several rows: sums of groups and those of windows. */
const rowFunctions: Record<string, Form | undefined> = {
  COUNT(t, scope, { arguments: args, distinct }) {
    if (args[0]?.kind === "star" || args.length === 0) {
      return { sql: "count(*)", type: types.bigint };
    }
    const items = args.map((item) => collated(expression(t, scope, item)));
    const anyNull = items.map((item) => `${item} IS NULL`).join(" OR ");
    const value =
      items.length === 1
        ? items[0]
        : `CASE WHEN ${anyNull} THEN NULL ELSE json_array(${items.join(", ")}) END`;
    return { sql: `count(${distinct ? "DISTINCT " : ""}${value})`, type: types.bigint };
  },
  SUM: (t, scope, node) => total(t, scope, node, "sum", 0),
  AVG: (t, scope, node) => total(t, scope, node, "avg", 4),
  MIN: (t, scope, node) => extreme(t, scope, node, "min"),
  MAX: (t, scope, node) => extreme(t, scope, node, "max"),
  GROUP_CONCAT(t, scope, { arguments: args, distinct, order, separator = "," }) {
    const pieces = args.map((item) => asTextSql(t, expression(t, scope, item)));
    const value = pieces.join(" || ");
    const sorting = translateOrder(t, scope, order);
    if (!distinct) {
      return {
        sql: `group_concat(${value}, ${writeValue(separator)}${sorting})`,
        type: types.longtext,
      };
    }
    // SQLite takes a separator only without DISTINCT.
    const list = `json_group_array(DISTINCT ${value}${sorting})`;
    return { sql: t.call("join_list", list, writeValue(separator)), type: types.longtext };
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
  JSON_ARRAYAGG(t, scope, { arguments: [item] }) {
    const piece = expression(t, scope, item);
    return { sql: t.call("json_list", jsonKind(piece), piece.sql), type: types.json };
  },
  JSON_OBJECTAGG(t, scope, { arguments: [key, item] }) {
    const piece = expression(t, scope, item);
    const name = expression(t, scope, key).sql;
    return { sql: t.call("json_map", jsonKind(piece), name, piece.sql), type: types.json };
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

function jsonKind({ type }: Piece): string {
  return type?.name === "json" ? "'j'" : type && familyOf(type) === "decimal" ? "'n'" : "'v'";
}

function total(
  t: Translation,
  scope: Scope,
  { arguments: [item], distinct }: FunctionCall,
  name: string,
  digits: number,
): Piece {
  const piece = expression(t, scope, item);
  const number = numberType(piece.type);
  const type =
    familyOf(number) === "float" ? types.double : decimalType(32, (number.scale ?? 0) + digits);
  return { sql: `${name}(${distinct ? "DISTINCT " : ""}${asNumber(t, piece)})`, type };
}

function extreme(
  t: Translation,
  scope: Scope,
  { arguments: [item] }: FunctionCall,
  name: string,
): Piece {
  const piece = expression(t, scope, item);
  return { sql: `${name}(${collated(piece)})`, type: piece.type };
}

function summedUp(
  t: Translation,
  scope: Scope,
  { arguments: [item] }: FunctionCall,
  name: string,
  type: Piece["type"] = types.double,
): Piece {
  return { sql: t.call(name, asNumber(t, expression(t, scope, item))), type };
}

function ranking(name: string): Form {
  return (t, scope, { arguments: args }) => {
    const pieces = args.map((item) => expression(t, scope, item));
    const shares = name === "percent_rank" || name === "cume_dist";
    const type = /rank|number|ntile/.test(name) ? types.bigint : pieces[0]?.type;
    return {
      sql: `${name}(${pieces.map(({ sql }) => sql).join(", ")})`,
      type: shares ? types.double : type,
    };
  };
}
