import { serverError } from "../errors";
import type { ColumnType } from "../types/column-type";
import type {
  EventDefinition,
  LibraryDefinition,
  Parameter,
  RoutineDefinition,
  StoredText,
  TriggerDefinition,
} from "../types/definitions";
import type { ObjectName } from "../types/names";
import { utcText } from "../types/temporal";
import { readColumnType } from "./column-type";
import type { Cursor } from "./cursor";
import { intervalUnits, readExpression } from "./expressions";
import { readQuery, readTarget } from "./queries";
import { readStatement, type Statement } from "./statement";
import type { Expression, Query, Target } from "./syntax";
import { storedText } from "./tables";

/** A condition that a handler waits for or SIGNAL raises. */
export type Condition =
  | { kind: "state"; state: string }
  | { kind: "code"; code: number }
  | { kind: "named"; name: string }
  | { kind: "class"; name: "SQLWARNING" | "NOT FOUND" | "SQLEXCEPTION" };

export type ProgramStatement =
  | { kind: "block"; label?: string; body: ProgramStatement[] }
  | { kind: "declare"; names: string[]; type: ColumnType; value?: Expression }
  | { kind: "declare condition"; name: string; condition: Condition }
  | { kind: "declare cursor"; name: string; query: Query }
  | {
      kind: "declare handler";
      action: "CONTINUE" | "EXIT";
      conditions: Condition[];
      body: ProgramStatement;
    }
  | {
      kind: "if";
      /** What CASE compares; the branches know its value as a variable called `caseSubject`. */
      subject?: Expression;
      branches: { when: Expression; body: ProgramStatement[] }[];
      otherwise: ProgramStatement[];
    }
  | {
      kind: "loop";
      label?: string;
      while?: Expression;
      until?: Expression;
      body: ProgramStatement[];
    }
  | { kind: "leave" | "iterate"; label: string }
  | { kind: "return"; value: Expression }
  | { kind: "open" | "close"; cursor: string }
  | { kind: "fetch"; cursor: string; into: Target[] }
  | {
      kind: "signal";
      /** RESIGNAL hands on the error that a handler has caught. */
      again: boolean;
      condition?: Condition;
      items: { name: string; value: Expression }[];
    }
  | { kind: "diagnostics"; items: { target: Target; name: string }[] }
  | { kind: "statement"; statement: Statement };

/** No name of a program's own. */
export const caseSubject = "~case";

/** Reads one statement of a stored program, without the semicolon behind it. */
export function readProgramStatement(cursor: Cursor): ProgramStatement {
  let label: string | undefined;
  if (cursor.isName() && cursor.peek().value === ":" && cursor.peek().kind === "operator") {
    label = cursor.name();
    cursor.next();
  }
  if (cursor.is("BEGIN") && cursor.peek().upper !== "WORK") {
    cursor.next();
    const body = readBody(cursor, "END");
    cursor.expect("END");
    takeLabel(cursor, label);
    return { kind: "block", label, body };
  }
  const read = programStatements[cursor.token.upper];
  return read?.(cursor, label) ?? { kind: "statement", statement: readStatement(cursor) };
}

function takeLabel(cursor: Cursor, label?: string): void {
  if (label !== undefined && cursor.isName()) {
    if (cursor.name().toLowerCase() !== label.toLowerCase()) cursor.fail();
  }
}

function readBody(cursor: Cursor, ...ends: string[]): ProgramStatement[] {
  const body: ProgramStatement[] = [];
  while (!cursor.isOne(...ends)) {
    if (cursor.atEnd) cursor.fail();
    body.push(readProgramStatement(cursor));
    cursor.expectMark(";");
  }
  return body;
}

const programStatements: Record<
  string,
  ((cursor: Cursor, label?: string) => ProgramStatement | undefined) | undefined
