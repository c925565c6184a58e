import { expect, it } from "vitest";
import { StatementFinishState } from "../common/service-enums";
import { splitStatements } from "./statement-splitter";

/** Each range as its text, where its content begins, its state and its delimiter. */
function split(sql: string) {
  return splitStatements(sql).map(({ span, contentStart, state, delimiter }) => [
    sql.slice(span.start, span.start + span.length),
    contentStart,
    `${StatementFinishState[state]} ${delimiter}`,
  ]);
}

const trigger =
  "CREATE TRIGGER r AFTER DELETE ON t BEGIN UPDATE t SET a = CASE b WHEN 1 THEN 2 END; DELETE FROM u; END;";

it.each([
  ["", []],
  [
    "SELECT 1;\nSELECT 2",
    [
      ["SELECT 1;", 0, "Complete ;"],
      ["\nSELECT 2", 10, "NoDelimiter "],
    ],
  ],
  [
    "SELECT 1;  ",
    [
      ["SELECT 1;", 0, "Complete ;"],
      ["  ", 8, "NoDelimiter "],
    ],
  ],
  ["-- a; b\nSELECT 1;", [["-- a; b\nSELECT 1;", 8, "Complete ;"]]],
  ["SELECT 1 --2;\n;", [["SELECT 1 --2;\n;", 0, "Complete ;"]]],
  ["SELECT 1 -- c", [["SELECT 1 -- c", 0, "OpenComment ;"]]],
  ["/* x", [["/* x", -1, "OpenComment ;"]]],
  ["SELECT 'a;", [["SELECT 'a;", 0, "OpenString ;"]]],
  ["SELECT [a;b], 'it''s;';", [["SELECT [a;b], 'it''s;';", 0, "Complete ;"]]],
  [
    "SELECT '\\';SELECT 2;",
    [
      ["SELECT '\\';", 0, "Complete ;"],
      ["SELECT 2;", 11, "Complete ;"],
    ],
  ],
  ["SELECT delimiter FROM t;", [["SELECT delimiter FROM t;", 0, "Complete ;"]]],
  [
    "SELECT 1;\nDELIMITER //\nSELECT 2; SELECT 3//\ndelimiter ;\nSELECT 4;",
    [
      ["SELECT 1;", 0, "Complete ;"],
      ["\n", 10, "NoDelimiter ;"],
      ["DELIMITER //", 10, "DelimiterChange //"],
      ["\nSELECT 2; SELECT 3//", 23, "Complete //"],
      ["\n", 44, "NoDelimiter //"],
      ["delimiter ;", 44, "DelimiterChange ;"],
      ["\nSELECT 4;", 56, "Complete ;"],
    ],
  ],
  [
    "DELIMITER // -- two\nSELECT 2; SELECT 3//",
    [
      ["DELIMITER //", 0, "DelimiterChange //"],
      [" -- two\nSELECT 2; SELECT 3//", 20, "Complete //"],
    ],
  ],
  [
    `${trigger}SELECT 1;`,
    [
      [trigger, 0, "Complete ;"],
      ["SELECT 1;", trigger.length, "Complete ;"],
    ],
  ],
])("splits %j", (sql, expected) => {
  expect(split(sql)).toEqual(expected);
});
