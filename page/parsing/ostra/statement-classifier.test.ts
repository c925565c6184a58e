import { expect, it } from "vitest";
import { QueryType } from "../../base/statement-kinds";
import { OstraWordServices } from "./word-services";

it.each([
  ["", "Unknown"],
  ["ALTER", "Ambiguous"],
  ["CREATE OR REPLACE VIEW v AS SELECT 1", "CreateView"],
  ["CREATE DEFINER = 'u'@'h' SQL SECURITY INVOKER VIEW", "CreateView"],
  ["CREATE DEFINER = u@h TRIGGER t", "CreateTrigger"],
  ["CREATE DEFINER = CURRENT_USER() FUNCTION f RETURNS", "CreateUdf"],
  ["CREATE DEFINER = 'u'@'h'", "Ambiguous"],
  ["/*!80024 CREATE */ /* x */ TABLE t", "CreateTable"],
  ["((SELECT 1))", "Select"],
  ["ROLLBACK WORK TO s", "RollbackSavePoint"],
  ["SET AutoCommit = 1", "SetAutoCommit"],
  ["SHOW FULL PROCESSLIST", "ShowProcessList"],
  ["SHOW COUNT(*) ERRORS", "ShowErrors"],
  ["SHOW CREATE REST SERVICE", "Rest"],
  ["EXPLAIN t", "ExplainTable"],
  ["EXPLAIN (SELECT 1)", "ExplainStatement"],
  ["EXPLAIN SELECT 1", "ExplainStatement"],
  ["EXPLAIN EXTENDED", "ExplainTable"],
  ["EXPLAIN EXTENDED UPDATE t SET a = 1", "ExplainStatement"],
  ["USE REST SERVICE /a", "RestUse"],
])("classifies %j as %s", (sql, kind) => {
  expect(QueryType[OstraWordServices.instance.determineQueryType(sql, 90500, "")]).toBe(kind);
});
