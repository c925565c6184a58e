import { expect, it } from "vitest";
import { libraryStatement } from "./new-library";

const library = {
  schemaName: "s`1",
  libraryName: "l",
  language: "JavaScript",
  comment: "",
  body: "",
};

it.each([
  ["", `'it\\'s a \\\\ "b"'`],
  ["ANSI_QUOTES,NO_BACKSLASH_ESCAPES", `'it''s a \\ "b"'`],
])("keeps a library's texts whole in the SQL mode %j", (mode, comment) => {
  const texts = { comment: `it's a \\ "b"`, body: "$qel$ $qelqel$" };
  expect(libraryStatement({ ...library, ...texts }, mode)).toBe(
    `CREATE LIBRARY \`s\`\`1\`.\`l\`
COMMENT ${comment}
LANGUAGE JAVASCRIPT AS $qelqelqel$$qel$ $qelqel$$qelqelqel$;`,
  );
});

it("closes no library before its end", () => {
  const statement = libraryStatement({ ...library, body: "a $qel" });
  expect(statement).toMatch(/AS \$qelqel\$a \$qel\$qelqel\$;$/);
});

it("takes no other languages than those offered", () => {
  expect(libraryStatement({ ...library, language: "WebAssembly" })).toContain("LANGUAGE WASM AS");
  expect(() => libraryStatement({ ...library, language: "SQL; DROP" })).toThrow("Unknown");
});
