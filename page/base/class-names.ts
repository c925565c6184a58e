export type ClassNamePart =
  | string
  | number
  | bigint
  | boolean
  | null
  | undefined
  | Record<string, unknown>
  | readonly ClassNamePart[];

/** Joins style classes; empty and false parts drop out, a record gives the keys that are true. */
export function classNames(...parts: readonly ClassNamePart[]): string {
  const names: string[] = [];
  for (const part of parts) {
    if (!part || part === true) continue;
    if (Array.isArray(part)) {
      const joined = classNames(...part);
      if (joined) names.push(joined);
    } else if (typeof part === "object") {
      names.push(...Object.entries(part).flatMap(([name, on]) => (on ? [name] : [])));
    } else {
      names.push(String(part));
    }
  }
  return names.join(" ");
}
