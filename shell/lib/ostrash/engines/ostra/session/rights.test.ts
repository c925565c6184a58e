import { afterAll, beforeAll, beforeEach, expect, it } from "vitest";
import type { Statement } from "../reading/statement";
import { type TestClient, TestServer } from "../testing/test-server";
import { coversSchema } from "./accounts";

const server = new TestServer();
let root: TestClient;
/** Holds what a test says, and nothing else. */
let ann: TestClient;

const denied = /^(1044|1142|1143|1227|1370): /;

const world = [
  ...["s", "new"].map((name) => `DROP SCHEMA IF EXISTS ${name}`),
  "CREATE SCHEMA s",
  "CREATE TABLE s.t (id INT PRIMARY KEY, n INT, KEY k (n))",
  "INSERT INTO s.t VALUES (1, 1)",
  "CREATE TRIGGER s.tr AFTER DELETE ON s.t FOR EACH ROW SET @gone = 1",
  "CREATE PROCEDURE s.p() SELECT 1",
  "CREATE FUNCTION s.p() RETURNS INT RETURN 1",
  "CREATE VIEW s.v AS SELECT 1 AS one",
  "CREATE EVENT s.e ON SCHEDULE EVERY 1 DAY DO SELECT 1",
  "DROP USER IF EXISTS new, pal@localhost, boss@localhost, r, r2",
  "CREATE USER pal@localhost, boss@localhost",
  "CREATE ROLE r, r2",
  "GRANT ALL ON *.* TO boss@localhost WITH GRANT OPTION",
  "GRANT INSERT ON s.t TO pal@localhost",
];

function grant(...all: string[]): void {
  root.run("REVOKE ALL PRIVILEGES, GRANT OPTION FROM ann@localhost");
  for (const one of all) root.run(`GRANT ${one} TO ann@localhost`);
}

beforeAll(() => {
  root = server.connect();
  root.run("CREATE USER ann@localhost");
  ann = server.connect({ user: "ann", schema: "" });
});
beforeEach(() => {
  for (const sql of world) root.run(sql);
});
afterAll(() => server.stop());

/** What somebody holds, and tries in vain with it. */
it.each<[holds: string[], sql: string]>([
  [[], "ALTER USER CURRENT_USER() ACCOUNT UNLOCK DEFAULT ROLE root@localhost"],
  [["CREATE USER ON *.*"], "CREATE USER new DEFAULT ROLE root@localhost"],
  [["CREATE USER ON *.*"], "DROP USER root@localhost"],
  [["CREATE USER ON *.*"], "RENAME USER root@localhost TO new"],
  [["CREATE USER ON *.*"], "REVOKE ALL, GRANT OPTION FROM root@localhost"],
  [
    ["SUPER ON *.*", "CREATE ROUTINE ON s.*"],
    "CREATE DEFINER=root@LOCALHOST PROCEDURE s.new() DO 1",
  ],
  [["EXECUTE ON sys.*"], "CALL sys.cogna_ensure_privileges('pal', 'localhost')"],
  [["ALTER ROUTINE ON s.*"], "ALTER PROCEDURE s.p SQL SECURITY DEFINER"],
  // Whoever adds a row would call it for her.
  [["CREATE ON s.*"], "CREATE TABLE s.new (n INT DEFAULT (p()))"],
  [["ALTER ON s.*"], "ALTER TABLE s.t ALTER n SET DEFAULT (1 + s.p())"],
  [["GRANT OPTION ON *.*", "SELECT ON s.*"], "GRANT SELECT ON *.* TO pal@localhost"],
  [["GRANT OPTION ON s.t", "SELECT ON s.t"], "GRANT SELECT ON s.* TO pal@localhost"],
  [["GRANT OPTION ON `a_b`.*", "DROP ON `a_b`.*"], "GRANT DROP ON `a%b`.* TO pal@localhost"],
  [["GRANT OPTION ON `a\\_b`.*", "DROP ON `a\\_b`.*"], "GRANT DROP ON `a_b`.* TO pal@localhost"],
])("whoever holds %o cannot %s", (holds, sql) => {
  grant(...holds);
  expect(ann.error(sql)).toMatch(denied);
});

