import { readFileSync } from "node:fs";
import { join } from "node:path";
import Database from "better-sqlite3";
import { expect, it } from "vitest";
import { SQLiteParsingServices } from "./parsing-services";
import { splitStatements } from "./statement-splitter";

const services = SQLiteParsingServices.instance;

/** The statements of the script. Its comments name those that the validator judges otherwise. */
function readScript() {
  const script = readFileSync(join(import.meta.dirname, "testing", "statements.sql"), "utf8");
  return splitStatements(script).map(({ span, contentStart }) => ({
    sql: script.slice(contentStart, span.start + span.length),
    differs: script.slice(span.start, contentStart).includes("-- differs: "),
  }));
}

const refusals = new RegExp(
  [
    "syntax error",
    "incomplete input",
    "unrecognized token",
    "unknown table option",
    "unsupported frame specification",
    "clause is required before",
    "clause should come after",
  ].join("|"),
);

/** Runs a statement. False when SQLite cannot read it; any other error fails the test. */
function runs(database: Database.Database, sql: string): boolean {
  try {
    const statement = database.prepare(sql);
    if (statement.reader) statement.all();
    else statement.run();
    return true;
  } catch (error) {
    const { message } = error as Error;
    if (refusals.test(message)) return false;
    // It asks for the values of parameters once it has read the statement.
    if (message.includes("parameter")) return true;
    throw new Error(`${message} in ${sql}`);
  }
}

it("judges each statement of a script as SQLite does, and pages what can be paged", () => {
  const database = new Database(":memory:");
  const statements = readScript();
  const judgedOtherwise: string[] = [];
  const spoilt: string[] = [];
  for (const { sql } of statements) {
    const isSound = runs(database, sql);
    if (isSound !== services.errorCheck(sql)) judgedOtherwise.push(sql);
    const page = services.preprocessStatement(sql, 0, "", 0, 2);
    if (isSound && page.changed && !runs(database, page.query)) spoilt.push(page.query);
  }
  const expected = statements.filter(({ differs }) => differs).map(({ sql }) => sql);
  expect({ judgedOtherwise, spoilt }).toEqual({ judgedOtherwise: expected, spoilt: [] });
  expect(statements.length).toBeGreaterThan(300);
});
