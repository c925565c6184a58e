import { expect, it } from "vitest";
import { DBType } from "../../../base/connection-details";
import { inPairs, trialAt } from "./remade-objects";

const trial = (drop: string, next: string, dbType = DBType.Ostra) =>
  trialAt(0, [{ text: drop }, { text: next }], dbType);

it.each([
  ["DROP PROCEDURE IF EXISTS `s`.`p`", "CREATE DEFINER=`a b`@`c` PROCEDURE `S`.`P`() DO 1", true],
  ["DROP TRIGGER s.p", "-- now faster\n/* and * shorter */ create trigger p after …", true],
  ["DROP FUNCTION f", "CREATE FUNCTION s.f() RETURNS INT RETURN 1", true],
  ["DROP VIEW v", "CREATE ALGORITHM = MERGE DEFINER=a@b SQL SECURITY INVOKER VIEW v AS …", true],
  ["DROP PROCEDURE s.p", "CREATE PROCEDURE t.p() DO 1", false],
  ["DROP PROCEDURE p", "CREATE PROCEDURE q() DROP PROCEDURE p", false],
  ["DROP FUNCTION p", "CREATE PROCEDURE p() DO 1", false],
])("tries for %s whether there can be %s", (drop, next, mayExist) => {
  expect(trial(drop, next)).toMatchObject({ sql: next, mayExist });
});

it("drops nothing after a trial that was there before", () => {
  const next = "CREATE PROCEDURE IF NOT EXISTS q() CREATE TABLE IF NOT EXISTS t (a INT)";
  expect(trial("DROP PROCEDURE p", next)).toEqual({
    position: 1,
    sql: "CREATE PROCEDURE q() CREATE TABLE IF NOT EXISTS t (a INT)",
    undo: "DROP PROCEDURE q",
    mayExist: true,
  });
});

it.each([
  ["DROP TABLE p", "CREATE TABLE p (a INT)"],
  ["DROP VIEW v , w", "CREATE VIEW w AS SELECT 1"],
  ["DROP PROCEDURE p", "DROP PROCEDURE q"],
  ["CREATE PROCEDURE p() DO 1", "CREATE PROCEDURE q() DO 1"],
  ["DROP FUNCTION far", "CREATE FUNCTION far RETURNS INT SONAME 'f.so'"],
  ["DROP PROCEDURE p", ""],
])("tries nothing between %s and %s", (drop, next) => {
  expect(trial(drop, next)).toBeUndefined();
});

it.each([
  ["kept", "kept_made_anew"],
  ['main."kept one"', 'main."kept one_made_anew"'],
  ["[kept]", "[kept_made_anew]"],
])("has SQLite explain a trigger called %s under a free name", (name, free) => {
  const made = trial(`DROP TRIGGER ${name}`, `CREATE TRIGGER ${name} AFTER …`, DBType.Sqlite);
  expect(made).toMatchObject({ sql: `EXPLAIN CREATE TRIGGER ${free} AFTER …`, mayExist: false });
});

it.each([
  ["da db ca cb", "da ca db cb"],
  ["da db dc cb ca", "dc db cb da ca"],
  ["da xx ca db cc cb", "da xx ca cc db cb"],
  ["da ca ca", "da ca ca"],
])("runs %s as %s", (written, expected) => {
  const verbs: Record<string, string> = { d: "DROP TRIGGER ", c: "CREATE TRIGGER ", x: "USE " };
  const statements = written.split(" ").map((id) => ({ id, text: verbs[id[0]] + id[1] }));
  expect(inPairs(statements).map(({ id }) => id).join(" ")).toBe(expected); // biome-ignore format: a line
});
