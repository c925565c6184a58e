import { afterAll, describe, expect, it } from "vitest";
import { TestServer } from "../testing/test-server";

const server = new TestServer();
const client = server.connect();
afterAll(() => server.stop());

/** Makes tables and triggers, each statement by itself. */
const make = (...statements: string[]) => {
  for (const sql of statements) client.run(sql);
};

it("takes each row through all steps in their order", () => {
  make(
    "CREATE TABLE counter (n INT)",
    "INSERT INTO counter VALUES (100)",
    "CREATE TABLE bills (id INT PRIMARY KEY, n INT, first INT, last INT)",
    `CREATE TRIGGER numbering BEFORE INSERT ON bills FOR EACH ROW BEGIN
      SET NEW.first = (SELECT n FROM counter);
      UPDATE counter SET n = LAST_INSERT_ID(n + 1);
      SET NEW.n = LAST_INSERT_ID(), NEW.last = NEW.n;
      INSERT INTO counter VALUES (NEW.last);
      DELETE FROM counter LIMIT 1;
      SET NEW.n = NEW.n * 2;
    END`,
    "INSERT INTO bills (id) VALUES (5), (3)",
  );
  expect(client.rows("SELECT * FROM bills ORDER BY id")).toEqual([
    [3, 204, 101, 102],
    [5, 202, 100, 101],
  ]);
  expect(client.value("SELECT LAST_INSERT_ID()")).toBe(0);
});

it("runs triggers in the order that is asked for", () => {
  const trigger = (letter: string, place = "") =>
    client.run(`CREATE TRIGGER ${letter} BEFORE INSERT ON letters FOR EACH ROW ${place}
      SET NEW.all_of_them = CONCAT(NEW.all_of_them, '${letter}')`);
  client.run("CREATE TABLE letters (all_of_them VARCHAR(9))");
  trigger("c");
  trigger("d");
  trigger("a", "PRECEDES c");
  trigger("b", "FOLLOWS A");
  client.run("INSERT INTO letters VALUES ('')");
  expect(client.value("SELECT * FROM letters")).toBe("abcd");
  expect(() => trigger("e", "FOLLOWS nobody")).toThrow("'nobody'");
});

it.each(["LAST_INSERT_ID()", "(SELECT n FROM latest)", "latest_one()"])(
  "sets a column by what a step before has counted: %s",
  (value) => {
    make(
      "CREATE TABLE numbers (n INT)",
      "INSERT INTO numbers VALUES (7)",
      "CREATE OR REPLACE VIEW latest AS SELECT n FROM numbers",
      "CREATE FUNCTION latest_one() RETURNS INT RETURN (SELECT n FROM latest)",
      "CREATE TABLE numbered (id INT PRIMARY KEY, n INT)",
      `CREATE TRIGGER numbering_them BEFORE INSERT ON numbered FOR EACH ROW BEGIN
        UPDATE numbers SET n = LAST_INSERT_ID(n + 1); SET NEW.n = ${value}; END`,
      "INSERT INTO numbered (id) VALUES (1), (2)",
    );
    expect(client.rows("SELECT n FROM numbered")).toEqual([[8], [9]]);
    make("DROP TABLE numbered, numbers", "DROP FUNCTION latest_one");
  },
);

it("refuses a row whatever is set behind the check", () => {
  make(
    "CREATE TABLE goods (id INT PRIMARY KEY, price INT, note VARCHAR(9))",
    "INSERT INTO goods VALUES (1, 5, '')",
    `CREATE TRIGGER checked BEFORE UPDATE ON goods FOR EACH ROW BEGIN
      IF NEW.price < 0 THEN SIGNAL SQLSTATE '45000' SET MESSAGE_TEXT = 'Negative'; END IF;
      IF NEW.price > 10 THEN SET NEW.note = 'dear'; ELSE SET NEW.note = 'cheap'; END IF;
    END`,
  );
  expect(client.error("UPDATE goods SET price = -1")).toBe("1644: Negative");
  client.run("UPDATE goods SET price = 11");
  expect(client.rows("SELECT price, note FROM goods")).toEqual([[11, "dear"]]);
});

