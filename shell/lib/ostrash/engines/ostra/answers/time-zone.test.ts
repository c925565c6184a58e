import { readFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, expect, it } from "vitest";
import { TestServer } from "../testing/test-server";

const machine = process.env.TZ;
const statements = readFileSync(join(import.meta.dirname, "time-zone.sql"), "utf8")
  .trim()
  .split("\n");

afterAll(() => {
  if (machine === undefined) delete process.env.TZ;
  else process.env.TZ = machine;
});

/** What the statements answer on a machine in one zone to a session in another. */
function answers(home: string, zone: string): string[] {
  process.env.TZ = home;
  const server = new TestServer();
  const client = server.connect();
  const answerTo = (sql: string) => {
    try {
      return JSON.stringify(client.sets(sql).map(({ rows }) => rows));
    } catch (error) {
      return (error as Error).message;
    }
  };
  for (const sql of ["CREATE SCHEMA z", "USE z", "SET timestamp = 1824946200.25"]) client.run(sql);
  client.run("SET time_zone = ?", zone);
  const all = statements.map((sql) => `${sql} → ${answerTo(sql)}`);
  server.stop();
  return all;
}

it.each([
  ["America/Sao_Paulo", "Asia/Tokyo", "Asia/Tokyo"],
  // When its clock has just gone back.
  ["Europe/Berlin", "+00:00", "UTC"],
])("a machine in %s tells a session in %s what one in %s would", (home, zone, there) => {
  expect(answers(home, zone)).toEqual(answers(there, "SYSTEM"));
});