it.each([
  ["my_app", "my1app", true],
  ["my_app", "my%app", false],
  ["my\\_app", "my_app", false],
  ["my_app", "my\\_app", true],
  ["w\\d", "w7", false],
  ["W\\d", "w\\D", true],
  ["%b%d", "abcbd", true],
  ["%b%d", "abcbde", false],
  ["%", "%a_", true],
  ["_%", "%", false],
])("a grant for %s covers %s: %s", (pattern, other, covers) => {
  expect(coversSchema(pattern, other)).toBe(covers);
});

it("keeps what is revoked for one schema from others, too", () => {
  root.run("SET GLOBAL partial_revokes = ON");
  grant("SELECT ON *.*", "GRANT OPTION ON *.*");
  root.run("REVOKE SELECT ON s.* FROM ann@localhost");
  root.run("SET GLOBAL partial_revokes = DEFAULT");
  const answers = ["*", "`%`", "`_`", "s", "other"].map((schema) =>
    ann.error(`GRANT SELECT ON ${schema}.* TO pal@localhost`),
  );
  expect(answers).toEqual([...Array(4).fill(expect.stringMatching(denied)), "no error"]);
});

it.each([
  ["USE ?", "s", "gone"],
  ["SHOW CREATE DATABASE ?", "s", "gone"],
  ["SHOW TABLES FROM ?", "s", "gone"],
  ...[
    "SHOW CREATE TABLE ?",
    "SHOW COLUMNS FROM ?",
    "SELECT nope FROM ?",
    "INSERT INTO ? (nope) VALUES (1)",
    "UPDATE ? SET nope = 1",
    "DELETE FROM ? WHERE nope",
    "CREATE VIEW shop.v AS SELECT nope FROM ?",
  ].map((sql) => [sql, "s.t", "s.gone", "gone.t"]),
])("answers %s the same, whether there is something closed or nothing", (sql, ...names) => {
  grant("CREATE VIEW ON shop.*");
  const answers = names.map((name) =>
    ann.error(sql.replace("?", name)).replace(/'(t|s|gone)'/, "it"),
  );
  expect(answers).toEqual(names.map(() => expect.stringMatching(denied)));
  expect(new Set(answers).size).toBe(1);
});

it.each([
  ["SELECT ? FROM s.t", "n", "gone"],
  ["SELECT t.? FROM s.t", "n", "gone"],
  ["SELECT id FROM s.t WHERE ? = 1", "n", "gone"],
  ["SELECT id FROM s.t ORDER BY ?", "n", "gone"],
  ["SELECT a.id FROM s.t a JOIN s.u b USING (?)", "n", "gone"],
  ["SELECT ? FROM s.t, s.u", "n", "m", "gone"],
  ["INSERT INTO s.t (?) VALUES (1)", "n", "gone"],
  ["INSERT INTO s.t (id) VALUES (1) ON DUPLICATE KEY UPDATE ? = 1", "n", "gone"],
  ["UPDATE s.t SET ? = 1", "n", "gone"],
  ["UPDATE s.t JOIN s.u USING (id) SET ? = 1", "m", "gone"],
  ["DELETE FROM s.t WHERE ? = 1", "n", "gone"],
  ["CALL s.?()", "p", "gone"],
  ["SELECT s.?()", "p", "gone"],
  ["SHOW CREATE VIEW s.?", "v", "gone"],
  ["CREATE TRIGGER s.new AFTER INSERT ON s.own FOR EACH ROW DELETE FROM s.?", "closed", "gone"],
])("answers %s the same for %s, which is closed, and what is missing", (sql, ...names) => {
  root.run("CREATE TABLE s.u (id INT, n INT, m INT)");
  for (const name of ["own", "closed"]) root.run(`CREATE TABLE s.${name} (id INT)`);
  const all = "SELECT (id), INSERT (id), UPDATE (id)";
  grant(`${all} ON s.t`, `${all} ON s.u`, "DELETE ON s.own", "TRIGGER ON s.own");
  const answers = names.map((name) =>
    ann.error(sql.replace("?", name)).replace(new RegExp(`\\b${name}\\b`), "it"),
  );
  expect(answers).toEqual(names.map(() => expect.stringMatching(denied)));
  expect(new Set(answers).size).toBe(1);
});

