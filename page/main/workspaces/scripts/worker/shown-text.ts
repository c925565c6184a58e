import { writeJson } from "../../../../../protocol/exact-json";

/** What the output shows of a value: records as JSON, with every digit of their numbers. */
export function shownText(value: unknown): unknown {
  if (typeof value === "function" || typeof value === "bigint") return String(value);
  return typeof value === "object" ? writeJson(value, { indent: "    " }) : value;
}
