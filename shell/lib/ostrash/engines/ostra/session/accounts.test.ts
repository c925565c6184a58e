import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { type TestClient, TestServer } from "../testing/test-server";

const server = new TestServer();
let root: TestClient;

beforeAll(() => {
  root = server.connect();
});
afterAll(() => server.stop());

const codeOf = (work: () => unknown): number | undefined => {
  try {
    work();
  } catch (error) {
    return (error as { code: number }).code;
  }
  return undefined;
};

it("lets in only who knows the password, and only at its own place", () => {
  root.run("CREATE USER 'ann'@'localhost' IDENTIFIED BY 'secret'");
  server.connect({ user: "ann", schema: "" }, "secret");
  expect([
    codeOf(() => server.connect({ user: "ann" }, "wrong")),
    codeOf(() => server.connect({ user: "ann" })),
    codeOf(() => server.connect({ user: "nobody" }, "")),
    codeOf(() => server.connect({ port: 3307 })),
    codeOf(() => server.connect({ host: "db.example.com" })),
  ]).toEqual([1045, 1045, 1045, 2003, 2003]);
  root.run("ALTER USER 'ann'@'localhost' ACCOUNT LOCK");
  expect(codeOf(() => server.connect({ user: "ann" }, "secret"))).toBe(3118);
  const statements = root.rows("SELECT sql_text FROM performance_schema.events_statements_history");
  expect(statements[0]).toEqual(["CREATE USER 'ann'@'localhost' IDENTIFIED BY '***'"]);
  expect(JSON.stringify(root.rows("SELECT * FROM ostra.user"))).not.toContain("secret");
});

it("leaves what can be granted to somebody who can sign in and grant it", () => {
  const refusals = {
    "any privilege": [
      "DROP USER root@localhost",
      "ALTER USER root@localhost ACCOUNT LOCK",
      "REVOKE ALL PRIVILEGES, GRANT OPTION FROM root@localhost",
      "REVOKE GRANT OPTION ON *.* FROM root@localhost",
      "RENAME USER root@localhost TO root@'db.example.com'",
    ],
    "INSERT, SHUTDOWN": ["REVOKE INSERT, SHUTDOWN ON *.* FROM root@localhost"],
    SELECT: ["REVOKE SELECT ON shop.* FROM root@localhost"],
  };
  root.run("SET GLOBAL partial_revokes = ON");
  // No client comes from there.
  root.run("CREATE USER far@'db.example.com'");
  root.run("GRANT ALL ON *.* TO far@'db.example.com' WITH GRANT OPTION");
  for (const [what, statements] of Object.entries(refusals)) {
    const refusal = `1396: Nobody would be left who can sign in and grant ${what}`;
    for (const sql of statements) expect(root.error(sql), sql).toBe(refusal);
  }
  root.run("DROP USER far@'db.example.com'");
  root.run("SET GLOBAL partial_revokes = DEFAULT");
  root.run("CREATE ROLE manager");
  root.run("GRANT ALL ON *.* TO manager WITH GRANT OPTION");
  root.run("CREATE USER chief");
  root.run("GRANT manager TO chief");
  root.run("ALTER USER root@localhost ACCOUNT LOCK");
  // Clients would get this one instead.
  for (const sql of ["CREATE USER chief@localhost", "DROP ROLE manager"]) {
    expect(root.error(sql), sql).toMatch(/^1396: Nobody/);
  }
  root.run("ALTER USER root@localhost ACCOUNT UNLOCK");
  root.run("DROP USER chief, manager");
});

it("allows what was granted and nothing else", () => {
  root.run("CREATE USER bob");
  root.run("GRANT SELECT, UPDATE (stock) ON shop.products TO bob");
  const bob = server.connect({ user: "bob", schema: "shop" });
  expect(bob.value("SELECT COUNT(*) FROM products")).toBe(40);
  expect(bob.error("SELECT * FROM orders")).toMatch(/^1142/);
  expect(bob.error("DELETE FROM products")).toMatch(/^1142/);
  expect(bob.error("CREATE TABLE t (a INT)")).toMatch(/^1142/);
  expect(bob.error("DROP DATABASE shop")).toMatch(/^1044/);
  expect(bob.error("GRANT ALL ON *.* TO bob")).toMatch(/^1227/);
  expect(bob.error("SELECT * FROM ostra.user")).toMatch(/^1142/);
  root.run("CREATE ROLE reader");
  root.run("GRANT SELECT ON shop.* TO reader");
  root.run("GRANT reader TO bob");
  root.run("SET DEFAULT ROLE ALL TO bob");
  expect(bob.value("SELECT COUNT(*) FROM orders")).toBe(3600);
  expect(bob.value("SELECT CURRENT_ROLE()")).toBe("`reader`@`%`");
  root.run("REVOKE SELECT ON shop.products FROM bob");
  root.run("REVOKE reader FROM bob");
  expect(bob.error("SELECT * FROM products")).toMatch(/^1142/);
});

