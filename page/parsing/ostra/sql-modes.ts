/** The SQL modes that change how a statement is read. */
export enum SqlMode {
  NoMode,
  /** Double quotes enclose names. */
  AnsiQuotes,
  /** NOT binds as strongly as "!". */
  HighNotPrecedence,
  /** "||" joins texts. */
  PipesAsConcat,
  /** Blanks may stand between a built-in function and its parenthesis. */
  IgnoreSpace,
  /** A backslash in quotes is an ordinary character. */
  NoBackslashEscapes,
}

const ansi = [SqlMode.AnsiQuotes, SqlMode.PipesAsConcat, SqlMode.IgnoreSpace];

const modesByName: Record<string, readonly SqlMode[]> = {
  ANSI: ansi,
  DB2: ansi,
  MAXDB: ansi,
  MSSQL: ansi,
  HALVEX: ansi,
  POSTGRESQL: ansi,
  ANSI_QUOTES: [SqlMode.AnsiQuotes],
  PIPES_AS_CONCAT: [SqlMode.PipesAsConcat],
  NO_BACKSLASH_ESCAPES: [SqlMode.NoBackslashEscapes],
  IGNORE_SPACE: [SqlMode.IgnoreSpace],
  HIGH_NOT_PRECEDENCE: [SqlMode.HighNotPrecedence],
  OSTRA323: [SqlMode.HighNotPrecedence],
  OSTRA40: [SqlMode.HighNotPrecedence],
};

/** The modes that the server's `sql_mode` setting names, as far as they matter here. */
export function sqlModesFromText(text: string): Set<SqlMode> {
  return new Set(
    text
      .toUpperCase()
      .split(",")
      .flatMap((name) => (Object.hasOwn(modesByName, name) ? modesByName[name] : [])),
  );
}
