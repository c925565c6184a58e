import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { type TestClient, TestServer } from "../testing/test-server";

const server = new TestServer();
let client: TestClient;

beforeAll(() => {
  client = server.connect();
});
afterAll(() => server.stop());

/** Makes a procedure of the body, calls it and answers its result sets. */
function call(body: string, parameters = "", args = ""): unknown[][][] {
  client.run("DROP PROCEDURE IF EXISTS p");
  client.run(`CREATE PROCEDURE p(${parameters}) ${body}`);
  return client.sets(`CALL p(${args})`).map(({ rows }) => rows);
}

describe("a procedure", () => {
  it("gives several result sets", () => {
    const sets = client.sets("CALL customer_report(1)");
    expect(sets.map(({ columns }) => columns[1])).toEqual(["first_name", "ordered_at"]);
  });

  it("runs however often another one was called whose definer has gone", () => {
    client.run("CREATE DEFINER = gone@localhost PROCEDURE lost() SELECT 1");
    const errors = Array.from({ length: 61 }, () => client.error("CALL lost()"));
    expect(new Set(errors)).toEqual(new Set([expect.stringMatching(/^1449: /)]));
    expect(call("SELECT 1")).toEqual([[[1]]]);
  });

  it("hands parameters in and out", () => {
    call(
      "SET b = a * 2, c = CONCAT(c, '!')",
      "IN a INT, OUT b INT, INOUT c VARCHAR(10)",
      "21, @b, @c",
    );
    client.run("SET @c = 'hey'");
    client.run("CALL p(4, @b, @c)");
    expect(client.rows("SELECT @b, @c")).toEqual([[8, "hey!"]]);
    expect(client.error("CALL p(1, 2, @c)")).toMatch(/^1414/);
    const unknown = "CREATE PROCEDURE q() GET DIAGNOSTICS CONDITION 1 @n = ERROR_NUMBER";
    expect(client.error(unknown)).toMatch(/^1064/);
    expect(client.error("CALL p(1)")).toBe(
      "1318: Incorrect number of arguments for PROCEDURE shop.p; expected 3, got 1",
    );
  });

  it.each([
    [
      "loops and branches",
      `BEGIN
        DECLARE i, total INT DEFAULT 0;
        counting: LOOP
          SET i = i + 1;
          IF i > 10 THEN LEAVE counting; ELSEIF i % 2 = 0 THEN ITERATE counting; END IF;
          SET total = total + i;
        END LOOP counting;
        WHILE i > 0 DO SET i = i - 4; END WHILE;
        REPEAT SET i = i + 1; UNTIL i >= 3 END REPEAT;
        CASE total WHEN 25 THEN SELECT total, i; ELSE SELECT 'wrong'; END CASE;
      END`,
      [[[25, 3]]],
    ],
    [
      "a loop that begins anew before it comes to its end",
      `BEGIN
        DECLARE i INT DEFAULT 0;
        again: REPEAT
          SET i = i + 1;
          IF i = 3 THEN ITERATE again; END IF;
        UNTIL i >= 3 END REPEAT;
        SELECT i;
      END`,
      [[[4]]],
    ],
    [
      "a cursor and a handler for its end",
      `BEGIN
        DECLARE done INT DEFAULT FALSE;
        DECLARE name VARCHAR(80);
        DECLARE names TEXT DEFAULT '';
        DECLARE list CURSOR FOR SELECT p.name FROM products p WHERE p.id < 4 ORDER BY p.id;
        DECLARE CONTINUE HANDLER FOR NOT FOUND SET done = TRUE;
        OPEN list;
        reading: LOOP
          FETCH list INTO name;
          IF done THEN LEAVE reading; END IF;
          SET names = CONCAT(names, name, ';');
        END LOOP;
        CLOSE list;
        SELECT names;
      END`,
      [[["Bread knife;Cast iron pan;Chopping board;"]]],
    ],
    [
      "the handler that names an error most closely",
      `BEGIN
        DECLARE EXIT HANDLER FOR SQLEXCEPTION SELECT 'any';
        DECLARE EXIT HANDLER FOR SQLSTATE '42S02' SELECT 'state';
        DECLARE EXIT HANDLER FOR 1146 SELECT 'number';
        SELECT * FROM missing;
      END`,
      [[["number"]]],
    ],
    [
      "a handler that leaves its block",
      `BEGIN
        DECLARE message TEXT DEFAULT 'none';
        BEGIN
          DECLARE EXIT HANDLER FOR SQLSTATE '23000' GET DIAGNOSTICS CONDITION 1 message = MESSAGE_TEXT;
          INSERT INTO products (id, name, category, price) VALUES (1, 'x', 'office', 1);
          SET message = 'not reached';
        END;
        SELECT message;
      END`,
      [[["Duplicate entry '1' for key 'products.PRIMARY'"]]],
    ],
    [
      "the handler that waits for a warning",
      `BEGIN
        DECLARE heard INT DEFAULT 0;
        DECLARE CONTINUE HANDLER FOR SQLWARNING SET heard = heard + 1;
        DECLARE CONTINUE HANDLER FOR NOT FOUND SET heard = heard + 10;
        INSERT IGNORE INTO products (id, name, category, price) VALUES (1, 'x', 'office', 1), (2, 'x', 'office', 1);
        DROP TABLE IF EXISTS missing;
        SELECT price INTO @price FROM products WHERE id = 0;
        SELECT price INTO @price FROM products WHERE id = 1;
        SELECT heard;
      END`,
      [[[11]]],
    ],
    [
      "a handler that shows what has gone wrong",
      `BEGIN
        DECLARE CONTINUE HANDLER FOR SQLEXCEPTION SHOW ERRORS;
        SELECT * FROM missing;
        SHOW ERRORS;
      END`,
      [[["Error", 1146, "Table 'shop.missing' doesn't exist"]], []],
    ],
    [
      "steps that ask how many rows the one before has found",
      `BEGIN
        DECLARE two CURSOR FOR SELECT id FROM products WHERE id < 3;
        OPEN two;
        SET @opened = FOUND_ROWS();
        SELECT id INTO @id FROM products WHERE id = 0;
        SET @missed = CONCAT(FOUND_ROWS(), ROW_COUNT());
        SELECT id INTO @id FROM products WHERE id = 1;
        SELECT @opened, @missed, FOUND_ROWS();
      END`,
      [[[2, "00", 1]]],
    ],
    [
      "steps that tell the time at which each begins",
      `BEGIN
        DECLARE first, last DATETIME;
        SET timestamp = 1000; SET first = NOW();
        SET timestamp = 1060; SET last = NOW();
        SET timestamp = DEFAULT;
        SELECT TIMEDIFF(last, first);
      END`,
      [[["00:01:00"]]],
    ],
    [
      "a prepared statement, whose columns can be called like variables",
      `BEGIN
        DECLARE id INT DEFAULT 0;
        PREPARE one FROM 'SELECT name FROM products WHERE id = 1';
        EXECUTE one;
      END`,
      [[["Bread knife"]]],
    ],
    [
      "a prepared statement, which calculates with all digits of a quotient",
      `BEGIN
        SET @third = 1 / 3;
        PREPARE one FROM 'SELECT ? * 3';
        EXECUTE one USING @third;
      END`,
      [[["1.0000"]]],
    ],
    [
      "variables, which keep dates and documents as texts",
      `BEGIN
        SET @day = DATE'2020-02-29';
        SELECT JSON_OBJECT('a', 1) INTO @document;
        SELECT @day + 0, JSON_ARRAY(@document);
        PREPARE one FROM 'SELECT ? + 0, JSON_ARRAY(?)';
        EXECUTE one USING @day, @document;
      END`,
      [[[2020, '["{\\"a\\": 1}"]']], [[2020, '["{\\"a\\": 1}"]']]],
    ],
    [
      "CASE with a value that is worked out once",
      `BEGIN
        SET @n = 1;
        CASE @n := @n + 1 WHEN 1 THEN SELECT 'one'; WHEN 2 THEN SELECT 'two'; ELSE SELECT 'more'; END CASE;
      END`,
      [[["two"]]],
    ],
  ])("runs %s", (_, body, sets) => {
    expect(call(body)).toEqual(sets);
  });

  it.each([
    [
      "RESIGNAL",
      `BEGIN
        DECLARE EXIT HANDLER FOR SQLSTATE '45000' RESIGNAL SET MESSAGE_TEXT = 'again';
        SIGNAL SQLSTATE '45000' SET MESSAGE_TEXT = 'first';
      END`,
      "1644: again",
    ],
    [
      "RESIGNAL behind a handler",
      `BEGIN
        DECLARE CONTINUE HANDLER FOR 1146 BEGIN END;
        SELECT * FROM missing;
        RESIGNAL;
      END`,
      "1645: RESIGNAL when handler not active",
    ],
    [
      "an error within a handler",
      `BEGIN
        DECLARE CONTINUE HANDLER FOR SQLEXCEPTION SELECT * FROM missing_too;
        IF TRUE THEN SELECT * FROM missing; END IF;
      END`,
      "1146: Table 'shop.missing_too' doesn't exist",
    ],
    [
      "an error within a handler for warnings",
      `BEGIN
        DECLARE CONTINUE HANDLER FOR SQLEXCEPTION SELECT 'not for this';
        DECLARE CONTINUE HANDLER FOR SQLWARNING SELECT * FROM missing;
        INSERT IGNORE INTO products (id, name, category, price) VALUES (1, 'x', 'office', 1);
      END`,
      "1146: Table 'shop.missing' doesn't exist",
    ],
    [
      "a cursor that is opened twice",
      "BEGIN DECLARE c CURSOR FOR SELECT 1; OPEN c; OPEN c; END",
      "1325: Cursor is already open",
    ],
    [
      "a statement that could not be prepared anew",
      `BEGIN
        DECLARE CONTINUE HANDLER FOR 1064 BEGIN END;
        PREPARE one FROM 'SELECT 1';
        PREPARE one FROM 'SELECT FROM';
        EXECUTE one;
      END`,
      "1243: Unknown prepared statement handler (one) given to EXECUTE",
    ],
    [
      "CASE without a branch that fits",
      "CASE 3 WHEN 1 THEN SELECT 1; END CASE",
      "1339: Case not found for CASE statement",
    ],
    [
      "a LIMIT below 0, which is not to delete all rows",
      "BEGIN DECLARE n INT DEFAULT -1; DELETE FROM products LIMIT n; END",
      "1210: Incorrect arguments to LIMIT",
    ],
    [
      "a value too large for its variable",
      "BEGIN DECLARE small TINYINT; SELECT 300 INTO small; END",
      "1264: Out of range value for column 'small' at row 1",
    ],
  ])("ends with the error of %s", (_, body, error) => {
    client.run("DROP PROCEDURE IF EXISTS p");
    client.run(`CREATE PROCEDURE p() ${body}`);
    expect(client.error("CALL p()")).toBe(error);
  });

  it.each([
    ["LEAVE home", "1308: LEAVE with no matching label: home"],
    [
      "one: BEGIN IF TRUE THEN ITERATE one; END IF; END",
      "1308: ITERATE with no matching label: one",
    ],
    [
      "one: BEGIN DECLARE EXIT HANDLER FOR 1062 LEAVE one; END",
      "1308: LEAVE with no matching label: one",
    ],
    [
      "one: LOOP BEGIN LEAVE one; RETURN 1; END; END LOOP",
      "1313: RETURN is only allowed in a FUNCTION",
    ],
  ])("is not made of %s", (body, error) => {
    expect(client.error(`CREATE PROCEDURE never() ${body}`)).toBe(error);
  });

  it("raises its own errors", () => {
    expect(() => call("SIGNAL SQLSTATE '45000' SET MESSAGE_TEXT = 'no way'")).toThrow("no way");
    client.run("CREATE PROCEDURE js() LANGUAGE JAVASCRIPT AS $$ let x = 1; $$");
    expect(client.error("CALL js()")).toMatch(/^1235: /);
  });
});

