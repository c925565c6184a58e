/** The parts of the code editor component that colour code outside of it; they have no types of their own. */
declare module "monaco-editor/editor/standalone/common/monarch/monarchCompile" {
  export function compile(id: string, language: object): object;
}

declare module "monaco-editor/editor/standalone/common/monarch/monarchLexer" {
  export class MonarchTokenizer {
    constructor(
      languageService: object,
      themeService: object,
      id: string,
      lexer: object,
      configurationService: object,
    );
    getInitialState(): object;
    tokenize(
      line: string,
      hasEndOfLine: boolean,
      state: object,
    ): { tokens: Array<{ offset: number; type: string }>; endState: object };
  }
}

declare module "monaco-editor/languages/definitions/*" {
  export const language: import("monaco-editor").languages.IMonarchLanguage;
  export const conf: import("monaco-editor").languages.LanguageConfiguration;
}
