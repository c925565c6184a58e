import { CdmEntityType, dbObjectTypeNames } from "../../../app/entries/entity-types";
import { DBType, quoteIdentifier, sqliteTextLiteral } from "../../../base";
import type { CdmEntry } from "./cdm-entry";

/** The name of a schema object with all that it lies in, each part quoted. */
export function qualifiedName(entry: CdmEntry): string {
  return nameParts(entry).map(quoteIdentifier).join(".");
}

function nameParts(entry: CdmEntry): string[] {
  const { caption, parent, type } = entry;
  switch (type) {
    case CdmEntityType.Schema:
      return [caption];
    case CdmEntityType.Table:
    case CdmEntityType.View:
    case CdmEntityType.Jdv:
    case CdmEntityType.StoredProcedure:
    case CdmEntityType.StoredFunction:
    case CdmEntityType.Library:
    case CdmEntityType.Event:
      return [parent!.parent!.caption, caption];
    case CdmEntityType.Trigger:
    case CdmEntityType.Column:
    case CdmEntityType.Index:
    case CdmEntityType.ForeignKey:
      // A view holds its columns itself, a table in groups.
      return [
        ...nameParts(parent!.type === CdmEntityType.TableGroup ? parent!.parent! : parent!),
        caption,
      ];
    default:
      throw new Error(`Cannot determine the fully qualified name of the item ${caption}`);
  }
}

/** How statements call it: a trigger has a name of its own in the schema, whatever its table. */
function nameInSchema(entry: CdmEntry): string {
  if (entry.type !== CdmEntityType.Trigger) return qualifiedName(entry);
  return [nameParts(entry)[0], entry.caption].map(quoteIdentifier).join(".");
}

/** Columns, indexes and keys belong to a table, so they go by way of it. */
export function dropStatement(entry: CdmEntry): string {
  const name = quoteIdentifier(entry.caption);
  const [schema, table] = nameParts(entry).map(quoteIdentifier);
  switch (entry.type) {
    case CdmEntityType.Column:
      return `alter table ${schema}.${table} drop column ${name}`;
    case CdmEntityType.ForeignKey:
      return `alter table ${schema}.${table} drop foreign key ${name}`;
    case CdmEntityType.Index:
      return entry.connection?.details.dbType === DBType.Sqlite
        ? `drop index ${schema}.${name}`
        : `drop index ${name} on ${schema}.${table}`;
    default:
      return `drop ${dbObjectTypeNames.get(entry.type)} ${nameInSchema(entry)}`;
  }
}

/** On a server, indexes and keys come with the statement of their table. */
export function hasCreateStatement({ caption, connection, type }: CdmEntry): boolean {
  if (connection?.details.dbType !== DBType.Sqlite) return withCreateStatement.has(type);
  // Those of keys come with the table there, too.
  if (type === CdmEntityType.Index) return !caption.startsWith("sqlite_autoindex_");
  return withCreateStatement.has(type) && type !== CdmEntityType.Schema;
}

/** What to ask for the statement that has made an object, and the column that answers it. */
export function createStatementQuery(entry: CdmEntry): { sql: string; column: number } {
  const { caption, connection, type } = entry;
  if (connection?.details.dbType === DBType.Sqlite) {
    const [schema] = nameParts(entry);
    const name = sqliteTextLiteral(caption);
    const statements = `select sql from ${quoteIdentifier(schema)}.sqlite_schema where`;
    const object = `type = '${dbObjectTypeNames.get(type)}' and name = ${name}`;
    if (type !== CdmEntityType.Table) return { sql: `${statements} ${object}`, column: 0 };
    // A table's indexes have statements of their own, without which a copy would lack them.
    const indexes = `type = 'index' and tbl_name = ${name}`;
    const all = `${statements} ${object} or ${indexes} order by type desc, name`;
    return { sql: `select group_concat(sql, ';\n') from (${all})`, column: 0 };
  }
  return {
    sql: `show create ${dbObjectTypeNames.get(type)} ${nameInSchema(entry)}`,
    // The server answers the SQL mode before the statement of a program, and a time zone of an event.
    column: type === CdmEntityType.Event ? 3 : programTypes.has(type) ? 2 : 1,
  };
}

const routineTypes: ReadonlySet<CdmEntityType> = new Set([
  CdmEntityType.StoredProcedure,
  CdmEntityType.StoredFunction,
  CdmEntityType.Library,
]);

/** All whose bodies hold statements. */
const programTypes: ReadonlySet<CdmEntityType> = new Set([
  ...routineTypes,
  CdmEntityType.Trigger,
  CdmEntityType.Event,
]);

const withCreateStatement: ReadonlySet<CdmEntityType> = new Set([
  ...programTypes,
  CdmEntityType.Schema,
  CdmEntityType.Table,
  CdmEntityType.View,
  CdmEntityType.Jdv,
]);

export interface CreateScriptOptions {
  /**
   * Puts DELIMITER lines around routines. Triggers and events always have them: without, each statement
   * of the body would run by itself, on the real data.
   */
  useDelimiter?: boolean;
  includeDrop?: boolean;
  /** No DELIMITER lines for routines in other languages than SQL. */
  bareStatement?: boolean;
  upperCase?: boolean;
}

/** Makes a script of what the server answered to SHOW CREATE. */
export function createScript(
  entry: CdmEntry & { language?: string },
  statement: string,
  { bareStatement, includeDrop, upperCase, useDelimiter }: CreateScriptOptions = {},
): string {
  // SQLite's triggers need no such lines.
  const isSqlite = entry.connection?.details.dbType === DBType.Sqlite;
  if (isSqlite || !programTypes.has(entry.type)) return statement;

  const cased = (word: string) => (upperCase ? word.toUpperCase() : word);
  const keyword = cased(dbObjectTypeNames.get(entry.type)!);
  const name = nameInSchema(entry);
  const script = statement.replace(programHeader, (_, start) => `${start}${keyword} ${name}`);
  if (!useDelimiter && routineTypes.has(entry.type)) return script;

  const delimiter = cased("delimiter");
  const isForeign = entry.language === "JAVASCRIPT" || entry.language === "WASM";
  const end = isForeign ? ";" : "%%";
  // After a mistake in the new text the routine is gone, and the next try must not end there.
  const drop = includeDrop
    ? `${cased("drop")} ${keyword} ${cased("if exists")} ${name}${end}\n`
    : "";
  if (isForeign && bareStatement) return `${drop}${script};`;
  return `${delimiter} ${end}\n${drop}${script}${end}\n${delimiter} ;`;
}

const quotedName = "`(?:[^`]|``)*`";

/** The start of a program up to its name. Names in the body are none of our business. */
const programHeader = new RegExp(
  `^(\\s*create\\s+(?:or\\s+replace\\s+)?(?:definer\\s*=\\s*${quotedName}@${quotedName}\\s+)?)` +
    `(?:procedure|function|library|trigger|event)\\s+${quotedName}(?:\\.${quotedName})?`,
  "i",
);