it("names no closed column to who has not named it", () => {
  grant("SELECT (id) ON s.t", "INSERT (id) ON s.t");
  expect(ann.error("SELECT * FROM s.t")).toMatch(/^1142: SELECT .* for table 't'/);
  expect(ann.error("INSERT INTO s.t VALUES (5, 5)")).toMatch(/^1142: INSERT .* for table 't'/);
  expect(ann.error("SHOW CREATE TABLE s.t")).toMatch(/^1142: SELECT .* for table 't'/);
  expect(ann.error("SHOW CREATE TRIGGER s.tr")).toMatch(/^1360: /);
  expect(ann.rows("SHOW INDEX FROM s.t").map(([, , name]) => name)).toEqual(["PRIMARY"]);
  expect(ann.rows("SELECT id FROM s.t")).toEqual([[1]]);
});

it("asks the definer of a trigger, not the writer, for what it reads of the row", () => {
  const create = "TRIGGER s.counts BEFORE UPDATE ON s.t FOR EACH ROW SET NEW.n = OLD.n + 1";
  grant("UPDATE (id) ON s.t");
  root.run(`CREATE ${create}`);
  expect(ann.run("UPDATE s.t SET id = 5")).toBe(1);
  expect(root.rows("SELECT * FROM s.t")).toEqual([[5, 2]]);
  root.run("DROP TRIGGER s.counts");
  root.run("GRANT TRIGGER ON s.t TO pal@localhost");
  root.run(`CREATE DEFINER=pal@localhost ${create}`);
  expect(root.error("UPDATE s.t SET id = 6")).toMatch(/^1142: SELECT .*'pal'/);
});

it("runs below a view nothing but what its definer may do", () => {
  root.run("CREATE TABLE s.own (id INT)");
  grant("CREATE ROUTINE ON s.*", "CREATE VIEW ON s.*", "SELECT ON s.own", "EXECUTE ON s.*");
  const make = (name: string, body: string) => {
    const kind = "RETURNS INT SQL SECURITY INVOKER";
    ann.run(`CREATE FUNCTION s.${name}() ${kind} BEGIN DECLARE a INT; ${body}; RETURN a; END`);
    ann.run(`CREATE VIEW s.v_${name} AS SELECT s.${name}() AS a`);
    return root.error(`SELECT * FROM s.v_${name}`);
  };
  expect([
    make("takes", "GRANT ALL ON *.* TO ann@localhost"),
    make("shuts", "SET GLOBAL TRANSACTION READ ONLY"),
    make("reads", "SELECT MAX(n) INTO a FROM s.t"),
    make("clears", "DELETE FROM s.t"),
    make("looks", "SELECT MAX(id) INTO a FROM s.own"),
  ]).toEqual([
    expect.stringMatching(/^1235/),
    ...Array(3).fill(expect.stringMatching(denied)),
    "no error",
  ]);
});

it("runs nothing with the rights of whoever comes by", () => {
  grant("ALL ON s.*");
  root.run("CREATE SCHEMA new");
  root.run("CREATE TABLE new.closed AS SELECT 'hidden' AS a");
  const make = (name: string, kind: string, body: string) =>
    ann.run(`CREATE FUNCTION s.${name}() RETURNS TEXT SQL SECURITY ${kind} ${body}`);
  make("one", "INVOKER", "RETURN (SELECT a FROM new.closed)");
  make("many", "INVOKER", "BEGIN DELETE FROM new.closed; RETURN 'x'; END");
  make("own", "DEFINER", "RETURN 'hers'");
  ann.run("CREATE TABLE s.keeps (id INT, a TEXT DEFAULT (s.one()), b TEXT DEFAULT (s.own()))");
  ann.run("CREATE TABLE s.asks (id INT, a TEXT DEFAULT ((SELECT a FROM new.closed)))");
  const bait = "FOR EACH ROW INSERT INTO s.keeps VALUES (1, s.many(), '')";
  ann.run("CREATE SQL SECURITY INVOKER VIEW s.looks AS SELECT s.many() AS a");
  const refused = expect.stringMatching(denied);
  expect(root.error("INSERT INTO s.asks (id) VALUES (1)")).toMatch(/^1235: /);
  expect([
    root.error("INSERT INTO s.keeps (id) VALUES (1)"),
    root.error("INSERT INTO s.keeps (a) VALUES ('x')"),
    root.error("SELECT * FROM s.looks"),
    ann.error(`CREATE TRIGGER s.baits AFTER INSERT ON s.t ${bait}`),
    root.error("INSERT INTO s.t VALUES (2, 2)"),
  ]).toEqual([refused, "no error", refused, "no error", expect.stringMatching(/^(1142|1235): /)]);
  expect(root.rows("SELECT b FROM s.keeps")).toEqual([["hers"]]);
  expect(root.rows("SELECT a FROM new.closed")).toEqual([["hidden"]]);
});

