import { readdirSync } from "node:fs";
import { join } from "node:path";
import Database from "better-sqlite3";
import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { Connection } from "../../session/connection";
import { TestServer } from "../../testing/test-server";

const server = new TestServer();
const client = server.connect();
const statementOf = (table: string) => client.rows(`SHOW CREATE TABLE ${table}`)[0][1];

beforeEach(() => {
  client.run("DROP TABLE IF EXISTS child, t, t2");
});
afterAll(() => server.stop());

const declared = `CREATE TABLE \`t\` (
  \`id\` bigint unsigned NOT NULL AUTO_INCREMENT COMMENT 'it''s the key',
  \`code\` char(3) CHARACTER SET latin1 COLLATE latin1_swedish_ci NOT NULL DEFAULT 'abc',
  \`name\` varchar(40) COLLATE utf8mb4_bin DEFAULT NULL,
  \`kind\` enum('a','it''s','\\\\ \\r\\n') DEFAULT 'a',
  \`marks\` set('x','y') DEFAULT NULL,
  \`price\` decimal(10,2) unsigned NOT NULL DEFAULT '0.00',
  \`ratio\` double DEFAULT NULL,
  \`flag\` tinyint(1) NOT NULL DEFAULT '1',
  \`bits\` bit(8) DEFAULT b'101',
  \`seen\` timestamp NULL DEFAULT CURRENT_TIMESTAMP ON UPDATE CURRENT_TIMESTAMP,
  \`day\` datetime(3) DEFAULT NULL,
  \`token\` varchar(36) DEFAULT (uuid()),
  \`body\` mediumtext,
  \`total\` decimal(12,2) GENERATED ALWAYS AS (price * 2) STORED,
  PRIMARY KEY (\`id\`),
  UNIQUE KEY \`code\` (\`code\`,\`kind\` DESC),
  KEY \`name\` (\`name\`(10)) COMMENT 'short',
  CONSTRAINT \`price_ok\` CHECK (price >= 0)
) ENGINE=Korbe AUTO_INCREMENT=100 DEFAULT CHARSET=utf8mb4 COLLATE=utf8mb4_0900_ai_ci ROW_FORMAT=DYNAMIC COMMENT='all of it'`;

it("gives back a table as it was declared", () => {
  client.run(declared);
  expect(statementOf("t")).toBe(declared);
  client.run("INSERT INTO t (price) VALUES (1.25)");
  expect(client.rows("SELECT id, code, total, LENGTH(token), bits + 0 FROM t")).toEqual([
    [100, "abc", "2.50", 36, 5],
  ]);
  expect(client.error("INSERT INTO t (code, price) VALUES ('b', -1)")).toMatch(/^1264/);
  expect(client.error("INSERT INTO t (code, total) VALUES ('b', 1)")).toMatch(/^3105/);
});

it("keeps in the copy of a query what its columns demand, unless rows can lack them", () => {
  client.run(`CREATE TABLE t (
    id INT PRIMARY KEY AUTO_INCREMENT, name VARCHAR(9) NOT NULL DEFAULT 'x' COMMENT 'short')`);
  client.run("INSERT INTO t VALUES (1, 'one')");
  const missing = "`id` int DEFAULT NULL, `name` varchar(9) DEFAULT 'x' COMMENT 'short'";
  const copies = [
    ["* FROM t", "`id` int NOT NULL, `name` varchar(9) NOT NULL DEFAULT 'x' COMMENT 'short'"],
    ["t.* FROM t AS a LEFT JOIN t ON t.id = 7", missing],
    ["* FROM (SELECT t.* FROM t RIGHT JOIN t AS a ON t.id = 7) AS b", missing],
    ["MAX(id) AS id, ANY_VALUE(name) AS name FROM t WHERE id = 7", missing],
    ["id FROM t UNION SELECT NULL", "`id` int DEFAULT NULL"],
  ];
  for (const [query, columns] of copies) {
    client.run(`CREATE TABLE t2 AS SELECT ${query}`);
    expect(String(statementOf("t2")).replace(/\n */g, " ")).toContain(`(${` ${columns} `})`);
    client.run("DROP TABLE t2");
  }
});

it("takes a default that the column can hold, and no other", () => {
  client.run("CREATE TABLE t (id INT PRIMARY KEY, is_on BIT DEFAULT 1, bits BIT(4) DEFAULT 5)");
  client.run("ALTER TABLE t ALTER is_on SET DEFAULT 0");
  client.run("INSERT INTO t (id) VALUES (1)");
  expect(client.rows("SELECT is_on + 0, bits + 0 FROM t")).toEqual([[0, 5]]);
  for (const column of ["INT DEFAULT 'abc'", "INT NOT NULL DEFAULT NULL", "BIT DEFAULT 2"]) {
    expect(client.error(`CREATE TABLE t2 (c ${column})`)).toMatch(/^1067/);
  }
});

it("means by a function in a default the one beside the table, whichever schema is in use", () => {
  client.run("CREATE SCHEMA other");
  for (const [index, schema] of ["shop", "other"].entries())
    client.run(`CREATE FUNCTION ${schema}.one() RETURNS INT RETURN ${index + 1}`);
  client.run("CREATE TABLE t (a INT DEFAULT (one()), b INT)");
  client.run("ALTER TABLE t ALTER b SET DEFAULT (one() * 10)");
  client.run("USE other");
  client.run("INSERT INTO shop.t VALUES ()");
  client.run("ALTER TABLE shop.t ADD c INT DEFAULT (one())");
  client.run("USE shop");
  expect(client.rows("SELECT * FROM t")).toEqual([[1, 10, 1]]);
  client.run("DROP SCHEMA other");
  client.run("DROP FUNCTION one");
});

it("changes and empties a table that counts beside its key", () => {
  client.run("CREATE SCHEMA counted");
  client.run(
    "CREATE TABLE counted.t (id CHAR(1) PRIMARY KEY, n INT AUTO_INCREMENT UNIQUE) AUTO_INCREMENT=1",
  );
  client.run("INSERT INTO counted.t (id) VALUES ('a'), ('b')");
  client.run("ALTER TABLE counted.t ADD COLUMN c INT");
  client.run("INSERT INTO counted.t (id) VALUES ('c')");
  expect(client.rows("SELECT MAX(n) FROM counted.t")).toEqual([[3]]);
  client.run("TRUNCATE counted.t");
  client.run("DROP SCHEMA counted");
});

