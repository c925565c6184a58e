/** The editor languages that the page adds. This file serves workers too and imports no page. */

/** The notebook language, whose blocks have languages of their own. */
export const vyrLanguage = {
  id: "vyr",
  extensions: [".vyr"],
  aliases: ["VYR", "vyr"],
};

/**
 * The language that the word after the backslash of a switch line stands for, as in "\ts". For
 * "sql" the editor takes its own dialect. Other words switch nothing.
 */
export const languageSwitches: ReadonlyMap<string, string> = new Map([
  ["typescript", "typescript"],
  ["ts", "typescript"],
  ["javascript", "javascript"],
  ["js", "javascript"],
  ["sql", "sql"],
  ["json", "json"],
  ["python", "python"],
  ["py", "python"],
  ["text", "text"],
]);

/** What a code editor does unless its owner says otherwise. */
export const codeEditorDefaults = {
  detectLinks: false,
  useTabStops: false,
  componentMinWidth: 200,
  lineNumbers: "on",
  allowSoftWrap: false,
} as const;