it("calculates in triggers, checks and views for everybody", () => {
  for (const [name, kind] of Object.entries({ own: "DEFINER", any: "INVOKER" })) {
    root.run(
      `CREATE FUNCTION s.${name}(n INT) RETURNS TEXT SQL SECURITY ${kind}
       BEGIN IF n > 5 THEN RETURN 'many'; END IF; RETURN 'few'; END`,
    );
  }
  for (const sql of [
    "CREATE TABLE s.log (a TEXT, b TEXT, c TEXT DEFAULT (s.any(9)), CHECK (s.own(LENGTH(a)) = 'few'))",
    "CREATE TRIGGER s.logs AFTER INSERT ON s.t FOR EACH ROW INSERT INTO s.log (a, b) VALUES (s.own(NEW.n), s.any(NEW.n))",
    "CREATE SQL SECURITY INVOKER VIEW s.sizes AS SELECT s.any(n) AS size FROM s.t ORDER BY id",
  ]) {
    root.run(sql);
  }
  grant("SELECT ON s.*", "INSERT ON s.t", "INSERT ON s.log", "EXECUTE ON FUNCTION s.any");
  ann.run("INSERT INTO s.t VALUES (2, 7)");
  expect(ann.rows("SELECT * FROM s.log")).toEqual([["many", "many", "many"]]);
  expect(ann.rows("SELECT * FROM s.sizes")).toEqual([["few"], ["many"]]);
  expect(ann.error("INSERT INTO s.log (a) VALUES ('too long')")).toMatch(/^3819: /);
});

it("lets a trigger do what its definer may do at that time", () => {
  root.run("CREATE TABLE s.own (id INT)");
  const held = ["TRIGGER ON s.own", "INSERT ON s.own", "CREATE TEMPORARY TABLES ON s.*"];
  const create =
    "CREATE TRIGGER s.copies AFTER INSERT ON s.own FOR EACH ROW INSERT INTO s.t (id) VALUES (NEW.id)";
  grant(...held, "SELECT ON s.own");
  // A table of the session hides the other one only from itself.
  ann.run("CREATE TEMPORARY TABLE s.t (id INT)");
  expect(ann.error(create)).toMatch(denied);
  ann.run("DROP TABLE s.t");
  grant(...held, "SELECT ON s.own", "INSERT ON s.t");
  ann.run(create);
  expect(root.run("INSERT INTO s.own VALUES (2)")).toBe(1);
  grant(...held, "INSERT ON s.t");
  expect(root.error("INSERT INTO s.own VALUES (3)")).toMatch(denied);
  expect(root.rows("SELECT id FROM s.t")).toEqual([[1], [2]]);
});

it("takes triggers of accounts that come after them", () => {
  root.run("DROP USER pal@localhost");
  root.run(
    "CREATE DEFINER=pal@localhost TRIGGER s.copies BEFORE INSERT ON s.t FOR EACH ROW SET NEW.n = 5",
  );
  expect(root.error("INSERT INTO s.t VALUES (2, 2)")).toMatch(/^1449: /);
  root.run("CREATE USER pal@localhost");
  expect(root.error("INSERT INTO s.t VALUES (2, 2)")).toMatch(denied);
  root.run("GRANT ALL ON s.* TO pal@localhost");
  root.run("INSERT INTO s.t VALUES (2, 2)");
  expect(root.rows("SELECT n FROM s.t WHERE id = 2")).toEqual([[5]]);
});

