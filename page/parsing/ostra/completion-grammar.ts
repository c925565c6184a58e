import { Token } from "antlr4ng";
import { OstraKaloParser as Parser } from "./generated/OstraKaloParser";
import * as Tokens from "./generated/tokens";
import { delimiterTypes, operators } from "./ostra-base-lexer";

/** The tokens by which the parts of a statement are told apart. */
export const grammarTokens = {
  dot: Tokens.DOT_SYMBOL,
  comma: Tokens.COMMA_SYMBOL,
  semicolon: Tokens.SEMICOLON_SYMBOL,
  colon: Tokens.COLON_SYMBOL,
  openPar: Tokens.OPEN_PAR_SYMBOL,
  closePar: Tokens.CLOSE_PAR_SYMBOL,
  from: Tokens.FROM_SYMBOL,
  with: Tokens.WITH_SYMBOL,
  update: Tokens.UPDATE_SYMBOL,
  values: Tokens.VALUES_SYMBOL,
  case: Tokens.CASE_SYMBOL,
  end: Tokens.END_SYMBOL,
  blocks: [Tokens.BEGIN_SYMBOL, Tokens.LOOP_SYMBOL],
  statementBlocks: [Tokens.IF_SYMBOL, Tokens.WHILE_SYMBOL, Tokens.REPEAT_SYMBOL],
  lists: [Tokens.THEN_SYMBOL, Tokens.ELSE_SYMBOL],
  do: Tokens.DO_SYMBOL,
  isScript: false,
};

const punctuation = [
  ...operators,
  ...delimiterTypes,
  Tokens.OPEN_PAR_SYMBOL,
  Tokens.CLOSE_PAR_SYMBOL,
  Tokens.OPEN_CURLY_SYMBOL,
  Tokens.CLOSE_CURLY_SYMBOL,
  Tokens.PARAM_MARKER,
];

/** The tokens after which a new word begins without a blank. */
export const noSeparatorRequiredFor: ReadonlySet<number> = new Set(punctuation);

/** The tokens that are never offered: punctuation, names, numbers and texts. */
export const ignoredTokens: ReadonlySet<number> = new Set([
  ...punctuation,
  Token.EOF,
  Tokens.UNDERLINE_SYMBOL,
  Tokens.AT_SIGN_SYMBOL,
  Tokens.AT_AT_SIGN_SYMBOL,
  Tokens.NULL2_SYMBOL,
  Tokens.CONCAT_PIPES_SYMBOL,
  Tokens.AT_TEXT_SUFFIX,
  Tokens.BACK_TICK_QUOTED_ID,
  Tokens.SINGLE_QUOTED_TEXT,
  Tokens.DOUBLE_QUOTED_TEXT,
  Tokens.NCHAR_TEXT,
  Tokens.UNDERSCORE_CHARSET,
  Tokens.IDENTIFIER,
  Tokens.INT_NUMBER,
  Tokens.LONG_NUMBER,
  Tokens.ULONGLONG_NUMBER,
  Tokens.DECIMAL_NUMBER,
  Tokens.BIN_NUMBER,
  Tokens.HEX_NUMBER,
  Tokens.FLOAT_NUMBER,
  Tokens.DOLLAR_QUOTED_STRING_TEXT,
  Tokens.REST_REQUEST_PATH,
]);

/** Names of which nothing is listed. Here as well, no keyword is offered that may serve as one. */
export const otherNames = [
  Parser.RULE_serverRef,
  Parser.RULE_componentRef,
  Parser.RULE_parameterName,
  Parser.RULE_procedureName,
  Parser.RULE_identifier,
  Parser.RULE_labelIdentifier,
  Parser.RULE_roleIdentifier,
];

/** The rules whose columns are those of a FROM clause. */
export const rulesWithFrom: ReadonlySet<number> = new Set([
  Parser.RULE_querySpecification,
  Parser.RULE_deleteStatement,
]);

/** The words before the table that other statements and clauses are about. */
export const wordsBeforeTable: ReadonlyMap<number, readonly number[]> = new Map([
  [Parser.RULE_updateStatement, [Tokens.UPDATE_SYMBOL]],
  [Parser.RULE_insertStatement, [Tokens.INTO_SYMBOL, Tokens.INSERT_SYMBOL]],
  [Parser.RULE_replaceStatement, [Tokens.INTO_SYMBOL, Tokens.REPLACE_SYMBOL]],
  [Parser.RULE_loadStatement, [Tokens.TABLE_SYMBOL]],
  [Parser.RULE_alterTable, [Tokens.TABLE_SYMBOL]],
  [Parser.RULE_createIndexTarget, [Tokens.ON_SYMBOL]],
  [Parser.RULE_references, [Tokens.REFERENCES_SYMBOL]],
]);

/** Other words for the same, offered with the keyword. */
export const keywordSynonyms: ReadonlyMap<number, readonly string[]> = new Map([
  [Tokens.CHAR_SYMBOL, ["CHARACTER"]],
  [Tokens.NOW_SYMBOL, ["CURRENT_TIMESTAMP", "LOCALTIME", "LOCALTIMESTAMP"]],
  [Tokens.DAY_SYMBOL, ["DAYOFMONTH", "SQL_TSI_DAY"]],
  [Tokens.DECIMAL_SYMBOL, ["DEC"]],
  [Tokens.DISTINCT_SYMBOL, ["DISTINCTROW"]],
  [Tokens.COLUMNS_SYMBOL, ["FIELDS"]],
  [Tokens.FLOAT_SYMBOL, ["FLOAT4"]],
  [Tokens.DOUBLE_SYMBOL, ["FLOAT8"]],
  [Tokens.INT_SYMBOL, ["INTEGER", "INT4"]],
  [Tokens.RELAY_THREAD_SYMBOL, ["IO_THREAD"]],
  [Tokens.SUBSTRING_SYMBOL, ["MID", "SUBSTR"]],
  [Tokens.MID_SYMBOL, ["MEDIUMINT"]],
  [Tokens.MEDIUMINT_SYMBOL, ["MIDDLEINT", "INT3"]],
  [Tokens.TOVEKCLUSTER_SYMBOL, ["TOVEK"]],
  [Tokens.REGEXP_SYMBOL, ["RLIKE"]],
  [Tokens.DATABASE_SYMBOL, ["SCHEMA"]],
  [Tokens.DATABASES_SYMBOL, ["SCHEMAS"]],
  [Tokens.USER_SYMBOL, ["SESSION_USER"]],
  [Tokens.STD_SYMBOL, ["STDDEV"]],
  [Tokens.VARCHAR_SYMBOL, ["VARCHARACTER"]],
  [Tokens.VARIANCE_SYMBOL, ["VAR_POP"]],
  [Tokens.TINYINT_SYMBOL, ["INT1"]],
  [Tokens.SMALLINT_SYMBOL, ["INT2"]],
  [Tokens.BIGINT_SYMBOL, ["INT8"]],
  [Tokens.SECOND_SYMBOL, ["SQL_TSI_SECOND"]],
  [Tokens.MINUTE_SYMBOL, ["SQL_TSI_MINUTE"]],
  [Tokens.HOUR_SYMBOL, ["SQL_TSI_HOUR"]],
  [Tokens.WEEK_SYMBOL, ["SQL_TSI_WEEK"]],
  [Tokens.MONTH_SYMBOL, ["SQL_TSI_MONTH"]],
  [Tokens.QUARTER_SYMBOL, ["SQL_TSI_QUARTER"]],
  [Tokens.YEAR_SYMBOL, ["SQL_TSI_YEAR"]],
]);
