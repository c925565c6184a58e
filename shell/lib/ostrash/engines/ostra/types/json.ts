export type Json = null | boolean | number | bigint | string | Json[] | { [key: string]: Json };

const bigMark = "\u0000big:";

/** Reads JSON without losing digits of whole numbers. */
export function parseJson(text: string): Json {
  if (!/\d{16}/.test(text)) return JSON.parse(text);
  const marked = text.replace(/"(?:[^"\\]|\\.)*"|(?<![\d.])-?\d{16,}(?![\d.eE])/g, (part) =>
    part.startsWith('"') ? part : JSON.stringify(bigMark + part),
  );
  return JSON.parse(marked, (_, value) =>
    typeof value === "string" && value.startsWith(bigMark)
      ? BigInt(value.slice(bigMark.length))
      : value,
  );
}

/** Writes JSON as the server does, with a blank behind each comma and colon. */
export function formatJson(value: Json): string {
  if (Array.isArray(value)) return `[${value.map(formatJson).join(", ")}]`;
  if (typeof value === "bigint") return String(value);
  if (value !== null && typeof value === "object") {
    const members = sortedKeys(value).map(
      (key) => `${JSON.stringify(key)}: ${formatJson(value[key])}`,
    );
    return `{${members.join(", ")}}`;
  }
  return JSON.stringify(value);
}

/** The server keeps the shorter keys first. */
export function sortedKeys(value: { [key: string]: Json }): string[] {
  return Object.keys(value).sort(
    (one, other) => one.length - other.length || (one < other ? -1 : one > other ? 1 : 0),
  );
}

export function prettyJson(value: Json, indent = ""): string {
  const inner = `${indent}  `;
  if (Array.isArray(value) && value.length > 0) {
    return `[\n${value.map((item) => inner + prettyJson(item, inner)).join(",\n")}\n${indent}]`;
  }
  if (isObject(value) && Object.keys(value).length > 0) {
    const members = sortedKeys(value).map(
      (key) => `${inner}${JSON.stringify(key)}: ${prettyJson(value[key], inner)}`,
    );
    return `{\n${members.join(",\n")}\n${indent}}`;
  }
  return formatJson(value);
}

export function isObject(value: Json | undefined): value is { [key: string]: Json } {
  return value !== null && typeof value === "object" && !Array.isArray(value);
}

export type PathStep = { key: string } | { index: number; fromEnd: boolean } | "*" | "[*]" | "**";

/** Reads a path such as $.items[0].name; undefined when it is none. */
export function parsePath(path: string): PathStep[] | undefined {
  const text = path.trim();
  if (!text.startsWith("$")) return undefined;
  const steps: PathStep[] = [];
  const part =
    /\s*(?:\.\s*(?:(\*)|"((?:[^"\\]|\\.)*)"|([^\s.[\]*"]+))|\[\s*(?:(\*)|(last)(?:\s*-\s*(\d+))?|(\d+))\s*\]|(\*\*))/y;
  part.lastIndex = 1;
  while (part.lastIndex < text.length) {
    const match = part.exec(text);
    if (!match) return undefined;
    const [, allKeys, quoted, key, allItems, last, back, index, deep] = match;
    if (allKeys) {
      steps.push("*");
    } else if (quoted !== undefined || key !== undefined) {
      steps.push({ key: quoted !== undefined ? JSON.parse(`"${quoted}"`) : key });
    } else if (allItems) {
      steps.push("[*]");
    } else if (deep) {
      steps.push("**");
    } else {
      steps.push({ index: Number(last ? (back ?? 0) : index), fromEnd: Boolean(last) });
    }
  }
  return steps;
}

export const findsMany = (steps: PathStep[]) => steps.some((step) => typeof step === "string");

export function findAll(value: Json, steps: PathStep[]): Json[] {
  if (steps.length === 0) return [value];
  const [step, ...rest] = steps;
  if (step === "**") {
    const children = value !== null && typeof value === "object" ? Object.values(value) : [];
    return [...findAll(value, rest), ...children.flatMap((child) => findAll(child as Json, steps))];
  }
  if (step === "*") {
    return isObject(value) ? Object.values(value).flatMap((child) => findAll(child, rest)) : [];
  }
  if (step === "[*]") {
    return Array.isArray(value) ? value.flatMap((child) => findAll(child, rest)) : [];
  }
  const child = childAt(value, step);
  return child === undefined ? [] : findAll(child, rest);
}