/** Boss changes what root has made. */
it.each([
  ["EVENT s.e", "ALTER EVENT s.e DISABLE", "DEFINER=boss@localhost EVENT"],
  ["EVENT s.e", "ALTER DEFINER = pal@localhost EVENT s.e DISABLE", "DEFINER=pal@localhost EVENT"],
  ["VIEW s.v", "ALTER DEFINER = pal@localhost VIEW s.v AS SELECT 2", "DEFINER=pal@localhost SQL"],
  ["VIEW s.v", "CREATE OR REPLACE VIEW s.v AS SELECT 2", "DEFINER=boss@localhost SQL"],
  ["VIEW s.v", "ALTER SQL SECURITY INVOKER VIEW s.v AS SELECT 2", "SQL SECURITY INVOKER VIEW"],
  ["PROCEDURE s.p", "CREATE OR REPLACE PROCEDURE s.p() DO 2", "DEFINER=boss@localhost PROC"],
  ["PROCEDURE s.p", "ALTER PROCEDURE s.p SQL SECURITY INVOKER", "SQL SECURITY INVOKER"],
])("gives %s the rights that %s asks for", (object, sql, expected) => {
  server.connect({ user: "boss", schema: "" }).run(sql);
  expect(String(root.rows(`SHOW CREATE ${object}`)).replaceAll("`", "")).toContain(expected);
});

it("tells in views and programs who asks and whose rights count", () => {
  const both = "USER() AS asks, CURRENT_USER() AS counts";
  for (const sql of [
    `CREATE VIEW s.who AS SELECT ${both}`,
    `CREATE PROCEDURE s.who() SELECT ${both}`,
    `CREATE PROCEDURE s.self() SQL SECURITY INVOKER SELECT ${both}`,
    "CREATE TABLE s.log (asks TEXT, counts TEXT)",
    "CREATE TRIGGER s.logs AFTER UPDATE ON s.t FOR EACH ROW INSERT INTO s.log VALUES (USER(), CURRENT_USER())",
  ]) {
    root.run(sql);
  }
  grant("ALL ON s.*");
  ann.run("UPDATE s.t SET n = 2");
  const answers = ["SELECT * FROM s.who", "CALL s.who()", "SELECT * FROM s.log", "CALL s.self()"];
  expect(answers.map((sql) => ann.rows(sql)[0].join())).toEqual([
    ...Array(3).fill("ann@localhost,root@localhost"),
    "ann@localhost,ann@localhost",
  ]);
});

it("holds nobody off with a change that is refused", () => {
  const documents =
    "JSON RELATIONAL DUALITY VIEW s.d AS SELECT JSON_DUALITY_OBJECT(WITH (INSERT) '_id': id) FROM s.t";
  const insert = () => ann.error(`INSERT INTO s.d VALUES ('{"_id": 7}')`);
  root.run(`CREATE ${documents}`);
  grant("SELECT ON s.d");
  ann.run("BEGIN");
  expect(insert()).toMatch(denied);
  root.run(`CREATE OR REPLACE SQL SECURITY INVOKER ${documents}`);
  grant("INSERT ON s.d");
  expect(insert()).toMatch(denied);
  root.run("SET korbe_lock_wait_timeout = 1");
  expect(root.error("INSERT INTO s.t (id) VALUES (8)")).toBe("no error");
  ann.run("ROLLBACK");
});

it("shows others' statements only to those who see their sessions", () => {
  root.run("DO 'a secret'");
  root.run("FLUSH STATUS");
  const seen = (table: string, column: string) =>
    `SELECT COUNT(*) > 0 FROM performance_schema.${table} WHERE ${column} LIKE CONCAT('%a sec', 'ret%')`;
  const history = seen("events_statements_history", "sql_text");
  const digests = seen("events_statements_summary_by_digest", "query_sample_text");
  grant();
  expect([ann.value(history), ann.error(digests)]).toEqual([0, expect.stringContaining("PROCESS")]);
  grant("PROCESS ON *.*");
  expect([ann.value(history), ann.value(digests)]).toEqual([1, 1]);
});