it("keeps the error of a handler while others are handled in it, and none after the next statement", () => {
  const body = `BEGIN
    DECLARE EXIT HANDLER FOR SQLEXCEPTION BEGIN
      BEGIN
        DECLARE CONTINUE HANDLER FOR SQLEXCEPTION BEGIN END;
        SELECT * FROM not_there;
      END;
      RESIGNAL;
    END;
    BEGIN
      DECLARE CONTINUE HANDLER FOR SQLEXCEPTION BEGIN END;
      SIGNAL SQLSTATE '45000' SET MESSAGE_TEXT = 'passed';
      GET DIAGNOSTICS @during = NUMBER;
      DO 1;
      GET DIAGNOSTICS @after = NUMBER;
    END;
    SIGNAL SQLSTATE '45000' SET MESSAGE_TEXT = 'told';
  END`;
  expect(() => call(body)).toThrow("told");
  expect(client.rows("SELECT @during, @after")).toEqual([[1, 0]]);
});

it("runs a handler once for an error, however deep that lies and whatever the handler itself raises", () => {
  const fail = "INSERT INTO customers (id) VALUES (1)";
  const failing = (end: string) => `BEGIN
    DECLARE EXIT HANDLER FOR SQLEXCEPTION BEGIN SET @handled = @handled + 1; ${end}; END;
    SET @handled = 0;
    WHILE TRUE DO IF TRUE THEN BEGIN ${fail}; END; END IF; END WHILE;
  END`;
  for (const end of ["RESIGNAL", "SIGNAL SQLSTATE '45000'", fail]) {
    expect(() => call(failing(end))).toThrow();
    expect(client.value("SELECT @handled")).toBe(1);
  }
});

