import { expect, it } from "vitest";
import { OstraParsingServices } from "../../../parsing/ostra";
import { meantKeyword } from "./usual-words";

it.each([
  ["s", "SELECT"],
  ["SELECT id, name f", "FROM"],
  ["SELECT id FROM t i", "INNER"],
  ["INSERT i", "INTO"],
  ["INSERT INTO t (a) ", "VALUES"],
  ["ALTER TABLE t a", "ADD"],
  ["ALTER TABLE t ADD c", "COLUMN"],
  ["SHOW ", "TABLES"],
  ["SHOW c", "CREATE"],
  ["SELECT id x", undefined],
])("takes the last word of %j for %s", (sql, expected) => {
  const typed = /\w*$/.exec(sql)![0];
  const { keywords } = OstraParsingServices.instance.getCompletionsAtPosition(
    sql,
    sql.length,
    1,
    sql.length,
    "",
    90500,
    "",
  );
  expect(meantKeyword(keywords, typed)).toBe(expected);
});