> = {
  DECLARE: readDeclaration,
  IF: (cursor) => {
    const branches = [];
    do {
      cursor.next();
      const when = readExpression(cursor);
      cursor.expect("THEN");
      branches.push({ when, body: readBody(cursor, "ELSEIF", "ELSE", "END") });
    } while (cursor.isOne("ELSEIF"));
    const otherwise = cursor.take("ELSE") ? readBody(cursor, "END") : [];
    cursor.expect("END", "IF");
    return { kind: "if", branches, otherwise };
  },
  CASE: (cursor) => {
    cursor.next();
    const subject = cursor.isOne("WHEN") ? undefined : readExpression(cursor);
    const branches = [];
    while (cursor.take("WHEN")) {
      const value = readExpression(cursor);
      const { end, start } = value;
      const left: Expression = { kind: "column", path: [caseSubject], start, end: start };
      const when: Expression = subject
        ? { kind: "binary", operator: "=", left, right: value, start, end }
        : value;
      cursor.expect("THEN");
      branches.push({ when, body: readBody(cursor, "WHEN", "ELSE", "END") });
    }
    const otherwise = cursor.take("ELSE") ? readBody(cursor, "END") : [caseNotFound()];
    cursor.expect("END", "CASE");
    return { kind: "if", subject, branches, otherwise };
  },
  WHILE: (cursor, label) => {
    cursor.next();
    const condition = readExpression(cursor);
    cursor.expect("DO");
    const body = readBody(cursor, "END");
    cursor.expect("END", "WHILE");
    takeLabel(cursor, label);
    return { kind: "loop", label, while: condition, body };
  },
  REPEAT: (cursor, label) => {
    cursor.next();
    const body = readBody(cursor, "UNTIL");
    cursor.expect("UNTIL");
    const until = readExpression(cursor);
    cursor.expect("END", "REPEAT");
    takeLabel(cursor, label);
    return { kind: "loop", label, until, body };
  },
  LOOP: (cursor, label) => {
    cursor.next();
    const body = readBody(cursor, "END");
    cursor.expect("END", "LOOP");
    takeLabel(cursor, label);
    return { kind: "loop", label, body };
  },
  LEAVE: (cursor) => {
    cursor.next();
    return { kind: "leave", label: cursor.name() };
  },
  ITERATE: (cursor) => {
    cursor.next();
    return { kind: "iterate", label: cursor.name() };
  },
  RETURN: (cursor) => {
    cursor.next();
    return { kind: "return", value: readExpression(cursor) };
  },
  OPEN: (cursor) => {
    cursor.next();
    return { kind: "open", cursor: cursor.name() };
  },
  CLOSE: (cursor) => {
    cursor.next();
    return { kind: "close", cursor: cursor.name() };
  },
  FETCH: (cursor) => {
    cursor.next();
    cursor.take("NEXT");
    cursor.take("FROM");
    const name = cursor.name();
    cursor.expect("INTO");
    return { kind: "fetch", cursor: name, into: cursor.list(() => readTarget(cursor)) };
  },
  SIGNAL: readSignal,
  RESIGNAL: readSignal,
  GET: (cursor) => {
    cursor.next();
    cursor.takeOne("CURRENT", "STACKED");
    cursor.expect("DIAGNOSTICS");
    const isAboutOne = cursor.take("CONDITION");
    if (isAboutOne) readExpression(cursor, 12);
    const items = cursor.list(() => {
      const target = readTarget(cursor);
      cursor.expectMark("=");
      const { upper } = cursor.token;
      const isKnown = isAboutOne
        ? signalItems.has(upper) || upper === "RETURNED_SQLSTATE"
        : cursor.isOne("NUMBER", "ROW_COUNT");
      if (!isKnown) cursor.fail();
      return { target, name: cursor.next().upper };
    });
    return { kind: "diagnostics", items };
  },
};

