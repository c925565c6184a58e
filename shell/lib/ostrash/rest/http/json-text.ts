/** JSON that is written as it stands, so that no digit of a number is lost. */
export class RawJson {
  constructor(readonly text: string) {}
}

/** As `JSON.stringify`, with numbers of any length. */
export function jsonText(value: unknown): string {
  if (value instanceof RawJson) return value.text;
  if (Array.isArray(value)) return `[${value.map(jsonText).join(",")}]`;
  if (typeof value !== "object" || value === null) return JSON.stringify(value ?? null);
  const members = Object.entries(value).flatMap(([name, member]) =>
    member === undefined ? [] : [`${JSON.stringify(name)}:${jsonText(member)}`],
  );
  return `{${members.join(",")}}`;
}

/** A column's value as a document holds it. */
export function documentValue(value: unknown, datatype: string): unknown {
  if (value === null || value === undefined) return null;
  if (/^(tinyint|bit)\(1\)/.test(datatype)) return Number(value) !== 0 && value !== "AA==";
  if (/^(\w*int|integer|decimal|numeric|dec|fixed|year)\b/.test(datatype)) {
    return new RawJson(String(value));
  }
  if (/^json/.test(datatype)) return typeof value === "string" ? new RawJson(value) : value;
  return value;
}

/** What a client has sent, as the server takes it. */
export function columnValue(value: unknown, datatype: string): unknown {
  const plain = withoutNullMarks(value);
  if (typeof plain === "boolean") return Number(plain);
  if (plain === null) return null;
  if (/^json/.test(datatype) || typeof plain === "object") return JSON.stringify(plain);
  return plain;
}

/** Clients write each null so, at any depth. */
export function withoutNullMarks(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withoutNullMarks);
  if (typeof value !== "object" || value === null || value instanceof RawJson) return value;
  const entries = Object.entries(value);
  if (entries.length === 1 && entries[0][0] === "$null" && entries[0][1] === null) return null;
  return Object.fromEntries(entries.map(([name, member]) => [name, withoutNullMarks(member)]));
}

/** Whether what a client has sent is what it has read. Only the fields that it has sent count. */
export function isSame(sent: unknown, held: unknown): boolean {
  if (Array.isArray(sent)) {
    return (
      Array.isArray(held) &&
      sent.length === held.length &&
      sent.every((one, index) => isSame(one, held[index]))
    );
  }
  // Numbers come back with other zeros at their end, and long ones as texts.
  if (held instanceof RawJson) return withoutZeros(String(sent)) === withoutZeros(held.text);
  if (typeof sent !== "object" || sent === null) return sent === held;
  if (typeof held !== "object" || held === null) return false;
  const fields = held as Record<string, unknown>;
  return Object.entries(sent).every(([name, member]) => isSame(member, fields[name]));
}

const withoutZeros = (number: string) => number.replace(/(\.\d*?)0+$/, "$1").replace(/\.$/, "");
