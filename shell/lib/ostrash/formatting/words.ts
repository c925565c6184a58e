import type { Token } from "./tokens";

const words = (text: string) => new Set(text.trim().split(/\s+/));

/**
 * Words that no unquoted name can be, on any server version. Only their case is changed: names of
 * tables can differ by case alone, and many other words of the language may be names too.
 */
export const reservedWords = words(`
  ADD ALL ALTER ANALYZE AND AS ASC BEFORE BETWEEN BIGINT BINARY BLOB BOTH BY CALL CASCADE CASE
  CHANGE CHAR CHARACTER CHECK COLLATE COLUMN CONDITION CONSTRAINT CONTINUE CONVERT CREATE CROSS
  CURRENT_DATE CURRENT_TIME CURRENT_TIMESTAMP CURRENT_USER CURSOR DATABASE DATABASES DECIMAL DECLARE
  DEFAULT DELETE DESC DESCRIBE DETERMINISTIC DISTINCT DIV DOUBLE DROP EACH ELSE ELSEIF ENCLOSED
  ESCAPED EXISTS EXIT EXPLAIN FALSE FETCH FLOAT FOR FORCE FOREIGN FROM FULLTEXT GRANT GROUP HAVING
  IF IGNORE IN INDEX INFILE INNER INOUT INSERT INT INTEGER INTERVAL INTO IS ITERATE JOIN KEY KEYS
  KILL LEADING LEAVE LEFT LIKE LIMIT LINES LOAD LOCALTIME LOCALTIMESTAMP LOCK LONGBLOB LONGTEXT LOOP
  MATCH MEDIUMBLOB MEDIUMINT MEDIUMTEXT MOD MODIFIES NATURAL NOT NULL NUMERIC ON OPTIMIZE OPTION OR
  ORDER OUT OUTER OUTFILE PRECISION PRIMARY PROCEDURE READ READS REAL REFERENCES REGEXP RENAME REPEAT
  REPLACE REQUIRE RESTRICT RETURN REVOKE RIGHT RLIKE SCHEMA SCHEMAS SELECT SEPARATOR SET SHOW SMALLINT
  SQL STARTING STRAIGHT_JOIN TABLE TERMINATED THEN TINYBLOB TINYINT TINYTEXT TO TRAILING TRIGGER TRUE
  UNDO UNION UNIQUE UNLOCK UNSIGNED UPDATE USAGE USE USING UTC_DATE UTC_TIME UTC_TIMESTAMP VALUES
  VARBINARY VARCHAR VARYING WHEN WHERE WHILE WITH WRITE XOR ZEROFILL`);

/** Those that are values, so that a sign behind them is an operation. */
export const reservedValues = words(`
  CURRENT_DATE CURRENT_TIME CURRENT_TIMESTAMP CURRENT_USER FALSE LOCALTIME LOCALTIMESTAMP NULL
  TRUE UTC_DATE UTC_TIME UTC_TIMESTAMP`);

/** Words that mean something in queries and changes without being reserved: never quoted. */
const contextWords = words(`
  ANY AUTO AVG AGAINST ARRAY AT BEGIN BIT BOOLEAN CHARSET COUNT CUBE CURRENT DATE DATETIME DAY
  DAY_HOUR DAY_MICROSECOND DAY_MINUTE DAY_SECOND DUPLICATE EMPTY END ESCAPE EXCEPT EXPANSION FILTER
  FIRST FIRST_VALUE FOLLOWING GEOMETRY GROUPING HIGH_PRIORITY HOUR HOUR_MICROSECOND HOUR_MINUTE
  HOUR_SECOND INTERSECT JSON JSON_TABLE LANGUAGE LAST LATERAL LOCKED LOCAL LOW_PRIORITY DELAYED MAX
  MEMBER MICROSECOND MIN MINUTE MINUTE_MICROSECOND MINUTE_SECOND MODE MONTH NATIONAL NCHAR NESTED NEXT
  NO NOWAIT NULLS OF OFFSET ONLY ORDINALITY OVER PARTITION PATH PRECEDING QUARTER QUERY QUICK RANGE
  RECURSIVE RETURNING ROLLUP ROW ROWS ROW_COUNT SECOND SECOND_MICROSECOND SHARE SIGNED SKIP SOME SOUNDS
  SQL_BIG_RESULT SQL_BUFFER_RESULT SQL_CALC_FOUND_ROWS SQL_NO_CACHE SQL_SMALL_RESULT SUM TEMPORARY TEXT
  TIME TIMESTAMP UNBOUNDED UNKNOWN VALUE WEEK WINDOW YEAR YEAR_MONTH ZONE DUMPFILE GLOB ISNULL NOTNULL
  DISTINCTROW GROUPS COLUMNS ERROR EXCLUDE FIELDS OPTIONALLY OTHERS TABLESAMPLE TIES`);