it("takes the wildcards of a grant for one sign or for any number of them", () => {
  for (const name of ["lab_1", "labs_12", "lob_1"]) root.run(`CREATE SCHEMA ${name}`);
  root.run("CREATE USER pat");
  const pat = server.connect({ user: "pat", schema: "" });
  const seen = () => pat.rows("SHOW SCHEMAS LIKE 'l%'").flat();
  root.run("GRANT SELECT ON `l_b__`.* TO pat");
  expect(seen()).toEqual(["lab_1", "lob_1"]);
  root.run("GRANT SELECT ON `lab%`.* TO pat");
  expect(seen()).toEqual(["lab_1", "labs_12", "lob_1"]);
});

it("lets a session choose among its account's roles", () => {
  root.run("CREATE USER rob");
  root.run("CREATE ROLE looker, writer");
  root.run("GRANT SELECT ON shop.orders TO looker");
  root.run("GRANT SELECT, UPDATE ON shop.* TO writer");
  root.run("GRANT looker, writer TO rob");
  const rob = server.connect({ user: "rob", schema: "" });
  const update = "UPDATE shop.orders SET note = 'seen' WHERE id = 10001";
  const state = () => [
    rob.value("SELECT CURRENT_ROLE()"),
    rob.error("SELECT 1 FROM shop.orders LIMIT 1"),
    rob.error(update),
  ];
  const denied = expect.stringMatching(/^1142/);
  expect(state()).toEqual(["NONE", denied, denied]);
  rob.run("SET ROLE looker");
  expect(state()).toEqual(["`looker`@`%`", "no error", denied]);
  rob.run("SET ROLE ALL EXCEPT looker");
  expect(state()).toEqual(["`writer`@`%`", "no error", "no error"]);
  expect(rob.rows("SHOW GRANTS").flat()).toEqual([
    "GRANT USAGE ON *.* TO `rob`@`%`",
    "GRANT SELECT, UPDATE ON `shop`.* TO `rob`@`%`",
    "GRANT `looker`@`%`,`writer`@`%` TO `rob`@`%`",
  ]);
  expect(rob.error("SET ROLE reader")).toMatch(/^3530/);
  root.run("REVOKE writer FROM rob");
  expect(state()).toEqual(["NONE", denied, denied]);
  rob.run("SET DEFAULT ROLE looker TO rob");
  rob.run("SET ROLE DEFAULT");
  expect(state()).toEqual(["`looker`@`%`", "no error", denied]);
  expect(root.rows("SHOW GRANTS FOR rob USING looker").flat()).toContain(
    "GRANT SELECT ON `shop`.`orders` TO `rob`@`%`",
  );
});

it("opens the granted columns of a table, and no others", () => {
  root.run("CREATE USER col");
  root.run("GRANT SELECT (id, name), UPDATE (stock) ON shop.products TO col");
  const col = server.connect({ user: "col", schema: "shop" });
  const refused = (column: string, privilege = "SELECT") =>
    `1143: ${privilege} command denied to user 'col'@'%' for column '${column}' in table 'products'`;
  expect(
    col.rows("SELECT COLUMN_NAME, PRIVILEGE_TYPE FROM information_schema.COLUMN_PRIVILEGES"),
  ).toEqual([
    ["id", "SELECT"],
    ["name", "SELECT"],
    ["stock", "UPDATE"],
  ]);
  expect(col.rows("SELECT 1 FROM information_schema.TABLE_PRIVILEGES")).toEqual([]);
  expect(col.rows("SELECT p.name FROM products p WHERE p.id = 1")).toEqual([["Bread knife"]]);
  expect(col.value("SELECT COUNT(*) FROM products")).toBe(40);
  expect(col.run("UPDATE products SET stock = 5 WHERE id = 1")).toBe(1);
  expect([
    col.error("SELECT price FROM products"),
    col.error("SELECT id FROM products WHERE price > 5"),
    col.error("SELECT x.id FROM (SELECT id, price FROM products) AS x"),
    col.error("UPDATE products SET price = 0 WHERE id = 1"),
    col.error("UPDATE products SET stock = stock + 1 WHERE id = 1"),
  ]).toEqual([
    refused("price"),
    refused("price"),
    refused("price"),
    refused("price", "UPDATE"),
    refused("stock"),
  ]);
  expect(col.error("SELECT * FROM products")).toMatch(/^1142/);
  expect(col.error("DELETE FROM products")).toMatch(/^1142/);
  expect(col.rows("SHOW COLUMNS FROM products").map(([name]) => name)).toEqual([
    "id",
    "name",
    "stock",
  ]);
  const { catalog } = col.session;
  expect(catalog.tableObjects("shop", "products", "Column")).toEqual(["id", "name", "stock"]);
});

