import { isUtf8 } from "node:buffer";
import type {
  CheckDefinition,
  ColumnDefinition,
  DefaultValue,
  ForeignKey,
  KeyDefinition,
  KeyPart,
  ReferenceAction,
  StoredText,
} from "../types/definitions";
import type { ObjectName } from "../types/names";
import { readColumnType } from "./column-type";
import type { Cursor } from "./cursor";
import { readExpression } from "./expressions";
import { isQueryAhead, readQuery } from "./queries";
import type { Query } from "./syntax";
import type { ReadingMode } from "./tokens";

export interface TableOptions {
  engine?: string;
  charset?: string;
  collation?: string;
  comment?: string;
  autoIncrement?: number;
  others: string[];
}

export interface TableElements {
  columns: (ColumnDefinition & { position?: ColumnPosition })[];
  keys: KeyDefinition[];
  foreignKeys: ForeignKey[];
  checks: CheckDefinition[];
}

export type ColumnPosition = "first" | { after: string };

export interface CreateTable extends TableElements {
  kind: "create table";
  table: ObjectName;
  temporary: boolean;
  ifNotExists: boolean;
  like?: ObjectName;
  options: TableOptions;
  partitions?: string;
  /** What becomes of rows of the query that a unique key refuses. */
  duplicates?: "IGNORE" | "REPLACE";
  query?: Query;
}

export type Alteration =
  | ({ kind: "add" } & TableElements)
  /** The first column is the new definition; keys and checks declared with it are added. */
  | { kind: "change"; column: string; elements: TableElements }
  | { kind: "default"; column: string; value?: DefaultValue }
  | { kind: "visible"; column: string; visible: boolean }
  | { kind: "visible key"; name: string; visible: boolean }
  | { kind: "enforced"; name: string; enforced: boolean }
  | { kind: "drop"; what: "column" | "key" | "foreign key" | "check" | "constraint"; name: string }
  | { kind: "rename"; what: "column" | "key"; from: string; to: string }
  | { kind: "rename table"; to: ObjectName }
  | { kind: "options"; options: TableOptions }
  | { kind: "convert"; charset: string; collation?: string }
  | { kind: "partitions"; text?: string }
  | { kind: "unload" }
  | { kind: "none" };

export interface AlterTable {
  kind: "alter table";
  table: ObjectName;
  alterations: Alteration[];
}

function noElements(): TableElements {
  return { columns: [], keys: [], foreignKeys: [], checks: [] };
}

export function storedText(cursor: Cursor, start: number): StoredText {
  return { text: cursor.slice(start, cursor.end), sqlMode: describeMode(cursor.mode) };
}

export function describeMode(mode: ReadingMode): string {
  return [
    mode.ansiQuotes && "ANSI_QUOTES",
    mode.noBackslashEscapes && "NO_BACKSLASH_ESCAPES",
    mode.pipesAsConcat && "PIPES_AS_CONCAT",
    mode.highNotPrecedence && "HIGH_NOT_PRECEDENCE",
  ]
    .filter(Boolean)
    .join(",");
}

function readStoredExpression(cursor: Cursor): StoredText {
  return cursor.inParentheses(() => {
    const start = cursor.token.start;
    readExpression(cursor);
    return storedText(cursor, start);
  });
}

/** Reads what follows CREATE [TEMPORARY] TABLE. */
export function readCreateTable(cursor: Cursor, temporary: boolean): CreateTable {
  const ifNotExists = cursor.take("IF", "NOT", "EXISTS");
  const statement: CreateTable = {
    kind: "create table",
    table: cursor.objectName(),
    temporary,
    ifNotExists,
    options: { others: [] },
    ...noElements(),
  };
  if (cursor.take("LIKE")) {
    statement.like = cursor.objectName();
    return statement;
  }
  if (cursor.isMark("(") && cursor.peek().upper === "LIKE") {
    cursor.next();
    cursor.next();
    statement.like = cursor.objectName();
    cursor.expectMark(")");
    return statement;
  }
  if (cursor.isMark("(") && !isQueryAhead(cursor)) {
    cursor.inParentheses(() => cursor.list(() => readElement(cursor, statement)));
  }
  statement.options = readTableOptions(cursor);
  statement.partitions = readPartitions(cursor);
  statement.duplicates = cursor.takeOne("IGNORE", "REPLACE") as "IGNORE" | undefined;
  if (cursor.take("AS") || isQueryAhead(cursor)) {
    statement.query = readQuery(cursor);
  }
  return statement;
}