it("looks at a table once all parts of ALTER TABLE are done", () => {
  client.run("CREATE TABLE t (a INT PRIMARY KEY, b INT)");
  client.run(
    "ALTER TABLE t MODIFY a INT, DROP PRIMARY KEY, MODIFY b INT AUTO_INCREMENT, ADD KEY (b)",
  );
  client.run("INSERT INTO t (a) VALUES (NULL)");
  expect(client.rows("SELECT * FROM t")).toEqual([[null, 1]]);
  expect(client.error("ALTER TABLE t DROP KEY b")).toMatch(/^1075/);
});

it("describes its columns to the catalogue", () => {
  client.run(declared);
  const { catalog } = client.session;
  expect(catalog.tableObjects("shop", "t", "Primary Key")).toEqual(["id"]);
  expect(catalog.tableObject("shop", "t", "Column", "id")).toEqual({
    name: "id",
    type: "bigint unsigned",
    not_null: 1,
    is_pk: 1,
    auto_increment: 1,
    default: null,
  });
  expect(
    client.rows(
      "SELECT COLUMN_TYPE, COLUMN_KEY, EXTRA, CHARACTER_MAXIMUM_LENGTH, NUMERIC_PRECISION FROM information_schema.COLUMNS " +
        "WHERE TABLE_SCHEMA = 'shop' AND TABLE_NAME = 't' AND COLUMN_NAME IN ('code', 'price', 'seen')",
    ),
  ).toEqual([
    ["char(3)", "MUL", "", 3, null],
    ["decimal(10,2) unsigned", "", "", null, 10],
    ["timestamp", "", "DEFAULT_GENERATED on update CURRENT_TIMESTAMP", null, null],
  ]);
});

const workingOut = `CREATE TABLE t (a INT, b INT, twice INT AS (t.b * 2) STORED, more INT DEFAULT (a + 1),
  CONSTRAINT few CHECK (a < 9), KEY ends ((b % 10)))`;

it.each([
  ["DROP a", "Unknown column 'a' in 'default of more'"],
  ["DROP a, ALTER more DROP DEFAULT", "Unknown column 'a' in 'check constraint few'"],
  ["DROP b, ADD b INT DEFAULT 0", "Unknown column 'b' in 'generated column twice'"],
  ["DROP b, DROP twice", "Unknown column 'b' in 'key ends'"],
  ["ADD c INT DEFAULT (d)", "Unknown column 'd' in 'default of c'"],
  [
    "ADD n INT KEY AUTO_INCREMENT, ADD c INT DEFAULT (n)",
    "AUTO_INCREMENT column n in the default of c",
  ],
  ["ADD c INT DEFAULT (twice)", "generated column twice in the default of c"],
  ["ADD CONSTRAINT few CHECK (a < 1), DROP CHECK few", "Check constraint 'few' is violated."],
])("refuses %s", (change, error) => {
  client.run(workingOut);
  client.run("INSERT INTO t (a, b) VALUES (1, 5)");
  expect(client.error(`ALTER TABLE t ${change}`)).toContain(error);
});

it.each([
  ["DROP b, DROP twice, DROP KEY ends", [1, 2], [null, null]],
  ["DROP b, DROP KEY ends, MODIFY twice INT AS (a * 3) STORED", [1, 3, 2], [null, null, null]],
  ["RENAME COLUMN b TO c, ADD b INT DEFAULT 0", [1, 5, 10, 2, 0], [null, null, null, null, 0]],
  ["RENAME COLUMN a TO b, RENAME COLUMN b TO a", [1, 5, 10, 2], [null, null, null, null]],
  ["CHANGE a `a``c` INT DEFAULT 4 AFTER more", [5, 10, 2, 1], [null, null, 5, 4]],
  ["ADD c INT DEFAULT (b + a) FIRST", [6, 1, 5, 10, 2], [null, null, null, null, null]],
  ["ADD c INT DEFAULT (more * 3) FIRST", [6, 1, 5, 10, 2], [null, null, null, null, null]],
  ["ADD d INT AS (c), ADD c INT DEFAULT 3", [1, 5, 10, 2, 3, 3], [null, null, null, null, 3, 3]],
])("works out the same from its columns after %s", (change, changed, added) => {
  client.run(workingOut);
  client.run("INSERT INTO t (a, b) VALUES (1, 5)");
  client.run(`ALTER TABLE t ${change}, RENAME TO t2`);
  client.run("INSERT INTO t2 () VALUES ()");
  expect(client.rows("SELECT * FROM t2")).toEqual([changed, added]);
});

it("checks what a stored generated column comes to", () => {
  client.run(
    "CREATE TABLE t (a INT, b TINYINT AS (a * 2) STORED, c VARCHAR(3) AS (CONCAT(a, 'x')) STORED)",
  );
  client.run("INSERT INTO t (a) VALUES (60)");
  expect(client.error("INSERT INTO t (a) VALUES (64)")).toMatch(/^1264/);
  expect(client.error("INSERT INTO t (a) VALUES (-60)")).toMatch(/^1406/);
  expect(client.rows("SELECT * FROM t")).toEqual([[60, 120, "60x"]]);
});

it("brings what a column is worked out from to the column's type", () => {
  const columns = `id INT PRIMARY KEY, n INT, m DECIMAL(8,2), at DATETIME, third INT AS (n / 3),
    code VARCHAR(3) AS (CONCAT(n, 'x')), price VARCHAR(9) AS (m), day DATE AS (at),
    taxed DECIMAL(4,2) AS (m * 0.67), KEY (third)`;
  client.run(`CREATE TABLE worked_out (${columns})`);
  client.run("INSERT INTO worked_out (id, n, m, at) VALUES (1, 5, 1.5, '2024-01-31 10:20:30')");
  expect(client.error("INSERT INTO worked_out (id, n) VALUES (2, 500)")).toMatch(/^1406:/);
  expect(client.error("INSERT INTO worked_out (id, m) VALUES (2, 200)")).toMatch(/^1264:/);
  client.run("CREATE TABLE copied (third INT, code VARCHAR(3), price VARCHAR(9), day DATE)");
  client.run("INSERT INTO copied SELECT third, code, price, day FROM worked_out WHERE third = 2");
  expect(client.rows("SELECT * FROM copied")).toEqual([[2, "5x", "1.50", "2024-01-31"]]);
  expect(client.rows("SELECT id FROM worked_out WHERE taxed = 1.01")).toEqual([[1]]);
  expect(client.error("ALTER TABLE worked_out ADD tiny TINYINT AS (n * 100)")).toMatch(/^1264:/);
});

