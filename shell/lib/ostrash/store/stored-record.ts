import { readJson } from "../../../../protocol/exact-json";

/** Reads a record that is kept as text. A damaged one costs what stood in it, and hides no other. */
export function storedRecord(text: unknown, name: string): Record<string, unknown> {
  try {
    return Object(readJson(String(text)));
  } catch (error) {
    console.error(`The ${name} cannot be read: ${error}`);
    return {};
  }
}
