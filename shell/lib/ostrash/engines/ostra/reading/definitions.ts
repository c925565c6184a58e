import type { SchemaOptions, ViewDefinition } from "../types/definitions";
import { readCreateOrAlterUser, readCreateRole, readDropUser } from "./accounts";
import type { Cursor } from "./cursor";
import {
  type Creation,
  readCharacteristics,
  readCreateEvent,
  readCreateLibrary,
  readCreateRoutine,
  readCreateTrigger,
  readEventOptions,
  readProgramStatement,
  readSchedule,
} from "./programs";
import { readQuery } from "./queries";
import type { Statement } from "./statement";
import { readAlterTable, readCreateTable, readKey, storedText } from "./tables";

/** What this server has none of. */
const otherObjects = [
  "AGGREGATE",
  "EXTERNAL",
  "LOGFILE",
  "MATERIALIZED",
  "OFFLINE",
  "ONLINE",
  "RESOURCE",
  "SERVER",
  "SPATIAL REFERENCE",
  "TABLESPACE",
  "UNDO",
];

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

/** Reads CREATE of anything. */
export function readCreate(cursor: Cursor): Statement {
  cursor.next();
  const creation = readCreation(cursor);
  cursor.refuse(...otherObjects);
  const programs = ["PROCEDURE", "FUNCTION", "LIBRARY", "TRIGGER", "EVENT"];
  const view = readViewOptions(cursor, creation, programs);
  if (cursor.take("VIEW")) return readView(cursor, view, { ...creation, alter: false });
  if (cursor.takeOne("DATABASE", "SCHEMA")) {
    const ifNotExists = cursor.take("IF", "NOT", "EXISTS");
    const name = cursor.name();
    return { kind: "create schema", name, ifNotExists, options: readSchemaOptions(cursor) };
  }
  const temporary = cursor.take("TEMPORARY");
  if (cursor.take("TABLE")) return readCreateTable(cursor, temporary);
  if (cursor.isOne("UNIQUE", "FULLTEXT", "SPATIAL", "INDEX")) return readCreateIndex(cursor);
  if (cursor.isOne("PROCEDURE", "FUNCTION")) return readCreateRoutine(cursor, creation);
  if (cursor.isOne("LIBRARY")) return readCreateLibrary(cursor, creation);
  if (cursor.isOne("TRIGGER")) return readCreateTrigger(cursor, creation);
  if (cursor.isOne("EVENT")) return readCreateEvent(cursor, creation);
  if (cursor.take("USER")) return readCreateOrAlterUser(cursor, "create user");
  if (cursor.take("ROLE")) return readCreateRole(cursor);
  cursor.fail();
}

function readSchemaOptions(cursor: Cursor): Partial<SchemaOptions> {
  const options: Partial<SchemaOptions> = {};
  while (!cursor.atEnd && !cursor.isMark(";")) {
    cursor.take("DEFAULT");
    if (cursor.takeCharset()) options.charset = cursor.given().textOrName().toLowerCase();
    else if (cursor.take("COLLATE")) options.collation = cursor.given().textOrName().toLowerCase();
    else if (cursor.take("READ", "ONLY")) {
      options.readOnly = !cursor.given().take("DEFAULT") && cursor.integer() === 1;
    } else {
      cursor.expect("ENCRYPTION");
      cursor.given().text();
    }
  }
  return options;
}

type ViewOptions = Pick<ViewDefinition, "algorithm" | "security"> & { isDuality: boolean };

