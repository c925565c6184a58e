import { afterAll, beforeAll, expect, it } from "vitest";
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

it("allows what was granted and nothing else", () => {
  root.run("CREATE USER bob");
  root.run("GRANT SELECT, UPDATE (stock) ON shop.products TO bob");
  const bob = server.connect({ user: "bob", schema: "shop" });
  expect(bob.value("SELECT COUNT(*) FROM products")).toBe(40);
  expect(bob.error("SELECT * FROM orders")).toMatch(/^1142/);
  expect(bob.error("DELETE FROM products")).toMatch(/^1142/);
  expect(bob.error("CREATE TABLE t (a INT)")).toMatch(/^1142/);
  expect(bob.error("DROP DATABASE shop")).toMatch(/^1044/);
  expect(bob.error("GRANT ALL ON *.* TO bob")).toMatch(/^1044/);
  expect(bob.error("SELECT * FROM ostra.user")).toMatch(/^1142/);
  root.run("CREATE ROLE reader");
  root.run("GRANT SELECT ON shop.* TO reader");
  root.run("GRANT reader TO bob");
  root.run("SET DEFAULT ROLE ALL TO bob");
  expect(bob.value("SELECT COUNT(*) FROM orders")).toBe(3600);
  expect(bob.value("SELECT CURRENT_ROLE()")).toBe("`reader`@`%`");
  expect(bob.error("SET ROLE NONE")).toMatch(/^1235/);
  root.run("REVOKE SELECT ON shop.products FROM bob");
  root.run("REVOKE reader FROM bob");
  expect(bob.error("SELECT * FROM products")).toMatch(/^1142/);
});

it("tells the statements that would make an account again", () => {
  root.run(
    "CREATE USER 'eve'@'%' IDENTIFIED WITH caching_sha2_password BY 'x' REQUIRE SSL WITH MAX_QUERIES_PER_HOUR 5 " +
      "PASSWORD EXPIRE INTERVAL 90 DAY FAILED_LOGIN_ATTEMPTS 3 PASSWORD_LOCK_TIME 2 COMMENT 'it''s her'",
  );
  root.run("GRANT ALL ON shop.* TO eve WITH GRANT OPTION");
  root.run("GRANT EXECUTE ON PROCEDURE shop.customer_report TO eve");
  const create = String(root.value("SHOW CREATE USER 'eve'@'%'"));
  expect(create).toMatch(
    /^CREATE USER `eve`@`%` IDENTIFIED WITH 'caching_sha2_password' AS '\$A\$.*' REQUIRE SSL WITH MAX_QUERIES_PER_HOUR 5 PASSWORD EXPIRE INTERVAL 90 DAY/,
  );
  expect(root.rows("SHOW GRANTS FOR 'eve'@'%'").flat()).toEqual([
    "GRANT USAGE ON *.* TO `eve`@`%`",
    "GRANT ALL PRIVILEGES ON `shop`.* TO `eve`@`%` WITH GRANT OPTION",
    "GRANT EXECUTE ON PROCEDURE `shop`.`customer_report` TO `eve`@`%`",
  ]);
  root.run("DROP USER eve");
  root.run(create);
  expect(server.connect({ user: "eve" }, "x").value("SELECT CURRENT_USER()")).toBe("eve@%");
});

it("answers a password that it has chosen itself", () => {
  const [set] = root.sets("CREATE USER tom IDENTIFIED BY RANDOM PASSWORD");
  expect(set.columns[2]).toBe("generated password");
  expect(server.connect({ user: "tom" }, String(set.rows[0][2])).value("SELECT 1")).toBe(1);
});
