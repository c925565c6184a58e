/*
 * Runs a file of sample statements through the shared parsing services and expects no errors.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, it } from "vitest";
import { OstraParseUnit, OstraParsingServices } from ".";

it("accepts all that the grammar held, whatever it has read before", () => {
  const file = join(import.meta.dirname, "testing", "statements.sql");
  // Only a semicolon at the end of a line separates statements; one inside a line does not.
  const statements = readFileSync(file, "utf8")
    .replace(/^--.*\n/gm, "")
    .split(";\n");
  const services = OstraParsingServices.instance;
  const refused = statements.filter(
    (sql) => !services.errorCheck(sql, OstraParseUnit.Generic, 90500, ""),
  );
  expect(refused).toEqual([]);
  expect(statements.length).toBeGreaterThan(600);
});
