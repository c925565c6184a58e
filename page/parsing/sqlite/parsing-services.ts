/*
 * Answers the editor's requests about SQLite texts: errors, quick info, completions, paging,
 * semicolons and the scopes for highlighting. Each request first loads its text into the lexer,
 * token stream and parser that the service keeps. Some need the tokens alone; others need a parse,
 * whose errors reach the shared list through the listener. Methods that change a text do so only
 * after a parse without errors, and otherwise return it as it was. No method awaits anything, so
 * one request cannot replace the text of another halfway.
 */
import type { Token } from "antlr4ng";
import type { QueryType } from "../../base/statement-kinds";
import sqliteFunctions from "../../reference/sqlite-functions.json";
import { isInText, isQuotedAt, noCompletions, type TextTokens } from "../common/caret";
import { CharacterStream } from "../common/character-stream";
import type {
  CompletionRecord,
  GrammarService,
  PreprocessedStatement,
  ScopedToken,
  SymbolInfo,
  WordService,
} from "../common/language-service";
import { ParsingServices } from "../common/parsing-services";
import { Scanner } from "../common/scanner";
import { SymbolKind } from "../common/service-enums";
import { tokenFromPosition } from "../common/token-position";
import { completionsAt } from "./completion";
import { SQLiteErrorListener } from "./error-listener";
import { SQLiteLexer } from "./generated/SQLiteLexer";
import { type ParseContext, SQLiteParser } from "./generated/SQLiteParser";
import * as Tokens from "./generated/tokens";
import { insertAfter, preprocessQuery } from "./query-preprocessing";
import { determineQueryType } from "./statement-classifier";

/**
 * Looked up with the name in lower case, so the keys must be in lower case as well.
 */
const functionHelp = new Map<string, string[]>(Object.entries(sqliteFunctions));

/**
 * The language service of SQLite: one for each worker, for one request at a time. The dialect has
 * neither versions nor modes, so what callers tell of them is ignored.
 */
