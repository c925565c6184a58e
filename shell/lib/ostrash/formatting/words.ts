import { findPhrases } from "./phrases";
import {
  endsPlainPart,
  isOfTyped,
  isPlainWord,
  type PlainPart,
  plainPart,
} from "./plain-statements";
import type { Token } from "./tokens";

const words = (text: string) => new Set(text.trim().split(/\s+/));

/**
 * Words that no unquoted name can be, on any server version. Only their case is changed: names of
 * tables can differ by case alone, and many other words of the language may be names too.
 */
export const reservedWords = words(`
  ADD ALL ALTER ANALYZE AND AS ASC BEFORE BETWEEN BIGINT BINARY BLOB BOTH BY CALL CASCADE CASE
  CHANGE CHAR CHARACTER CHECK COLLATE COLUMN CONDITION CONSTRAINT CONTINUE CONVERT CREATE CROSS
  CURRENT_DATE CURRENT_TIME CURRENT_TIMESTAMP CURRENT_USER CURSOR DATABASE DATABASES DAY_HOUR
  DAY_MICROSECOND DAY_MINUTE DAY_SECOND DECIMAL DECLARE DEFAULT DELAYED DELETE DESC DESCRIBE
  DETERMINISTIC DISTINCT DIV DOUBLE DROP DUAL EACH ELSE ELSEIF ENCLOSED ESCAPED EXISTS EXIT EXPLAIN
  FALSE FETCH FLOAT FOR FORCE FOREIGN FROM FULLTEXT GRANT GROUP HAVING HIGH_PRIORITY
  HOUR_MICROSECOND HOUR_MINUTE HOUR_SECOND IF IGNORE IN INDEX INFILE INNER INOUT INSERT INT INTEGER
  INTERVAL INTO IS ITERATE JOIN KEY KEYS KILL LEADING LEAVE LEFT LIKE LIMIT LINEAR LINES LOAD
  LOCALTIME LOCALTIMESTAMP LOCK LONG LONGBLOB LONGTEXT LOOP LOW_PRIORITY MATCH MAXVALUE MEDIUMBLOB
  MEDIUMINT MEDIUMTEXT MINUTE_MICROSECOND MINUTE_SECOND MOD MODIFIES NATURAL NOT NO_WRITE_TO_BINLOG
  NULL NUMERIC ON OPTIMIZE OPTION OPTIONALLY OR ORDER OUT OUTER OUTFILE PRECISION PRIMARY PROCEDURE
  PURGE READ READS REAL REFERENCES REGEXP RELEASE RENAME REPEAT REPLACE REQUIRE RESIGNAL RESTRICT
  RETURN REVOKE RIGHT RLIKE SCHEMA SCHEMAS SECOND_MICROSECOND SELECT SEPARATOR SET SHOW SIGNAL
  SMALLINT SPATIAL SQL SQLEXCEPTION SQLSTATE SQLWARNING SQL_BIG_RESULT SQL_CALC_FOUND_ROWS
  SQL_SMALL_RESULT SSL STARTING STRAIGHT_JOIN TABLE TERMINATED THEN TINYBLOB TINYINT TINYTEXT TO
  TRAILING TRIGGER TRUE UNDO UNION UNIQUE UNLOCK UNSIGNED UPDATE USAGE USE USING UTC_DATE UTC_TIME
  UTC_TIMESTAMP VALUES VARBINARY VARCHAR VARYING WHEN WHERE WHILE WITH WRITE XOR YEAR_MONTH ZEROFILL`);

/** What an INTERVAL ends with. */
const units = words(`
  DAY DAY_HOUR DAY_MICROSECOND DAY_MINUTE DAY_SECOND HOUR HOUR_MICROSECOND HOUR_MINUTE HOUR_SECOND
  MICROSECOND MINUTE MINUTE_MICROSECOND MINUTE_SECOND MONTH QUARTER SECOND SECOND_MICROSECOND WEEK YEAR
  YEAR_MONTH`);

