import type { QueryType } from "../../base/statement-kinds";
import { CharacterStream } from "../common/character-stream";
import type {
  LanguageService,
  PreprocessedStatement,
  StatementSpan,
} from "../common/language-service";
import { ParsingServices } from "../common/parsing-services";
import { characterSetIntroducers } from "./character-sets";
import { OstraErrorListener } from "./error-listener";
import { OstraKaloLexer } from "./generated/OstraKaloLexer";
import { OstraKaloParser, QueryContext } from "./generated/OstraKaloParser";
import * as Tokens from "./generated/tokens";
import { insert, preprocessQuery } from "./query-preprocessing";
import { determineQueryType } from "./statement-classifier";
import { splitStatements } from "./statement-splitter";

/** What a text is parsed as. All but a routine and a data type are whole statements. */
export enum OstraParseUnit {
  Generic,
  CreateSchema,
  CreateTable,
  CreateTrigger,
  CreateView,
  CreateFunction,
  CreateProcedure,
  CreateLibrary,
  CreateRoutine,
  CreateUdf,
  CreateEvent,
  CreateIndex,
  Grant,
  DataType,
  CreateLogfileGroup,
  CreateServer,
  CreateTablespace,
}

type FirstServices = Omit<
  LanguageService,
  "getQuickInfo" | "getCompletionsAtPosition" | "tokenize"
>;

/** The language service of the server's dialect: one for each worker, for one request at a time. */
export class OstraParsingServices
  extends ParsingServices<OstraKaloLexer, OstraKaloParser>
  implements FirstServices
{
  private static services?: OstraParsingServices;

  static get instance(): OstraParsingServices {
    OstraParsingServices.services ??= new OstraParsingServices();
    return OstraParsingServices.services;
  }

  private constructor() {
    super(new OstraKaloLexer(new CharacterStream("")), OstraKaloParser);
    this.lexer.charsets = characterSetIntroducers;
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

  determineQueryType(sql: string, version: number): QueryType {
    this.lexer.serverVersion = version;
    this.setInput(sql);
    return determineQueryType(this.lexer);
  }

  determineStatementRanges(sql: string, delimiter: string, version: number): StatementSpan[] {
    return splitStatements(sql, delimiter, version);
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
    const tree = this.startParsing(sql, false, OstraParseUnit.Generic);
    return tree instanceof QueryContext && this.errors.length === 0 ? tree : undefined;
  }
}

/** Reads `=value` or `:name=value`, the content of a parameter comment. */
function parameterIn(text: string): [string, string][] {
  const match = /^(?:|:([^=]*))=(.*)$/s.exec(text);
  return match ? [[match[1] ?? "", match[2]]] : [];
}
