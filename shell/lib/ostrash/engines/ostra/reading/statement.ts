import { serverError } from "../errors";
import type {
  EventDefinition,
  SchemaOptions,
  StoredText,
  ViewDefinition,
} from "../types/definitions";
import type { ObjectName } from "../types/names";
import { type AccountStatement, readGrant, readRenameUser, type SetRole } from "./accounts";
import { readDelete, readInsert, readUpdate } from "./changes";
import { Cursor } from "./cursor";
import { readAlter, readCreate, readDrop } from "./definitions";
import { readExpression } from "./expressions";
import {
  type Characteristics,
  type CreateProgram,
  type EventBounds,
  type ProgramStatement,
  readProgramStatement,
} from "./programs";
import { isQueryAhead, readQuery, readWith } from "./queries";
import { readSet } from "./settings";
import { readShow, type Show } from "./show";
import type { Change, Expression, Query, SettingScope } from "./syntax";
import type { AlterTable, CreateTable } from "./tables";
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
  | SetRole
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
      isDuality: boolean;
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
      type: "procedure" | "function" | "library";
      name: ObjectName;
      changes: Characteristics;
    }
  | {
      kind: "alter event";
      name: ObjectName;
      definer: string;
      changes: Partial<EventDefinition>;
      bounds?: EventBounds;
      to?: ObjectName;
      body?: StoredText;
    }
  | { kind: "use"; schema: string }
  | { kind: "set"; items: SetItem[] }
  | { kind: "explain"; format: "TRADITIONAL" | "JSON" | "TREE"; analyze: boolean; sql: string }
  | { kind: "begin"; readOnly?: boolean; snapshot: boolean }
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
  | { kind: "shutdown" }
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
  const statement: Statement = cursor.atEnd ? { kind: "nothing" } : readStatement(cursor);
  cursor.expectEnd();
  return statement;
}

export function readStatement(cursor: Cursor): Statement {
  if (cursor.isOne("WITH")) {
    const before = cursor.at;
    const common = readWith(cursor);
    if (cursor.isOne("UPDATE")) return readUpdate(cursor, common);
    if (cursor.isOne("DELETE")) return readDelete(cursor, common);
    cursor.at = before;
  }
  if (isQueryAhead(cursor) || cursor.is("VALUES")) {
    return { kind: "query", query: readQuery(cursor) };
  }
  const read = statements[cursor.token.upper];
  if (read) return read(cursor);
  cursor.refuse(...otherStatements);
  cursor.fail();
}

/** First words of what this server cannot do at all. */
const otherStatements = [
  "BINLOG",
  "CACHE",
  "CHANGE",
  "CHECKSUM",
  "CLONE",
  "HANDLER",
  "HELP",
  "IMPORT",
  "INSTALL",
  "LOAD",
  "PURGE",
  "REPAIR",
  "RESET",
  "RESIGNAL",
  "RESTART",
  "STOP",
  "UNINSTALL",
  "XA",
];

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
    if (cursor.take("USER")) return readRenameUser(cursor);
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
    return { kind: "begin", snapshot: false };
  },
  START: (cursor) => {
    cursor.next();
    cursor.refuse("GROUP_REPLICATION", "PASSWORD", "REPLICA", "SLAVE", "USER");
    cursor.expect("TRANSACTION");
    const begin: StatementOf<"begin"> = { kind: "begin", snapshot: false };
    while (!cursor.atEnd && !cursor.isMark(";")) {
      if (cursor.take("READ", "ONLY")) {
        begin.readOnly = true;
      } else if (cursor.take("WITH", "CONSISTENT", "SNAPSHOT")) {
        begin.snapshot = true;
      } else {
        cursor.expect("READ", "WRITE");
        begin.readOnly = false;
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
    cursor.refuse("INSTANCE");
    if (!cursor.takeOne("TABLES", "TABLE")) cursor.fail();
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
    cursor.refuse("INSTANCE");
    if (!cursor.takeOne("TABLES", "TABLE")) cursor.fail();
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
    if (cursor.isMark("*")) throw serverError("notSupported", "DO *");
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
  FLUSH: (cursor) => {
    cursor.next();
    const start = cursor.token.start;
    while (!cursor.atEnd && !cursor.isMark(";")) {
      cursor.next();
    }
    return { kind: "flush", what: cursor.slice(start).toUpperCase() };
  },
  SHUTDOWN: (cursor) => {
    cursor.next();
    return { kind: "shutdown" };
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
  cursor.refuse("RELEASE");
  cursor.take("NO", "RELEASE");
  return { kind: word === "COMMIT" ? "commit" : "rollback", chain };
}

function readMaintenance(cursor: Cursor): Statement {
  const operation = cursor.next().value.toLowerCase();
  cursor.takeOne("NO_WRITE_TO_BINLOG", "LOCAL");
  cursor.refuse("INSTANCE");
  if (!cursor.takeOne("TABLE", "TABLES")) cursor.fail();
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
      throw serverError("notSupported", `FORMAT=${name}`);
    }
    format = name as "JSON";
  }
  cursor.takeOne("EXTENDED", "PARTITIONS");
  cursor.refuse("INTO", "FOR DATABASE", "FOR SCHEMA", "FOR CONNECTION");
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
