import { serverError } from "../errors";
import type {
  EventDefinition,
  SchemaOptions,
  StoredText,
  ViewDefinition,
} from "../types/definitions";
import {
  type AccountName,
  type AccountStatement,
  readCreateOrAlterUser,
  readCreateRole,
  readDefaultRole,
  readDropUser,
  readGrant,
  readRenameUser,
  readSetPassword,
} from "./accounts";
import { readDelete, readInsert, readUpdate } from "./changes";
import { Cursor } from "./cursor";
import { readExpression, readSettingName } from "./expressions";
import {
  type Characteristics,
  type CreateProgram,
  type Creation,
  type EventBounds,
  type ProgramStatement,
  readCharacteristics,
  readCreateEvent,
  readCreateLibrary,
  readCreateRoutine,
  readCreateTrigger,
  readEventOptions,
  readProgramStatement,
  readSchedule,
} from "./programs";
import { isQueryAhead, readQuery, readWith } from "./queries";
import { readShow, type Show } from "./show";
import type { Change, Expression, ObjectName, Query, SettingScope } from "./syntax";
import {
  type AlterTable,
  type CreateTable,
  readAlterTable,
  readCreateTable,
  readKey,
  storedText,
} from "./tables";
import type { ReadingMode } from "./tokens";

export type SetItem =
  | { kind: "variable"; name: string; value: Expression }
  | { kind: "setting"; scope: SettingScope; name: string; value: Expression | "DEFAULT" }
  /** A local variable of a program, NEW.column in a trigger, or a setting without @@. */
  | { kind: "name"; path: string[]; value: Expression | "DEFAULT" }
  | { kind: "names"; charset: string; collation?: string }
  | { kind: "isolation"; scope: SettingScope; level?: string; readOnly?: boolean };

export type Statement =
  | { kind: "query"; query: Query }
  | Change
  | CreateTable
  | AlterTable
  | AccountStatement
  | CreateProgram
  | Show
  | ProgramControl
  | { kind: "create schema"; name: string; ifNotExists: boolean; options: Partial<SchemaOptions> }
  | { kind: "alter schema"; name?: string; options: Partial<SchemaOptions> }
  | { kind: "drop schema"; name: string; ifExists: boolean }
  | {
      kind: "create view";
      orReplace: boolean;
      ifNotExists: boolean;
      alter: boolean;
      schema?: string;
      definition: ViewDefinition;
    }
  | {
      kind: "drop";
      what: "table" | "view" | "procedure" | "function" | "trigger" | "event" | "library";
      names: ObjectName[];
      ifExists: boolean;
      temporary: boolean;
    }
  | { kind: "rename tables"; pairs: { from: ObjectName; to: ObjectName }[] }
  | { kind: "truncate"; table: ObjectName }
  | {
      kind: "alter routine";
      type: "procedure" | "function";
      name: ObjectName;
      changes: Characteristics;
    }
  | {
      kind: "alter event";
      name: ObjectName;
      changes: Partial<EventDefinition>;
      bounds?: EventBounds;
      to?: ObjectName;
      body?: StoredText;
    }
  | { kind: "use"; schema: string }
  | { kind: "set"; items: SetItem[] }
  | { kind: "explain"; format: "TRADITIONAL" | "JSON" | "TREE"; analyze: boolean; sql: string }
  | { kind: "begin"; readOnly: boolean; snapshot: boolean }
  | { kind: "commit" | "rollback"; chain: boolean }
  | { kind: "savepoint" | "rollback to" | "release"; name: string }
  | { kind: "lock tables"; tables: { table: ObjectName; alias?: string; write: boolean }[] }
  | { kind: "unlock tables" }
  | { kind: "call"; procedure: ObjectName; arguments: Expression[] }
  | { kind: "do"; values: Expression[] }
  | { kind: "kill"; what: "session" | "statement"; id: Expression }
  | { kind: "prepare"; name: string; text: Expression }
  | { kind: "run prepared"; name: string; variables: string[] }
  | { kind: "deallocate"; name: string }
  | { kind: "maintain"; operation: string; tables: ObjectName[] }
  | { kind: "flush"; what: string }
  | { kind: "nothing" };

type OfKind<One, Kind> = One extends { kind: string }
  ? Kind extends One["kind"]
    ? One
    : never
  : never;

