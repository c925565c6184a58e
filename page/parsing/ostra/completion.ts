import { QueryType } from "../../base/statement-kinds";
import { CompletionContext, type TableReference } from "../common/completion-context";
import type { CompletionRecord } from "../common/language-service";
import { ShowColumns } from "../common/qualifiers";
import type { Scanner } from "../common/scanner";
import { CompletionKind } from "../common/service-enums";
import {
  grammarTokens,
  ignoredTokens,
  keywordSynonyms,
  noSeparatorRequiredFor,
  otherNames,
  rulesWithFrom,
  wordsBeforeTable,
} from "./completion-grammar";
import type { OstraKaloLexer } from "./generated/OstraKaloLexer";
import { OstraKaloParser } from "./generated/OstraKaloParser";
import * as Tokens from "./generated/tokens";
import { readFromClause, readTables } from "./table-references";

type Objects = CompletionRecord["dbObjects"];
type Listing = (context: CompletionContext, currentSchema: string) => Objects;

const listAll =
  (kind: CompletionKind): Listing =>
  () => [{ kind }];

const listInSchema =
  (...kinds: CompletionKind[]): Listing =>
  (context, schema) =>
    context.objectsInSchema(schema, ...kinds);

const listFunctions: Listing = (context, schema) => [
  ...(context.qualifier.qualifier === "" ? [{ kind: CompletionKind.Udf }] : []),
  ...context.objectsInSchema(schema, CompletionKind.Function),
];

/** The name may end in ".*", so two names can stand before the caret. */
const listTablesWithWildcard: Listing = (context, currentSchema) => {
  const { flags, schema } = context.columnQualifier;
  const schemas = new Set([schema || currentSchema]);
  return [
    ...(flags & ShowColumns.Schemas ? [{ kind: CompletionKind.Schema }] : []),
    ...(flags & ShowColumns.Tables
      ? [
          { kind: CompletionKind.Table, schemas },
          { kind: CompletionKind.View, schemas },
        ]
      : []),
  ];
};

/** Triggers are looked for by their own schema alone. */
const listTriggers: Listing = (context) => context.objectsInSchema("", CompletionKind.Trigger);

/** The words behind which SET names a system variable without "@@". */
const variableScopes = new Set([
  Tokens.GLOBAL_SYMBOL,
  Tokens.LOCAL_SYMBOL,
  Tokens.PERSIST_SYMBOL,
  Tokens.PERSIST_ONLY_SYMBOL,
  Tokens.SESSION_SYMBOL,
]);

const listScopedVariables: Listing = ({ typeBefore }) =>
  variableScopes.has(typeBefore) ? [{ kind: CompletionKind.SystemVariable }] : [];

/** What to list where the name of an object can stand, apart from columns. */
const listings = new Map<number, Listing>([
  [OstraKaloParser.RULE_schemaRef, listAll(CompletionKind.Schema)],
  [OstraKaloParser.RULE_tableRef, listInSchema(CompletionKind.Table, CompletionKind.View)],
  [OstraKaloParser.RULE_filterTableRef, listInSchema(CompletionKind.Table, CompletionKind.View)],
  [OstraKaloParser.RULE_tableRefWithWildcard, listTablesWithWildcard],
  [OstraKaloParser.RULE_functionRef, listFunctions],
  [OstraKaloParser.RULE_functionCallGeneric, listFunctions],
  [OstraKaloParser.RULE_runtimeFunctionCall, listAll(CompletionKind.SystemFunction)],
  [OstraKaloParser.RULE_procedureRef, listInSchema(CompletionKind.Procedure)],
  [OstraKaloParser.RULE_viewRef, listInSchema(CompletionKind.View)],
  [OstraKaloParser.RULE_eventRef, listInSchema(CompletionKind.Event)],
  [OstraKaloParser.RULE_triggerRef, listTriggers],
  [OstraKaloParser.RULE_engineRef, listAll(CompletionKind.Engine)],
  [OstraKaloParser.RULE_logfileGroupRef, listAll(CompletionKind.LogfileGroup)],
  [OstraKaloParser.RULE_tablespaceRef, listAll(CompletionKind.Tablespace)],
  [OstraKaloParser.RULE_charsetName, listAll(CompletionKind.Charset)],
  [OstraKaloParser.RULE_collationName, listAll(CompletionKind.Collation)],
  [OstraKaloParser.RULE_user, listAll(CompletionKind.User)],
  [OstraKaloParser.RULE_pluginRef, listAll(CompletionKind.Plugin)],
  [OstraKaloParser.RULE_userVariable, listAll(CompletionKind.UserVariable)],
  [OstraKaloParser.RULE_labelRef, listAll(CompletionKind.Label)],
  [OstraKaloParser.RULE_setSystemVariable, listAll(CompletionKind.SystemVariable)],
  [OstraKaloParser.RULE_lvalueVariable, listScopedVariables],
]);

