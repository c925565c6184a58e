import {
  BaseErrorListener,
  FailedPredicateException,
  InputMismatchException,
  IntervalSet,
  Lexer,
  LexerNoViableAltException,
  NoViableAltException,
  Parser,
  type RecognitionException,
  type Recognizer,
  Token,
  type Vocabulary,
} from "antlr4ng";
import { OstraKaloParser } from "./generated/OstraKaloParser";
import * as Tokens from "./generated/tokens";
import type { OstraBaseLexer } from "./ostra-base-lexer";

type ErrorCallback = (
  message: string,
  tokenType: number,
  charOffset: number,
  line: number,
  column: number,
  length: number,
) => void;

/** Names within another name say nothing to the user: the rule around them does. */
const simpleRules = new Set([
  OstraKaloParser.RULE_identifier,
  OstraKaloParser.RULE_qualifiedIdentifier,
]);

/** The rules of new names, and what they name. */
const newNames = new Map([
  [OstraKaloParser.RULE_columnName, "column"],
  [OstraKaloParser.RULE_indexName, "index"],
  [OstraKaloParser.RULE_schemaName, "schema"],
  [OstraKaloParser.RULE_procedureName, "procedure"],
  [OstraKaloParser.RULE_functionName, "function"],
  [OstraKaloParser.RULE_triggerName, "trigger"],
  [OstraKaloParser.RULE_viewName, "view"],
  [OstraKaloParser.RULE_tablespaceName, "tablespace"],
  [OstraKaloParser.RULE_logfileGroupName, "logfile group"],
  [OstraKaloParser.RULE_eventName, "event"],
  [OstraKaloParser.RULE_udfName, "udf"],
  [OstraKaloParser.RULE_serverName, "server"],
  [OstraKaloParser.RULE_tableName, "table"],
  [OstraKaloParser.RULE_parameterName, "parameter"],
  [OstraKaloParser.RULE_labelIdentifier, "label"],
  [OstraKaloParser.RULE_roleIdentifier, "role"],
  [OstraKaloParser.RULE_windowName, "window"],
]);

/** The rules that name an existing object. */
const existingNames = new Map([
  [OstraKaloParser.RULE_columnRef, "column"],
  [OstraKaloParser.RULE_indexRef, "index"],
  [OstraKaloParser.RULE_schemaRef, "schema"],
  [OstraKaloParser.RULE_procedureRef, "procedure"],
  [OstraKaloParser.RULE_functionRef, "function"],
  [OstraKaloParser.RULE_triggerRef, "trigger"],
  [OstraKaloParser.RULE_viewRef, "view"],
  [OstraKaloParser.RULE_tablespaceRef, "tablespace"],
  [OstraKaloParser.RULE_logfileGroupRef, "logfile group"],
  [OstraKaloParser.RULE_eventRef, "event"],
  [OstraKaloParser.RULE_serverRef, "server"],
  [OstraKaloParser.RULE_engineRef, "engine"],
  [OstraKaloParser.RULE_tableRef, "table"],
  [OstraKaloParser.RULE_filterTableRef, "table"],
  [OstraKaloParser.RULE_tableRefWithWildcard, "table"],
  [OstraKaloParser.RULE_labelRef, "label"],
  [OstraKaloParser.RULE_pluginRef, "plugin"],
  [OstraKaloParser.RULE_componentRef, "component"],
  [OstraKaloParser.RULE_resourceGroupRef, "resource group"],
]);

/** How tokens are shown that have neither a fixed text nor a keyword. */
const shownTokens = new Map([
  [Tokens.BACK_TICK_QUOTED_ID, "`text`"],
  [Tokens.DOUBLE_QUOTED_TEXT, '"text"'],
  [Tokens.SINGLE_QUOTED_TEXT, "'text'"],
  [Tokens.DOLLAR_QUOTED_STRING_TEXT, "a tagged string"],
]);

const unfinishedTexts: Record<string, string> = {
  "/": "Unfinished multiline comment",
  '"': "Unfinished double quoted string literal",
  "'": "Unfinished single quoted string literal",
  "`": "Unfinished back tick quoted string literal",
};

/** Words the errors of the lexer and the parser for the user. */
export class OstraErrorListener extends BaseErrorListener {
  constructor(private readonly callback: ErrorCallback) {
    super();
  }

  override syntaxError(
    recognizer: Recognizer<never>,
    offendingSymbol: Token | null,
    line: number,
    column: number,
    message: string,
    exception: RecognitionException | null,
  ): void {
    if (offendingSymbol) {
      if (!(recognizer instanceof Parser)) throw new Error(unexpectedRecognizer);
      this.reportParserError(recognizer, offendingSymbol, line, column, message, exception);
    } else if (exception instanceof LexerNoViableAltException) {
      if (!(recognizer instanceof Lexer)) throw new Error(unexpectedRecognizer);
      this.reportLexerError(recognizer, line, column);
    }
  }