/** The statements of one kind, as it stands in their field `kind`. */
export type StatementOf<Kind extends Statement["kind"]> = OfKind<Statement, Kind>;

/** SIGNAL may also stand alone. */
type ProgramControl = { kind: "program"; body: ProgramStatement };

/** Reads exactly one statement. */
export function parseStatement(sql: string, mode: ReadingMode): Statement {
  const cursor = new Cursor(sql, mode);
  while (cursor.takeMark(";")) {}
  if (cursor.atEnd) {
    return { kind: "nothing" };
  }
  const statement = readStatement(cursor);
  cursor.expectEnd();
  return statement;
}

/** Reads the body of a stored program or what else was kept as text. */
export function parseStored<T>(
  { text }: StoredText,
  mode: ReadingMode,
  read: (cursor: Cursor) => T,
): T {
  const cursor = new Cursor(text, mode);
  const result = read(cursor);
  cursor.expectEnd();
  return result;
}

export function readStatement(cursor: Cursor): Statement {
  if (cursor.isOne("WITH")) {
    const before = cursor.at;
    const common = readWith(cursor);
    if (cursor.isOne("UPDATE")) {
      return readUpdate(cursor, common);
    }
    if (cursor.isOne("DELETE")) {
      return readDelete(cursor, common);
    }
    cursor.at = before;
  }
  if (isQueryAhead(cursor) || cursor.is("VALUES")) {
    return { kind: "query", query: readQuery(cursor) };
  }
  const word = cursor.token.upper;
  if (otherStatements.has(word)) {
    throw serverError("notSupported", word);
  }
  return statements[word]?.(cursor) ?? cursor.fail();
}

/** Statements that the dialect knows and this server does not. */
const otherStatements = new Set(
  "BINLOG CACHE CHANGE CLONE HANDLER HELP IMPORT INSTALL LOAD PURGE RESET RESTART SHUTDOWN STOP UNINSTALL XA".split(
    " ",
  ),
);

