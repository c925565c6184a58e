import { expect, it } from "vitest";
import { tokenize } from "./code-tokenizer";

it.each([
  ["ostra", "'it\\'s; -- '", " = `it's`"],
  ["ostra", '"it\'s \\" ""b"" `"', " = 1"],
  ["sql", "'it''s; \\'", " -- 1"],
])("ends a text of %s where the server does", async (language, text, rest) => {
  const tokens = await tokenize(text + rest, language);
  const found = tokens?.filter(({ type }) => type.startsWith("string"));
  expect(found?.map(({ content }) => content).join("")).toBe(text);
});

it("takes the first words of changes for keywords", async () => {
  const texts = ["UPDATE t", "INSERT INTO t", "DELETE FROM t"];
  const lines = await Promise.all(texts.map((text) => tokenize(text, "ostra")));
  expect(lines.map((tokens) => tokens?.[0].type)).toEqual(texts.map(() => "keyword.sql"));
});
