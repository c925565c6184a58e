import { createHash, randomBytes, randomUUID } from "node:crypto";
import { isIPv4, isIPv6 } from "node:net";
import { deflateSync, inflateSync } from "node:zlib";
import { remembered } from "../../../remembered";
import { serverError } from "../errors";
import { isTemporal } from "../pieces/comparisons";
import { types, writeValue } from "../pieces/translation";
import type { Value } from "../types/column-type";
import { asText, momentFor, type StoreTarget, storedValue } from "../types/store";
import { parseDuration } from "../types/temporal";
import type { FunctionContext, FunctionTable, ServerFunction } from "./function-table";

const { text, bigint, bytes, flag } = types;

const hash = (algorithm: string): ServerFunction => ({
  type: text,
  takes: "bytes",
  run: ([value]: Uint8Array[]) => createHash(algorithm).update(value).digest("hex"),
});

/** What the session knows about itself, fixed for the length of a statement. */
const known = (setting: string, type = text): ServerFunction => ({
  count: [0],
  type,
  sql: (_, t) =>
    t.isKept
      ? t.call("variable", writeValue(`~~${setting}`))
      : writeValue(t.around.setting("", setting)),
});

/** The account whose rights count: below a view its definer. */
const currentUser: ServerFunction = {
  count: [0],
  type: text,
  sql: (_, t) => writeValue(t.definer ?? t.around.setting("", "~current_user")),
};

const currentSchema: ServerFunction = {
  count: [0],
  type: text,
  sql: (_, t) => writeValue(t.around.setting("", "~schema")),
};

const uuid = /^\{?[\da-f]{8}-?([\da-f]{4}-?){3}[\da-f]{12}\}?$/i;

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

/** Comes with every row. */
const parsedTarget = remembered((text: string) => JSON.parse(text) as StoreTarget);

/** The session that is to be warned can be another one than last time. */
function readTarget(value: Value, { warn, zone }: FunctionContext): StoreTarget {
  return Object.assign(parsedTarget(asText(value)), { warn, zone });
}

/** An address as 4 or 16 bytes. */
function addressBytes(address: string): Uint8Array | null {
  if (isIPv4(address)) return Buffer.from(address.split(".").map(Number));
  if (!isIPv6(address) || address.includes("%")) return null;
  const old = /\d+(\.\d+){3}$/.exec(address)?.[0];
  const [a, b, c, d] = (old ?? "0.0.0.0").split(".").map(Number);
  const last = `${(a * 256 + b).toString(16)}:${(c * 256 + d).toString(16)}`;
  const text = old ? address.slice(0, -old.length) + last : address;
  const [front, back] = text.split("::").map((part) => part.split(":").filter(Boolean));
  const zeros = Array.from({ length: 8 - front.length - (back?.length ?? 0) }, () => "0");
  const groups = back ? [...front, ...zeros, ...back] : front;
  return Buffer.from(groups.map((group) => group.padStart(4, "0")).join(""), "hex");
}

/** The shortest way to write an address. */
function addressText(bytes: Uint8Array): string | null {
  if (bytes.length === 4) return bytes.join(".");
  if (bytes.length !== 16) return null;
  const hex = Buffer.from(bytes).toString("hex");
  const isOld = /^0{20}(ffff|0000(?!0000))/.test(hex);
  const groups = hex.match(/.{4}/g)!.map((group) => group.replace(/^0{1,3}/, ""));
  const text = isOld
    ? [...groups.slice(0, 6), bytes.slice(12).join(".")].join(":")
    : groups.join(":");
  const runs = text.match(/(?<![\da-f])0(:0)+(?![\da-f.])/g) ?? [];
  const longest = runs.reduce((one, other) => (other.length > one.length ? other : one), "");
  if (!longest) return text;
  const at = text.search(new RegExp(`(?<![\\da-f])${longest}(?![\\da-f.])`));
  const [before, after] = [text.slice(0, at), text.slice(at + longest.length)];
  return `${before.replace(/:$/, "")}::${after.replace(/^:/, "")}`;
}

