import type { languages } from "monaco-editor";
import { ostraTokens } from "../../controls/ostra-tokens";
import { vyrLanguage } from "./language-records";

/** What the code editor has to know of a language before its first text. */
export interface LanguageDefinition {
  language: languages.IMonarchLanguage;
  conf: languages.LanguageConfiguration;
}

const brackets: languages.CharacterPair[] = [
  ["{", "}"],
  ["[", "]"],
  ["(", ")"],
];

const sqlDefinition = () => import("monaco-editor/languages/definitions/sql/sql");

/** The blocks of a mixed text are coloured by the services of their own languages. */
const mixedText = { ignoreCase: true, start: "vyr", tokenizer: { vyr: [] } };

/** The languages that the page adds to the code editor. */
export const pageLanguages: readonly (languages.ILanguageExtensionPoint & {
  loader(): Promise<LanguageDefinition>;
})[] = [
  { ...vyrLanguage, loader: async () => ({ language: mixedText, conf: { brackets } }) },
  {
    id: "ostra",
    loader: async () => ({ ...(await ostraTokens()), conf: (await sqlDefinition()).conf }),
  },
];