/** What a statement's first word leads to. The word is still ahead. */
const statements: Record<string, ((cursor: Cursor) => Statement) | undefined> = {
  INSERT: readInsert,
  REPLACE: readInsert,
  UPDATE: (cursor) => readUpdate(cursor),
  DELETE: (cursor) => readDelete(cursor),
  CREATE: readCreate,
  ALTER: readAlter,
  DROP: readDrop,
  RENAME: (cursor) => {
    cursor.next();
    if (cursor.take("USER")) {
      return readRenameUser(cursor);
    }
    cursor.expect("TABLE");
    const pairs = cursor.list(() => {
      const from = cursor.objectName();
      cursor.expect("TO");
      return { from, to: cursor.objectName() };
    });
    return { kind: "rename tables", pairs };
  },
  TRUNCATE: (cursor) => {
    cursor.next();
    cursor.take("TABLE");
    return { kind: "truncate", table: cursor.objectName() };
  },
  GRANT: (cursor) => {
    cursor.next();
    return readGrant(cursor, "grant");
  },
  REVOKE: (cursor) => {
    cursor.next();
    return readGrant(cursor, "revoke");
  },
  SHOW: readShow,
  DESCRIBE: readExplain,
  DESC: readExplain,
  EXPLAIN: readExplain,
  USE: (cursor) => {
    cursor.next();
    return { kind: "use", schema: cursor.nameAfterDot() };
  },
  SET: readSet,
  BEGIN: (cursor) => {
    cursor.next();
    cursor.take("WORK");
    return { kind: "begin", readOnly: false, snapshot: false };
  },
  START: (cursor) => {
    cursor.next();
    cursor.expect("TRANSACTION");
    const begin = { kind: "begin" as const, readOnly: false, snapshot: false };
    while (!cursor.atEnd && !cursor.isMark(";")) {
      if (cursor.take("READ", "ONLY")) {
        begin.readOnly = true;
      } else if (cursor.take("WITH", "CONSISTENT", "SNAPSHOT")) {
        begin.snapshot = true;
      } else {
        cursor.expect("READ", "WRITE");
      }
      cursor.takeMark(",");
    }
    return begin;
  },
  COMMIT: readEndOfTransaction,
  ROLLBACK: readEndOfTransaction,
  SAVEPOINT: (cursor) => {
    cursor.next();
    return { kind: "savepoint", name: cursor.name() };
  },
  RELEASE: (cursor) => {
    cursor.next();
    cursor.expect("SAVEPOINT");
    return { kind: "release", name: cursor.name() };
  },
  LOCK: (cursor) => {
    cursor.next();
    if (!cursor.takeOne("TABLES", "TABLE")) {
      cursor.fail();
    }
    const tables = cursor.list(() => {
      const table = cursor.objectName();
      const alias = cursor.take("AS") || cursor.isName() ? cursor.name() : undefined;
      cursor.take("LOW_PRIORITY");
      const write = (cursor.takeOne("READ", "WRITE") ?? cursor.fail()) === "WRITE";
      cursor.take("LOCAL");
      return { table, alias, write };
    });
    return { kind: "lock tables", tables };
  },
  UNLOCK: (cursor) => {
    cursor.next();
    if (!cursor.takeOne("TABLES", "TABLE")) {
      cursor.fail();
    }
    return { kind: "unlock tables" };
  },
  CALL: (cursor) => {
    cursor.next();
    const procedure = cursor.objectName();
    const args: Expression[] = [];
    if (cursor.takeMark("(")) {
      if (!cursor.isMark(")")) {
        args.push(...cursor.list(() => readExpression(cursor)));
      }
      cursor.expectMark(")");
    }
    return { kind: "call", procedure, arguments: args };
  },
  DO: (cursor) => {
    cursor.next();
    return { kind: "do", values: cursor.list(() => readExpression(cursor)) };
  },
  KILL: (cursor) => {
    cursor.next();
    const what = cursor.takeOne("QUERY", "CONNECTION") === "QUERY" ? "statement" : "session";
    return { kind: "kill", what, id: readExpression(cursor) };
  },
  PREPARE: (cursor) => {
    cursor.next();
    const name = cursor.name();
    cursor.expect("FROM");
    return { kind: "prepare", name, text: readExpression(cursor) };
  },
  EXECUTE: (cursor) => {
    cursor.next();
    const name = cursor.name();
    const variables = cursor.take("USING") ? cursor.list(() => readVariableName(cursor)) : [];
    return { kind: "run prepared", name, variables };
  },
  DEALLOCATE: (cursor) => {
    cursor.next();
    cursor.expect("PREPARE");
    return { kind: "deallocate", name: cursor.name() };
  },
  ANALYZE: readMaintenance,
  OPTIMIZE: readMaintenance,
  CHECK: readMaintenance,
  REPAIR: readMaintenance,
  CHECKSUM: readMaintenance,
  FLUSH: (cursor) => {
    cursor.next();
    const start = cursor.token.start;
    while (!cursor.atEnd && !cursor.isMark(";")) {
      cursor.next();
    }
    return { kind: "flush", what: cursor.slice(start).toUpperCase() };
  },
  SIGNAL: (cursor) => ({ kind: "program", body: readProgramStatement(cursor) }),
  GET: (cursor) => ({ kind: "program", body: readProgramStatement(cursor) }),
};

function readVariableName(cursor: Cursor): string {
  const token = cursor.next();
  return token.kind === "variable" ? token.value.toLowerCase() : cursor.fail(token);
}

function readEndOfTransaction(cursor: Cursor): Statement {
  const word = cursor.next().upper;
  cursor.take("WORK");
  if (word === "ROLLBACK" && cursor.take("TO")) {
    cursor.take("SAVEPOINT");
    return { kind: "rollback to", name: cursor.name() };
  }
  const chain = cursor.take("AND", "CHAIN");
  cursor.take("AND", "NO", "CHAIN");
  cursor.take("NO", "RELEASE");
  return { kind: word === "COMMIT" ? "commit" : "rollback", chain };
}

function readMaintenance(cursor: Cursor): Statement {
  const operation = cursor.next().value.toLowerCase();
  cursor.takeOne("NO_WRITE_TO_BINLOG", "LOCAL");
  if (!cursor.takeOne("TABLE", "TABLES")) {
    cursor.fail();
  }
  const tables = cursor.list(() => cursor.objectName());
  while (!cursor.atEnd && !cursor.isMark(";")) {
    cursor.next();
  }
  return { kind: "maintain", operation, tables };
}

