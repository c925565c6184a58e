/*
 * Checks the SQLite language service through its public methods, on short texts with the expected
 * results beside them. The calls go to one shared service that loads the text it is given, so the
 * cases need no set-up of their own. Results are mostly turned into plain strings before the
 * comparison, which keeps the tables short. One paging test takes its expected values from a real
 * in-memory SQLite database instead of a table.
 */
import Database from "better-sqlite3";
import { describe, expect, it } from "vitest";
import { QueryType } from "../../base/statement-kinds";
import { CompletionKind } from "../common/service-enums";
import { SQLiteParsingServices } from "./parsing-services";

const services = SQLiteParsingServices.instance;

// The kind is read from the tokens without a parse, so unfinished statements such as a lone CREATE
// have an expected kind too.
it.each([
  ["  select 1", QueryType.Select],
  ["-- x\nSELECT 1", QueryType.Select],
  ["/* x */", QueryType.Unknown],
  ["CREATE", QueryType.Ambiguous],
  ["CREATE TEMP VIEW v AS SELECT 1", QueryType.CreateView],
  ["CREATE TEMP", QueryType.Unknown],
  ["CREATE UNIQUE INDEX i ON t (a)", QueryType.CreateIndex],
  ["ROLLBACK TRANSACTION TO s", QueryType.RollbackSavePoint],
  ["ROLLBACK TRANSACTION", QueryType.RollbackWork],
  ["WITH c AS (SELECT 1) SELECT * FROM c", QueryType.Unknown],
])("tells the kind of %j", (sql, expected) => {
  // Both sides go through the reverse mapping of the enum, so a failure shows the names of the
  // kinds and not their numbers.
  expect(QueryType[services.determineQueryType(sql)]).toBe(QueryType[expected]);
});

// Each expected string holds the offset, the length and the message. The emoji counts as two
// UTF-16 units, which puts the "a" behind ORDER at 25.
it.each([
  ["SELECT * FROM", ["9 4 Statement is incomplete, expecting a name"]],
  ["SELECT '😀' FROM t ORDER a", ["25 1 Missing BY"]],
  ["SELECT a,, b", ['9 1 "," is not valid at this position, expecting an expression']],
  ["BEGIN missing", ['6 7 Extraneous input "missing" found, expecting the end of the statement']],
  ["SELECT 1", []],
])("marks the errors of %j", (sql, expected) => {
  expect(services.errorCheck(sql)).toBe(expected.length === 0);
  // This call takes no text: it reads the errors that errorCheck has just left in the service, so
  // the two must stay in this order.
  const errors = services.errorsWithOffset(0);
  expect(errors.map((each) => `${each.charOffset} ${each.length} ${each.message}`)).toEqual(
    expected,
  );
});