/** Reserved words that a parenthesis follows after a blank; after others it may be a call. */
export const spacedBeforeParenthesis = words(`
  ALL AND AS BETWEEN BY CASE CHECK DISTINCT ELSE FROM HAVING IN INTO JOIN LIKE NOT ON OR ORDER
  REFERENCES SELECT THEN UNION USING VALUES WHEN WHERE XOR`);

/** What statements make, change or drop. */
const objectKinds = words(`
  DATABASE EVENT FUNCTION INDEX PROCEDURE ROLE SCHEMA SERVER TABLE TABLESPACE TRIGGER USER VIEW`);

/** What can stand before that. */
const objectTraits = words("AGGREGATE ALGORITHM DEFINER SECURITY SPATIAL TEMPORARY");

/** Options of a table that stand in capitals before their values. */
export const tableOptions = words(`
  AUTO_INCREMENT AVG_ROW_LENGTH CHARSET CHECKSUM COMMENT COMPRESSION CONNECTION DELAY_KEY_WRITE
  ENCRYPTION ENGINE INSERT_METHOD KEY_BLOCK_SIZE MAX_ROWS MIN_ROWS PACK_KEYS PASSWORD ROW_FORMAT
  STATS_AUTO_RECALC STATS_PERSISTENT STATS_SAMPLE_PAGES TABLESPACE`);

/**
 * Words that may be names, but not in this company. A sign stands for itself, a quote for any text, and "*"
 * for any word or text.
 */
const phrases = `
  ) AGAINST (
  ' ESCAPE '
  AFTER DELETE|INSERT|UPDATE
  AS SIGNED )
  BY HASH|LIST|RANGE (
  COMPLETION NOT PRESERVE
  CONTINUE|EXIT HANDLER FOR
  DEALLOCATE PREPARE *
  DELETE|UPDATE NO ACTION
  DESCRIBE|EXPLAIN FORMAT =
  END CASE|IF|LOOP|REPEAT|WHILE
  ENDS|STARTS CURRENT_TIMESTAMP|'
  FETCH NEXT FROM
  FIELDS|COLUMNS ENCLOSED|ESCAPED|OPTIONALLY|TERMINATED
  FLUSH LOGS|PRIVILEGES|STATUS|TABLES
  FOR EACH ROW
  FOR NOT FOUND
  FOR SHARE
  FOR SQLEXCEPTION|SQLWARNING
  GENERATED ALWAYS AS
  GET DIAGNOSTICS
  IN BOOLEAN MODE
  IN NATURAL LANGUAGE MODE
  IS UNKNOWN
  ISOLATION LEVEL READ COMMITTED|UNCOMMITTED
  ISOLATION LEVEL REPEATABLE READ
  ISOLATION LEVEL SERIALIZABLE
  LESS THAN (|MAXVALUE
  LOAD DATA|XML
  LOCAL INFILE
  LOCK|UNLOCK TABLES
  MODIFY COLUMN
  NOT ENFORCED
  NULLS FIRST|LAST
  ON COMPLETION NOT|PRESERVE
  ON DUPLICATE KEY
  ON SCHEDULE AT|EVERY
  OPTIONALLY ENCLOSED BY
  PARTITION BY|(
  PARTITION * VALUES
  READ ONLY
  RELEASE|TO SAVEPOINT *
  REVOKE ALL PRIVILEGES
  SECURITY DEFINER|INVOKER
  SESSION|GLOBAL TRANSACTION ISOLATION|READ
  SET GLOBAL|PERSIST|SESSION *
  SET NAMES *
  SET TRANSACTION ISOLATION|READ
  SHOW FULL COLUMNS|PROCESSLIST|TABLES
  SHOW TABLE STATUS
  SIGNAL|RESIGNAL SQLSTATE '
  SQL DATA|SECURITY
  START TRANSACTION
  UPDATE|SHARE NOWAIT
  UPDATE|SHARE SKIP LOCKED
  USING BTREE|HASH
  WITH ADMIN OPTION
  WITH CASCADED|LOCAL CHECK
  WITH CONSISTENT SNAPSHOT
  WITH QUERY EXPANSION`
  .trim()
  .split("\n")
  .map((line) =>
    line
      .trim()
      .split(" ")
      .map((part) => part.split("|")),
  );

