import { describe, expect, it } from "vitest";
import { OstraParseUnit, OstraParsingServices } from ".";

const latest = 90500;

/** The word on which the first error is placed; nothing for a sound statement. */
function wordOfError(sql: string, version = latest, sqlMode = ""): string | undefined {
  const services = OstraParsingServices.instance;
  if (services.errorCheck(sql, OstraParseUnit.Generic, version, sqlMode)) return undefined;
  const [{ charOffset, length }] = services.errorsWithOffset(0);
  return sql.slice(charOffset, charOffset + length);
}

describe("statements by server version", () => {
  it.each([
    [80017, "AS", "DELETE FROM t AS a WHERE a.x = 1"],
    [80018, "AS", "INSERT INTO t VALUES (1, 2) AS r ON DUPLICATE KEY UPDATE b = r.b"],
    [80200, "FROM", "LOAD DATA FROM INFILE 'f' INTO TABLE t"],
    [80400, "NOT", "LOAD DATA INFILE 'f' INTO TABLE t FIELDS NOT ENCLOSED"],
    [80019, "VALUES", "VALUES ROW(1), ROW(2)"],
    [80031, "EXCEPT", "SELECT 1 EXCEPT SELECT 2"],
    [80031, "FOR", "SELECT a FROM t FOR UPDATE"],
    [90100, "URL", "SELECT a FROM t INTO OUTFILE URL 'target' FORMAT csv HEADER ON"],
    [80200, "a", "SELECT a FROM t QUALIFY a > 0"],
    [90500, "SET", "SELECT a FROM t GROUP BY GROUPING SET ((a, b))"],
    [80014, "(", "SELECT * FROM t, LATERAL (SELECT 1) x"],
    [80200, "BERNOULLI", "SELECT * FROM t TABLESAMPLE BERNOULLI (12.5)"],
    [80017, "OF", "SELECT x MEMBER OF (y)"],
    [80017, "ARRAY", "SELECT CAST(a AS UNSIGNED ARRAY)"],
    [80024, "YEAR", "SELECT CAST(x AS YEAR)"],
    [80024, "n", "SELECT LAG(x, n) OVER w"],
    [90500, "ABSENT", "SELECT JSON_ARRAYAGG(x ABSENT ON NULL)"],
    [90500, ":", "SELECT JSON_DUALITY_OBJECT('a': 1)"],
    [80019, "array", "SELECT array FROM t", 80018],
    [80024, "RELOAD", "ALTER RELOAD TLS NO ROLLBACK ON ERROR"],
    [80200, "PARTITION", "ALTER TABLE t SECONDARY_LOAD PARTITION (p0, p1)"],
    [80019, "CONSTRAINT", "ALTER TABLE t DROP CONSTRAINT c"],
    [80014, "(", "ALTER TABLE t ALTER COLUMN c SET DEFAULT (1 + 2)"],
    [80024, "ENGINE_ATTRIBUTE", "ALTER TABLESPACE ts ENGINE_ATTRIBUTE = '{}'"],
    [80300, "IF", "ALTER VIEW IF NOT EXISTS v AS SELECT 1"],
    [80016, "ENCRYPTION", "CREATE DATABASE d ENCRYPTION 'Y'"],
    [90500, "EXTERNAL", "CREATE EXTERNAL TABLE t (a INT)"],
    [80034, "$$code$$", "CREATE PROCEDURE p() AS $$code$$"],
    [90500, "LIBRARY", "CREATE LIBRARY l LANGUAGE x AS 'src'"],
    [80014, "ENGINE", "CREATE TABLESPACE ts ENGINE = x"],
    [90500, "MATERIALIZED", "CREATE MATERIALIZED VIEW v AS SELECT 1"],
    [80011, "SPATIAL", "DROP SPATIAL REFERENCE SYSTEM 4326"],
    [80017, "NOT", "CREATE TABLE t (a INT NOT NULL CHECK (a > 0) NOT ENFORCED)"],
    [80013, "(", "CREATE TABLE t (a INT, KEY ((a + 1) DESC))"],
    [80300, "VECTOR", "CREATE TABLE t (a VECTOR(2048))"],
    [80018, "BINARY", "CREATE TABLE t (a CHAR(1) COLLATE BINARY)"],
    [80024, "START", "CREATE TABLE t (a INT) START TRANSACTION"],
    [80024, "REPLICATION", "CHANGE REPLICATION SOURCE TO SOURCE_HOST = 'h' FOR CHANNEL 'c'"],
    [80024, "COMMENT", "CREATE USER a COMMENT 'x'"],
    [80031, "IF", "REVOKE IF EXISTS SELECT ON s.t FROM u IGNORE UNKNOWN USER"],
    [80018, "TO", "SET PASSWORD FOR u TO RANDOM"],
    [80100, "PARSE_TREE", "SHOW PARSE_TREE SELECT 1"],
    [80019, "FORMAT", "EXPLAIN ANALYZE FORMAT = TREE SELECT 1"],
    [80200, "WITH", "ANALYZE TABLE t UPDATE HISTOGRAM ON c WITH 16 BUCKETS"],
    [80032, "SET", "INSTALL COMPONENT 'c1' SET GLOBAL c1.x = 10"],
    [80032, ".", "RESET PERSIST IF EXISTS x.y"],
    [80027, "AUTHENTICATION", "CREATE REST SERVICE /a AUTHENTICATION PATH DEFAULT"],
    [90500, "SETS", "SHOW REST CONTENT SETS"],
  ])("from %i on, before at %j: %s", (from, word, sql, before = from - 1) => {
    expect([wordOfError(sql, before), wordOfError(sql, from)]).toEqual([word, undefined]);
  });

  it.each([
    [80017, "=", "SELECT * FROM t = a"],
    [80017, "partition", "SELECT partition FROM t"],
    [80024, ".", "SELECT NTILE(t.n) OVER w"],
    [80024, "MASTER", "ALTER INSTANCE ROTATE k MASTER KEY"],
    [90500, "SQL", "ALTER PROCEDURE p COMMENT 'x' SQL SECURITY INVOKER"],
    [80011, "DEFAULT", "CREATE TABLE t (a CHAR(1) COLLATE DEFAULT)"],
    [80200, "LOW_PRIORITY", "LOCK TABLES t1 LOW_PRIORITY WRITE"],
    [80024, "MASTER", "CHANGE MASTER TO MASTER_HOST = 'h'"],
    [80011, "REQUIRE", "GRANT ALL ON *.* TO u REQUIRE SSL"],
    [80012, "EXTENDED", "EXPLAIN EXTENDED SELECT 1"],
    [80200, "HOSTS", "FLUSH HOSTS"],
    [80011, "IDENTIFIED", "GRANT SELECT ON a.* TO joe IDENTIFIED BY 'x'"],
  ])("below %i only, then at %j: %s", (until, word, sql) => {
    expect([wordOfError(sql, until - 1), wordOfError(sql, until)]).toEqual([undefined, word]);
  });
});

