import { remembered } from "../remembered";

/** Records have camel-case keys in the code and snake-case keys on their way to and from the page. */

export const toWire = (record: unknown): unknown => withKeys(record, snakeKeys);

export const fromWire = (record: unknown): unknown =>
  withKeys(record, (key) => key.replace(/_([a-z0-9])/g, (_, letter) => letter.toUpperCase()));

/** Lists can be long, and their records have the same few keys. */
const snakeKeys = remembered((key: string) =>
  key.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`),
);

function withKeys(value: unknown, rename: (key: string) => string): unknown {
  if (Array.isArray(value)) return value.map((one) => withKeys(one, rename));
  if (typeof value !== "object" || value === null) return value;
  const renamed: Record<string, unknown> = {};
  for (const [key, part] of Object.entries(value)) renamed[rename(key)] = withKeys(part, rename);
  return renamed;
}
