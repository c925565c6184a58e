import { findPhrases } from "./phrases";
import type { Token } from "./tokens";
import { reservedValues, reservedWords, units } from "./words";

const words = (text: string) => new Set(text.trim().split(/\s+/));

/**
 * Plain statements hold no expressions, or only behind a word that ends this. All words in them belong to the
 * language, but for those in places of names.
 */
const plainStatements = new RegExp(
  `^(?:${[
    "ALTER|ANALYZE|CHANGE|CHECK|CHECKSUM|CLONE|COMMIT|CREATE|DROP|FLUSH|HANDLER|INSTALL|OPTIMIZE|PURGE",
    "RENAME|REPAIR|RESET|RESIGNAL|ROLLBACK|SAVEPOINT|SHOW(?! PARSE_TREE)|SIGNAL|START|STOP|TRUNCATE",
    "UNINSTALL|XA|SET (?:DEFAULT ROLE|PASSWORD FOR|ROLE \\w+)",
    "(?:CONFIGURE|DUMP|GRANT|LOAD|REVOKE|USE) REST (?!FROM|ON|TO)\\w+",
  ].join("|")})\\b`,
);

/** What can stand before names in them. */
const beforeNames = words(`
  ( , . : @ { ACTIVE ADD AFTER ALGORITHM ALTER APP AS AT BEFORE BY CHANGE CHANNEL CHARSET CHECK CLASS
  CODE COLLATE COLUMN CONSTRAINT DATABASE DEFAULT DROP ENDS ENGINE EVENT EVERY EXCEPT EXISTS EXTENDS
  FOR FROM FULLTEXT FUNCTION GROUP HANDLER IN INDEX INOUT INTO KEY LANGUAGE LIBRARY LIKE LOCAL LOCK
  MODIFY NO_WRITE_TO_BINLOG ON OPEN OUT PARAMETERS PARSER PARTITION PERSIST PLUGIN PREPARE PROCEDURE
  READ RECURSIVE REFERENCES RENAME RESIGNAL RESULT ROLE SAVEPOINT SCHEMA SERVER SERVICE SET SIGNAL
  SPATIAL STARTS TABLE TABLES TABLESPACE TO TRIGGER TRUNCATE UNIQUE UPDATE USER USING VENDOR VIEW WITH
  WRAPPER`);

const types =
  "BIGINT|BIT|BLOB|BOOL|BOOLEAN|CHAR|DATE|DATETIME|DECIMAL|DOUBLE|ENUM|INT|JSON|TEXT|TIME|TIMESTAMP|VARCHAR";

/** Words that may be names, but not in this company. */
const isInPhrase = findPhrases(`
  ' COLUMNS (
  ) , ROW (
  ) AGAINST (
  ) USING BTREE|HASH
  *|)|ASC|DESC NULLS FIRST|LAST
  , MODIFY * ${types}
  ,|FROM|JOIN LATERAL (
  BY HASH|LIST|RANGE (
  BY RANDOM PASSWORD
  CONTINUE|EXIT HANDLER FOR
  DEALLOCATE PREPARE *
  DECLARE * ${types}
  DEFAULT CHARSET|ROLE
  DELETE|UPDATE NO ACTION
  DESCRIBE|EXPLAIN FORMAT =
  EACH ROW FOLLOWS|PRECEDES * BEGIN
  END REPEAT
  EXCEPT|INTERSECT ALL|DISTINCT|SELECT|TABLE|VALUES
  EXCEPT|INTERSECT ( SELECT
  FETCH NEXT FROM
  FIELDS|COLUMNS ENCLOSED|ESCAPED|OPTIONALLY|TERMINATED
  FOR ORDINALITY )|,
  FOR SHARE|UPDATE NOWAIT|OF|SKIP
  GET DIAGNOSTICS
  GLOBAL|SESSION|SET TRANSACTION ISOLATION|READ
  IGNORE 0 ROWS
  IGNORE UNKNOWN USER
  IN BOOLEAN MODE
  IN NATURAL LANGUAGE MODE
  IS UNKNOWN
  ISOLATION LEVEL READ COMMITTED|UNCOMMITTED
  ISOLATION LEVEL REPEATABLE READ
  ISOLATION LEVEL SERIALIZABLE
  KILL CONNECTION|QUERY
  LESS THAN (|MAXVALUE
  LIKE * ESCAPE
  LIMIT 0 OFFSET
  LOAD DATA|XML
  LOCAL INFILE
  LOCK IN SHARE MODE
  LOCK|UNLOCK TABLES
  MEMBER OF (
  MODIFY COLUMN
  NESTED PATH '
  NULL|' ON EMPTY|ERROR
  ON COMPLETION NOT|PRESERVE
  ON DUPLICATE KEY
  ON SCHEDULE AT|EVERY
  PRIMARY KEY AUTO_INCREMENT
  READ FIRST|LAST|NEXT|PREV ;|LIMIT|WHERE
  READ ONLY ,|;
  RELEASE|TO SAVEPOINT *
  REVOKE ALL PRIVILEGES
  SET GLOBAL|LOCAL|PERSIST|PERSIST_ONLY|SESSION *
  SET NAMES *
  SHOW FUNCTION|PROCEDURE|TABLE STATUS
  SKIP LOCKED
  SUSPEND FOR MIGRATE
  VALUES ROW (
  WINDOW * AS (
  WITH ADMIN OPTION
  WITH CASCADED|LOCAL CHECK
  WITH CONSISTENT SNAPSHOT
  WITH QUERY EXPANSION`);