it("lists the tables of any schema", () => {
  for (const schema of ["a b~c", "x, y", "100%25"]) {
    client.run(`CREATE SCHEMA \`${schema}\``);
    client.run(`CREATE TABLE \`${schema}\`.one (id INT)`);
    expect(client.sets(`SHOW TABLES FROM \`${schema}\` LIKE 'o%'`)).toMatchObject([
      { columns: [`Tables_in_${schema}`], rows: [["one"]] },
    ]);
    client.run(`DROP SCHEMA \`${schema}\``);
  }
});

it("lists tables of the server itself under their own names", () => {
  expect(client.rows("SHOW TABLES FROM performance_schema LIKE '%_status'")).toEqual([
    ["global_status"],
    ["log_status"],
    ["session_status"],
  ]);
});

it("gives an empty time the fraction that any other has", () => {
  client.run("CREATE TABLE t (id INT, at DATETIME(3) NOT NULL, n TIME(2) NOT NULL)");
  const zeros = ["0000-00-00 00:00:00.000", "00:00:00.00"];
  client.run("INSERT IGNORE INTO t VALUES (1, NULL, NULL), (2, 'never', 'never')");
  expect(client.rows("SELECT at, n FROM t")).toEqual([zeros, zeros]);
});

it("alters a table and keeps its rows", () => {
  client.run("CREATE TABLE t (id INT AUTO_INCREMENT PRIMARY KEY, a VARCHAR(10), b INT, KEY (b))");
  client.run(
    "CREATE TABLE child (t_id INT, FOREIGN KEY (t_id) REFERENCES t (id) ON DELETE CASCADE)",
  );
  client.run("INSERT INTO t (a, b) VALUES ('12', 1), ('34', 2)");
  client.run("INSERT INTO child VALUES (1), (2)");
  client.run(
    "ALTER TABLE t ADD c DATE NOT NULL DEFAULT '2024-01-01' AFTER id, CHANGE a number INT, DROP b, COMMENT 'new'",
  );
  expect(client.sets("SELECT * FROM t")[0]).toMatchObject({
    columns: ["id", "c", "number"],
    rows: [
      [1, "2024-01-01", 12],
      [2, "2024-01-01", 34],
    ],
  });
  client.run("ALTER TABLE t RENAME TO t2, ADD UNIQUE (number)");
  client.run("DELETE FROM t2 WHERE id = 1");
  expect(client.rows("SELECT * FROM child")).toEqual([[2]]);
  client.run("INSERT INTO t2 (number) VALUES (5)");
  expect(client.value("SELECT MAX(id) FROM t2")).toBe(3);
});

it("adds columns and room without writing the rows anew", () => {
  client.run("CREATE TABLE wide (id INT PRIMARY KEY, name VARCHAR(3) NOT NULL)");
  client.run("INSERT INTO wide VALUES (1, 'one')");
  const write = vi.spyOn(Connection.prototype, "change");
  client.run(
    "ALTER TABLE wide ADD n INT, ADD price DECIMAL(5,2) NOT NULL DEFAULT 1.5, ADD note VARCHAR(9) NOT NULL, ADD twice INT AS (id * 2)",
  );
  client.run("ALTER TABLE wide MODIFY name VARCHAR(5) NOT NULL");
  expect(write).not.toHaveBeenCalled();
  write.mockRestore();
  client.run("ALTER TABLE wide DROP n, ADD n INT UNSIGNED DEFAULT 7");
  client.run("INSERT INTO wide (id, name, note) VALUES (2, 'three', 'x')");
  expect(client.rows("SELECT * FROM wide WHERE price = 1.5")).toEqual([
    [1, "one", "1.50", "", 2, 7],
    [2, "three", "1.50", "x", 4, 7],
  ]);
  expect(client.error("ALTER TABLE wide MODIFY name VARCHAR(4) NOT NULL")).toMatch(/^1265|^1406/);
  const empty = "ALTER TABLE wide ADD one INT AS (NULLIF(id, 2)) NOT NULL";
  expect(client.error(empty)).toBe("1048: Column 'one' cannot be null");
  client.run("DROP TABLE wide");
});

it("keeps apart what columns hold when their names move", () => {
  client.run("CREATE TABLE t (a INT, b INT, c INT)");
  client.run("INSERT INTO t VALUES (1, 2, 3)");
  client.run("ALTER TABLE t DROP a, ADD a INT DEFAULT 9 FIRST");
  expect(client.rows("SELECT a, b, c FROM t")).toEqual([[9, 2, 3]]);
  client.run("ALTER TABLE t RENAME COLUMN a TO b, RENAME COLUMN b TO a");
  expect(client.rows("SELECT a, b, c FROM t")).toEqual([[2, 9, 3]]);
  client.run("ALTER TABLE t CHANGE a c INT, CHANGE c a INT");
  expect(client.rows("SELECT a, b, c FROM t")).toEqual([[3, 9, 2]]);
  for (const key of ["UNIQUE", "PRIMARY KEY"]) {
    client.run(`ALTER TABLE t ADD d INT DEFAULT 4 ${key}`);
    client.run(`ALTER TABLE t DROP d, ADD d INT DEFAULT 5 ${key}`);
    expect([key, client.value("SELECT d FROM t")]).toEqual([key, 5]);
    client.run("ALTER TABLE t DROP d");
  }
});

