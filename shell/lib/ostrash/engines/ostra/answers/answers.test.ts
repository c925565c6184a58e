import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, describe, expect, it } from "vitest";
import { answeringServer } from "../testing/answering-server";

const { server, client } = answeringServer();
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
