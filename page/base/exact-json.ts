/** Writes values as JSON with every digit of their big integers, as the backend does. */
export function exactJson(value: unknown, indent?: number): string {
  return JSON.stringify(value, withDigits, indent);
}

const withDigits = (_name: string, member: unknown): unknown =>
  typeof member === "bigint" ? rawJSON(String(member)) : member;

const { rawJSON } = JSON as unknown as { rawJSON(text: string): unknown };