it("declares, loops, calls and handles errors like any other program", () => {
  make(
    "CREATE TABLE stock (id INT PRIMARY KEY, n INT, price DECIMAL(8,2))",
    "INSERT INTO stock VALUES (1, 5, 2.50)",
    "CREATE TABLE items (id INT PRIMARY KEY, stock INT, n INT, total DECIMAL(8,2), stars VARCHAR(9))",
    "CREATE TABLE taken (item INT PRIMARY KEY)",
    "CREATE PROCEDURE price_of(wanted INT, OUT price DECIMAL(8,2)) SELECT s.price INTO price FROM stock s WHERE id = wanted",
    `CREATE TRIGGER pricing BEFORE INSERT ON items FOR EACH ROW BEGIN
      DECLARE had INT; DECLARE told VARCHAR(50); DECLARE i INT DEFAULT 0;
      DECLARE CONTINUE HANDLER FOR 1062 SET NEW.stars = CONCAT(NEW.stars, '!');
      SELECT n INTO had FROM stock WHERE id = NEW.stock;
      IF had < NEW.n THEN
        CALL price_of(NEW.stock, NEW.total);
        SET told = CONCAT('Only ', had, ' at ', NEW.total);
        SIGNAL SQLSTATE '45000' SET MESSAGE_TEXT = told;
      END IF;
      CALL price_of(NEW.stock, NEW.total);
      SET NEW.total = NEW.total * NEW.n, NEW.stars = '';
      WHILE i < NEW.n DO SET i = i + 1, NEW.stars = CONCAT(NEW.stars, '*'); END WHILE;
      INSERT INTO taken VALUES (NEW.stock);
    END`,
  );
  client.run("INSERT INTO items (id, stock, n) VALUES (1, 1, 2), (2, 1, 3)");
  expect(client.error("INSERT INTO items (id, stock, n) VALUES (3, 1, 6)")).toBe(
    "1644: Only 5 at 2.50",
  );
  expect(client.rows("SELECT total, stars FROM items")).toEqual([
    ["5.00", "**"],
    ["7.50", "***!"],
  ]);
});

it("keeps out of what foreign keys take along", () => {
  make(
    "CREATE TABLE readers (comments INT)",
    "INSERT INTO readers VALUES (0)",
    "CREATE TABLE posts (id INT PRIMARY KEY)",
    `CREATE TABLE comments (id INT PRIMARY KEY, post INT, answers INT,
      FOREIGN KEY (post) REFERENCES posts (id) ON DELETE CASCADE,
      FOREIGN KEY (answers) REFERENCES comments (id) ON DELETE CASCADE)`,
    "CREATE TRIGGER fewer AFTER DELETE ON comments FOR EACH ROW UPDATE readers SET comments = comments - 1",
    "CREATE TRIGGER namesake BEFORE INSERT ON posts FOR EACH ROW SET @comments = (SELECT COUNT(*) FROM comments)",
    "INSERT INTO posts VALUES (1), (2)",
    "INSERT INTO comments VALUES (1, 1, NULL), (2, 1, NULL), (3, 2, NULL), (4, 2, 3)",
    "DELETE FROM posts WHERE id = 1",
    "DELETE FROM comments",
  );
  expect(client.value("SELECT comments FROM readers")).toBe(-1);
});

it("changes joined tables while joined tables change", () => {
  make(
    "CREATE TABLE sendings (id INT PRIMARY KEY, n INT)",
    "CREATE TABLE parcels (id INT PRIMARY KEY, n INT)",
    "INSERT INTO sendings VALUES (1, 1), (2, 2)",
    "INSERT INTO parcels VALUES (1, 0), (2, 0)",
    `CREATE TRIGGER sent AFTER UPDATE ON sendings FOR EACH ROW
      UPDATE parcels p JOIN sendings o USING (id) SET p.n = o.n WHERE o.id = NEW.id`,
    "UPDATE sendings JOIN (SELECT 5 AS more) one SET n = n + more",
  );
  expect(client.rows("SELECT n FROM parcels").flat()).toEqual([6, 7]);
});

it("uses functions, views and settings as they are now", () => {
  make("CREATE TABLE sales (v DECIMAL(8,2))", "CREATE TABLE taxes (v DECIMAL(8,2), w INT, z TEXT)");
  const define = (rate: number) => {
    client.run("DROP FUNCTION IF EXISTS tax");
    client.run(`CREATE FUNCTION tax(v DECIMAL(8,2)) RETURNS DECIMAL(8,2) RETURN v * ${rate}`);
    client.run(`CREATE OR REPLACE VIEW rate AS SELECT ${rate * 100} AS w`);
  };
  define(0.16);
  client.run(`CREATE TRIGGER taxed AFTER INSERT ON sales FOR EACH ROW
    INSERT INTO taxes SELECT tax(NEW.v), w, CONCAT(@@time_zone, @v) FROM rate`);
  make("SET @v = 1", "INSERT INTO sales VALUES (50)");
  define(0.19);
  make("SET @v = 'x', time_zone = '+01:00'", "INSERT INTO sales VALUES (100)");
  make("SET time_zone = DEFAULT");
  expect(client.rows("SELECT * FROM taxes")).toEqual([
    ["8.00", 16, "SYSTEM1"],
    ["19.00", 19, "+01:00x"],
  ]);
});