export class SQLiteParsingServices
  extends ParsingServices<SQLiteLexer, SQLiteParser>
  implements WordService, GrammarService
{
  private static services?: SQLiteParsingServices;

  static get instance(): SQLiteParsingServices {
    SQLiteParsingServices.services ??= new SQLiteParsingServices();
    return SQLiteParsingServices.services;
  }

  private constructor() {
    super(new SQLiteLexer(new CharacterStream("")), SQLiteParser);
    // ANTLR's default listeners write to the console, so they go before the service's own is
    // added.
    this.lexer.removeErrorListeners();
    this.parser.removeErrorListeners();
    // The arrow function looks up this.errors when an error arrives, so it also works if the list
    // has been replaced since.
    this.parser.addErrorListener(new SQLiteErrorListener((error) => this.errors.push(error)));
  }

  errorCheck(sql: string): boolean {
    // The tree is dropped here; what counts is whether the listener has added to the errors.
    this.startParsing(sql, true);
    return this.errors.length === 0;
  }

  async getQuickInfo(sql: string, offset: number): Promise<SymbolInfo | undefined> {
    this.readTokens(sql);
    const token = tokenFromPosition(this.tokenStream, offset);
    if (token?.type !== Tokens.IDENTIFIER) return undefined;
    const text = token.text ?? "";
    const name = text.toLowerCase();
    const description = functionHelp.get(name);
    if (!description) return undefined;
    return {
      kind: SymbolKind.SystemFunction,
      name,
      source: "Embedded",
      definition: { text, span: { start: token.start, length: text.length } },
      description,
    };
  }

  getCompletionsAtPosition(
    sql: string,
    offset: number,
    line: number,
    column: number,
    currentSchema: string,
  ): CompletionRecord {
    this.readTokens(sql);
    const isQuoted = isQuotedAt(this.tokenStream, offset);
    // The first test covers texts that were read as one token, the second those still open at the
    // caret.
    if (isInText(sql, this.tokenStream, offset, textTokens) || this.isInOpenText(sql, offset)) {
      return noCompletions(isQuoted);
    }
    const scanner = new Scanner(this.tokenStream);
    // The scanner goes by line and column and the rest by offset, so the caller must give the same
    // place in both forms.
    scanner.advanceToPosition(line, column);
    return { isQuoted, ...completionsAt(this.parser, this.lexer, scanner, offset, currentSchema) };
  }

  determineQueryType(sql: string): QueryType {
    // Loading the text is enough, as the classifier works from the lexer; a statement need not be
    // complete to have a kind.
    this.setInput(sql);
    return determineQueryType(this.lexer);
  }

  preprocessStatement(
    sql: string,
    _version: number,
    _sqlMode: string,
    offset: number,
    count: number,
  ): PreprocessedStatement {
    const tree = this.parseFlawless(sql);
    return tree
      ? preprocessQuery(sql, tree, offset, count)
      : { query: sql, changed: false, updatable: false };
  }

  checkAndAddSemicolon(sql: string): [string, boolean] {
    const tree = this.parseFlawless(sql);
    const last = tree?.sql_stmt_list().at(-1)?.stop;
    // A semicolon between two statements starts before the last one stops, so it does not count.
    // In "SELECT 1;" the statement stops at 7 and the semicolon stands at 8, so the text stays as
    // it is.
    const hasEnd = tree?.SCOL().some(({ symbol }) => symbol.start > (last?.stop ?? 0));
    // There is no last statement when the text has an error or holds nothing but comments.
    if (!last || hasEnd) return [sql, false];
    return [insertAfter(sql, last.stop, ";"), true];
  }

  /** No comment of SQLite carries parameters. */
  extractQueryParameters(): [string, string][] {
    return [];
  }

  async tokenize(statements: readonly { text: string; offset: number }[]): Promise<ScopedToken[]> {
    return statements.flatMap(({ text, offset }) =>
      this.readTokens(text).map((token) => ({
        type: this.lexerTypeToScope(token),
        offset: token.start + offset,
        length: token.stop - token.start + 1,
      })),
    );
  }

  /** A quote or a comment that nothing closes is read as single characters. */
  private isInOpenText(sql: string, offset: number): boolean {
    const comment = sql.lastIndexOf("/*", offset - 2);
    if (comment >= 0 && tokenFromPosition(this.tokenStream, comment)?.type === Tokens.DIV) {
      return true;
    }
    return this.tokenStream
      .getTokens()
      .some(
        ({ start, text, type }) =>
          type === Tokens.UNEXPECTED_CHAR && text === "'" && start < offset,
      );
  }

  private lexerTypeToScope(token: Token): string {
    const { type } = token;
    if (this.lexer.isKeyword(type)) return "keyword";
    if (this.lexer.isIdentifier(type)) return "identifier";
    if (this.lexer.isNumber(type)) return "number";
    if (this.lexer.isOperator(type)) return "operator";
    if (this.lexer.isDelimiter(type)) return "delimiter";
    // White space and the end token have no scope and get an empty one, so the tokens still cover
    // the text without gaps.
    return scopes[type] ?? "";
  }

  private startParsing(sql: string, fast: boolean): ParseContext | undefined {
    return this.parseInTwoStages(sql, () => this.parser.parse(), fast);
  }

  /** The tree of a text, unless it has an error. */
  private parseFlawless(sql: string): ParseContext | undefined {
    // Parses with false for fast, unlike errorCheck, as the tree is handed on here.
    const tree = this.startParsing(sql, false);
    return this.errors.length === 0 ? tree : undefined;
  }
}

const scopes: Record<number, string> = {
  [Tokens.STRING_LITERAL]: "string",
  [Tokens.MULTILINE_COMMENT]: "comment.block",
  [Tokens.SINGLE_LINE_COMMENT]: "comment.line",
  [Tokens.UNEXPECTED_CHAR]: "invalid",
};

/**
 * Tells what ends each kind of token, and so whether a caret right behind it can still belong to
 * it. A line comment goes on to the end of its line, so a caret at its end gets no completions.
 */
const textTokens: TextTokens = new Map([
  [Tokens.STRING_LITERAL, "mark"],
  [Tokens.BLOB_LITERAL, "mark"],
  [Tokens.MULTILINE_COMMENT, "mark"],
  [Tokens.SINGLE_LINE_COMMENT, "line"],
  // Goes on with digits, also behind its point.
  [Tokens.NUMERIC_LITERAL, "nothing"],
]);
