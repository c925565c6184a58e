import { expect, it } from "vitest";
import { StatementFinishState } from "../common/service-enums";
import { splitStatements } from "./statement-splitter";

/** Each range as its text, then its state and the delimiter it names. */
function split(sql: string, sqlMode = ""): string[] {
  return splitStatements(sql, ";", 90500, sqlMode).map((range) => {
    const text = sql.slice(range.span.start, range.span.start + range.span.length);
    const content = text.slice(Math.max(range.contentStart - range.span.start, 0));
    return `${content}|${StatementFinishState[range.state]} ${range.delimiter ?? "-"}`;
  });
}

it.each([
  ["SELECT 1;\nSELECT 2", ["SELECT 1;|Complete ;", "SELECT 2|NoDelimiter -"]],
  ["/* c */ SELECT 1; -- done", ["SELECT 1;|Complete ;", " -- done|OpenComment ;"]],
  ["SELECT 1 --1;\nSELECT 2;", ["SELECT 1 --1;|Complete ;", "SELECT 2;|Complete ;"]],
  ["select 'abc\\';' ; y", ["select 'abc\\';' ;|Complete ;", "y|NoDelimiter -"]],
  ["select 'a;", ["select 'a;|OpenString ;"]],
  [
    "GRANT REST READ ON SERVICE /shop/* TO r; SELECT a /b/* ; */;",
    ["GRANT REST READ ON SERVICE /shop/* TO r;|Complete ;", "SELECT a /b/* ; */;|Complete ;"],
  ],
  ["  /*!80000 SELECT 1; */ ;", ["/*!80000 SELECT 1; */ ;|Complete ;"]],
  [
    "DELIMITER $$\nCREATE PROCEDURE p() BEGIN SELECT 1; END$$\r\nDELIMITER ;\r\nSELECT 2;",
    [
      "DELIMITER $$|DelimiterChange $$",
      "CREATE PROCEDURE p() BEGIN SELECT 1; END$$|Complete $$",
      "DELIMITER ;|DelimiterChange ;",
      "SELECT 2;|Complete ;",
    ],
  ],
  [
    "SELECT 1\nDELIMITER //\nSELECT 2//",
    ["SELECT 1\n|NoDelimiter ;", "DELIMITER //|DelimiterChange //", "SELECT 2//|Complete //"],
  ],
  [
    "DELIMITER // -- procedures\nBEGIN a; b//",
    ["DELIMITER //|DelimiterChange //", "BEGIN a; b//|Complete //"],
  ],
  [
    "DROP a; DELIMITER //\nBEGIN a; b//",
    ["DROP a;|Complete ;", "DELIMITER //|DelimiterChange //", "BEGIN a; b//|Complete //"],
  ],
  // Elsewhere the word is an ordinary name.
  ["DELETE FROM t delimiter WHERE id = 5;", ["DELETE FROM t delimiter WHERE id = 5;|Complete ;"]],
  ["SELECT\ndelimiter FROM t;", ["SELECT\ndelimiter FROM t;|Complete ;"]],
  ["SELECT\ndelimiter \nFROM t;", ["SELECT\ndelimiter \nFROM t;|Complete ;"]],
  [
    "AS $js$ a = '$x$'; $js$; SELECT 2;",
    ["AS $js$ a = '$x$'; $js$;|Complete ;", "SELECT 2;|Complete ;"],
  ],
  [
    "SELECT v$id FROM t; DELETE FROM u;",
    ["SELECT v$id FROM t;|Complete ;", "DELETE FROM u;|Complete ;"],
  ],
  ["SELECT $a; DELETE FROM $b;", ["SELECT $a;|Complete ;", "DELETE FROM $b;|Complete ;"]],
])("splits %j", (sql, expected) => {
  expect(split(sql)).toEqual(expected);
});

it("ends a text behind a backslash where that escapes nothing", () => {
  const sql = "SELECT 'C:\\'; SELECT 2;";
  expect(split(sql)).toHaveLength(1);
  expect(split(sql, "ANSI_QUOTES,NO_BACKSLASH_ESCAPES")).toHaveLength(2);
});

it("tiles the text, whatever is in it", () => {
  const sql = "a;'b;`c`;/*;*/;\n#;\nDELIMITER \n-- ;\n$x$;d;\nDELIMITER x\nfoo x bar";
  const ranges = splitStatements(sql, ";", 90500, "");
  const ends = ranges.map(({ span }) => span.start + span.length);
  expect(ranges.map(({ span }) => span.start)).toEqual([0, ...ends.slice(0, -1)]);
  expect(ends.at(-1)).toBe(sql.length);
});