it("leaves the rows in their order when a column goes, whichever keys stay", () => {
  client.run("CREATE TABLE t (name CHAR(1), n INT, note TEXT, KEY (name, n))");
  client.run("INSERT INTO t VALUES ('c', 1, ''), ('a', 2, ''), ('b', 3, '')");
  client.run("ALTER TABLE t DROP note");
  client.run("ALTER TABLE t ADD id INT AUTO_INCREMENT PRIMARY KEY");
  expect(client.rows("SELECT name, id FROM t ORDER BY id").join(" ")).toBe("c,1 a,2 b,3");
});

it("leads foreign keys to a column that gets a new name, and takes none from them", () => {
  client.run("CREATE TABLE t (id INT PRIMARY KEY, up INT, FOREIGN KEY (up) REFERENCES t (id))");
  client.run("CREATE TABLE child (t_id INT, FOREIGN KEY (t_id) REFERENCES t (id))");
  client.run("INSERT INTO t VALUES (1, NULL)");
  client.run("ALTER TABLE t RENAME COLUMN id TO number");
  client.run("INSERT INTO t VALUES (2, 1)");
  client.run("INSERT INTO child VALUES (2)");
  expect(client.error("INSERT INTO child VALUES (3)")).toMatch(/^1452/);
  client.run("ALTER TABLE t DROP FOREIGN KEY t_fk_1");
  expect(client.error("ALTER TABLE t DROP number")).toMatch(/^1829/);
  expect(client.error("ALTER TABLE t DROP PRIMARY KEY")).toMatch(/^1553/);
});

it("names the new foreign key that rows do not keep", () => {
  client.run("CREATE TABLE t (id INT PRIMARY KEY)");
  client.run("CREATE TABLE child (a INT, b INT, c INT)");
  client.run("INSERT INTO t VALUES (1)");
  client.run("INSERT INTO child VALUES (1, 1, 1), (2, 1, 1)");
  const keys = ["a", "b", "c"].map((name) => `ADD FOREIGN KEY (${name}) REFERENCES t (id)`);
  expect(client.error(`ALTER TABLE child ${keys}`)).toContain("`child_fk_1` FOREIGN KEY (`a`)");
});

it("refuses rows whose table of parents is gone", () => {
  client.run("CREATE TABLE t (id INT PRIMARY KEY)");
  client.run("CREATE TABLE child (t_id INT, FOREIGN KEY (t_id) REFERENCES t (id))");
  client.run("SET foreign_key_checks = 0");
  client.run("DROP TABLE t");
  client.run("SET foreign_key_checks = 1");
  expect(client.error("INSERT INTO child VALUES (1)")).toMatch(/^1452/);
});

it("gives no two constraints the same name", () => {
  client.run(`CREATE TABLE t (a INT, b INT, CHECK (a > 1), CONSTRAINT big CHECK (a < 9), CHECK (b > 1),
    id INT PRIMARY KEY, FOREIGN KEY (a) REFERENCES t (id), FOREIGN KEY (b) REFERENCES t (id))`);
  client.run("ALTER TABLE t DROP FOREIGN KEY t_fk_1, DROP CHECK t_chk_1");
  client.run("ALTER TABLE t ADD FOREIGN KEY (a) REFERENCES t (id), ADD CHECK (a > 2)");
  expect(
    [...String(statementOf("t")).matchAll(/CONSTRAINT `(\w+)`/g)].map(([, name]) => name),
  ).toEqual(["t_fk_2", "t_fk_3", "big", "t_chk_2", "t_chk_3"]);
  expect(client.error("ALTER TABLE t ADD CONSTRAINT Big CHECK (a > 3)")).toMatch(/^3822/);
  client.run("CREATE TABLE copy LIKE t");
  expect(statementOf("copy")).toMatch(/`copy_chk_1`.*`copy_chk_2`.*`copy_chk_3`/s);
  expect(client.error("CREATE VIEW v AS SELECT a, b AS A FROM t")).toMatch(/^1060/);
});

it("leaves a view its columns when its tables get others", () => {
  client.run("CREATE TABLE parts (id INT, name TEXT)");
  client.run("CREATE TABLE stock (id INT, amount INT)");
  client.run("INSERT INTO parts VALUES (1, 'é')");
  client.run("INSERT INTO stock VALUES (1, 5)");
  client.run("CREATE VIEW named (part, label) AS SELECT * FROM parts");
  client.run(`CREATE VIEW listed AS SELECT 'é' AS e, d.*, (SELECT COUNT(*) FROM stock) AS n
    FROM (SELECT * FROM parts RIGHT JOIN stock USING (id)) AS d WHERE EXISTS (SELECT * FROM named)`);
  client.run("CREATE SCHEMA elsewhere");
  client.run("CREATE TABLE elsewhere.parts LIKE parts");
  client.run(
    "CREATE VIEW both_parts AS SELECT * FROM parts LEFT JOIN elsewhere.parts USING (id, name)",
  );
  client.run("CREATE VIEW whole AS (TABLE parts) LIMIT 1");
  client.run("CREATE VIEW paired (a, b, c, d) AS SELECT * FROM parts JOIN elsewhere.PARTS");
  client.run("INSERT INTO elsewhere.parts VALUES (2, 'b')");
  const views = ["named", "listed", "both_parts", "whole", "paired"];
  const rows = () => views.map((name) => client.rows(`SELECT * FROM ${name}`));
  const before = rows();
  client.run("ALTER TABLE parts ADD COLUMN place INT DEFAULT 7 FIRST");
  client.run("ALTER TABLE stock ADD COLUMN place INT DEFAULT 8 FIRST");
  expect(rows()).toEqual(before);
  // No names tell these apart.
  client.run("CREATE VIEW alike (a, b, c, d) AS SELECT * FROM named AS parts JOIN elsewhere.parts");
  expect(client.rows("SELECT * FROM alike")).toEqual([[1, "é", 2, "b"]]);
});