/** What stands between the name of a stored program and its first step, beside reserved words. */
const headWords = words(`
  AFTER BEGIN COMMENT CONTAINS DATA DEFINER DISABLE DO ENABLE ENDS INVOKER LANGUAGE NO PRESERVE RETURNS
  ROW SECURITY STARTS`);

/** Those of queries, by the words before and behind them. */
const places: Record<string, (before: string, after: string) => boolean> = {
  OVER: (before, after) => before === ")" && /^[\w`(]/.test(after) && !reservedWords.has(after),
  RECURSIVE: (before, after) => before === "WITH" && /^[\w`]/.test(after) && after !== "AS",
  ROLLUP: (before, after) => before === "WITH" && after !== "AS" && after !== "(",
  SHARE: (before) => before === "FOR",
};

/** What tells the rows of a window, beside reserved words. */
const windowWords = words("CURRENT FOLLOWING GROUPS PRECEDING RANGE ROW ROWS UNBOUNDED");

/**
 * The words of the language among the tokens: reserved ones, and others where they stand in a place that no
 * name can have. In doubt the letters stay: names of tables can differ by case alone.
 */
export function findKeywords(tokens: Token[]): Set<Token> {
  const finder = new KeywordFinder(tokens);
  for (const index of tokens.keys()) finder.read(index);
  return finder.keywords;
}

class KeywordFinder {
  readonly keywords = new Set<Token>();
  /** The statement and its open parentheses, each with the word before and whether it is plain. */
  private parts: { opener?: string; isPlain: boolean }[] = [];
  /** The first word of the statement, or of a step in a stored program. */
  private start?: Token;
  /** The last word behind which a step begins. */
  private stepOpener?: Token;
  /** Between the kind of a stored program and its first step. */
  private isHead = false;
  /** The columns or parameters of what is created come next. */
  private awaitsList = false;
  /** An INTERVAL has no unit yet. */
  private awaitsUnit = false;
  /** A handler lists what it handles. Behind that comes its step. */
  private isHandled = false;
  /** Open CASE expressions. Behind their THEN comes a value, behind that of a statement a step. */
  private cases = 0;

  constructor(private readonly tokens: Token[]) {}

  read(index: number): void {
    const token = this.tokens[index];
    const before = this.tokens[index - 1];
    if (!before || before.kind === "semicolon" || before.kind === "command") {
      this.parts = [{ isPlain: false }];
      this.cases = 0;
      this.stepOpener = before;
      this.awaitsList = this.awaitsUnit = this.isHandled = false;
    }
    if (token.kind === "open") {
      const isOfJson = before?.word === "COLUMNS" && this.tokens[index - 2]?.kind === "string";
      const isWindow =
        before?.word === "AS" && /^(?:ORDER|PARTITION)$/.test(this.tokens[index + 1]?.word);
      const opener = isWindow ? "OVER" : before?.word;
      this.parts.push({ opener, isPlain: this.awaitsList || isOfJson });
      this.awaitsList = false;
    }
    if (token.kind === "close" && this.parts.length > 1) this.parts.pop();
    if (token.kind === "comma") this.awaitsUnit = false;
    if (token.kind !== "word" || before?.kind === "dot" || !this.isKeyword(index)) return;
    this.keywords.add(token);
    this.expectAfter(token, before);
  }

