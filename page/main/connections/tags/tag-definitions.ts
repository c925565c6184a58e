/** Tag names and their colours, in the order in which they were made. */
export type TagDefinitions = Readonly<Record<string, string>>;

/** Drops whatever is no definition, and the blanks around what is one. */
export function sanitizeTags(value: unknown): TagDefinitions {
  if (typeof value !== "object" || value === null || Array.isArray(value)) return {};
  const entries = Object.entries(value).map(([name, color]) => [
    name.trim(),
    typeof color === "string" ? color.trim() : "",
  ]);
  return Object.fromEntries(entries.filter(([name, color]) => name && color));
}
