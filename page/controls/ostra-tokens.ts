import type { languages } from "monaco-editor";

/**
 * The rules for SQL in general, but for what the server quotes otherwise: a backslash keeps a quote from
 * ending its text, double quotes hold a text, too, and names stand between backticks.
 */
export async function ostraTokens() {
  const { language } = await import("monaco-editor/languages/definitions/sql/sql");
  const { root, string } = language.tokenizer;
  const rules: Record<string, languages.IMonarchLanguageRule[]> = {
    ...language.tokenizer,
    root: [
      [/`/, "identifier", "@name"],
      [/"/, "string", "@doubleQuoted"],
      // These are functions only with brackets behind them.
      [/(?:replace|left|right)\b(?![$#@]|\s*\()/i, "keyword"],
      ...root,
    ],
    string: [[/(?:[^'\\]|\\.)+/, "string"], ...string.slice(1)],
    doubleQuoted: [
      [/(?:[^"\\]|\\.|"")+/, "string"],
      [/"/, "string", "@pop"],
    ],
    name: [
      [/(?:[^`]|``)+/, "identifier"],
      [/`/, "identifier", "@pop"],
    ],
  };
  return {
    // UPDATE would count as a function, as it is one in the triggers of some servers.
    language: {
      ...language,
      builtinFunctions: language.builtinFunctions.filter((name: string) => name !== "UPDATE"),
      tokenizer: rules,
    },
  };
}
