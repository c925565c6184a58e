/*
 * Checks how a statement is rewritten for paging, when its rows count as editable, where a
 * semicolon is added and how parameter values are taken from comments. Most cases go through page,
 * which asks for 11 rows from offset 0; toMatchObject compares just the fields named there.
 */
import { expect, it } from "vitest";
import { OstraParsingServices } from "./parsing-services";
import { OstraWordServices } from "./word-services";

const services = OstraParsingServices.instance;

function page(sql: string, forceSecondaryEngine = false) {
  return services.preprocessStatement(sql, 90500, "", 0, 11, forceSecondaryEngine);
}

// LIMIT goes in before a trailing comment and before FOR UPDATE, but behind the parenthesis of a
// query that has a LIMIT of its own.
it.each([
  ["SELECT * FROM t -- all", "SELECT * FROM t LIMIT 0, 11 -- all"],
  ["SELECT * FROM t FOR UPDATE;", "SELECT * FROM t LIMIT 0, 11 FOR UPDATE;"],
  ["SELECT 1 UNION SELECT 2", "SELECT 1 UNION SELECT 2 LIMIT 0, 11"],
  ["(SELECT * FROM t LIMIT 5)", "(SELECT * FROM t LIMIT 5) LIMIT 0, 11"],
  ["SELECT * FROM (SELECT * FROM t) AS x", "SELECT * FROM (SELECT * FROM t) AS x LIMIT 0, 11"],
  ["SELECT '😀' FROM t", "SELECT '😀' FROM t LIMIT 0, 11"],
])("pages %s", (sql, expected) => {
  expect(page(sql)).toMatchObject({ query: expected, changed: true });
});

it.each([
  "SELECT * FROM t LIMIT 5",
  "DO (SELECT 1)",
  // All rows are wanted where they go into a file, a variable or another table.
  "SELECT * FROM t INTO OUTFILE 'f'",
  "SELECT 1 INTO @a",
  "INSERT INTO t SELECT * FROM u",
  "CREATE TABLE t SELECT * FROM u",
  "SELEC 1",
])("leaves %s alone", (sql) => {
  expect(page(sql)).toMatchObject({ query: sql, changed: false });
});

it("fetches all rows when their count is 0, and still tells what can be edited", () => {
  const sql = "SELECT a FROM t";
  const reply = { query: sql, changed: false, updatable: true, fullTableName: "t" };
  expect(services.preprocessStatement(sql, 90500, "", 0, 0, false)).toMatchObject(reply);
});

it("puts the hint for the secondary engine behind the first SELECT", () => {
  expect(page("SELECT a FROM t UNION SELECT b FROM u LIMIT 1", true).query).toBe(
    "SELECT /*+ SET_VAR(use_secondary_engine = FORCED) */ a FROM t UNION SELECT b FROM u LIMIT 1",
  );
});

// The last column holds the titles of result columns that cannot be edited. In the third case x is
// listed for "a AS x", while "b AS B" differs from its column only in case and is not. The table
// name can be empty though the rows are updatable.
it.each([
  ["SELECT a, b FROM db.t WHERE x = 1 ORDER BY a", "db.t", []],
  ["SELECT a FROM `s`.`t`", "`s`.`t`", []],
  ["SELECT t.*, a AS x, b AS B, t.c FROM t", "t", ["x"]],
  ["SELECT *, a + 1, `b` AS `the b` FROM t", "t", ["a + 1", "the b"]],
  ["SELECT a->'$.x', b = c FROM t", "t", ["a->'$.x'", "b = c"]],
  ["SELECT a FROM t WHERE b IN (SELECT c FROM u)", "", []],
  ["SELECT a FROM ((t))", "", []],
])("can edit the rows of %s", (sql, fullTableName, readOnlyTitles) => {
  expect(page(sql)).toMatchObject({ updatable: true, fullTableName, readOnlyTitles });
});

it.each([
  "SELECT DISTINCT a FROM t",
  "SELECT a + 1 FROM t",
  "SELECT a FROM t, u",
  "SELECT a FROM t JOIN u",
  "SELECT a FROM (SELECT a FROM t) x",
  "SELECT a FROM t GROUP BY a",
  "SELECT a FROM t FOR UPDATE",
  "SELECT a FROM t UNION SELECT a FROM t",
  "WITH c AS (SELECT 1) SELECT a FROM c",
  "SELECT 1 FROM DUAL",
  "TABLE t",
])("cannot edit the rows of %s", (sql) => {
  expect(page(sql).updatable).toBe(false);
});

it.each([
  ["SELECT 1 -- c", "SELECT 1; -- c"],
  ["SELECT 1;", "SELECT 1;"],
  ["BEGIN", "BEGIN"],
  ["SELEC 1", "SELEC 1"],
])("ends %j with a semicolon", (sql, expected) => {
  // The flag that comes back tells whether the text was changed, so it is derived by comparing the
  // two texts.
  expect(services.checkAndAddSemicolon(sql, 90500, "")).toEqual([expected, sql !== expected]);
});

it("reads parameter values from comments", () => {
  // A value needs "=" or ":name=" straight behind the comment's opening. The name ends at the
  // first "=", so "x=y" is a value; ":id" has no "=" and yields nothing, while ":b=" yields an
  // empty text.
  const sql = "SELEC ? /*=10*/, ? /*:name=x=y*/, ? /*:id*/, ? /* =5 */ # a\n, ? -- =5\n, ? #:b=";
  expect(OstraWordServices.instance.extractQueryParameters(sql, 90500, "")).toEqual([
    ["", "10"],
    ["name", "x=y"],
    ["b", ""],
  ]);
});
