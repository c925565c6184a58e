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
  ["SELCT 1", 1064],
  ["SELECT * FORM a", 1064],
  ["SELECT FROM a", 1064],
  ["CREATE TABEL a (b INT)", 1064],
])("tells what it lacks from what is no sentence: %s", (sql, code) => {
  expect(() => parseStatement(sql, mode)).toThrow(expect.objectContaining({ code }));
});
