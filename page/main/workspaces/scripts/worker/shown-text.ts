/** What the output shows of a value: records as JSON, with every digit of their numbers. */
export function shownText(value: unknown): unknown {
  if (typeof value === "function" || typeof value === "bigint") return String(value);
  if (typeof value !== "object") return value;
  return JSON.stringify(value, exact, 4);
}

const exact = (_name: string, member: unknown): unknown =>
  typeof member === "bigint" ? rawJSON(String(member)) : member;

/** Writes digits as they stand. Kept here, where no script can change it. */
const { rawJSON } = JSON as unknown as { rawJSON(text: string): unknown };