/** Those that end a value, so that a sign behind them is an operation. */
export const reservedValues = new Set([
  ...units,
  ...words(`
    CURRENT_DATE CURRENT_TIME CURRENT_TIMESTAMP CURRENT_USER FALSE LOCALTIME LOCALTIMESTAMP NULL
    TRUE UTC_DATE UTC_TIME UTC_TIMESTAMP`),
]);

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
const objectTraits = words(`
  AGGREGATE ALGORITHM DEFINER DUALITY JSON MATERIALIZED RELATIONAL SECURITY TEMPORARY`);

/** Options of a table that stand in capitals before their values. */
export const tableOptions = words(`
  AUTO_INCREMENT AVG_ROW_LENGTH CHARSET CHECKSUM COMMENT COMPRESSION CONNECTION DELAY_KEY_WRITE
  ENCRYPTION ENGINE INSERT_METHOD KEY_BLOCK_SIZE MAX_ROWS MIN_ROWS PACK_KEYS PASSWORD ROW_FORMAT
  STATS_AUTO_RECALC STATS_PERSISTENT STATS_SAMPLE_PAGES TABLESPACE`);

/** Words that may be names, but not in this company. */
const isInPhrase = findPhrases(`
  ' COLUMNS (
  ' ESCAPE '
  ) , ROW (
  ) AGAINST (
  ) COMMENT '
  ) VALUE (
  , GLOBAL|LOCAL|PERSIST|PERSIST_ONLY|SESSION * =|:=
  ,|FROM|JOIN LATERAL (
  AFTER DELETE|INSERT|UPDATE
  <|<=|<>|=|>|>= ANY|SOME (
  ALGORITHM = MERGE|TEMPTABLE|UNDEFINED
  ALTER|CREATE|DROP OFFLINE|ONLINE
  ANALYZE FORMAT =
  AS SIGNED )
  AT TIME ZONE
  BY HASH|LIST|RANGE (
  COMPLETION NOT PRESERVE
  CONTAINS|NO SQL
  CONTINUE|EXIT HANDLER FOR
  DEALLOCATE PREPARE *
  DELETE QUICK FROM
  DELETE|UPDATE NO ACTION
  DESC|DESCRIBE|EXPLAIN FORMAT =
  DESC|DESCRIBE|EXPLAIN FORMAT = JSON|TRADITIONAL|TREE
  DETERMINISTIC|SQL|DATA|INVOKER|DEFINER COMMENT '
  DIAGNOSTICS CONDITION
  DISABLE ON REPLICA|SLAVE
  DO|LOOP|REPEAT CLOSE|COMMIT|OPEN|ROLLBACK|START
  ENABLE|DISABLE|REPLICA|SLAVE|PRESERVE COMMENT '
  END CASE|IF|LOOP|REPEAT|WHILE
  ENDS|STARTS CURRENT_TIMESTAMP|'
  ENDS|STARTS * (
  EVENT * DISABLE|ENABLE
  EXCEPT|INTERSECT ALL|DISTINCT|SELECT|TABLE|VALUES
  FETCH NEXT FROM
  FIELDS|COLUMNS ENCLOSED|ESCAPED|OPTIONALLY|TERMINATED
  FLUSH LOGS|PRIVILEGES|STATUS|TABLES
  FOR CONNECTION 0
  FOR EACH ROW
  FOR NOT FOUND
  FOR SHARE
  FOR SQLEXCEPTION|SQLWARNING
  FUNCTION|PROCEDURE * COMMENT '
  GENERATED ALWAYS AS
  GET CURRENT|STACKED DIAGNOSTICS
  GET DIAGNOSTICS
  IGNORE UNKNOWN USER
  IGNORE|RESPECT NULLS OVER
  IN BOOLEAN MODE
  IN NATURAL LANGUAGE MODE
  INTO * VALUE (
  INTO DUMPFILE '
  IS NOT UNKNOWN
  IS UNKNOWN
  ISOLATION LEVEL READ COMMITTED|UNCOMMITTED
  ISOLATION LEVEL REPEATABLE READ
  ISOLATION LEVEL SERIALIZABLE
  KILL CONNECTION|QUERY
  LANGUAGE * AS
  LANGUAGE SQL
  LESS THAN (|MAXVALUE
  LOAD DATA|XML
  LOCAL INFILE
  LOCK IN SHARE MODE
  LOCK INSTANCE FOR BACKUP
  LOCK|UNLOCK TABLES
  LOW_PRIORITY QUICK
  MEMBER OF (
  MODIFY COLUMN
  NESTED ' COLUMNS
  NESTED PATH '
  NOT ENFORCED
  NULLS FIRST|LAST
  OF * NOWAIT
  OF * SKIP LOCKED
  ON COMPLETION NOT|PRESERVE
  ON DUPLICATE KEY
  ON FUNCTION|LIBRARY * .
  ON SCHEDULE AT|EVERY
  OPTIONALLY ENCLOSED BY
  PARTITION * VALUES
  PARTITION BY|(
  PRESERVE DISABLE|ENABLE
  READ LOCAL
  READ ONLY
  RELEASE|TO SAVEPOINT *
  RETURNS * COMMENT '
  RETURNS * LANGUAGE
  RETURNS * SONAME '
  REVOKE ALL PRIVILEGES
  SECURITY DEFINER|INVOKER
  SESSION|GLOBAL TRANSACTION ISOLATION|READ
  SET CHARSET *
  SET GLOBAL|PERSIST|PERSIST_ONLY|SESSION|LOCAL *
  SET LOCAL TRANSACTION
  SET NAMES *
  SET TRANSACTION ISOLATION|READ
  SHOW FULL COLUMNS|PROCESSLIST|TABLES
  SHOW PARSE_TREE
  SHOW TABLE STATUS
  SIGNAL|RESIGNAL SQLSTATE '
  SQL DATA|SECURITY
  START TRANSACTION
  TABLESAMPLE BERNOULLI|SYSTEM (
  UPDATE|SHARE NOWAIT
  UPDATE|SHARE OF *
  UPDATE|SHARE SKIP LOCKED
  USING BTREE|HASH
  VALUES ROW (
  WINDOW * AS (
  WITH ADMIN OPTION
  WITH CASCADED|LOCAL CHECK
  WITH CONSISTENT SNAPSHOT
  WITH QUERY EXPANSION
  { OJ`);

