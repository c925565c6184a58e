import {
  CommonTokenStream,
  type Parser,
  type ParserRuleContext,
  PredictionMode,
  Token,
} from "antlr4ng";
import { unquote } from "../../base/sql-names";
import { CharacterStream } from "../common/character-stream";
import {
  CompletionContext,
  type CompletionGrammar,
  type TableReference,
} from "../common/completion-context";
import type { CompletionRecord } from "../common/language-service";
import { ShowObjects } from "../common/qualifiers";
import type { Scanner } from "../common/scanner";
import { CompletionKind } from "../common/service-enums";
import { SQLiteLexer } from "./generated/SQLiteLexer";
import {
  Join_clauseContext,
  type Qualified_table_nameContext,
  SQLiteParser,
  Table_or_subqueryContext,
} from "./generated/SQLiteParser";
import * as Tokens from "./generated/tokens";

const punctuation = Array.from({ length: Tokens.JSON_VALUE }, (_, i) => i + 1);

type Objects = CompletionRecord["dbObjects"];
type Listing = (context: CompletionContext, currentSchema: string) => Objects;

const listTables: Listing = (context, schema) =>
  context.objectsInSchema(schema, CompletionKind.Table, CompletionKind.View);

/** The qualifier of an index is taken for its table. */
const listIndexes: Listing = ({ qualifier: { flags, qualifier } }) => [
  ...(flags & ShowObjects.Schemas ? [{ kind: CompletionKind.Table }] : []),
  { kind: CompletionKind.Index, tables: new Set(qualifier ? [qualifier] : []) },
];

/** The kinds of objects that DROP names by a keyword. */
const droppedObjects = new Map([
  [Tokens.TABLE_, CompletionKind.Table],
  [Tokens.VIEW_, CompletionKind.View],
  [Tokens.INDEX_, CompletionKind.Index],
  [Tokens.TRIGGER_, CompletionKind.Trigger],
]);

const listDroppedObjects: Listing = (context, schema) => {
  const kind = droppedObjects.get(context.lastOf(droppedObjects) ?? 0);
  return kind === undefined ? [] : context.objectsInSchema(schema, kind);
};

const listFunctions: Listing = () => [{ kind: CompletionKind.SystemFunction }];

/** What to list where the name of an object can stand, apart from columns. */
const listings = new Map<number, Listing>([
  [SQLiteParser.RULE_function_name, listFunctions],
  [SQLiteParser.RULE_table_function_name, listFunctions],
  [SQLiteParser.RULE_schema_name, () => [{ kind: CompletionKind.Schema }]],
  [SQLiteParser.RULE_table_name, listTables],
  [SQLiteParser.RULE_foreign_table, listTables],
  [
    SQLiteParser.RULE_table_or_index_name,
    (context, schema) => [...listTables(context, schema), ...listIndexes(context, schema)],
  ],
  [SQLiteParser.RULE_index_name, listIndexes],
  [
    SQLiteParser.RULE_trigger_name,
    (context) => context.objectsInSchema("", CompletionKind.Trigger),
  ],
  [
    SQLiteParser.RULE_view_name,
    (context, schema) => context.objectsInSchema(schema, CompletionKind.View),
  ],
  [SQLiteParser.RULE_collation_name, () => [{ kind: CompletionKind.Collation }]],
  [SQLiteParser.RULE_any_name, listDroppedObjects],
]);

/** Names of which nothing is listed. Here as well, no keyword is offered that may serve as one. */
const otherNames = [
  SQLiteParser.RULE_name,
  SQLiteParser.RULE_new_table_name,
  SQLiteParser.RULE_module_name,
  SQLiteParser.RULE_pragma_name,
  SQLiteParser.RULE_savepoint_name,
  SQLiteParser.RULE_table_alias,
  SQLiteParser.RULE_transaction_name,
  SQLiteParser.RULE_window_name,
  SQLiteParser.RULE_alias,
  SQLiteParser.RULE_filename,
  SQLiteParser.RULE_base_window_name,
  SQLiteParser.RULE_simple_func,
  SQLiteParser.RULE_aggregate_func,
  SQLiteParser.RULE_keyword_alias,
];