it("tells a program's handler what has been signalled", () => {
  make(
    "CREATE TABLE positive (n INT)",
    `CREATE TRIGGER only_positive BEFORE INSERT ON positive FOR EACH ROW BEGIN
      SET @m = CONCAT('Bad: ', NEW.n);
      IF NEW.n < 0 THEN SIGNAL SQLSTATE '45001' SET MESSAGE_TEXT = @m; END IF;
    END`,
    `CREATE PROCEDURE add_one(price DECIMAL(8,2)) BEGIN
      DECLARE EXIT HANDLER FOR SQLSTATE '45001' SELECT CONCAT('Refused at ', price, ' ', @m);
      INSERT INTO positive VALUES (-price);
    END`,
  );
  expect(client.value("CALL add_one(2.5)")).toBe("Refused at 2.50 Bad: -3");
});

it("ends no loop around it by what it has not found", () => {
  make(
    "CREATE TABLE prices (product INT, price INT)",
    "CREATE TABLE sold (product INT, price INT)",
    `CREATE TRIGGER looking BEFORE INSERT ON sold FOR EACH ROW BEGIN
      DECLARE found INT;
      SELECT price INTO found FROM prices WHERE product = NEW.product;
      SET NEW.price = COALESCE(found, 9);
    END`,
    `CREATE PROCEDURE sell() BEGIN
      DECLARE one INT;
      DECLARE isOver INT DEFAULT 0;
      DECLARE each_one CURSOR FOR SELECT id FROM products WHERE id < 4 ORDER BY id;
      DECLARE CONTINUE HANDLER FOR NOT FOUND SET isOver = 1;
      OPEN each_one;
      FETCH each_one INTO one;
      WHILE NOT isOver DO
        INSERT INTO sold (product) VALUES (one);
        FETCH each_one INTO one;
      END WHILE;
    END`,
  );
  client.run("CALL sell()");
  expect(client.value("SELECT SUM(price) FROM sold")).toBe("27");
});

it("hears of what it has not found, however often its statement has warned before", () => {
  make(
    "CREATE TABLE heard (id INT PRIMARY KEY, n INT)",
    `CREATE TRIGGER hearing BEFORE INSERT ON heard FOR EACH ROW BEGIN
      DECLARE CONTINUE HANDLER FOR NOT FOUND SET NEW.n = 7;
      SELECT id INTO @found FROM products WHERE id = -NEW.id;
    END`,
  );
  client.run("SET max_error_count = 1");
  client.run("INSERT IGNORE INTO heard (id) VALUES (1), (1), (2)");
  client.run("SET max_error_count = DEFAULT");
  expect(client.rows("SELECT n FROM heard").flat()).toEqual([7, 7]);
});

it("leaves what it has written elsewhere for a row that is left out", () => {
  make(
    "CREATE TABLE seen (id INT)",
    "CREATE TABLE single (id INT PRIMARY KEY)",
    "CREATE TRIGGER seeing BEFORE INSERT ON single FOR EACH ROW INSERT INTO seen VALUES (NEW.id)",
    "CREATE TRIGGER adding AFTER INSERT ON single FOR EACH ROW INSERT INTO seen VALUES (NEW.id * 10)",
  );
  expect(client.run("INSERT IGNORE INTO single VALUES (1), (1), (2)")).toBe(2);
  expect(client.rows("SELECT id FROM seen").flat()).toEqual([1, 10, 1, 2, 20]);
});

it("fits what it sets into the column where IGNORE asks for it", () => {
  make(
    "CREATE TABLE small (`a.n` TINYINT)",
    "CREATE TRIGGER growing BEFORE INSERT ON small FOR EACH ROW SET NEW.`a.n` = NEW.`a.n` * 100",
  );
  expect(client.error("INSERT INTO small VALUES (2)")).toMatch(/^1264/);
  client.run("INSERT IGNORE INTO small VALUES (2)");
  expect(client.rows("SHOW WARNINGS").map(([, code]) => code)).toEqual([1264]);
  expect(client.value("SELECT * FROM small")).toBe(127);
});

