import { type Parser, Token } from "antlr4ng";
import {
  type CommonTable,
  commonTablesBehind,
  derivedTablesIn,
  type WithTokens,
} from "./common-tables";
import { type CompletionCandidates, collectCandidates } from "./completion-candidates";
import { type PartTokens, withoutFinishedParts } from "./finished-parts";
import type { CompletionRecord } from "./language-service";
import {
  determineSchemaTableQualifier,
  getQualifierInfo,
  ShowColumns,
  ShowObjects,
} from "./qualifiers";
import type { Scanner } from "./scanner";
import { CompletionKind } from "./service-enums";

export interface TableReference {
  /** Empty when the statement names none, as is the alias. */
  schema: string;
  table: string;
  alias: string;
}

/** What completion has to know of a dialect's grammar. */
export interface CompletionGrammar extends WithTokens, PartTokens {
  /** The rule that a whole text is read by. */
  statement: number;
  /** Refuses a token that a rule takes too generously. */
  isPossible?(rule: number, type: number): boolean;
  /** The tokens after which a new word begins without a blank. */
  noSeparatorRequiredFor: ReadonlySet<number>;
  /** The tokens that are never offered. */
  ignoredTokens: ReadonlySet<number>;
  /** The rules that are reported instead of the tokens in them. */
  preferredRules: ReadonlySet<number>;
  /** The rules whose columns are those of a FROM clause. */
  rulesWithFrom: ReadonlySet<number>;
  /** The words before the table that other rules are about. */
  wordsBeforeTable: ReadonlyMap<number, readonly number[]>;
  /** The word behind which a table is seen by the queries of its statement, too. */
  update: number;
  /** Reads the FROM clause that a text begins with, as far as it goes. */
  readFromClause(text: string): TableReference[];
  /** Reads the table behind one of those words. */
  readTable(text: string): TableReference[];
}

type DatabaseObjects = CompletionRecord["dbObjects"];

/** What can stand at the caret of one statement. The scanner stands on the caret's token. */
export class CompletionContext {
  private readonly caretIndex: number;
  private visibleTokens?: Token[];
  private ownTables?: CommonTable[];
  /** The queries in the FROM clauses that have been read. */
  private derivedTables: CommonTable[] = [];

  constructor(
    private readonly parser: Parser,
    private readonly scanner: Scanner,
    private readonly grammar: CompletionGrammar,
    caretOffset: number,
  ) {
    // A caret at the end of a word completes it; behind an operator or a blank a new one begins.
    const { tokenIndex, tokenOffset } = scanner;
    const before = tokenIndex > 0 ? parser.tokenStream.get(tokenIndex - 1) : undefined;
    const completesWord =
      before?.channel === Token.DEFAULT_CHANNEL &&
      caretOffset <= tokenOffset &&
      !grammar.noSeparatorRequiredFor.has(before.type);
    this.caretIndex = completesWord ? tokenIndex - 1 : tokenIndex;
  }

  collectCandidates(): CompletionCandidates {
    const { ignoredTokens, isPossible, preferredRules, statement } = this.grammar;
    const types = this.tokensBefore.map(({ type }) => type);
    const text = withoutFinishedParts(types, this.grammar);
    return collectCandidates(
      this.parser,
      statement,
      text,
      preferredRules,
      ignoredTokens,
      this.grammar,
      isPossible,
    );
  }

  private get tokensBefore(): Token[] {
    this.visibleTokens ??= this.tokensFrom(0, this.caretIndex);
    return this.visibleTokens;
  }

  /** All but blanks and comments. A list of values can have a million. */
  private tokensFrom(start: number, end = this.parser.tokenStream.size): Token[] {
    const tokens: Token[] = [];
    for (let index = start; index < end; index++) {
      const token = this.parser.tokenStream.get(index);
      if (token.channel === Token.DEFAULT_CHANNEL) tokens.push(token);
    }
    return tokens;
  }

  /** What the WITH clauses before the caret define for it. */
  private get commonTables(): CommonTable[] {
    this.ownTables ??= commonTablesBehind(this.tokensBefore, this.grammar);
    return this.ownTables;
  }

  /** The type of the last token before the word at the caret. */
  get typeBefore(): number {
    const { tokenStream } = this.parser;
    for (let index = this.caretIndex - 1; index >= 0; index--) {
      const { channel, type } = tokenStream.get(index);
      if (channel === Token.DEFAULT_CHANNEL) return type;
    }
    return Token.INVALID_TYPE;
  }

