import { DBType, defaultCellValue, quoteIdentifier } from "../../base";
import type { EditingInfo, RowChange } from "./editing-info";
import type { ResultSet } from "./result-set";
import { type Dialect, deleteStatement, insertStatement, updateStatement } from "./statements";

export interface EditStatement {
  rowIndex: number;
  sql: string;
}

type EditedTable = Pick<ResultSet, "columns" | "fullTableName" | "readOnlyTitles"> & {
  origin: Pick<ResultSet["origin"], "schema">;
};

/** The statements that apply the changes of a result set, in the order of its rows. */
export function editStatements(
  set: EditedTable,
  { rowChanges }: EditingInfo,
  dialect: Dialect,
): EditStatement[] {
  return [...rowChanges]
    .sort(([a], [b]) => a - b)
    .flatMap(([rowIndex, change]) => {
      const sql = editStatement(set, change, dialect);
      return sql === undefined ? [] : [{ rowIndex, sql }];
    });
}

function editStatement(
  set: EditedTable,
  { added, changes, deleted, pkValues }: RowChange,
  dialect: Dialect,
): string | undefined {
  const table = tableName(set, dialect);
  if (deleted) return added ? undefined : deleteStatement(table, set.columns, pkValues, dialect);
  const values = new Map(changes.map(({ field, value }) => [field, value]));
  if (added) {
    const columns = set.columns.filter(({ title }) => !set.readOnlyTitles.includes(title));
    const row = columns.map(({ field }) =>
      values.has(field) ? values.get(field) : defaultCellValue,
    );
    return insertStatement(table, columns, row, dialect);
  }
  if (values.size === 0) return undefined;
  return updateStatement(table, set.columns, values, pkValues, dialect);
}

const bareName = /^(`(``|[^`])+`|"(""|[^"])+"|[^.`"]+)$/;

/** The table that was shown, whatever schema has become the current one since. */
function tableName({ fullTableName, origin }: EditedTable, { dbType }: Dialect): string {
  // In SQLite a bare name may be that of a temporary table.
  const needsSchema = dbType === DBType.Ostra && origin.schema && bareName.test(fullTableName);
  return needsSchema ? `${quoteIdentifier(origin.schema)}.${fullTableName}` : fullTableName;
}
