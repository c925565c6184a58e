import { createHash } from "node:crypto";
import { serverError } from "../errors";
import { asTextSql, isNumeric, toNumber } from "../pieces/comparisons";
import { readable } from "../pieces/stamps";
import { type Piece, type Translation, types } from "../pieces/translation";
import { familyOf, type Value } from "../types/column-type";
import {
  bytesToJson,
  changeAt,
  contains,
  Fraction,
  findAll,
  findsMany,
  formatJson,
  insertAt,
  isNested,
  isObject,
  isSameJson,
  type Json,
  jsonType,
  merge,
  orderKey,
  overlaps,
  type PathStep,
  parseJson,
  parsePath,
  patch,
  prettyJson,
  sortedKeys,
} from "../types/json";
import { asText } from "../types/store";
import type { FunctionTable, ServerFunction } from "./function-table";
import { likePattern } from "./text";

const { json, flag, bigint, text } = types;

function documentOf(value: Value, position = 1): Json {
  try {
    return parseJson(asText(value));
  } catch (error) {
    throw serverError("invalidJsonArgument", position, "json", (error as Error).message);
  }
}

/** A path to one place, where something is to be changed. */
function placeOf(value: Value): PathStep[] {
  const steps = pathOf(value);
  if (findsMany(steps)) throw serverError("jsonPathOfMany");
  return steps;
}

function isAll(quantity: Value, name: string): boolean {
  const wanted = asText(quantity).toLowerCase();
  if (wanted !== "one" && wanted !== "all") throw serverError("oneOrAll", name);
  return wanted === "all";
}

function pathOf(value: Value): PathStep[] {
  return parsePath(asText(value)) ?? fail(asText(value));
}

function fail(path: string): never {
  throw serverError("invalidJsonPath", path.length);
}

/** Values go into a document as texts or numbers, but documents as what they are. */
const building = (form: "array" | "object"): ServerFunction => ({
  count: [0, 98],
  type: json,
  sql(args, t, pieces) {
    if (form === "object" && args.length % 2) throw serverError("functionArguments", "json_object");
    return t.call(`build_${form}`, ...jsonArguments(t, pieces));
  },
});

/** Values for a document, behind a text that tells by letters what becomes of each. */
export function jsonArguments(t: Translation, pieces: Piece[]): string[] {
  const items = pieces.map((piece): [letter: string, sql: string] => {
    const { column, type, sql } = piece;
    if (type?.name === "json") return ["j", sql];
    // TRUE, FALSE and what a condition answers are flags in a document, not 1 and 0. A column can hold more.
    if (type === types.flag && !column) return ["b", sql];
    // Decimals keep the zeros behind their point, but no document has any in front.
    if (type && familyOf(type) === "decimal") {
      return ["j", asTextSql(t, { ...piece, type: { ...type, zerofill: false } })];
    }
    return [isNumeric(type) ? "n" : "v", readable(piece)];
  });
  return [`'${items.map(([letter]) => letter).join("")}'`, ...items.map(([, sql]) => sql)];
}

export function jsonItems(kinds: Value, values: Value[]): Json[] {
  return values.map((value, index) => {
    const kind = asText(kinds)[index];
    if (value === null || kind === "v")
      return value instanceof Uint8Array ? bytesToJson(value) : value;
    return kind === "b" ? Boolean(value) : kind === "n" ? finite(value) : documentOf(value);
  });
}

/** No document can hold what has grown too large for a float. */
function finite(value: Value): number | bigint {
  const number = toNumber(value);
  if (Math.abs(Number(number)) === Number.POSITIVE_INFINITY) {
    throw serverError("outOfRangeResult", "DOUBLE", String(value));
  }
  return number;
}

function objectOf(items: Json[]): Json {
  const entries: [string, Json][] = [];
  for (let index = 0; index < items.length; index += 2) {
    if (items[index] === null) throw serverError("jsonNullKey");
    entries.push([String(items[index]), items[index + 1]]);
  }
  return Object.fromEntries(entries);
}

type Changing = "set" | "insert" | "replace" | "array_insert" | "array_append";

const changing = (mode: Changing): ServerFunction => ({
  count: [3, 99],
  type: json,
  nulls: true,
  sql([document, ...changes], t, [, ...pieces]) {
    if (changes.length % 2) throw serverError("functionArguments", `json_${mode}`);
    return t.call("change_json", `'${mode}'`, document, ...jsonArguments(t, pieces));
  },
});

