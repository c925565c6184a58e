import sqliteKeywords from "../../reference/sqlite-keywords";

/** The keys of the keyword table. */
export enum SqliteKeywordDialect {
  Unknown = "Unknown",
  Standard = "Standard",
}

const reservedWords: Record<SqliteKeywordDialect, ReadonlySet<string>> = {
  [SqliteKeywordDialect.Unknown]: reservedIn(SqliteKeywordDialect.Unknown),
  [SqliteKeywordDialect.Standard]: reservedIn(SqliteKeywordDialect.Standard),
};

/** Whether a word, given in upper case, must be quoted to serve as a name. */
export function isSqliteReservedKeyword(word: string, dialect: SqliteKeywordDialect): boolean {
  return reservedWords[dialect].has(word);
}

function reservedIn(dialect: SqliteKeywordDialect): Set<string> {
  const words = sqliteKeywords[dialect].filter(({ reserved }) => reserved);
  return new Set(words.map(({ word }) => word));
}
