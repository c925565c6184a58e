import { serverError } from "../errors";
import type { Statement } from "../reading/statement";
import type { Expression, Target } from "../reading/syntax";
import type { Need } from "../session/rights";
import { nowhere, type Run, type ServerSession } from "../session/server-session";
import { checkLanguage, type StoredCall } from "../session/stored-functions";
import type { Value } from "../types/column-type";
import { assign, evaluate } from "./data";
import { definerOf, Program } from "./program";
import { findObject } from "./programs";
import { runRows } from "./rows";
import { type SystemProcedure, systemProcedure } from "./system-procedures";

const toCall = (schema: string, object: string): Need => ({
  any: ["EXECUTE"],
  kind: "PROCEDURE",
  schema,
  object,
});

/** Runs CALL: hands the arguments in, runs the body and brings OUT parameters back. */
export function call(
  session: ServerSession,
  { procedure, arguments: args }: Extract<Statement, { kind: "call" }>,
  run: Run,
): void {
  const ownProcedure = systemProcedure(session.schemaOf(procedure), procedure.name);
  if (ownProcedure) {
    callOwn(session, ownProcedure, args, run);
    return;
  }
  // Whoever may not call it learns not even whether it is there.
  session.rights.meet(toCall(session.schemaOf(procedure), procedure.name));
  const { schema, definition } = findObject(session, "procedure", procedure);
  checkLanguage(definition);
  const { parameters, name } = definition;
  const fullName = `${schema}.${name}`;
  if (args.length !== parameters.length) {
    throw serverError("argumentCount", "PROCEDURE", fullName, parameters.length, args.length);
  }
  const targets = parameters.map(({ mode }, index) => {
    const target = mode === "IN" ? undefined : asTarget(session, args[index]);
    if (mode !== "IN" && !target) throw serverError("outArgument", index + 1, fullName);
    return target;
  });
  const program = new Program(session, schema, definition.body, run.sink, definerOf(definition));
  for (const [index, parameter] of parameters.entries()) {
    const value = parameter.mode === "OUT" ? null : evaluate(session, [args[index]], run)[0].value;
    program.declare(parameter.name, parameter.type, value);
  }
  program.run();
  for (const [index, target] of targets.entries()) {
    if (target) {
      const { value, type } = program.value(parameters[index].name);
      assign(session, target, value, type);
    }
  }
  if (program.resultSets === 0) {
    run.sink.end({ rowsAffected: Math.max(0, session.variables.rowCount) });
  }
}

/** Runs the body of a stored function. */
export function runFunction(
  session: ServerSession,
  { schema, definition, args }: StoredCall,
): Value {
  const program = new Program(session, schema, definition.body, nowhere, definerOf(definition));
  for (const [index, { name, type }] of definition.parameters.entries()) {
    program.declare(name, type, args[index]);
  }
  const value = program.run();
  if (value === undefined) throw serverError("noReturn", `${schema}.${definition.name}`);
  return value;
}

/** A procedure of the server itself. Its last argument may be a variable for what it answers. */
function callOwn(
  session: ServerSession,
  { schema, name, parameters, answers, work }: SystemProcedure,
  args: Expression[],
  run: Run,
): void {
  session.rights.meet(toCall(schema, name));
  if (args.length !== parameters) {
    const fullName = `${schema}.${name}`;
    throw serverError("argumentCount", "PROCEDURE", fullName, parameters, args.length);
  }
  const target = answers === "variable" ? asTarget(session, args[parameters - 1]) : undefined;
  if (answers === "variable" && !target) {
    throw serverError("outArgument", parameters, `${schema}.${name}`);
  }
  const answer = work(
    session,
    evaluate(session, args, run).map(({ value }) => value),
  );
  if (target) assign(session, target, answer);
  if (answers === "row") runRows(run, ["task_id"], [[String(answer)]]);
  else run.sink.end({ rowsAffected: 0 });
}

function asTarget(session: ServerSession, node: Expression): Target | undefined {
  if (node.kind === "variable") return { variable: node.name };
  const name = node.kind === "column" ? node.path.join(".") : "";
  return session.variables.findLocal(name) ? { local: name } : undefined;
}