it.each([
  [undefined, "LOCK TABLES t1 WRITE, t2 b READ"],
  [undefined, "SELECT JSON_VALUE(a, '$.b') FROM t USE INDEX (i) IGNORE INDEX FOR ORDER BY (j)"],
  [undefined, "START TRANSACTION WITH CONSISTENT SNAPSHOT, READ ONLY"],
  [undefined, "DROP LIBRARY l"],
  [undefined, "SELECT id, url, p.header AS parameters FROM pages p WHERE url = '/'"],
  ["ORDER", "DELETE t1 FROM t1 ORDER BY a"],
  [":=", "INSERT INTO t SET a := 1"],
  ["PARALLEL", "LOAD DATA INFILE 'f' INTO TABLE t ALGORITHM = BULK PARALLEL = 4"],
  ["GROUP", "SELECT a FROM t HAVING a > 1 GROUP BY a"],
  ["1.5", "SELECT a FROM t LIMIT 1.5"],
  ["*", "SELECT a, * FROM t"],
  ["ON", "SELECT * FROM a NATURAL JOIN b ON a.x = b.x"],
  ["+", "SELECT a LIKE b + c"],
  ["*", "SELECT COUNT (*)"],
  ["DAY_HOUR", "SELECT TIMESTAMPADD(DAY_HOUR, 1, d)"],
  [",", "ALTER TABLE t DISCARD TABLESPACE, FORCE"],
  ["ENGINE", "CREATE TABLE t (LIKE s) ENGINE = x"],
  ["NOT", "CREATE TABLE t (a INT REFERENCES t (b) NOT NULL)"],
  ["DECLARE", "CREATE PROCEDURE p() BEGIN SELECT 1; DECLARE x INT; END"],
  ["IF", "CREATE PROCEDURE p() l1: IF a THEN SET x = 1; END IF"],
  ["READ", "SET a = 1, TRANSACTION READ ONLY"],
  ["FROM", "SHOW TABLES LIKE 't%' FROM db"],
  ["SELECT", "SELECT 1; SELECT 2"],
  ['"/a"', 'CREATE REST SERVICE "/a"'],
  ["@SORTABLE", "CREATE REST VIEW /v AS s.t { a: b @NOUPDATE @SORTABLE }"],
  ["IF", "CREATE OR REPLACE REST SERVICE IF NOT EXISTS /a"],
  ["NOT", "CREATE TABLE t (a INT NOT NULL)", "HIGH_NOT_PRECEDENCE"],
])("stops at %j in %s", (word, sql, sqlMode = "") => {
  expect(wordOfError(sql, latest, sqlMode)).toBe(word);
});

