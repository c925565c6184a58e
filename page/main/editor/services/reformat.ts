import { Settings } from "../../../app";
import { MessageScheduler } from "../../../messaging";

/** What the user has set, in the form that the backend reads. */
const settings = {
  indentWidth: 4,
  keywordCase: "upper",
  quoteIdentifiers: false,
  maxInlineLength: 80,
  breakSelectItems: false,
  breakFunctionArgs: false,
  tableOptionsPerLine: false,
};

/** Lays out SQL anew, as the user's settings and the server's SQL mode want it. */
export async function reformatSQL(sql: string, sqlMode = ""): Promise<string> {
  const modes = sqlMode.split(",").map((mode) => mode.trim().toUpperCase());
  const options = {
    ...Object.fromEntries(
      Object.entries(settings).map(([name, usual]) => {
        return [name, Settings.get<unknown>(`editor.reformatter.${name}`, usual)];
      }),
    ),
    ansiQuotes: modes.includes("ANSI") || modes.includes("ANSI_QUOTES"),
    noBackslashEscapes: modes.includes("NO_BACKSLASH_ESCAPES"),
  };
  const reply = await MessageScheduler.get.sendRequest({
    requestType: "gui.sqlEditor.reformat",
    parameters: { args: { sql, options } },
    caseConversionIgnores: ["options"],
  });
  return (reply as { result: string }).result;
}