/** The grammar takes all keywords as names, but who has written WHERE or LEFT means no alias. */
const neverNames = new Set([
  Tokens.ADD_,
  Tokens.ALL_,
  Tokens.ALTER_,
  Tokens.AND_,
  Tokens.AS_,
  Tokens.AUTOINCREMENT_,
  Tokens.BETWEEN_,
  Tokens.CASE_,
  Tokens.CHECK_,
  Tokens.COLLATE_,
  Tokens.COMMIT_,
  Tokens.CONSTRAINT_,
  Tokens.CREATE_,
  Tokens.CROSS_,
  Tokens.DEFAULT_,
  Tokens.DEFERRABLE_,
  Tokens.DELETE_,
  Tokens.DISTINCT_,
  Tokens.DROP_,
  Tokens.ELSE_,
  Tokens.ESCAPE_,
  Tokens.EXCEPT_,
  Tokens.EXISTS_,
  Tokens.FOREIGN_,
  Tokens.FROM_,
  Tokens.FULL_,
  Tokens.GROUP_,
  Tokens.HAVING_,
  Tokens.IN_,
  Tokens.INDEX_,
  Tokens.INNER_,
  Tokens.INSERT_,
  Tokens.INTERSECT_,
  Tokens.INTO_,
  Tokens.IS_,
  Tokens.ISNULL_,
  Tokens.JOIN_,
  Tokens.LEFT_,
  Tokens.LIMIT_,
  Tokens.NATURAL_,
  Tokens.NOT_,
  Tokens.NOTNULL_,
  Tokens.NULL_,
  Tokens.ON_,
  Tokens.OR_,
  Tokens.ORDER_,
  Tokens.OUTER_,
  Tokens.PRIMARY_,
  Tokens.REFERENCES_,
  Tokens.RIGHT_,
  Tokens.SELECT_,
  Tokens.SET_,
  Tokens.TABLE_,
  Tokens.THEN_,
  Tokens.TO_,
  Tokens.TRANSACTION_,
  Tokens.UNION_,
  Tokens.UNIQUE_,
  Tokens.UPDATE_,
  Tokens.USING_,
  Tokens.VALUES_,
  Tokens.WHEN_,
  Tokens.WHERE_,
]);

const grammar: Omit<CompletionGrammar, "isIdentifier"> = {
  dot: Tokens.DOT,
  from: Tokens.FROM_,
  with: Tokens.WITH_,
  openPar: Tokens.OPEN_PAR,
  closePar: Tokens.CLOSE_PAR,
  comma: Tokens.COMMA,
  semicolon: Tokens.SCOL,
  colon: Token.INVALID_TYPE,
  values: Tokens.VALUES_,
  case: Tokens.CASE_,
  end: Tokens.END_,
  blocks: [Tokens.BEGIN_],
  statementBlocks: [],
  lists: [],
  do: Token.INVALID_TYPE,
  isScript: true,
  statement: SQLiteParser.RULE_sql_stmt,
  isPossible: (rule, type) => rule !== SQLiteParser.RULE_keyword || !neverNames.has(type),
  noSeparatorRequiredFor: new Set(punctuation),
  ignoredTokens: new Set([
    // Behind a keyword an opening parenthesis tells that it is written like a function.
    ...punctuation.filter((type) => type !== Tokens.OPEN_PAR),
    Token.EOF,
    Tokens.IDENTIFIER,
    Tokens.NUMERIC_LITERAL,
    Tokens.BIND_PARAMETER,
    Tokens.STRING_LITERAL,
    Tokens.BLOB_LITERAL,
  ]),
  preferredRules: new Set([...listings.keys(), ...otherNames, SQLiteParser.RULE_column_name]),
  rulesWithFrom: new Set([SQLiteParser.RULE_select_stmt, SQLiteParser.RULE_delete_stmt]),
  wordsBeforeTable: new Map([
    [SQLiteParser.RULE_update_stmt, [Tokens.UPDATE_]],
    [SQLiteParser.RULE_update_stmt_limited, [Tokens.UPDATE_]],
    [SQLiteParser.RULE_insert_stmt, [Tokens.INTO_]],
    [SQLiteParser.RULE_alter_table_stmt, [Tokens.TABLE_]],
    [SQLiteParser.RULE_create_index_stmt, [Tokens.ON_]],
    [SQLiteParser.RULE_create_trigger_stmt, [Tokens.ON_]],
    [SQLiteParser.RULE_foreign_key_clause, [Tokens.REFERENCES_]],
  ]),
  update: Tokens.UPDATE_,
  readFromClause,
  readTable,
};