it.each([
  ["SELECT COUNT (*)", "IGNORE_SPACE"],
  ["SELECT 'a\\', 'b'", "NO_BACKSLASH_ESCAPES"],
  ['CREATE REST SERVICE "/a" OPTIONS {"size": -1.5}', "ANSI_QUOTES"],
  // A path begins at a slash, and an annotation at an at sign, in statements on REST services only.
  ["SELECT rest/2, @key, @in FROM rest"],
  ["SELECT user, host, `a b`, \"c\", 'it''s', N'x', _utf8mb4'x', x'4D', 0x4D, b'01', \\N FROM t"],
  ["SELECT * FROM stats.2024_data WHERE 1e5 > .5 AND 日本 = '😀'"],
  ["/*!80024 SELECT */ 1 /*!99999 and this is no SQL */ -- done"],
  ["WITH RECURSIVE c (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM c) SELECT n FROM c"],
  [
    "SELECT sum(a) OVER (w ROWS BETWEEN 1 PRECEDING AND CURRENT ROW) FROM t WINDOW w AS (ORDER BY b)",
  ],
  ["CREATE TABLE t (a INT) PARTITION BY HASH (a) (PARTITION p0, PARTITION p1)"],
  [
    `CREATE DEFINER=\`root\`@\`localhost\` PROCEDURE p(IN a INT, OUT b TEXT)
     BEGIN
       DECLARE done INT DEFAULT 0;
       DECLARE found CURSOR FOR SELECT a FROM t;
       DECLARE CONTINUE HANDLER FOR NOT FOUND SET done = 1;
       OPEN found;
       scan: LOOP
         FETCH found INTO b;
         IF done THEN LEAVE scan; END IF;
       END LOOP scan;
       CLOSE found;
     END`,
  ],
  ["CREATE USER 'a'@'%' IDENTIFIED BY 'x', b@localhost REQUIRE SSL PASSWORD EXPIRE NEVER"],
  ["ALTER USER a IDENTIFIED WITH plug"],
  ["CREATE REST SERVICE /a;; CREATE REST SERVICE bob @/b PUBLISHED;"],
  [
    "CREATE REST USER eve@app ACCOUNT LOCK; GRANT REST ROLE r TO eve@app; DROP REST USER 'eve'@'app'",
  ],
  [""],
])("accepts %s", (sql, sqlMode = "") => {
  expect(wordOfError(sql, latest, sqlMode)).toBeUndefined();
});

it("reads a long sum of intervals, each of which can be taken in two ways", () => {
  expect(wordOfError(`SELECT a${" + INTERVAL 1 DAY + b".repeat(40)}`)).toBeUndefined();
});

it("says what is wrong, what would be right and where", () => {
  const services = OstraParsingServices.instance;
  const check = (sql: string, version = latest) => {
    services.errorCheck(sql, OstraParseUnit.Generic, version, "");
    const [{ message, line, offset, charOffset, length }] = services.errorsWithOffset(100);
    return [message, line, offset, charOffset, length];
  };
  expect([
    check("TRUNCATE TABLE ON"),
    check("CREATE INDEX\n ON t (a)"),
    check("SELECT a FROM t FOR UPDATE", 80030),
    check("ALTER TABLE t ADD COLUMN"),
    check("INSERT INTO t VALUES (1, 2"),
    check("ALTER INSTANCE ROTATE k MASTER KEY"),
    check("SELECT 'abc"),
    check("SELECT \\"),
    check("SELECT 1 /* and so on"),
  ]).toEqual([
    ['"ON" is not valid at this position, expecting the name of an existing table', 1, 15, 115, 2],
    ['"ON" is not valid at this position, expecting a new index name', 2, 1, 114, 2],
    [
      '"FOR" is not valid at this position for this server version, expecting an identifier',
      1,
      16,
      116,
      3,
    ],
    ["Statement is incomplete, expecting an identifier", 1, 24, 118, 6],
    ["Statement is incomplete, expecting ')'", 1, 26, 125, 1],
    // The word was expected, but newer servers no longer know it.
    ['"MASTER" is not valid at this position', 1, 24, 124, 6],
    ["Unfinished single quoted string literal", 1, 7, 107, 4],
    ['"\\" is no valid input at all', 1, 7, 107, 1],
    ["Unfinished multi line comment", 1, 9, 109, 100],
  ]);
});