function readExplain(cursor: Cursor): Statement {
  cursor.next();
  let format: "TRADITIONAL" | "JSON" | "TREE" = "TRADITIONAL";
  const analyze = cursor.take("ANALYZE");
  if (cursor.take("FORMAT")) {
    cursor.expectMark("=");
    const name = cursor.textOrName().toUpperCase();
    if (!["TRADITIONAL", "JSON", "TREE"].includes(name)) {
      cursor.fail();
    }
    format = name as "JSON";
  }
  cursor.takeOne("EXTENDED", "PARTITIONS");
  const explains =
    isQueryAhead(cursor) ||
    cursor.isOne("INSERT", "REPLACE", "UPDATE", "DELETE", "WITH", "FOR") ||
    analyze;
  if (!explains) {
    const table = cursor.objectName();
    const column = cursor.atEnd || cursor.isMark(";") ? undefined : cursor.textOrName();
    const like: Expression | undefined = column
      ? { kind: "literal", type: "text", value: column, start: 0, end: 0 }
      : undefined;
    return { kind: "show", what: "columns", object: table, like };
  }
  const start = cursor.token.start;
  readStatement(cursor);
  return { kind: "explain", format: analyze ? "TREE" : format, analyze, sql: cursor.slice(start) };
}

function readSet(cursor: Cursor): Statement {
  cursor.next();
  if (cursor.take("PASSWORD")) {
    return readSetPassword(cursor);
  }
  if (cursor.take("DEFAULT", "ROLE")) {
    return readDefaultRole(cursor);
  }
  if (cursor.take("ROLE")) {
    while (!cursor.atEnd && !cursor.isMark(";")) {
      cursor.next();
    }
    return { kind: "set role" };
  }
  return { kind: "set", items: cursor.list(() => readSetItem(cursor)) };
}

function readSetItem(cursor: Cursor): SetItem {
  const equals = () => {
    if (!cursor.takeMark(":=")) {
      cursor.expectMark("=");
    }
  };
  const value = (): Expression | "DEFAULT" => {
    if (cursor.is("DEFAULT") && cursor.peek().value !== "(") {
      cursor.next();
      return "DEFAULT";
    }
    // Words like ON, OFF and utf8mb4 are values here, not columns.
    const isBareWord =
      cursor.token.kind === "word" &&
      ((cursor.peek().kind === "operator" && [",", ";"].includes(cursor.peek().value)) ||
        cursor.peek().kind === "end");
    if (isBareWord && cursor.isOne("ON", "ALL", "BINARY", "ROW")) {
      const token = cursor.next();
      return {
        kind: "literal",
        type: "text",
        value: token.value,
        start: token.start,
        end: token.end,
      };
    }
    return readExpression(cursor);
  };
  const assigns = ["=", ":="].includes(cursor.peek().value);
  if (
    (!assigns && cursor.take("NAMES")) ||
    cursor.take("CHARACTER", "SET") ||
    cursor.take("CHARSET")
  ) {
    const charset = cursor.take("DEFAULT") ? "utf8mb4" : cursor.textOrName().toLowerCase();
    return {
      kind: "names",
      charset,
      collation: cursor.take("COLLATE") ? cursor.textOrName().toLowerCase() : undefined,
    };
  }
  if (cursor.token.kind === "variable") {
    const name = cursor.next().value.toLowerCase();
    equals();
    return { kind: "variable", name, value: readExpression(cursor) };
  }
  if (cursor.token.kind === "setting") {
    const setting = readSettingName(cursor.next().value, cursor);
    equals();
    return { kind: "setting", ...setting, value: value() };
  }
  const scope = (
    cursor.takeOne("GLOBAL", "SESSION", "LOCAL", "PERSIST", "PERSIST_ONLY") ?? ""
  ).replace("LOCAL", "SESSION") as SettingScope;
  if (cursor.take("TRANSACTION")) {
    return readIsolation(cursor, scope);
  }
  const path = [cursor.name()];
  while (cursor.takeMark(".")) {
    path.push(cursor.nameAfterDot());
  }
  equals();
  return scope
    ? { kind: "setting", scope, name: path.join(".").toLowerCase(), value: value() }
    : { kind: "name", path, value: value() };
}

function readIsolation(cursor: Cursor, scope: SettingScope): SetItem {
  const item: SetItem = { kind: "isolation", scope };
  do {
    if (cursor.take("ISOLATION", "LEVEL")) {
      const words = [cursor.next().upper];
      if (words[0] !== "SERIALIZABLE") {
        words.push(cursor.next().upper);
      }
      item.level = words.join("-");
    } else {
      cursor.expect("READ");
      item.readOnly = (cursor.takeOne("ONLY", "WRITE") ?? cursor.fail()) === "ONLY";
    }
  } while (cursor.takeMark(","));
  return item;
}

