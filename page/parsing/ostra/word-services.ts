import type { QueryType } from "../../base/statement-kinds";
import { loadHelpTables } from "../../reference/help-tables";
import { characterSets } from "../../reference/ostra-info.json";
import { CharacterStream } from "../common/character-stream";
import { delimiterCommandAt } from "../common/delimiter-command";
import type { ScopedToken, SymbolInfo, WordService } from "../common/language-service";
import { TokenReader } from "../common/token-reader";
import { OstraKaloLexer } from "./generated/OstraKaloLexer";
import * as Tokens from "./generated/tokens";
import { quickInfo } from "./quick-info";
import { determineQueryType } from "./statement-classifier";
import { scopeTokens } from "./token-scopes";

/**
 * What the words of the server's dialect tell without its grammar, which takes longest to load: so a
 * new worker has colours early.
 */
export class OstraWordServices extends TokenReader<OstraKaloLexer> implements WordService {
  private static services?: OstraWordServices;

  static get instance(): OstraWordServices {
    OstraWordServices.services ??= new OstraWordServices();
    return OstraWordServices.services;
  }

  private constructor() {
    super(createLexer());
    this.lexer.removeErrorListeners();
  }

  determineQueryType(sql: string, version: number, sqlMode: string): QueryType {
    this.applyServerDetails(version, sqlMode);
    this.setInput(sql);
    return determineQueryType(this.lexer);
  }

  async getQuickInfo(
    sql: string,
    offset: number,
    version: number,
    sqlMode: string,
  ): Promise<SymbolInfo | undefined> {
    const tables = await loadHelpTables();
    this.applyServerDetails(version, sqlMode);
    this.readTokens(sql);
    return quickInfo(this.tokenStream, offset, tables);
  }

  async tokenize(
    statements: readonly { text: string; offset: number }[],
    version: number,
    sqlMode: string,
  ): Promise<ScopedToken[]> {
    // Without them there are colours, too.
    const tables = await loadHelpTables().catch(() => undefined);
    this.applyServerDetails(version, sqlMode);
    return statements.flatMap(({ text, offset }) =>
      delimiterCommandAt(text, text.search(/\S/))
        ? [{ type: "delimiter", offset, length: text.length }]
        : scopeTokens(this.readTokens(text), offset, this.lexer, tables),
    );
  }

  extractQueryParameters(sql: string, version: number, sqlMode: string): [string, string][] {
    this.applyServerDetails(version, sqlMode);
    return this.readTokens(sql).flatMap(({ type, text }) => {
      if (type === Tokens.POUND_COMMENT) return parameterIn(text!.slice(1));
      if (type === Tokens.BLOCK_COMMENT) return parameterIn(text!.slice(2, -2));
      return [];
    });
  }

  private applyServerDetails(version: number, sqlMode: string): void {
    this.lexer.serverVersion = version;
    this.lexer.sqlModeFromString(sqlMode);
  }
}

export function createLexer(): OstraKaloLexer {
  const lexer = new OstraKaloLexer(new CharacterStream(""));
  // The introducers of texts in a character set, as in _utf8mb4'text'.
  lexer.charsets = new Set(Object.keys(characterSets).map((name) => `_${name.toLowerCase()}`));
  return lexer;
}

/** Reads `=value` or `:name=value`, the content of a parameter comment. */
function parameterIn(text: string): [string, string][] {
  const match = /^(?:|:([^=]*))=(.*)$/s.exec(text);
  return match ? [[match[1] ?? "", match[2]]] : [];
}