it("names only what the account may see", () => {
  root.run("CREATE DATABASE hidden");
  root.run("CREATE USER few");
  root.run("GRANT SELECT ON shop.orders TO few");
  const few = server.connect({ user: "few", schema: "shop" });
  const { catalog } = few.session;
  expect(few.rows("SHOW TABLES")).toEqual([["orders"]]);
  expect(few.rows("SHOW DATABASES LIKE 'h%'")).toEqual([]);
  expect([
    catalog.catalogObjects("Schema").includes("hidden"),
    catalog.catalogObjects("User"),
    catalog.schemaObjects("shop", "Table"),
    catalog.schemaObjects("shop", "View"),
    catalog.schemaObjects("shop", "Routine"),
    catalog.schemaObjects("shop", "Trigger"),
  ]).toEqual([false, ["few@%"], ["orders"], [], [], []]);
  expect(few.error("SHOW CREATE TABLE products")).toMatch(/^1142/);
  expect(few.error("SELECT * FROM ostra.role_edges")).toMatch(/^1142/);
  root.run("GRANT SELECT ON shop.products TO few");
  expect(few.rows("SHOW TABLES")).toEqual([["orders"], ["products"]]);
});

it("lends a view's and a procedure's rights to their users, but nobody takes another's", () => {
  root.run("CREATE VIEW shop.names AS SELECT name FROM products");
  root.run("CREATE PROCEDURE shop.count_orders() SELECT COUNT(*) FROM orders");
  root.run("CREATE USER guest");
  root.run("GRANT SELECT, CREATE VIEW ON shop.names TO guest");
  root.run("GRANT EXECUTE ON PROCEDURE shop.count_orders TO guest");
  const guest = server.connect({ user: "guest", schema: "shop" });
  expect(guest.value("SELECT COUNT(*) FROM names")).toBe(40);
  expect(guest.value("CALL count_orders()")).toBe(3600);
  expect(guest.error("SELECT COUNT(*) FROM products")).toMatch(/^1142/);
  root.run("GRANT CREATE VIEW, SELECT, DROP ON shop.* TO guest");
  guest.run("CREATE VIEW own AS SELECT email FROM customers");
  root.run("REVOKE SELECT ON shop.* FROM guest");
  root.run("GRANT SELECT ON shop.own TO guest");
  expect(guest.error("SELECT * FROM own")).toMatch(/^1142/);
  expect(guest.error("CREATE DEFINER = root@localhost VIEW taken AS SELECT 1")).toMatch(/^1227/);
});

it("tells the statements that would make an account again", () => {
  root.run(
    "CREATE USER 'eve'@'%' IDENTIFIED WITH caching_sha2_password BY 'x' REQUIRE SSL WITH MAX_QUERIES_PER_HOUR 5 " +
      "PASSWORD EXPIRE INTERVAL 90 DAY FAILED_LOGIN_ATTEMPTS 3 PASSWORD_LOCK_TIME 2 COMMENT 'it''s \"her\"'",
  );
  root.run("GRANT ALL ON shop.* TO eve WITH GRANT OPTION");
  root.run("GRANT EXECUTE ON PROCEDURE shop.customer_report TO eve");
  root.run("CREATE TABLE `it``s` (`of us` INT)");
  root.run("GRANT SELECT (`of us`) ON `it``s` TO eve");
  const create = String(root.value("SHOW CREATE USER 'eve'@'%'"));
  expect(create).toMatch(
    /^CREATE USER `eve`@`%` IDENTIFIED WITH 'caching_sha2_password' AS '\$A\$.*' REQUIRE SSL WITH MAX_QUERIES_PER_HOUR 5 PASSWORD EXPIRE INTERVAL 90 DAY/,
  );
  expect(root.rows("SHOW GRANTS FOR 'eve'@'%'").flat()).toEqual([
    "GRANT USAGE ON *.* TO `eve`@`%`",
    "GRANT ALL PRIVILEGES ON `shop`.* TO `eve`@`%` WITH GRANT OPTION",
    "GRANT EXECUTE ON PROCEDURE `shop`.`customer_report` TO `eve`@`%`",
    "GRANT SELECT (`of us`) ON `shop`.`it``s` TO `eve`@`%`",
  ]);
  root.run("DROP USER eve");
  root.run(create);
  expect(root.value("SHOW CREATE USER 'eve'@'%'")).toBe(create);
  expect(server.connect({ user: "eve", schema: "" }, "x").value("SELECT CURRENT_USER()")).toBe(
    "eve@%",
  );
});

