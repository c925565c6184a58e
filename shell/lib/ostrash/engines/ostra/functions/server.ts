import { createHash, randomBytes, randomUUID } from "node:crypto";
import { deflateSync, inflateSync } from "node:zlib";
import { EngineError } from "../../engine";
import { serverError } from "../errors";
import type { Value } from "../reading/syntax";
import { types } from "../translating/translation";
import { asText, type StoreTarget, storedValue } from "../types/store";
import type { FunctionTable, ServerFunction } from "./function-table";

const { text, bigint, bytes, flag } = types;

const hash = (algorithm: string): ServerFunction => ({
  type: text,
  takes: "text",
  run: ([value]) =>
    createHash(algorithm)
      .update(value as string)
      .digest("hex"),
});

/** What the session knows about itself, fixed for the length of a statement. */
const known = (setting: string, type = text): ServerFunction => ({
  count: [0],
  type,
  sql: (_, t) => {
    const value = t.around.setting("", setting);
    return value === null
      ? "NULL"
      : typeof value === "string"
        ? `'${value.replace(/'/g, "''")}'`
        : String(value);
  },
});

const units = ["bytes", "KiB", "MiB", "GiB", "TiB", "PiB", "EiB"];

export function formatBytes(value: Value): string {
  let size = Number(value);
  let unit = 0;
  while (Math.abs(size) >= 1024 && unit < units.length - 1) {
    size /= 1024;
    unit++;
  }
  return unit === 0 ? `${Math.trunc(size)} bytes` : `${size.toFixed(2)} ${units[unit]}`;
}

const spans: [number, string][] = [
  [604_800_000_000_000_000, "w"],
  [86_400_000_000_000_000, "d"],
  [3_600_000_000_000_000, "h"],
  [60_000_000_000_000, "m"],
  [1_000_000_000_000, "s"],
  [1_000_000_000, "ms"],
  [1_000_000, "us"],
  [1_000, "ns"],
];

/** Times come in picoseconds. */
export function formatTime(value: Value): string {
  const time = Number(value);
  const span = spans.find(([size]) => Math.abs(time) >= size);
  return span ? `${(time / span[0]).toFixed(2)} ${span[1]}` : `${Math.trunc(time)} ps`;
}

const targets = new Map<string, StoreTarget>();

function readTarget(text: string): StoreTarget {
  let target = targets.get(text);
  if (!target) {
    target = JSON.parse(text) as StoreTarget;
    targets.set(text, target);
  }
  return target;
}

