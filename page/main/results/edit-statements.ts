import { DBType, defaultCellValue, isDefaultCellValue, quoteIdentifier } from "../../base";
import type { EditingInfo, RowChange } from "./editing-info";
import type { Origin, ResultSet } from "./result-set";
import type { RowId } from "./row-id";
import {
  type Dialect,
  deleteStatement,
  insertStatement,
  updateStatement,
  whereClause,
} from "./statements";
import { tableNameParts } from "./table-name";

export interface EditStatement {
  id: RowId;
  sql: string;
}

export interface RowStatement extends EditStatement {
  change: RowChange;
  /** Where the row is, for statements that read it: `FROM … WHERE …`. New rows have none yet. */
  place?: string;
}

export type EditedSet = Pick<ResultSet, "columns" | "fullTableName" | "readOnlyTitles"> & {
  origin: Pick<Origin, "schema">;
  editing?: EditingInfo;
  /** The user was told that rows are no longer as he sees them, and wants to change them. */
  isAgreed?: boolean;
};

/** The statements that apply the changes of a result set, in the order of its rows. */
export function editStatements(set: EditedSet, dialect: Dialect): RowStatement[] {
  return [...(set.editing?.rowChanges ?? [])]
    .sort(([, a], [, b]) => a.rowIndex - b.rowIndex)
    .flatMap(([id, change]) => {
      const statement = editStatement(set, change, dialect);
      return statement ? [{ id, change, ...statement }] : [];
    });
}

function editStatement(
  set: EditedSet,
  { added, changes, deleted, row }: RowChange,
  dialect: Dialect,
): Pick<RowStatement, "place" | "sql"> | undefined {
  if (added && deleted) return undefined;
  const { columns } = set;
  const table = tableName(set, dialect);
  if (added) {
    const writable = columns.filter(({ title }) => !set.readOnlyTitles.includes(title));
    const values = writable.map(({ title }) => {
      return changes.has(title) ? changes.get(title) : defaultCellValue;
    });
    return { sql: insertStatement(table, writable, values, dialect) };
  }
  const keys = columns.filter(({ inPK }) => inPK).map(({ title }) => row[title]);
  const place = `FROM ${table} ${whereClause(columns, keys, dialect)}`;
  if (deleted) return { sql: deleteStatement(table, columns, keys, dialect), place };
  if (changes.size === 0) return undefined;
  return { sql: updateStatement(table, columns, changes, keys, dialect), place };
}

/** Where a changed or new row is afterwards. Unknown when the table gives it a key by default. */
export function placeAfter(
  set: EditedSet,
  { changes, row }: Pick<RowChange, "changes" | "row">,
  dialect: Dialect,
): string | undefined {
  // What the table computes of other values can be another one by then.
  const columns = set.columns.filter(
    ({ inPK, title }) => inPK && !set.readOnlyTitles.includes(title),
  );
  const keys = columns.map(({ title }) => (changes.has(title) ? changes.get(title) : row[title]));
  if (keys.some(isDefaultCellValue)) return undefined;
  return `FROM ${tableName(set, dialect)} ${whereClause(columns, keys, dialect)}`;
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
