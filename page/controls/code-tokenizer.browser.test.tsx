import { expect, it } from "vitest";
import { tokenize } from "./code-tokenizer";

it.each([
  ["ostra", "'it\\'s; -- ' = 1"],
  ["sql", "'it''s; \\' -- 1"],
])("ends a text of %s where the server does", async (language, code) => {
  const tokens = await tokenize(code, language);
  const text = tokens?.filter(({ type }) => type.startsWith("string"));
  const end = language === "ostra" ? code.indexOf(" = 1") : code.indexOf(" -- 1");
  expect(text?.map(({ content }) => content).join("")).toBe(code.slice(0, end));
});
