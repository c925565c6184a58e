import type { ResultSink } from "../../../engine";
import { serverError } from "../../errors";
import { withDefaultsMoved } from "../../pieces/stamps";
import { quoteName } from "../../pieces/translation";
import { readExpression } from "../../reading/expressions";
import type { CreateTable, TableElements } from "../../reading/tables";
import type { Run, ServerSession } from "../../session/server-session";
import { keyTexts, tableText } from "../../storage/table-text";
import { columnsIn } from "../../translating/expression-tree";
import { translateQuery } from "../../translating/queries";
import type { ColumnType } from "../../types/column-type";
import type { DefaultValue, TableDefinition } from "../../types/definitions";
import { findNamed, type ObjectName, sameName, tableKey } from "../../types/names";
import { changeStructure, schemaForChange } from "../structure";
import { build, checkForeignKeys, startNumbersAt } from "./build";
import { inSchema, requireCalls } from "./defaults";
import { dropTemporary } from "./drop";
import { followColumns } from "./expressions";
import { newTable } from "./table-definition";

/** What a statement says of columns, with their defaults as the files keep them. */
export function withKeptDefaults<Elements extends Pick<TableElements, "columns">>(
  { home, zone }: ServerSession,
  schema: string,
  elements: Elements,
): Elements {
  const columns = withDefaultsMoved(elements.columns, zone, home);
  return {
    ...elements,
    columns: columns.map((one) => ({ ...one, default: inSchema(schema, one.default) })),
  };
}

/** Answers how many rows the new table has got from its query. */
export function createTable(session: ServerSession, node: CreateTable, run: Run): number {
  const schema = schemaForChange(session, node.table);
  const { schemas } = session.connection;
  const { name } = node.table;
  const isTaken = node.temporary
    ? session.temporaryTables.has(tableKey(schema, name))
    : schemas.file(schema).object("table", name) || schemas.file(schema).object("view", name);
  if (isTaken) {
    session.warnings.refuse(serverError("tableExists", name), node.ifNotExists);
    return 0;
  }
  const definition = node.like
    ? copyOf(session, node.like, name)
    : newTable(
        withColumnsOfQuery(session, withKeptDefaults(session, schema, node), run),
        schemas.find(schema)!,
      );
  followColumns(session.parse, definition);
  for (const column of definition.columns) requireCalls(session, column.default);
  checkForeignKeys(session, schema, definition);
  if (!node.temporary) {
    let rowsAffected = 0;
    changeStructure(session, schema, (t) => {
      build(session, t, schema, definition);
      schemas.save(schema, "table", definition);
      startNumbersAt(session, schema, definition, node.options.autoIncrement);
      rowsAffected = fill(session, node, schema, run);
    });
    return rowsAffected;
  }
  createTemporary(session, schema, definition);
  try {
    return fill(session, node, schema, run);
  } catch (error) {
    // Without its rows the table is not what was asked for.
    dropTemporary(session, schema, definition);
    throw error;
  }
}

/** Gives a new table the rows of its query, which last as the table does. */
function fill(
  session: ServerSession,
  { table, duplicates, query }: CreateTable,
  schema: string,
  run: Run,
): number {
  if (!query) return 0;
  const { columns } = translateQuery(session.translation(run), query);
  let filled = 0;
  const end: ResultSink["end"] = ({ rowsAffected }) => {
    filled = rowsAffected;
  };
  session.perform(
    {
      kind: "insert",
      replace: duplicates === "REPLACE",
      ignore: duplicates === "IGNORE",
      table: { schema, name: table.name },
      columns: columns.map((column) => column.name),
      query,
    },
    { ...run, sink: { columns() {}, row() {}, end } },
  );
  return filled;
}

function createTemporary(
  session: ServerSession,
  schema: string,
  definition: TableDefinition,
): void {
  const t = session.translation(undefined, schema);
  const name = `${schema}.${definition.name}`;
  const table = `temp.${quoteName(name)}`;
  const text = [
    tableText(t, { ...definition, foreignKeys: [] }, table),
    ...keyTexts(t, { ...definition, name }, "temp"),
  ].join("; ");
  // After a rollback SQLite has a dropped one again.
  session.connection.database.exec(`DROP TABLE IF EXISTS ${table}; ${text}`);
  const key = tableKey(schema, definition.name);
  session.temporaryTables.set(key, { schema, definition, text });
}

/** What is kept where nobody knows how long the values of an expression become. */
const ofAnyLength: Record<string, ColumnType> = {
  char: { name: "longtext" },
  varchar: { name: "longtext" },
  varbinary: { name: "longblob" },
  binary: { name: "longblob" },
};

/**
 * CREATE TABLE … SELECT takes the columns of the query that it does not declare itself. Those of tables
 * keep what is said of their values, but neither count nor calculate any more.
 */
function withColumnsOfQuery(session: ServerSession, node: CreateTable, run: Run): CreateTable {
  if (!node.query) return node;
  const { columns } = translateQuery(session.translation(run), node.query);
  const missing = columns.filter(
    (column) => !node.columns.some((one) => sameName(one.name, column.name)),
  );
  const isHere = (path: string[]) => findNamed([...node.columns, ...missing], path.at(-1)!);
  // The query can leave out what a default is worked out from.
  const isWhole = (given?: DefaultValue) =>
    given?.kind !== "expression" ||
    columnsIn(session.parse(given.expression, readExpression)).every(isHere);
  return {
    ...node,
    columns: [
      ...node.columns,
      ...missing.map(({ declared, name, type = { name: "varchar", length: 1 } }) => ({
        name,
        type: (type.length === undefined && ofAnyLength[type.name]) || type,
        nullable: declared?.nullable ?? true,
        default: isWhole(declared?.default) ? declared?.default : undefined,
        comment: declared?.comment ?? "",
      })),
    ],
  };
}

function copyOf(session: ServerSession, like: ObjectName, name: string): TableDefinition {
  const found = session.translation().table(like);
  if (found.kind !== "table") throw serverError("notATable", found.schema, like.name, "BASE TABLE");
  const definition = structuredClone(found.definition);
  // No two checks of a schema have one name.
  const checks = definition.checks.map((one, index) => ({
    ...one,
    name: `${name}_chk_${index + 1}`,
  }));
  return {
    ...definition,
    name,
    checks,
    foreignKeys: [],
    vectorStore: undefined,
  };
}
