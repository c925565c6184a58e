/** Changing the letter case of keys: the page writes camel case, the backend snake case. */

type UnknownRecord = Record<string, unknown>;

/** Lowers a key with underscores or hyphens and raises the letter after each of them. */
export function snakeToCamelCase(key: string): string {
  if (!/[_-]/.test(key)) return key;
  return key.toLowerCase().replace(/[_-]([a-z])/g, (_, letter: string) => letter.toUpperCase());
}

export function camelToSnakeCase(key: string): string {
  return key.replace(/([a-z])([A-Z])/g, (_, lower: string, upper: string) => {
    return `${lower}_${upper.toLowerCase()}`;
  });
}

export function capitalizeFirst(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1);
}

/** A name as a type name of generated code. */
export function toPascalCaseName(text: string): string {
  const name = text.replace(/[^\w,]/g, "");
  return capitalizeFirst(name.includes("_") ? snakeToCamelCase(name) : name);
}

/**
 * Copies a record with every key renamed, at any depth. The value of a key in `untouched` is taken
 * over as it stands.
 */
export function deepMapKeys(
  source: object,
  untouched: readonly string[],
  rename: (value: unknown, key: string) => string,
): UnknownRecord {
  const kept = new Set(untouched);
  const copyValue = (value: unknown): unknown => {
    if (Array.isArray(value)) return value.map(copyValue);
    return isRecord(value) ? copyRecord(value) : value;
  };
  // fromEntries defines each key as an own one, "__proto__" as well.
  const copyRecord = (record: object): UnknownRecord =>
    Object.fromEntries(
      Object.entries(record).map(([key, value]) => [
        rename(value, key),
        kept.has(key) ? value : copyValue(value),
      ]),
    );
  return copyRecord(source);
}

function isRecord(value: unknown): value is object {
  return (
    typeof value === "object" &&
    value !== null &&
    !(value instanceof Date || value instanceof ArrayBuffer || ArrayBuffer.isView(value))
  );
}

export function convertSnakeToCamelCase(
  source: object,
  { ignore = [] }: { ignore?: readonly string[] } = {},
): UnknownRecord {
  return deepMapKeys(source, ignore, (_, key) =>
    key.replace(/_([a-z0-9])/gi, (_match, character: string) => character.toUpperCase()),
  );
}

/** Replaces every value that is an object by its JSON text on one line, in the record itself. */
export function flattenObjectValues<T extends object>(record: T): T {
  const values = record as UnknownRecord;
  for (const [key, value] of Object.entries(values)) {
    if (typeof value !== "object") continue;
    values[key] = JSON.stringify(value, undefined, 1)
      .replace(/\n/g, " ")
      .replace(/ +/g, " ")
      .replaceAll("[ ", "[")
      .replaceAll(" ]", "]");
  }
  return record;
}