it("lets a handler hear of nothing from before its block, whatever a function has handled since", () => {
  client.run(`CREATE FUNCTION careful() RETURNS INT BEGIN
    DECLARE CONTINUE HANDLER FOR SQLEXCEPTION BEGIN END;
    SIGNAL SQLSTATE '45000';
    RETURN 1;
  END`);
  const body = `BEGIN
    DECLARE heard INT DEFAULT 0;
    SELECT price INTO @price FROM products WHERE id = 0;
    BEGIN
      DECLARE CONTINUE HANDLER FOR NOT FOUND SET heard = heard + 1;
      SET @one = careful();
    END;
    SELECT heard;
  END`;
  expect(call(body)).toEqual([[[0]]]);
});

it("signals and tells of errors outside of programs, too", () => {
  client.run("SET @what = 'too late'");
  const signal = "SIGNAL SQLSTATE '45007' SET MESSAGE_TEXT = @what, OSTRA_ERRNO = 5007";
  expect(client.error(signal)).toBe("5007: too late");
  client.run("GET DIAGNOSTICS CONDITION 1 @text = MESSAGE_TEXT, @code = OSTRA_ERRNO");
  expect(client.rows("SELECT @text, @code")).toEqual([["too late", 5007]]);
  client.run("SIGNAL SQLSTATE '01000' SET MESSAGE_TEXT = 'careful'");
  expect(client.rows("SHOW WARNINGS")).toEqual([["Warning", 1642, "careful"]]);
});