/** Columns within the definition of a table, where no schema or table can be named. */
const unqualifiedColumns = new Set([
  OstraKaloParser.RULE_columnInternalRef,
  OstraKaloParser.RULE_keyPart,
]);

const preferredRules = new Set([
  ...listings.keys(),
  ...otherNames,
  OstraKaloParser.RULE_columnRef,
  ...unqualifiedColumns,
  // Stands only where a column can, too, and lists nothing more.
  OstraKaloParser.RULE_tableWild,
]);

/** What can be written at the caret, on whose token the scanner stands. */
export function completionsAt(
  parser: OstraKaloParser,
  lexer: OstraKaloLexer,
  scanner: Scanner,
  offset: number,
  currentSchema: string,
  queryType: QueryType,
): Omit<CompletionRecord, "isQuoted"> {
  const grammar = {
    ...grammarTokens,
    statement: OstraKaloParser.RULE_query,
    noSeparatorRequiredFor,
    ignoredTokens,
    preferredRules,
    rulesWithFrom,
    wordsBeforeTable,
    isIdentifier: (type: number) => lexer.isIdentifier(type),
    readFromClause: (text: string) => readFromClause(text, parser),
    readTable: (text: string) => readTables(text, parser),
  };
  const context = new CompletionContext(parser, scanner, grammar, offset);
  if (
    queryType === QueryType.CreateTrigger &&
    /^(?:new|old)$/i.test(context.columnQualifier.table)
  ) {
    // The row that changes: its columns are those of the trigger's table.
    const [table] = context.readTableBehindFirst(Tokens.ON_SYMBOL);
    const dbObjects = table ? [columnsOf(table, currentSchema)] : [];
    return { keywords: [], functions: [], dbObjects, tables: [] };
  }
  const { tokens, rules } = context.collectCandidates();

  const dbObjects: Objects = [];
  const tables: string[] = [];
  for (const [rule, rulesAround] of rules) {
    if (rule === OstraKaloParser.RULE_columnRef) {
      const columns = context.columns(context.tablesFor(rulesAround), currentSchema);
      dbObjects.push(...columns.dbObjects);
      tables.push(...columns.tables);
    } else if (unqualifiedColumns.has(rule)) {
      const [reference] = context.tablesFor(rulesAround);
      if (reference) dbObjects.push(columnsOf(reference, currentSchema));
    } else if (rule === OstraKaloParser.RULE_identifier && isInColumnList(rulesAround)) {
      const columns = context.columns(context.tablesFor(rulesAround), currentSchema).dbObjects;
      dbObjects.push(...columns.filter(({ kind }) => kind === CompletionKind.Column));
    } else {
      dbObjects.push(...(listings.get(rule)?.(context, currentSchema) ?? []));
    }
  }
  // The grammar takes any name there.
  if (context.typeBefore === Tokens.COLLATE_SYMBOL) {
    dbObjects.push({ kind: CompletionKind.Collation });
  }
  const keywords = [...new Set([...tokens].flatMap(keywordsOf))];
  return { keywords, functions: [], dbObjects, tables };
}

/** Behind USING and REFERENCES columns are named, though the grammar takes any name there. */
function isInColumnList(rulesAround: readonly number[]): boolean {
  const list = rulesAround.indexOf(OstraKaloParser.RULE_identifierListWithParentheses);
  const rule = rulesAround[list - 1];
  return rule === OstraKaloParser.RULE_joinedTable || rule === OstraKaloParser.RULE_references;
}

const columnsOf = ({ schema, table }: TableReference, currentSchema: string) => ({
  kind: CompletionKind.Column,
  schemas: new Set([schema || currentSchema]),
  tables: new Set([table]),
});

/** A keyword with those that must follow it, then its synonyms. */
function keywordsOf([type, following]: [number, number[]]): string[] {
  // Both are NOT; which one a text holds depends on the SQL mode.
  const own = type === Tokens.NOT2_SYMBOL ? Tokens.NOT_SYMBOL : type;
  return [[own, ...following].map(wordOf).join(" "), ...(keywordSynonyms.get(own) ?? [])];
}

/** The text of a keyword or operator: "GROUP" of GROUP_SYMBOL, "@IN" of AT_IN_SYMBOL. */
function wordOf(type: number): string {
  const literal = OstraKaloParser.literalNames[type];
  if (literal) return literal.slice(1, -1);
  return OstraKaloParser.symbolicNames[type]!.replace(/_SYMBOL$/, "").replace(/^AT_/, "@");
}
