import { expect, it } from "vitest";
import { readText, writeText } from "./text-format";

it.each(["", "a\nb", "a\r\nb\r\n", "\ufeffü\r\n"])("saves %j as it was read", (content) => {
  const { format, text } = readText(new TextEncoder().encode(content));
  expect(text).not.toMatch(/[\r\ufeff]/);
  expect(writeText(text, format)).toBe(content);
});
