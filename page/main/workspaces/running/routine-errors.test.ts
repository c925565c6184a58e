import { expect, it, vi } from "vitest";
import { DBType, MessageType } from "../../../base";
import type { SQLExecutionContext } from "../../editor/blocks/sql-execution-context";
import type { OutputItem } from "../../editor/results/result-records";
import { explainError, isJavascriptCreateStmt, showRoutineOutput } from "./routine-errors";

const routine =
  "CREATE FUNCTION f() RETURNS INT LANGUAGE JAVASCRIPT\nAS $js$\nthrow new Error()$js$";
const sql = "SELECT f()";

/** A server that answers so, and a block that remembers what it is given. */
function start(answers: Record<string, unknown[][] | Error>) {
  const sent: unknown[][] = [];
  const shown: [type: MessageType, content: string][] = [];
  let runtimeError: Parameters<SQLExecutionContext["addRuntimeErrorData"]>[0] | undefined;
  const addText = ({ content, type }: OutputItem) => shown.push([type, content]);
  const block = {
    code: `${routine};\n${sql}`,
    clearRuntimeErrorData: () => {},
    clearResult: async () => {},
    addRuntimeErrorData: (error: typeof runtimeError) => {
      runtimeError = error;
    },
    getRuntimeErrorData: () => runtimeError,
    addText,
    addResultData: ({ text = [] }: { text?: OutputItem[] }) => text.forEach(addText),
  } as unknown as SQLExecutionContext;
  const execute = async (text: string, params?: unknown[]) => {
    sent.push([text, ...(params ?? [])]);
    const answer = Object.entries(answers).find(([part]) => text.includes(part))?.[1] ?? [];
    if (answer instanceof Error) throw answer;
    return { rows: answer };
  };
  const details = { dbType: DBType.Ostra, hasExplainError: true };
  const connection = { backend: { execute }, currentSchema: "shop", details };
  return { block, connection: connection as never, sent, shown, error: () => runtimeError };
}

it("tells what routines have printed, and marks where one has failed", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  const { block, connection, error, shown } = start({
    stack_trace: [["f:1:1-16\n/ostra/sql/x:7:1-2"]],
    stderr: new Error("no such state"),
    stdout: [[" a "], ["b"]],
  });
  expect([isJavascriptCreateStmt(routine), isJavascriptCreateStmt(sql)]).toEqual([true, false]);
  const failure = { sql, message: "ERROR: JavaScript> Error" };
  await showRoutineOutput(block, connection, { ...summary, errorCount: 1, failure, routine });
  expect(shown).toEqual([
    [MessageType.Error, "Exception Stack Trace: \nf:3:1-16\n/ostra/sql/x:7:1-2\n"],
    [MessageType.Log, "a\n"],
    [MessageType.Log, "b\n"],
  ]);
  expect(error()).toMatchObject({
    errorMessage: "JavaScript> Error",
    errorStatementStr: sql,
    stacktraceInfo: { range: { startLineNumber: 3, startColumn: 1 } },
  });
});

const summary = { statementCount: 2, executedCount: 2, errorCount: 0, startTime: 0 };

it.each([
  [{ "SELECT @explanation": [["It throws."]] }, MessageType.Log, "It throws."],
  [
    { QEL_EXPLAIN_ERROR: new Error("PROCEDURE sys.QEL_EXPLAIN_ERROR does not exist") },
    MessageType.Info,
    "Please connect to a Vantor instance that supports explaining error functionality.",
  ],
  [{ QEL_EXPLAIN_ERROR: new Error("Error: Error: busy") }, MessageType.Error, "busy"],
])("asks for an explanation: %j", async (answers, type, content) => {
  const { block, connection, sent, shown } = start(answers);
  expect(await explainError(block, connection)).toBe(false);
  block.addRuntimeErrorData({
    ...{ errorMessage: "m", errorStatementStr: sql, jsCreateStatementStr: routine },
    stacktraceInfo: { message: "" },
  });
  expect(await explainError(block, connection)).toBe(true);
  expect(sent[0]).toEqual([expect.stringContaining("(?, 1, ?, ?, "), "shop.f", sql, "m"]);
  expect(shown).toEqual([[type, content]]);
});