  /** The tables whose columns can be named inside these rules. */
  tablesFor(rulesAround: readonly number[]): TableReference[] {
    const { readTable, rulesWithFrom, update, wordsBeforeTable } = this.grammar;
    const rule = rulesAround.findLast((each) => wordsBeforeTable.has(each));
    if (rule === undefined) return this.collectTableReferences();
    const words = wordsBeforeTable.get(rule)!;
    const hasFrom = rulesAround.some((each) => rulesWithFrom.has(each));
    // The queries of an UPDATE see its table as well, that of an INSERT does not.
    if (hasFrom && !words.includes(update)) return this.collectTableReferences();
    const changed = readTable(this.textBehind(words));
    return hasFrom ? [...changed, ...this.collectTableReferences()] : changed;
  }

  /** The tables that the caret sees: those of its own level of parentheses and the levels around. */
  collectTableReferences(): TableReference[] {
    const { caretIndex, grammar } = this;
    // The FROM clauses are read in the end: most of those before the caret turn out to be closed.
    const levels: number[][] = [[]];
    this.fromCaret((scanner) => {
      scanner.seek(0);
      do {
        if (scanner.tokenIndex >= caretIndex) break;
        if (scanner.is(grammar.semicolon)) levels.splice(0, levels.length, []);
        if (scanner.is(grammar.from)) levels.at(-1)!.push(scanner.tokenIndex);
        if (scanner.is(grammar.openPar)) levels.push([]);
        if (scanner.is(grammar.closePar) && levels.length > 1) levels.pop();
      } while (scanner.next());
    });
    this.fromCaret((scanner) => {
      let depth = 0;
      do {
        if (scanner.is(grammar.semicolon)) break;
        if (scanner.is(grammar.openPar)) depth++;
        if (scanner.is(grammar.closePar)) depth = Math.max(depth - 1, 0);
        if (scanner.is(grammar.from) && depth === 0) levels.at(-1)!.push(scanner.tokenIndex);
      } while (scanner.next());
    });
    const clauses = levels.flat();
    this.derivedTables = clauses.flatMap((index) =>
      derivedTablesIn(this.tokensFrom(index), grammar),
    );
    const derived = this.derivedTables.map(({ name }) => ({ schema: "", table: name, alias: "" }));
    const tables = this.fromCaret((scanner) =>
      clauses.flatMap((index) => {
        scanner.seek(index);
        return grammar.readFromClause(scanner.tokenSubText);
      }),
    );
    return [...tables, ...derived];
  }

  /** The nearest token of these types before the caret. */
  lastOf(types: ReadonlyMap<number, unknown>): number | undefined {
    return this.fromCaret((scanner) => {
      while (scanner.previous()) if (types.has(scanner.tokenType)) return scanner.tokenType;
      return undefined;
    });
  }

  /** The text behind the nearest token of these types before the caret, or else the first after it. */
  textBehind(types: readonly number[]): string {
    return this.fromCaret((scanner) => {
      const isFound = () => types.includes(scanner.tokenType);
      while (scanner.previous() && !isFound());
      if (!isFound() && !types.some((type) => scanner.advanceToType(type))) return "";
      scanner.next();
      return scanner.tokenSubText;
    });
  }

  /** The qualifier of a name that has at most one. */
  get qualifier(): { flags: number; qualifier: string } {
    return this.fromCaret((scanner) => getQualifierInfo(scanner, this.grammar));
  }

  /** The tables behind the first token of a type in the statement. */
  readTableBehindFirst(type: number): TableReference[] {
    return this.fromCaret((scanner) => {
      scanner.seek(0);
      if (!scanner.advanceToType(type) || !scanner.next()) return [];
      return this.grammar.readTable(scanner.tokenSubText);
    });
  }

  /** The schema and the table before the name of a column. */
  get columnQualifier(): { flags: number; schema: string; table: string } {
    return this.fromCaret((scanner) => determineSchemaTableQualifier(scanner, this.grammar));
  }

