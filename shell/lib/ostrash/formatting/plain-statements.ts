import { findPhrases } from "./phrases";
import type { Token } from "./tokens";

/**
 * The first words of statements that hold no expressions, or only behind a certain word. All that stands
 * there belongs to the language, but for the names behind words that are known.
 */
const plainStatements = [
  "ANALYZE|BINLOG|CACHE|CHANGE|CHECK|CHECKSUM|CLONE|COMMIT|CONFIGURE|DEALLOCATE|DECLARE|DUMP|EXECUTE",
  "FLUSH|GET|HANDLER|HELP|IMPORT|INSTALL|LOAD|OPTIMIZE|PREPARE|PURGE|RELEASE|RENAME|REPAIR|RESET",
  "RESIGNAL|RESTART|ROLLBACK|SAVEPOINT|SHOW(?! PARSE_TREE)|SHUTDOWN|SIGNAL|START|STOP|TRUNCATE",
  "UNINSTALL|XA",
  "SET (?:DEFAULT ROLE|PASSWORD|RESOURCE GROUP|ROLE)",
  "(?:GRANT|REVOKE|USE) REST",
  "ALTER (?:RELOAD|ROTATE)",
  "(?:ALTER|CREATE|DROP) (?:(?:FULLTEXT|OFFLINE|ONLINE|SPATIAL|UNIQUE) )*INDEX",
  "(?:ALTER|CREATE|DROP) (?:OR REPLACE )?(?:REST|SPATIAL REFERENCE)",
  "(?:ALTER|CREATE|DROP) (?:DATABASE|INSTANCE|LIBRARY|LOGFILE|RESOURCE|ROLE|SCHEMA|SERVER)",
  "(?:ALTER|CREATE|DROP) (?:TABLESPACE|UNDO)",
  "DROP (?:TEMPORARY )?TABLES?",
  "(?:ALTER|CREATE) (?:(?:EXTERNAL|OFFLINE|ONLINE|TEMPORARY) )*TABLE",
];
const startsPlain = new RegExp(`^(?:${plainStatements.join("|")})(?!\\w)`);

/** Those in which a comma stands between words of the language, not names. */
const listsWords =
  /^(?:FLUSH (?!(?:\w+ )?TABLE)|RESET|SHOW PROFILE|START|STOP|\w+ (?:LOGFILE|TABLESPACE|UNDO)\b)/;

const words = (text: string) => new Set(text.trim().split(/\s+/));

/** What stands before names there. */
const beforeNames = words(`
  ( , . : @ AFTER APP AS BEFORE BY CACHE CHANNEL CHARSET CLASS COLLATE CONSTRAINT DATABASE DECLARE
  DEFAULT ENGINE EVENT EXCEPT EXECUTE EXISTS EXTENDS FOR FROM FULLTEXT FUNCTION GROUP HANDLER HELP
  IN INDEX INTO KEY LANGUAGE LIBRARY LIKE LOCK MATCH ON OPEN PARAMETERS PARSER PARTITION PERSIST
  PLUGIN PREPARE PROCEDURE READ REFERENCES RESIGNAL RESULT ROLE SAVEPOINT SCHEMA SERVER SERVICE SET
  SIGNAL SPATIAL SUBPARTITION TABLE TABLES TABLESPACE TO TRIGGER TRUNCATE UNIQUE UPDATE USER USING
  VENDOR VIEW WITH WRAPPER {`);

/** What else does in ALTER TABLE. */
const beforeColumns = words("ADD ALTER CHANGE CHECK COLUMN DROP MODIFY RENAME");

/** What stands before the names of columns and parameters where they are listed with their types. */
const beforeTyped = words("( , . CHARSET COLLATE DECLARE IN INOUT OUT SET");