/** What can be written at the caret, on whose token the scanner stands. */
export function completionsAt(
  parser: Parser,
  lexer: SQLiteLexer,
  scanner: Scanner,
  offset: number,
  currentSchema: string,
): Omit<CompletionRecord, "isQuoted"> {
  const isIdentifier = (type: number) => lexer.isIdentifier(type) && !neverNames.has(type);
  const context = new CompletionContext(parser, scanner, { ...grammar, isIdentifier }, offset);
  const { tokens, rules } = context.collectCandidates();
  const dbObjects: Objects = [];
  const tables: string[] = [];
  for (const [rule, rulesAround] of rules) {
    if (rule === SQLiteParser.RULE_column_name) {
      const columns = context.columns(context.tablesFor(rulesAround), currentSchema);
      dbObjects.push(...columns.dbObjects);
      tables.push(...columns.tables);
    } else {
      dbObjects.push(...(listings.get(rule)?.(context, currentSchema) ?? []));
    }
  }

  const keywords: string[] = [];
  const functions: string[] = [];
  tokens.delete(Tokens.OPEN_PAR);
  for (const [type, following] of tokens) {
    const parenthesis = following.indexOf(Tokens.OPEN_PAR);
    if (parenthesis === 0) {
      functions.push(`${wordOf(type).toLowerCase()}()`);
    } else {
      const more = parenthesis < 0 ? following : following.slice(0, parenthesis);
      keywords.push([type, ...more].map(wordOf).join(" "));
    }
  }
  return { keywords, functions, dbObjects, tables };
}

/** The word of a keyword token: "GROUP" of GROUP_. */
function wordOf(type: number): string {
  return SQLiteLexer.symbolicNames[type]!.slice(0, -1);
}

/** Reads the table that a text begins with. */
function readTable(text: string): TableReference[] {
  const parser = parserOf(text);
  const { tokenStream } = parser;
  if (tokenStream.LA(1) === Tokens.OR_) {
    // UPDATE OR IGNORE t
    tokenStream.consume();
    tokenStream.consume();
  }
  const node = parser.qualified_table_name();
  return referenceTo(node, node.alias());
}

function readFromClause(text: string): TableReference[] {
  return tablesIn(parserOf(text).from_clause()).flatMap((node) =>
    referenceTo(node, node.table_alias()),
  );
}

function parserOf(text: string): SQLiteParser {
  const lexer = new SQLiteLexer(new CharacterStream(text));
  const parser = new SQLiteParser(new CommonTokenStream(lexer));
  parser.removeErrorListeners();
  // Only so is the text behind a clause taken for what may follow it.
  parser.interpreter.predictionMode = PredictionMode.SLL;
  return parser;
}

function referenceTo(
  node: Table_or_subqueryContext | Qualified_table_nameContext,
  alias: ParserRuleContext | null,
): TableReference[] {
  const table = nameOf(node.table_name());
  const isName = !neverNames.has(alias?.start?.type ?? 0);
  return table
    ? [{ schema: nameOf(node.schema_name()), table, alias: isName ? nameOf(alias) : "" }]
    : [];
}

/** The tables of a clause, also those joined and in parentheses, but none of a subquery. */
function tablesIn(node: ParserRuleContext): Table_or_subqueryContext[] {
  const parts = node.children.filter(
    (child) => child instanceof Table_or_subqueryContext || child instanceof Join_clauseContext,
  );
  const own = parts.filter((part) => part instanceof Table_or_subqueryContext);
  return [...own, ...parts.flatMap(tablesIn)];
}

const nameOf = (node: { getText(): string } | null) => unquote(node?.getText() ?? "", "\"`'[(");
