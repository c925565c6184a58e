import type { languages } from "monaco-editor";
import { ostraTokens } from "../../controls/ostra-tokens";
import { vyrLanguage } from "./language-records";

/** What the code editor has to know of a language before its first text. */
export interface LanguageDefinition {
  language: languages.IMonarchLanguage;
  conf: languages.LanguageConfiguration;
}

/**
 * Up to a sign outside of the texts and comments of its line. Within them nothing is added to what is typed, nor
 * behind two quotes, where a third begins or ends a text of several lines.
 */
export const outsideTexts =
  /^(?:(?!(?:--|#)\s|\/[/*])[^'"`]|'[^']*'|"[^"]*"|`[^`]*`)*.(?<!['"`]{3})$/;

const pairs = ["()", "[]", "{}", "''", '""', "``"].map(([open, close]) => {
  return { open, close, beforeText: outsideTexts };
});
/** Texts in back quotes go over several lines there, and one types their ends oneself. */
export const scriptPairs = pairs.slice(0, -1);

const mixedKeys: languages.LanguageConfiguration = {
  brackets: [
    ["{", "}"],
    ["[", "]"],
    ["(", ")"],
  ],
  autoClosingPairs: pairs,
  // A bracket in front of a text is to hold it.
  autoCloseBefore: ";:.,=}])> \n\t",
  surroundingPairs: pairs,
};
const sqlKeys: languages.LanguageConfiguration = {
  ...mixedKeys,
  comments: { lineComment: "--", blockComment: ["/*", "*/"] },
};

const scriptKeys = { ...mixedKeys, autoClosingPairs: scriptPairs };

/** The blocks of a mixed text are coloured by the services of their own languages. */
const mixedText = { ignoreCase: true, start: "vyr", tokenizer: { vyr: [] } };

/** The component sets the same record for its own languages, perhaps a moment later. */
const withKeys =
  (load: () => Promise<LanguageDefinition>, keys: languages.LanguageConfiguration) => async () => {
    const definition = await load();
    Object.assign(definition.conf, keys);
    return definition;
  };

/** The languages that the page adds to the code editor, and how one types those that it has. */
export const pageLanguages: readonly (languages.ILanguageExtensionPoint & {
  loader(): Promise<LanguageDefinition>;
})[] = [
  { ...vyrLanguage, loader: async () => ({ language: mixedText, conf: mixedKeys }) },
  { id: "ostra", loader: async () => ({ ...(await ostraTokens()), conf: sqlKeys }) },
  {
    id: "sql",
    loader: withKeys(() => import("monaco-editor/languages/definitions/sql/sql"), sqlKeys),
  },
  {
    id: "javascript",
    loader: withKeys(
      () => import("monaco-editor/languages/definitions/javascript/javascript"),
      scriptKeys,
    ),
  },
  {
    id: "typescript",
    loader: withKeys(
      () => import("monaco-editor/languages/definitions/typescript/typescript"),
      scriptKeys,
    ),
  },
];