function readPartitions(cursor: Cursor): string | undefined {
  if (!cursor.is("PARTITION", "BY")) return undefined;
  const start = cursor.token.start;
  let depth = 0;
  while (!cursor.atEnd && !(depth === 0 && (cursor.isOne("AS", "SELECT") || cursor.isMark(";")))) {
    depth += cursor.isMark("(") ? 1 : cursor.isMark(")") ? -1 : 0;
    cursor.next();
  }
  return cursor.slice(start);
}

function readElement(cursor: Cursor, elements: TableElements): void {
  const constraint = cursor.take("CONSTRAINT") ? (cursor.isName() ? cursor.name() : "") : undefined;
  if (cursor.take("PRIMARY", "KEY")) {
    elements.keys.push(readKey(cursor, { name: "PRIMARY", unique: true }));
  } else if (cursor.take("UNIQUE")) {
    cursor.takeOne("KEY", "INDEX");
    elements.keys.push(readKey(cursor, { name: constraint ?? "", unique: true }));
  } else if (cursor.take("FOREIGN", "KEY")) {
    const name = cursor.isName() ? cursor.name() : "";
    elements.foreignKeys.push(readForeignKey(cursor, constraint || name, cursor.columnNames()));
  } else if (cursor.take("CHECK")) {
    elements.checks.push(readCheck(cursor, constraint ?? ""));
  } else if (constraint !== undefined) {
    cursor.fail();
  } else if (cursor.isOne("FULLTEXT", "SPATIAL")) {
    const kind = cursor.next().upper as "FULLTEXT";
    cursor.takeOne("KEY", "INDEX");
    elements.keys.push({ ...readKey(cursor, { name: "", unique: false }), kind });
  } else if (cursor.takeOne("KEY", "INDEX")) {
    elements.keys.push(readKey(cursor, { name: "", unique: false }));
  } else {
    readColumn(cursor, elements);
  }
}

function readCheck(cursor: Cursor, name: string): CheckDefinition {
  const expression = readStoredExpression(cursor);
  const not = cursor.take("NOT", "ENFORCED");
  cursor.take("ENFORCED");
  return { name, expression, enforced: !not };
}

export function readKey(
  cursor: Cursor,
  { name, unique }: Pick<KeyDefinition, "name" | "unique">,
): KeyDefinition {
  const ownName = cursor.isName() ? cursor.name() : "";
  if (cursor.takeOne("USING", "TYPE")) {
    cursor.next();
  }
  const key: KeyDefinition = {
    name: name === "PRIMARY" ? name : ownName || name,
    unique,
    kind: "BTREE",
    parts: cursor.inParentheses(() => cursor.list(() => readKeyPart(cursor))),
    comment: "",
  };
  for (;;) {
    if (cursor.take("COMMENT")) {
      key.comment = cursor.text();
    } else if (cursor.take("INVISIBLE")) {
      key.invisible = true;
    } else if (cursor.take("VISIBLE")) {
      key.invisible = false;
    } else if (cursor.take("USING") || cursor.take("WITH", "PARSER")) {
      cursor.next();
    } else if (cursor.take("KEY_BLOCK_SIZE")) {
      cursor.given().next();
    } else {
      return key;
    }
  }
}

function readKeyPart(cursor: Cursor): KeyPart {
  const part: KeyPart = cursor.isMark("(")
    ? { expression: readStoredExpression(cursor) }
    : { column: cursor.name() };
  if (cursor.takeMark("(")) {
    part.length = cursor.integer();
    cursor.expectMark(")");
  }
  part.descending = cursor.takeOne("ASC", "DESC") === "DESC" || undefined;
  return part;
}

function readForeignKey(cursor: Cursor, name: string, columns: string[]): ForeignKey {
  cursor.expect("REFERENCES");
  const key: ForeignKey = {
    name,
    columns,
    table: cursor.objectName(),
    referencedColumns: cursor.isMark("(") ? cursor.columnNames() : [],
    onDelete: "NO ACTION",
    onUpdate: "NO ACTION",
  };
  if (cursor.take("MATCH")) {
    cursor.next();
  }
  while (cursor.take("ON")) {
    const event = cursor.takeOne("DELETE", "UPDATE");
    if (!event) cursor.fail();
    const action = readAction(cursor);
    if (event === "DELETE") {
      key.onDelete = action;
    } else {
      key.onUpdate = action;
    }
  }
  return key;
}