/** Words of the language in places where else a name stands. */
const isException = findPhrases(`
  (|, SUBPARTITION *
  , COMMENT|DISABLE|DISCARD|ENABLE|IMPORT|MODIFY *
  , DATABASE|HOST|OWNER|PASSWORD|SOCKET|USER '
  , PORT 0
  , STORAGE ENGINE
  ALGORITHM = COPY|INPLACE|INSTANT
  BY LIST|RANGE COLUMNS
  DATA|XML FROM LOCAL|URL
  DEFAULT ROLE
  ENGINE LOGS
  FOR CHANNEL '
  FOR QUERY 0
  FROM LOCAL INFILE|URL
  HISTOGRAM ON * WITH 0
  INDEX DIRECTORY =|'
  INSERT_METHOD = FIRST|LAST|NO
  INTO CACHE
  KEY|UNIQUE AUTO_INCREMENT
  KEY|UNIQUE COMMENT '
  LOCK = EXCLUSIVE|NONE|SHARED
  MATCH PARTIAL|SIMPLE
  OPEN TABLES
  OPTIONS ( DATABASE|HOST|OWNER|PASSWORD|PORT|SOCKET|USER
  PARTITION * COMMENT|DATA|ENGINE|INDEX|MAX_ROWS|MIN_ROWS|STORAGE|TABLESPACE
  PERSIST VARIABLES
  READ FIRST|LAST|NEXT|PREV
  ROLE NONE
  ROLLBACK ON ERROR
  ROW_FORMAT = COMPACT|COMPRESSED|DYNAMIC|FIXED|REDUNDANT
  SET ACTIVE|INACTIVE|PASSWORD|RESOURCE|ROLE
  SET PASSWORD TO RANDOM
  SHOW FUNCTION|LIBRARY|PROCEDURE CODE|STATUS
  SPATIAL REFERENCE SYSTEM
  SUSPEND FOR MIGRATE
  TABLE|TABLES * FOR EXPORT|UPGRADE
  TLS FOR CHANNEL
  TYPE = SYSTEM|USER
  TYPE USER THREAD_PRIORITY|VCPU
  UPDATE HISTOGRAM ON
  WITH PARSER|TIMESTAMP|VALIDATION`);

const isRestException = findPhrases(`
  AS SCRIPT|ZIP
  DATABASE|SCHEMA ENDPOINTS
  FROM|ON|TO ANY|CONTENT|SERVICE
  FROM URL|ZIP '
  TO REGISTER|ZIP`);

/** The part of a statement in which names are known by the word before them. */
export interface PlainPart {
  /** How deep in parentheses it reaches. */
  depth: number;
  kind: "DECLARE" | "GET" | "LOAD" | "REST" | "TABLE" | "list" | "other";
}

export function plainPart(tokens: Token[], index: number): PlainPart | undefined {
  const start = tokens
    .slice(index, index + 5)
    .map(({ word }) => word)
    .join(" ");
  if (!startsPlain.test(start)) return undefined;
  if (/^DECLARE/.test(start)) return { depth: 0, kind: "DECLARE" };
  if (/^GET/.test(start)) return { depth: 0, kind: "GET" };
  if (/^(?:INSTALL|LOAD (?:DATA|XML))/.test(start)) return { depth: 0, kind: "LOAD" };
  if (/^(?:\w+ ){1,3}REST\b/.test(start)) return { depth: 0, kind: "REST" };
  if (/^(?:ALTER|CREATE) (?:\w+ )*?TABLE\b/.test(start)) return { depth: 1, kind: "TABLE" };
  if (listsWords.test(start)) return { depth: 0, kind: "list" };
  return { depth: /^\w+ SERVER/.test(start) ? 1 : 0, kind: "other" };
}

/** Whether expressions follow from this word on. */
export function endsPlainPart({ kind }: PlainPart, { word }: Token, before?: Token): boolean {
  if (kind === "DECLARE") return word === "DEFAULT" || word === "FOR";
  if (kind === "LOAD" && word === "SET") return !/^CHAR/.test(before?.word ?? "");
  return ["LIMIT", "SELECT", "WHERE"].includes(word);
}

/** Whether a word belongs to the language, given those of the words before it that do. */
export function isPlainWord(
  tokens: Token[],
  index: number,
  { kind }: PlainPart,
  keywords: ReadonlySet<Token>,
): boolean {
  const [before, after] = [tokens[index - 1], tokens[index + 1]];
  // The character set of a text has no capitals.
  if (after?.kind === "dot" || tokens[index].word.startsWith("_")) return false;
  if (kind === "DECLARE") return isOfTyped(tokens, index);
  // GET DIAGNOSTICS name = item
  if (kind === "GET") return before?.word === "=";
  const isKnown =
    isException(tokens, index) ||
    (kind === "REST" && isRestException(tokens, index)) ||
    (after?.word === "=" && !["@", "FOR", "READ"].includes(before?.word)) ||
    (kind === "list" && before?.kind === "comma") ||
    before?.word === "}";
  if (isKnown) return true;
  if (before?.kind === "operator") return false;
  // Behind a name stands none, whatever that is: only CHANGE [COLUMN] has two.
  const beforeOld = tokens[index - 2]?.word === "COLUMN" ? tokens[index - 3] : tokens[index - 2];
  if (kind === "TABLE" && beforeOld?.word === "CHANGE") return false;
  if (before?.kind === "word" && !keywords.has(before)) return true;
  return !beforeNames.has(before?.word) && !(kind === "TABLE" && beforeColumns.has(before?.word));
}

/** Behind the name of a column or parameter stand its type and what else is said of it. */
export function isOfTyped(tokens: Token[], index: number): boolean {
  const [before, after] = [tokens[index - 1], tokens[index + 1]];
  return after?.kind !== "dot" && before.kind !== "operator" && !beforeTyped.has(before.word);
}
