import type { languages } from "monaco-editor";
import { compile } from "monaco-editor/editor/standalone/common/monarch/monarchCompile";
import { MonarchTokenizer } from "monaco-editor/editor/standalone/common/monarch/monarchLexer";

import { ostraTokens } from "./ostra-tokens";

/** A stretch of code with its type, e.g. "string.key.json"; white space has none. */
export interface CodeToken {
  content: string;
  type: string;
}

type Definition = { language: languages.IMonarchLanguage };

/** The code editor loads its own rules for JSON only with the first JSON document. */
const json: languages.IMonarchLanguage = {
  tokenPostfix: ".json",
  tokenizer: {
    root: [
      [/"(?:[^"\\]|\\.)*"(?=\s*:)/, "string.key"],
      [/"(?:[^"\\]|\\.)*"?/, "string.value"],
      [/-?\d+(?:\.\d+)?(?:[eE][+-]?\d+)?/, "number"],
      [/true|false|null/, "keyword"],
      [/[{}]/, "delimiter.bracket"],
      [/[[\]]/, "delimiter.array"],
      [/:/, "delimiter.colon"],
      [/,/, "delimiter.comma"],
    ],
  },
};

/** Those of the script languages bring the whole editor along. */
const definitions: Record<string, () => Promise<Definition>> = {
  json: async () => ({ language: json }),
  sql: () => import("monaco-editor/languages/definitions/sql/sql"),
  ostra: ostraTokens,
  ini: () => import("monaco-editor/languages/definitions/ini/ini"),
  markdown: () => import("monaco-editor/languages/definitions/markdown/markdown"),
  xml: () => import("monaco-editor/languages/definitions/xml/xml"),
  javascript: () => import("monaco-editor/languages/definitions/javascript/javascript"),
  typescript: () => import("monaco-editor/languages/definitions/typescript/typescript"),
  python: () => import("monaco-editor/languages/definitions/python/python"),
};

const tokenizers = new Map<string, Promise<MonarchTokenizer>>();

/** The code editor's tokenizer without the editor. Answers nothing for an unknown language. */
export async function tokenize(text: string, language: string): Promise<CodeToken[] | undefined> {
  const load = definitions[language];
  if (!load) return undefined;

  let loading = tokenizers.get(language);
  if (!loading) {
    loading = load().then((definition) => tokenizerOf(language, definition));
    tokenizers.set(language, loading);
  }
  const tokenizer = await loading;

  let state = tokenizer.getInitialState();
  // A comment to the end of its line is one only without the line break.
  return text.split(/(\r?\n)/).flatMap((line, index) => {
    if (index % 2 === 1) return { content: line, type: "" };

    const { endState, tokens } = tokenizer.tokenize(line, true, state);
    state = endState;

    return tokens.map(({ offset, type }, position) => ({
      content: line.slice(offset, tokens[position + 1]?.offset),
      type,
    }));
  });
}

/** The editor's services as far as tokenizing asks for them. */
const services = {
  isRegisteredLanguageId: () => false,
  getLanguageIdByLanguageName: () => null,
  getLanguageIdByMimeType: () => null,
  getValue: () => 20_000,
  onDidChangeConfiguration: () => ({ dispose: () => {} }),
};

function tokenizerOf(id: string, { language }: Definition): MonarchTokenizer {
  return new MonarchTokenizer(services, services, id, compile(id, language), services);
}