function readAction(cursor: Cursor): ReferenceAction {
  const word = cursor.takeOne("RESTRICT", "CASCADE", "SET", "NO");
  if (word === "SET") {
    return (cursor.takeOne("NULL", "DEFAULT") ?? cursor.fail()) === "NULL"
      ? "SET NULL"
      : "SET DEFAULT";
  }
  if (word === "NO") {
    cursor.expect("ACTION");
    return "NO ACTION";
  }
  return (word as ReferenceAction) ?? cursor.fail();
}

function readColumn(cursor: Cursor, elements: TableElements, name = cursor.name()) {
  const serial = cursor.isOne("SERIAL");
  const column: TableElements["columns"][number] = {
    name,
    type: readColumnType(cursor),
    nullable: true,
    comment: "",
  };
  elements.columns.push(column);
  const addKey = (keyName: string) =>
    elements.keys.push({
      name: keyName,
      unique: true,
      kind: "BTREE",
      parts: [{ column: name }],
      comment: "",
    });
  if (serial) {
    column.autoIncrement = true;
    column.nullable = false;
    addKey("");
  }
  for (;;) {
    if (cursor.take("NOT", "NULL")) {
      column.nullable = false;
    } else if (cursor.take("NULL")) {
      column.nullable = true;
    } else if (cursor.take("DEFAULT")) {
      column.default = readDefault(cursor);
    } else if (cursor.take("ON", "UPDATE")) {
      readNow(cursor);
      column.updatedNow = true;
    } else if (cursor.take("AUTO_INCREMENT")) {
      column.autoIncrement = true;
    } else if (cursor.take("PRIMARY", "KEY")) {
      addKey("PRIMARY");
    } else if (cursor.take("UNIQUE")) {
      cursor.take("KEY");
      addKey("");
    } else if (cursor.take("KEY")) {
      addKey("PRIMARY");
    } else if (cursor.take("COMMENT")) {
      column.comment = cursor.text();
    } else if (cursor.take("COLLATE")) {
      column.type.collation = cursor.textOrName().toLowerCase();
    } else if (cursor.take("INVISIBLE")) {
      column.invisible = true;
    } else if (cursor.take("VISIBLE")) {
      column.invisible = undefined;
    } else if (cursor.is("GENERATED") || cursor.is("AS")) {
      cursor.take("GENERATED", "ALWAYS");
      cursor.expect("AS");
      const expression = readStoredExpression(cursor);
      column.generated = { expression, stored: cursor.takeOne("VIRTUAL", "STORED") === "STORED" };
    } else if (cursor.isOne("REFERENCES")) {
      elements.foreignKeys.push(readForeignKey(cursor, "", [name]));
    } else if (cursor.is("CONSTRAINT") || cursor.is("CHECK")) {
      const check = cursor.take("CONSTRAINT") && cursor.isName() ? cursor.name() : "";
      cursor.expect("CHECK");
      elements.checks.push(readCheck(cursor, check));
    } else if (cursor.takeOne("COLUMN_FORMAT", "STORAGE", "SRID")) {
      cursor.next();
    } else if (cursor.takeOne("ENGINE_ATTRIBUTE", "SECONDARY_ENGINE_ATTRIBUTE")) {
      cursor.given().text();
    } else {
      break;
    }
  }
  if (cursor.take("FIRST")) {
    column.position = "first";
  } else if (cursor.take("AFTER")) {
    column.position = { after: cursor.name() };
  }
}

function isNow(cursor: Cursor): boolean {
  return cursor.isOne("CURRENT_TIMESTAMP", "NOW", "LOCALTIME", "LOCALTIMESTAMP");
}

function readNow(cursor: Cursor): number {
  if (!isNow(cursor)) cursor.fail();
  cursor.next();
  let digits = 0;
  if (cursor.takeMark("(")) {
    digits = cursor.isMark(")") ? 0 : cursor.integer();
    cursor.expectMark(")");
  }
  return digits;
}

