import { DBType } from "../../../base/connection-details";
import { QueryType } from "../../../base/statement-kinds";

/** What a statement can change for those that come after it. */
export type SessionChange = "transaction" | "schema" | "sqlMode" | "restServices" | "end";

const changes: Partial<Record<QueryType, SessionChange>> = {
  [QueryType.SetAutoCommit]: "transaction",
  [QueryType.StartTransaction]: "transaction",
  [QueryType.BeginWork]: "transaction",
  [QueryType.Commit]: "transaction",
  [QueryType.RollbackWork]: "transaction",
  [QueryType.Use]: "schema",
  [QueryType.Rest]: "restServices",
  [QueryType.RestUse]: "restServices",
};

export function sessionChange(queryType: QueryType, sql: string): SessionChange | undefined {
  if (queryType === QueryType.Set && /sql_mode/i.test(sql)) return "sqlMode";
  if (/^\s*(shutdown|restart)\s*;?\s*$/i.test(sql)) return "end";
  if (/^\s*(clone|configure|load)\s+rest\b/i.test(sql)) return "restServices";
  return changes[queryType];
}

/** Whether objects may have come, gone or changed their names. */
export function changesNames(queryType: QueryType): boolean {
  return queryType >= QueryType.AlterDatabase && queryType <= QueryType.RenameTable;
}

export function changesRows(queryType: QueryType): boolean {
  return changing.includes(queryType);
}

const { Call, Delete, Insert, LoadData, LoadXML, Replace, Update } = QueryType;
const changing = [Call, Delete, Insert, LoadData, LoadXML, Replace, Update];

/** A server commits the open transaction before it changes objects, accounts or locks. */
export function commitsUnasked(queryType: QueryType, sql: string, dbType: DBType): boolean {
  if (dbType !== DBType.Ostra || /^\s*(create|drop)\s+temporary\b/i.test(sql)) return false;
  return committing.some(([first, last]) => queryType >= first && queryType <= last);
}

const committing: readonly (readonly [first: QueryType, last: QueryType])[] = [
  [QueryType.AlterDatabase, QueryType.TruncateTable],
  [QueryType.Lock, QueryType.Lock],
  [QueryType.AlterUser, QueryType.UninstallPlugin],
  [QueryType.SetPassword, QueryType.SetPassword],
];
