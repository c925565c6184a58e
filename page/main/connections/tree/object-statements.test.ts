import Database from "better-sqlite3";
import { expect, it } from "vitest";
import { CdmEntityType } from "../../../app/entries/entity-types";
import { DBType } from "../../../base";
import type { CdmEntry } from "./cdm-entry";
import {
  createScript,
  createStatementQuery,
  dropStatement,
  qualifiedName,
} from "./object-statements";

const entry = (type: CdmEntityType, caption: string, parent?: CdmEntry, language?: string) =>
  ({ type, caption, parent, language }) as unknown as CdmEntry;

const schema = entry(CdmEntityType.Schema, "s`1");
const schemaGroup = entry(CdmEntityType.SchemaGroup, "Tables", schema);
const table = entry(CdmEntityType.Table, "t", schemaGroup);
const tableGroup = entry(CdmEntityType.TableGroup, "Columns", table);
const view = entry(CdmEntityType.View, "v", schemaGroup);

it.each([
  [schema, "`s``1`", "drop schema `s``1`"],
  [view, "`s``1`.`v`", "drop view `s``1`.`v`"],
  [
    entry(CdmEntityType.Column, "c", tableGroup),
    "`s``1`.`t`.`c`",
    "alter table `s``1`.`t` drop column `c`",
  ],
])("names and drops an entry: %#", (dropped, name, statement) => {
  expect(qualifiedName(dropped)).toBe(name);
  expect(dropStatement(dropped)).toBe(statement);
});

it.each([
  [DBType.Ostra, CdmEntityType.Table, "show create table `s``1`.`it's`", 1],
  [DBType.Ostra, CdmEntityType.Event, "show create event `s``1`.`it's`", 3],
  [
    DBType.Sqlite,
    CdmEntityType.View,
    "select sql from `s``1`.sqlite_schema where type = 'view' and name = 'it''s'",
    0,
  ],
])("asks a server of type %s for the statement of kind %i", (dbType, type, sql, column) => {
  const named = { ...entry(type, "it's", schemaGroup), connection: { details: { dbType } } };
  expect(createStatementQuery(named as unknown as CdmEntry)).toEqual({ sql, column });
});

it("copies an SQLite table with its indexes", () => {
  const database = new Database(":memory:");
  const statements = [
    "CREATE TABLE t (a UNIQUE, b)",
    "CREATE INDEX filled ON t (b) WHERE b > 0",
    "CREATE INDEX whole ON t (a + b)",
  ];
  database.exec(`${statements.join(";")}; create table u (a); create index t_u on u (a)`);
  const main = entry(CdmEntityType.Schema, "main");
  const details = { dbType: DBType.Sqlite };
  const copied = {
    ...entry(CdmEntityType.Table, "t", { parent: main } as CdmEntry),
    connection: { details },
  };
  const { sql } = createStatementQuery(copied as unknown as CdmEntry);
  expect(database.prepare(sql).pluck().get()).toBe(statements.join(";\n"));
});

const procedure = (language = "SQL") =>
  entry(CdmEntityType.StoredProcedure, "p$1", schemaGroup, language);

it("replaces the name of a routine in its header alone", () => {
  const body = "BEGIN\n  SELECT 'procedure `p$1`';\n  DROP PROCEDURE `p$1`;\nEND";
  const text = `CREATE DEFINER=\`a procedure \`@\`%\` PROCEDURE \`p$1\`()\n${body}`;
  expect(createScript(procedure(), text)).toBe(
    `CREATE DEFINER=\`a procedure \`@\`%\` procedure \`s\`\`1\`.\`p$1\`()\n${body}`,
  );
});

const name = "`s``1`.`p$1`";

it.each([
  ["SQL", {}, `DELIMITER %%\nCREATE PROCEDURE ${name}() SELECT 1%%\nDELIMITER ;`],
  [
    "SQL",
    { includeDrop: true },
    `DELIMITER %%\nDROP PROCEDURE IF EXISTS ${name}%%\nCREATE PROCEDURE ${name}() SELECT 1%%\nDELIMITER ;`,
  ],
  ["JAVASCRIPT", {}, `DELIMITER ;\nCREATE PROCEDURE ${name}() SELECT 1;\nDELIMITER ;`],
  [
    "JAVASCRIPT",
    { includeDrop: true, bareStatement: true },
    `DROP PROCEDURE IF EXISTS ${name};\nCREATE PROCEDURE ${name}() SELECT 1;`,
  ],
])("scripts a routine in %s with %j", (language, options, script) => {
  const all = { useDelimiter: true, upperCase: true, ...options };
  expect(createScript(procedure(language), "CREATE PROCEDURE `p$1`() SELECT 1", all)).toBe(script);
});

it.each([
  [entry(CdmEntityType.Trigger, "p$1", tableGroup), "TRIGGER", "AFTER INSERT ON `t` FOR EACH ROW"],
  [entry(CdmEntityType.Event, "p$1", schemaGroup), "EVENT", "ON SCHEDULE EVERY 1 DAY DO"],
])("never leaves the body of a program without DELIMITER lines: %#", (program, kind, rest) => {
  const body = `${rest} BEGIN\n  DELETE FROM u;\nEND`;
  const definer = "CREATE DEFINER=`root`@`localhost`";
  expect(createScript(program, `${definer} ${kind} \`p$1\` ${body}`, { upperCase: true })).toBe(
    `DELIMITER %%\n${definer} ${kind} ${name} ${body}%%\nDELIMITER ;`,
  );
});