describe("a function", () => {
  it("works row by row, with statements or without", () => {
    client.run("CREATE FUNCTION half(n INT) RETURNS DECIMAL(5,1) DETERMINISTIC RETURN n / 2");
    client.run(`CREATE FUNCTION level(n INT) RETURNS VARCHAR(5) DETERMINISTIC
      BEGIN IF n > 2 THEN RETURN 'high'; END IF; RETURN 'low'; END`);
    expect(
      client.rows("SELECT half(id), level(id) FROM products WHERE id BETWEEN 2 AND 3"),
    ).toEqual([
      ["1.0", "low"],
      ["1.5", "high"],
    ]);
  });

  it("refuses what does not fit its parameters or its type", () => {
    client.run(
      "CREATE FUNCTION tag(n DECIMAL(4,1)) RETURNS VARCHAR(5) DETERMINISTIC RETURN CONCAT(n, '!')",
    );
    expect(client.value("SELECT tag(1.25)")).toBe("1.3!");
    expect(client.error("SELECT tag(999.9)")).toMatch(/^1406/);
    expect(client.error("SELECT tag(1000)")).toMatch(/^1264/);
  });

  it("tells the time of the statement that calls it", () => {
    client.run(`CREATE FUNCTION opened() RETURNS DATETIME
      BEGIN DECLARE at DATETIME; SET at = NOW(); RETURN at; END`);
    const difference = (time: number) => {
      client.run(`SET timestamp = ${time}`);
      return client.value("SELECT TIMEDIFF(opened(), NOW())");
    };
    expect([difference(1e9), difference(2e9)]).toEqual(["00:00:00", "00:00:00"]);
    client.run("SET timestamp = DEFAULT");
    client.run(`CREATE FUNCTION waited() RETURNS BOOL
      BEGIN DO SLEEP(0.01); RETURN SYSDATE(6) > NOW(6); END`);
    expect(client.value("SELECT waited()")).toBe(1);
  });

  it("sees what its transaction has changed, or says that it cannot", () => {
    client.run(
      "CREATE FUNCTION price_of(n INT) RETURNS DECIMAL(8,2) RETURN (SELECT price FROM products WHERE id = n)",
    );
    client.run(`CREATE FUNCTION slow_price(n INT) RETURNS DECIMAL(8,2)
      BEGIN
        DECLARE found DECIMAL(8,2);
        DECLARE CONTINUE HANDLER FOR SQLEXCEPTION SET found = 0;
        SELECT price INTO found FROM products WHERE id = n;
        RETURN found;
      END`);
    client.run(
      "INSERT INTO products (id, name, category, price) VALUES (1, '', 'office', 9) ON DUPLICATE KEY UPDATE stock = 1",
    );
    const slow = "SELECT slow_price(id) FROM products WHERE id = 1";
    expect(client.value(slow)).toBe("24.90");
    client.run("START TRANSACTION");
    // Its triggers let one row pass after the other.
    client.run("UPDATE products SET price = slow_price(1) + id WHERE id < 4");
    expect(client.rows("SELECT price FROM products WHERE id < 4 ORDER BY id")).toEqual([
      ["25.90"],
      ["26.90"],
      ["27.90"],
    ]);
    client.run("UPDATE products SET price = 5 WHERE id = 1");
    expect(client.value("SELECT price_of(1)")).toBe("5.00");
    expect(client.sets("SELECT slow_price(1)")).toMatchObject([
      { columns: ["slow_price(1)"], rows: [["5.00"]] },
    ]);
    expect(client.error(slow)).toMatch(/^1235/);
    client.run("ROLLBACK");
    client.run("SET autocommit = 0");
    for (const price of ["5.00", "24.90"]) {
      client.run("UPDATE products SET price = ? WHERE id = 1", price);
      client.run("COMMIT");
      expect(client.value(slow)).toBe(price);
    }
    client.run("SET autocommit = 1");
  });

  it("reads no table as it was when it read it before", () => {
    client.run("CREATE TABLE levels (id INT PRIMARY KEY, height INT)");
    client.run("INSERT INTO levels VALUES (1, 3)");
    client.run(`CREATE FUNCTION is_high(n INT) RETURNS BOOL
      BEGIN DECLARE found BOOL; SET found = (SELECT height > 9 FROM levels WHERE id = n); RETURN found; END`);
    const query = "SELECT is_high(id) FROM levels";
    expect(client.value(query)).toBe(0);
    client.run("CREATE TABLE grounds (id INT PRIMARY KEY)");
    client.run("INSERT INTO grounds VALUES (1)");
    client.run("ALTER TABLE levels ADD FOREIGN KEY (id) REFERENCES grounds (id) ON DELETE CASCADE");
    for (const [change, answer] of [
      ["UPDATE products SET stock = 1", "no error"],
      ["UPDATE levels SET height = 30 WHERE id = 7", "no error"],
      ["UPDATE levels SET height = 30", expect.stringMatching(/^1235/)],
      ["DELETE FROM grounds", expect.stringMatching(/^1235/)],
    ]) {
      client.run("START TRANSACTION");
      client.run(change);
      expect([change, client.error("SELECT is_high(id) FROM products")]).toEqual([change, answer]);
      client.run("ROLLBACK");
    }
    client.run(
      "CREATE TABLE heights (high INT, KEY (high)) SELECT is_high(id) AS high FROM levels",
    );
    client.run("ALTER TABLE levels MODIFY height VARCHAR(5)");
    expect(client.value(query)).toBe(0);
    // All rows of one statement are served alike.
    client.run("CREATE TABLE compared (id INT, high BOOL)");
    client.run(`CREATE TRIGGER comparing BEFORE INSERT ON compared FOR EACH ROW
      SET NEW.high = (SELECT MAX(is_high(id)) FROM levels)`);
    client.run("INSERT INTO compared (id) VALUES (1), (2)");
    expect(client.value("SELECT SUM(high) FROM compared")).toBe("0");
    client.run(
      "CREATE TRIGGER rising AFTER INSERT ON compared FOR EACH ROW UPDATE levels SET height = 30",
    );
    expect(client.error("INSERT INTO compared (id) VALUES (3), (4)")).toMatch(/^1235/);
  });

  it("helps with a temporary table, and reads none that would be another one", () => {
    client.run("CREATE TEMPORARY TABLE picked (id INT)");
    client.run("START TRANSACTION");
    client.run("INSERT INTO picked VALUES (1)");
    const slow = "SELECT slow_price(id) FROM picked";
    expect(client.value(slow)).toBe("24.90");
    client.run("ROLLBACK");
    client.run("INSERT INTO picked VALUES (1)");
    client.run("CREATE TEMPORARY TABLE products (id INT, price INT)");
    expect(client.error(slow)).toMatch(/^1235/);
    client.run("DROP TEMPORARY TABLE products, picked");
  });

  it("gives numbers to new rows, and takes them back with the rows", () => {
    client.run("CREATE TABLE last_number (n INT)");
    client.run("INSERT INTO last_number VALUES (5)");
    client.run(`CREATE FUNCTION next_number() RETURNS INT BEGIN
      UPDATE last_number SET n = n + 1;
      RETURN (SELECT n FROM last_number);
    END`);
    client.run("CREATE TABLE bills (id INT PRIMARY KEY, again INT, price DECIMAL(8,2))");
    client.run(`CREATE TRIGGER billing BEFORE INSERT ON bills FOR EACH ROW BEGIN
      IF NEW.again IS NULL OR slow_price(NEW.again) < 0 THEN SET NEW.again = next_number(); END IF;
      SET NEW.price = CASE NEW.id WHEN 0 THEN 0 ELSE COALESCE(slow_price(NEW.id - 5), 1) END;
    END`);
    client.run("INSERT INTO bills (id) VALUES (next_number()), (next_number())");
    expect(client.error("INSERT INTO bills (id) VALUES (next_number()), (6)")).toMatch(/^1062/);
    expect(client.rows("SELECT * FROM bills")).toEqual([
      [6, 8, "24.90"],
      [7, 9, "59.00"],
    ]);
    expect(client.error("UPDATE bills SET again = next_number()")).toMatch(/^1235/);
    client.run(`CREATE FUNCTION later_number() RETURNS INT BEGIN
      DECLARE found INT;
      SELECT MAX(next_number()) INTO found FROM products;
      RETURN found;
    END`);
    client.run("START TRANSACTION");
    expect(client.error("SELECT later_number() FROM bills")).toMatch(/^1235/);
    client.run("ROLLBACK");
    client.run("SET autocommit = 0");
    expect(client.error("SET @n = (SELECT MAX(next_number()) FROM bills)")).toMatch(/^1235/);
    client.run("SET autocommit = 1");
    expect(client.value("SELECT n FROM last_number")).toBe(9);
  });

  it.each([
    ["FALSE AND next_number()", 0],
    ["TRUE OR next_number()", 1],
    ["NULL AND slow_price(1)", null],
    ["IF(TRUE, 1, next_number())", 1],
    ["COALESCE(slow_price(0), 2, next_number())", "2.00"],
    ["IF(slow_price(1), 1, next_number() / 2)", "1.0000"],
    ["CASE WHEN slow_price(1) THEN 1 WHEN next_number() THEN 'x' END", "1"],
    ["CASE slow_price(1) WHEN 24.9 THEN 1 WHEN next_number() THEN 2 END", 1],
  ])("is not called in vain by %s", (sql, value) => {
    const count = () => client.value("SELECT n FROM last_number");
    const before = count();
    expect(client.value(`SELECT ${sql}`)).toBe(value);
    expect(count()).toBe(before);
  });

  it("leaves nothing behind when its statement fails, also in a transaction that others have overtaken", () => {
    client.run("UPDATE last_number SET n = 1");
    client.run(`CREATE FUNCTION broken() RETURNS INT BEGIN
      UPDATE last_number SET n = 99;
      SIGNAL SQLSTATE '45000' SET MESSAGE_TEXT = 'broken';
      RETURN 1;
    END`);
    const other = server.connect();
    const n = "SELECT n FROM last_number";
    client.run("START TRANSACTION");
    client.rows(n);
    other.run("UPDATE last_number SET n = 5");
    for (const statement of [
      "SELECT next_number(), broken()",
      "SET @a = next_number() + broken()",
    ]) {
      expect(client.error(statement)).toBe("1644: broken");
      expect(client.value(n)).toBe(5);
    }
    expect(client.value("SELECT next_number()")).toBe(6);
    client.run("COMMIT");
    expect(other.value(n)).toBe(6);
    server.disconnect(other);
  });

  it("is called when its turn comes", () => {
    client.run(
      "CREATE FUNCTION one_more() RETURNS INT NO SQL BEGIN SET @n = @n + 1; RETURN @n; END",
    );
    const seen = "(SELECT n FROM last_number)";
    client.run("UPDATE last_number SET n = 1");
    expect(
      client.rows(
        `SELECT @n := 4, @n, one_more(), @n, @n + one_more() * @n, ${seen}, next_number(), ${seen}`,
      ),
    ).toEqual([[4, 4, 5, 5, 41, 1, 2, 2]]);
    client.run("CREATE TABLE turns (a INT, b INT)");
    client.run("INSERT INTO turns VALUES (@n, one_more()), (@n, one_more() + a)");
    expect(client.rows("SELECT * FROM turns")).toEqual([
      [6, 7],
      [7, 15],
    ]);
  });
});

