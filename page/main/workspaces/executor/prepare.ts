import { DBType } from "../../../base/connection-details";
import { QueryType } from "../../../base/statement-kinds";

export interface ExplainOptions {
  explain?: boolean;
  explainAnalyze?: boolean;
}

/** The statement that shows the plan of another one, which may ask for a plan already. */
export function explained(
  sql: string,
  queryType: QueryType,
  { explainAnalyze }: ExplainOptions,
  dbType: DBType,
): string {
  const isPlan = queryType === QueryType.ExplainStatement;
  if (dbType === DBType.Sqlite) {
    if (!isPlan) return `explain query plan ${sql}`;
    return sql.replace(/^\s*explain(\s+query\s+plan)?\b/i, "explain query plan");
  }
  const command = explainAnalyze ? "explain analyze" : "explain format=tree";
  if (!isPlan) return `${command} ${sql}`;
  if (analyzed.test(sql)) return sql;
  // Analysing takes a format as well.
  const asked = explainAnalyze ? /^\s*explain\b/i : /^\s*explain(\s+format\s*=\s*\w+)?(?=\s)/i;
  return sql.replace(asked, command);
}

/** Whether the comment behind a placeholder gives its value, as in «? #=1». */
export function carriesValues(sql: string): boolean {
  return /\?\s*(\/\*|#)(:[^=]*)?=/.test(sql);
}

/** The values of a statement's parameters, in their order: those given by name, else its own. */
export function parameterValues(
  found: readonly (readonly [name: string, value: string])[],
  given: readonly (readonly [name: string, value: string])[],
): string[] {
  const values = new Map(given);
  return found.map(([name, value]) => values.get(name) ?? value);
}

const { ExplainStatement, ExplainTable, Help, Select, ShowWarnings, Table, Values } = QueryType;

/** Whether a statement may be sent again unasked, for another page of its rows or the same. */
export function isRepeatable(sql: string, queryType: QueryType): boolean {
  if (queryType === ExplainStatement) return !analyzed.test(sql) || analyzedQuery.test(sql);
  if (queryType === QueryType.Rest) return /^\s*show\b/i.test(sql);
  if (queryType === QueryType.Pragma) return readingPragma.test(sql);
  // What SQLite's statements begin with doesn't tell these apart.
  if (queryType === QueryType.Unknown)
    return /^\s*(with|values)\b/i.test(sql) && !changing.test(sql);
  const isShow = queryType >= QueryType.Show && queryType <= ShowWarnings;
  return isShow || [ExplainTable, Help, Select, Table, Values].includes(queryType);
}

/** These words stand in every statement that changes rows, wherever it begins. */
const changing = /\b(delete|insert|replace|update)\b/i;

/** Others can change settings or the file. */
const readingPragma = /^\s*pragma\s+(\w+\s*\.\s*)?\w+_(x?info|list|check)\b/i;

/** Such a statement really runs. */
const analyzed = /^\s*explain\s+analyze\b/i;
const analyzedQuery = /^\s*explain\s+analyze\s+(format\s*=\s*\w+\s+)?[\s(]*(select|table)\b/i;
