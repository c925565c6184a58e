import { expect, it } from "vitest";
import { DBType } from "../../../base/connection-details";
import { QueryType } from "../../../base/statement-kinds";
import { explained, isRepeatable, parameterValues } from "./prepare";

const { ExplainStatement, Select, Update } = QueryType;
const plan = { explain: true };
const run = { explainAnalyze: true };

it.each([
  ["select 1", Select, plan, "explain format=tree select 1"],
  ["update t set a = 1", Update, run, "explain analyze update t set a = 1"],
  ["EXPLAIN select 1", ExplainStatement, plan, "explain format=tree select 1"],
  ["explain format = json select 1", ExplainStatement, plan, "explain format=tree select 1"],
  ["Explain Analyze select 1", ExplainStatement, plan, "Explain Analyze select 1"],
  ["EXPLAIN select 1", ExplainStatement, run, "explain analyze select 1"],
])("asks a server for the plan of %s", (sql, queryType, options, expected) => {
  expect(explained(sql, queryType, options, DBType.Ostra)).toBe(expected);
});

it.each([
  ["delete from t", QueryType.Delete, "explain query plan delete from t"],
  ["EXPLAIN select 1", ExplainStatement, "explain query plan select 1"],
  ["explain QUERY plan select 1", ExplainStatement, "explain query plan select 1"],
])("asks SQLite for the plan of %s, which never runs it", (sql, queryType, expected) => {
  expect(explained(sql, queryType, run, DBType.Sqlite)).toBe(expected);
});

it("takes given parameter values by name, in the order of the statement", () => {
  const found = [["a", "1"], ["b", "2"], ["a", "3"]] as const; // biome-ignore format: a row
  expect(parameterValues(found, [["b", "x"]])).toEqual(["1", "x", "3"]);
});

it.each([
  ["select 1", Select, true],
  ["show tables", QueryType.ShowTables, true],
  ["show rest services", QueryType.Rest, true],
  ["drop rest service /a", QueryType.Rest, false],
  ["explain delete from t", ExplainStatement, true],
  ["explain analyze format=tree (select 1)", ExplainStatement, true],
  ["explain analyze delete from t where a in (select 1)", ExplainStatement, false],
  ["call p()", QueryType.Call, false],
  ["insert into t values (1) returning a", QueryType.Insert, false],
  ["pragma foreign_keys = 0", QueryType.Pragma, false],
  ["with a as (select 1) select * from a", QueryType.Unknown, true],
  ["with a as (select 1) delete from t", QueryType.Unknown, false],
  ["pragma main.table_info(t)", QueryType.Pragma, true],
])("may %s be sent again unasked?", (sql, queryType, expected) => {
  expect(isRepeatable(sql, queryType)).toBe(expected);
});
