/*
 * Answers requests on SQL text with one lexer and one parser that are kept and reused: error
 * checks, completions, and rewriting a statement for paging or a closing semicolon. Each request
 * first sets the server version and SQL modes, then reads the text; syntax errors reach a shared
 * list through the listener set up in the constructor. The two rewriting methods need a tree
 * without errors and get it from parseFlawless, while completions start from the tokens and do not
 * ask for a tree.
 */
import type { ParseTreeListener } from "antlr4ng";
import { isInText, isQuotedAt, noCompletions, type TextTokens } from "../common/caret";
import type {
  CompletionRecord,
  GrammarService,
  PreprocessedStatement,
} from "../common/language-service";
import { ParsingServices } from "../common/parsing-services";
import { Scanner } from "../common/scanner";
import { CompletionKind } from "../common/service-enums";
import { completionsAt } from "./completion";
import { OstraErrorListener } from "./error-listener";
import type { OstraKaloLexer } from "./generated/OstraKaloLexer";
import { OstraKaloParser, QueryContext } from "./generated/OstraKaloParser";
import * as Tokens from "./generated/tokens";
import { OstraParseUnit } from "./parse-unit";
import { insert, preprocessQuery } from "./query-preprocessing";
import { determineQueryType } from "./statement-classifier";
import { createLexer } from "./word-services";

/** What the grammar of the server's dialect tells: one for each worker, for one request at a time. */
export class OstraParsingServices
  extends ParsingServices<OstraKaloLexer, OstraKaloParser>
  implements GrammarService
{
  private static services?: OstraParsingServices;

  static get instance(): OstraParsingServices {
    OstraParsingServices.services ??= new OstraParsingServices();
    return OstraParsingServices.services;
  }

  private constructor() {
    super(createLexer(), OstraKaloParser);
    const listener = new OstraErrorListener(
      (message, tokenType, charOffset, line, offset, length) => {
        const record = { message, tokenType, charOffset, line, offset };
        // An error that covers no character is still recorded with length 1, so it has an extent.
        this.errors.push({ ...record, length: Math.max(length, 1) });
      },
    );
    // ANTLR gives each recognizer a listener that writes to the console; it is removed here, and
    // both then report to the one list.
    for (const recognizer of [this.lexer, this.parser]) {
      recognizer.removeErrorListeners();
      recognizer.addErrorListener(listener);
    }
  }

  errorCheck(sql: string, unit: OstraParseUnit, version: number, sqlMode: string): boolean {
    this.applyServerDetails(version, sqlMode);
    this.startParsing(sql, true, unit);

    // The last token is the end of input, so the one before it is the last of the text; an empty
    // text has none and gives undefined.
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
    this.applyServerDetails(version, sqlMode);
    this.setInput(sql);
    const queryType = determineQueryType(this.lexer);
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
    // This is the index of the statement's last character, 7 in "SELECT 1 -- c", so the semicolon
    // lands before the comment. Without a flawless tree or a simple statement it is undefined, and
    // the text goes back unchanged.
    const end = tree?.simpleStatement()?.stop?.stop;
    if (end === undefined || tree?.SEMICOLON_SYMBOL()) return [sql, false];
    return [insert(sql, [{ after: end, text: ";" }]), true];
  }

  /** Sets the server version and SQL modes. Both recognizers share one set of modes. */
  private applyServerDetails(version: number, sqlMode: string): void {
    this.lexer.serverVersion = version;
    this.lexer.sqlModeFromString(sqlMode);
    this.parser.serverVersion = version;
    // The lexer's set is replaced by sqlModeFromString, so the parser has to be given the new one
    // after each such call.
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
    // This listener empties nodes while the parse runs. The parser is shared, so the finally block
    // takes it off even after a throw; otherwise it would go on stripping the trees of later
    // requests.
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
  // A number goes on with digits, also behind its point.
  [Tokens.INT_NUMBER, "nothing"],
  [Tokens.DECIMAL_NUMBER, "nothing"],
]);

/** Such a name may have dots of its own, and before it the word GLOBAL, SESSION or LOCAL. */
const systemVariableStart = /@@`?[\w$.]*$/;

/** Drops what stands below a single word in a list of values: a query may hold 200,000 of them. */
const valueForgetter: ParseTreeListener = {
  enterEveryRule() {},
  exitEveryRule(context) {
    const isInList = context.parent?.ruleIndex === OstraKaloParser.RULE_exprList;
    // Start and stop are the same token object when the expression is a single token, so "5" loses
    // its children and "a + 1" keeps them. The node itself stays in the list with its start and
    // stop, but its text can no longer be put together from children.
    if (isInList && context.start === context.stop) context.children.length = 0;
  },
  visitTerminal() {},
  visitErrorNode() {},
};