  private isKeyword(index: number): boolean {
    const { keywords, tokens } = this;
    const [before, { word }, after] = [-1, 0, 1].map((step) => tokens[index + step]);
    const part = this.parts[this.parts.length - 1];
    const isInner = this.parts.length > 1;

    if (this.isHandled) {
      if (/^(?:NOT|SQLSTATE)$/.test(before.word)) return true;
      this.isHandled = /^(?:,|FOR)$/.test(before.word);
      if (!this.isHandled) this.stepOpener = before;
    }
    const isLabelled = before?.text === ":" && tokens[index - 2] === this.start;
    if (isLabelled || (this.cases === 0 && before === this.stepOpener)) {
      this.start = tokens[index];
      this.isHead = false;
      const text = tokens.slice(index, index + 3).map((next) => next.word);
      const isWord = word === "END" || ![":", "(", "."].includes(after?.text);
      part.isPlain = isWord && plainStatements.test(text.join(" "));
      if (isWord) return true;
    }

    const isBehindValue =
      !["comma", "open", "operator"].includes(before?.kind) &&
      (!reservedWords.has(before?.word) || reservedValues.has(before?.word));
    if (word === "CASE" && before?.word !== "END") this.cases++;
    if (word === "END" && this.cases > 0 && isBehindValue) {
      this.cases--;
      return true;
    }
    if (this.awaitsUnit && units.has(word) && isBehindValue && before?.word !== "EVERY") {
      this.awaitsUnit = false;
      return true;
    }
    if (reservedWords.has(word) || isInPhrase(tokens, index)) return true;
    if (before?.word === "RETURNS" && keywords.has(before)) return true;
    if (part.isPlain) return isPlainWord(tokens, index, this.start, isInner);
    if (part.opener === "CAST" && before.word === "AS") return true;
    if (part.opener === "CONVERT" && before.kind === "comma") return /^[()]$/.test(after?.text);
    if (part.opener === "OVER" && windowWords.has(word)) return !beforeNames.has(before.word);
    if (places[word]?.(before?.word, after?.word ?? "")) return true;
    if (isInner) return false;
    if (this.isHead && headWords.has(word) && !/^[:.]$/.test(after?.text)) {
      return before.text === ":" || (before.kind !== "operator" && !beforeNames.has(before.word));
    }
    if (word === "DO") return this.start?.word === "WHILE" && before !== this.start;
    return /^(?:GRANT|REVOKE)$/.test(this.start?.word ?? "") && isPrivilege(tokens, index);
  }

  /** What can follow a word of the language. */
  private expectAfter(token: Token, before: Token | undefined): void {
    const { word } = token;
    const part = this.parts[this.parts.length - 1];
    if (word === "INTERVAL" || word === "EVERY") this.awaitsUnit = true;
    const opensSteps = /^(?:DO|ROW)$/.test(word)
      ? this.isHead || this.start?.word === "WHILE"
      : /^(?:BEGIN|ELSE|LOOP|REPEAT|THEN)$/.test(word) && before?.word !== "END";
    if (opensSteps) this.stepOpener = token;
    if (word === "FOR" && before?.word === "HANDLER") this.isHandled = true;
    if (/^(?:FROM|LIMIT|RETURN|SELECT|SET|WHERE)$/.test(word)) this.isHead = false;
    if (/^(?:LIMIT|SELECT|WHERE)$/.test(word)) part.isPlain = false;
    if (!part.isPlain || this.parts.length > 1) return;
    this.isHead = /^(?:EVENT|FUNCTION|PROCEDURE|TRIGGER)$/.test(word) && before?.word !== "REST";
    if (this.isHead) part.isPlain = false;
    const isListed = /^(?:FUNCTION|PROCEDURE|TABLE)$/.test(word);
    const isBetween = /^(?:EXISTS|IF|NOT)$/.test(word);
    this.awaitsList = this.start?.word === "CREATE" && (isListed || (this.awaitsList && isBetween));
  }
}

function isPlainWord(
  tokens: Token[],
  index: number,
  start: Token | undefined,
  isInList: boolean,
): boolean {
  const [beforeThat, before, { word }, after] = [-2, -1, 0, 1].map((step) => tokens[index + step]);
  // The character set of a text has no capitals.
  if (after?.kind === "dot" || after?.word === "@" || word.startsWith("_")) return false;
  // No name stands before a value or request path, and few before their own.
  if (after?.word === "=") return !/^(?:@|FOR|PERSIST|READ)$/.test(before.word);
  const isBeforeValue = ["number", "string"].includes(after?.kind) || after?.text.startsWith("/");
  if (isBeforeValue) return !/^(?:@|EXISTS|USER)$/.test(before.word);
  if (before === start && /^(?:ALTER|CHANGE|DROP|RENAME|SET)$/.test(before.word)) return true;
  if (before.kind === "operator") return before.word === "}";
  const beforeOld = beforeThat?.word === "COLUMN" ? tokens[index - 3] : beforeThat;
  if (beforeOld?.word === "CHANGE" && beforeOld !== start) return false;
  // Behind what can only be a name stands none, whatever else that may mean.
  const awaitsName = isInList
    ? ["comma", "open"].includes(beforeThat?.kind)
    : tokens[index - 3]?.kind !== "dot" && /^(?:COLUMN|EXISTS|TABLE|USER)$/.test(beforeThat?.word);
  const isName = awaitsName && before.kind === "word" && !reservedWords.has(before.word);
  return isName || !beforeNames.has(before.word);
}

/** Whether a word behind GRANT or REVOKE stands before the ON: roles, which are names, have none. */
function isPrivilege(tokens: Token[], index: number): boolean {
  if (/^@/.test(tokens[index + 1]?.text)) return false;
  const isEnd = ({ kind, word }: Token) => kind === "semicolon" || /^(ON|TO|FROM)$/.test(word);
  let end = index;
  while (end < tokens.length && !isEnd(tokens[end])) end++;
  return tokens[end]?.word === "ON";
}