function readDeclaration(cursor: Cursor): ProgramStatement {
  cursor.next();
  const action = cursor.takeOne("CONTINUE", "EXIT");
  cursor.refuse("UNDO HANDLER");
  if (action) {
    cursor.expect("HANDLER", "FOR");
    const conditions = cursor.list(() => readCondition(cursor));
    const body = readProgramStatement(cursor);
    return { kind: "declare handler", action: action as "EXIT", conditions, body };
  }
  const names = cursor.list(() => cursor.name());
  if (cursor.take("CURSOR", "FOR")) {
    return { kind: "declare cursor", name: names[0], query: readQuery(cursor) };
  }
  if (cursor.take("CONDITION", "FOR")) {
    return { kind: "declare condition", name: names[0], condition: readCondition(cursor) };
  }
  const type = readColumnType(cursor);
  const value = cursor.take("DEFAULT") ? readExpression(cursor) : undefined;
  return { kind: "declare", names, type, value };
}

function readCondition(cursor: Cursor): Condition {
  if (cursor.take("SQLSTATE")) {
    cursor.take("VALUE");
    return { kind: "state", state: cursor.text() };
  }
  if (cursor.token.kind === "number") return { kind: "code", code: cursor.integer() };
  const known = cursor.takeOne("SQLWARNING", "SQLEXCEPTION");
  if (known) return { kind: "class", name: known as "SQLWARNING" };
  if (cursor.take("NOT", "FOUND")) return { kind: "class", name: "NOT FOUND" };
  return { kind: "named", name: cursor.name() };
}

/** What a CASE without a fitting branch comes to. */
function caseNotFound(): ProgramStatement {
  const { code, message } = serverError("caseNotFound");
  const at = { start: 0, end: 0 };
  return {
    kind: "signal",
    again: false,
    condition: { kind: "state", state: "20000" },
    items: [
      { name: "OSTRA_ERRNO", value: { kind: "literal", type: "integer", value: code, ...at } },
      { name: "MESSAGE_TEXT", value: { kind: "literal", type: "text", value: message, ...at } },
    ],
  };
}

const signalItems = new Set(
  (
    "CLASS_ORIGIN SUBCLASS_ORIGIN MESSAGE_TEXT OSTRA_ERRNO CONSTRAINT_CATALOG CONSTRAINT_SCHEMA " +
    "CONSTRAINT_NAME CATALOG_NAME SCHEMA_NAME TABLE_NAME COLUMN_NAME CURSOR_NAME"
  ).split(" "),
);

function readSignal(cursor: Cursor): ProgramStatement {
  const again = cursor.next().upper === "RESIGNAL";
  const hasCondition = !cursor.isOne("SET") && !cursor.atEnd && !cursor.isMark(";");
  const condition = hasCondition ? readCondition(cursor) : undefined;
  const items = cursor.take("SET")
    ? cursor.list(() => {
        if (!signalItems.has(cursor.token.upper)) cursor.fail();
        const name = cursor.next().upper;
        cursor.expectMark("=");
        return { name, value: readExpression(cursor) };
      })
    : [];
  return { kind: "signal", again, condition, items };
}

export interface Creation {
  orReplace: boolean;
  ifNotExists: boolean;
  definer: string;
}

export type CreateProgram = Creation & { schema?: string } & (
    | { kind: "create routine"; definition: RoutineDefinition }
    | { kind: "create library"; definition: LibraryDefinition }
    | {
        kind: "create trigger";
        definition: TriggerDefinition;
        tableSchema?: string;
        place?: TriggerPlace;
      }
    | { kind: "create event"; definition: EventDefinition; bounds: EventBounds }
  );

/** Next to which trigger of the same moment a new one has its turn; else it comes last. */
export interface TriggerPlace {
  side: "FOLLOWS" | "PRECEDES";
  trigger: string;
}

/** Times of an event, known only when the statement runs. */
export interface EventBounds {
  at?: Expression;
  starts?: Expression;
  ends?: Expression;
}

