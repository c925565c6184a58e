import type { languages } from "monaco-editor";

/** The rules for SQL in general, where a backslash does not keep a quote from ending its text. */
export async function ostraTokens() {
  const { conf, language } = await import("monaco-editor/languages/definitions/sql/sql");
  const { string } = language.tokenizer;
  const text: languages.IMonarchLanguageRule = [/(?:[^'\\]|\\.)+/, "string"];
  const tokenizer = { ...language.tokenizer, string: [text, ...string.slice(1)] };
  return { conf, language: { ...language, tokenizer } };
}
