import { readFileSync } from "node:fs";
import { join } from "node:path";
import { CharStream, Token } from "antlr4ng";
import { describe, expect, it } from "vitest";
import { OstraKaloLexer } from "../../../../page/parsing/ostra/generated/OstraKaloLexer";
import { type FormatOptions, formatSql, usualFormat } from "./format-sql";

const format = (sql: string, options: Partial<FormatOptions> = {}) =>
  formatSql(sql, { ...usualFormat, ...options });

it("puts each clause on a line and breaks what is too long", () => {
  const sql = `select a,b, (select max(x) from long_table_name where long_table_name.id=t.id
    and long_table_name.kind='bar') as m, -- the last one
    case when a then 1 else 2 end from t left join u on t.id=u.id
    where first_condition=-1 and b between 1 and 2 or c in(1,2) or another_condition is null limit 5`;
  expect(format(sql)).toBe(`SELECT
    a,
    b,
    (
        SELECT max(x)
        FROM long_table_name
        WHERE long_table_name.id = t.id AND long_table_name.kind = 'bar'
    ) AS m, -- the last one
    CASE WHEN a THEN 1 ELSE 2 END
FROM t
LEFT JOIN u ON t.id = u.id
WHERE first_condition = -1
    AND b BETWEEN 1 AND 2
    OR c IN (1, 2)
    OR another_condition IS NULL
LIMIT 5`);
});