export const serverFunctions: FunctionTable = {
  BIN_TO_UUID: {
    count: [1, 2],
    type: text,
    run: ([value]) =>
      Buffer.from(value as Uint8Array)
        .toString("hex")
        .replace(/^(.{8})(.{4})(.{4})(.{4})(.{12})$/, "$1-$2-$3-$4-$5"),
  },
  CHARSET: {
    type: text,
    sql: (_, __, [{ type }]) => (type && /blob|binary/.test(type.name) ? "'binary'" : "'utf8mb4'"),
  },
  COERCIBILITY: { type: bigint, sql: () => "4" },
  COLLATION: {
    type: text,
    sql: (_, __, [{ type }]) => `'${type?.collation ?? "utf8mb4_0900_ai_ci"}'`,
  },
  COMPRESS: { type: bytes, run: ([value]) => deflateSync(value as string) },
  CONNECTION_ID: known("pseudo_thread_id", bigint),
  CURRENT_ROLE: known("~current_role"),
  CURRENT_USER: known("~current_user"),
  DATABASE: known("~schema"),
  FORMAT_BYTES: { type: text, run: ([value]) => formatBytes(value) },
  FORMAT_PICO_TIME: { type: text, run: ([value]) => formatTime(value) },
  FOUND_ROWS: known("~found_rows", bigint),
  GET_LOCK: {
    count: [2],
    type: bigint,
    varies: true,
    run: ([name, seconds], { namedLock }) => namedLock("get", asText(name), Number(seconds)),
  },
  INET_ATON: {
    type: bigint,
    run: ([value]) =>
      /^\d+(\.\d+){3}$/.test(asText(value))
        ? asText(value)
            .split(".")
            .reduce((sum, part) => sum * 256 + Number(part), 0)
        : null,
  },
  INET_NTOA: {
    type: text,
    run: ([value]) =>
      [24, 16, 8, 0].map((shift) => Math.floor(Number(value) / 2 ** shift) % 256).join("."),
  },
  IS_FREE_LOCK: {
    type: bigint,
    varies: true,
    run: ([name], { namedLock }) => namedLock("holder", asText(name)) === null,
  },
  IS_USED_LOCK: {
    type: bigint,
    varies: true,
    run: ([name], { namedLock }) => namedLock("holder", asText(name)),
  },
  IS_UUID: {
    type: flag,
    run: ([value]) => /^\{?[\da-f]{8}-?([\da-f]{4}-?){3}[\da-f]{12}\}?$/i.test(asText(value)),
  },
  LAST_INSERT_ID: {
    count: [0, 1],
    type: types.unsigned,
    sql: ([value], t) =>
      value === undefined
        ? String(t.around.setting("", "last_insert_id"))
        : t.call("set_variable", "'~last_insert_id'", value),
  },
  MD5: hash("md5"),
  NAME_CONST: { count: [2], type: ([, value]) => value.type, sql: ([, value]) => value },
  PS_CURRENT_THREAD_ID: known("~thread_id", bigint),
  PS_THREAD_ID: { type: bigint, sql: ([id]) => `(${id} + 40)` },
  RANDOM_BYTES: { type: bytes, varies: true, run: ([count]) => randomBytes(Number(count)) },
  RELEASE_LOCK: {
    type: bigint,
    varies: true,
    run: ([name], { namedLock }) => namedLock("release", asText(name)),
  },
  ROW_COUNT: known("~row_count", bigint),
  SCHEMA: known("~schema"),
  SESSION_USER: known("~user"),
  SHA: hash("sha1"),
  SHA1: hash("sha1"),
  SHA2: {
    count: [2],
    type: text,
    run: ([value, size]) => {
      const algorithm = { 0: "sha256", 224: "sha224", 256: "sha256", 384: "sha384", 512: "sha512" }[
        Number(size)
      ];
      return algorithm
        ? createHash(algorithm)
            .update(value as string)
            .digest("hex")
        : null;
    },
  },
  SLEEP: {
    type: bigint,
    varies: true,
    run: ([seconds]) => {
      if (Number(seconds) < 0) throw serverError("parameterCount", "sleep");
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, Number(seconds) * 1000);
      return 0;
    },
  },
  SYSTEM_USER: known("~user"),
  UNCOMPRESS: { type: bytes, run: ([value]) => inflateSync(value as Uint8Array) },
  USER: known("~user"),
  UUID: { count: [0], type: text, varies: true, run: () => randomUUID() },
  UUID_SHORT: {
    count: [0],
    type: types.unsigned,
    varies: true,
    run: () => BigInt(`0x${randomBytes(7).toString("hex")}`),
  },
  UUID_TO_BIN: {
    count: [1, 2],
    type: bytes,
    run: ([value]) => Buffer.from(asText(value).replace(/[-{}]/g, ""), "hex"),
  },
  VERSION: known("version"),

  // What the translator itself calls.
  CAST_BYTES: {
    count: [2],
    type: bytes,
    run: ([value, length]) => {
      const data = value instanceof Uint8Array ? value : Buffer.from(asText(value));
      return Number(length) < 0
        ? data
        : Buffer.concat([
            data.subarray(0, Number(length)),
            Buffer.alloc(Math.max(0, Number(length) - data.length)),
          ]);
    },
  },
  CAST_VALUE: {
    count: [2],
    run: ([value, type], { warn }) =>
      storedValue(
        value,
        { type: JSON.parse(asText(type)), column: "", nullable: true, strict: false, warn },
        1,
      ),
  },
  NEXT_AUTO_VALUE: {
    count: [2],
    nulls: true,
    varies: true,
    run: ([counter, value], { nextAutoValue }) => nextAutoValue(Number(counter), value),
  },
  SET_VARIABLE: {
    count: [2],
    nulls: true,
    varies: true,
    run: ([name, value], { setVariable }) => {
      setVariable(asText(name), value);
      return value;
    },
  },
  SIGNAL: {
    count: [2],
    varies: true,
    run: ([code, message]) => {
      throw new EngineError(asText(message), Number(code));
    },
  },
  STORE: {
    count: [3],
    nulls: true,
    run: ([value, target, row], { warn }) =>
      storedValue(value, { ...readTarget(asText(target)), warn }, Number(row)),
  },
  VARIABLE: { nulls: true, varies: true, run: ([name], { variable }) => variable(asText(name)) },
};
