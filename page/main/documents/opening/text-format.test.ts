import { expect, it } from "vitest";
import { readText, writeText } from "./text-format";

const read = (content: string, partLength?: number) =>
  readText(new TextEncoder().encode(content), partLength);

it.each([
  "",
  "a\nb",
  "a\r\nb\r\n",
  "\ufeffü\r\n",
  "\ufeff\ufeffa",
  "a\rb\r",
  "\ufeffa\r\n'b\nc'\r\n\rd🙂\n",
])("saves %j as it was read, also in parts", async (content) => {
  const { format, text } = await read(content);
  expect(text).not.toMatch(/[\r\ufeff]/);
  expect(writeText(text, format)).toBe(content);
  for (const partLength of [3, 4, 5]) {
    expect(await read(content, partLength)).toEqual({ format, text });
  }
});

const mixed = "a\r\n'b\nc'\r\n\r\nd\r\n'e\nf'\r\n";

it.each([
  ["a changed line", "c'\n", "C'\n", "a\r\n'b\nC'\r\n\r\nd\r\n'e\nf'\r\n"],
  ["a new line", "a\n", "a\nx\n", "a\r\nx\r\n'b\nc'\r\n\r\nd\r\n'e\nf'\r\n"],
  ["a line that is gone", "a\n", "", "'b\nc'\r\n\r\nd\r\n'e\nf'\r\n"],
  ["lines that have changed places", /^.*$/s, "'e\nf'\na\n'b\nc'", "'e\nf'\r\na\r\n'b\nc'"],
  ["changes at both ends", /^a(.*)f/s, "1\n2$13", "1\r\n2\r\n'b\nc'\r\n\r\nd\r\n'e\n3'\r\n"],
])("keeps mixed line ends beside %s", async (_name, old, added, saved) => {
  const { format, text } = await read(mixed);
  expect(writeText(text.replace(old, added), format)).toBe(saved);
});

it("keeps mixed line ends where a word was replaced everywhere and a line added", async () => {
  const content = `first\r\n${"a 'b\nb'\r\n".repeat(20_000)}`;
  const { format, text } = await read(content);
  const saved = writeText(`new\n${text.replaceAll("b'", "c'")}`, format);
  expect(saved === `new\r\n${content.replaceAll("b'", "c'")}`).toBe(true);
});
