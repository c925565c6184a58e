import { expect, it } from "vitest";
import {
  buildQualifiedIdentifier,
  escapeSqlString,
  parseQualifiedIdentifier,
  quoteIdentifier,
  splitLinesOutsideQuotes,
  unquote,
  unquoteIdentifier,
} from "./sql-names";

it("quotes names so that they read back the same", () => {
  const names = ["a`b", "shop", "a.b"];
  expect(names.map((name) => unquoteIdentifier(quoteIdentifier(name)))).toEqual(names);
  expect(parseQualifiedIdentifier(buildQualifiedIdentifier("a`b", "t", "c.d"))).toEqual({
    schema: "a`b",
    objectName: "t",
    name: "c.d",
  });
});

it.each([
  ["`s` . `t`", { schema: "s", objectName: "t" }],
  ["`s` join `t`", { schema: "s" }],
  ["`a`.`b`.`c` x", undefined],
  ["shop", undefined],
])("reads the qualified name %s", (text, parts) => {
  expect(parseQualifiedIdentifier(text)).toEqual(parts);
});

it("strips a pair of the given quotes, and escapes what ends a text", () => {
  expect([unquote(' "a" '), unquote("[a]", "["), unquote("[a)", "["), unquote("'")]).toEqual([
    "a",
    "a",
    "[a)",
    "'",
  ]);
  expect(escapeSqlString("50% of 'a\\b'\n")).toBe("50% of \\'a\\\\b\\'\\n");
});

it("splits lines only outside of quotes and comments", () => {
  const text = "select 'a\n\\'b';\n/* \n */ select `\n`;\nrest";
  expect(splitLinesOutsideQuotes(text)).toEqual(["select 'a\n\\'b';\n", "/* \n */ select `\n`;\n"]);
});
