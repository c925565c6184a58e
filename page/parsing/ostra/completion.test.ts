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
  const listed = complete(text).dbObjects.map(({ kind, names, schemas, tables }) => {
    const sets = [schemas, tables, names].map((set) => set && [...set].join("+"));
    return [CompletionKind[kind], ...sets.filter((set) => set !== undefined)].join(" ");
  });
  return [...new Set(listed)].sort();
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
    ["Column s+db t1+t2", "Table a+y", ...calls].map((each) => {
      return each.replace(/^(Table|View) db/, "$1 s");
    }),
  ],
  ["SELECT a.| FROM s1.t1 AS A", ["Column a+db+s1 a+t1", "Function a", "Table a", "View a"]],
  ["SELECT * FROM s.|", ["Table s", "View s"]],
  ["SELECT * FROM |", ["Schema", "Table db", "View db"]],
  ["SELECT a FROM t1 WHERE a IN (SELECT b FROM t2 WHERE |)", ["Column db t1+t2", ...calls]],
  [
    "SELECT (SELECT x FROM t2), | FROM t1, (SELECT 1 FROM t3) d",
    ["Column db t1", "Table d", ...calls],
  ],
  ["UPDATE LOW_PRIORITY t SET |", ["Column db t", "Schema", "Table db", "View db"]],
  ["INSERT INTO s.t (|", ["Column s+db t", "Schema", "Table s", "View s"]],
  ["INSERT INTO t SELECT | FROM u", ["Column db u", ...calls]],
  ["SELECT concat(a, | FROM t", ["Column db t", ...calls]],
  ["SELECT f(s.| FROM t", ["Column s+db s", "Function s", "Table s", "View s"]],
  ["ALTER TABLE s.t ALTER COLUMN |", ["Column s t"]],
  ["CREATE INDEX i ON t (|", ["Column db t"]],
  ["CREATE TRIGGER r BEFORE INSERT ON s.t FOR EACH ROW SET NEW.|", ["Column s t"]],
  ["DROP EVENT s.|", ["Event s"]],
  ["DROP TRIGGER |", ["Schema", "Trigger "]],
  ["CALL |", ["Procedure db", "Schema"]],
  ["SET |", ["SystemVariable", "UserVariable"]],
  ["SET a = 1, GLOBAL max|", ["SystemVariable"]],
  ["SELECT @@global.|", ["SystemVariable"]],
  ["SELECT a COLLATE ut|", ["Collation"]],
  ["SELECT t.a FROM t x|", []],
  ["SELECT a FROM t ORDER BY a |", []],
  ["GRANT SELECT ON t TO |", ["User"]],
  ["SELECT * FROM t JOIN u USING (|", ["Column db t+u"]],
  ["UPDATE t JOIN u USING (|", ["Column db t+u"]],
  ["CREATE TABLE t (a INT, FOREIGN KEY (a) REFERENCES s.u (|", ["Column s+db u"]],
  ["WITH x AS (SELECT 1) SELECT * FROM |", ["Schema", "Table db", "Table x", "View db"]],
  ["WITH x AS (SELECT * FROM |", ["Schema", "Table db", "View db"]],
  [
    "WITH RECURSIVE x AS (SELECT 1 a UNION SELECT * FROM |",
    ["Schema", "Table db", "Table x", "View db"],
  ],
  ["SELECT * FROM (WITH x AS (SELECT 1) SELECT 1) t, |", ["Schema", "Table db", "View db"]],
  [
    "WITH x (a, b) AS (SELECT 1, 2) SELECT x.| FROM x",
    ["Column a+b", "Function x", "Table x", "View x"],
  ],
  [
    "WITH x AS (SELECT u.a, 1 + b, 1 + b c FROM u) SELECT x.| FROM x",
    ["Column a+c", "Function x", "Table x", "View x"],
  ],
  [
    "WITH x AS (SELECT *, 1 AS n FROM s.t), y AS (SELECT x.* FROM x, u) SELECT z.| FROM y z",
    ["Column n", "Column z+db++s z+t", "Function z", "Table z", "View z"],
  ],
  [
    "SELECT d.| FROM s.t u JOIN (SELECT u.a, count(*) n, v.* FROM v) AS D ON 1",
    ["Column a+n", "Column d+db d+v", "Function d", "Table d", "View d"],
  ],
])("lists objects for %s", (text, expected) => {
  expect(objects(text)).toEqual([...expected].sort());
});

it.each([
  ["SELECT 'ab|c'", true],
  ["SELECT 'ab|", false],
  ["SELECT 1 -- a|", false],
  ["SELECT /* a| */ 1", false],
  ["SELECT 1.|", false],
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