const read =
  (answer: (document: Json) => Value | boolean): ServerFunction["run"] =>
  ([document, path]) => {
    const found =
      path === undefined ? [documentOf(document)] : findAll(documentOf(document), pathOf(path));
    return found.length === 0 ? null : answer(found[0]);
  };

function depth(value: Json): number {
  const children: Json[] = isNested(value) ? Object.values(value) : [];
  return 1 + Math.max(0, ...children.map(depth));
}

function unquoted(value: Value): string {
  const source = asText(value);
  return /^".*"$/s.test(source) ? String(documentOf(source)) : source;
}

/** The value itself when it is a single one, so that it compares like any other. */
function scalar(value: Value): Value {
  const document = documentOf(value);
  if (typeof document === "boolean" || document instanceof Fraction) return Number(document);
  return isNested(document) ? value : document;
}

function searched(value: Json, pattern: RegExp, path = "$"): string[] {
  if (typeof value === "string") return pattern.test(value) ? [path] : [];
  if (Array.isArray(value)) {
    return value.flatMap((item, index) => searched(item, pattern, `${path}[${index}]`));
  }
  if (!isObject(value)) return [];
  return Object.entries(value).flatMap(([key, item]) =>
    searched(
      item,
      pattern,
      `${path}.${/^[A-Za-z_$][\w$]*$/.test(key) ? key : JSON.stringify(key)}`,
    ),
  );
}

export const jsonFunctions: FunctionTable = {
  JSON_ARRAY: building("array"),
  JSON_OBJECT: building("object"),
  JSON_ARRAY_APPEND: changing("array_append"),
  JSON_ARRAY_INSERT: changing("array_insert"),
  JSON_CONTAINS: {
    count: [2, 3],
    type: flag,
    run: ([document, candidate, path]) => {
      const [target] =
        path === undefined ? [documentOf(document)] : findAll(documentOf(document), pathOf(path));
      return target === undefined ? null : contains(target, documentOf(candidate, 2));
    },
  },
  JSON_CONTAINS_PATH: {
    count: [3, 99],
    type: flag,
    run: ([document, quantity, ...paths]) => {
      const has = (path: Value) => findAll(documentOf(document), pathOf(path)).length > 0;
      return isAll(quantity, "json_contains_path") ? paths.every(has) : paths.some(has);
    },
  },
  JSON_DEPTH: { type: bigint, run: read(depth) },
  JSON_EXTRACT: {
    count: [2, 99],
    type: json,
    run: ([document, ...paths]) => {
      const steps = paths.map(pathOf);
      const found = steps.flatMap((one) => findAll(documentOf(document), one));
      const many = steps.length > 1 || findsMany(steps[0]);
      return found.length === 0 ? null : formatJson(many ? found : found[0]);
    },
  },
  JSON_INSERT: changing("insert"),
  JSON_KEYS: {
    count: [1, 2],
    type: json,
    run: read((value) => (isObject(value) ? formatJson(sortedKeys(value)) : null)),
  },
  JSON_LENGTH: {
    count: [1, 2],
    type: bigint,
    run: read((value) => (isNested(value) ? Object.keys(value).length : 1)),
  },
  JSON_MERGE_PATCH: {
    count: [2, 99],
    type: json,
    run: (documents) => formatJson(documents.map((one) => documentOf(one)).reduce(patch)),
  },
  JSON_MERGE_PRESERVE: {
    count: [2, 99],
    type: json,
    run: (documents) => formatJson(documents.map((one) => documentOf(one)).reduce(merge)),
  },
  JSON_OVERLAPS: {
    count: [2],
    type: flag,
    run: ([one, other]) => overlaps(documentOf(one), documentOf(other, 2)),
  },
  JSON_PRETTY: { type: json, run: ([document]) => prettyJson(documentOf(document)) },
  JSON_QUOTE: { type: text, run: ([value]) => JSON.stringify(asText(value)) },
  JSON_REMOVE: {
    count: [2, 99],
    type: json,
    run: ([document, ...paths]) =>
      formatJson(
        paths.reduce<Json>((value, path) => {
          const steps = placeOf(path);
          if (steps.length === 0) throw serverError("jsonPathOfRoot");
          return changeAt(value, steps, "remove");
        }, documentOf(document)),
      ),
  },
  JSON_REPLACE: changing("replace"),
  JSON_SEARCH: {
    count: [3, 5],
    type: json,
    nulls: true,
    run: ([document, quantity, wanted, mark, path]) => {
      if (document === null || quantity === null || wanted === null) return null;
      if (path !== undefined) throw serverError("notSupported", "JSON_SEARCH below a path");
      const pattern = likePattern(asText(wanted), asText(mark ?? "") || "\\");
      const found = searched(documentOf(document), pattern);
      const all = isAll(quantity, "json_search") && found.length > 1;
      return found.length === 0 ? null : formatJson(all ? found : found[0]);
    },
  },
  JSON_SET: changing("set"),
  JSON_STORAGE_SIZE: { type: bigint, run: ([document]) => Buffer.byteLength(asText(document)) },
  JSON_TYPE: { type: text, run: read(jsonType) },
  JSON_UNQUOTE: {
    type: { ...types.longtext, collation: "utf8mb4_bin" },
    run: ([value]) => unquoted(value),
  },
  JSON_VALID: {
    type: flag,
    run: ([value]) => {
      try {
        parseJson(asText(value));
        return true;
      } catch {
        return false;
      }
    },
  },
  JSON_VALUE: {
    count: [2],
    type: text,
    run: read((value) =>
      value === null || isNested(value)
        ? null
        : typeof value === "string"
          ? value
          : formatJson(value),
    ),
  },
  MEMBER_OF: {
    count: [2],
    type: flag,
    sql: ([, list], t, [piece]) => t.call("json_member", ...jsonArguments(t, [piece]), list),
    run: ([value, list]) => {
      const items = documentOf(list, 2);
      return (Array.isArray(items) ? items : [items]).some(
        (item) => String(isObject(item) ? formatJson(item) : item) === asText(value),
      );
    },
  },
};

