import { JsonParser } from "../messaging";

/** Writes a value as JSON over several lines. Big integers keep all their digits. */
export function formatJson(value: unknown, indentation: number, indent = ""): string {
  if (typeof value === "bigint") return value.toString();

  if (typeof value !== "object" || value === null) return JSON.stringify(value) ?? "null";

  const inner = indent + " ".repeat(indentation);
  const [open, close] = Array.isArray(value) ? "[]" : "{}";
  const parts = Array.isArray(value)
    ? value.map((element) => formatJson(element, indentation, inner))
    : JsonParser.keysOf(value).map((key) => {
        const element = (value as Record<string, unknown>)[key];
        return `${JSON.stringify(key)}: ${formatJson(element, indentation, inner)}`;
      });

  return parts.length === 0
    ? open + close
    : `${open}\n${parts.map((part) => inner + part).join(",\n")}\n${indent}${close}`;
}
