import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { type TestClient, TestServer } from "../testing/test-server";

const server = new TestServer();
let client: TestClient;

beforeAll(() => {
  client = server.connect();
  client.run("CREATE TABLE money (id INT PRIMARY KEY, m DECIMAL(8,2), long_one DECIMAL(20,2))");
  client.run(`INSERT INTO money VALUES (1, 0.1, 12345678901234567.89),
    (2, 0.1, 12345678901234567.90), (3, 0.1, 0.5), (4, -0.3, -98765432109876543.21)`);
  client.run("CREATE TABLE filled (n INT(5) ZEROFILL)");
  client.run("INSERT INTO filled VALUES (42)");
  client.run("CREATE TABLE big (u BIGINT UNSIGNED)");
  client.run(`INSERT INTO big VALUES (10000000000000000000), (1), (18446744073709551615),
    (9223372036854775807), (9999999999999999999)`);
  client.run(`CREATE TABLE sizes (
    id INT PRIMARY KEY, size ENUM('small', 'medium', 'large'), colors SET('red', 'green', 'blue'))`);
  client.run(`INSERT INTO sizes VALUES
    (1, 'large', 'red,blue'), (2, 'small', ''), (3, 'medium', 'green'), (4, 'large', NULL)`);
});
afterAll(() => server.stop());

/** Values between commas, rows between semicolons, errors as "!" with their number. */
function answerTo(text: string): string {
  const sql = /^\(?(SELECT|WITH) /.test(text) ? text : `SELECT ${text}`;
  try {
    const rows = client.rows(sql).map((row) => row.map((value) => String(value ?? "NULL")).join());
    return rows.join("; ");
  } catch (error) {
    return `!${(error as { code: number }).code}`;
  }
}

const files = readdirSync(import.meta.dirname).filter((name) => name.endsWith(".txt"));

describe.each(files)("%s", (name) => {
  const lines = readFileSync(join(import.meta.dirname, name), "utf8").split("\n");
  const cases = lines.filter((line) => line.includes(" → ")).map((line) => line.split(" → "));
  it.each(cases)("%s", (sql, answer) => {
    expect(answerTo(sql)).toBe(answer);
  });
});
