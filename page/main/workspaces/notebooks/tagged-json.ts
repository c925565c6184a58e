import { bytesIn, writeJson } from "../../../../protocol/exact-json";

/** Marks that editors give to statements mean nothing elsewhere. */
const unwritten = "diagnosticDecorationIDs";

/** Standard JSON, in which big integers, bytes and dates are records of one field whose name tells them. */
export function writeTagged(value: unknown): string {
  return writeJson(value, { indent: "    ", replace: tag });
}

export function readTagged(text: string): unknown {
  return JSON.parse(text, untag);
}

function tag(value: unknown, key: string, holder?: object): unknown {
  // A date has turned itself into a text before it comes here.
  if (typeof value === "string") {
    return (holder as Record<string, unknown>)[key] instanceof Date ? { $date: value } : value;
  }
  if (value === null || (typeof value !== "object" && typeof value !== "bigint")) return value;
  if (key === unwritten) return undefined;
  if (typeof value === "bigint") return { $integer: String(value) };
  const name = onlyNameOf(value);
  // A record that looks like one of ours gets one more sign, which the reader takes off.
  return name?.[0] === "$" ? { [`$${name}`]: (value as Record<string, unknown>)[name] } : value;
}

function untag(_key: string, value: unknown): unknown {
  if (typeof value !== "object" || value === null || Array.isArray(value)) return value;
  const record = value as Record<string, unknown>;
  // A merge would make it the prototype.
  if (Object.hasOwn(record, "__proto__")) Reflect.deleteProperty(record, "__proto__");
  const name = onlyNameOf(record);
  if (name?.[0] !== "$") return record;
  const content = record[name];
  if (name === "$integer") return BigInt(String(content));
  if (name === "$bytes") return bytesIn(record)?.buffer;
  if (name === "$date") return new Date(String(content));
  return name[1] === "$" ? { [name.slice(1)]: content } : record;
}

/** Found without listing the names: there can be millions of records. */
function onlyNameOf(record: object): string | undefined {
  let found: string | undefined;
  for (const name in record) {
    if (found !== undefined) return undefined;
    found = name;
  }
  return found;
}
