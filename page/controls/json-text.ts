import { keysOf, writeJson } from "../../protocol/exact-json";

/** Writes a value as JSON over several lines. Big integers keep all their digits. */
export const formatJson = (value: unknown, indentation: number) =>
  writeJson(value, { indent: " ".repeat(indentation), keysOf });