function readCreation(cursor: Cursor): Creation {
  const orReplace = cursor.take("OR", "REPLACE");
  return { orReplace, ifNotExists: false, definer: "" };
}

function readDefiner(cursor: Cursor): string {
  cursor.next();
  cursor.expectMark("=");
  if (cursor.take("CURRENT_USER")) {
    if (cursor.takeMark("(")) {
      cursor.expectMark(")");
    }
    return "";
  }
  const user = cursor.textOrName();
  return `${user}@${cursor.token.kind === "variable" ? cursor.next().value : "%"}`;
}

function readCreate(cursor: Cursor): Statement {
  cursor.next();
  const creation = readCreation(cursor);
  const view = readViewOptions(cursor, creation);
  if (cursor.take("VIEW")) {
    return readView(cursor, view, { ...creation, alter: false });
  }
  if (cursor.takeOne("DATABASE", "SCHEMA")) {
    const ifNotExists = cursor.take("IF", "NOT", "EXISTS");
    const name = cursor.name();
    return { kind: "create schema", name, ifNotExists, options: readSchemaOptions(cursor) };
  }
  const temporary = cursor.take("TEMPORARY");
  if (cursor.take("TABLE")) {
    return readCreateTable(cursor, temporary);
  }
  if (cursor.isOne("UNIQUE", "FULLTEXT", "SPATIAL", "INDEX")) {
    return readCreateIndex(cursor);
  }
  if (cursor.isOne("PROCEDURE", "FUNCTION")) {
    return readCreateRoutine(cursor, creation);
  }
  if (cursor.isOne("LIBRARY")) {
    return readCreateLibrary(cursor, creation);
  }
  if (cursor.isOne("TRIGGER")) {
    return readCreateTrigger(cursor, creation);
  }
  if (cursor.isOne("EVENT")) {
    return readCreateEvent(cursor, creation);
  }
  if (cursor.take("USER")) {
    return readCreateOrAlterUser(cursor, "create user");
  }
  if (cursor.take("ROLE")) {
    return readCreateRole(cursor);
  }
  cursor.fail();
}

function readSchemaOptions(cursor: Cursor): Partial<SchemaOptions> {
  const options: Partial<SchemaOptions> = {};
  while (!cursor.atEnd && !cursor.isMark(";")) {
    cursor.take("DEFAULT");
    if (cursor.take("CHARACTER", "SET") || cursor.take("CHARSET")) {
      cursor.takeMark("=");
      options.charset = cursor.textOrName().toLowerCase();
    } else if (cursor.take("COLLATE")) {
      cursor.takeMark("=");
      options.collation = cursor.textOrName().toLowerCase();
    } else if (cursor.take("READ", "ONLY")) {
      cursor.takeMark("=");
      options.readOnly = !cursor.take("DEFAULT") && cursor.integer() === 1;
    } else {
      cursor.expect("ENCRYPTION");
      cursor.takeMark("=");
      cursor.text();
    }
  }
  return options;
}

function readViewOptions(
  cursor: Cursor,
  creation: Creation,
): Pick<ViewDefinition, "algorithm" | "security"> {
  const options = { algorithm: "UNDEFINED", security: "DEFINER" };
  for (;;) {
    if (cursor.take("ALGORITHM")) {
      cursor.expectMark("=");
      options.algorithm = cursor.next().upper;
    } else if (cursor.isOne("DEFINER")) {
      creation.definer = readDefiner(cursor);
    } else if (cursor.take("SQL", "SECURITY")) {
      options.security = cursor.takeOne("DEFINER", "INVOKER") ?? cursor.fail();
    } else {
      return options;
    }
  }
}

function readView(
  cursor: Cursor,
  options: Pick<ViewDefinition, "algorithm" | "security">,
  { orReplace, alter, definer }: Creation & { alter: boolean },
): Statement {
  const ifNotExists = cursor.take("IF", "NOT", "EXISTS");
  const { schema, name } = cursor.objectName();
  const columns = cursor.isMark("(") ? cursor.columnNames() : [];
  cursor.expect("AS");
  const start = cursor.token.start;
  readQuery(cursor);
  const query = storedText(cursor, start);
  let checkOption = "NONE";
  if (cursor.take("WITH")) {
    checkOption = cursor.takeOne("CASCADED", "LOCAL") ?? "CASCADED";
    cursor.expect("CHECK", "OPTION");
  }
  const definition = { name, columns, query, ...options, definer, checkOption };
  return { kind: "create view", orReplace, ifNotExists, alter, schema, definition };
}

