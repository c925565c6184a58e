import { afterAll, afterEach, beforeAll, expect, it } from "vitest";
import { type TestClient, TestServer } from "../testing/test-server";

const server = new TestServer();
let root: TestClient;

beforeAll(() => {
  root = server.connect();
});
afterEach(() => {
  root.run("DROP USER IF EXISTS ann, bob");
  root.run("DROP DATABASE IF EXISTS my_shop");
});
afterAll(() => server.stop());

const manager = () => root.session.accounts!;
const listed = (user: string) =>
  manager()
    .users()
    .find((one) => one.user === user)!;
const schema = (name: string) => ({ kind: "schema", schema: name });
const table = (object_name: string, column: string | null = null) => ({
  kind: column ? "column" : "table",
  schema: "shop",
  object_name,
  column,
});
const set = (user: string, target: object, ...privileges: string[]) =>
  manager().setObjectPrivileges(user, "%", target as never, privileges);

it("creates an account to sign in with, and changes only what is named", () => {
  const ann = { user: "ann", host: "%" };
  manager().create({ ...ann, auth_string: "one", comment: "hers", ssl_type: null });
  manager().update({ ...ann, max_questions: 5, auth_string: null, comment: null });
  expect(manager().user("ann", "%")).toMatchObject({
    ...{ comment: "hers", max_questions: 5, ssl_type: null, password_lifetime: null },
  });
  server.connect({ user: "ann", schema: "" }, "one");

  const { generated_password } = manager().update({ ...ann, random_password: true });
  expect(() => server.connect({ user: "ann", schema: "" }, "one")).toThrow("Access denied");
  const again = server.connect({ user: "ann", schema: "" }, String(generated_password));
  expect(() => again.session.accounts!.users()).toThrow("denied");
  expect(() => again.session.accounts!.create({ user: "b", host: "%" })).toThrow("denied");
  expect(() => manager().update({ user: "root", host: "localhost", account_locked: true })).toThrow(
    "cannot be locked",
  );
  expect(() => manager().remove("root", "localhost")).toThrow("cannot be deleted");
  expect(() => manager().setGlobalPrivileges("root", "localhost", ["SELECT"])).toThrow(
    "Nobody would be left",
  );
  expect(root.value("SHOW GRANTS")).toContain("INSERT");
});

it("hands what is noted about an account to another one, but for its comment", () => {
  root.run(`CREATE USER ann ATTRIBUTE '{"comment": "hers", "id": 9007199254740993}'`);
  const { attributes } = manager().user("ann", "%");
  manager().create({ user: "bob", host: "%", auth_string: "x", comment: null, attributes });
  expect(
    root.rows("SELECT ATTRIBUTE FROM information_schema.USER_ATTRIBUTES WHERE USER = 'bob'"),
  ).toEqual([['{"id": 9007199254740993}']]);
});

it("shuts an account after too many wrong passwords until it is unlocked", () => {
  const ann = { user: "ann", host: "%" };
  manager().create({ ...ann, auth_string: "x", failed_login_attempts: 2, password_lock_time: 1 });
  const signIn = (password: string) => () => server.connect({ user: "ann", schema: "" }, password);
  expect(signIn("no")).toThrow("using password");
  expect(signIn("no")).toThrow("using password");
  expect(signIn("x")).toThrow("blocked for 1 day(s) (1 day(s) remaining) due to 2");
  expect(listed("ann")).toMatchObject({ account_locked: false, temporarily_locked: true });
  manager().update({ ...ann, account_locked: false });
  signIn("x")();
});

it("gives and takes rights on a schema, a table and a column, as others feel at once", () => {
  root.run("CREATE DATABASE my_shop");
  root.run("CREATE DATABASE my2shop");
  manager().create({ user: "ann", host: "%", auth_string: "" });
  const ann = server.connect({ user: "ann", schema: "" });
  set("ann", schema("my_shop"), "SELECT", "CREATE");
  set("ann", table("products"), "SELECT", "GRANT OPTION");
  set("ann", table("orders", "id"), "SELECT");
  expect(ann.run("CREATE TABLE my_shop.t (a INT)")).toBe(0);
  expect(ann.error("CREATE TABLE my2shop.t (a INT)")).toMatch(/^1142/);
  expect(ann.value("SELECT COUNT(*) FROM shop.products")).toBe(40);
  expect(ann.value("SELECT COUNT(id) FROM shop.orders")).toBe(3600);
  expect(ann.error("SELECT * FROM shop.orders")).toMatch(/^1142/);
  expect(listed("ann")).toMatchObject({
    schema_privileges: { my_shop: ["SELECT", "CREATE"] },
    table_privileges: [
      { schema: "shop", table: "products", privileges: ["SELECT", "GRANT OPTION"] },
    ],
    column_privileges: [{ schema: "shop", table: "orders", column: "id", privileges: ["SELECT"] }],
  });
  // With the right to pass it on, she can give what she has and nothing else.
  manager().create({ user: "bob", host: "%", auth_string: "" });
  ann.run("GRANT SELECT ON shop.products TO bob");
  expect(ann.error("GRANT DELETE ON shop.products TO bob")).toMatch(/^1142/);

  set("ann", table("orders", "id"));
  set("ann", schema("my_shop"), "SELECT");
  expect(ann.error("SELECT id FROM shop.orders")).toMatch(/^1142/);
  expect(ann.error("DROP TABLE my_shop.t")).toMatch(/^1142/);
});

