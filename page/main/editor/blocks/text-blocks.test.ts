import { expect, it } from "vitest";
import { determineTextBlocks, divideText, startLanguage } from "./text-blocks";

const languages = { allowed: ["javascript", "sql"], start: "sql", sqlDialect: "ostra" };

it.each([
  ["", ["ostra 0-0 from 0"]],
  ["a\nb", ["ostra 0-1 from 0"]],
  ["\\js", ["javascript 0-0 from 0"]],
  ["\\sql\nSELECT 1\n\\js\nx()", ["ostra 0-1 from 1", "javascript 2-3 from 3"]],
  ["\\js\n \\sql \n\n1", ["ostra 0-3 from 2"]],
  // Neither an allowed language nor a word of the table.
  ["\\py\n\\SQL\n\\about", ["ostra 0-2 from 0"]],
])("divides %j at its switches of language", (text, expected) => {
  const blocks = determineTextBlocks(text.split("\n"), "ostra", languages);
  expect(
    blocks.map(({ contentStartLine, endLine, language, startLine }) => {
      return `${language} ${startLine}-${endLine} from ${contentStartLine}`;
    }),
  ).toEqual(expected);
});

it("leaves nothing of the switches in a text that is opened", () => {
  const { blocks, text } = divideText("\\sql\r\n1\r\n\\js", languages);
  expect([text, blocks.length]).toEqual(["\n1\n", 2]);
});

it("begins in the user's language, as far as it is allowed", () => {
  expect(startLanguage(languages)).toBe("ostra");
  expect(startLanguage({ ...languages, start: "python" })).toBe("javascript");
  expect(startLanguage({ allowed: [], start: "typescript" })).toBe("typescript");
});