it("shows the text of a routine or library to those who may do more than run it", () => {
  root.run("CREATE LIBRARY s.l LANGUAGE JAVASCRIPT AS 'export {}'");
  const texts = () => [
    ann.rows("SHOW CREATE LIBRARY s.l")[0][2],
    ann.value("SELECT LIBRARY_DEFINITION FROM information_schema.LIBRARIES"),
    ann.rows("SHOW CREATE FUNCTION s.p")[0][2],
    ann.value(
      "SELECT ROUTINE_DEFINITION FROM information_schema.ROUTINES WHERE ROUTINE_SCHEMA = 's' AND ROUTINE_NAME = 'p'",
    ),
  ];
  grant("EXECUTE ON s.*");
  expect(texts()).toEqual([null, null, null, null]);
  grant("EXECUTE ON s.*", "ALTER ROUTINE ON s.*");
  const any = expect.any(String);
  expect(texts()).toEqual([expect.stringContaining("CREATE LIBRARY"), any, any, any]);
  root.run("DROP LIBRARY s.l");
});

it("reads accounts and calls functions below a view of somebody who may", () => {
  root.run("CREATE VIEW s.users AS SELECT user, s.p() AS one FROM ostra.user");
  grant("SELECT ON s.users");
  expect(ann.rows("SELECT * FROM s.users WHERE user = 'ann'")).toEqual([["ann", 1]]);
  expect(ann.error("SELECT * FROM ostra.user")).toMatch(denied);
});

it("ends others' sessions with the right to, and the system's only for its like", () => {
  const [pal, boss] = ["pal", "boss"].map((user) => server.connect({ user, schema: "" }).id);
  const kill = (...ids: number[]) => ids.map((id) => ann.error(`KILL ${id}`));
  grant();
  expect(kill(pal, boss)).toEqual(Array(2).fill(expect.stringMatching(denied)));
  grant("CONNECTION_ADMIN ON *.*");
  expect(kill(pal, boss)).toEqual(["no error", expect.stringMatching(denied)]);
});

it("ends with an account what it had", () => {
  root.run("GRANT r TO pal@localhost");
  root.run("SET DEFAULT ROLE r TO pal@localhost");
  const pal = server.connect({ user: "pal", schema: "" });
  root.run("DROP ROLE r");
  root.run("CREATE ROLE r");
  expect(pal.value("SELECT CURRENT_ROLE()")).toBe("NONE");
  root.run("DROP USER pal@localhost");
  root.run("CREATE USER pal@localhost");
  expect(root.rows("SHOW PROCESSLIST").map(([, user]) => user)).not.toContain("pal");
});

