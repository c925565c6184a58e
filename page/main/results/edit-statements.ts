import { DBType, defaultCellValue, quoteIdentifier } from "../../base";
import type { EditingInfo, RowChange } from "./editing-info";
import type { Origin, ResultSet } from "./result-set";
import {
  type Dialect,
  deleteStatement,
  insertStatement,
  updateStatement,
  whereClause,
} from "./statements";
import { tableNameParts } from "./table-name";

export interface EditStatement {
  rowIndex: number;
  sql: string;
  /** Where the row is, for statements that read it: `FROM … WHERE …`. New rows have none yet. */
  place?: string;
}

export type EditedSet = Pick<
  ResultSet,
  "columns" | "fullTableName" | "readOnlyTitles" | "readPackets"
> & {
  origin: Pick<Origin, "schema">;
  editing?: EditingInfo;
  /** The user was told that rows are no longer as he sees them, and wants to change them. */
  isAgreed?: boolean;
};

/** The statements that apply the changes of a result set, in the order of its rows. */
export function editStatements(set: EditedSet, dialect: Dialect): EditStatement[] {
  return [...(set.editing?.rowChanges ?? [])]
    .sort(([a], [b]) => a - b)
    .flatMap(([rowIndex, change]) => {
      const statement = editStatement(set, change, dialect);
      return statement ? [{ rowIndex, ...statement }] : [];
    });
}

function editStatement(
  set: EditedSet,
  { added, changes, deleted, pkValues }: RowChange,
  dialect: Dialect,
): Omit<EditStatement, "rowIndex"> | undefined {
  if (added && deleted) return undefined;
  const { columns } = set;
  const table = tableName(set, dialect);
  const values = new Map(changes.map(({ field, value }) => [field, value]));
  if (added) {
    const writable = columns.filter(({ title }) => !set.readOnlyTitles.includes(title));
    const row = writable.map(({ field }) => {
      return values.has(field) ? values.get(field) : defaultCellValue;
    });
    return { sql: insertStatement(table, writable, row, dialect) };
  }
  const place = `FROM ${table} ${whereClause(columns, pkValues, dialect)}`;
  if (deleted) return { sql: deleteStatement(table, columns, pkValues, dialect), place };
  if (values.size === 0) return undefined;
  return { sql: updateStatement(table, columns, values, pkValues, dialect), place };
}

/** As the query has named it, unless that means another table by now. */
function tableName(
  { fullTableName, origin }: EditedSet,
  { currentSchema, dbType }: Dialect,
): string {
  // In SQLite a bare name may be that of a temporary table.
  if (dbType === DBType.Sqlite || !origin.schema || origin.schema === currentSchema) {
    return fullTableName;
  }
  const isQualified = tableNameParts(fullTableName).length > 1;
  return isQualified ? fullTableName : `${quoteIdentifier(origin.schema)}.${fullTableName}`;
}
