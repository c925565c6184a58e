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
    case CdmEntityType.Trigger:
      return `drop trigger ${schema}.${name}`;
    default:
      return `drop ${dbObjectTypeNames.get(entry.type)} ${qualifiedName(entry)}`;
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
  const parts = nameParts(entry);
  // A trigger has a name of its own in the schema, whatever its table.
  const name = type === CdmEntityType.Trigger ? [parts[0], caption] : parts;
  return {
    sql: `show create ${dbObjectTypeNames.get(type)} ${name.map(quoteIdentifier).join(".")}`,
    column: type === CdmEntityType.Event ? 3 : namedThird.has(type) ? 2 : 1,
  };
}

const routineTypes: ReadonlySet<CdmEntityType> = new Set([
  CdmEntityType.StoredProcedure,
  CdmEntityType.StoredFunction,
  CdmEntityType.Library,
]);

/** The server answers the SQL mode before their statement. */
const namedThird: ReadonlySet<CdmEntityType> = new Set([...routineTypes, CdmEntityType.Trigger]);

const withCreateStatement: ReadonlySet<CdmEntityType> = new Set([
  ...namedThird,
  CdmEntityType.Schema,
  CdmEntityType.Table,
  CdmEntityType.View,
  CdmEntityType.Jdv,
  CdmEntityType.Event,
]);

export interface CreateScriptOptions {
  /** Puts DELIMITER lines around routines, whose bodies hold semicolons. */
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
  if (!routineTypes.has(entry.type)) return statement;

  const cased = (word: string) => (upperCase ? word.toUpperCase() : word);
  const keyword = cased(dbObjectTypeNames.get(entry.type)!);
  const name = qualifiedName(entry);
  const script = statement.replace(routineHeader, (_, start) => `${start}${keyword} ${name}`);
  if (!useDelimiter) return script;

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

/** The start of a routine up to its name. Names in the body are none of our business. */
const routineHeader = new RegExp(
  `^(\\s*create\\s+(?:or\\s+replace\\s+)?(?:definer\\s*=\\s*${quotedName}@${quotedName}\\s+)?)` +
    `(?:procedure|function|library)\\s+${quotedName}(?:\\.${quotedName})?`,
  "i",
);
