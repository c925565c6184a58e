-- Statements that the tests give to SQLite and to the validator, in this order. Both must agree on
-- whether each one is written soundly, unless a comment "differs: reason" stands before it.

-- Tables

CREATE TABLE author (id INTEGER PRIMARY KEY, name TEXT NOT NULL, born INTEGER, country TEXT DEFAULT 'unknown');
CREATE TABLE IF NOT EXISTS main.author (id);
CREATE TABLE book (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  title TEXT NOT NULL COLLATE NOCASE,
  author_id INTEGER REFERENCES author (id) ON DELETE CASCADE ON UPDATE SET NULL DEFERRABLE INITIALLY DEFERRED,
  price DECIMAL(10, 2) DEFAULT 9.99 CHECK (price >= 0),
  pages INT DEFAULT -1,
  isbn VARCHAR(13) UNIQUE ON CONFLICT IGNORE,
  added DATETIME DEFAULT CURRENT_TIMESTAMP,
  rating DOUBLE PRECISION,
  CONSTRAINT sane_pages CHECK (pages <> 0)
);
CREATE TABLE loan (book_id, member TEXT, due TEXT, PRIMARY KEY (book_id, member), FOREIGN KEY (book_id) REFERENCES book) WITHOUT ROWID;
CREATE TEMP TABLE scratch (a, b, c);
CREATE TEMPORARY TABLE IF NOT EXISTS scratch2 (a PRIMARY KEY, b NOT NULL, c UNIQUE);
CREATE TABLE copy AS SELECT * FROM author WHERE 0;
CREATE TABLE "odd ""name""" ([a b] INTEGER, `c``d` TEXT, "e;f" BLOB);
CREATE TABLE typeless (a, b DEFAULT 0, c DEFAULT (1 + 2), d DEFAULT 'x''y', e DEFAULT NULL, f DEFAULT x'00ff', g DEFAULT TRUE);
CREATE TABLE words (key INTEGER, action TEXT, "order" TEXT, first INTEGER, last INTEGER, row INTEGER);
CREATE TABLE totals (a INTEGER, b INTEGER, c INTEGER GENERATED ALWAYS AS (a + b) STORED, d INTEGER AS (a * b) VIRTUAL, e AS (a));
CREATE TABLE ranked (a INTEGER NOT NULL ON CONFLICT REPLACE DEFAULT 1, b TEXT CONSTRAINT b_set NOT NULL, UNIQUE (a, b) ON CONFLICT ROLLBACK, CHECK (a > 0 AND length(b) < 100));
CREATE TABLE self (id INTEGER PRIMARY KEY, parent REFERENCES self (id) ON DELETE SET DEFAULT MATCH SIMPLE NOT DEFERRABLE);
CREATE TABLE restricted (a REFERENCES author ON DELETE RESTRICT ON UPDATE NO ACTION);
CREATE TABLE nullable (a INTEGER NULL, b UNSIGNED BIG INT, c NATIVE CHARACTER(70));
CREATE TABLE strict_one (a INTEGER) STRICT;
-- differs: any word may follow WITHOUT
CREATE TABLE without_x (a PRIMARY KEY) WITHOUT x;
CREATE TABLE (a);
CREATE TABLE broken (a INTEGER,);
CREATE TABLE broken a INTEGER;
CREATE TABLE 1 (a);
CREATE TABLE broken (a INTEGER;
CREATE TABL broken (a);
-- differs: any word may be a type name
CREATE TABLE broken (a CHECK);

-- Changing and dropping tables

ALTER TABLE copy RENAME TO copied;
ALTER TABLE copied RENAME TO copy;
ALTER TABLE copy ADD COLUMN extra TEXT DEFAULT 'none';
ALTER TABLE copy ADD more INTEGER;
ALTER TABLE copy RENAME COLUMN extra TO additional;
ALTER TABLE main.copy RENAME more TO most;
ALTER TABLE copy DROP COLUMN most;
ALTER TABLE copy ADD;
ALTER TABLE copy RENAME a b;
ALTER copy ADD COLUMN a;
DROP TABLE copy;
DROP TABLE IF EXISTS main.copy;
DROP TABLE IF EXISTS "not there";
DROP copy;
DROP TABLE;

-- Indexes, views, triggers

CREATE INDEX book_title ON book (title);
CREATE UNIQUE INDEX IF NOT EXISTS main.author_name ON author (name COLLATE nocase DESC, born ASC);
CREATE INDEX book_cheap ON book (price) WHERE price < 10 AND author_id IS NOT NULL;
CREATE INDEX book_lower ON book (lower(title), pages / 100);
CREATE INDEX book_x ON book title;
REINDEX;
REINDEX book_title;
REINDEX main.book;
REINDEX nocase;
DROP INDEX IF EXISTS book_lower;
CREATE VIEW cheap AS SELECT * FROM book WHERE price < 10;
CREATE TEMP VIEW IF NOT EXISTS dear (id, title) AS SELECT id, title FROM book WHERE price >= 10;
CREATE VIEW counts AS SELECT author_id, count(*) AS n FROM book GROUP BY author_id;
CREATE VIEW broken AS;
DROP VIEW counts;
CREATE VIEW author_ids AS SELECT id FROM author;
CREATE TABLE log (what TEXT, at TEXT DEFAULT CURRENT_TIMESTAMP);
CREATE TRIGGER book_added AFTER INSERT ON book BEGIN INSERT INTO log (what) VALUES ('added ' || new.title); END;
CREATE TRIGGER IF NOT EXISTS book_priced AFTER UPDATE OF price, rating ON book FOR EACH ROW WHEN old.price <> new.price
BEGIN
  UPDATE author SET born = born WHERE id = new.author_id;
  DELETE FROM log WHERE at < '2000-01-01';
  SELECT CASE WHEN new.price < 0 THEN RAISE(ABORT, 'no negative prices') END;
END;
CREATE TEMP TRIGGER cheap_gone INSTEAD OF DELETE ON cheap BEGIN SELECT RAISE(IGNORE); END;
CREATE TRIGGER before_loan BEFORE DELETE ON loan BEGIN INSERT INTO log (what) SELECT member FROM loan; END;
CREATE TRIGGER no_body AFTER INSERT ON book BEGIN SELECT; END;
DROP TRIGGER before_loan;
DROP TRIGGER IF EXISTS temp.cheap_gone;

-- Virtual tables

CREATE VIRTUAL TABLE search USING fts5 (title, body);
CREATE VIRTUAL TABLE IF NOT EXISTS area USING rtree (id, min_x, max_x);
INSERT INTO search (title, body) VALUES ('Whales', 'A long book on whales');
SELECT * FROM search WHERE search MATCH 'whales';
SELECT title FROM search WHERE title MATCH 'wh*' ORDER BY rank;
SELECT highlight(search, 0, '<b>', '</b>') FROM search('whales');
CREATE VIRTUAL TABLE IF NOT EXISTS notes USING fts5 (text, tokenize = 'porter');
CREATE VIRTUAL TABLE papers USING fts5 (title, body UNINDEXED, prefix = '2 3', tokenize = "unicode61 remove_diacritics 0");
CREATE VIRTUAL TABLE places USING rtree (id, min_x, max_x, +name TEXT);

-- Inserting

INSERT INTO author VALUES (1, 'Ada Brook', 1901, 'Wales');
INSERT INTO author (id, name, born) VALUES (2, 'Ben Stone', 1950), (3, 'Cleo Marsh', NULL), (4, 'Dan ''Dusty'' Rhodes', 1975);
INSERT INTO book (title, author_id, price, pages) VALUES ('Hills', 1, 12.5, 210), ('Rivers', 1, 8, 180), ('Stones', 2, .5, 320), ('Reeds', 3, 1e1, 95);
INSERT INTO book (title, author_id) SELECT 'About ' || name, id FROM author WHERE born > 1900;
INSERT OR IGNORE INTO author (id, name) VALUES (1, 'Nobody');
INSERT OR REPLACE INTO author (id, name) VALUES (5, 'Eve');
INSERT OR ABORT INTO author (name) VALUES ('Finn');
INSERT OR FAIL INTO author (name) VALUES ('Gil');
INSERT OR ROLLBACK INTO author (name) VALUES ('Hal');
REPLACE INTO author (id, name) VALUES (5, 'Eva');
INSERT INTO scratch DEFAULT VALUES;
INSERT INTO main.author AS a (id, name) VALUES (6, 'Ida') ON CONFLICT (id) DO UPDATE SET name = excluded.name WHERE a.born IS NULL;
INSERT INTO author (id, name) VALUES (6, 'Ida') ON CONFLICT DO NOTHING;
INSERT INTO author (id, name) VALUES (6, 'Ivy') ON CONFLICT (id) DO UPDATE SET (name, born) = ('Ivy', 1999), country = 'Chile';
INSERT INTO author (id, name) SELECT id, name FROM author WHERE true ON CONFLICT (id) DO NOTHING;
INSERT INTO loan VALUES (1, 'Kim', date('now', '+14 days')), (2, 'Lee', '2024-02-30');
WITH recent AS (SELECT id FROM book WHERE pages > 100) INSERT INTO scratch (a) SELECT id FROM recent;
INSERT INTO scratch VALUES (x'CAFE', 0x1F, -1.5e-3);
INSERT INTO scratch SELECT 1, 2, 3 UNION ALL SELECT 4, 5, 6;
INSERT INTO scratch (a) VALUES (1) ON CONFLICT DO NOTHING;
INSERT INTO words (key, action, first, last) VALUES (1, 'go', 2, 3);
INSERT INTO author (name) VALUES ('Jo') RETURNING id;
-- differs: a hexadecimal number begins with a small x
INSERT INTO scratch (a) VALUES (0X1F);
INSERT INTO author (name) ('Jo');
INSERT author VALUES (1);
INSERT INTO author (name) VALUES 'Jo';
INSERT INTO author (name VALUES ('Jo');
INSERT INTO author VALUES (1, 2;
INSERT INTO author (name) VALUES ();

-- Updating and deleting

UPDATE book SET price = price * 1.1;
UPDATE book SET price = 5, pages = pages + 1 WHERE id = 1;
UPDATE main.book SET (price, pages) = (SELECT 7, 100) WHERE title LIKE 'H%';
UPDATE OR IGNORE book SET isbn = '123' WHERE id IN (1, 2);
UPDATE book AS b SET rating = 4 WHERE b.price > 2;
UPDATE book INDEXED BY book_title SET rating = 5 WHERE title = 'Hills';
UPDATE book NOT INDEXED SET rating = 5 WHERE title = 'Hills';
UPDATE book SET rating = 3 ORDER BY price DESC LIMIT 1;
UPDATE book SET rating = 3 LIMIT 2 OFFSET 1;
UPDATE book SET rating = (SELECT avg(rating) FROM book) WHERE rating IS NULL;
WITH old AS (SELECT id FROM author WHERE born < 1950) UPDATE book SET rating = 1 WHERE author_id IN old;
UPDATE book SET rating = a.born FROM author AS a WHERE a.id = book.author_id;
UPDATE book price = 3;
UPDATE book SET price 3;
UPDATE SET price = 3;
UPDATE book SET price = 3, WHERE id = 1;
DELETE FROM loan WHERE due < '2000-01-01';
DELETE FROM main.book WHERE id = 99;
DELETE FROM book AS b WHERE b.id = 99;
DELETE FROM book WHERE id > 90 ORDER BY price LIMIT 1;
DELETE FROM book WHERE id > 90 LIMIT 1 OFFSET 2;
DELETE FROM book WHERE author_id NOT IN (SELECT id FROM author);
WITH gone AS (SELECT 99 AS id) DELETE FROM book WHERE id IN (SELECT id FROM gone);
DELETE book;
DELETE FROM WHERE id = 1;
DELETE FROM book id = 1;

-- Plain queries

SELECT 1;
SELECT 1, 2.5, .5, 5., 1e3, 1E-3, 0xff, 'text', x'00', NULL, TRUE, FALSE;
SELECT 'it''s', "id", [id], `id` FROM book;
SELECT CURRENT_DATE, CURRENT_TIME, CURRENT_TIMESTAMP;
SELECT * FROM book;
SELECT book.* FROM book;
SELECT *, price * 2 FROM book;
SELECT id, title AS name, price "the price", pages 'pp' FROM book;
SELECT DISTINCT author_id FROM book;
SELECT ALL author_id FROM book;
SELECT main.book.title, book.price FROM main.book;
SELECT b.title FROM book b WHERE b.price > 3;
SELECT b.title FROM book AS b NOT INDEXED WHERE b.price > 3;
SELECT title FROM book INDEXED BY book_title WHERE title > 'A';
SELECT title FROM book ORDER BY price;
SELECT title FROM book ORDER BY price DESC, title COLLATE nocase ASC, 1;
SELECT title FROM book ORDER BY rating DESC NULLS LAST, price NULLS FIRST;
SELECT title FROM book LIMIT 3;
SELECT title FROM book LIMIT 3 OFFSET 1;
SELECT title FROM book LIMIT 1, 3;
SELECT title FROM book WHERE price BETWEEN 1 AND 10 AND pages BETWEEN 100 AND 300;
SELECT title FROM book WHERE title BETWEEN 'a' COLLATE nocase AND 'b';
SELECT rowid, oid, _rowid_ FROM book;
SELECT key, action, first, last, row FROM words;
SELECT (id), ((title)) FROM book;
SELECT /* a comment; with a semicolon */ 1 -- and one to the end of the line
;
SELECT 1 WHERE 0;
SELECT ?1, ?, :name, @name, $name;
SELECT title FROM book WHERE id = ?;
SELECT 1 AS größe;
SELECT 1 AS "größe", '😀' AS smile;
SELECT 1 AS key, 2 AS rank;
SELECT;
-- differs: nearly every keyword may be a column
SELECT FROM book;
SELECT * book;
SELECT a,, b FROM book;
SELECT 1 2;
SELECT (1;
SELECT 1);
SELECT title FROM book WHERE = 3;
SELECT title FROM book ORDER price;
SELECT title FROM book GROUP BY;
SELECT title FROM book LIMIT 1 LIMIT 2;
SELECT title FROM book WHERE price > 1 WHERE price < 3;
SELEC 1;
SELECT 1 AS order FROM book;
SELECT title FROM book WHERE title = 'a' 'b';
-- differs: two statements need no semicolon between them
SELECT 1 SELECT 2;
-- differs: a last word that could begin a clause is read as the alias of the table
SELECT title FROM book WHERE;

-- Expressions

SELECT 1 + 2 * 3 - 4 / 5 % 6, -7, +8, ~9, NOT 10, - -1;
SELECT 1 << 2 | 3 & 4 >> 1, 1 < 2, 1 <= 2, 1 > 2, 1 >= 2, 1 = 2, 1 == 2, 1 <> 2, 1 != 2;
SELECT 'a' || 'b' || 3, 'a' COLLATE nocase = 'A';
SELECT 1 AND 0 OR 1 AND NOT 0;
SELECT title FROM book WHERE rating IS NULL OR rating IS NOT NULL OR rating ISNULL OR rating NOTNULL OR rating NOT NULL;
SELECT title FROM book WHERE rating IS 3 AND price IS NOT 4;
SELECT 1 IS DISTINCT FROM 2;
SELECT title FROM book WHERE title LIKE 'H%' AND title NOT LIKE '%x';
SELECT title FROM book WHERE title LIKE '10\%' ESCAPE '\' AND title NOT LIKE 'a!_b' ESCAPE '!' AND price > 1;
SELECT title FROM book WHERE title GLOB 'H*' OR title NOT GLOB '*[0-9]';
SELECT title FROM book WHERE id IN (1, 2, 3) AND id NOT IN (4, 5);
SELECT title FROM book WHERE id IN () OR id NOT IN ();
SELECT title FROM book WHERE author_id IN (SELECT id FROM author WHERE born > 1940);
SELECT title FROM book WHERE author_id IN author_ids;
SELECT title FROM book WHERE (id, price) IN (SELECT id, price FROM book);
SELECT title FROM book WHERE (id, price) = (1, 2) OR (id, price) > (3, 4);
SELECT (1, 2) < (1, 3);
SELECT CASE WHEN price > 10 THEN 'dear' WHEN price > 5 THEN 'fair' ELSE 'cheap' END FROM book;
SELECT CASE author_id WHEN 1 THEN 'Ada' WHEN 2 THEN 'Ben' END AS who FROM book;
SELECT CASE WHEN 1 THEN CASE 2 WHEN 2 THEN 3 END END;
SELECT CAST('12' AS INTEGER), CAST(price AS DECIMAL(10, 2)), CAST(x'41' AS TEXT) FROM book;
SELECT EXISTS (SELECT 1), NOT EXISTS (SELECT 1 WHERE 0);
SELECT title FROM book WHERE EXISTS (SELECT 1 FROM author WHERE author.id = book.author_id);
SELECT (SELECT count(*) FROM author), (SELECT max(price) FROM book);
SELECT abs(-1), coalesce(NULL, 2), length('abc'), replace('a', 'a', 'b'), like('a%', 'abc'), glob('a*', 'abc');
SELECT count(*), count(DISTINCT author_id), sum(price), avg(price), min(price), max(price), group_concat(title, ', ') FROM book;
SELECT count() FROM book;
SELECT sum(price) FILTER (WHERE price > 5), count(*) FILTER (WHERE rating IS NULL) FROM book;
SELECT min(price, 3), max(price, 4, 5) FROM book;
SELECT date('now'), strftime('%Y', added), julianday('2024-01-01') - julianday('2023-01-01') FROM book;
SELECT round(price, 1), printf('%.2f', price), hex(randomblob(2)), typeof(price), quote(title) FROM book;
SELECT iif(price > 3, 'a', 'b'), nullif(1, 1), ifnull(NULL, 1), instr('abc', 'b'), substr('abc', 2, 1) FROM book;
SELECT ((((((((((((((((((((1))))))))))))))))))));
SELECT f FROM (SELECT 1 AS f) WHERE f = 1 AND (f > 0 OR (f < 3 AND NOT (f = 7)));
SELECT json_extract('{"a":[1,2]}', '$.a[1]'), json('[1]');
SELECT '{"a":1}' -> '$.a', '{"a":1}' ->> 'a';
SELECT group_concat(title ORDER BY price) FROM book;
SELECT 1 +;
SELECT * 2;
SELECT 1 = = 2;
SELECT CASE WHEN 1 THEN 2;
SELECT CAST(1 INTEGER);
SELECT abs(1,);
SELECT abs(1;
-- differs: any expression may follow IN
SELECT 1 IN 1;
SELECT 1 BETWEEN 2;
SELECT 1 BETWEEN 2 OR 3;

-- Joins

SELECT * FROM book, author;
SELECT * FROM book b, author a WHERE a.id = b.author_id;
SELECT * FROM book JOIN author ON author.id = book.author_id;
SELECT * FROM book b JOIN author a ON a.id = b.author_id;
SELECT * FROM book b INNER JOIN author a ON a.id = b.author_id WHERE a.born > 1900;
SELECT * FROM book LEFT JOIN author ON author.id = book.author_id;
SELECT * FROM book b LEFT OUTER JOIN author a ON a.id = b.author_id;
SELECT * FROM book CROSS JOIN author;
SELECT * FROM book NATURAL JOIN author;
SELECT * FROM book NATURAL LEFT JOIN author;
SELECT * FROM author a JOIN author b USING (id) JOIN log;
SELECT * FROM author a1 JOIN author a2 USING (id, name);
SELECT * FROM book b JOIN author a ON a.id = b.author_id LEFT JOIN loan l ON l.book_id = b.id AND l.due > '2020';
SELECT * FROM (book JOIN author ON author.id = book.author_id) JOIN log;
SELECT * FROM (book), (author);
SELECT * FROM (SELECT id AS x FROM book) AS s JOIN (SELECT 1 AS y) t ON s.x = t.y;
SELECT s.x FROM (SELECT 1 AS x UNION SELECT 2) s;
SELECT * FROM book RIGHT JOIN author ON author.id = book.author_id;
SELECT * FROM book b RIGHT JOIN author a ON a.id = b.author_id;
SELECT * FROM book FULL OUTER JOIN author ON author.id = book.author_id;
SELECT name FROM pragma_table_info('book');
SELECT name FROM pragma_database_list();
SELECT j.value FROM json_each('[1, 2, 3]') AS j WHERE j.value > 1;
SELECT b.title, j.key FROM book b, json_each('[1]') j;
-- differs: the last word is read as an alias
SELECT * FROM book JOIN;
SELECT * FROM book ON 1 = 1;
-- differs: nearly every keyword may be a table
SELECT * FROM JOIN author;
SELECT * FROM (book;

-- Grouping, compound queries, common table expressions

SELECT author_id, count(*) FROM book GROUP BY author_id;
SELECT author_id, count(*) AS n FROM book GROUP BY author_id, pages > 100 HAVING n > 0 ORDER BY n DESC;
-- differs: HAVING needs a GROUP BY
SELECT count(*) FROM book HAVING count(*) > 1;
SELECT id FROM book UNION SELECT id FROM author;
SELECT id FROM book UNION ALL SELECT id FROM author ORDER BY id LIMIT 3;
SELECT id FROM book INTERSECT SELECT id FROM author;
SELECT id FROM book EXCEPT SELECT id FROM author WHERE id > 2;
SELECT id FROM book b UNION SELECT id FROM author a EXCEPT SELECT 1;
SELECT 1 UNION SELECT 2 UNION ALL VALUES (3);
VALUES (1, 2), (3, 4);
VALUES (1) UNION SELECT 2;
SELECT * FROM (VALUES (1, 'a'), (2, 'b'));
WITH a AS (SELECT 1 AS x) SELECT x FROM a;
WITH a (x, y) AS (SELECT 1, 2), b AS (SELECT x FROM a) SELECT * FROM b JOIN a ON a.x = b.x;
WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 10) SELECT i FROM n;
WITH RECURSIVE tree (id, depth) AS (
  SELECT id, 0 FROM self WHERE parent IS NULL
  UNION ALL
  SELECT self.id, tree.depth + 1 FROM self JOIN tree ON self.parent = tree.id
  ORDER BY 2 DESC
) SELECT substr('..........', 1, depth * 3) || id FROM tree;
WITH a AS MATERIALIZED (SELECT 1 AS x) SELECT x FROM a;
SELECT (WITH a AS (SELECT 1 AS x) SELECT x FROM a);
-- differs: the last word is read as an alias
SELECT id FROM book UNION;
SELECT id FROM book ORDER BY id UNION SELECT 1;
WITH a AS SELECT 1 SELECT 2;
WITH a (SELECT 1) SELECT 2;
VALUES 1;
VALUES (1), ;

-- Window functions

SELECT title, row_number() OVER (ORDER BY price) FROM book;
SELECT title, rank() OVER (PARTITION BY author_id ORDER BY price DESC) AS place FROM book;
SELECT title, dense_rank() OVER w, ntile(4) OVER w FROM book WINDOW w AS (ORDER BY price);
SELECT title, sum(price) OVER (ORDER BY id ROWS BETWEEN 2 PRECEDING AND CURRENT ROW) FROM book;
SELECT title, sum(price) OVER (ORDER BY id ROWS BETWEEN UNBOUNDED PRECEDING AND UNBOUNDED FOLLOWING EXCLUDE TIES) FROM book;
SELECT title, avg(price) OVER (ORDER BY id RANGE UNBOUNDED PRECEDING) FROM book;
SELECT title, avg(price) OVER (ORDER BY id GROUPS BETWEEN 1 PRECEDING AND 1 FOLLOWING EXCLUDE CURRENT ROW) FROM book;
SELECT title, lag(price, 1, 0) OVER (ORDER BY id), lead(price) OVER (ORDER BY id) FROM book;
SELECT title, first_value(title) OVER w, last_value(title) OVER w, nth_value(title, 2) OVER w FROM book WINDOW w AS (PARTITION BY author_id ORDER BY price);
SELECT count(*) OVER () FROM book;
SELECT count(*) FILTER (WHERE price > 3) OVER (PARTITION BY author_id) FROM book;
SELECT percent_rank() OVER (win), sum(price) OVER (win ROWS 1 PRECEDING) FROM book WINDOW win AS (PARTITION BY author_id ORDER BY id);
SELECT sum(price) OVER w FROM book WINDOW w AS (PARTITION BY author_id);
SELECT rank() OVER 1 FROM book;
SELECT rank() OVER (ORDER price) FROM book;
SELECT sum(price) OVER (ORDER BY id ROWS BETWEEN 1 PRECEDING) FROM book;
SELECT sum(price) OVER (ORDER BY id ROWS 2 FOLLOWING) FROM book;

-- Transactions

BEGIN;
COMMIT;
BEGIN TRANSACTION;
END TRANSACTION;
BEGIN DEFERRED;
ROLLBACK;
BEGIN IMMEDIATE TRANSACTION;
SAVEPOINT one;
SAVEPOINT "two";
RELEASE two;
ROLLBACK TO one;
ROLLBACK TRANSACTION TO SAVEPOINT one;
RELEASE SAVEPOINT one;
COMMIT TRANSACTION;
BEGIN EXCLUSIVE;
END;
BEGIN SOON;
SAVEPOINT;
ROLLBACK TO;
COMMIT NOW;

-- Everything else

ANALYZE;
ANALYZE main;
ANALYZE main.book;
ANALYZE book_title;
ATTACH ':memory:' AS other;
ATTACH DATABASE ':memory:' AS "another one";
CREATE TABLE other.t (a);
SELECT a FROM other.t;
DETACH other;
DETACH DATABASE "another one";
ATTACH ':memory:';
PRAGMA foreign_keys;
PRAGMA foreign_keys = ON;
PRAGMA main.cache_size = -2000;
PRAGMA table_info(book);
PRAGMA table_info('book');
PRAGMA journal_mode = memory;
PRAGMA encoding = 'UTF-8';
PRAGMA;
PRAGMA cache_size =;
EXPLAIN SELECT * FROM book;
EXPLAIN QUERY PLAN SELECT * FROM book WHERE title = 'Hills';
EXPLAIN DELETE FROM book;
EXPLAIN QUERY SELECT 1;
VACUUM;
VACUUM main;
VACUUM 1;
FOO BAR;
) SELECT 1;
SELECT 'open;