/** By each of their words, with its place. */
const phrasesWith = new Map<string, [phrase: string[][], place: number][]>();
for (const phrase of phrases) {
  for (const [place, word] of phrase.flatMap((part, i) => part.map((word) => [i, word] as const))) {
    phrasesWith.set(word, [...(phrasesWith.get(word) ?? []), [phrase, place]]);
  }
}

function isInPhrase(tokens: Token[], index: number): boolean {
  const isPart = (part: string[], token: Token | undefined) => {
    if (token?.kind === "string") return part.includes("'") || part.includes("*");
    return (
      token !== undefined &&
      (part.includes(token.word) || (part[0] === "*" && token.kind === "word"))
    );
  };
  const found = phrasesWith.get(tokens[index].word) ?? [];
  return found.some(([phrase, place]) => {
    const start = index - place;
    return (
      tokens[start - 1]?.kind !== "dot" &&
      phrase.every((part, i) => isPart(part, tokens[start + i]))
    );
  });
}

/** Further ones, by the words before and behind them. */
const places: Record<string, (before: string, after: string) => boolean> = {
  OVER: (before, after) => before === ")" && /^[\w`(]/.test(after) && !reservedWords.has(after),
  RECURSIVE: (before, after) => before === "WITH" && /^[\w`]/.test(after) && after !== "AS",
  ROLLUP: (before, after) => before === "WITH" && after !== "AS" && after !== "(",
};

/** What stands before the name of a column in ALTER TABLE. */
const beforeColumns = words("ADD CHANGE COLUMN DROP INDEX KEY MODIFY RENAME TO");

/** What stands before the names in CREATE USER and ALTER USER, which else hold words of the language alone. */
const beforeAccounts = words("USER EXISTS , @ ROLE");

function isOfAccount(tokens: Token[], index: number): boolean {
  const [beforeThat, before, , after] = [-2, -1, 0, 1].map((step) => tokens[index + step]);
  const isPlugin = before?.word === "WITH" && beforeThat?.word === "IDENTIFIED";
  return !isPlugin && !beforeAccounts.has(before?.word) && after?.word !== "@";
}

/** Whether a word behind GRANT or REVOKE stands before the ON: roles, which are names, have none. */
function isPrivilege(tokens: Token[], index: number): boolean {
  const isEnd = ({ kind, word }: Token) => kind === "semicolon" || /^(ON|TO|FROM)$/.test(word);
  let end = index;
  while (end < tokens.length && !isEnd(tokens[end])) end++;
  return tokens[end]?.word === "ON";
}

/** What tells the rows of a window, beside reserved words. */
const windowWords = words("CURRENT FOLLOWING GROUPS PRECEDING RANGE ROW ROWS UNBOUNDED");

/**
 * The words of the language among the tokens: reserved ones, and others where they stand in a
 * place that no name can have.
 */