it("leaves a view its meaning when it is copied, and when columns come that have the same name", () => {
  client.run("CREATE TABLE tools (id INT, name TEXT)");
  client.run("CREATE TABLE held (id INT, amount INT)");
  client.run("INSERT INTO tools VALUES (1, 'a')");
  client.run("INSERT INTO held VALUES (1, 5)");
  client.run("CREATE FUNCTION twice (n INT) RETURNS INT DETERMINISTIC RETURN n * 2");
  client.run("CREATE SCHEMA away");
  client.run(`CREATE VIEW away.joined AS WITH one AS (SELECT 1 AS i)
    SELECT tools.id, (twice(amount)) FROM tools NATURAL JOIN\`held\`NATURAL LEFT OUTER JOIN one`);
  const [[, statement]] = client.rows("SHOW CREATE VIEW away.joined") as string[][];
  expect(statement).toContain(
    "SELECT tools.id, (`shop`.twice(`held`.amount)) AS `(twice(amount))` FROM `shop`.tools " +
      "JOIN`shop`.`held` ON `tools`.`id` = `held`.`id`LEFT OUTER JOIN one ON TRUE",
  );
  client.run("CREATE VIEW sums AS SELECT id, SUM(amount) FROM held GROUP BY id WITH ROLLUP");
  expect(client.sets("SELECT * FROM sums")[0].columns).toEqual(["id", "SUM(amount)"]);
  client.run("CREATE VIEW counts AS SELECT COUNT(*), -id AS place FROM held GROUP BY place");
  client.run("CREATE TABLE marks AS SELECT 5 AS mark, 5 AS amount");
  client.run(`CREATE VIEW marked AS
    SELECT id, amount, mark FROM tools JOIN held USING (id) JOIN marks USING (amount)`);
  client.run("CREATE TABLE away.marks AS SELECT 5 AS mark, 9 AS id");
  client.run("CREATE VIEW twins AS SELECT * FROM marks JOIN away.marks USING (mark)");
  client.run(`CREATE VIEW within AS
    SELECT (SELECT mark + id FROM marks) AS n FROM tools JOIN held USING (id)`);
  client.run("ALTER TABLE marks ADD COLUMN id INT DEFAULT 7");
  client.run("SET sql_mode = 'ANSI_QUOTES'");
  client.run(
    'CREATE VIEW plain AS SELECT (/* how many */ "amount") AS n FROM tools JOIN held USING ("id")',
  );
  client.run("SET sql_mode = DEFAULT");
  client.run("ALTER TABLE tools ADD COLUMN place INT DEFAULT 7, ADD COLUMN amount INT");
  client.run("ALTER TABLE held ADD COLUMN place INT DEFAULT 8");
  client.run("CREATE SCHEMA copied");
  client.run("USE copied");
  client.run(statement);
  client.run("USE shop");
  expect(client.rows("SELECT * FROM copied.joined")).toEqual([[1, 10]]);
  expect(client.rows("SELECT * FROM away.joined")).toEqual([[1, 10]]);
  expect(client.rows("SELECT * FROM plain")).toEqual([[5]]);
  // A new column takes the name that the groups go by, and the view says so.
  expect(client.error("SELECT * FROM counts")).toMatch(/^1055/);
  expect(client.rows("SELECT * FROM within")).toEqual([[6]]);
  expect(client.rows("SELECT * FROM marked")).toEqual([[1, 5, 5]]);
  expect(client.rows("SELECT * FROM twins")).toEqual([[5, 5, 9]]);
});

it("makes no view of itself, nor of what is not there", () => {
  client.run("CREATE VIEW one AS SELECT 1 AS a");
  client.run("CREATE VIEW two AS SELECT * FROM one");
  expect(client.error("ALTER VIEW one AS SELECT * FROM one")).toMatch(/^1462/);
  expect(client.error("CREATE OR REPLACE VIEW one AS SELECT * FROM two")).toMatch(/^1462/);
  expect(client.rows("SELECT * FROM two")).toEqual([[1]]);
  const joined = "SELECT one.a FROM one JOIN (SELECT 1 AS b) AS other USING (a)";
  expect(client.error(`CREATE VIEW three AS ${joined}`)).toMatch(/^1054.*'a' in 'from clause'/);
});

it("counts no further than the column's type goes", () => {
  client.run("CREATE TABLE t (id TINYINT UNSIGNED AUTO_INCREMENT PRIMARY KEY)");
  client.run("INSERT INTO t VALUES (254), (NULL)");
  expect(client.error("INSERT INTO t VALUES (NULL)")).toBe(
    "1062: Duplicate entry '255' for key 't.PRIMARY'",
  );
  expect(client.rows("SELECT id FROM t")).toEqual([[254], [255]]);
});

it.each([
  ["VARCHAR(20000)", /^1074/],
  ["DECIMAL(70, 2)", /^1426/],
  ["DECIMAL(5, 7)", /^1427/],
  ["DATETIME(7)", /^1426/],
  ["BIT(65)", /^1439/],
  ["ENUM('a', 'A')", /^1291/],
  ["TEXT DEFAULT 'a'", /^1101/],
])("refuses a column of type %s", (type, error) => {
  expect(client.error(`CREATE TABLE t (a ${type})`)).toMatch(error);
});

it("turns checks off and on, and hides keys", () => {
  client.run("CREATE TABLE t (a INT, KEY few (a), CONSTRAINT small CHECK (a < 5))");
  client.run("ALTER TABLE t ALTER CHECK small NOT ENFORCED, ALTER INDEX few INVISIBLE");
  client.run("INSERT INTO t VALUES (7)");
  expect(statementOf("t")).toMatch(/KEY `few` .*INVISIBLE[\s\S]*NOT ENFORCED/);
  expect(client.error("ALTER TABLE t ALTER CHECK small ENFORCED")).toMatch(/^3819/);
  client.run("DELETE FROM t");
  client.run("ALTER TABLE t ALTER CHECK small ENFORCED");
  expect(client.error("INSERT INTO t VALUES (7)")).toMatch(/^3819/);
});

it("leaves a table alone when it cannot be altered", () => {
  client.run("CREATE TABLE t (id INT PRIMARY KEY, a VARCHAR(10))");
  client.run("INSERT INTO t VALUES (1, 'x'), (2, 'x')");
  const before = statementOf("t");
  expect(client.error("ALTER TABLE t ADD UNIQUE (a)")).toMatch(/^1062/);
  expect(client.error("ALTER TABLE t MODIFY a INT")).toMatch(/^1366/);
  expect(client.error("ALTER TABLE t DROP nope")).toMatch(/^1091/);
  expect([statementOf("t"), client.rows("SELECT * FROM t").length]).toEqual([before, 2]);
});