describe("a trigger", () => {
  it("has changed the new row before it is written", () => {
    client.run(`CREATE TABLE stock (id INT AUTO_INCREMENT PRIMARY KEY, place VARCHAR(9) NOT NULL UNIQUE,
      amount INT, kept VARCHAR(20), code CHAR(36), short CHAR(8))`);
    client.run(`CREATE TRIGGER fill BEFORE INSERT ON stock FOR EACH ROW BEGIN
      IF NEW.amount < 0 THEN SIGNAL SQLSTATE '45000' SET MESSAGE_TEXT = 'less than nothing'; END IF;
      SET NEW.place = UPPER(COALESCE(NEW.place, 'none')), NEW.amount = ABS(NEW.amount) + 1;
      SET NEW.code = UUID(), NEW.short = LEFT(NEW.code, 8);
    END`);
    client.run(`CREATE TRIGGER keep BEFORE UPDATE ON stock FOR EACH ROW BEGIN
      SET NEW.place = COALESCE(NEW.place, OLD.place);
      IF NEW.amount > 9 THEN SET NEW.amount = 9; END IF;
      SET NEW.kept = CONCAT(OLD.amount, '>', NEW.amount);
    END`);
    client.run("INSERT INTO stock (place, amount) VALUES ('a', 1), (NULL, 2)");
    client.run(
      "INSERT INTO stock (place, amount) VALUES ('a', 5) ON DUPLICATE KEY UPDATE amount = 3",
    );
    client.run(
      "UPDATE stock JOIN products ON products.id = stock.id SET amount = 50, place = NULL WHERE stock.id = 2",
    );
    expect(client.error("INSERT INTO stock (place, amount) VALUES ('b', -1)")).toBe(
      "1644: less than nothing",
    );
    expect(client.rows("SELECT place, amount, kept FROM stock")).toEqual([
      ["A", 3, "2>3"],
      ["NONE", 9, "3>9"],
    ]);
    expect(client.value("SELECT SUM(short = LEFT(code, 8)) FROM stock")).toBe("2");
    // Other triggers that write to the table follow its own.
    client.run("CREATE TABLE wishes (place VARCHAR(9))");
    client.run(
      "CREATE TRIGGER wish AFTER INSERT ON wishes FOR EACH ROW INSERT INTO stock (place) VALUES (NEW.place)",
    );
    client.run("DROP TRIGGER fill");
    client.run("INSERT INTO wishes VALUES ('c')");
    expect(client.value("SELECT place FROM stock ORDER BY id DESC LIMIT 1")).toBe("c");
  });

  it("takes one branch of an IF, whatever its steps change", () => {
    client.run("CREATE TABLE sales (day INT, n INT, size VARCHAR(9), fee INT)");
    client.run("CREATE TABLE totals (day INT PRIMARY KEY, n INT)");
    client.run(`CREATE TRIGGER adding AFTER INSERT ON sales FOR EACH ROW
      IF NOT EXISTS (SELECT 1 FROM totals WHERE day = NEW.day) THEN
        INSERT INTO totals VALUES (NEW.day, NEW.n);
      ELSE
        UPDATE totals SET n = n + NEW.n WHERE day = NEW.day;
      END IF`);
    client.run(`CREATE TRIGGER sizing BEFORE INSERT ON sales FOR EACH ROW
      IF NEW.n > 9 THEN SET NEW.n = 9, NEW.size = 'large'; SET NEW.fee = 1;
      ELSE SET NEW.size = 'small'; END IF`);
    client.run("INSERT INTO sales (day, n) VALUES (1, 10), (1, 5), (2, 7)");
    expect(client.rows("SELECT n, size, fee FROM sales")).toEqual([
      [9, "large", 1],
      [5, "small", null],
      [7, "small", null],
    ]);
    expect(client.rows("SELECT * FROM totals")).toEqual([
      [1, 14],
      [2, 7],
    ]);
  });

  it("counts in a user's variable while it makes new rows", () => {
    client.run("CREATE TABLE queue (id INT PRIMARY KEY, place INT, note VARCHAR(9))");
    client.run(`CREATE TRIGGER counting BEFORE INSERT ON queue FOR EACH ROW BEGIN
      SET @place = @place + 1; SET NEW.place = @place;
      IF @place > 1 THEN SET @last = NEW.id, NEW.note = CONCAT('after ', @place - 1); END IF;
    END`);
    client.run("SET @place = 0");
    client.run("INSERT INTO queue (id) VALUES (5), (6), (7)");
    client.run("REPLACE INTO queue (id) VALUES (5), (6)");
    expect(client.rows("SELECT place, note FROM queue")).toEqual([
      [4, "after 3"],
      [5, "after 4"],
      [3, "after 2"],
    ]);
    expect(client.rows("SELECT @place, @last")).toEqual([[5, 6]]);
  });

  it("replaces no row that a trigger's own INSERT finds", () => {
    client.run("CREATE TABLE kept (id INT PRIMARY KEY, n INT)");
    client.run("CREATE TABLE source (id INT PRIMARY KEY, name VARCHAR(9) UNIQUE, n INT)");
    client.run(
      "CREATE TRIGGER keeping AFTER INSERT ON source FOR EACH ROW INSERT INTO kept VALUES (NEW.n, NEW.id)",
    );
    client.run("INSERT INTO source VALUES (1, 'a', 1), (2, 'b', 2)");
    expect(client.error("REPLACE INTO source VALUES (1, 'a', 2)")).toBe(
      "1062: Duplicate entry '2' for key 'kept.PRIMARY'",
    );
    expect(client.run("REPLACE INTO source VALUES (1, 'B', 3), (3, 'c', 4)")).toBe(4);
    expect(client.rows("SELECT * FROM source")).toEqual([
      [1, "B", 3],
      [3, "c", 4],
    ]);
    expect(client.rows("SELECT * FROM kept").flat()).toEqual([1, 1, 2, 2, 3, 1, 4, 3]);
  });

  it("reads what the rows before have left", () => {
    client.run(
      "CREATE TABLE entries (id INT AUTO_INCREMENT PRIMARY KEY, list INT, place INT, UNIQUE (list, place))",
    );
    client.run(`CREATE TRIGGER placing BEFORE INSERT ON entries FOR EACH ROW
      SET NEW.place = (SELECT COUNT(*) + 1 FROM entries WHERE list = NEW.list)`);
    expect(client.run("INSERT INTO entries (list) VALUES (1), (1), (2), (1)")).toBe(4);
    expect(client.value("SELECT LAST_INSERT_ID()")).toBe(1);
    client.run("INSERT IGNORE INTO entries (list) SELECT list FROM entries WHERE list = 1");
    expect(client.rows("SELECT place FROM entries").flat()).toEqual([1, 2, 1, 3, 4, 5, 6]);
    client.run(`CREATE TRIGGER moving BEFORE UPDATE ON entries FOR EACH ROW
      SET NEW.place = (SELECT MAX(place) + 1 FROM entries)`);
    expect(client.run("UPDATE entries SET list = 3 WHERE list = 1 LIMIT 3")).toBe(3);
    expect(client.rows("SELECT place FROM entries").flat()).toEqual([7, 8, 1, 9, 4, 5, 6]);
  });

  it("sees rows that are replaced or stay as they are, but none that go with others", () => {
    client.run("CREATE TABLE seen (what VARCHAR(20))");
    client.run("CREATE TABLE box (id INT PRIMARY KEY, n INT, changed DATETIME ON UPDATE NOW())");
    client.run(`CREATE TABLE thing (id INT PRIMARY KEY, box_id INT,
      FOREIGN KEY (box_id) REFERENCES box (id) ON DELETE CASCADE)`);
    for (const [table, event] of ["box DELETE", "box UPDATE", "thing DELETE"].map((one) =>
      one.split(" "),
    )) {
      client.run(`CREATE TRIGGER ${table}_${event} AFTER ${event} ON ${table} FOR EACH ROW
        INSERT INTO seen VALUES ('${table} ${event}')`);
    }
    const seen = (sql: string) => {
      client.run("DELETE FROM seen");
      return [client.run(sql), ...client.rows("SELECT what FROM seen").flat()];
    };
    client.run("INSERT INTO box (id, n) VALUES (1, 1), (2, 2)");
    client.run("INSERT INTO thing VALUES (1, 1), (2, 2), (3, 2)");
    expect(seen("UPDATE box SET n = 1 WHERE id = 1")).toEqual([0, "box UPDATE"]);
    expect(client.value("SELECT changed FROM box WHERE id = 1")).toBeNull();
    expect(seen("DELETE FROM box WHERE id = 1")).toEqual([1, "box DELETE"]);
    expect(client.rows("SELECT id FROM thing")).toEqual([[2], [3]]);
    expect(seen("DELETE FROM thing WHERE id = 3")).toEqual([1, "thing DELETE"]);
    expect(seen("REPLACE INTO box (id, n) VALUES (2, 3)")).toEqual([2, "box DELETE"]);
    client.run("CREATE TRIGGER own AFTER INSERT ON box FOR EACH ROW UPDATE box SET n = 0");
    expect(client.error("INSERT INTO box (id) VALUES (3)")).toMatch(/^1442/);
  });

  it("changes the new row, writes elsewhere and refuses", () => {
    client.run("CREATE TABLE log (line VARCHAR(50))");
    client.run(
      "CREATE TABLE notes (id INT AUTO_INCREMENT PRIMARY KEY, text VARCHAR(20), size INT)",
    );
    client.run(
      "CREATE TRIGGER measure BEFORE INSERT ON notes FOR EACH ROW SET NEW.size = CHAR_LENGTH(NEW.text)",
    );
    client.run(`CREATE TRIGGER watch AFTER UPDATE ON notes FOR EACH ROW BEGIN
      IF NEW.text = 'bad' THEN SIGNAL SQLSTATE '45000' SET MESSAGE_TEXT = 'not that';
      ELSEIF NEW.text <> OLD.text THEN INSERT INTO log VALUES (CONCAT(OLD.text, '>', NEW.text)); END IF;
      SET @changed = NEW.id;
    END`);
    client.run("INSERT INTO notes (text) VALUES ('four'), ('seven')");
    client.run("UPDATE notes SET text = 'new' WHERE id = 1");
    expect(client.error("UPDATE notes SET text = 'bad'")).toBe("1644: not that");
    expect(client.rows("SELECT text, size FROM notes")).toEqual([
      ["new", 4],
      ["seven", 5],
    ]);
    expect(client.rows("SELECT * FROM log")).toEqual([["four>new"]]);
    expect(client.value("SELECT @changed")).toBe(1);
    client.run("ALTER TABLE notes ADD more INT");
    client.run("UPDATE notes SET text = 'last' WHERE id = 2");
    expect(client.value("SELECT COUNT(*) FROM log")).toBe(2);
    client.run("DROP TRIGGER watch");
    client.run("UPDATE notes SET text = 'bad'");
  });

  beforeAll(() => {
    client.run("CREATE DATABASE elsewhere");
    client.run("CREATE TABLE elsewhere.log (line VARCHAR(50))");
  });

  it("writes to tables of another schema, which have the names of its own", () => {
    client.run(`CREATE TRIGGER far AFTER DELETE ON notes FOR EACH ROW
      INSERT INTO elsewhere.log VALUES (OLD.text)`);
    const own = client.value("SELECT COUNT(*) FROM log");
    client.run("DELETE FROM notes WHERE id = 2");
    client.run("DROP TRIGGER far");
    expect(client.rows("SELECT line FROM elsewhere.log")).toEqual([["bad"]]);
    expect(client.value("SELECT COUNT(*) FROM log")).toBe(own);
  });

  it.each([
    ["far", "elsewhere.log", /^1435/],
    ["shop.far", "elsewhere.log", /^1435/],
    ["elsewhere.far", "shop.notes", /^1435/],
    ["elsewhere.far", "ELSEWHERE.log", /^no error/],
  ])("%s cannot lie in another schema than its table %s", (name, table, answer) => {
    const text = `CREATE TRIGGER ${name} AFTER DELETE ON ${table} FOR EACH ROW SET @n = 1`;
    expect(client.error(text)).toMatch(answer);
  });
});