it("takes each column for itself, however it is written", () => {
  root.run("CREATE DATABASE my_shop");
  root.run("CREATE TABLE my_shop.t (a INT, b INT, `a, b` INT, `c)` INT)");
  root.run("CREATE USER ann");
  const column = (name: string) => ({ ...table("t", name), schema: "my_shop" });
  const held = () => {
    const all = listed("ann").column_privileges as { column: string; privileges: string[] }[];
    return all.map((one) => `${one.column}: ${one.privileges}`);
  };
  set("ann", column("a, b"), "SELECT");
  const ann = server.connect({ user: "ann", schema: "my_shop" });
  expect([ann.error("SELECT a FROM t"), ann.error("SELECT `a, b` FROM t")]).toEqual([
    expect.stringMatching(/^1143/),
    "no error",
  ]);
  root.run("GRANT SELECT (A, `c)`), UPDATE (b, a) ON MY_SHOP.T TO ann");
  expect(held()).toEqual(["a, b: SELECT", "a: SELECT,UPDATE", "c): SELECT", "b: UPDATE"]);
  root.run("REVOKE SELECT (a), UPDATE (B) ON my_shop.t FROM ann");
  set("ann", column("c)"));
  expect(held()).toEqual(["a, b: SELECT", "a: UPDATE"]);
  root.run("REVOKE SELECT ON my_shop.t FROM ann");
  expect(ann.error("SELECT `a, b` FROM t")).toMatch(/^1142/);
});

it("takes a grant written with a plain underscore for the schema that it names", () => {
  root.run("CREATE DATABASE my_shop");
  root.run("CREATE USER ann");
  root.run("GRANT SELECT, INSERT ON my_shop.* TO ann");
  set("ann", schema("my_shop"), "SELECT", "UPDATE");
  expect(listed("ann").schema_privileges).toEqual({ my_shop: ["SELECT", "UPDATE"] });
  expect(root.rows("SHOW GRANTS FOR ann").flat().slice(1)).toEqual([
    "GRANT SELECT ON `my_shop`.* TO `ann`@`%`",
    "GRANT UPDATE ON `my\\_shop`.* TO `ann`@`%`",
  ]);
});

it("revokes a global privilege for one schema, and gives it back", () => {
  root.run("SET GLOBAL partial_revokes = ON");
  manager().create({ user: "ann", host: "%", auth_string: "" });
  manager().setGlobalPrivileges("ann", "%", ["SELECT", "INSERT", "PROCESS"]);
  root.run("CREATE DATABASE other");
  root.run("CREATE TABLE other.t (a INT)");
  const ann = server.connect({ user: "ann", schema: "" });
  set("ann", table("products"), "SELECT");
  set("ann", schema("shop"), "INSERT", "UPDATE");
  expect(listed("ann")).toMatchObject({
    schema_privileges: { shop: ["UPDATE"] },
    partial_revokes: { shop: ["SELECT"] },
  });
  expect(ann.value("SELECT COUNT(*) FROM other.t")).toBe(0);
  expect(ann.error("SELECT * FROM shop.orders")).toMatch(/^1142/);
  expect(ann.value("SELECT COUNT(*) FROM shop.products")).toBe(40);
  expect(root.rows("SHOW GRANTS FOR ann").flat()).toContain(
    "REVOKE SELECT ON `shop`.* FROM `ann`@`%`",
  );
  root.run("CREATE USER heir");
  root.run("GRANT ann TO heir");
  expect(root.rows("SHOW GRANTS FOR heir USING ann").flat()).toContain(
    "REVOKE SELECT ON `shop`.* FROM `heir`@`%`",
  );
  root.run("GRANT SELECT ON shop.customers TO ann");
  root.run("REVOKE SELECT ON shop.customers FROM ann");
  expect(ann.error("SELECT * FROM shop.orders")).toMatch(/^1142/);
  root.run("GRANT SELECT ON shop.* TO ann");
  expect(ann.value("SELECT COUNT(*) FROM shop.orders")).toBe(3600);
  root.run("REVOKE INSERT ON shop.* FROM ann");
  expect(listed("ann").partial_revokes).toEqual({ shop: ["INSERT"] });
  // Held everywhere, it may be missing from a table's list; held nowhere else, it may not.
  set("ann", table("products"));
  expect(listed("ann").table_privileges).toMatchObject([{ privileges: ["SELECT"] }]);
  manager().setGlobalPrivileges("ann", "%", ["INSERT"]);
  set("ann", table("products"));
  expect(listed("ann").table_privileges).toEqual([]);
});

