/** Records have camel-case keys in the code and snake-case keys on their way to and from the page. */

export const toWire = (record: unknown): unknown => withKeys(record, snakeCase);

export const fromWire = (record: unknown): unknown => withKeys(record, camelCase);

const snakeCase = (key: string) => key.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`);

const camelCase = (key: string) =>
  key.replace(/_([a-z0-9])/g, (_, letter: string) => letter.toUpperCase());

function withKeys(value: unknown, rename: (key: string) => string): unknown {
  if (Array.isArray(value)) return value.map((one) => withKeys(one, rename));
  if (typeof value !== "object" || value === null) return value;
  return Object.fromEntries(
    Object.entries(value).map(([key, part]) => [rename(key), withKeys(part, rename)]),
  );
}
