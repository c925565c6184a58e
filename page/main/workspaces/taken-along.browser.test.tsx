import { afterEach, expect, it } from "vitest";
import { DBType } from "../../base";
import type { ConnectionEntryImpl } from "../connections/tree/connection-entry";
import type { ExecutionOptions } from "./executor/sql-query-executor";
import { ScriptDocument } from "./script-document";
import { documentPlace } from "./testing/document-place";
import { openConnection } from "./testing/open-connection";

let connection: ConnectionEntryImpl;
afterEach(() => connection.close());

/** Opens a script, and keeps the session busy until `free` is called. */
async function openBusy(text: string, language?: string) {
  connection = await openConnection(language ? DBType.Sqlite : DBType.Ostra);
  const place = documentPlace(connection, text);
  Object.assign(place.entry, { language });
  const script = new ScriptDocument(place);
  const { promise: busy, resolve: free } = Promise.withResolvers<void>();
  void place.page.work.inTurn(() => busy);
  const shown = () => {
    const { output, sets } = script.contexts.last.presentation.data;
    return [...output.map(({ content }) => content), ...sets.map(({ origin }) => origin.sql)];
  };
  return { free, script, shown };
}

const twoStatements = "DELETE FROM order_items;\nSELECT 'harmless';";
const source = { lineNumber: 2, column: 3 };
type Case = [string, string, ExecutionOptions, string, string?];

it.each<Case>([
  ["the statement at the caret", twoStatements, { source }, "SELECT 'harmless'"],
  ["a selection", twoStatements, { sourceText: "SELECT 'harmless'" }, "SELECT 'harmless'"],
  ["all of a text", "SELECT 1", {}, "SELECT 1"],
  ["a plan", twoStatements, { visualExplain: true, source }, "SELECT 'harmless'"],
  ["a script", "print('harmless')", {}, "harmless\n", "javascript"],
])(
  "runs %s as it was when it was asked for, whatever is typed while others run",
  async (_, text, options, expected, language) => {
    const { free, script, shown } = await openBusy(text, language);
    const run = script.runner.run(script.contexts.last, options);
    await new Promise((resolve) => setTimeout(resolve));
    const range = { startLineNumber: 1, startColumn: 1, endLineNumber: 1, endColumn: 1 };
    const typed = language ? "print('typed');\n" : "SELECT 'typed';\n";
    script.state.model.pushEditOperations(null, [{ range, text: typed }], () => null);
    free();
    await run;
    expect(shown()).toContain(expected);
    expect(shown().join()).not.toMatch(/typed|DELETE/);
  },
);
