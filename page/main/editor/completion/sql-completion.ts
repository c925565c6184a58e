import type { IPosition } from "monaco-editor";
import { Settings } from "../../../app";
import type { CompletionRecord } from "../../../parsing/common/language-service";
import { CompletionKind } from "../../../parsing/common/service-enums";
import type { SQLExecutionContext } from "../blocks/sql-execution-context";
import { askLanguageWorker } from "../services/worker-requests";
import type { DynamicSymbolTable } from "../symbols/dynamic-symbol-table";
import { globalSymbols } from "../symbols/global-symbols";
import { type Suggestion, suggestFunction, suggestKeyword, suggestName } from "./completion-items";
import { meantKeyword } from "./usual-words";

type DatabaseObjects = CompletionRecord["dbObjects"][number];

const {
  Charset,
  Collation,
  Column,
  Engine,
  Event,
  Index,
  Plugin,
  Schema,
  SystemFunction,
  Table,
  Tablespace,
  User,
  UserVariable,
  View,
} = CompletionKind;
/** What a statement can name without saying where it is. The grammar tells the schema of all others. */
const ofCurrentSchema = new Set([Event, Tablespace]);
const ofWholeServer = new Set([Charset, Collation, Engine, Plugin, Schema, User, UserVariable]);

let lastRequest: Promise<unknown> = Promise.resolve();

/**
 * What can stand at a position of a block: words of the dialect, and names of the live database. One
 * question is asked at a time, so that fast typing leaves no row of them behind.
 */
export async function sqlSuggestions(
  block: SQLExecutionContext,
  position: IPosition,
  symbols: DynamicSymbolTable,
  isStillWanted: () => boolean,
): Promise<Suggestion[]> {
  for (let former: unknown; former !== lastRequest; ) {
    former = lastRequest;
    await former;
    if (!isStillWanted()) return [];
  }
  const request = collectSuggestions(block, position, symbols);
  lastRequest = request.catch(() => {});
  return request;
}

async function collectSuggestions(
  block: SQLExecutionContext,
  position: IPosition,
  symbols: DynamicSymbolTable,
): Promise<Suggestion[]> {
  const around = await block.statementAround(position);
  if (!around) return [];
  const { offset, sql } = around;
  const { currentSchema, dialect } = block;
  const textBefore = sql.slice(0, offset);
  const before = textBefore.split("\n");
  const { completions } = await askLanguageWorker("suggestion", dialect, {
    sql,
    offset,
    line: before.length,
    column: before[before.length - 1].length,
    currentSchema,
  });
  const { dbObjects, functions, isQuoted, keywords } = completions;
  const upperCase = Settings.get("dbEditor.upperCaseKeywords", true);
  const isSqlite = block.language === "sql";
  const names = new NameSource(symbols, currentSchema, isSqlite, isQuoted, textBefore);
  const meant = meantKind(dbObjects);
  const suggestNames = async (objects: DatabaseObjects) =>
    (await names.suggest(objects)).map((each) => {
      return objects.kind === meant ? { ...each, preselect: true } : each;
    });
  // From anywhere within a long value, the search would read on to its end.
  const typed = /(?<!\w)\w*$/.exec(textBefore)![0];
  const meantWord = typed || dbObjects.length === 0 ? meantKeyword(keywords, typed) : undefined;
  const suggestWord = (keyword: string) => {
    const suggestion = suggestKeyword(keyword, upperCase);
    if (keyword !== meantWord) return suggestion;
    // Behind INSERT, a small "i" begins INTO before it begins any table.
    const isWrittenSmall = meant === Table && typed !== typed.toUpperCase();
    const filterText = isWrittenSmall ? keyword.toLowerCase() : suggestion.filterText;
    return { ...suggestion, filterText, preselect: true };
  };
  const found = [
    // Between quotes a name can stand, and nothing else.
    ...(isQuoted ? [] : keywords.map(suggestWord)),
    ...(isQuoted ? [] : functions.map(suggestFunction)),
    ...(await Promise.all(dbObjects.map(suggestNames))).flat(),
  ];
  // A name can come from the dialect and from the server alike.
  return [...new Map(found.map((each) => [each.sortText, each])).values()];
}

/** What comes before all keywords in the mind of somebody who has not begun a word yet. */
function meantKind(dbObjects: readonly DatabaseObjects[]): CompletionKind | undefined {
  const kinds = new Set(dbObjects.map(({ kind }) => kind));
  if (kinds.has(Column)) return Column;
  // Where functions can stand, a table only begins the name of a column.
  return kinds.has(SystemFunction) ? undefined : Table;
}

/** Where a system variable is named without "@@": in "@@global.autocommit" and "SET GLOBAL autocommit". */
const placeWithoutSigns = /(?:\.|\b(?:global|local|persist|persist_only|session)\s+)[\w$]*$/i;

/** Finds the names that the grammar asks for, loading what is not known yet. */
class NameSource {
  constructor(
    private readonly symbols: DynamicSymbolTable,
    private readonly currentSchema: string,
    private readonly isSqlite: boolean,
    private readonly isQuoted: boolean,
    private readonly textBefore: string,
  ) {}

  async suggest({ kind, names, schemas, tables }: DatabaseObjects): Promise<Suggestion[]> {
    if (names) return names.map((name) => suggestName(kind, name, this.isQuoted));
    if (this.isQuoted) {
      const found = await this.namesOf(kind, schemas, tables);
      return found.map((name) => ({ ...suggestName(kind, name, true), insertText: name }));
    }
    const [own, known] = await Promise.all([
      this.namesOf(kind, schemas, tables),
      globalSymbols(kind, this.isSqlite),
    ]);
    const hasNoSigns = placeWithoutSigns.test(this.textBefore);
    const hasSign = /@[\w$]*$/.test(this.textBefore);
    return [
      ...known.map((symbol) => {
        const bareName = symbol.name.replace(/^@@/, "");
        const suggestion = suggestName(kind, hasNoSigns ? bareName : symbol.name, true);
        // Who writes "SET autoc" means "@@autocommit".
        const filterText = (hasSign ? symbol.name : bareName).toUpperCase();
        return { ...suggestion, symbol, filterText };
      }),
      ...own.map((name) => suggestName(kind, name, false)),
    ];
  }

  private async namesOf(
    kind: CompletionKind,
    schemas?: Iterable<string>,
    tables?: Iterable<string>,
  ): Promise<readonly string[]> {
    const { symbols } = this;
    if (ofWholeServer.has(kind)) return symbols.namesOf(kind);
    if (!schemas && !ofCurrentSchema.has(kind)) return [];
    const belongsToTable = kind === Column || kind === Index;
    const found = await Promise.all(
      Array.from(schemas ?? [""], async (written) => {
        const schema = await symbols.find(written || this.currentSchema, [Schema]);
        if (schema === undefined) return [];
        if (!belongsToTable) return symbols.namesOf(kind, schema);
        const lists = Array.from(tables ?? [], async (table) => {
          const name = await symbols.find(table, [Table, View], schema);
          return name === undefined ? [] : symbols.namesOf(kind, schema, name);
        });
        return (await Promise.all(lists)).flat();
      }),
    );
    return found.flat();
  }
}