/** Reads what stands before a view. Of other objects, some have their definer there, and the rest nothing. */
function readViewOptions(cursor: Cursor, creation: Creation, defined: string[]): ViewOptions {
  const options: ViewOptions = { algorithm: "UNDEFINED", security: "DEFINER", isDuality: false };
  const start = cursor.at;
  if (cursor.isOne("DEFINER")) creation.definer = readDefiner(cursor);
  if (cursor.isOne(...defined)) return options;
  for (;;) {
    if (cursor.take("ALGORITHM")) {
      cursor.expectMark("=");
      options.algorithm = cursor.next().upper;
    } else if (cursor.isOne("DEFINER")) {
      creation.definer = readDefiner(cursor);
    } else if (cursor.take("SQL", "SECURITY")) {
      options.security = cursor.takeOne("DEFINER", "INVOKER") ?? cursor.fail();
    } else if (cursor.take("JSON", "RELATIONAL", "DUALITY")) {
      options.isDuality = true;
    } else {
      // Unheard, it would leave an object more rights than was asked for.
      if (cursor.at > start && !cursor.is("VIEW")) cursor.fail();
      return options;
    }
  }
}

function readView(
  cursor: Cursor,
  { isDuality, ...options }: ViewOptions,
  { orReplace, alter, definer }: Creation & { alter: boolean },
): Statement {
  const ifNotExists = cursor.take("IF", "NOT", "EXISTS");
  const { schema, name } = cursor.objectName();
  const named = cursor.isMark("(") ? cursor.columnNames() : [];
  const columns = isDuality && named.length === 0 ? ["data"] : named;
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
  return { kind: "create view", orReplace, ifNotExists, alter, schema, isDuality, definition };
}

/** How much else may go on meanwhile. Here a change of a table takes its turn anyway. */
function takeLocking(cursor: Cursor): void {
  while (cursor.takeOne("ALGORITHM", "LOCK")) {
    cursor.given().next();
  }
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
  // Only within a table's definition may a name stand here.
  if (!cursor.isMark("(")) cursor.fail();
  const key = readKey(cursor, { name, unique: kind === "UNIQUE" });
  key.kind = kind === "FULLTEXT" || kind === "SPATIAL" ? kind : "BTREE";
  takeLocking(cursor);
  const add = { kind: "add" as const, columns: [], keys: [key], foreignKeys: [], checks: [] };
  return { kind: "alter table", table, alterations: [add] };
}

/** Reads ALTER of anything. */
export function readAlter(cursor: Cursor): Statement {
  cursor.next();
  const creation = readCreation(cursor);
  cursor.refuse(...otherObjects);
  const view = readViewOptions(cursor, creation, ["EVENT"]);
  if (cursor.take("VIEW")) return readView(cursor, view, { ...creation, alter: true });
  if (cursor.take("TABLE")) return readAlterTable(cursor);
  if (cursor.takeOne("DATABASE", "SCHEMA")) {
    const name =
      cursor.isName() && !cursor.isOne("CHARACTER", "CHAR", "CHARSET", "ENCRYPTION")
        ? cursor.name()
        : undefined;
    return { kind: "alter schema", name, options: readSchemaOptions(cursor) };
  }
  if (cursor.take("USER")) return readCreateOrAlterUser(cursor, "alter user");
  if (cursor.take("LIBRARY")) {
    const name = cursor.objectName();
    cursor.expect("COMMENT");
    return { kind: "alter routine", type: "library", name, changes: { comment: cursor.text() } };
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
    return { kind: "alter event", name, definer: creation.definer, changes, bounds, to, body };
  }
  cursor.refuse("INSTANCE", "RELOAD", "ENABLE", "DISABLE");
  cursor.fail();
}

/** Reads DROP of anything. */
export function readDrop(cursor: Cursor): Statement {
  cursor.next();
  if (cursor.takeOne("USER", "ROLE")) return readDropUser(cursor);
  if (cursor.take("PREPARE")) return { kind: "deallocate", name: cursor.name() };
  if (cursor.take("INDEX")) {
    const name = cursor.isOne("PRIMARY") ? cursor.next().upper : cursor.objectName().name;
    cursor.expect("ON");
    const table = cursor.objectName();
    takeLocking(cursor);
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
    cursor.refuse(...otherObjects);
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