it("knows a number that is still to be given as 0, and worked out values once it is stored", () => {
  make(
    "CREATE TABLE made (id INT AUTO_INCREMENT PRIMARY KEY, n INT, twice INT AS (n * 2))",
    "CREATE TABLE told (id INT, twice INT)",
    "CREATE TRIGGER before_it BEFORE INSERT ON made FOR EACH ROW INSERT INTO told VALUES (NEW.id, 0)",
    "CREATE TRIGGER after_it AFTER INSERT ON made FOR EACH ROW INSERT INTO told VALUES (NEW.id, NEW.twice)",
    "INSERT INTO made (n) VALUES (4)",
  );
  expect(client.rows("SELECT * FROM told")).toEqual([
    [0, 0],
    [1, 8],
  ]);
});

it.each([true, false])(
  "leaves numbers free that the same statement gives by an update, passing triggers: %s",
  (passes) => {
    make(
      "DROP TABLE IF EXISTS moved",
      "CREATE TABLE moved (id INT AUTO_INCREMENT PRIMARY KEY, n INT UNIQUE)",
      ...(passes ? ["CREATE TRIGGER moving AFTER INSERT ON moved FOR EACH ROW DO 1"] : []),
      "INSERT INTO moved VALUES (1, 1), (2, 2)",
      "INSERT INTO moved (n) VALUES (1), (8), (2) ON DUPLICATE KEY UPDATE id = id + 5",
    );
    expect(client.rows("SELECT n, id FROM moved ORDER BY n")).toEqual([
      [1, 6],
      [2, 7],
      [8, 4],
    ]);
  },
);

describe("a table that is in use", () => {
  it("cannot be changed where the statement only reads it", () => {
    make(
      "CREATE TABLE source (n INT)",
      "INSERT INTO source VALUES (1)",
      "CREATE TABLE taken_over (n INT)",
      "CREATE TRIGGER emptying AFTER INSERT ON taken_over FOR EACH ROW DELETE FROM source",
    );
    expect(client.error("INSERT INTO taken_over SELECT n FROM source")).toMatch(/^1442/);
    client.run("INSERT INTO taken_over VALUES (1)");
    expect(client.value("SELECT COUNT(*) FROM source")).toBe(0);
  });

  it.each([
    ["at once", "UPDATE busy SET n = 0"],
    ["in a procedure", "CALL clear_busy()"],
    ["by another trigger", "INSERT INTO other VALUES (1)"],
  ])("cannot be changed %s", (_, step) => {
    make(
      "CREATE TABLE busy (n INT)",
      "CREATE TABLE other (n INT)",
      "CREATE PROCEDURE clear_busy() DELETE FROM busy",
      "CREATE TRIGGER back AFTER INSERT ON other FOR EACH ROW INSERT INTO busy VALUES (2)",
      `CREATE TRIGGER own AFTER INSERT ON busy FOR EACH ROW ${step}`,
    );
    expect(client.error("INSERT INTO busy VALUES (1)")).toMatch(/^1442: .*'busy'/);
    expect(client.value("SELECT COUNT(*) FROM busy")).toBe(0);
    make("DROP TABLE busy, other", "DROP PROCEDURE clear_busy");
  });
});

it.each([
  ["AFTER INSERT", "SET NEW.n = 1", /^1362/],
  ["AFTER INSERT", "GET DIAGNOSTICS NEW.n = ROW_COUNT", /^1362/],
  ["BEFORE UPDATE", "SET OLD.n = 1", /^1362/],
  ["BEFORE INSERT", "SET NEW.n = DEFAULT", /^1235/],
  ["BEFORE INSERT", "SET NEW.twice = 1", /^3105/],
  ["BEFORE DELETE", "SET @n = NEW.n", /^1363/],
  ["BEFORE INSERT", "SET NEW.nope = 1", /^1054/],
  ["BEFORE INSERT", "SELECT 1", /^1415/],
  ["BEFORE INSERT", "COMMIT", /^1422/],
])("refuses %s … %s when it is made", (moment, step, error) => {
  client.run("CREATE TABLE plain (n INT, twice INT AS (n * 2))");
  const answer = client.error(`CREATE TRIGGER wrong ${moment} ON plain FOR EACH ROW ${step}`);
  client.run("DROP TABLE plain");
  expect(answer).toMatch(error);
});