it("changes all accounts that a statement names, or none", () => {
  root.run("CREATE USER one, two COMMENT 'new'");
  expect(root.error("DROP USER one, nobody")).toMatch(/^1396/);
  expect(root.error("GRANT SELECT ON shop.* TO one, nobody")).toMatch(/^1396/);
  expect(root.error("RENAME USER one TO three, nobody TO four")).toMatch(/^1396/);
  expect(root.error(`RENAME USER one TO '${"u".repeat(65)}'`)).toMatch(/^1470/);
  expect(root.error(`CREATE USER u@'${"h".repeat(256)}'`)).toMatch(/^1470/);
  expect(root.rows("SHOW GRANTS FOR one")).toHaveLength(1);
  root.run("REVOKE IF EXISTS SELECT ON shop.* FROM one, nobody IGNORE UNKNOWN USER");
  // What is not named stays.
  root.run(`ALTER USER one, two ATTRIBUTE '{"floor": 1}'`);
  root.run(`ALTER USER two ATTRIBUTE '{"comment": null}'`);
  const sql =
    "SELECT ATTRIBUTE FROM information_schema.USER_ATTRIBUTES WHERE USER IN ('one', 'two')";
  expect(root.rows(sql)).toEqual([['{"floor": 1, "comment": "new"}'], ['{"floor": 1}']]);
});

it("answers a password that it has chosen itself", () => {
  const [set] = root.sets("CREATE USER tom IDENTIFIED BY RANDOM PASSWORD");
  expect(set.columns[2]).toBe("generated password");
  expect(
    server.connect({ user: "tom", schema: "" }, String(set.rows[0][2])).value("SELECT 1"),
  ).toBe(1);
});

it("keeps accounts within their limits, save those that manage connections", () => {
  root.run("CREATE USER lim WITH MAX_USER_CONNECTIONS 1 MAX_QUERIES_PER_HOUR 2");
  const lim = server.connect({ user: "lim", schema: "" });
  expect(codeOf(() => server.connect({ user: "lim", schema: "" }))).toBe(1226);
  lim.run("DO 1");
  lim.run("DO 1");
  expect(lim.error("DO 1")).toBe(
    "1226: User 'lim' has exceeded the 'max_questions' resource (current value: 2)",
  );
  // A clock that was a year ahead, and is right again, shuts nobody out for that year.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() - 365 * 86_400_000 });
  expect(lim.error("DO 1")).toMatch(/^1226/);
  vi.setSystemTime(Date.now() + 3_600_000);
  expect(lim.error("DO 1")).toBe("no error");
  vi.useRealTimers();
  root.run("SET GLOBAL max_connections = 1");
  expect(codeOf(() => server.connect({ user: "bob", schema: "" }))).toBe(1040);
  server.connect();
  root.run("SET GLOBAL max_connections = DEFAULT");
});

it("refuses expired passwords until there is a new one, and those used before", () => {
  root.run("CREATE USER old IDENTIFIED BY 'one' PASSWORD HISTORY 2 PASSWORD EXPIRE");
  const old = { user: "old", schema: "" };
  expect(codeOf(() => server.connect(old, "one"))).toBe(1862);
  expect(codeOf(() => server.connect(old, "one", "one"))).toBe(3638);
  server.connect(old, "one", "two");
  const client = server.connect(old, "two");
  root.run("SET GLOBAL password_require_current = ON");
  expect(client.error("SET PASSWORD = 'three'")).toMatch(/^3892/);
  expect(client.error("ALTER USER USER() IDENTIFIED BY 'one' REPLACE 'two'")).toMatch(/^3638/);
  client.run("ALTER USER USER() IDENTIFIED BY 'three' REPLACE 'two'");
  root.run("SET GLOBAL password_require_current = DEFAULT");
  root.run("ALTER USER old IDENTIFIED BY 'one'");
});