describe("paging", () => {
  // The columns are the text, the query after paging, whether the result is updatable, and its
  // table. An undefined query stands for the unchanged text, through the default value in the
  // parameter list.
  it.each([
    ["SELECT * FROM t", "SELECT * FROM t LIMIT 0, 11", true, "t"],
    ["SELECT * FROM main.t; -- c", "SELECT * FROM main.t LIMIT 0, 11; -- c", true, "main.t"],
    ["SELECT * FROM t LIMIT 5", "SELECT * FROM t LIMIT 5", true, "t"],
    ["SELECT t.* FROM t", "SELECT t.* FROM t LIMIT 0, 11", false, "t"],
    ["SELECT a FROM (t)", "SELECT a FROM (t) LIMIT 0, 11", true, "t"],
    ["SELECT DISTINCT a FROM t", "SELECT DISTINCT a FROM t LIMIT 0, 11", false, "t"],
    ["SELECT a + 1 FROM t", "SELECT a + 1 FROM t LIMIT 0, 11", false, "t"],
    ["SELECT a, max(b) FROM t", "SELECT a, max(b) FROM t LIMIT 0, 11", false, "t"],
    ["SELECT a, median(b) FROM t LIMIT 1", undefined, false, "t"],
    ["SELECT a, (SELECT max(b) FROM u) FROM t LIMIT 1", undefined, true, "t"],
    ["SELECT name FROM pragma_table_info('t') LIMIT 1", undefined, false, ""],
    ["SELECT a FROM t, u", "SELECT a FROM t, u LIMIT 0, 11", false, ""],
    ["SELECT 1; SELECT 2", "SELECT 1 LIMIT 0, 11; SELECT 2", false, ""],
    // The word after a table is its alias only where nothing else fits.
    [
      "SELECT a FROM t EXCEPT SELECT b FROM u",
      "SELECT a FROM t EXCEPT SELECT b FROM u LIMIT 0, 11",
      false,
      "",
    ],
    ["SELECT 1 UNION VALUES (2)", "SELECT 1 UNION VALUES (2)", false, ""],
    ["EXPLAIN SELECT * FROM t", "EXPLAIN SELECT * FROM t", false, ""],
    ["SELEC 1", "SELEC 1", false, undefined],
  ])("%s", (sql, query = sql, updatable, fullTableName) => {
    // Offset 0 and count 11 are where the "LIMIT 0, 11" of the table comes from.
    const page = services.preprocessStatement(sql, 0, "", 0, 11);
    expect(page).toMatchObject({ query, changed: query !== sql, updatable });
    // Compared apart from the rest, because a text that does not parse gives a result without this
    // property, and toBe accepts that as undefined.
    expect(page.fullTableName).toBe(fullTableName);
  });

  // A title may be the name of a column and still hold something else. "a AS b" is called b but
  // shows the values of a, so b is listed. "t.a AS A" differs from its column in case alone, so it
  // is not.
  it("names the titles, as SQLite gives them, that do not stand for their own column", () => {
    const database = new Database(":memory:");
    database.exec('CREATE TABLE t (id INTEGER PRIMARY KEY, a, b, "c ""d""")');
    const sql = `SELECT id, a AS b, b "x ""y""", A, t.a AS A, [c "d"], a+ 1, -b AS id2, b AS rank, (a), 'x' FROM t`;
    const columns = database.prepare(sql).columns();
    // SQLite reports no column for a computed value, so such a title counts as foreign. The column
    // names of the table are in lower case, which is why folding the title is enough.
    const foreign = columns.filter(({ name, column }) => name.toLowerCase() !== column);
    const { updatable, readOnlyTitles } = services.preprocessStatement(sql, 0, "", 0, 1);
    expect([updatable, readOnlyTitles]).toEqual([true, foreign.map(({ name }) => name)]);
  });
});

// The semicolon belongs directly behind the statement. Put at the end of the text, it would become
// part of the comment in the first case.
it.each([
  ["SELECT 1 -- c", "SELECT 1; -- c"],
  ["SELECT 1;", "SELECT 1;"],
  ["SELEC 1", "SELEC 1"],
])("ends %j with a semicolon", (sql, expected) => {
  expect(services.checkAndAddSemicolon(sql)).toEqual([expected, expected !== sql]);
});

// Offset 8 lies inside ABS, which spans 7 to 9. Offset 11 is the x, an identifier too, but one
// without an entry in the function help.
it("explains a function under the pointer", async () => {
  expect(await services.getQuickInfo("SELECT ABS(x)", 8)).toMatchObject({
    name: "abs",
    definition: { text: "ABS", span: { start: 7, length: 3 } },
    description: [expect.stringMatching(/^abs\n\n/), "_**Built-In Scalar Function**_"],
  });
  expect(await services.getQuickInfo("SELECT ABS(x)", 11)).toBeUndefined();
});

// The offset 10 of the statement is added to each token. The string takes 4 units: two quotes and
// an emoji of two. The last entry is the end token, which has a place but no length.
it("gives every character of a statement to a scope, in UTF-16 units", async () => {
  const tokens = await services.tokenize([{ text: "WINDOW '😀'+1 ^", offset: 10 }]);
  expect(tokens.map(({ type, offset, length }) => `${type} ${offset} ${length}`)).toEqual([
    "keyword 10 6",
    " 16 1",
    "string 17 4",
    "operator 21 1",
    "number 22 1",
    " 23 1",
    "invalid 24 1",
    " 25 0",
  ]);
});

