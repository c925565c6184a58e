import type { ResultSink } from "../../engine";
import { serverError } from "../errors";
import { type ProgramStatement, readProgramStatement } from "../reading/programs";
import type { Expression, ObjectName, Value } from "../reading/syntax";
import { fitted } from "../running/data";
import { checkLanguage, definerOf, Program } from "../running/program";
import { isSystemSchema } from "../storage/schemas";
import type { StoredFunction } from "../translating/translation";
import type { RoutineDefinition } from "../types/definitions";
import { fromSqlite, toSqlite } from "./natives";
import { ServerSession } from "./server-session";

const nowhere: ResultSink = { columns() {}, row() {}, end() {} };

/**
 * Functions that users have stored. Most are a single expression, which takes the place of the
 * call. The others run on a connection of their own, since SQLite is busy while it calls them.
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
    const { around } = this.session.translation({ sql: "", parameters: [] });
    return {
      schema,
      definition,
      expression: singleExpression(around.parse(definition.body, readProgramStatement)),
      sql: (caller) => this.register(schema, definition, caller),
    };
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
    const program = new Program(
      this.helper,
      schema,
      definition.body,
      nowhere,
      definerOf(definition),
    );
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