/** Further ones, by the words before and behind them. */
const places: Record<string, (before: string, after: string) => boolean> = {
  OVER: (before, after) => before === ")" && /^[\w`(]/.test(after) && !reservedWords.has(after),
  RECURSIVE: (before, after) => before === "WITH" && /^[\w`]/.test(after) && after !== "AS",
  ROLLUP: (before, after) => before === "WITH" && after !== "AS" && after !== "(",
  SOUNDS: (before, after) =>
    after === "LIKE" && /[\w`)]$/.test(before) && !reservedWords.has(before),
  SQL_NO_CACHE: (before, after) => before === "SELECT" && !/^(?:,|AS|FROM)?$/.test(after),
};

/** What stands before the names in CREATE USER and ALTER USER, which else hold words of the language alone. */
const beforeAccounts = words("USER EXISTS , @ ROLE");

function isOfAccount(tokens: Token[], index: number, keywords: ReadonlySet<Token>): boolean {
  const [beforeThat, before, , after] = [-2, -1, 0, 1].map((step) => tokens[index + step]);
  const isPlugin = before?.word === "WITH" && beforeThat?.word === "IDENTIFIED";
  const isBehindName = before?.kind === "word" && !keywords.has(before);
  return !isPlugin && (isBehindName || !beforeAccounts.has(before?.word)) && after?.word !== "@";
}

/** Whether a word behind GRANT or REVOKE stands before the ON: roles, which are names, have none. */
function isPrivilege(tokens: Token[], index: number): boolean {
  const isEnd = ({ kind, word }: Token) => kind === "semicolon" || /^(ON|TO|FROM)$/.test(word);
  let end = index;
  while (end < tokens.length && !isEnd(tokens[end])) end++;
  return tokens[end]?.word === "ON";
}

/** What tells the rows of a window, beside reserved words. */
const windowWords = words(
  "CURRENT EXCLUDE FOLLOWING GROUPS OTHERS PRECEDING RANGE ROW ROWS TIES UNBOUNDED",
);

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
  let plain: PlainPart | undefined;
  /** Of each open parenthesis, whether names stand in it with their types. */
  const lists: Array<"typed" | "cast" | undefined> = [];
  /** Of a procedure or function that is being made. */
  let awaitsParameters = false;
  /** How deep an INTERVAL is whose unit has not come yet. */
  let intervalDepth = -1;
  tokens.forEach((token, index) => {
    const { kind, word } = token;
    const before = tokens[index - 1];
    const after = tokens[index + 1];
    const startsStatement = !before || before.kind === "semicolon" || before.kind === "command";
    if (startsStatement) {
      statement = `${word} ${after?.word}`;
      isKindOpen = ["CREATE", "ALTER", "DROP"].includes(word);
    }
    if (kind === "open") {
      depth++;
      const isTyped = awaitsParameters || isColumnList(tokens, index);
      lists.push(isTyped ? "typed" : before?.word === "CAST" ? "cast" : undefined);
      awaitsParameters = false;
    } else if (kind === "close") {
      depth--;
      lists.pop();
    }
    if (word === "INTERVAL") intervalDepth = depth;
    else if (kind === "comma" || depth < intervalDepth) intervalDepth = -1;
    if (kind === "open" && before?.word === "OVER") windowDepth = depth;
    if (depth < windowDepth) windowDepth = 0;
    if (kind !== "word" || before?.kind === "dot") return;
    const startsStep = startsStatement || (cases === 0 && isBlockWord(before.word));
    if (startsStep) {
      plain = plainPart(tokens, index);
      if (plain && plain.kind !== "TABLE") isKindOpen = false;
    } else if (plain && endsPlainPart(plain, token, before)) plain = undefined;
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
    const isOfHead = isKindOpen && before?.kind !== "operator";
    const isKind = isOfHead && objectKinds.has(word);
    if (isKind) {
      isKindOpen = false;
      awaitsParameters = /^CREATE/.test(statement) && /^(?:FUNCTION|PROCEDURE)$/.test(word);
    }
    // The unit in INTERVAL 1 DAY and EVERY 1 DAY, and LIMIT 5 OFFSET 10.
    const isBehindCount =
      ["EVERY", "INTERVAL", "LIMIT"].includes(tokens[index - 2]?.word) &&
      tokens[index - 3]?.kind !== "dot" &&
      !["open", "operator"].includes(before.kind);
    const isKeyword =
      reservedWords.has(word) ||
      isBehindCount ||
      (plain && depth <= plain.depth && isPlainWord(tokens, index, plain, keywords)) ||
      (lists.at(-1) === "typed" && isOfTyped(tokens, index)) ||
      (lists.at(-1) === "cast" && before?.word === "AS") ||
      (units.has(word) && depth === intervalDepth && !["open", "operator"].includes(before.kind)) ||
      (before?.word === "RETURNS" && keywords.has(before)) ||
      isInPhrase(tokens, index) ||
      (/^(CREATE|ALTER) USER$/.test(statement) && isOfAccount(tokens, index, keywords)) ||
      (/^(GRANT|REVOKE) (?!REST)/.test(statement) && depth === 0 && isPrivilege(tokens, index)) ||
      places[word]?.(before?.word ?? "", after?.word ?? "") ||
      (windowDepth > 0 && windowWords.has(word) && after?.kind !== "dot") ||
      (word === "DO" && /^(?:ALTER|CREATE) EVENT$|^WHILE | :$/.test(statement)) ||
      isKind ||
      (isOfHead && objectTraits.has(word)) ||
      (word === "RETURNS" && before?.kind === "close" && /^CREATE/.test(statement)) ||
      ends ||
      isOption ||
      (startsStep && after?.text !== ":") ||
      (isBlockWord(word) && /^(?:ALTER|CREATE|DECLARE)/.test(statement));
    if (isKeyword) keywords.add(token);
    if (units.has(word)) intervalDepth = -1;
  });
  return keywords;
}

/** JSON_TABLE('[]', '$[*]' COLUMNS (id FOR ORDINALITY, name TEXT PATH '$.name')) */
function isColumnList(tokens: Token[], index: number): boolean {
  return tokens[index - 1]?.word === "COLUMNS" && tokens[index - 2]?.kind === "string";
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
