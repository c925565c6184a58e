import type { EngineError } from "../../engine";
import { serverError } from "../errors";
import { accountFrom, accountId } from "../reading/accounts";
import { mentionsOf } from "../reading/mentions";
import { type CreateProgram, type EventBounds, readProgramStatement } from "../reading/programs";
import type { StatementOf } from "../reading/statement";
import type { Expression } from "../reading/syntax";
import type { Run, ServerSession } from "../session/server-session";
import { requireTrigger, requireWritten } from "../session/table-rights";
import { placed } from "../translating/triggers";
import type { EventDefinition, ObjectKind, SchemaObjects } from "../types/definitions";
import { isSystemSchema, type ObjectName, sameName } from "../types/names";
import { utcText } from "../types/temporal";
import { evaluate } from "./data";
import { likeOf } from "./needs";
import { checkJumps } from "./program";
import { changeStructure, changeTogether, schemaForChange } from "./structure";
import { checkTrigger } from "./triggers";

const existing: Record<string, (name: string, schema: string) => EngineError> = {
  procedure: (name) => serverError("routineExists", "PROCEDURE", name),
  function: (name) => serverError("routineExists", "FUNCTION", name),
  library: (name, schema) => serverError("libraryExists", schema, name),
  trigger: () => serverError("triggerExists"),
  event: (name) => serverError("eventExists", name),
};

export const missing: Record<string, (name: string, schema: string) => EngineError> = {
  procedure: (name, schema) => serverError("unknownRoutine", "PROCEDURE", `${schema}.${name}`),
  function: (name, schema) => serverError("unknownRoutine", "FUNCTION", `${schema}.${name}`),
  library: (name, schema) => serverError("unknownLibrary", schema, name),
  trigger: () => serverError("unknownTrigger"),
  event: (name) => serverError("unknownEvent", name),
  view: (name, schema) => serverError("unknownTable", `${schema}.${name}`),
};

export function findObject<Kind extends ObjectKind>(
  session: ServerSession,
  kind: Kind,
  name: ObjectName,
): { schema: string; definition: SchemaObjects[Kind] } {
  const schema = session.schemaOf(name);
  const definition = isSystemSchema(schema)
    ? undefined
    : session.connection.schemas.file(schema).object(kind, name.name);
  if (!definition) throw missing[kind](name.name, schema);
  return { schema: session.connection.schemas.find(schema)!.name, definition };
}

/** Who names somebody else would act with that account's rights. */
export function ownDefiner(session: ServerSession, definer: string): string {
  const own = accountId(session.rights.account);
  if (definer === "" || definer === own) return own;
  for (const need of [{ any: ["SUPER"] }, ...likeOf(session, [accountFrom(definer)])]) {
    session.rights.meet(need);
  }
  return definer;
}

/** Stores a routine, library, trigger or event. */
export function createProgram(session: ServerSession, node: CreateProgram, run: Run): void {
  const schema = schemaForChange(session, node);
  const { definition } = node;
  definition.definer = ownDefiner(session, definition.definer);
  if (node.kind !== "create library") {
    const { body } = node.definition;
    const isRoutine = node.kind === "create routine";
    // Programs in other languages are none of ours.
    if (!isRoutine || node.definition.language === "SQL") {
      const isFunction = isRoutine && node.definition.type === "FUNCTION";
      const program = session.parse(body, readProgramStatement);
      checkJumps(program, isFunction);
      if (isFunction && mentionsOf(program).answers) throw serverError("answerInFunction");
    }
  }
  const kind = (
    node.kind === "create routine" ? node.definition.type : node.kind.slice("create ".length)
  ).toLowerCase() as "procedure" | "event";
  if (session.connection.schemas.file(schema).object(kind, definition.name) && !node.orReplace) {
    session.warnings.refuse(existing[kind](definition.name, schema), node.ifNotExists);
    return;
  }
  if (node.kind === "create event") {
    Object.assign(node.definition, scheduleOf(session, node.bounds, run));
  }
  if (
    node.kind === "create trigger" &&
    session.schemaOf({ schema: node.tableSchema }, schema) !== schema
  ) {
    throw serverError("triggerElsewhere");
  }
  changeStructure(session, schema, () => {
    const { schemas } = session.connection;
    if (node.kind === "create trigger") {
      const file = schemas.file(schema);
      const table = file.object("table", node.definition.table);
      if (!table) throw serverError("unknownTableName", schema, node.definition.table);
      node.definition.table = table.name;
      // Others may come, or get their rights, only after what a dump names them for.
      if (definition.definer === accountId(session.rights.account)) {
        requireTrigger(session, schema, table.name, node.definition);
        requireWritten(session, schema, node.definition);
      }
      checkTrigger(session, table, node.definition);
      const others = file.objects("trigger").filter(({ name }) => !sameName(name, definition.name));
      for (const one of placed(others, node.definition, node.place)) {
        schemas.save(schema, "trigger", one);
      }
      return;
    }
    schemas.save(schema, kind, definition as SchemaObjects[typeof kind]);
  });
}

