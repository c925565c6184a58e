import { errorText, MessageType, QueryType } from "../../../base";
import type { ConnectionPage } from "../../documents/open-document";
import type { SQLExecutionContext } from "../../editor/blocks/sql-execution-context";
import type { OutputItem } from "../../editor/results/result-records";
import { askLanguageWorker, splitStatements } from "../../editor/services/worker-requests";
import type { SqlQueryExecutor } from "../executor/sql-query-executor";

/** What the server makes of a question. */
interface GeneratedSql {
  is_sql_valid: boolean;
  schemas: string[];
  tables: string[];
  sql_query: string;
}

interface NlQueryHost {
  page: ConnectionPage;
  executor: SqlQueryExecutor;
  /** For the user to correct or to run. */
  insertScript(sql: string): void;
}

const syntax = "Please specify a natural language query.\nSyntax: \\nl <query>\n";
const featureId = "ostra_ot_qsh.vsc.nl2sql";

/** Has the server write SQL for a question, and runs it when it does nothing but read. */
export async function runNlQuery(
  block: SQLExecutionContext,
  query: string,
  { executor, insertScript, page }: NlQueryHost,
  signal: AbortSignal,
): Promise<void> {
  const { connection, work } = page;
  const show = async (content: string, item: Partial<OutputItem> = {}) => {
    await block.clearResult();
    block.addText({ type: MessageType.Info, language: "ansi", content, ...item });
  };
  if (!query.trim()) return show(syntax);
  await show("Generating SQL for natural language query...\n");
  try {
    const answer = await work.inTurn(() => ask(connection, query), signal);
    if (!answer) return;
    const { is_sql_valid: isValid, schemas = [], sql_query: generated, tables = [] } = answer;
    const sql = laidOut(generated);
    const tooltip = `${named("Schema", schemas)};\n${named("Table", tables)}`;
    await show(sql, { language: isValid ? "sql" : "ansi", tooltip });
    if (await isSingleQuery(block, sql)) {
      const errorCallback = async () => {
        await show(
          "The generated SQL produced the following error. You may try correcting the query or modify the prompt.\n",
        );
        insertScript(sql);
      };
      const request = { sql, index: 0, pageSize: 1024, options: { errorCallback } };
      await work.inTurn(() => executor.executeQuery(block, request, signal), signal);
    } else if (!isValid) {
      const content = "Please verify and execute the generated SQL manually.";
      block.addText({ type: MessageType.Info, language: "ansi", content });
      insertScript(sql);
    }
  } catch (error) {
    const text = errorText(error).replace(/^(Error: Error: )+/, "");
    const isMissing = text.includes("PROCEDURE sys.NL_SQL does not exist");
    await show(
      isMissing
        ? "Please connect to a Vantor instance that supports NL-to-SQL functionality."
        : `The generated SQL query could not be executed. Please check the SQL below and fix the error '${text}'.`,
    );
  }
}

async function ask(
  { backend, currentSchema }: ConnectionPage["connection"],
  query: string,
): Promise<GeneratedSql | undefined> {
  const options = { ...(currentSchema && { schemas: [currentSchema] }), execute: false };
  const params = [query, JSON.stringify(options)];
  await backend.execute("CALL sys.NL_SQL(?, @nl_out, ?)", params, undefined, undefined, featureId);
  const value = (await backend.execute("SELECT @nl_out"))?.rows?.[0]?.[0];
  return value ? (JSON.parse(String(value)) as GeneratedSql) : undefined;
}

/** Nobody has read the statement yet, so it must not change anything. */
async function isSingleQuery({ dialect }: SQLExecutionContext, sql: string): Promise<boolean> {
  const read = (from: number, to: number) => sql.slice(from, to);
  const script = { length: sql.length, read, isWanted: () => true };
  const statements = await splitStatements(dialect, script, ";");
  const filled = statements.filter(({ contentStart, span }) => contentStart >= span.start);
  if (filled.length !== 1) return false;
  return (await askLanguageWorker("queryType", dialect, { sql })).queryType === QueryType.Select;
}

const named = (word: string, names: readonly string[]) =>
  `${word}${names.length > 1 ? "s" : ""}: ${names.join(", ")}`;

const quoted = /("[^"]*"|'[^']*')/;

/** Breaks a statement before its clauses, and further in before their parts. */
export function laidOut(sql: string): string {
  return sql
    .split(quoted)
    .map((piece) =>
      quoted.test(piece)
        ? piece
        : piece
            .replace(/\b(?=(?:FROM|WHERE|ORDER|HAVING|GROUP|LIMIT)\b)/g, "\n")
            .replace(/\b(INNER JOIN|JOIN|AND|OR)\b/g, "\n    $1"),
    )
    .join("");
}