/** Reads a body for storing it, which also tells whether it is in order. */
function readStoredBody(cursor: Cursor): StoredText {
  const start = cursor.token.start;
  readProgramStatement(cursor);
  return storedText(cursor, start);
}

export function readCreateRoutine(cursor: Cursor, creation: Creation): CreateProgram {
  const type = cursor.next().upper as "PROCEDURE" | "FUNCTION";
  const ifNotExists = cursor.take("IF", "NOT", "EXISTS");
  const { schema, name } = cursor.objectName();
  // A function out of a library of the machine.
  cursor.refuse("RETURNS");
  cursor.expectMark("(");
  const from = cursor.token.start;
  const parameters = cursor.isMark(")") ? [] : cursor.list(() => readParameter(cursor, type));
  const parameterText = parameters.length > 0 ? cursor.slice(from) : "";
  cursor.expectMark(")");
  const definition: RoutineDefinition = {
    name,
    type,
    language: "SQL",
    parameters,
    parameterText,
    returnsText: "",
    body: { text: "", sqlMode: "" },
    deterministic: false,
    dataAccess: "CONTAINS SQL",
    security: "DEFINER",
    comment: "",
    definer: creation.definer,
    createdAt: utcText(),
    changedAt: utcText(),
  };
  if (type === "FUNCTION") {
    cursor.expect("RETURNS");
    const start = cursor.token.start;
    definition.returns = readColumnType(cursor);
    definition.returnsText = cursor.slice(start);
  }
  readCharacteristics(cursor, definition);
  if (definition.language !== "SQL") {
    cursor.expect("AS");
    definition.body = { text: cursor.text(), sqlMode: "" };
  } else {
    cursor.refuse("AS");
    definition.body = readStoredBody(cursor);
  }
  return { kind: "create routine", ...creation, ifNotExists, schema, definition };
}

function readParameter(cursor: Cursor, type: "PROCEDURE" | "FUNCTION"): Parameter {
  const mode = type === "PROCEDURE" ? cursor.takeOne("IN", "OUT", "INOUT") : undefined;
  return { mode: (mode ?? "IN") as "IN", name: cursor.name(), type: readColumnType(cursor) };
}

export type Characteristics = Partial<
  Pick<
    RoutineDefinition,
    "comment" | "language" | "deterministic" | "security" | "dataAccess" | "libraries"
  >
>;

/** Reads the options between the parameters and the body, also for ALTER PROCEDURE. */
export function readCharacteristics(cursor: Cursor, definition: Characteristics): void {
  for (;;) {
    if (cursor.take("COMMENT")) {
      definition.comment = cursor.text();
    } else if (cursor.take("LANGUAGE")) {
      definition.language = cursor.nameAfterDot().toUpperCase();
    } else if (cursor.take("NOT", "DETERMINISTIC")) {
      definition.deterministic = false;
    } else if (cursor.take("DETERMINISTIC")) {
      definition.deterministic = true;
    } else if (cursor.take("SQL", "SECURITY")) {
      definition.security = cursor.takeOne("DEFINER", "INVOKER") ?? cursor.fail();
    } else if (cursor.take("CONTAINS", "SQL")) {
      definition.dataAccess = "CONTAINS SQL";
    } else if (cursor.take("NO", "SQL")) {
      definition.dataAccess = "NO SQL";
    } else if (cursor.take("READS", "SQL", "DATA")) {
      definition.dataAccess = "READS SQL DATA";
    } else if (cursor.take("MODIFIES", "SQL", "DATA")) {
      definition.dataAccess = "MODIFIES SQL DATA";
    } else if (cursor.take("USING")) {
      const start = cursor.token.start;
      cursor.expectMark("(");
      while (!cursor.takeMark(")")) {
        cursor.objectName();
        if (cursor.take("AS") || cursor.isName()) cursor.name();
        if (!cursor.isMark(")")) cursor.expectMark(",");
      }
      definition.libraries = cursor.slice(start);
    } else {
      return;
    }
  }
}