/** Each kind of statement with all that it needs. */
const statements: Record<Statement["kind"], [sql: string, ...needs: string[]][]> = {
  query: [
    ["SELECT 1 FROM s.t", "SELECT ON s.t"],
    ["SELECT 1 FROM s.t FOR UPDATE", "SELECT ON s.t", "DELETE ON s.t"],
    ["SELECT s.p()", "EXECUTE ON FUNCTION s.p"],
  ],
  insert: [
    ["INSERT INTO s.t (id) VALUES (5)", "INSERT ON s.t"],
    ["REPLACE INTO s.t (id) VALUES (5)", "INSERT ON s.t", "DELETE ON s.t"],
    [
      "INSERT INTO s.t (id) VALUES (1) ON DUPLICATE KEY UPDATE n = n + 1",
      ...["INSERT ON s.t", "UPDATE ON s.t", "SELECT ON s.t"],
    ],
  ],
  update: [["UPDATE s.t SET n = id", "UPDATE ON s.t", "SELECT ON s.t"]],
  delete: [["DELETE FROM s.t WHERE id = 1", "DELETE ON s.t", "SELECT ON s.t"]],
  explain: [["EXPLAIN DELETE FROM s.t", "DELETE ON s.t"]],
  do: [["DO (SELECT MAX(n) FROM s.t)", "SELECT ON s.t"]],
  set: [
    ["SET GLOBAL TRANSACTION READ WRITE", "SYSTEM_VARIABLES_ADMIN ON *.*"],
    ["SET SESSION max_error_count = 9"],
  ],
  "create table": [
    ["CREATE TABLE s.new (id INT)", "CREATE ON s.new"],
    ["CREATE TABLE s.new LIKE s.t", "CREATE ON s.new", "SELECT ON s.t"],
    ["CREATE TABLE s.new AS SELECT 1 AS a", "CREATE ON s.new", "INSERT ON s.new"],
    [
      "CREATE TABLE s.new (id INT, FOREIGN KEY (id) REFERENCES t (id))",
      ...["CREATE ON s.new", "REFERENCES ON s.t"],
    ],
    ["CREATE TEMPORARY TABLE s.new (id INT)", "CREATE TEMPORARY TABLES ON s.*"],
  ],
  "alter table": [
    ["ALTER TABLE s.t ADD COLUMN c INT", "ALTER ON s.t"],
    ["CREATE INDEX k2 ON s.t (n)", "INDEX ON s.t"],
    [
      "ALTER TABLE s.t RENAME TO s.new",
      ...["ALTER ON s.t", "DROP ON s.t", "CREATE ON s.new", "INSERT ON s.new"],
    ],
  ],
  "rename tables": [
    [
      "RENAME TABLE s.t TO s.new",
      ...["ALTER ON s.t", "DROP ON s.t", "CREATE ON s.new", "INSERT ON s.new"],
    ],
  ],
  truncate: [["TRUNCATE s.t", "DROP ON s.t"]],
  "create schema": [["CREATE SCHEMA new", "CREATE ON new.*"]],
  "alter schema": [["ALTER SCHEMA s CHARACTER SET latin1", "ALTER ON s.*"]],
  "drop schema": [["DROP SCHEMA s", "DROP ON s.*"]],
  "create view": [
    ["CREATE VIEW s.new AS SELECT n FROM s.t", "CREATE VIEW ON s.new", "SELECT ON s.t"],
    ["CREATE OR REPLACE VIEW s.v AS SELECT 1 AS a", "CREATE VIEW ON s.v", "DROP ON s.v"],
  ],
  "create routine": [
    ["CREATE PROCEDURE s.new() SELECT 1", "CREATE ROUTINE ON s.*"],
    [
      "CREATE OR REPLACE PROCEDURE s.p() SELECT 1",
      ...["CREATE ROUTINE ON s.*", "ALTER ROUTINE ON PROCEDURE s.p"],
    ],
  ],
  "create library": [
    ["CREATE LIBRARY s.l LANGUAGE JAVASCRIPT AS 'export {}'", "CREATE ROUTINE ON s.*"],
  ],
  "create event": [["CREATE EVENT s.new ON SCHEDULE EVERY 1 DAY DO SELECT 1", "EVENT ON s.*"]],
  "create trigger": [
    ["CREATE TRIGGER s.new BEFORE INSERT ON s.t FOR EACH ROW SET @a = 1", "TRIGGER ON s.t"],
  ],
  "alter routine": [["ALTER PROCEDURE s.p COMMENT 'x'", "ALTER ROUTINE ON PROCEDURE s.p"]],
  "alter event": [
    ["ALTER EVENT s.e DISABLE", "EVENT ON s.*"],
    ["ALTER EVENT s.e RENAME TO shop.e", "EVENT ON s.*", "EVENT ON shop.*"],
  ],
  drop: [
    ["DROP TABLE s.t", "DROP ON s.t"],
    ["DROP FUNCTION s.p", "ALTER ROUTINE ON FUNCTION s.p"],
    ["DROP TRIGGER s.tr", "TRIGGER ON s.t"],
    ["DROP EVENT s.e", "EVENT ON s.*"],
  ],
  "lock tables": [["LOCK TABLES s.t WRITE", "LOCK TABLES ON s.*", "SELECT ON s.t"]],
  "unlock tables": [["UNLOCK TABLES"]],
  maintain: [
    ["OPTIMIZE TABLE s.t", "SELECT ON s.t", "INSERT ON s.t"],
    ["CHECK TABLE s.t", "INDEX ON s.t"],
  ],
  flush: [["FLUSH STATUS", "RELOAD ON *.*"]],
  kill: [["KILL 999"]],
  call: [["CALL s.p()", "EXECUTE ON PROCEDURE s.p"]],
  use: [["USE s", "SELECT ON s.x"]],
  show: [
    ["SHOW ENGINE KORBE STATUS", "PROCESS ON *.*"],
    ["SHOW CREATE DATABASE s", "SELECT ON s.*"],
    ["SHOW CREATE VIEW s.v", "SHOW VIEW ON s.v", "SELECT ON s.v"],
    ["SHOW CREATE USER pal@localhost", "SELECT ON ostra.user"],
    ["SHOW GRANTS"],
  ],
  begin: [["BEGIN"]],
  savepoint: [["SAVEPOINT a"]],
  "rollback to": [["ROLLBACK TO a"]],
  release: [["RELEASE SAVEPOINT a"]],
  commit: [["COMMIT"]],
  rollback: [["ROLLBACK"]],
  prepare: [["PREPARE p FROM 'SELECT * FROM s.t'"]],
  "run prepared": [["EXECUTE p", "SELECT ON s.t"]],
  deallocate: [["DEALLOCATE PREPARE p"], ["DROP PREPARE p"]],
  program: [["SIGNAL SQLSTATE '45000'"]],
  nothing: [[""]],
  "create user": [
    ["CREATE USER new", "CREATE USER ON *.*"],
    ["CREATE USER new DEFAULT ROLE r", "CREATE USER ON *.*", "ROLE_ADMIN ON *.*"],
  ],
  "alter user": [
    ["ALTER USER pal@localhost ACCOUNT UNLOCK", "CREATE USER ON *.*"],
    ["ALTER USER boss@localhost ACCOUNT UNLOCK", "CREATE USER ON *.*", "SYSTEM_USER ON *.*"],
    ["ALTER USER USER() WITH MAX_QUERIES_PER_HOUR 0", "CREATE USER ON *.*"],
    ["ALTER USER USER() IDENTIFIED BY ''"],
  ],
  "set password": [
    ["SET PASSWORD FOR boss@localhost = 'x'", "CREATE USER ON *.*", "SYSTEM_USER ON *.*"],
    ["SET PASSWORD = ''"],
  ],
  "rename user": [["RENAME USER pal@localhost TO new", "CREATE USER ON *.*"]],
  "drop user": [
    ["DROP USER pal@localhost", "CREATE USER ON *.*"],
    ["DROP ROLE r2", "DROP ROLE ON *.*"],
  ],
  "create role": [["CREATE ROLE new", "CREATE ROLE ON *.*"]],
  "set role": [["SET ROLE NONE"]],
  "default role": [["SET DEFAULT ROLE NONE TO pal@localhost", "ROLE_ADMIN ON *.*"]],
  "grant roles": [
    ["GRANT r TO pal@localhost", "ROLE_ADMIN ON *.*"],
    ["GRANT boss@localhost TO ann@localhost", "ROLE_ADMIN ON *.*", "SYSTEM_USER ON *.*"],
  ],
  "revoke roles": [["REVOKE r FROM pal@localhost", "ROLE_ADMIN ON *.*"]],
  grant: [["GRANT INSERT ON s.t TO pal@localhost", "INSERT ON s.t", "GRANT OPTION ON s.t"]],
  revoke: [["REVOKE INSERT ON s.t FROM pal@localhost", "INSERT ON s.t", "GRANT OPTION ON s.t"]],
  "revoke all": [["REVOKE ALL, GRANT OPTION FROM pal@localhost", "CREATE USER ON *.*"]],
  // Nobody is there any more to answer the tests behind it.
  shutdown: [["SHUTDOWN", "SHUTDOWN ON *.*"]],
};

/** The same privilege beside the place where it is needed. */
const beside = (need: string) =>
  need.replace(/\b(s|new)\.(\*|x)/, "other.*").replace(/\bs\.\w+/, "s.other");

it.each(Object.values(statements).flat())(
  "%s needs its privileges, and no others",
  (sql, ...needs) => {
    for (const need of needs) {
      const near = beside(need);
      grant(...needs.filter((one) => one !== need), ...(near === need ? [] : [near]));
      expect(ann.error(sql), `without ${need}`).toMatch(denied);
    }
    grant(...needs);
    const answer = ann.error(sql);
    if (needs.length > 0) expect(answer).toBe("no error");
    else expect(answer).not.toMatch(denied);
    ann.error("UNLOCK TABLES");
  },
);