  /** What to list for the name of an object in a schema. */
  objectsInSchema(currentSchema: string, ...kinds: CompletionKind[]): DatabaseObjects {
    const { flags, qualifier } = this.qualifier;
    const objects: DatabaseObjects = [];
    if (flags & ShowObjects.Schemas) objects.push({ kind: CompletionKind.Schema });
    for (const kind of kinds)
      objects.push({ kind, schemas: new Set([qualifier || currentSchema]) });
    if (flags & ShowObjects.Schemas && kinds.includes(CompletionKind.Table))
      objects.push(...this.listCommonTables());
    return objects;
  }

  /**
   * What to list for the name of a column of these tables. It may begin with a schema, a table or
   * an alias.
   */
  columns(
    references: TableReference[],
    currentSchema: string,
  ): Pick<CompletionRecord, "dbObjects" | "tables"> {
    const { flags, schema, table } = this.columnQualifier;
    const named = schema ? [schema] : references.map((each) => each.schema).filter(Boolean);
    const schemas = new Set(named.length > 0 ? named : [currentSchema]);
    const dbObjects: DatabaseObjects = [];
    const tables: string[] = [];

    if (flags & ShowColumns.Schemas) dbObjects.push({ kind: CompletionKind.Schema });
    if (flags & ShowColumns.Tables) {
      dbObjects.push({ kind: CompletionKind.Table, schemas: new Set(schemas) });
      dbObjects.push({ kind: CompletionKind.View, schemas: new Set(schemas) });
      if (schema === "") {
        const aliases = references.map(({ alias }) => alias).filter(Boolean);
        const names = [...aliases, ...this.derivedTables.map(({ name }) => name)];
        if (names.length > 0) dbObjects.push({ kind: CompletionKind.Table, names });
        dbObjects.push(...this.listCommonTables());
      }
      if (schema === "" && schemas.has("")) {
        const unqualified = references.filter((each) => each.schema === "");
        tables.push(...unqualified.map((each) => each.alias || each.table));
      }
    }
    if (flags & ShowColumns.Columns) {
      // A single qualifier may be a table of the current schema.
      if (schema === table) schemas.add(currentSchema);
      const ofTables = new Set(table ? [table] : references.map((each) => each.table));
      const aliased = references.find((each) => table && isSameName(each.alias, table));
      if (aliased) {
        ofTables.add(aliased.table);
        schemas.add(aliased.schema);
      }
      const wanted = references.filter(
        (each) => !table || isSameName(each.alias, table) || isSameName(each.table, table),
      );
      const { names, sources } = this.columnsOfCommonTables(wanted, ofTables);
      for (const source of sources) {
        ofTables.add(source.table);
        schemas.add(source.schema || currentSchema);
      }
      if (names.length > 0) dbObjects.push({ kind: CompletionKind.Column, names });
      if (ofTables.size > 0) {
        dbObjects.push({ kind: CompletionKind.Column, schemas, tables: ofTables });
      }
    }
    return { dbObjects, tables };
  }

  private listCommonTables(): DatabaseObjects {
    const names = this.commonTables.map(({ name }) => name);
    return names.length > 0 ? [{ kind: CompletionKind.Table, names }] : [];
  }

  /** The columns of those references that mean a common table, which hides one of the database. */
  private columnsOfCommonTables(
    references: readonly TableReference[],
    ofTables: Set<string>,
  ): { names: string[]; sources: TableReference[] } {
    const names: string[] = [];
    const sources: TableReference[] = [];
    const known = [...this.commonTables, ...this.derivedTables];
    const find = ({ schema, table }: TableReference) =>
      schema ? undefined : known.findLast(({ name }) => isSameName(name, table));
    const read = new Set<CommonTable>();
    const collect = (reference: TableReference) => {
      const own = find(reference);
      if (!own) sources.push(reference);
      if (!own || read.has(own)) return;
      read.add(own);
      names.push(...own.columns);
      for (const { from, table } of own.wildcards) {
        for (const source of this.grammar.readFromClause(from)) {
          if (!table || isSameName(source.alias || source.table, table)) collect(source);
        }
      }
    };
    for (const reference of references) {
      if (!find(reference)) continue;
      ofTables.delete(reference.table);
      collect(reference);
    }
    return { names, sources };
  }

  /** Runs a reader that moves the scanner, and puts it back on the caret. */
  private fromCaret<Result>(read: (scanner: Scanner) => Result): Result {
    this.scanner.push();
    const result = read(this.scanner);
    this.scanner.pop();
    return result;
  }
}

const isSameName = (a: string, b: string) => a.toLowerCase() === b.toLowerCase();