it.each([
  ["DROP TABLE t, nope", /^1051/],
  ["DROP TABLE t, products", /^3730/],
  ["DROP VIEW seen, nope", /^1051/],
  ["RENAME TABLE t TO t2, child TO products", /^1050/],
  ["ALTER TABLE t ADD b INT, RENAME TO child", /^1050/],
  ["CREATE TABLE t2 (a INT PRIMARY KEY) SELECT a FROM t", /^1062/],
  ["ALTER TABLE t ADD b INT, ADD PRIMARY KEY (a)", /^1062: .*'t.PRIMARY'/],
])("does nothing of %s", (statement, error) => {
  client.run("CREATE TABLE t (a INT)");
  client.run("CREATE TABLE child (a INT)");
  client.run("CREATE OR REPLACE VIEW seen AS SELECT 1");
  client.run("INSERT INTO t VALUES (1), (1)");
  const tables = client.rows("SHOW TABLES");
  expect(client.error(statement)).toMatch(error);
  expect(client.rows("SHOW TABLES")).toEqual(tables);
  expect(client.rows("SELECT * FROM t")).toEqual([[1], [1]]);
});

it("declares columns that can be declared again for what a query answers", () => {
  client.run(
    "CREATE TABLE t AS SELECT LEFT(x'00ff', 1) AS a, CAST('a' AS BINARY) AS b, UPPER('c') AS c, CAST(12 AS CHAR) AS d",
  );
  const [[, statement]] = client.rows("SHOW CREATE TABLE t");
  expect(String(statement).match(/long\w+/g)).toEqual([
    "longblob",
    "longblob",
    "longtext",
    "longtext",
  ]);
});

it("keeps the rows of CREATE TABLE … SELECT when the next transaction is rolled back", () => {
  client.run("SET autocommit = 0");
  client.run("CREATE TABLE t SELECT 1 AS a");
  client.run("ROLLBACK");
  client.run("SET autocommit = 1");
  expect(client.rows("SELECT * FROM t")).toEqual([[1]]);
});

it("begins to count anew where the rows allow it", () => {
  client.run("CREATE TABLE t (id INT AUTO_INCREMENT PRIMARY KEY) AUTO_INCREMENT = 7");
  client.run("INSERT INTO t VALUES (NULL), (NULL), (NULL)");
  client.run("DELETE FROM t WHERE id > 7");
  client.run("ALTER TABLE t AUTO_INCREMENT = 1");
  client.run("INSERT INTO t VALUES (NULL)");
  expect(client.rows("SELECT id FROM t")).toEqual([[7], [8]]);
});

it("gives a new column without a default the type's own empty value", () => {
  client.run("CREATE TABLE t (a INT)");
  client.run("INSERT INTO t VALUES (1)");
  client.run("ALTER TABLE t ADD b BINARY(2) NOT NULL, ADD c TIME(3) NOT NULL");
  expect(client.rows("SELECT HEX(b), c FROM t")).toEqual([["0000", "00:00:00.000"]]);
});

it("counts the rows that are there in a new column beside the key", () => {
  client.run("CREATE TABLE t (id INT PRIMARY KEY)");
  client.run("INSERT INTO t VALUES (5), (7)");
  client.run("ALTER TABLE t ADD n INT AUTO_INCREMENT UNIQUE");
  client.run("INSERT INTO t (id) VALUES (6)");
  expect(client.rows("SELECT * FROM t ORDER BY n")).toEqual([
    [5, 1],
    [7, 2],
    [6, 3],
  ]);
});

it("knows all bits and bytes of a default", () => {
  client.run("CREATE TABLE t (b BIT(64) DEFAULT 18446744073709551615, d BINARY(2) DEFAULT 0xffc3)");
  client.run(String(statementOf("t")).replace("`t`", "t2"));
  client.run("INSERT INTO t2 () VALUES ()");
  client.run(
    "ALTER TABLE t2 ADD c BIT(64) DEFAULT 18446744073709551615, ADD e BINARY(1) DEFAULT x'ff'",
  );
  const all = 2n ** 64n - 1n;
  expect(client.rows("SELECT b, HEX(d), c, HEX(e) FROM t2")).toEqual([[all, "FFC3", all, "FF"]]);
});

it("counts the rows of a schema's first table that gets a counter", () => {
  client.run("CREATE SCHEMA uncounted");
  client.run("CREATE TABLE uncounted.t (a INT)");
  client.run("INSERT INTO uncounted.t VALUES (7), (8)");
  client.run("ALTER TABLE uncounted.t ADD id INT AUTO_INCREMENT PRIMARY KEY");
  expect(client.rows("SELECT * FROM uncounted.t")).toEqual([
    [7, 1],
    [8, 2],
  ]);
  client.run("DROP SCHEMA uncounted");
});

it("runs the triggers of a renamed table when its rows go, but not when it is emptied", () => {
  client.run("CREATE TABLE t2 (id INT PRIMARY KEY)");
  client.run("CREATE TABLE t (a INT, FOREIGN KEY (a) REFERENCES t2 (id) ON DELETE CASCADE)");
  client.run("CREATE TABLE child (note INT)");
  client.run(
    "CREATE TRIGGER noting AFTER DELETE ON t FOR EACH ROW INSERT INTO child VALUES (OLD.a)",
  );
  client.run("INSERT INTO t2 VALUES (1), (2)");
  client.run("INSERT INTO t VALUES (1), (2)");
  client.run("RENAME TABLE t TO renamed");
  client.run("DELETE FROM renamed WHERE a = 1");
  client.run("TRUNCATE renamed");
  expect(client.rows("SELECT * FROM child")).toEqual([[1]]);
  client.run("INSERT INTO renamed VALUES (2)");
  client.run("DELETE FROM renamed");
  expect(client.rows("SELECT * FROM child")).toEqual([[1], [2]]);
  client.run("DROP TABLE renamed");
});

