import sqliteKeywords from "../../reference/sqlite-keywords";

/** The keys of the keyword table. */
export enum SqliteKeywordDialect {
  Unknown = "Unknown",
  Standard = "Standard",
}

const keywords = wordSets(() => true);
const reservedWords = wordSets(({ reserved }) => reserved);

/** Whether a word, given in upper case, is listed as a keyword. */
export function isSqliteKeyword(word: string, dialect: SqliteKeywordDialect): boolean {
  return keywords[dialect].has(word);
}

/** Whether a word, given in upper case, must be quoted to serve as a name. */
export function isSqliteReservedKeyword(word: string, dialect: SqliteKeywordDialect): boolean {
  return reservedWords[dialect].has(word);
}

function wordSets(accept: (keyword: { reserved: boolean }) => boolean) {
  const setOf = (dialect: SqliteKeywordDialect) =>
    new Set(
      sqliteKeywords[dialect]
        .filter(({ word }) => word !== "")
        .filter(accept)
        .map(({ word }) => word),
    );
  return {
    [SqliteKeywordDialect.Unknown]: setOf(SqliteKeywordDialect.Unknown),
    [SqliteKeywordDialect.Standard]: setOf(SqliteKeywordDialect.Standard),
  };
}