function readCreateIndex(cursor: Cursor): Statement {
  const kind = cursor.takeOne("UNIQUE", "FULLTEXT", "SPATIAL");
  cursor.expect("INDEX");
  const name = cursor.name();
  if (cursor.take("USING")) {
    cursor.next();
  }
  cursor.expect("ON");
  const table = cursor.objectName();
  const key = readKey(cursor, { name, unique: kind === "UNIQUE" });
  key.kind = kind === "FULLTEXT" || kind === "SPATIAL" ? kind : "BTREE";
  while (cursor.takeOne("ALGORITHM", "LOCK")) {
    cursor.takeMark("=");
    cursor.next();
  }
  const add = { kind: "add" as const, columns: [], keys: [key], foreignKeys: [], checks: [] };
  return { kind: "alter table", table, alterations: [add] };
}

function readAlter(cursor: Cursor): Statement {
  cursor.next();
  const creation = readCreation(cursor);
  const view = readViewOptions(cursor, creation);
  if (cursor.take("VIEW")) {
    return readView(cursor, view, { ...creation, alter: true });
  }
  if (cursor.take("TABLE")) {
    return readAlterTable(cursor);
  }
  if (cursor.takeOne("DATABASE", "SCHEMA")) {
    const name =
      cursor.isName() && !cursor.isOne("CHARACTER", "CHARSET", "ENCRYPTION")
        ? cursor.name()
        : undefined;
    return { kind: "alter schema", name, options: readSchemaOptions(cursor) };
  }
  if (cursor.take("USER")) {
    return readCreateOrAlterUser(cursor, "alter user");
  }
  const routine = cursor.takeOne("PROCEDURE", "FUNCTION");
  if (routine) {
    const name = cursor.objectName();
    const changes = {};
    readCharacteristics(cursor, changes);
    return { kind: "alter routine", type: routine.toLowerCase() as "function", name, changes };
  }
  if (cursor.take("EVENT")) {
    const name = cursor.objectName();
    const changes = {};
    const bounds = cursor.take("ON", "SCHEDULE") ? readSchedule(cursor, changes) : undefined;
    readEventOptions(cursor, changes);
    const to = cursor.take("RENAME", "TO") ? cursor.objectName() : undefined;
    readEventOptions(cursor, changes);
    const start = cursor.peek().start;
    const body =
      cursor.take("DO") && readProgramStatement(cursor) ? storedText(cursor, start) : undefined;
    return { kind: "alter event", name, changes, bounds, to, body };
  }
  cursor.fail();
}

function readDrop(cursor: Cursor): Statement {
  cursor.next();
  if (cursor.takeOne("USER", "ROLE")) {
    return readDropUser(cursor);
  }
  if (cursor.take("INDEX")) {
    const name = cursor.isOne("PRIMARY") ? cursor.next().upper : cursor.name();
    cursor.expect("ON");
    const table = cursor.objectName();
    return { kind: "alter table", table, alterations: [{ kind: "drop", what: "key", name }] };
  }
  if (cursor.takeOne("DATABASE", "SCHEMA")) {
    const ifExists = cursor.take("IF", "EXISTS");
    return { kind: "drop schema", name: cursor.name(), ifExists };
  }
  const temporary = cursor.take("TEMPORARY");
  const what = cursor.takeOne(
    "TABLE",
    "TABLES",
    "VIEW",
    "PROCEDURE",
    "FUNCTION",
    "TRIGGER",
    "EVENT",
    "LIBRARY",
  );
  if (!what) {
    cursor.fail();
  }
  const ifExists = cursor.take("IF", "EXISTS");
  const names = cursor.list(() => cursor.objectName());
  cursor.takeOne("RESTRICT", "CASCADE");
  return {
    kind: "drop",
    what: what.replace("TABLES", "TABLE").toLowerCase() as "table",
    names,
    ifExists,
    temporary,
  };
}

export type { AccountName };