it("leaves the keys of a renamed table where they are, also when the renaming fails", () => {
  client.run(
    "CREATE TABLE t (a DECIMAL(19,4), b VARCHAR(9), KEY a (a), UNIQUE KEY u ((LOWER(b))))",
  );
  client.run("INSERT INTO t VALUES (1, 'x'), (2, 'y')");
  client.run("ANALYZE TABLE t");
  const file = readdirSync(server.folder).find((name) => /^shop-.*db$/.test(name))!;
  const places = (table: string) => {
    expect(client.rows(`CHECK TABLE ${table}`)[0][3]).toBe("OK");
    const database = new Database(join(server.folder, file), { readonly: true });
    const keys = "FROM sqlite_schema WHERE type = 'index' AND tbl_name = ?";
    const found = database.prepare(`SELECT substr(name, length(tbl_name) + 1), rootpage ${keys}`);
    const rows = found.raw().all(table);
    database.close();
    return rows;
  };
  const before = places("t");
  expect(before).toHaveLength(3);

  server.isStopping = true;
  expect(client.error("RENAME TABLE t TO t2")).toMatch(/^1201/);
  server.isStopping = false;
  expect(places("t")).toEqual(before);
  client.run("RENAME TABLE t TO t2");
  expect(places("t2")).toEqual(before);
  client.run("ALTER TABLE t2 RENAME TO T2");
  expect(places("T2")).toEqual(before);

  client.run("CREATE TABLE t LIKE t2");
  expect(client.error("INSERT INTO t2 VALUES (3, 'X')")).toMatch(/^1062: .* for key 'T2.u'$/);
  const plan = client.rows("EXPLAIN SELECT * FROM t2 WHERE a = 2")[0];
  expect(plan.slice(3, 5)).toEqual(["ref", "a"]);
});

it("calls the constraints that it has named after the table's new name", () => {
  client.run(`CREATE TABLE t (a INT PRIMARY KEY CHECK (a < 9), b INT, CHECK (b > 0),
    CONSTRAINT own CHECK (b < 9), FOREIGN KEY (b) REFERENCES t (a))`);
  client.run("RENAME TABLE t TO T");
  client.run("RENAME TABLE T TO t2");
  client.run("CREATE TABLE t (a INT CHECK (a < 9))");
  const names = client.rows(
    `SELECT constraint_name FROM information_schema.table_constraints
     WHERE table_name IN ('t', 't2') AND constraint_name <> 'PRIMARY' ORDER BY table_name, 1`,
  );
  expect(names.flat()).toEqual(["t_chk_1", "own", "t2_chk_1", "t2_chk_2", "t2_fk_1"]);
  expect(client.error("INSERT INTO t2 VALUES (1, 0)")).toMatch(/'t2_chk_2'/);
  expect(client.error("INSERT INTO t2 VALUES (1, 2)")).toMatch(/^1452/);
  client.run("ALTER TABLE t2 DROP FOREIGN KEY t2_fk_1, DROP CHECK t2_chk_2");
  client.run("INSERT INTO t2 VALUES (1, 0)");
});

it("writes by triggers to the table that has the name, as it is now", () => {
  client.run("CREATE TABLE t (a INT)");
  client.run("CREATE TABLE child (note VARCHAR(2))");
  client.run(
    "CREATE TRIGGER noting AFTER INSERT ON t FOR EACH ROW INSERT INTO child (note) VALUES (NEW.a)",
  );
  client.run("ALTER TABLE child MODIFY note VARCHAR(3), ADD kind INT NOT NULL DEFAULT 5");
  client.run("INSERT INTO t VALUES (100)");
  client.run("CREATE TABLE t2 LIKE child");
  client.run("RENAME TABLE child TO Old, t2 TO child, Old TO old");
  client.run("INSERT INTO t VALUES (200)");
  expect(client.rows("SELECT * FROM old UNION ALL SELECT * FROM child")).toEqual([
    ["100", 5],
    ["200", 5],
  ]);
  client.run("DROP TABLE old, child");
  expect(client.error("INSERT INTO t VALUES (300)")).toMatch(/^1146/);
  client.run("ALTER TABLE t ADD b INT");
  client.run("CREATE TABLE child (note INT)");
  client.run("INSERT INTO t VALUES (400, 1)");
  expect(client.rows("SELECT * FROM child")).toEqual([[400]]);
});

it.each([
  ["VARCHAR(3)", /^1406/],
  ["VARCHAR(20) CHARACTER SET nope", /^1115/],
  ["ENUM('a', 'b')", /^1265/],
  ["CHAR(4) NOT NULL", /^1048/],
])("refuses to turn a column into %s when a row does not fit", (type, error) => {
  client.run("CREATE TABLE t (a VARCHAR(20), n DECIMAL(5,2))");
  client.run("INSERT INTO t VALUES ('four', 123.45), (NULL, NULL)");
  expect(client.error(`ALTER TABLE t MODIFY a ${type}`)).toMatch(error);
  expect(client.error("ALTER TABLE t MODIFY n DECIMAL(4,2)")).toMatch(/^1264/);
  client.run("ALTER TABLE t MODIFY a VARCHAR(4), MODIFY n DECIMAL(4,1)");
  expect(client.rows("SELECT * FROM t")).toEqual([
    ["four", "123.5"],
    [null, null],
  ]);
});

it("keeps the key that a foreign key needs until another one can take its place", () => {
  client.run("CREATE TABLE t (a INT, CONSTRAINT product FOREIGN KEY (a) REFERENCES products (id))");
  expect(client.error("DROP INDEX product ON t")).toMatch(/^1553/);
  client.run("ALTER TABLE t DROP INDEX product, ADD INDEX other (a)");
  expect(client.error("DROP INDEX other ON t")).toMatch(/^1553: Cannot drop index 'other'/);
  const moved = "ADD CONSTRAINT product FOREIGN KEY (b) REFERENCES products (id)";
  client.run(`ALTER TABLE t ADD b INT, DROP FOREIGN KEY product, ${moved}`);
  client.run("ALTER TABLE t DROP INDEX other");
  expect(client.error("INSERT INTO t VALUES (-1, NULL), (NULL, -1)")).toMatch(/^1452/);
  client.run("ALTER TABLE t DROP COLUMN b, DROP FOREIGN KEY product");
  expect(statementOf("t")).not.toMatch(/KEY/);
});