export function readCreateLibrary(cursor: Cursor, creation: Creation): CreateProgram {
  cursor.expect("LIBRARY");
  const ifNotExists = cursor.take("IF", "NOT", "EXISTS");
  const { schema, name } = cursor.objectName();
  const definition: LibraryDefinition = {
    name,
    language: "JAVASCRIPT",
    comment: "",
    body: "",
    definer: creation.definer,
    createdAt: utcText(),
  };
  readCharacteristics(cursor, definition);
  cursor.expect("AS");
  definition.body = cursor.text();
  return { kind: "create library", ...creation, ifNotExists, schema, definition };
}

export function readCreateTrigger(cursor: Cursor, creation: Creation): CreateProgram {
  cursor.expect("TRIGGER");
  const ifNotExists = cursor.take("IF", "NOT", "EXISTS");
  const { schema, name } = cursor.objectName();
  const timing = cursor.takeOne("BEFORE", "AFTER") ?? cursor.fail();
  const event = cursor.takeOne("INSERT", "UPDATE", "DELETE") ?? cursor.fail();
  cursor.expect("ON");
  const table = cursor.objectName();
  cursor.expect("FOR", "EACH", "ROW");
  const side = cursor.takeOne("FOLLOWS", "PRECEDES") as TriggerPlace["side"] | undefined;
  const place = side && { side, trigger: cursor.name() };
  const definition: TriggerDefinition = {
    name,
    table: table.name,
    timing: timing as "BEFORE",
    event: event as "INSERT",
    body: readStoredBody(cursor),
    definer: creation.definer,
    createdAt: utcText(),
    number: 0,
  };
  return {
    kind: "create trigger",
    ...creation,
    ifNotExists,
    schema,
    tableSchema: table.schema,
    place,
    definition,
  };
}

export function readCreateEvent(cursor: Cursor, creation: Creation): CreateProgram {
  cursor.expect("EVENT");
  const ifNotExists = cursor.take("IF", "NOT", "EXISTS");
  const { schema, name }: ObjectName = cursor.objectName();
  const definition: EventDefinition = {
    name,
    preserve: false,
    status: "ENABLED",
    body: { text: "", sqlMode: "" },
    comment: "",
    definer: creation.definer,
    createdAt: utcText(),
  };
  cursor.expect("ON", "SCHEDULE");
  const bounds = readSchedule(cursor, definition);
  readEventOptions(cursor, definition);
  cursor.expect("DO");
  definition.body = readStoredBody(cursor);
  return { kind: "create event", ...creation, ifNotExists, schema, definition, bounds };
}

export function readSchedule(cursor: Cursor, definition: Partial<EventDefinition>): EventBounds {
  if (cursor.take("AT")) return { at: readExpression(cursor) };
  cursor.expect("EVERY");
  const start = cursor.token.start;
  readExpression(cursor);
  const amount = cursor.slice(start);
  if (!intervalUnits.has(cursor.token.upper)) cursor.fail();
  definition.every = { amount, unit: cursor.next().upper };
  const starts = cursor.take("STARTS") ? readExpression(cursor) : undefined;
  return { starts, ends: cursor.take("ENDS") ? readExpression(cursor) : undefined };
}

export function readEventOptions(cursor: Cursor, definition: Partial<EventDefinition>): void {
  for (;;) {
    if (cursor.take("ON", "COMPLETION")) {
      definition.preserve = !cursor.take("NOT");
      cursor.expect("PRESERVE");
    } else if (cursor.take("ENABLE")) {
      definition.status = "ENABLED";
    } else if (cursor.take("DISABLE")) {
      definition.status = cursor.take("ON") && cursor.next() ? "REPLICA_SIDE_DISABLED" : "DISABLED";
    } else if (cursor.take("COMMENT")) {
      definition.comment = cursor.text();
    } else {
      return;
    }
  }
}