function readDefault(cursor: Cursor): DefaultValue {
  if (cursor.isMark("(")) return { kind: "expression", expression: readStoredExpression(cursor) };
  if (isNow(cursor)) return { kind: "now", digits: readNow(cursor) };
  const bits = /^b'/i.test(cursor.slice(cursor.token.start, cursor.token.end));
  const token = cursor.token;
  const value = readExpression(cursor, 12);
  if (value.kind !== "literal") cursor.fail(token);
  if (bits) return { kind: "bits", value: token.value };
  if (value.value instanceof Uint8Array) {
    // A definition can hold texts alone.
    return isUtf8(value.value)
      ? { kind: "value", value: Buffer.from(value.value).toString() }
      : {
          kind: "expression",
          expression: { text: cursor.slice(value.start, value.end), sqlMode: "" },
        };
  }
  return { kind: "value", value: value.value === null ? null : String(value.value) };
}

function readTableOptions(cursor: Cursor): TableOptions {
  const options: TableOptions = { others: [] };
  while (!cursor.atEnd) {
    const before = cursor.at;
    cursor.takeMark(",");
    cursor.take("DEFAULT");
    if (cursor.takeCharset()) options.charset = cursor.given().textOrName().toLowerCase();
    else if (cursor.take("COLLATE")) options.collation = cursor.given().textOrName().toLowerCase();
    else if (cursor.take("ENGINE")) options.engine = cursor.given().textOrName();
    else if (cursor.take("COMMENT")) options.comment = cursor.given().text();
    else if (cursor.take("AUTO_INCREMENT")) options.autoIncrement = cursor.given().integer();
    else if (cursor.isOne(...otherOptions)) {
      const name = cursor.next().upper;
      cursor.takeMark("=");
      const value = cursor.isMark("(")
        ? cursor.inParentheses(() => `(${cursor.list(() => `\`${cursor.name()}\``).join(",")})`)
        : cursor.slice(cursor.next().start);
      options.others.push(`${name}=${value}`);
    } else {
      cursor.refuse("FILE_FORMAT", "FILES");
      cursor.at = before;
      break;
    }
  }
  return options;
}

const otherOptions = [
  "ROW_FORMAT",
  "KEY_BLOCK_SIZE",
  "AVG_ROW_LENGTH",
  "MAX_ROWS",
  "MIN_ROWS",
  "CHECKSUM",
  "DELAY_KEY_WRITE",
  "PACK_KEYS",
  "STATS_AUTO_RECALC",
  "STATS_PERSISTENT",
  "STATS_SAMPLE_PAGES",
  "COMPRESSION",
  "ENCRYPTION",
  "TABLESPACE",
  "INSERT_METHOD",
  "UNION",
  "SECONDARY_ENGINE",
  "ENGINE_ATTRIBUTE",
  "SECONDARY_ENGINE_ATTRIBUTE",
  "AUTOEXTEND_SIZE",
];

/** Reads what follows ALTER TABLE. */
export function readAlterTable(cursor: Cursor): AlterTable {
  const table = cursor.objectName();
  const alterations: Alteration[] = [];
  const partitions = readPartitions(cursor);
  if (partitions) {
    return { kind: "alter table", table, alterations: [{ kind: "partitions", text: partitions }] };
  }
  alterations.push(...cursor.list(() => readAlteration(cursor)));
  if (cursor.take("REMOVE", "PARTITIONING")) alterations.push({ kind: "partitions" });
  const behind = readPartitions(cursor);
  if (behind) {
    alterations.push({ kind: "partitions", text: behind });
  }
  return { kind: "alter table", table, alterations };
}

function readAlteration(cursor: Cursor): Alteration {
  if (cursor.take("ADD")) {
    const elements = noElements();
    if (cursor.take("COLUMN")) {
      if (cursor.isMark("(")) {
        cursor.inParentheses(() => cursor.list(() => readColumn(cursor, elements)));
      } else {
        readColumn(cursor, elements);
      }
    } else if (cursor.isMark("(")) {
      cursor.inParentheses(() => cursor.list(() => readElement(cursor, elements)));
    } else {
      readElement(cursor, elements);
    }
    return { kind: "add", ...elements };
  }
  if (cursor.isOne("MODIFY", "CHANGE")) {
    const modify = cursor.next().upper === "MODIFY";
    cursor.take("COLUMN");
    const column = cursor.name();
    const elements = noElements();
    readColumn(cursor, elements, modify ? column : cursor.name());
    return { kind: "change", column, elements };
  }
  if (cursor.take("DROP")) return readDrop(cursor);
  if (cursor.take("RENAME")) {
    if (cursor.take("COLUMN")) return { kind: "rename", what: "column", ...readRenaming(cursor) };
    if (cursor.takeOne("INDEX", "KEY")) {
      return { kind: "rename", what: "key", ...readRenaming(cursor) };
    }
    cursor.takeOne("TO", "AS");
    return { kind: "rename table", to: cursor.objectName() };
  }
  if (cursor.take("ALTER")) {
    if (cursor.take("INDEX")) {
      const name = cursor.name();
      const visible = cursor.takeOne("VISIBLE", "INVISIBLE") ?? cursor.fail();
      return { kind: "visible key", name, visible: visible === "VISIBLE" };
    }
    if (cursor.takeOne("CHECK", "CONSTRAINT")) {
      const name = cursor.name();
      const enforced = !cursor.take("NOT");
      cursor.expect("ENFORCED");
      return { kind: "enforced", name, enforced };
    }
    cursor.take("COLUMN");
    const column = cursor.name();
    if (cursor.take("SET", "DEFAULT")) {
      return { kind: "default", column, value: readDefault(cursor) };
    }
    if (cursor.take("SET")) {
      const visible = cursor.takeOne("VISIBLE", "INVISIBLE") ?? cursor.fail();
      return { kind: "visible", column, visible: visible === "VISIBLE" };
    }
    cursor.expect("DROP", "DEFAULT");
    return { kind: "default", column };
  }
  if (cursor.take("CONVERT", "TO")) {
    if (!cursor.takeCharset()) cursor.fail();
    const charset = cursor.textOrName().toLowerCase();
    const collation = cursor.take("COLLATE") ? cursor.textOrName().toLowerCase() : undefined;
    return { kind: "convert", charset, collation };
  }
  if (cursor.takeOne("SECONDARY_UNLOAD")) return { kind: "unload" };
  if (cursor.take("REMOVE", "PARTITIONING")) return { kind: "partitions" };
  if (cursor.take("ORDER", "BY")) {
    cursor.name();
    cursor.takeOne("ASC", "DESC");
    return { kind: "none" };
  }
  if (cursor.takeOne("FORCE") || (cursor.takeOne("ENABLE", "DISABLE") && cursor.take("KEYS"))) {
    return { kind: "none" };
  }
  if (cursor.takeOne("ALGORITHM", "LOCK")) {
    cursor.given().next();
    return { kind: "none" };
  }
  cursor.refuse(...otherAlterations);
  const before = cursor.at;
  const options = readTableOptions(cursor);
  return cursor.at === before ? cursor.fail() : { kind: "options", options };
}

/** Tablespaces, and what is done to single partitions. */
const otherAlterations = [
  "ANALYZE",
  "CHECK",
  "COALESCE",
  "DISCARD",
  "EXCHANGE",
  "IMPORT",
  "OPTIMIZE",
  "REBUILD",
  "REORGANIZE",
  "REPAIR",
  "SECONDARY_LOAD",
  "TRUNCATE",
  "WITH VALIDATION",
  "WITHOUT VALIDATION",
];

function readRenaming(cursor: Cursor): { from: string; to: string } {
  const from = cursor.name();
  cursor.expect("TO");
  return { from, to: cursor.name() };
}

function readDrop(cursor: Cursor): Alteration {
  if (cursor.take("PRIMARY", "KEY")) return { kind: "drop", what: "key", name: "PRIMARY" };
  if (cursor.take("FOREIGN", "KEY")) {
    return { kind: "drop", what: "foreign key", name: cursor.name() };
  }
  if (cursor.takeOne("INDEX", "KEY")) return { kind: "drop", what: "key", name: cursor.name() };
  if (cursor.take("CHECK")) return { kind: "drop", what: "check", name: cursor.name() };
  if (cursor.take("CONSTRAINT")) return { kind: "drop", what: "constraint", name: cursor.name() };
  cursor.take("COLUMN");
  return { kind: "drop", what: "column", name: cursor.name() };
}