export function findKeywords(tokens: Token[]): Set<Token> {
  const keywords = new Set<Token>();
  let statement = "";
  let depth = 0;
  /** Open CASE expressions. Behind their THEN comes a value, behind that of a statement a step. */
  let cases = 0;
  /** The statement has not said yet what it makes, changes or drops. */
  let isKindOpen = false;
  /** How deep the parentheses behind OVER are, while they are open. */
  let windowDepth = 0;
  tokens.forEach((token, index) => {
    const { kind, word } = token;
    const before = tokens[index - 1];
    const after = tokens[index + 1];
    const startsStatement = !before || before.kind === "semicolon" || before.kind === "command";
    if (startsStatement) {
      statement = `${word} ${after?.word}`;
      isKindOpen = ["CREATE", "ALTER", "DROP"].includes(word);
    }
    if (kind === "open") depth++;
    if (kind === "close") depth--;
    if (kind === "open" && before?.word === "OVER") windowDepth = depth;
    if (depth < windowDepth) windowDepth = 0;
    if (kind !== "word" || before?.kind === "dot") return;
    const startsStep = startsStatement || (cases === 0 && isBlockWord(before.word));
    const ends = word === "END" && (cases > 0 || startsStep);
    if (word === "CASE" && !startsStep && before.word !== "END") cases++;
    else if (ends && cases > 0) cases--;
    const isOption =
      tableOptions.has(word) &&
      (depth === 0
        ? /^(CREATE|ALTER) (EVENT|INDEX|TABLE)/.test(statement) && /^[=']/.test(after?.text ?? "")
        : /^CREATE/.test(statement) &&
          ["close", "number", "string", "word"].includes(before.kind) &&
          after?.text !== "=");
    // A value can have the name of a kind: DEFINER = event@localhost.
    const isKind = isKindOpen && objectKinds.has(word) && before?.kind !== "operator";
    const isHead = isKind || (isKindOpen && objectTraits.has(word));
    if (isKind) isKindOpen = false;
    // The unit in INTERVAL 1 DAY and EVERY 1 DAY, and LIMIT 5 OFFSET 10.
    const isBehindCount =
      ["EVERY", "INTERVAL", "LIMIT"].includes(tokens[index - 2]?.word) &&
      tokens[index - 3]?.kind !== "dot" &&
      !["open", "operator"].includes(before.kind);
    const isKeyword =
      reservedWords.has(word) ||
      isBehindCount ||
      (before?.word === "SHOW" && /^SHOW /.test(statement)) ||
      isInPhrase(tokens, index) ||
      (/^(CREATE|ALTER) USER$/.test(statement) && isOfAccount(tokens, index)) ||
      (/^(GRANT|REVOKE) /.test(statement) && depth === 0 && isPrivilege(tokens, index)) ||
      places[word]?.(before?.word ?? "", after?.word ?? "") ||
      (["AFTER", "FIRST"].includes(word) &&
        /^ALTER TABLE/.test(statement) &&
        ["close", "string", "word"].includes(before.kind) &&
        !beforeColumns.has(before.word)) ||
      (["STORED", "VIRTUAL"].includes(word) &&
        /^(CREATE|ALTER) TABLE/.test(statement) &&
        before.kind === "close") ||
      (windowDepth > 0 && windowWords.has(word) && after?.kind !== "dot") ||
      (word === "DO" && /^CREATE EVENT$|^WHILE | :$/.test(statement)) ||
      isHead ||
      (word === "RETURNS" && before?.kind === "close" && /^CREATE/.test(statement)) ||
      ends ||
      isOption ||
      (startsStep && after?.text !== ":") ||
      (isBlockWord(word) && /^(?:CREATE|DECLARE)/.test(statement));
    if (isKeyword) keywords.add(token);
  });
  return keywords;
}

const isBlockWord = (word: string) => word === "BEGIN" || word === "THEN" || word === "ELSE";

const queries = new Set(["SELECT", "WITH", "INSERT", "REPLACE", "UPDATE", "DELETE"]);

/** Bare words of queries that can only be names. In doubt they are not: quotes could change them. */
export function findNames(tokens: Token[], keywords: Set<Token>): Set<Token> {
  const names = new Set<Token>();
  let inQuery = false;
  tokens.forEach((token, index) => {
    const before = tokens[index - 1];
    const after = tokens[index + 1];
    if (!before || before.kind === "semicolon") inQuery = queries.has(token.word);
    if (!inQuery || token.kind !== "word" || keywords.has(token)) return;
    // A call, or the kind of a text: date '2030-01-01', _latin1 x'e9'.
    const isOfText = (/^[XB]$/.test(after?.word) ? tokens[index + 2] : after)?.kind === "string";
    if (isOfText || (after?.kind === "open" && before?.word !== "INTO")) return;
    // The name of a character set or collation, or the kind of what stands in braces.
    if (["COLLATE", "CHARSET", "USING", "{"].includes(before?.word)) return;
    if (before?.word === "SET" && after?.kind !== "operator" && after?.kind !== "dot") return;
    const isQualified = before?.kind === "dot" && tokens[index - 2]?.kind !== "variable";
    if (isQualified || !contextWords.has(token.word)) names.add(token);
  });
  return names;
}