function childAt(value: Json, step: Exclude<PathStep, string>): Json | undefined {
  if ("key" in step) {
    return isObject(value) && Object.hasOwn(value, step.key) ? value[step.key] : undefined;
  }
  if (!Array.isArray(value)) {
    // A single value counts as a list of one.
    return step.index === 0 ? value : undefined;
  }
  return value[step.fromEnd ? value.length - 1 - step.index : step.index];
}

/** Puts a value in place, or takes one out, in a copy. `mode` tells which places count. */
export function changeAt(
  root: Json,
  steps: PathStep[],
  mode: "set" | "insert" | "replace" | "remove",
  value?: Json,
): Json {
  const [step, ...rest] = steps;
  if (step === undefined || typeof step === "string") {
    return mode === "set" || mode === "replace" ? (value as Json) : root;
  }
  const existing = childAt(root, step);
  if (rest.length > 0) {
    return existing === undefined
      ? root
      : placed(root, step, changeAt(existing, rest, mode, value));
  }
  if (mode === "remove") return existing === undefined ? root : removed(root, step);
  if (
    (existing === undefined && mode === "replace") ||
    (existing !== undefined && mode === "insert")
  ) {
    return root;
  }
  return placed(root, step, value as Json);
}

function placed(root: Json, step: Exclude<PathStep, string>, value: Json): Json {
  if ("key" in step) return isObject(root) ? { ...root, [step.key]: value } : root;
  if (!Array.isArray(root)) return step.index === 0 ? value : [root, value];
  const index = step.fromEnd ? root.length - 1 - step.index : Math.min(step.index, root.length);
  return root.toSpliced(Math.max(0, index), index < root.length ? 1 : 0, value);
}

function removed(root: Json, step: Exclude<PathStep, string>): Json {
  if ("key" in step) {
    const { [step.key]: _, ...rest } = root as { [key: string]: Json };
    return rest;
  }
  const index = step.fromEnd ? (root as Json[]).length - 1 - step.index : step.index;
  return Array.isArray(root) ? root.toSpliced(index, 1) : root;
}

export function contains(target: Json, candidate: Json): boolean {
  if (Array.isArray(target)) {
    const wanted = Array.isArray(candidate) ? candidate : [candidate];
    return wanted.every((one) => target.some((item) => contains(item, one)));
  }
  if (isObject(target)) {
    return (
      isObject(candidate) &&
      Object.entries(candidate).every(
        ([key, value]) => Object.hasOwn(target, key) && contains(target[key], value),
      )
    );
  }
  return formatJson(target) === formatJson(candidate);
}

/** Merges as JSON_MERGE_PATCH does: the second wins, and null removes. */
export function patch(target: Json, change: Json): Json {
  if (!isObject(change)) return change;
  const result: { [key: string]: Json } = isObject(target) ? { ...target } : {};
  for (const [key, value] of Object.entries(change)) {
    if (value === null) {
      delete result[key];
    } else {
      result[key] = patch(result[key] ?? null, value);
    }
  }
  return result;
}

/** Merges as JSON_MERGE_PRESERVE does: nothing is lost. */
export function merge(one: Json, other: Json): Json {
  if (isObject(one) && isObject(other)) {
    const result = { ...one };
    for (const [key, value] of Object.entries(other)) {
      result[key] = Object.hasOwn(result, key) ? merge(result[key], value) : value;
    }
    return result;
  }
  return [...(Array.isArray(one) ? one : [one]), ...(Array.isArray(other) ? other : [other])];
}

export function jsonType(value: Json): string {
  if (value === null) return "NULL";
  if (Array.isArray(value)) return "ARRAY";
  const types: Record<string, string> = {
    boolean: "BOOLEAN",
    string: "STRING",
    object: "OBJECT",
    bigint: "INTEGER",
    number: Number.isInteger(value) ? "INTEGER" : "DOUBLE",
  };
  return types[typeof value];
}
