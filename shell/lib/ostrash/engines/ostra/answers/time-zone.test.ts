import { afterAll, expect, it } from "vitest";
import { TestServer } from "../testing/test-server";

const machine = process.env.TZ;
const servers: TestServer[] = [];
afterAll(() => {
  for (const server of servers) server.stop();
  if (machine === undefined) delete process.env.TZ;
  else process.env.TZ = machine;
});

/** What a list of statements answers on a machine in one zone to a session in another. */
function answers(home: string, zone: string, statements: string[]): string[] {
  process.env.TZ = home;
  const server = new TestServer();
  servers.push(server);
  const client = server.connect();
  client.run("CREATE SCHEMA z");
  client.run("USE z");
  client.run("SET time_zone = ?", zone);
  client.run("SET timestamp = 1824946200.25");
  return statements.map((sql) => {
    try {
      const sets = client.sets(sql);
      return `${sql} → ${sets.map(({ rows }) => rows.map((row) => row.map((value) => String(value ?? "NULL")).join()).join("; ")).join(" | ")}`;
    } catch (error) {
      return `${sql} → !${(error as { code: number }).code} ${(error as Error).message}`;
    }
  });
}

const statements = `
CREATE TABLE s (id INT PRIMARY KEY AUTO_INCREMENT, ts TIMESTAMP NULL, fine TIMESTAMP(3) NULL, d DATETIME, n VARCHAR(40), UNIQUE (ts), KEY (fine))
INSERT INTO s (ts, fine, d, n) VALUES ('2027-01-05 02:00:00', '2027-01-05 02:00:00.5', '2027-01-05 02:00:00', 'a'), ('2027-07-05 23:30:00', '2027-07-05 23:30:00.123', '2027-07-05 23:30:00', 'b'), ('2027-12-31', NULL, '2027-12-31', 'c'), (NULL, NOW(3), NOW(), 'd')
SELECT * FROM s
SELECT s.*, ts, fine = ts, ts = d, ts < d, ts <=> d FROM s
SELECT id FROM s WHERE ts = '2027-01-05 02:00:00'
SELECT id FROM s WHERE '2027-01-05 02:00:00' = ts
SELECT id FROM s WHERE ts > '2027-01-05 02:00:00'
SELECT id FROM s WHERE ts > '2027-01-05' AND ts <= 20271231000000
SELECT id FROM s WHERE ts BETWEEN '2027-01-05' AND '2027-07-05 23:30:00'
SELECT id FROM s WHERE ts BETWEEN '2027-01-05' AND '9999-12-31 23:59:59'
SELECT id FROM s WHERE ts IN ('2027-12-31', '2027-07-05 23:30')
SELECT id FROM s WHERE ts IN (SELECT d FROM s)
SELECT id FROM s WHERE (id, ts) = (1, '2027-01-05 02:00:00')
SELECT id FROM s WHERE DATE(ts) = '2027-07-05' OR ts = DATE '2027-12-31'
SELECT id FROM s WHERE ts = TIMESTAMP '2027-01-05 02:00:00'
SELECT id FROM s WHERE ts LIKE '2027-01-05%'
SELECT id FROM s WHERE ts = ANY (SELECT ts FROM s)
SELECT id FROM s WHERE EXISTS (SELECT 1 FROM s x WHERE x.d = s.ts)
SELECT MIN(ts), MAX(ts), MAX(fine), COUNT(DISTINCT ts), MIN(d) FROM s
SELECT ts, COUNT(*) FROM s GROUP BY ts ORDER BY ts DESC
SELECT DATE(ts) day, COUNT(*) FROM s GROUP BY day HAVING day > '2027-02-01' ORDER BY day
SELECT DISTINCT ts FROM s ORDER BY 1
SELECT id, ts FROM s ORDER BY ts DESC LIMIT 2
SELECT a.id, b.id FROM s a JOIN s b ON a.ts = b.ts ORDER BY 1
SELECT a.id, b.id FROM s a JOIN s b USING (ts) ORDER BY 1
SELECT ts FROM s a JOIN s b USING (ts) ORDER BY 1
SELECT a.id, b.id FROM s a JOIN s b ON a.ts = b.d ORDER BY 1
SELECT a.id, ts FROM s a JOIN (SELECT ts, id x FROM s) b USING (ts) ORDER BY 1
SELECT a.id, ts FROM (SELECT ts, id x FROM s) b JOIN s a USING (ts) ORDER BY 1
SELECT id, ts FROM s NATURAL JOIN (SELECT ts FROM s) b ORDER BY 1
SELECT a.id, b.id FROM s a LEFT JOIN s b ON a.ts < b.ts ORDER BY 1, 2
SELECT ts FROM s UNION SELECT d FROM s ORDER BY 1
SELECT ts FROM s UNION ALL SELECT ts FROM s ORDER BY 1
SELECT ts FROM s EXCEPT SELECT d FROM s
SELECT ts FROM s INTERSECT SELECT ts FROM s
WITH w AS (SELECT ts, id FROM s) SELECT w.ts, s.ts FROM w JOIN s ON w.ts = s.ts ORDER BY 1
SELECT * FROM (SELECT ts, fine FROM s) x WHERE ts > '2027-02-01'
SELECT LAG(ts) OVER (ORDER BY ts), ROW_NUMBER() OVER (PARTITION BY ts ORDER BY id), FIRST_VALUE(ts) OVER (ORDER BY id) FROM s ORDER BY id
SELECT COUNT(*) OVER (ORDER BY ts RANGE BETWEEN INTERVAL 1 DAY PRECEDING AND CURRENT ROW) FROM s WHERE ts IS NOT NULL
SELECT UNIX_TIMESTAMP(ts), UNIX_TIMESTAMP(fine), FROM_UNIXTIME(UNIX_TIMESTAMP(ts)) = ts, UNIX_TIMESTAMP(d) FROM s ORDER BY id
SELECT HOUR(ts), DAY(ts), EXTRACT(DAY_MINUTE FROM ts), DATE_FORMAT(ts, '%d %H:%i'), TIME(ts), DAYNAME(ts), TO_DAYS(ts) FROM s ORDER BY id
SELECT ts + INTERVAL 1 HOUR, DATE_SUB(ts, INTERVAL 1 DAY), TIMESTAMPDIFF(HOUR, ts, d), DATEDIFF(ts, d), ADDTIME(ts, '1:00'), ts + 0, fine + 0 FROM s ORDER BY id
SELECT CONCAT(ts, '!'), CAST(ts AS CHAR), CAST(ts AS DATE), CAST(ts AS TIME), CAST(ts AS SIGNED), CAST(fine AS DATETIME), LENGTH(ts), HEX(ts) FROM s ORDER BY id
SELECT JSON_OBJECT('t', ts, 'f', fine), JSON_ARRAYAGG(ts) FROM s GROUP BY id ORDER BY id
SELECT GROUP_CONCAT(ts ORDER BY ts DESC SEPARATOR ' '), GROUP_CONCAT(DISTINCT ts) FROM s
SELECT IF(id = 1, ts, fine), IFNULL(ts, d), COALESCE(ts, 'none'), NULLIF(ts, d), CASE WHEN id = 1 THEN ts ELSE d END, GREATEST(ts, d), LEAST(ts, fine) FROM s ORDER BY id
SELECT CONVERT_TZ(ts, @@session.time_zone, '+00:00') FROM s ORDER BY id
SELECT id, ts FROM s WHERE ts IS NULL OR ISNULL(ts)
SELECT ts, COUNT(*) FROM s GROUP BY ts WITH ROLLUP
SELECT @a := ts, @a FROM s WHERE id = 1
SELECT ts INTO @b FROM s WHERE id = 1
SELECT @b, @b = ts, @b + INTERVAL 1 DAY FROM s WHERE id = 1
SET @c = (SELECT MAX(ts) FROM s)
SELECT @c, (SELECT id FROM s WHERE ts = @c)
UPDATE s SET d = ts WHERE id = 2
UPDATE s SET ts = ts + INTERVAL 1 HOUR WHERE ts = '2027-01-05 02:00:00'
UPDATE s SET ts = d WHERE id = 4
UPDATE s SET fine = ts, n = fine, d = fine WHERE id = 1
UPDATE s SET ts = '2027-02-02 02:02:02' ORDER BY ts LIMIT 1
UPDATE s a JOIN s b ON a.id = b.id + 1 SET a.fine = b.ts, a.n = b.ts WHERE b.ts > '2027-01-01'
UPDATE s a, s b SET a.d = b.ts, b.fine = a.ts WHERE a.id = 1 AND b.id = 2
SELECT * FROM s ORDER BY id
CREATE TABLE copy LIKE s
INSERT INTO copy SELECT * FROM s
INSERT INTO copy (ts, d) SELECT ts + INTERVAL 1 SECOND, ts FROM s WHERE id = 2
INSERT INTO copy (d, ts, n) SELECT ts, d + INTERVAL 2 SECOND, ts FROM s WHERE id = 3
INSERT INTO copy (ts, d, n) VALUES ('2028-01-01 01:00:00', ts, ts)
INSERT INTO copy (ts, n) VALUES ('2028-01-01 01:00:00', 'twice') ON DUPLICATE KEY UPDATE n = CONCAT(ts, VALUES(ts)), fine = VALUES(ts), d = ts
INSERT INTO copy (ts, n) VALUES ('2028-01-01 01:00:00', 'twice') AS new ON DUPLICATE KEY UPDATE ts = new.ts + INTERVAL 1 DAY, d = new.ts, fine = ts
INSERT INTO copy (ts, n) SELECT ts, n FROM s WHERE id = 1 ON DUPLICATE KEY UPDATE fine = s.ts, d = s.ts, n = 'of a query'
INSERT IGNORE INTO copy (ts) VALUES ('2028-01-02 01:00:00'), ('2028-13-01')
REPLACE INTO copy (id, ts) VALUES (2, '2028-03-01')
INSERT INTO copy (ts) VALUES ('2028-01-02 01:00:00')
SELECT * FROM copy ORDER BY id
DELETE FROM copy WHERE ts = '2028-01-02 01:00:00'
DELETE FROM copy WHERE ts > '2028-01-01' ORDER BY ts LIMIT 1
DELETE c FROM copy c JOIN s ON c.ts = s.ts WHERE s.id = 1
SELECT id, ts FROM copy ORDER BY id
CREATE TABLE made AS SELECT id, ts, fine, MIN(ts) least, d FROM s GROUP BY id
SELECT * FROM made ORDER BY id
CREATE TEMPORARY TABLE short_one AS SELECT ts FROM s
SELECT * FROM short_one ORDER BY 1
CREATE VIEW v AS SELECT id, ts, DATE(ts) day FROM s WHERE ts > '2027-01-06'
SELECT * FROM v ORDER BY id
SELECT v.id, s.id FROM v JOIN s USING (ts) ORDER BY 1
CREATE FUNCTION later(x TIMESTAMP) RETURNS TIMESTAMP DETERMINISTIC RETURN x + INTERVAL 1 HOUR
CREATE FUNCTION much_later(x TIMESTAMP) RETURNS TIMESTAMP DETERMINISTIC BEGIN DECLARE y TIMESTAMP; SET y = x + INTERVAL 1 DAY; RETURN y; END
SELECT later(ts), much_later(ts), later('2027-01-01') FROM s ORDER BY id
CREATE FUNCTION newest() RETURNS TIMESTAMP READS SQL DATA BEGIN DECLARE y TIMESTAMP; SELECT MAX(ts) INTO y FROM s; RETURN y; END
SELECT newest(), newest() = MAX(ts) FROM s
CREATE PROCEDURE put(x TIMESTAMP, OUT y TIMESTAMP) BEGIN INSERT INTO copy (ts, d) VALUES (x, x); SELECT ts INTO y FROM copy WHERE ts = x; SELECT x, y; END
CALL put('2029-01-01 05:00:00', @y)
SELECT @y
PREPARE p FROM 'SELECT id FROM s WHERE ts = ?'
SET @z = '2027-12-31'
EXECUTE p USING @z
CREATE TABLE log (id INT PRIMARY KEY AUTO_INCREMENT, at TIMESTAMP DEFAULT CURRENT_TIMESTAMP, ts TIMESTAMP NULL, d DATETIME, n VARCHAR(80))
CREATE TABLE watched (id INT PRIMARY KEY, ts TIMESTAMP NULL, d DATETIME, n VARCHAR(40), changed TIMESTAMP DEFAULT CURRENT_TIMESTAMP ON UPDATE CURRENT_TIMESTAMP)
CREATE TRIGGER w1 BEFORE INSERT ON watched FOR EACH ROW BEGIN SET NEW.d = NEW.ts; SET NEW.ts = NEW.ts + INTERVAL 1 HOUR; SET NEW.n = NEW.ts; END
CREATE TRIGGER w2 AFTER INSERT ON watched FOR EACH ROW INSERT INTO log (at, ts, d, n) VALUES ('2027-03-03 03:03:03', NEW.ts, NEW.ts, CONCAT('new ', NEW.ts))
CREATE TRIGGER w3 BEFORE UPDATE ON watched FOR EACH ROW IF NEW.ts > '2027-05-05 05:00:00' THEN SET NEW.ts = OLD.ts; END IF
CREATE TRIGGER w4 AFTER UPDATE ON watched FOR EACH ROW INSERT INTO log (at, ts, d, n) SELECT ts, OLD.ts, NEW.ts, ts FROM watched WHERE ts = NEW.ts
CREATE TRIGGER w5 AFTER DELETE ON watched FOR EACH ROW UPDATE log SET d = OLD.ts WHERE ts = OLD.ts
INSERT INTO watched (id, ts) VALUES (1, '2027-01-01 10:00:00'), (2, '2027-06-01 10:00:00')
SELECT id, ts, d, n, changed FROM watched ORDER BY id
UPDATE watched SET ts = '2027-05-05 04:59:59' WHERE id = 1
UPDATE watched SET ts = '2027-05-05 05:00:01' WHERE id = 2
SELECT id, ts, d, n FROM watched ORDER BY id
DELETE FROM watched WHERE id = 1
SELECT at, ts, d, n FROM log ORDER BY id
CREATE TABLE defaults (id INT PRIMARY KEY, now3 TIMESTAMP(3) DEFAULT CURRENT_TIMESTAMP(3), fixed TIMESTAMP DEFAULT '2020-02-02 02:02:02', worked_out TIMESTAMP DEFAULT (NOW() + INTERVAL 1 DAY), d DATETIME DEFAULT CURRENT_TIMESTAMP, zero TIMESTAMP NULL)
INSERT INTO defaults (id) VALUES (1)
SELECT * FROM defaults
SELECT now3 = CURRENT_TIMESTAMP(3), d = NOW(), UNIX_TIMESTAMP(now3) = UNIX_TIMESTAMP() + 0.25 FROM defaults
SELECT DEFAULT(fixed) FROM defaults
SHOW CREATE TABLE defaults
SHOW COLUMNS FROM defaults
SELECT column_default FROM information_schema.columns WHERE table_name = 'defaults' ORDER BY ordinal_position
CREATE TABLE early (ts TIMESTAMP DEFAULT '1970-01-01 00:00:01')
INSERT INTO early VALUES ('1970-01-01 00:00:01')
INSERT INTO early VALUES ('2038-01-19 03:14:07')
SELECT * FROM early
ALTER TABLE s MODIFY d TIMESTAMP NULL
SELECT id, ts, d FROM s ORDER BY id
ALTER TABLE s MODIFY ts DATETIME, ADD added TIMESTAMP DEFAULT CURRENT_TIMESTAMP, ADD fixed TIMESTAMP DEFAULT '2021-01-01 10:00:00'
SELECT id, ts, d, fixed, added = NOW() FROM s ORDER BY id
ALTER TABLE s MODIFY ts TIMESTAMP(2) NULL, MODIFY fine VARCHAR(40)
SELECT id, ts, d, fine FROM s ORDER BY id
SELECT TABLE_NAME FROM information_schema.tables WHERE table_schema = 'z' AND ABS(TIMESTAMPDIFF(MINUTE, create_time, SYSDATE())) > 600000
CREATE TABLE people (id INT PRIMARY KEY AUTO_INCREMENT, born TIMESTAMP, KEY (born))
CREATE JSON RELATIONAL DUALITY VIEW pv AS SELECT JSON_DUALITY_OBJECT(WITH(INSERT, UPDATE, DELETE) '_id': id, 'born': born) FROM people
INSERT INTO pv VALUES ('{"_id": 1, "born": "2027-01-01 10:00:00"}')
UPDATE pv SET data = JSON_SET(data, '$.born', '2027-07-07 07:07:07') WHERE data->'$._id' = 1
SELECT JSON_EXTRACT(data, '$.born') FROM pv
SELECT born FROM people
`;

it("tells the same as on a machine in that zone", () => {
  const all = statements.trim().split("\n");
  const zone = process.env.THERE ?? "Asia/Tokyo";
  const there = answers(zone, "SYSTEM", all);
  const here = answers(process.env.HERE ?? "America/Sao_Paulo", zone, all);
  if (process.env.SHOW) console.log(there.join("\n"));
  expect(here).toEqual(there);
});