it.each([
  ["create function f() returns int return 1", "CREATE FUNCTION f() RETURNS INT"],
  ["create definer=event@localhost view v as select 1", "CREATE DEFINER = event@localhost VIEW v"],
  ["create temporary table event(view int)", "CREATE TEMPORARY TABLE event"],
  ["drop user if exists role", "DROP USER IF EXISTS role"],
  ["alter table t drop event", "ALTER TABLE t"],
  ["start transaction", "START TRANSACTION"],
  [
    "select sum(a) over (partition by b order by c rows between unbounded preceding and current row)",
    "SELECT sum(a) OVER ( PARTITION BY b ORDER BY c ROWS BETWEEN UNBOUNDED PRECEDING AND CURRENT ROW )",
  ],
  [
    "select d - interval 1 day, over, rows limit 5 offset 9",
    "SELECT d - INTERVAL 1 DAY, over, rows LIMIT 5 OFFSET 9",
  ],
  ["show tables", "SHOW TABLES"],
  [
    "(select sum(a) over w from t window w as (order by b rows unbounded preceding)) except (select truncate(1, 2))",
    "(SELECT sum(a) OVER w FROM t WINDOW w AS (ORDER BY b ROWS UNBOUNDED PRECEDING)) EXCEPT (SELECT truncate(1, 2))",
  ],
  ["truncate(1.5, 1)", "truncate(1.5, 1)"],
  [
    "select case a when 1 then price else cost end, after, first from t for update skip locked",
    "SELECT CASE a WHEN 1 THEN price ELSE cost END, after, first FROM t FOR UPDATE SKIP LOCKED",
  ],
  [
    "alter table t add column after int after b, add c int comment 'x' first",
    "ALTER TABLE t ADD COLUMN after INT AFTER b, ADD c INT COMMENT 'x' FIRST",
  ],
  [
    "create event e on schedule every 1 day starts current_timestamp do delete from log",
    "CREATE EVENT e ON SCHEDULE EVERY 1 DAY STARTS CURRENT_TIMESTAMP DO DELETE FROM log",
  ],
  ["select ın from t", "SELECT ın FROM t"],
  [
    "create user if not exists role@localhost, account identified with history by 'x' require subject 'y' with max_queries_per_hour 5 failed_login_attempts 3 comment 'z'",
    "CREATE USER IF NOT EXISTS role@localhost, account IDENTIFIED WITH history BY 'x' REQUIRE SUBJECT 'y' WITH MAX_QUERIES_PER_HOUR 5 FAILED_LOGIN_ATTEMPTS 3 COMMENT 'z'",
  ],
  [
    "grant create view, replication client on event.* to role; grant event, process to client",
    "GRANT CREATE VIEW, REPLICATION CLIENT ON event.* TO role; GRANT event, process TO client",
  ],
  [
    "create table t (a int generated always as (b) stored, check (a > 1) not enforced) partition by range (a) (partition range values less than maxvalue)",
    "CREATE TABLE t ( a INT GENERATED ALWAYS AS (b) STORED, CHECK (a > 1) NOT ENFORCED ) PARTITION BY RANGE (a) (PARTITION range VALUES LESS THAN MAXVALUE)",
  ],
  [
    "set session transaction isolation level read committed, read only",
    "SET SESSION TRANSACTION ISOLATION LEVEL READ COMMITTED, READ ONLY",
  ],
  ["select (a) stored, current_date - 1 + default(b)", "SELECT (a) stored, CURRENT_DATE - 1 +"],
  ["create table t (a int default -1)", "CREATE TABLE t ( a INT DEFAULT -1 )"],
  [
    "-- why\ncreate view v as select 1; -- so\ncommit",
    "-- why CREATE VIEW v AS SELECT 1; -- so COMMIT",
  ],
])("raises in %s the words of the language, and no names", (sql, start) => {
  const text = format(sql).replace(/\s+/g, " ");
  expect(text.slice(0, start.length)).toBe(start);
  expect(text).not.toMatch(/DROP EVENT|\(VIEW/);
});

it.each([
  "XA END 'a' SUSPEND FOR MIGRATE; XA COMMIT 'a' ONE PHASE; XA RECOVER CONVERT XID",
  "HANDLER status OPEN AS type; HANDLER type READ name NEXT WHERE status = 1; HANDLER type CLOSE",
  "CHANGE REPLICATION SOURCE TO SOURCE_HOST = 'h', SOURCE_PORT = 3306 FOR CHANNEL 'c'",
  "START REPLICA SQL_THREAD, IO_THREAD; RESET REPLICA ALL; SHOW REPLICA STATUS; START GROUP_REPLICATION",
  "CHANGE REPLICATION FILTER REPLICATE_DO_DB = (status), REPLICATE_IGNORE_DB = (type)",
  "SELECT a FROM json_table( '[]', '$' COLUMNS ( id FOR ORDINALITY, status TEXT PATH '$.a' NULL ON EMPTY, NESTED PATH '$.b' COLUMNS (type INT PATH '$') ) ) AS type",
  "TRUNCATE status; RENAME TABLE status TO random; CHECK TABLE status, type; DROP TABLE user",
  "SHOW TABLES FROM status LIKE 'x'; SHOW GRANTS FOR backup; SHOW FUNCTION STATUS; SHOW CREATE FUNCTION status",
  "LOCK TABLES status WRITE, type local READ; SELECT a FROM t LOCK IN SHARE MODE",
  "ALTER TABLE t CHANGE status type DATE, MODIFY name JSON, DROP CHECK status, RENAME TO random",
  "CREATE PROCEDURE p(IN status TEXT, type DATE) BEGIN DECLARE name JSON DEFAULT status; END",
  "SELECT a - INTERVAL -1 DAY, INTERVAL a * 2 MONTH + month, cast(a AS DATE) AS date FROM t",
  "LOAD DATA LOCAL INFILE 'x' INTO TABLE status IGNORE 1 ROWS SET type = status, name = 1",
  "CREATE TABLE user ( role TEXT, language JSON, KEY language (role) ); DROP INDEX role ON user",
  "CREATE USER user IDENTIFIED BY 'x'; ALTER USER role PASSWORD EXPIRE",
  "CREATE TABLE comment ( id INT PRIMARY KEY AUTO_INCREMENT, comment TEXT COMMENT 'x', password JSON, modify DATE, UNIQUE KEY first (type) ) PARTITION BY HASH (id) (PARTITION next, PARTITION last)",
  "ALTER TABLE first CHANGE COLUMN type status DATE, MODIFY comment TEXT FIRST, DROP PARTITION next, last",
  "DROP TABLE user, status; DROP VIEW role, type; ALTER TABLE user ADD COLUMN role TEXT, ADD type DATE",
  "CREATE TABLE user ( SELECT every, type date FROM close WHERE xa = 1 )",
  "SELECT CASE WHEN end THEN begin ELSE role END AS status FROM first",
  "CREATE TRIGGER row AFTER INSERT ON begin FOR EACH ROW BEGIN comment: LOOP LEAVE comment; END LOOP comment; END",
  "CREATE PROCEDURE p() BEGIN DECLARE EXIT HANDLER FOR SQLEXCEPTION, NOT FOUND BEGIN ROLLBACK; END; DECLARE EXIT HANDLER FOR status, 1062 ROLLBACK; DECLARE CONTINUE HANDLER FOR SQLSTATE VALUE '23000' CLOSE status; END",
  "CREATE TRIGGER a AFTER DELETE ON t FOR EACH ROW FOLLOWS begin BEGIN DECLARE a BOOL; FETCH NEXT FROM next INTO a; END",
  "CREATE PROCEDURE do() COMMENT 'x' UPDATE status SET comment = begin WHERE data = 1",
  "CREATE EVENT data ON SCHEDULE EVERY 1 DAY ENDS '2030-01-01' DO DELETE FROM comment WHERE day = 1",
  "ALTER USER comment IDENTIFIED WITH history BY 'x' ACCOUNT LOCK; SET PASSWORD FOR share = 'x'; GRANT rest TO user",
  "SHOW CREATE PROCEDURE status; SHOW ENGINE status STATUS; SHOW GRANTS FOR share USING hash; INSTALL PLUGIN status SONAME 'x'",
  "CREATE REST VIEW /a ON SERVICE /b SCHEMA /c AS type.user class comment { name: first, path: host } AUTHENTICATION NOT REQUIRED",
])("tells names from the words of the language in %s", (sql) => {
  expect(format(sql.toLowerCase()).replace(/\s+/g, " ")).toBe(sql);
});

it("indents the blocks of stored programs, and leaves comments at the ends of their lines", () => {
  const sql = `delimiter $$
create procedure p(in a int) begin # starts
if a > 1 then select 1; -- one
/* two */ elseif a then set x = 3; /* three */
else select case
when 1 then 2 end; end if; l: loop leave l; end loop; while a do set a = 0; end while; repeat set a = 1;
until a end repeat; case a when 1 then select 1; else begin end;
end case; end$$
delimiter ;
call p(1);`;
  expect(format(sql)).toBe(
    `DELIMITER $$
CREATE PROCEDURE p(IN a INT)
BEGIN # starts
    IF a > 1 THEN
        SELECT 1; -- one
    /* two */ ELSEIF a THEN
        SET x = 3; /* three */
    ELSE
        SELECT CASE WHEN 1 THEN 2 END;
    END IF;
    l: LOOP
        LEAVE l;
    END LOOP;
    WHILE a DO
        SET a = 0;
    END WHILE;
    REPEAT
        SET a = 1;
    UNTIL a END REPEAT;
    CASE a
        WHEN 1 THEN
            SELECT 1;
        ELSE
            BEGIN
            END;
    END CASE;
END$$
DELIMITER ;
CALL p(1);`.replaceAll("DELIMITER", "delimiter"),
  );
});

it.each<[string, string, string, Partial<FormatOptions>?]>([
  [
    "column definitions and options",
    "create table t -- t\n(id int auto_increment, /* id */\nb text)engine=x comment 'y'",
    "CREATE TABLE t -- t\n(\n    id INT AUTO_INCREMENT, /* id */\n    b TEXT\n) ENGINE = x COMMENT 'y'",
  ],
  [
    "an option on each line",
    "create table t(id int)engine=x default charset=y",
    "CREATE TABLE t (\n    id INT\n) ENGINE = x\n    DEFAULT CHARSET = y",
    { tableOptionsPerLine: true },
  ],
  [
    "items on lines of their own",
    "select a,f(b,c)",
    "SELECT\n    a,\n    f(\n        b,\n        c\n    )",
    { breakSelectItems: true, breakFunctionArgs: true },
  ],
  [
    "values as values, also where they stand there like the arguments of a call",
    "insert into t values('a',2);select a from t where b in('a','b')",
    "INSERT INTO t\nVALUES ('a', 2);\nSELECT a\nFROM t\nWHERE b IN ('a', 'b')",
    { breakFunctionArgs: true },
  ],
  [
    "names in quotes",
    "insert into t (a) select t.date,count(a),_latin1 x'e9' from t where d=date '2030-01-01'",
    "INSERT INTO `t` (`a`)\nSELECT `t`.`date`, count(`a`), _latin1 x'e9'\nFROM `t`\nWHERE `d` = date '2030-01-01'",
    { quoteIdentifiers: true },
  ],
  [
    "a change of a table on each line",
    "alter table t add column a varchar(200) not null default 'x', modify column b varchar(200) not null",
    "ALTER TABLE t ADD COLUMN a VARCHAR(200) NOT NULL DEFAULT 'x',\n    MODIFY COLUMN b VARCHAR(200) NOT NULL",
  ],
  [
    "a call without arguments in one piece, however long its line is",
    "select a from t where a_very_long_name_of_a_column_that_says_everything < utc_timestamp() + interval 1 day",
    "SELECT a\nFROM t\nWHERE a_very_long_name_of_a_column_that_says_everything < UTC_TIMESTAMP() + INTERVAL 1 DAY",
  ],
  [
    "a change behind the tables of a WITH",
    "with o as (select a from t) update t join o using (a) set b = 0;with o as (select 1) -- old\ndelete from t;with o as (select 1) insert into t select 1, replace(a, 1, 2) from o;",
    "WITH o AS (SELECT a FROM t)\nUPDATE t\nJOIN o USING (a)\nSET b = 0;\nWITH o AS (SELECT 1) -- old\nDELETE FROM t;\nWITH o AS (SELECT 1)\nINSERT INTO t\nSELECT 1, REPLACE(a, 1, 2)\nFROM o;",
  ],
  [
    "several tables below WITH RECURSIVE",
    "with recursive a (n) as (select 1 union all select n + 1 from a where n < 5), b as (select 2) select * from a, b",
    "WITH RECURSIVE\n    a (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM a WHERE n < 5),\n    b AS (SELECT 2)\nSELECT *\nFROM a, b",
  ],
  [
    "calls of functions with the names of joins",
    "select left(name, 20), right(name, 20) from a_table_with_a_long_name where its_column = 1 limit 5",
    "SELECT LEFT(name, 20), RIGHT(name, 20)\nFROM a_table_with_a_long_name\nWHERE its_column = 1\nLIMIT 5",
    { maxInlineLength: 40 },
  ],
  [
    "comments above what they are about",
    "select a,\n-- b\nb from t -- t\n-- c\nwhere c\n/* d */\nand case\n-- e\nwhen d then e end",
    "SELECT\n    a,\n    -- b\n    b\nFROM t -- t\n-- c\nWHERE c\n    /* d */\n    AND CASE\n        -- e\n        WHEN d THEN e\n    END",
  ],
  [
    "comments and the delimiter below them at the level of their statement",
    "alter table t -- t\nadd a int, -- a\nadd b int -- b\n;\ndelimiter $$\nselect a -- a\n$$",
    "ALTER TABLE t -- t\n    ADD a INT, -- a\n    ADD b INT -- b\n;\ndelimiter $$\nSELECT a -- a\n$$",
  ],
  [
    "a program whose block has no BEGIN like others",
    "create trigger t before update on b for each row if new.a then set new.b = if(c, 1, 2); end if;create procedure p() deterministic while a do set a = 1; end while;create procedure q() l: loop leave l; end loop;",
    "CREATE TRIGGER t BEFORE UPDATE ON b FOR EACH ROW\nIF new.a THEN\n    SET new.b = IF(c, 1, 2);\nEND IF;\nCREATE PROCEDURE p() DETERMINISTIC\nWHILE a DO\n    SET a = 1;\nEND WHILE;\nCREATE PROCEDURE q()\nl: LOOP\n    LEAVE l;\nEND LOOP;",
  ],
  [
    "the query of EXPLAIN, a procedure or a long cursor like others",
    "explain select a from t;create procedure q() no sql select a from t for update;create procedure p() begin declare c cursor for select a from t where b; end;",
    "EXPLAIN\nSELECT a\nFROM t;\nCREATE PROCEDURE q() NO SQL\nSELECT a\nFROM t\nFOR UPDATE;\nCREATE PROCEDURE p()\nBEGIN\n    DECLARE c CURSOR FOR\n        SELECT a\n        FROM t\n        WHERE b;\nEND;",
    { maxInlineLength: 25 },
  ],
  [
    "a query behind parameters or a comment, and none behind the columns of an index",
    "create procedure p(a int) select a from t;create procedure p() comment 'a' select a from t;create fulltext index i on t (a) with parser p;",
    "CREATE PROCEDURE p(a INT)\nSELECT a\nFROM t;\nCREATE PROCEDURE p() COMMENT 'a'\nSELECT a\nFROM t;\nCREATE FULLTEXT INDEX i ON t (a) WITH parser p;",
    { maxInlineLength: 25 },
  ],
  [
    "rows of an INSERT as rows, and long lists of plain values like the words of a text",
    "insert into t values (1,'one','the first'),(2,'two','the second');delete from t where a in (1001,1002,1003,1004,1005,1006)",
    "INSERT INTO t\nVALUES\n    (1, 'one', 'the first'),\n    (2, 'two', 'the second');\nDELETE FROM t\nWHERE a IN (\n    1001, 1002, 1003,\n    1004, 1005, 1006\n)",
    { maxInlineLength: 24 },
  ],
  [
    "what was commented out at the end of a list or block as a part of it, and blank lines where they are",
    "create table t (a int,\n\n\nb int\n-- , c int\n);create procedure p() begin select 1;\n-- select 2;\nend;",
    "CREATE TABLE t (\n    a INT,\n\n    b INT\n    -- , c int\n);\nCREATE PROCEDURE p()\nBEGIN\n    SELECT 1;\n    -- select 2;\nEND;",
  ],
  [
    "what follows something unfinished, and the steps of a transaction, like other statements",
    "insert into t values (1;create procedure p() begin if a then\ndelimiter ;\nbegin; select a from t; commit",
    "INSERT INTO t\nVALUES (1;\nCREATE PROCEDURE p()\nBEGIN\n    IF a THEN\ndelimiter ;\nBEGIN;\nSELECT a\nFROM t;\nCOMMIT",
  ],
  ["the case as it was", "Select a From t", "Select a\nFrom t", { keywordCase: "preserve" }],
])("writes %s", (_, sql, expected, options) => {
  expect(format(sql, options)).toBe(expected);
});

describe("keeps the meaning of", () => {
  it.each<[string, string, string, Partial<FormatOptions>?]>([
    ["signs that would make a comment", "select 1- -1", "SELECT 1 - -1"],
    ["a blank that tells a column from a call", "select now (1),now(1)", "SELECT now (1), now(1)"],
    ["tables whose names are words", "select * from User,status", "SELECT *\nFROM User, status"],
    [
      "names that mean something elsewhere",
      "with rollup as (select 1) select over.a from rollup,(select 1) over where over.a",
      "WITH rollup AS (SELECT 1)\nSELECT over.a\nFROM rollup, (SELECT 1) over\nWHERE over.a",
    ],
    [
      "columns named like reserved words",
      "select t.order,t.show a,t.interval as days from t",
      "SELECT t.order, t.show a, t.interval AS days\nFROM t",
    ],
    [
      "escaped quotes",
      String.raw`select 'it\'s ;  select',"a""  b"`,
      String.raw`SELECT 'it\'s ;  select', "a""  b"`,
    ],
    [
      "backslashes without escapes",
      String.raw`select '\','  a'`,
      String.raw`SELECT '\', '  a'`,
      { noBackslashEscapes: true },
    ],
    [
      "names in double quotes",
      String.raw`select "a\"from t`,
      `SELECT "a\\"\nFROM t`,
      { ansiQuotes: true },
    ],
    [
      "comments",
      "/*!40101 set names x */;select 1 # it's\n,2 /*!80000 ,3 */",
      "/*!40101 set names x */;\nSELECT\n    1 # it's\n    , 2 /*!80000 ,3 */",
    ],
    [
      "comments in comments",
      "/*!40101 set /* x */ @a=1 */;select 2*/* x */3",
      "/*!40101 set /* x */ @a = 1 */;\nSELECT 2 * /* x */3",
    ],
    [
      "routines in another language",
      "create function f(a int) returns int language javascript as $$\n  // doubles  it\n  return a*2\n$$;select $x$ $$ a  b$x$",
      "CREATE FUNCTION f(a INT) RETURNS INT LANGUAGE javascript AS $$\n  // doubles  it\n  return a*2\n$$;\nSELECT $x$ $$ a  b$x$",
    ],
    [
      "request paths",
      "create or replace rest service /служба/*;select a/b from rest",
      "CREATE OR REPLACE REST SERVICE /служба/*;\nSELECT a / b\nFROM rest",
    ],
    ["byte texts beside aliases", "select x'ff',x 'ff'", "SELECT x'ff', x 'ff'"],
    [
      "accounts",
      "grant select on *.* to 'a'@'%',b@localhost",
      "GRANT SELECT ON *.* TO 'a'@'%', b@localhost",
    ],
  ])("%s", (_, sql, expected, options) => {
    expect(format(sql, options)).toBe(expected);
  });
});

/** As the editor reads them. */
function tokensOf(sql: string): string[] {
  const lexer = new OstraKaloLexer(CharStream.fromString(sql));
  lexer.serverVersion = 90500;
  const tokens = lexer.getAllTokens().filter(({ channel }) => channel === Token.DEFAULT_CHANNEL);
  return tokens.map(({ text }) => text!);
}

it("leaves the tokens of all statements as they are, and what it has laid out with comments", () => {
  const file = join(import.meta.dirname, "../../../../page/parsing/ostra/testing/statements.sql");
  const statements = readFileSync(file, "utf8")
    .replace(/^--.*\n/gm, "")
    .trim()
    .split(/(?<=;)\n/);
  const changed = statements.filter((sql) => {
    const formatted = format(sql, { keywordCase: "preserve" });
    return String(tokensOf(formatted)) !== String(tokensOf(sql));
  });
  expect(changed).toEqual([]);
  const moved = statements.filter((sql) => {
    const commented = sql.replaceAll(" (", " -- why\n(").replaceAll(" ,", ", /* so */\n");
    const formatted = format(commented, { keywordCase: "lower" });
    return formatted === commented || format(formatted, { keywordCase: "lower" }) !== formatted;
  });
  expect(moved).toEqual([]);
  expect(statements.length).toBeGreaterThan(600);
});

it("keeps a line below the last statement for what is typed next", () => {
  expect(format("select 1; -- one\n\n  ")).toBe("SELECT 1; -- one\n");
});

it("reads texts of many megabytes", () => {
  const text = `'${"a''b\\\\".repeat(1_000_000)}'`;
  expect(format(`select ${text}`)).toBe(`SELECT ${text}`);
});
