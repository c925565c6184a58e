/**
 * Long texts and bytes travel apart from the payload that they belong to, which is JSON. Where they were
 * stands an object with their place in the list of the parts.
 */
const sign = "$shellPart";

/** The payload without the values that are to travel apart. These go to the end of the list. */
export function takeParts<Part>(
  payload: unknown,
  isPart: (value: unknown) => value is Part,
  parts: Part[],
): unknown {
  if (isPart(payload)) return { [sign]: parts.push(payload) - 1 };
  // Dates and their like have a form of their own in JSON.
  if (payload === null || typeof payload !== "object" || "toJSON" in payload) return payload;
  return mapped(payload, (value) => takeParts(value, isPart, parts));
}

/** Puts the parts back where they were. */
export function withParts(payload: unknown, parts: readonly unknown[]): unknown {
  if (!parts.length || payload === null || typeof payload !== "object") return payload;
  if (sign in payload) return parts.at(Number(payload[sign]));
  return mapped(payload, (value) => withParts(value, parts));
}

function mapped(payload: object, change: (value: unknown) => unknown): unknown {
  if (Array.isArray(payload)) return payload.map(change);
  return Object.fromEntries(Object.entries(payload).map(([key, value]) => [key, change(value)]));
}
