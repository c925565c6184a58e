/** What a notebook answers to \help, by the language of the block. Markdown; nothing for others. */
export function promptHelp(_topic: string, language: string): string | undefined {
  // SQLite has a language of its own, and the same prompt.
  return texts.get(language === "sql" ? "ostra" : language);
}

const scriptHelp = (mode: string, switches: string, calls: readonly string[]): string => {
  const [print, runSql, runSqlWithCallback, runSqlIterative] = calls;
  return `The DB Notebook's interactive prompt is currently running in ${mode} mode.
Execute "\\sql" to switch to SQL mode, "${switches}.

GLOBAL FUNCTIONS

- \`${print}\`
  Send a value to the output area.
- \`${runSql}\`
  Run the given query and wait for the returned promise to resolve with all rows.
- \`${runSqlWithCallback}\`
  Run the given query and get all rows in the callback, once all are received.
- \`${runSqlIterative}\`
  Run the given query and process the rows iteratively, as they arrive.

EXAMPLES

    const rows = await runSql("SELECT city, COUNT(*) FROM customers GROUP BY city");
    Graph.render({ series: [{ type: "bar", id: "cities", data: rows }] });
`;
};

const texts: ReadonlyMap<string, string> = new Map([
  [
    "javascript",
    scriptHelp("JavaScript", '\\ts" to switch to TypeScript mode', [
      "print(value)",
      "runSql(code, params)",
      "runSqlWithCallback(code, callback, params)",
      "runSqlIterative(code, callback, params)",
    ]),
  ],
  [
    "typescript",
    scriptHelp("TypeScript", '\\js" to switch to JavaScript mode', [
      "print(value: unknown): void",
      "runSql(code: string, params?: unknown[]): Promise<DataRecords>",
      "runSqlWithCallback(code: string, callback?: (rows: DataRecords) => void, params?: unknown[]): void",
      "runSqlIterative(code: string, callback?: (result: IResultSetData) => void, params?: unknown[]): void",
    ]),
  ],
  [
    "ostra",
    `The DB Notebook's interactive prompt is currently running in SQL mode.
Execute "\\js" to switch to JavaScript mode, "\\ts" to switch to TypeScript mode.

Use ? as placeholders, provide values in comments.

EXAMPLES

    SELECT * FROM user
    WHERE name = ? /*=mike*/
`,
  ],
]);
