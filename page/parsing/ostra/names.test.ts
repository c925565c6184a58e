/*
 * Checks how the word services classify tokens and what they tell about the name at a caret. The
 * colouring cases go through scopes, which pairs the text of each token with its scope type. In
 * the later cases a "|" marks the caret and is taken out before the call. All cases share one
 * service instance.
 */
import { expect, it } from "vitest";
import { SymbolKind } from "../common/service-enums";
import { OstraWordServices } from "./word-services";

const services = OstraWordServices.instance;

/** The tokens of a statement, each with its scope. */
async function scopes(text: string, sqlMode = ""): Promise<string[]> {
  // The offset of 10 makes the statement look like part of a longer document, so token offsets
  // count from there and the slice takes 10 off again.
  const tokens = await services.tokenize([{ text, offset: 10 }], 90500, sqlMode);
  return tokens.map(({ type, offset, length }) => {
    return `${text.slice(offset - 10, offset - 10 + length)} ${type}`;
  });
}

it.each([
  [
    "SELECT '😀', count(*) FROM t1;",
    [
      "SELECT keyword",
      "'😀' string.quoted.single",
      ", operator",
      "count support.function",
      "( operator",
      "* operator",
      ") operator",
      "FROM keyword",
      "t1 identifier",
      "; operator",
    ],
  ],
  // What follows a variable looks like one, be it known or not.
  [
    "SET autocommit = 1",
    ["SET keyword", "autocommit variable.predefined", "= variable.predefined", "1 number"],
  ],
  ["@@no_such_name", ["@@ variable.predefined", "no_such_name variable.predefined"]],
  // The name is that of a function as well.
  [
    "@@GLOBAL.version",
    [
      "@@ variable.predefined",
      "GLOBAL variable.predefined",
      ". operator",
      "version variable.predefined",
    ],
  ],
  ["version", ["version support.function"]],
  ["IF @a -- b", ["IF keyword", "@a variable.language", "-- b comment.line"]],
  ["_utf8mb4'x' \"y\"", ["_utf8mb4 ", "'x' string.quoted.single", '"y" string.quoted.double']],
  ["\n DELIMITER $$", ["\n DELIMITER $$ delimiter"]],
  ["a delimiter b", ["a identifier", "delimiter identifier", "b identifier"]],
])("colours %j", async (text, expected) => {
  expect(await scopes(text)).toEqual(expected);
});

// Each list holds the matches in order: in the first case the VALUES before "(1)" belongs to the
// INSERT, and just the one in "VALUES(a)" counts as a function.
it.each([
  ["INSERT INTO t VALUES (1) ON DUPLICATE KEY UPDATE a = VALUES(a)", ["VALUES"]],
  ["REPLACE INTO t (a) VALUES (REPLACE(b, 1, 2), INSERT (b, 1, 2, 3))", ["REPLACE", "INSERT"]],
  ["CREATE SCHEMA s; DROP DATABASE s; SELECT SCHEMA(), CURRENT_USER", ["SCHEMA", "CURRENT_USER"]],
  ["SELECT LEFT(a, 1) FROM t LEFT JOIN u USING (a)", ["LEFT"]],
])("tells the functions in %s from words of statements", async (text, functions) => {
  const found = (await scopes(text)).filter((one) => one.endsWith("support.function"));
  expect(found.map((one) => one.split(" ")[0])).toEqual(functions);
});

it("takes a text in double quotes for a name where it is one", async () => {
  expect(await scopes('"a"', "ANSI_QUOTES")).toEqual(['"a" identifier']);
});

const { SystemFunction, SystemVariable } = SymbolKind;
it.each([
  ["SELECT @@wait_|timeout", SystemVariable, "@@wait_timeout"],
  ["SELECT '😀', @@GLOBAL.wait_|timeout", SystemVariable, "wait_timeout"],
  ["SELECT @@`wait_|timeout`", SystemVariable, "@@`wait_timeout`"],
  ["SELECT @@ver|sion", SystemVariable, "@@version"],
  ["SELECT ver|sion()", SystemFunction, "version"],
  ["SELECT ABS|", SystemFunction, "ABS"],
])("explains %s", async (text, kind, marked) => {
  const sql = text.replace("|", "");
  const info = await services.getQuickInfo(sql, text.indexOf("|"), 90500, "");
  const { start, length } = info!.definition!.span;
  // The span is checked by cutting it out of the text, which behind the emoji works only with
  // offsets in UTF-16 units.
  expect([info!.kind, sql.slice(start, start + length)]).toEqual([kind, marked]);
  expect(info!.description!.length).toBeGreaterThan(1);
});

// The last case is an empty statement with the caret at 0.
it.each(["SELECT| 1", "SELECT abs |(1)", "SELECT 'abs|'", "|"])(
  "has nothing to say on %s",
  async (text) => {
    const sql = text.replace("|", "");
    expect(await services.getQuickInfo(sql, text.indexOf("|"), 90500, "")).toBeUndefined();
  },
);