export const serverFunctions: FunctionTable = {
  BIN_TO_UUID: {
    count: [1, 2],
    type: text,
    takes: ["bytes", "whole"],
    run: ([value, isSwapped]: [Uint8Array, number?]) => {
      const digits = Buffer.from(value).toString("hex");
      if (value.length !== 16) {
        throw serverError("incorrectForFunction", "string", digits, "bin_to_uuid");
      }
      return isSwapped
        ? digits.replace(/^(.{4})(.{4})(.{8})(.{4})(.{12})$/, "$3-$2-$1-$4-$5")
        : digits.replace(/^(.{8})(.{4})(.{4})(.{4})(.{12})$/, "$1-$2-$3-$4-$5");
    },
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
  COMPRESS: {
    type: bytes,
    takes: "bytes",
    run: ([value]: Uint8Array[]) => {
      if (value.length === 0) return value;
      const length = Buffer.alloc(4);
      length.writeUInt32LE(value.length);
      return Buffer.concat([length, deflateSync(value)]);
    },
  },
  CONNECTION_ID: known("pseudo_thread_id", bigint),
  CURRENT_ROLE: known("~current_role"),
  CURRENT_USER: currentUser,
  DATABASE: currentSchema,
  FORMAT_BYTES: { type: text, takes: "number", run: ([value]) => formatBytes(value) },
  FORMAT_PICO_TIME: { type: text, takes: "number", run: ([value]) => formatTime(value) },
  FOUND_ROWS: known("~found_rows", bigint),
  GET_LOCK: {
    count: [2],
    type: bigint,
    takes: ["text", "number"],
    varies: true,
    run: ([name, seconds], { namedLock }) => namedLock("get", asText(name), Number(seconds)),
  },
  INET_ATON: {
    type: bigint,
    takes: "text",
    run: ([value]: string[]) => {
      const parts = value.split(".").map(Number);
      const isAddress = /^\d+(\.\d+){3}$/.test(value) && parts.every((part) => part < 256);
      return isAddress ? parts.reduce((sum, part) => sum * 256 + part, 0) : null;
    },
  },
  INET_NTOA: {
    type: text,
    takes: "whole",
    run: ([value]: number[]) =>
      value < 0 || value >= 2 ** 32
        ? null
        : [24, 16, 8, 0].map((shift) => Math.floor(value / 2 ** shift) % 256).join("."),
  },
  INET6_ATON: {
    type: bytes,
    takes: "text",
    run: ([value]: string[]) => addressBytes(value),
  },
  INET6_NTOA: {
    type: text,
    takes: "bytes",
    run: ([value]: Uint8Array[]) => addressText(value),
  },
  IS_IPV4: { type: flag, takes: "text", run: ([value]: string[]) => isIPv4(value) },
  IS_IPV6: { type: flag, takes: "text", run: ([value]: string[]) => isIPv6(value) },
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
    run: ([value]) => uuid.test(asText(value)),
  },
  LAST_INSERT_ID: {
    count: [0, 1],
    type: types.unsigned,
    sql([value], t) {
      if (value !== undefined) {
        t.note({ isForOnce: true });
        return t.call("set_variable", "'~last_insert_id'", value);
      }
      return t.isKept
        ? t.call("variable", "'~~last_insert_id'")
        : String(t.around.setting("", "last_insert_id"));
    },
  },
  MD5: hash("md5"),
  NAME_CONST: { count: [2], type: ([, value]) => value.type, sql: ([, value]) => value },
  PS_CURRENT_THREAD_ID: known("~thread_id", bigint),
  PS_THREAD_ID: { type: bigint, sql: ([id]) => `(${id} + 40)` },
  RANDOM_BYTES: {
    type: bytes,
    takes: "whole",
    varies: true,
    run: ([count]: number[]) => {
      if (count < 1 || count > 1024)
        throw serverError("outOfRangeResult", "length", "random_bytes");
      return randomBytes(count);
    },
  },
  RELEASE_LOCK: {
    type: bigint,
    varies: true,
    run: ([name], { namedLock }) => namedLock("release", asText(name)),
  },
  ROW_COUNT: known("~row_count", bigint),
  SCHEMA: currentSchema,
  SESSION_USER: known("~user"),
  SHA: hash("sha1"),
  SHA1: hash("sha1"),
  SHA2: {
    count: [2],
    type: text,
    takes: ["bytes", "whole"],
    run: ([value, size]) => {
      const algorithm = { 0: "sha256", 224: "sha224", 256: "sha256", 384: "sha384", 512: "sha512" }[
        Number(size)
      ];
      return algorithm
        ? createHash(algorithm)
            .update(value as Uint8Array)
            .digest("hex")
        : null;
    },
  },
  SLEEP: {
    type: bigint,
    varies: true,
    takes: "number",
    nulls: true,
    run: ([seconds], { sleep }) => {
      if (seconds === null || Number(seconds) < 0) throw serverError("parameterCount", "sleep");
      sleep(Number(seconds) * 1000);
      return 0;
    },
  },
  SYSTEM_USER: known("~user"),
  UNCOMPRESS: {
    type: bytes,
    takes: "bytes",
    run: ([value]: Uint8Array[]) => {
      try {
        return value.length === 0 ? value : inflateSync(value.subarray(4));
      } catch {
        return null;
      }
    },
  },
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
    takes: ["text", "whole"],
    run: ([value, isSwapped]: [string, number?]) => {
      if (!uuid.test(value)) {
        throw serverError("incorrectForFunction", "string", value, "uuid_to_bin");
      }
      const digits = value.replace(/[-{}]/g, "");
      const ordered = isSwapped ? digits.replace(/^(.{8})(.{4})(.{4})/, "$3$2$1") : digits;
      return Buffer.from(ordered, "hex");
    },
  },
  VERSION: known("version"),
};

