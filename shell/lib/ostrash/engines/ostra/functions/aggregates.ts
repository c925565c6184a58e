import { serverError } from "../errors";
import type { Value } from "../types/column-type";
import { type Decimal, operations, packed, readDecimal, rounded, unitsOf } from "../types/decimal";
import { formatJson, type Json, parseJson } from "../types/json";
import { asText } from "../types/store";
import { toWhole } from "./arguments";
import { jsonItems } from "./json";

/** A function over many rows, as the database library wants it. */
export interface AggregateFunction<State = unknown> {
  start: () => State;
  step: (state: State, ...values: Value[]) => State | undefined;
  /** Takes values out again, for windows that move on. */
  inverse?: (state: State, ...values: Value[]) => State | undefined;
  result: (state: State) => Value;
}

interface Sum {
  count: number;
  total: Decimal;
  /** Digits behind the point of the result. */
  scale: number;
  /** What most values add up to, in the smallest unit of the result, until it is no longer exact. */
  units: number;
}

const largestUnits = 2 ** 52;

/** Sums exactly; the last argument is the scale of the result. */
const summing = (result: (sum: Sum) => Decimal): AggregateFunction<Sum> => {
  const add = (state: Sum, value: Decimal) => {
    state.total = operations["+"](state.total, value, 0)!;
  };
  const change =
    (sign: 1 | -1): AggregateFunction<Sum>["step"] =>
    (state, value, scale) => {
      if (value === null) return state;
      state.count += sign;
      state.scale = Number(scale);
      const units = typeof value === "number" ? unitsOf(value, state.scale) : undefined;
      if (units === undefined) {
        const { units, scale } = readDecimal(value)!;
        add(state, { units: BigInt(sign) * units, scale });
      } else {
        state.units += sign * units;
        if (Math.abs(state.units) > largestUnits) takeUnits(state);
      }
      return state;
    };
  const takeUnits = (state: Sum) => {
    add(state, { units: BigInt(state.units), scale: state.scale });
    state.units = 0;
  };
  return {
    start: () => ({ count: 0, total: { units: 0n, scale: 0 }, scale: 0, units: 0 }),
    step: change(1),
    inverse: change(-1),
    result: (state) => {
      if (state.count === 0) return null;
      takeUnits(state);
      return packed(rounded(result(state), state.scale));
    },
  };
};

const combining = (
  initial: bigint,
  combine: (one: bigint, other: bigint) => bigint,
): AggregateFunction<bigint> => ({
  start: () => initial,
  step: (state, value) =>
    value === null ? state : BigInt.asUintN(64, combine(state, toWhole(value))),
  result: (state) => state,
});

interface Spread {
  count: number;
  mean: number;
  squares: number;
}

const spread = (result: (state: Spread) => number | null): AggregateFunction<Spread> => ({
  start: () => ({ count: 0, mean: 0, squares: 0 }),
  step: (state, value) => {
    if (value !== null) {
      const delta = Number(value) - state.mean;
      state.count++;
      state.mean += delta / state.count;
      state.squares += delta * (Number(value) - state.mean);
    }
    return state;
  },
  result,
});

const population = ({ count, squares }: Spread) => (count > 0 ? squares / count : null);
const sample = ({ count, squares }: Spread) => (count > 1 ? squares / (count - 1) : null);
const root = (value: number | null) => (value === null ? null : Math.sqrt(value));

interface Moving<State> {
  rows: Value[][];
  state: State;
  /** Rows have left the window since the state was worked out. */
  isOld: boolean;
}

/** The same for a window that moves on: it remembers its rows, to work the rest out anew. */
function moving<State>({ start, step, result }: AggregateFunction<State>) {
  const added = (state: State, row: Value[]) => step(state, ...row) ?? state;
  const answer: AggregateFunction<Moving<State>> = {
    start: () => ({ rows: [], state: start(), isOld: false }),
    step(all, ...row) {
      all.rows.push(row);
      if (!all.isOld) {
        all.state = added(all.state, row);
      }
      return all;
    },
    inverse(all) {
      all.rows.shift();
      all.isOld = true;
      return all;
    },
    result(all) {
      if (all.isOld) {
        all.state = all.rows.reduce(added, start());
        all.isOld = false;
      }
      return result(all.state);
    },
  };
  return answer;
}

// biome-ignore lint/suspicious/noExplicitAny: each has a state of its own kind
const plainFunctions: Record<string, AggregateFunction<any>> = {
  BIT_AND: combining(2n ** 64n - 1n, (one, other) => one & other),
  BIT_OR: combining(0n, (one, other) => one | other),
  BIT_XOR: combining(0n, (one, other) => one ^ other),
  DECIMAL_SUM: summing(({ total }) => total),
  DECIMAL_AVG: summing(
    ({ count, scale, total }) =>
      operations["/"](total, { units: BigInt(count), scale: 0 }, scale + 9)!,
  ),
  VAR_POP: spread(population),
  VAR_SAMP: spread(sample),
  STDDEV_POP: spread((state) => root(population(state))),
  STDDEV_SAMP: spread((state) => root(sample(state))),
  JSON_LIST: {
    start: () => [] as Json[],
    step: (list: Json[], kind, value) => {
      list.push(...jsonItems(kind, [value]));
      return list;
    },
    result: (list) => (list.length > 0 ? formatJson(list) : null),
  },
  JSON_MAP: {
    // Keys are names of any kind, also __proto__.
    start: () => Object.create(null) as Record<string, Json>,
    step: (map: Record<string, Json>, kind, key, value) => {
      if (key === null) throw serverError("jsonNullKey");
      map[asText(key)] = jsonItems(kind, [value])[0];
      return map;
    },
    result: (map) => (Object.keys(map).length > 0 ? formatJson(map) : null),
  },
  /** Lets a sub-query answer one value and refuses more. */
  ONLY_ROW: {
    start: () => ({ count: 0, value: null as Value }),
    step: (state, value) => {
      if (state.count++ > 0) throw serverError("subqueryRows");
      state.value = value;
      return state;
    },
    result: (state) => state.value,
  },
};

/** All by name. What cannot take rows out again has a form with MOVING_ for windows. */
// biome-ignore lint/suspicious/noExplicitAny: each has a state of its own kind
export const aggregateFunctions: Record<string, AggregateFunction<any>> = {
  ...plainFunctions,
  ...Object.fromEntries(
    Object.entries(plainFunctions)
      .filter(([, { inverse }]) => !inverse)
      .map(([name, plain]) => [`MOVING_${name}`, moving(plain)]),
  ),
};

/** Joins a JSON list of texts, for GROUP_CONCAT with DISTINCT and a separator. */
export function joinList(list: Value, separator: Value): string | null {
  const items = (parseJson(asText(list)) as Json[]).filter((item) => item !== null);
  return items.length > 0 ? items.map(String).join(asText(separator)) : null;
}