it("leaves the right to pass rights on where it was, and takes it for one schema", () => {
  root.run("CREATE DATABASE my_shop");
  root.run("CREATE TABLE my_shop.t (a INT)");
  root.run("CREATE USER ann, bob");
  root.run("GRANT SELECT ON *.* TO ann WITH GRANT OPTION");
  set("ann", schema("my_shop"), "INSERT", "SELECT", "GRANT OPTION");
  expect(listed("ann").schema_privileges).toEqual({ my_shop: ["INSERT"] });

  root.run("SET GLOBAL partial_revokes = ON");
  set("ann", schema("my_shop"), "INSERT", "SELECT");
  root.run("SET GLOBAL partial_revokes = DEFAULT");
  expect(listed("ann").partial_revokes).toEqual({ my_shop: ["GRANT OPTION"] });
  const ann = server.connect({ user: "ann", schema: "" });
  expect([
    ann.error("GRANT SELECT ON my_shop.t TO bob"),
    ann.error("GRANT SELECT ON shop.products TO bob"),
  ]).toEqual([expect.stringMatching(/^1142/), "no error"]);
});

it("stores no number that an account's rules don't know", () => {
  const ann = { user: "ann", host: "%" };
  manager().create({ ...ann, auth_string: "", failed_login_attempts: 2, password_lock_time: -1 });
  const tries = [
    { password_reuse_history: -3 },
    { password_lifetime: 1.5 },
    { password_lifetime: 1e9 },
    { max_questions: -1 },
  ];
  for (const one of tries) {
    expect(() => manager().update({ ...ann, ...one })).toThrow(/^Incorrect [A-Z_]+ value/);
  }
  const create = String(root.value("SHOW CREATE USER ann"));
  root.run("DROP USER ann");
  root.run(create);
  expect(manager().user("ann", "%")).toMatchObject({ password_lock_time: -1 });
});

it("grants roles by their whole names, with those that work from the start", () => {
  root.run("CREATE ROLE reader, 'a@b'@'c'");
  root.run("GRANT SELECT ON shop.* TO reader");
  manager().create({ user: "ann", host: "%", auth_string: "" });
  const ann = server.connect({ user: "ann", schema: "" });
  manager().setRoles("ann", "%", ["reader@%", "a@b@c"], []);
  expect(ann.error("SELECT * FROM shop.orders")).toMatch(/^1142/);
  manager().setRoles("ann", "%", ["reader@%", "a@b@c"], ["reader@%"]);
  expect(ann.value("SELECT COUNT(*) FROM shop.orders")).toBe(3600);
  expect(listed("reader")).toMatchObject({ is_role: true, password_expired: false });
  expect(() => manager().setRoles("ann", "%", ["Reader@%"], [])).toThrow("failed for");
  root.run("RENAME USER reader TO viewer");
  expect(listed("ann").roles).toEqual(["viewer@%", "a@b@c"]);
  expect(ann.value("SELECT COUNT(*) FROM shop.orders")).toBe(3600);
});

it("deletes no account with whose rights views and programs run for others", () => {
  manager().create({ user: "ann", host: "%", auth_string: "" });
  root.run("CREATE DATABASE my_shop");
  root.run("CREATE DEFINER = ann SQL SECURITY INVOKER VIEW my_shop.anybodys AS SELECT 1");
  root.run("CREATE DEFINER = ann VIEW my_shop.hers AS SELECT 1");
  root.run("CREATE DEFINER = ann PROCEDURE my_shop.work() DO 1");
  expect(() => manager().remove("ann", "%")).toThrow("definer of my_shop.hers and 1 more");
  root.run("DROP PROCEDURE my_shop.work");
  root.run("DROP VIEW my_shop.hers");
  manager().remove("ann", "%");
  expect(listed("ann")).toBeUndefined();
});