/** What the translator itself calls. */
export const serverHelpers: FunctionTable = {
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
    run: ([value, type], context) => {
      const target = readTarget(type, context);
      const { type: wanted } = target;
      const read = () => (wanted.name === "time" ? parseDuration(value) : momentFor(value, wanted));
      const isValid = !isTemporal(wanted) || read() !== null;
      const kept = storedValue(value, target, 1);
      return isValid ? kept : null;
    },
  },
  DIVISOR: {
    count: [1],
    run: ([value]) => {
      if (Number(value) === 0) throw serverError("divisionByZero");
      return value;
    },
  },
  NEXT_AUTO_VALUE: {
    nulls: true,
    varies: true,
    run: ([value], { nextAutoValue }) => nextAutoValue(value),
  },
  NOTE_FOUND: {
    nulls: true,
    varies: true,
    run: ([number, isChanged, given, next], { noteFound }) => {
      noteFound(number, isChanged === 1, given, next);
      return isChanged;
    },
  },
  NOTE_MET: {
    varies: true,
    run: ([row], { noteMet }) => {
      noteMet(row);
      return false;
    },
  },
  SET_VARIABLE: {
    count: [2, 4],
    nulls: true,
    varies: true,
    // A decimal brings the length and the scale of its type.
    run: ([name, value, length, scale], { setVariable }) => {
      const type = length === undefined ? undefined : { name: "decimal", length, scale };
      setVariable(asText(name), value, type);
      return value;
    },
  },
  STORE: {
    count: [3],
    nulls: true,
    run: ([value, target, row], context) =>
      storedValue(value, readTarget(target, context), Number(row)),
  },
  STORED: {
    nulls: true,
    varies: true,
    run: ([schema, name, user, ...args], { runStored }) =>
      runStored(asText(schema), asText(name), asText(user), args),
  },
  VARIABLE: { nulls: true, varies: true, run: ([name], { variable }) => variable(asText(name)) },
};
