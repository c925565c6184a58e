import { describe, expect, it } from "vitest";
import { CompletionKind } from "../common/service-enums";
import { OstraParsingServices } from "./parsing-services";

const services = OstraParsingServices.instance;

/** Asks for the place of the bar in a text. */
function complete(text: string, { version = 90500, sqlMode = "", schema = "db" } = {}) {
  const offset = text.indexOf("|");
  const sql = text.replace("|", "");
  const lines = sql.slice(0, offset).split("\n");
  const column = lines.at(-1)!.length;
  return services.getCompletionsAtPosition(
    sql,
    offset,
    lines.length,
    column,
    schema,
    version,
    sqlMode,
  );
}

/** The objects to list as "Kind schemas tables", each once. */
function objects(text: string): string[] {
  const names = complete(text).dbObjects.map(({ kind, schemas, tables }) => {
    const sets = [schemas, tables].map((set) => set && [...set].join("+"));
    return [CompletionKind[kind], ...sets.filter((set) => set !== undefined)].join(" ");
  });
  return [...new Set(names)].sort();
}

const calls = [
  "Function db",
  "Schema",
  "SystemFunction",
  "Table db",
  "Udf",
  "UserVariable",
  "View db",
];

it.each([
  ["SELECT |", calls],
  [
    "SELECT | FROM t1 AS a, s.t2 y",
    ["Column s+db t1+t2", ...calls].map((each) => each.replace(/^(Table|View) db/, "$1 s")),
  ],
  ["SELECT a.| FROM s1.t1 AS A", ["Column a+db+s1 a+t1", "Function a", "Table a", "View a"]],
  ["SELECT * FROM s.|", ["Table s", "View s"]],
  ["SELECT * FROM |", ["Schema", "Table db", "View db"]],
  ["SELECT a FROM t1 WHERE a IN (SELECT b FROM t2 WHERE |)", ["Column db t1+t2", ...calls]],
  ["SELECT (SELECT x FROM t2), | FROM t1, (SELECT 1 FROM t3) d", ["Column db t1", ...calls]],
  ["UPDATE LOW_PRIORITY t SET |", ["Column db t", "Schema", "Table db", "View db"]],
  ["INSERT INTO s.t (|", ["Column s+db t", "Schema", "Table s", "View s"]],
  ["INSERT INTO t SELECT | FROM u", ["Column db u", ...calls]],
  ["ALTER TABLE s.t ALTER COLUMN |", ["Column s t"]],
  ["CREATE INDEX i ON t (|", ["Column db t"]],
  ["CREATE TRIGGER r BEFORE INSERT ON s.t FOR EACH ROW SET NEW.|", ["Column s t"]],
  ["DROP EVENT s.|", ["Event s"]],
  ["DROP TRIGGER |", ["Schema", "Trigger "]],
  ["CALL |", ["Procedure db", "Schema"]],
  ["SET |", ["SystemVariable", "UserVariable"]],
  ["SELECT @@global.|", ["SystemVariable"]],
  ["SELECT a COLLATE ut|", ["Collation"]],
  ["SELECT t.a FROM t x|", []],
  ["GRANT SELECT ON t TO |", ["User"]],
])("lists objects for %s", (text, expected) => {
  expect(objects(text)).toEqual([...expected].sort());
});

it.each([
  ["SELECT 'ab|c'", true],
  ["SELECT 'ab|", false],
  ["SELECT 1 -- a|", false],
  ["SELECT /* a| */ 1", false],
])("offers nothing in %s", (text, isQuoted) => {
  const nothing = { keywords: [], functions: [], dbObjects: [], tables: [] };
  expect(complete(text)).toEqual({ isQuoted, ...nothing });
});

describe("keywords", () => {
  it.each([
    ["SELECT a FROM t |", ["GROUP BY", "ORDER BY", "WHERE"], ["SELECT", "FROM"]],
    ["SELECT | FROM t", ["DISTINCT", "DISTINCTROW", "CASE"], ["CREATE", "FLOAT_NUMBER"]],
    ["DROP |", ["DATABASE", "SCHEMA", "TABLE"], ["SELECT"]],
    ["GRANT |", ["SELECT", "EXECUTE"], ["ACCOUNT"]],
  ])("offers the right ones for %s", (text, offered, others) => {
    const { keywords } = complete(text);
    expect(keywords).toEqual(expect.arrayContaining(offered));
    expect(keywords.filter((word) => others.includes(word))).toEqual([]);
  });

  it("follows the server's version and SQL modes, whatever was asked before", () => {
    const offersQualify = (version: number) =>
      complete("SELECT a FROM t |", { version }).keywords.includes("QUALIFY");
    expect([80000, 90500, 80000].map(offersQualify)).toEqual([false, true, false]);
    const modes = ["HIGH_NOT_PRECEDENCE", ""];
    const nots = modes.map((sqlMode) =>
      complete("SELECT a |", { sqlMode }).keywords.filter((word) => /^NOT/.test(word)),
    );
    expect(nots).toEqual([["NOT"], ["NOT"]]);
  });
});