it("moves an event to another schema, where its name is free", () => {
  const events = () =>
    client.rows("SELECT event_schema, event_name FROM information_schema.events ORDER BY 1, 2");
  client.run("CREATE DATABASE archive");
  client.run("CREATE EVENT tidy ON SCHEDULE EVERY 1 DAY DO SELECT 1");
  client.run("ALTER EVENT tidy RENAME TO archive.tidy");
  expect(events()).toEqual([
    ["archive", "tidy"],
    ["shop", "forget_old_prices"],
  ]);
  expect(client.error("ALTER EVENT forget_old_prices RENAME TO archive.tidy")).toMatch(/^1537: /);
  expect(events()).toHaveLength(2);
  client.run("DROP DATABASE archive");
});

it("gives back programs as they were written", () => {
  const text = "BEGIN\n  -- nothing yet\n  SELECT 'a;b';\nEND";
  client.run(`CREATE PROCEDURE kept(IN a INT, OUT b VARCHAR(10)) COMMENT 'it' ${text}`);
  client.run("CREATE LIBRARY tools LANGUAGE JAVASCRIPT AS $js$ export const x = '$$'; //$$js$");
  expect(client.rows("SHOW CREATE PROCEDURE kept")[0][2]).toBe(
    `CREATE DEFINER=\`root\`@\`localhost\` PROCEDURE \`kept\`(IN a INT, OUT b VARCHAR(10))\n    COMMENT 'it'\n${text}`,
  );
  client.run("ALTER LIBRARY tools COMMENT 'used'");
  const [, , library] = client.rows("SHOW CREATE LIBRARY tools")[0];
  client.run("DROP LIBRARY tools");
  client.run(String(library));
  expect(
    client.rows("SELECT library_definition, library_comment FROM information_schema.libraries"),
  ).toEqual([[" export const x = '$$'; //$", "used"]]);
  const { catalog } = client.session;
  expect(catalog.routines("shop")).toContainEqual({
    name: "kept",
    type: "PROCEDURE",
    language: "SQL",
  });
  expect(catalog.libraries("shop")).toEqual([{ name: "tools", language: "JAVASCRIPT" }]);
  expect(catalog.schemaObjects("shop", "Routine", "function")).toContain("order_total");
  expect(catalog.schemaObjects("shop", "Event")).toEqual(["forget_old_prices"]);
});

it("counts a variable once for each row, also where a step is refused", () => {
  client.run("CREATE TABLE counted (id INT PRIMARY KEY)");
  client.run("INSERT INTO counted VALUES (1), (2)");
  client.run(`CREATE PROCEDURE count_rows() UPDATE counted
    SET id = @v := @v + (SELECT MIN(id) FROM counted) WHERE id < 2`);
  client.run("SET @v = 1");
  expect(client.error("CALL count_rows()")).toBe(
    "1062: Duplicate entry '2' for key 'counted.PRIMARY'",
  );
  expect(client.value("SELECT @v")).toBe(2);
});