/** What the translator itself calls. */
export const jsonHelpers: FunctionTable = {
  BUILD_ARRAY: {
    nulls: true,
    type: json,
    run: ([kinds, ...values]) => formatJson(jsonItems(kinds, values)),
  },
  BUILD_OBJECT: {
    nulls: true,
    type: json,
    run: ([kinds, ...values]) => formatJson(objectOf(jsonItems(kinds, values))),
  },
  BUILD_VALUE: {
    type: json,
    run: ([kind, value]) => formatJson(jsonItems(kind, [value])[0]),
  },
  /** A document of a JSON duality view tells its state, so that nobody writes over another's change. */
  TAG_DOCUMENT: {
    type: json,
    run: ([document]) => {
      const text = asText(document);
      const etag = createHash("md5").update(text).digest("hex");
      return formatJson({ ...(parseJson(text) as { [key: string]: Json }), _metadata: { etag } });
    },
  },
  CHANGE_JSON: {
    nulls: true,
    type: json,
    run: ([mode, document, kinds, ...changes]) => {
      if (document === null) return null;
      const items = jsonItems(kinds, changes);
      let result = documentOf(document);
      for (let index = 0; index < items.length; index += 2) {
        if (changes[index] === null) return null;
        const steps = placeOf(changes[index]);
        if (mode === "array_insert") {
          if (!steps.length || "key" in (steps.at(-1) as object))
            throw serverError("jsonPathOfCell");
          result = insertAt(result, steps, items[index + 1]);
        } else if (mode === "array_append") {
          const [found] = findAll(result, steps);
          const list = Array.isArray(found) ? found : [found];
          if (found !== undefined)
            result = changeAt(result, steps, "set", [...list, items[index + 1]]);
        } else {
          result = changeAt(result, steps, asText(mode) as "set", items[index + 1]);
        }
      }
      return formatJson(result);
    },
  },
  /** Documents sort by these keys; behind each stands the document itself. */
  JSON_KEY: {
    run: ([value]) => {
      const document = documentOf(value);
      return `${orderKey(document)}\u0001${formatJson(document)}`;
    },
  },
  JSON_ORDER: { run: ([value]) => orderKey(documentOf(value)) },
  JSON_FROM_KEY: { run: ([key]) => asText(key).slice(asText(key).lastIndexOf("\u0001") + 1) },
  JSON_MEMBER: {
    run: ([kind, value, list]) => {
      const [wanted] = jsonItems(kind, [value]);
      const items = documentOf(list, 2);
      return (Array.isArray(items) ? items : [items]).some((item) => isSameJson(item, wanted));
    },
  },
  JSON_SCALAR: { run: ([value]) => scalar(value) },
  /** The null of a document is equal to nothing else, and comes before it. */
  JSON_COMPARED: {
    run: ([value, isBesideNumber]) => {
      const single = scalar(value) ?? -Number.MAX_VALUE;
      // SQLite would take the text "10" for the number. All bytes are larger than that, as all texts are here.
      return isBesideNumber && typeof single === "string" ? Buffer.from(single) : single;
    },
  },
};
