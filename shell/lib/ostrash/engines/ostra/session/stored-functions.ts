import type { ResultSink } from "../../engine";
import { serverError } from "../errors";
import { type Local, type StoredFunction, types } from "../pieces/translation";
import { mentionsOf } from "../reading/mentions";
import { type ProgramStatement, readProgramStatement } from "../reading/programs";
import type { Expression, FunctionCall } from "../reading/syntax";
import { evaluate, fitted, isTrue, workedOut } from "../running/data";
import { checkLanguage, definerOf, Program } from "../running/program";
import { isStoredCall } from "../translating/calls";
import { callsFunction, partedCalls, resultName } from "../translating/certain-calls";
import type { Value } from "../types/column-type";
import type { RoutineDefinition } from "../types/definitions";
import { isSystemSchema, type ObjectName } from "../types/names";
import { fromSqlite, toSqlite } from "./natives";
import { type Run, ServerSession } from "./server-session";

type Answer = ReturnType<typeof evaluate>[number];

const nowhere: ResultSink = { columns() {}, row() {}, end() {} };

/**
 * Functions that users have stored. Where an expression stands by itself, they run before it, like
 * procedures. In queries most are a single expression, which takes the place of the call; the others
 * run on a connection of their own, since SQLite is busy while it calls them.
 */
export class StoredFunctions {
  private readonly ready = new Map<string, string>();
  private helper?: ServerSession;

  constructor(private readonly session: ServerSession) {}

  find(name: ObjectName, currentSchema: string, user?: string): StoredFunction | undefined {
    const home = name.schema ?? currentSchema;
    if (home === "" || isSystemSchema(home)) return undefined;
    const rights = user ? this.session.rights.of(user) : this.session.rights;
    // Whoever may not call it learns not even whether it is there.
    const place = { schema: this.session.schemaOf({ schema: home }), object: name.name };
    rights.meet({ any: ["EXECUTE"], kind: "FUNCTION", ...place });
    const found = this.lookUp(home, name.name);
    if (!found) return undefined;
    const { definition, schema } = found;
    checkLanguage(definition);
    return {
      schema,
      definition,
      expression: singleExpression(this.session.parse(definition.body, readProgramStatement)),
      sql: (caller) => this.register(schema, definition, caller),
    };
  }

  /** Works out something with expressions in which the functions that they call have answered already. */
  before<T>(
    nodes: Expression[],
    run: Pick<Run, "sql" | "parameters" | "isStep">,
    work: (nodes: Expression[]) => T,
  ): T {
    if (!nodes.some(callsFunction)) return work(nodes);
    const results = new Map<string, Local>();
    const forms = nodes.map((node) => {
      const { first, form } = partedCalls(node);
      for (const one of first) {
        const { type = types.text, value } = this.answer(one, run);
        results.set(resultName(one), { type, value });
      }
      return form;
    });
    const { variables } = this.session;
    const { findLocal } = variables;
    variables.findLocal = (name) => results.get(name) ?? findLocal(name);
    try {
      return work(forms);
    } finally {
      variables.findLocal = findLocal;
    }
  }

  /** What a call answers, or an expression that chooses between several. */
  private answer(node: Expression, run: Pick<Run, "sql" | "parameters" | "isStep">): Answer {
    const { session } = this;
    const answerTo = (one?: Expression): Answer =>
      one ? evaluate(session, [one], run)[0] : { value: null };
    if (node.kind === "case") {
      const branch = node.branches.find(({ when }) => isTrue(session, when, run));
      return answerTo(branch ? branch.result : node.otherwise);
    }
    if (node.kind === "binary") {
      // The right side has a say only where the left one leaves it to that.
      const decides = node.operator === "AND" ? 1 : 0;
      const left = answerTo(node.left).value;
      const right = left === decides ? left : answerTo(node.right).value;
      const value =
        right === decides || (left !== null && right !== null) ? 1 - Number(right) : null;
      return { value, type: types.flag };
    }
    const call = node as FunctionCall;
    const args = call.arguments;
    if (!isStoredCall(call)) {
      if (call.name.toUpperCase() === "IF") {
        return answerTo(isTrue(session, args[0], run) ? args[1] : args[2]);
      }
      return args.reduce<Answer>(
        (known, one) => (known.value === null ? answerTo(one) : known),
        answerTo(),
      );
    }
    const found = this.find(call, session.currentSchema);
    // What is wrong with the call, the translator says.
    if (found?.definition.parameters.length !== args.length) {
      return workedOut(session, [node], run)[0];
    }
    const { definition, schema } = found;
    const values = args.map((one) => answerTo(one).value);
    const work = () => session.aside([], () => this.runOn(session, schema, definition, values));
    const { called, written } = mentionsOf(session.parse(definition.body, readProgramStatement));
    const isChange = called.length + written.length > 0;
    return { value: isChange ? session.asOne(work) : work(), type: definition.returns };
  }

  private lookUp(name: string, routine: string) {
    const { schemas } = this.session.connection;
    const row = schemas.find(name);
    const definition = row && schemas.file(row.name).object("function", routine);
    return definition && { schema: row.name, definition };
  }

  /** Runs a function for SQL within a schema's file, with the rights that it had there. */
  run(schema: string, name: string, user: string, args: Value[]): Value {
    const found = this.lookUp(schema, name);
    if (!found) throw serverError("unknownRoutine", "FUNCTION", `${schema}.${name}`);
    return this.call(found.schema, found.definition, args, user);
  }

  private register(schema: string, definition: RoutineDefinition, user?: string): string {
    const key = JSON.stringify([schema, definition, user]);
    let name = this.ready.get(key);
    if (!name) {
      name = `stored_${this.ready.size + 1}`;
      this.ready.set(key, name);
      this.session.connection.database.function(name, { varargs: true }, (...args: unknown[]) =>
        toSqlite(this.call(schema, definition, args.map(fromSqlite), user)),
      );
    }
    return name;
  }

  private call(schema: string, definition: RoutineDefinition, args: Value[], user?: string): Value {
    this.helper ??= new ServerSession(this.session.parts, this.session);
    const { depth, home, rights } = this.session;
    Object.assign(this.helper, { depth, home, rights: user ? rights.of(user) : rights });
    return this.runOn(this.helper, schema, definition, args);
  }

  private runOn(
    session: ServerSession,
    schema: string,
    definition: RoutineDefinition,
    args: Value[],
  ): Value {
    const program = new Program(session, schema, definition.body, nowhere, definerOf(definition));
    for (const [index, { name, type }] of definition.parameters.entries()) {
      program.declare(name, type, args[index]);
    }
    const value = program.run();
    if (value === undefined) throw serverError("noReturn", `${schema}.${definition.name}`);
    return fitted(this.session, { name: definition.name, type: definition.returns! }, value);
  }

  close(): void {
    this.helper?.close();
  }
}

function singleExpression(body: ProgramStatement): Expression | undefined {
  if (body.kind === "block" && body.body.length === 1) return singleExpression(body.body[0]);
  return body.kind === "return" ? body.value : undefined;
}
