import type { ParseTreeListener } from "antlr4ng";
import type { QueryType } from "../../base/statement-kinds";
import { loadHelpTables } from "../../reference/help-tables";
import { characterSets } from "../../reference/ostra-info.json";
import { isInText, isQuotedAt, noCompletions, type TextTokens } from "../common/caret";
import { CharacterStream } from "../common/character-stream";
import { delimiterCommandAt } from "../common/delimiter-command";
import type {
  CompletionRecord,
  LanguageService,
  PreprocessedStatement,
  ScopedToken,
  SymbolInfo,
} from "../common/language-service";
import { ParsingServices } from "../common/parsing-services";
import { Scanner } from "../common/scanner";
import { CompletionKind } from "../common/service-enums";
import { completionsAt } from "./completion";
import { OstraErrorListener } from "./error-listener";
import { OstraKaloLexer } from "./generated/OstraKaloLexer";
import { OstraKaloParser, QueryContext } from "./generated/OstraKaloParser";
import * as Tokens from "./generated/tokens";
import { OstraParseUnit } from "./parse-unit";
import { insert, preprocessQuery } from "./query-preprocessing";
import { quickInfo } from "./quick-info";
import { determineQueryType } from "./statement-classifier";
import { scopeTokens } from "./token-scopes";

/** The language service of the server's dialect: one for each worker, for one request at a time. */
export class OstraParsingServices
  extends ParsingServices<OstraKaloLexer, OstraKaloParser>
  implements LanguageService
{
  private static services?: OstraParsingServices;

  static get instance(): OstraParsingServices {
    OstraParsingServices.services ??= new OstraParsingServices();
    return OstraParsingServices.services;
  }

  private constructor() {
    super(new OstraKaloLexer(new CharacterStream("")), OstraKaloParser);
    // The introducers of texts in a character set, as in _utf8mb4'text'.
    const names = Object.keys(characterSets);
    this.lexer.charsets = new Set(names.map((name) => `_${name.toLowerCase()}`));
    const listener = new OstraErrorListener(
      (message, tokenType, charOffset, line, offset, length) => {
        const record = { message, tokenType, charOffset, line, offset };
        this.errors.push({ ...record, length: Math.max(length, 1) });
      },
    );
    for (const recognizer of [this.lexer, this.parser]) {
      recognizer.removeErrorListeners();
      recognizer.addErrorListener(listener);
    }
  }

  errorCheck(sql: string, unit: OstraParseUnit, version: number, sqlMode: string): boolean {
    this.applyServerDetails(version, sqlMode);
    this.startParsing(sql, true, unit);

    const lastToken = this.tokenStream.getTokens().at(-2);
    if (lastToken?.type === Tokens.INVALID_BLOCK_COMMENT) {
      this.errors.unshift({
        message: "Unfinished multi line comment",
        tokenType: lastToken.type,
        charOffset: lastToken.start,
        line: lastToken.line,
        offset: lastToken.column,
        length: 100,
      });
    }
    return this.errors.length === 0;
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

  getCompletionsAtPosition(
    sql: string,
    offset: number,
    line: number,
    column: number,
    currentSchema: string,
    version: number,
    sqlMode: string,
  ): CompletionRecord {
    // This reads the text too, so it comes before the tokens.
    const queryType = this.determineQueryType(sql, version, sqlMode);
    this.readTokens(sql);
    const isQuoted = isQuotedAt(this.tokenStream, offset);
    if (isInText(sql, this.tokenStream, offset, textTokens)) return noCompletions(isQuoted);
    if (systemVariableStart.test(sql.slice(Math.max(offset - 200, 0), offset))) {
      const dbObjects = [{ kind: CompletionKind.SystemVariable }];
      return { ...noCompletions(isQuoted), dbObjects };
    }
    const scanner = new Scanner(this.tokenStream);
    scanner.advanceToPosition(line, column);
    return {
      isQuoted,
      ...completionsAt(this.parser, this.lexer, scanner, offset, currentSchema, queryType),
    };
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

  preprocessStatement(
    sql: string,
    version: number,
    sqlMode: string,
    offset: number,
    count: number,
    forceSecondaryEngine: boolean,
  ): PreprocessedStatement {
    const tree = this.parseFlawless(sql, version, sqlMode);
    return tree
      ? preprocessQuery(sql, tree, { offset, count, forceSecondaryEngine })
      : { query: sql, changed: false, updatable: false };
  }

  checkAndAddSemicolon(sql: string, version: number, sqlMode: string): [string, boolean] {
    const tree = this.parseFlawless(sql, version, sqlMode);
    const end = tree?.simpleStatement()?.stop?.stop;
    if (end === undefined || tree?.SEMICOLON_SYMBOL()) return [sql, false];
    return [insert(sql, [{ after: end, text: ";" }]), true];
  }

  extractQueryParameters(sql: string, version: number, sqlMode: string): [string, string][] {
    this.applyServerDetails(version, sqlMode);
    return this.readTokens(sql).flatMap(({ type, text }) => {
      if (type === Tokens.POUND_COMMENT) return parameterIn(text!.slice(1));
      if (type === Tokens.BLOCK_COMMENT) return parameterIn(text!.slice(2, -2));
      return [];
    });
  }

  /** Sets the server version and SQL modes. Both recognizers share one set of modes. */
  private applyServerDetails(version: number, sqlMode: string): void {
    this.lexer.serverVersion = version;
    this.lexer.sqlModeFromString(sqlMode);
    this.parser.serverVersion = version;
    this.parser.sqlModes = this.lexer.sqlModes;
  }

  private startParsing(sql: string, fast: boolean, unit: OstraParseUnit) {
    return this.parseInTwoStages(sql, () => this.parseUnit(unit), fast);
  }

  private parseUnit(unit: OstraParseUnit) {
    if (unit === OstraParseUnit.CreateRoutine) return this.parser.createRoutine();
    if (unit === OstraParseUnit.DataType) return this.parser.dataTypeDefinition();
    return this.parser.query();
  }

  /** The tree of a statement, unless it has an error. */
  private parseFlawless(sql: string, version: number, sqlMode: string): QueryContext | undefined {
    this.applyServerDetails(version, sqlMode);
    this.parser.addParseListener(valueForgetter);
    try {
      const tree = this.startParsing(sql, false, OstraParseUnit.Generic);
      return tree instanceof QueryContext && this.errors.length === 0 ? tree : undefined;
    } finally {
      this.parser.removeParseListener(valueForgetter);
    }
  }
}

const textTokens: TextTokens = new Map([
  [Tokens.SINGLE_QUOTED_TEXT, "mark"],
  [Tokens.DOUBLE_QUOTED_TEXT, "mark"],
  [Tokens.DOLLAR_QUOTED_STRING_TEXT, "mark"],
  [Tokens.NCHAR_TEXT, "mark"],
  [Tokens.BLOCK_COMMENT, "mark"],
  [Tokens.POUND_COMMENT, "line"],
  [Tokens.DASHDASH_COMMENT, "line"],
  [Tokens.INVALID_BLOCK_COMMENT, "nothing"],
]);

/** Such a name may have dots of its own, and before it the word GLOBAL, SESSION or LOCAL. */
const systemVariableStart = /@@`?[\w$.]*$/;

/** Drops what stands below a single word in a list of values: a query may hold 200,000 of them. */
const valueForgetter: ParseTreeListener = {
  enterEveryRule() {},
  exitEveryRule(context) {
    const isInList = context.parent?.ruleIndex === OstraKaloParser.RULE_exprList;
    if (isInList && context.start === context.stop) context.children.length = 0;
  },
  visitTerminal() {},
  visitErrorNode() {},
};

/** Reads `=value` or `:name=value`, the content of a parameter comment. */
function parameterIn(text: string): [string, string][] {
  const match = /^(?:|:([^=]*))=(.*)$/s.exec(text);
  return match ? [[match[1] ?? "", match[2]]] : [];
}
