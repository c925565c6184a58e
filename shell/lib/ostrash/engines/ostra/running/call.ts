import { serverError } from "../errors";
import type { Statement } from "../reading/statement";
import type { Expression, Target } from "../reading/syntax";
import type { Run, ServerSession } from "../session/server-session";
import { assign, evaluate } from "./data";
import { checkLanguage, definerOf, Program } from "./program";
import { findObject } from "./programs";

/** Runs CALL: hands the arguments in, runs the body and brings OUT parameters back. */
export function call(
  session: ServerSession,
  { procedure, arguments: args }: Extract<Statement, { kind: "call" }>,
  run: Run,
): void {
  const { schema, definition } = findObject(session, "procedure", procedure);
  session.rights.require("EXECUTE", schema, definition.name);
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

function asTarget(session: ServerSession, node: Expression): Target | undefined {
  if (node.kind === "variable") return { variable: node.name };
  const isLocal =
    node.kind === "column" && node.path.length === 1 && session.variables.findLocal(node.path[0]);
  return isLocal ? { local: node.path[0] } : undefined;
}
