import { expect, it } from "vitest";
import { DBType } from "../../../base/connection-details";
import { inPairs, trialAt } from "./remade-objects";

const trialOf = (statements: string[], dbType = DBType.Ostra) =>
  trialAt(0, statements.map((text) => ({ text })), dbType); // biome-ignore format: a line

it.each([
  ["PROCEDURE IF EXISTS `s`.`p`", "CREATE DEFINER=`a b`@`c` PROCEDURE ", "`S`.`p`", "() DO 1"],
  ["TRIGGER s.p", "-- now faster\n/* and * shorter */ create trigger ", "p", " after …"],
  ["view v", "CREATE JSON RELATIONAL DUALITY VIEW ", "v", " AS …"],
  ["view v", "CREATE ALGORITHM = MERGE DEFINER=a@b SQL SECURITY INVOKER VIEW ", "v", " AS …"],
])("tries what comes after DROP %s as %s%s%s", (dropped, start, name, rest) => {
  const kind = dropped.split(" ")[0].toUpperCase();
  const expected = { sql: start + name + rest, known: `SHOW CREATE ${kind} ${name}` };
  for (const written of [name, `IF NOT EXISTS ${name}`, name.replace(/[pv]/, "renamed")]) {
    const made = start + written + rest;
    expect(trialOf(["DROP EVENT e", `DROP ${dropped}`, made])).toEqual(expected);
  }
});

it("replaces nothing by a trial: another schema can have a view of the dropped one's name", () => {
  const trial = trialOf(["DROP VIEW v", "CREATE OR REPLACE VIEW other.w AS …"]);
  expect(trial?.sql).toBe("CREATE VIEW other.v AS …");
});

it.each([
  ["DROP TABLE p", "CREATE TABLE p (a INT)"],
  ["DROP VIEW v , w", "CREATE VIEW w AS SELECT 1"],
  ["DROP PROCEDURE p", "DROP PROCEDURE q"],
  ["DROP PROCEDURE p", "CREATE FUNCTION p() RETURNS INT RETURN 1"],
  ["CREATE PROCEDURE p() DO 1", "CREATE PROCEDURE q() DO 1"],
])("tries nothing between %s and %s", (...statements) => {
  expect(trialOf(statements)).toBeUndefined();
});

it.each([
  ["kept", "kept_made_anew"],
  ['main."kept one"', 'main."kept one_made_anew"'],
  ["[kept]", "[kept_made_anew]"],
])("has SQLite explain a trigger called %s under a free name", (name, free) => {
  const trial = trialOf([`DROP TRIGGER ${name}`, `CREATE TRIGGER ${name} AFTER …`], DBType.Sqlite);
  expect(trial).toEqual({ sql: `EXPLAIN CREATE TRIGGER ${free} AFTER …` });
});

it.each([
  ["da db ca cb", "da ca db cb"],
  ["da db dc cb ca", "dc db cb da ca"],
  ["da xx ca db cc cb", "da xx ca cc db cb"],
  ["da ca ca", "da ca ca"],
  ["da dv cv ca", "dv cv da ca"],
  ["di dv cv ci", "di dv cv ci"],
])("runs %s as %s", (written, expected) => {
  const verbs: Record<string, string> = { d: "DROP", c: "CREATE", x: "USE" };
  const statements = written.split(" ").map((id) => {
    const kind = id[1] === "v" ? "VIEW" : "TRIGGER";
    return { id, text: `${verbs[id[0]]} ${kind} ${id[1]}${id === "ci" ? " INSTEAD OF …" : ""}` };
  });
  expect(inPairs(statements).map(({ id }) => id).join(" ")).toBe(expected); // biome-ignore format: a line
});

it("drops neither of two views with one name behind its CREATE", () => {
  const [dropV, dropOther] = ["DROP VIEW v", "DROP VIEW other.v"];
  const [makeV, makeOther] = ["CREATE VIEW v AS …", "CREATE VIEW other.v AS …"];
  const written = [dropV, dropOther, makeOther, makeV].map((text) => ({ text }));
  const expected = [dropOther, makeOther, dropV, makeV];
  expect(inPairs(written).map(({ text }) => text)).toEqual(expected);
});
