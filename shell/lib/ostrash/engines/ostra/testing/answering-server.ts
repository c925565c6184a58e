import { type TestClient, TestServer } from "./test-server";

/** A server with the tables that the statements with known answers read. */
export function answeringServer(): { server: TestServer; client: TestClient } {
  const server = new TestServer();
  const client = server.connect();
  client.run("CREATE TABLE money (id INT PRIMARY KEY, m DECIMAL(8,2), long_one DECIMAL(20,2))");
  client.run(`INSERT INTO money VALUES (1, 0.1, 12345678901234567.89),
    (2, 0.1, 12345678901234567.90), (3, 0.1, 0.5), (4, -0.3, -98765432109876543.21)`);
  client.run("CREATE TABLE filled (n INT(5) ZEROFILL, price DECIMAL(5,2) ZEROFILL)");
  client.run("INSERT INTO filled VALUES (42, 2.5)");
  client.run("CREATE TABLE big (u BIGINT UNSIGNED)");
  client.run(`INSERT INTO big VALUES (10000000000000000000), (1), (18446744073709551615),
    (9223372036854775807), (9999999999999999999)`);
  client.run(`CREATE TABLE sizes (
    id INT PRIMARY KEY, size ENUM('small', 'medium', 'large'), colors SET('red', 'green', 'blue'))`);
  client.run(`INSERT INTO sizes VALUES
    (1, 'large', 'red,blue'), (2, 'small', ''), (3, 'medium', 'green'), (4, 'large', NULL)`);
  return { server, client };
}