/** Works out the times of an event when it is made. */
function scheduleOf(
  session: ServerSession,
  bounds: EventBounds,
  run: Run,
): Partial<EventDefinition> {
  const time = (node?: Expression) =>
    node ? String(evaluate(session, [node], run)[0].value) : undefined;
  const start = session.translation(run).around.now.slice(0, 19);
  return {
    at: time(bounds.at),
    starts: bounds.at ? undefined : (time(bounds.starts) ?? start),
    ends: time(bounds.ends),
  };
}

export function alterRoutine(
  session: ServerSession,
  { type, name, changes }: StatementOf<"alter routine">,
): void {
  const { schema, definition } = findObject(session, type, name);
  // From then on it would run with the rights of the one who has written it.
  if (changes.security === "DEFINER") ownDefiner(session, definition.definer);
  const changedAt = utcText();
  changeStructure(session, schema, () =>
    session.connection.schemas.save(schema, type, { ...definition, ...changes, changedAt }),
  );
}

export function alterEvent(
  session: ServerSession,
  node: StatementOf<"alter event">,
  run: Run,
): void {
  const { schema, definition } = findObject(session, "event", node.name);
  if (node.body) checkJumps(session.parse(node.body, readProgramStatement), false);
  const schedule = node.bounds
    ? { at: undefined, every: undefined, ...scheduleOf(session, node.bounds, run) }
    : {};
  const changed = {
    ...definition,
    ...schedule,
    ...node.changes,
    name: node.to?.name ?? definition.name,
    body: node.body ?? definition.body,
    definer: ownDefiner(session, node.definer),
  };
  const home = node.to ? schemaForChange(session, node.to) : schema;
  const targets = [schema, home].map((one) => ({ schema: one, object: "" }));
  changeTogether(session, targets, () => {
    const { schemas } = session.connection;
    schemas.remove(schema, "event", definition.name);
    if (schemas.file(home).object("event", changed.name)) {
      throw serverError("eventExists", changed.name);
    }
    schemas.save(home, "event", changed);
  });
}

export function dropObjects(
  session: ServerSession,
  { what, names, ifExists }: StatementOf<"drop">,
): void {
  const kind = what as Exclude<ObjectKind, "table">;
  const { schemas } = session.connection;
  // Only once all names are right does the first object go.
  const found = names.flatMap((name) => {
    const schema = schemaForChange(session, name);
    const definition = schemas.file(schema).object(kind, name.name);
    if (definition) return { schema, definition };
    session.warnings.refuse(missing[kind](name.name, schema), ifExists);
    return [];
  });
  if (found.length === 0) return;
  const targets = found.map(({ schema }) => ({ schema, object: "" }));
  changeTogether(session, targets, () => {
    for (const { schema, definition } of found) {
      schemas.remove(schema, kind, definition.name);
    }
  });
}