it.each([
  ["CREATE TABLE products (id INT)", "1050: Table 'products' already exists"],
  ["CREATE TABLE t (a INT, A INT)", "1060: Duplicate column name 'A'"],
  ["CREATE TABLE t (a INT AUTO_INCREMENT)", /^1075/],
  ["CREATE TABLE t (a INT, KEY (b))", "1072: Key column 'b' doesn't exist in table"],
  ["CREATE TABLE t (a INT) ENGINE = Nope", "1286: Unknown storage engine 'Nope'"],
  ["CREATE TABLE t (a INT) CHARSET = nope", "1115: Unknown character set: 'nope'"],
  ["CREATE TABLE t (a INT REFERENCES nope (id))", /^1824/],
  ["CREATE TABLE information_schema.t (a INT)", /^1044/],
  ["DROP TABLE nope", "1051: Unknown table 'shop.nope'"],
])("%s fails", (sql, error) => {
  expect(client.error(sql)).toMatch(error);
});

it("makes, copies, fills, renames, empties and drops tables", () => {
  client.run("CREATE TABLE t AS SELECT id, price FROM products WHERE id < 4");
  client.run("CREATE TABLE t2 LIKE t");
  client.run("INSERT INTO t2 SELECT * FROM t");
  client.run("RENAME TABLE t TO t3");
  client.run("TRUNCATE t2");
  expect(client.rows("SELECT (SELECT COUNT(*) FROM t2), SUM(price) FROM t3")).toEqual([
    [0, "102.40"],
  ]);
  client.run("DROP TABLE t3");
  client.run("CREATE TEMPORARY TABLE products (x INT)");
  expect(client.rows("SELECT * FROM products")).toEqual([]);
  client.run("DROP TABLE products");
  expect(client.value("SELECT COUNT(*) FROM products")).toBe(40);
});

it("keeps more schemas than can be open at once", () => {
  for (let number = 0; number < 14; number++) {
    client.run(`CREATE DATABASE s${number} CHARSET latin1`);
    client.run(`CREATE TABLE s${number}.t AS SELECT ${number} AS n`);
  }
  const sum = Array.from({ length: 14 }, (_, number) => client.value(`SELECT n FROM s${number}.t`));
  expect(sum).toEqual(Array.from({ length: 14 }, (_, number) => number));
  expect(
    client.value("SELECT COUNT(*) FROM information_schema.TABLES WHERE TABLE_NAME = 't'"),
  ).toBe(14);
  client.run("DROP DATABASE s3");
  expect(client.error("SELECT * FROM s3.t")).toBe("1049: Unknown database 's3'");
});

it("reaches any schema in a transaction, whichever others were read before it", () => {
  for (let number = 4; number < 14; number++) client.value(`SELECT n FROM s${number}.t`);
  client.run("START TRANSACTION");
  client.run("UPDATE s0.t SET n = 5");
  expect(client.rows("SELECT s0.t.n, s1.t.n FROM s0.t, s1.t")).toEqual([[5, 1]]);
  client.run("ROLLBACK");
});

it("checks each foreign key that is new, also where another goes", () => {
  client.run("CREATE TABLE t (id INT PRIMARY KEY)");
  client.run("INSERT INTO t VALUES (1)");
  client.run(`CREATE TABLE child (
    a INT, b INT, CONSTRAINT one FOREIGN KEY (a) REFERENCES t (id) ON DELETE RESTRICT)`);
  client.run("INSERT INTO child VALUES (1, 77)");
  expect(client.error("DELETE FROM t")).toMatch(/^1451/);
  const exchange =
    "ALTER TABLE child DROP FOREIGN KEY one, ADD CONSTRAINT two FOREIGN KEY (b) REFERENCES t (id)";
  expect(client.error(exchange)).toMatch(/^1452/);
  client.run("UPDATE child SET b = 1");
  client.run(exchange);
  expect(client.error("INSERT INTO child VALUES (7, 7)")).toMatch(/^1452/);
});

it.each([
  ["ADD UNIQUE twice (a, b)", "1062: Duplicate entry '1-x' for key 't.twice'"],
  ["ADD PRIMARY KEY (a)", "1062: Duplicate entry '1' for key 't.PRIMARY'"],
])("names value and key where %s cannot be", (change, error) => {
  client.run(
    "CREATE TABLE t AS SELECT 0 AS a, 'x' AS b UNION ALL SELECT 1, 'x' UNION ALL SELECT 1, 'x'",
  );
  expect(client.error(`ALTER TABLE t ${change}`)).toBe(error);
});

it.each([
  "ALTER TABLE t ADD n INT, RENAME TO t2",
  "RENAME TABLE t TO t2, child TO t",
  "DROP TABLE child, t",
  "CREATE TABLE t2 AS SELECT id FROM t",
  "DROP DATABASE shop",
])("changes nothing with a statement that is stopped before its end: %s", (sql) => {
  client.run("CREATE TABLE t (id INT)");
  client.run("CREATE TABLE child (id INT)");
  client.run("CREATE TRIGGER follows AFTER INSERT ON t FOR EACH ROW INSERT INTO child VALUES (1)");
  const all = () => [client.rows("SHOW TABLES"), client.rows("SHOW TRIGGERS"), statementOf("t")];
  const before = all();
  server.isStopping = true;
  expect(client.error(sql)).toMatch(/^1201/);
  server.isStopping = false;
  expect(all()).toEqual(before);
  client.run("INSERT INTO t VALUES (1)");
  expect(client.value("SELECT COUNT(*) FROM child")).toBe(1);
});

it("fills a new table by functions that read others, and by the server's lists", () => {
  client.run("CREATE TABLE t (id INT PRIMARY KEY) AS SELECT 7 AS id");
  client.run(`CREATE FUNCTION highest() RETURNS INT READS SQL DATA
    BEGIN DECLARE n INT; SELECT MAX(id) INTO n FROM t; RETURN n; END`);
  const names =
    "SELECT COUNT(*) FROM information_schema.tables WHERE table_schema = 'shop' AND table_name IN ('t', 't2')";
  client.run(`CREATE TABLE t2 (n INT PRIMARY KEY) AS SELECT highest() AS n, (${names}) AS lists`);
  expect(client.rows("SELECT * FROM t2")).toEqual([[7, 1]]);
});