describe("completion", () => {
  // The first bar in the text marks the caret and is taken out before the call. The texts have one
  // line, so the column equals the offset.
  function complete(text: string) {
    const offset = text.indexOf("|");
    const sql = text.replace("|", "");
    return services.getCompletionsAtPosition(sql, offset, 1, offset, "main");
  }

  /** The objects to list as "Kind schemas/tables", each once. */
  function objects(text: string): string[] {
    // The parts that an object lacks are left out. "Column main t1+t2" has schemas and tables,
    // while "Column a+c" has just the names of the columns that a subquery yields.
    const listed = complete(text).dbObjects.map(({ kind, names, schemas, tables }) => {
      const sets = [schemas, tables, names].map((set) => set && [...set].join("+"));
      return [CompletionKind[kind], ...sets.filter((set) => set !== undefined)].join(" ");
    });
    // Sorting keeps the expectations free of the order in which the service lists its objects.
    return [...new Set(listed)].sort();
  }

  const inMain = ["Table main", "View main"];
  // Several cases are about which tables are in reach. A subquery offers the columns of the query
  // around it as well, hence t1+t2, while the u of a finished subquery does not show up outside
  // it.
  it.each([
    ["SELECT | FROM t", ["Column main t", "Schema", "SystemFunction", ...inMain]],
    ["SELECT x.| FROM t AS x", ["Column x+main+ x+t", "Table x", "View x"]],
    ["SELECT * FROM main.|", ["SystemFunction", ...inMain]],
    ["SELECT * FROM ma|", ["Schema", "SystemFunction", ...inMain]],
    ["ANALYZE main.|", ["Index main", ...inMain]],
    ["SELECT (SELECT 1 FROM u), t.| FROM s.t", ["Column t+main t", "Table t", "View t"]],
    [
      "SELECT * FROM t1 WHERE a IN (SELECT | FROM t2)",
      ["Column main t1+t2", "Schema", "SystemFunction", ...inMain],
    ],
    ["SELECT * FROM t1 a LEFT JOIN s.t2 b ON b.|", ["Column b+main+s b+t2", "Table b", "View b"]],
    ["DROP TRIGGER |", ["Schema", "Trigger main"]],
    ["CREATE TABLE t (a REFERENCES |", ["Schema", ...inMain]],
    ["SELECT X.| FROM t AS x", ["Column X+main+ X+t", "Table X", "View X"]],
    ["SELECT a FROM t -- |", []],
    ["SELECT 'a' || 'b|", []],
    ["SELECT t.a| FROM t, u", ["Column t+main t", "Table t", "View t"]],
    ["UPDATE OR IGNORE s.t SET |", ["Column s+main t", "Schema", "Table s", "View s"]],
    ["INSERT INTO t (a, |) SELECT b, c FROM u", ["Column main t", "Schema", ...inMain]],
    [
      "CREATE TRIGGER r AFTER INSERT ON t BEGIN DELETE FROM u WHERE |; END",
      ["Column main u", "Schema", "SystemFunction", ...inMain],
    ],
    [
      "SELECT d.| FROM t LEFT JOIN (SELECT a, b AS c FROM u) d ON 1",
      ["Column a+c", "Table d", "View d"],
    ],
    ["SELECT 1 FROM (SELECT a FROM u) WHERE |", ["Schema", "SystemFunction", ...inMain]],
    ["INSERT INTO t SELECT | FROM u", ["Column main u", "Schema", "SystemFunction", ...inMain]],
  ])("lists objects for %s", (text, expected) => {
    expect(objects(text)).toEqual(expected);
  });

  it("offers keywords with those that must follow, and never the words of names", () => {
    const behindTable = complete("SELECT 1; SELECT * FROM t |").keywords;
    expect(behindTable).toEqual(expect.arrayContaining(["GROUP BY", "ORDER BY", "WHERE"]));
    expect(behindTable).not.toContain("SELECT");
    const { keywords, functions } = complete("SELECT | FROM t");
    expect(keywords).toEqual(expect.arrayContaining(["DISTINCT", "CASE", "NOT"]));
    expect(keywords).not.toContain("ABORT");
    expect(functions).toContain("cast()");
    // No alias, though the grammar would take it for one.
    expect(complete("SELECT * FROM t LEFT |").keywords).toEqual(["OUTER", "JOIN"]);
  });

  // The text joins 90 conditions with AND and OR. Following each reading separately would multiply
  // the work with every condition added, so this case guards the running time as well as the
  // result.
  it("follows a long condition, which has countless readings, once", () => {
    const condition = "a = 1 AND b IN (1, 2) OR c LIKE 'x' AND ".repeat(30);
    expect(objects(`SELECT * FROM t WHERE ${condition}|`)).toContain("Column main t");
  });

  it("tells a quoted name", () => {
    expect([complete('SELECT "a|"').isQuoted, complete("SELECT a|").isQuoted]).toEqual([
      true,
      false,
    ]);
  });
});
