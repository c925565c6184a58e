import { shiftQELStacktraceLineNumbers } from "../../../app/scripting/statement-results";
import { errorText, MessageType, QueryType, uuid } from "../../../base";
import { convertRowsToObjects, generateColumnInfo } from "../../../controls";
import type { ShellInterfaceSqlEditor } from "../../../messaging";
import type { SqlExecutionResult } from "../../../messaging/shell/db";
import type { ConnectionEntryImpl } from "../../connections/tree/connection-entry";
import type { SQLExecutionContext } from "../../editor/blocks/sql-execution-context";
import type { OutputItem } from "../../editor/results/result-records";
import { tableNameParts } from "../../results/table-name";
import type { ExecutionSummary } from "../executor/sql-query-executor";

type Connection = Pick<ConnectionEntryImpl, "backend" | "currentSchema" | "details">;

/** From this version on, the engine is told what to forget. */
const resetsParts = 90300;

/** Whether a text creates a routine in a language other than SQL. */
export function isJavascriptCreateStmt(sql: string): boolean {
  return ["CREATE", "LANGUAGE JAVASCRIPT", "$"].every((part) => sql.toUpperCase().includes(part));
}

/** Forgets what routines have printed so far. */
export async function resetRoutineOutput(
  backend: Pick<ShellInterfaceSqlEditor, "execute">,
  version: number,
): Promise<void> {
  await backend.execute(`SELECT qel_session_reset(${version >= resetsParts ? "'output'" : ""})`);
}

/** What routines have printed during a run, and where the last one has failed. */
export async function showRoutineOutput(
  block: SQLExecutionContext,
  { backend, details: { hasExplainError } }: Connection,
  { errorCount, failure, routine = "" }: ExecutionSummary,
): Promise<void> {
  const read = async (what: string): Promise<string[]> => {
    try {
      const { rows = [] } = (await backend.execute(`SELECT qel_session_state("${what}")`)) ?? {};
      return rows[0]?.[0] ? rows.map(([value]) => String(value ?? "").trim()) : [];
    } catch (error) {
      console.error(error);
      return [];
    }
  };
  const text: OutputItem[] = [];
  const add = (type: MessageType, line: string) =>
    text.push({ type, index: -1, language: "ansi", content: `${line}\n` });

  block.clearRuntimeErrorData();
  if (errorCount > 0) {
    const [trace] = await read("stack_trace");
    const stacktraceInfo = shiftQELStacktraceLineNumbers(trace, bodyLine(block.code));
    if (stacktraceInfo) {
      add(MessageType.Error, stacktraceInfo.message);
      const { message = "", sql = "" } = failure ?? {};
      block.addRuntimeErrorData({
        errorMessage: message.slice(Math.max(message.indexOf("JavaScript>"), 0)),
        errorStatementStr: sql,
        jsCreateStatementStr: routine,
        stacktraceInfo,
        hasExplainError,
      });
    }
    for (const line of await read("stderr")) add(MessageType.Warning, line);
  }
  for (const line of await read("stdout")) add(MessageType.Log, line);
  if (text.length > 0) block.addResultData({ type: "text", text }, { resultId: uuid() });
}

/** The line that opens the routine's own text, as in "AS $$". */
function bodyLine(code: string): number {
  const lines = code.split("\n");
  const index = lines.findIndex((line) => /\$.*\$/.test(line));
  return index < 0 ? lines.length : index + 1;
}

/** Has the server say in plain words what was wrong with a routine. False when there is nothing to say. */
export async function explainError(
  block: SQLExecutionContext,
  { backend, currentSchema, details: { dbType } }: Connection,
): Promise<boolean> {
  const error = block.getRuntimeErrorData();
  if (!error) return false;
  const { errorMessage, errorStatementStr, jsCreateStatementStr } = error;
  const isFunction = /create function/i.test(jsCreateStatementStr) ? 1 : 0;
  const options = '{"verbose": true, "printResponse": false}';
  const sql = `CALL sys.QEL_EXPLAIN_ERROR(?, ${isFunction}, ?, ?, '${options}', @explanation)`;
  const resultId = uuid();
  const origin = { sql, index: 0, options: {}, schema: currentSchema, repeatable: false };
  const show = (type: MessageType, content: string, index?: number) =>
    block.addText({ type, index, content, language: "ansi" });
  try {
    const params = [
      routineName(jsCreateStatementStr, currentSchema),
      errorStatementStr,
      errorMessage,
    ];
    await backend.execute(sql, params, resultId, ({ result }) => {
      const { columns = [], rows = [] } = result as SqlExecutionResult;
      if (rows[0]?.[0] === undefined) return true;
      const infos = generateColumnInfo(dbType, columns);
      const record = { rows: convertRowsToObjects(infos, rows), columns: infos, currentPage: 0 };
      const executionInfo = { text: "" };
      block.addResultData(
        { type: "resultSetRows", ...record, executionInfo },
        { resultId, origin },
        {},
        QueryType.Call,
      );
      return true;
    });
    const explanation = (await backend.execute("SELECT @explanation"))?.rows?.[0]?.[0];
    if (explanation) show(MessageType.Log, String(explanation));
  } catch (failure) {
    const text = errorText(failure).replace(/^(Error: Error: )+/, "");
    await block.clearResult();
    if (text.includes("PROCEDURE sys.QEL_EXPLAIN_ERROR does not exist")) {
      show(
        MessageType.Info,
        "Please connect to a Vantor instance that supports explaining error functionality.",
      );
    } else show(MessageType.Error, text, 0);
  }
  return true;
}

const named =
  /\b(?:function|procedure)\s+(?:if\s+not\s+exists\s+)?((?:`[^`]*`|"[^"]*"|[^\s(`".]+|\.)+)/i;

function routineName(createStatement: string, currentSchema: string): string {
  const [name = "", schema = currentSchema] = tableNameParts(
    named.exec(createStatement)?.[1] ?? "",
  ).reverse();
  return `${schema}.${name}`;
}