  private reportParserError(
    parser: Parser,
    offending: Token,
    line: number,
    column: number,
    message: string,
    exception: RecognitionException | null,
  ): void {
    const isAtEnd = offending.type === Token.EOF;
    // The end of the input has no text of its own to mark, so the token before it stands for it.
    const token =
      isAtEnd && offending.tokenIndex > 0
        ? parser.tokenStream.get(offending.tokenIndex - 1)
        : offending;
    const text = token.text ?? "";
    const allowed = allowedTokens(parser, exception);
    const expected = withoutRefused(allowed.types, parser, token, text);
    const expectation = describeExpectation(parser, allowed.rule, expected.types);
    const shown = /^["'`]/.test(text) ? text : `"${text}"`;
    const suffix = expectation === "" ? "" : `, expecting ${expectation}`;

    this.callback(word(), token.type, token.start, line, column, token.stop - token.start + 1);

    function word(): string {
      if (exception instanceof FailedPredicateException) {
        return `${shown} is valid only for ${describeCondition(exception.message)}`;
      }
      if (exception instanceof InputMismatchException) {
        return isAtEnd
          ? "Statement is incomplete"
          : `${shown} is not valid at this position${suffix}`;
      }
      if (exception instanceof NoViableAltException) {
        if (isAtEnd) return `Statement is incomplete${suffix}`;
        const version = expected.hadKeyword ? " for this server version" : "";
        return `${shown} is not valid at this position${version}${suffix}`;
      }
      const prefix = expectation.length > 1 ? "one of " : "";
      if (!message.includes("missing")) {
        return `Extraneous input ${shown} found, expecting ${prefix}${expectation}`;
      }
      return isAtEnd
        ? `Statement is incomplete${suffix}`
        : `Missing ${prefix}${expectation} before ${shown}`;
    }
  }

  private reportLexerError(lexer: Lexer, line: number, column: number): void {
    const input = lexer.inputStream;
    const start = lexer.tokenStartCharIndex;
    const text = input.getTextFromRange(start, input.index) || " ";
    let message = unfinishedTexts[text[0]];
    if (!message && /^[xb]'/.test(text)) {
      message = `Unfinished ${text[0] === "x" ? "hex" : "binary"} string literal`;
    }
    message ??= `"${text}" is no valid input at all`;
    this.callback(message, Token.INVALID_TYPE, start, line, column, input.index - start);
  }
}

const unexpectedRecognizer = "Unexpected type of recognizer in OstraErrorListener.syntaxError()";

/**
 * What could stand at the error, and the rule that words it. A prediction that looked far ahead
 * before it failed knows the place where it began, which is not the place of the error: there only
 * the paths that it had to give up tell what could have come.
 */
function allowedTokens(
  parser: Parser,
  exception: RecognitionException | null,
): { types: IntervalSet; rule: number } {
  if (
    exception instanceof NoViableAltException &&
    exception.deadEndConfigs &&
    exception.startToken !== exception.offendingToken
  ) {
    const types = new IntervalSet();
    for (const { state } of exception.deadEndConfigs) {
      for (const { label } of state.transitions) if (label) types.addSet(label);
    }
    return { types, rule: -1 };
  }
  let context = parser.context;
  while (context?.parent && simpleRules.has(context.ruleIndex)) context = context.parent;
  return { types: parser.getExpectedTokens(), rule: context?.ruleIndex ?? -1 };
}

/** A keyword that is allowed, and yet was refused, exists for other server versions only. */
function withoutRefused(
  types: IntervalSet,
  parser: Parser,
  token: Token,
  text: string,
): { types: IntervalSet; hadKeyword: boolean } {
  const lexer = parser.tokenStream.tokenSource as OstraBaseLexer;
  const others = new IntervalSet(types);
  // Both are the readings that NOT and "||" have under some SQL modes, and mean nothing to a user.
  others.removeOne(Tokens.NOT2_SYMBOL);
  others.removeOne(Tokens.CONCAT_PIPES_SYMBOL);
  const refused = [token.type, lexer.keywordFromText(text, true)].find(
    (type) => type !== Tokens.IDENTIFIER && types.contains(type),
  );
  if (refused !== undefined) others.removeOne(refused);
  return { types: others, hadKeyword: refused !== undefined };
}

function describeExpectation(parser: Parser, rule: number, expected: IntervalSet): string {
  if (rule === OstraKaloParser.RULE_functionCallGeneric) {
    return "a complete function call or other expression";
  }
  if (rule === OstraKaloParser.RULE_expr) return "an expression";
  if (rule === OstraKaloParser.RULE_columnInternalRef) return "a column name from this table";
  if (newNames.has(rule)) return `a new ${newNames.get(rule)} name`;
  if (existingNames.has(rule)) return `the name of an existing ${existingNames.get(rule)}`;
  if (expected.contains(Tokens.IDENTIFIER)) return "an identifier";
  return intervalToString(expected, 6, parser.vocabulary);
}

/** The condition of a predicate such as `this.serverVersion >= 80200`, in words. */
function describeCondition(message: string): string {
  return message
    .slice("failed predicate: ".length)
    .replaceAll("this.", "")
    .replaceAll("serverVersion", "server version")
    .replaceAll("&&", "and");
}

/** The display text of expected tokens, at most so many. */
function intervalToString(types: IntervalSet, most: number, vocabulary: Vocabulary): string {
  const all = types.toArray();
  const shown = all.slice(0, most).map((type) => {
    if (type === Token.EOF) return "EOF";
    const name = vocabulary.getDisplayName(type) ?? String(type);
    return (
      shownTokens.get(type) ??
      name.replace("_SYMBOL", "").replace("_OPERATOR", "").replace("_NUMBER", "")
    );
  });
  const list = shown.join(", ") + (all.length > most ? ", ..." : "");
  return shown.length > 1 ? `{ ${list} }` : list;
}
