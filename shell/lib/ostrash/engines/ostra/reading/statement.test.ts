import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, it } from "vitest";
import { parseStatement } from "./statement";

const mode = {
  ansiQuotes: false,
  noBackslashEscapes: false,
  pipesAsConcat: false,
  highNotPrecedence: false,
  version: 90500,
};

it.each([
  ["XA START 'a'", 1235],
  ["CREATE TABLESPACE a ADD DATAFILE 'a.ibd'", 1235],
  ["CREATE SERVER a FOREIGN DATA WRAPPER b OPTIONS (USER 'c')", 1235],
  ["SELECT * FROM a, LATERAL (SELECT a.id) b", 1235],
  ["SELECT * FROM JSON_TABLE('[]', '$[*]' COLUMNS (a FOR ORDINALITY)) b", 1235],
  ["SELECT * FROM a TABLESAMPLE SYSTEM (10)", 1235],
  ["ALTER TABLE a EXCHANGE PARTITION b WITH TABLE c", 1235],
  ["SHOW PROFILES", 1235],
  ["EXPLAIN FOR CONNECTION 5", 1235],
  ["SELECT * FROM a WHER profile = 1", 1064],
  ["GRANT SELECT shop.t TO a", 1064],
  ["SELCT 1", 1064],
  ["SELECT * FORM a", 1064],
  ["SELECT FROM a", 1064],
  ["CREATE TABEL a (b INT)", 1064],
  ["CREATE TABLE a (b constructor)", 1064],
  ["CREATE INDEX a ON b c (c)", 1064],
  ["CREATE SQL SECURITY INVOKER PROCEDURE a() DO 1", 1064],
  ["ALTER SQL SECURITY INVOKER EVENT a DISABLE", 1064],
  ["ALTER SQL SECURITY INVOKER PROCEDURE a COMMENT ''", 1064],
  ["ALTER DEFINER = a FUNCTION b COMMENT ''", 1064],
])("tells what it lacks from what is no sentence: %s", (sql, code) => {
  expect(() => parseStatement(sql, mode)).toThrow(expect.objectContaining({ code }));
});

it("takes words of longer operators for names where they stand alone", () => {
  const statement = parseStatement("SELECT a member, COUNT(*) respect FROM b", mode);
  const items = [{ alias: "member" }, { alias: "respect" }];
  expect(statement).toMatchObject({ query: { items } });
});

it("names the place where a text has ended too soon, and not the last quote, which is left over", () => {
  const sql = "INSERT INTO a VALUES\n('Rock'n Roll'),\n('b')";
  expect(() => parseStatement(sql, mode)).toThrow("near 'n Roll'),\n('b')' at line 2");
  expect(() => parseStatement("SELECT 1;\n'b", mode)).toThrow("near ''b' at line 2");
  expect(() => parseStatement("'b", mode)).toThrow("near ''b' at line 1");
});

it("calls no sound statement a fault of the user", () => {
  const file = "../../../../../../page/parsing/ostra/testing/statements.sql";
  const statements = readFileSync(join(import.meta.dirname, file), "utf8")
    .replace(/^--.*\n/gm, "")
    .split(";\n")
    // Others read these.
    .filter((sql) => !/\bREST\b/.test(sql));
  const isFaulty = (sql: string, ansiQuotes: boolean) => {
    try {
      parseStatement(sql, { ...mode, ansiQuotes });
      return false;
    } catch (error) {
      return (error as { code: number }).code !== 1235;
    }
  };
  const faulty = statements.filter((sql) => isFaulty(sql, false) && isFaulty(sql, true));
  // Seven have double quotes around names and around texts, or no name behind "@@".
  expect(faulty.slice(7)).toEqual([]);
  expect(statements.length).toBeGreaterThan(500);
});
