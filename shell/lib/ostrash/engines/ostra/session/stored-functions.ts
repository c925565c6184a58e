import { serverError } from "../errors";
import type { StoredFunction } from "../pieces/translation";
import { type ProgramStatement, readProgramStatement } from "../reading/programs";
import type { Expression } from "../reading/syntax";
import type { Value } from "../types/column-type";
import type { RoutineDefinition } from "../types/definitions";
import { isSystemSchema, type ObjectName } from "../types/names";
import { fromSqlite, toSqlite } from "./natives";
import { ServerSession } from "./server-session";
import { fitted } from "./variables";

export interface StoredCall {
  schema: string;
  definition: RoutineDefinition;
  args: Value[];
}

/**
 * Functions that users have stored. Where an expression stands by itself, they run before it, like
 * procedures. In queries most are a single expression, which takes the place of the call; the others
 * run on a connection of their own, since SQLite is busy while it calls them.
 */
export class StoredFunctions {
  private readonly ready = new Map<string, string>();
  private helper?: ServerSession;
  /** The statement that the helper last worked for. */
  private statement?: number;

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
    return this.call({ ...found, args }, user);
  }

  private register(schema: string, definition: RoutineDefinition, user?: string): string {
    const key = JSON.stringify([schema, definition, user]);
    let name = this.ready.get(key);
    if (!name) {
      name = `stored_${this.ready.size + 1}`;
      this.ready.set(key, name);
      this.session.connection.database.function(name, { varargs: true }, (...args: unknown[]) =>
        toSqlite(this.call({ schema, definition, args: args.map(fromSqlite) }, user)),
      );
    }
    return name;
  }

  private call(call: StoredCall, user?: string): Value {
    this.helper ??= new ServerSession(this.session.parts, this.session.above, this.session);
    const { depth, home, rights, statementNumber } = this.session;
    Object.assign(this.helper, { depth, home, rights: user ? rights.of(user) : rights });
    // Tables can have changed since, and with them what its steps have become.
    if (this.statement !== statementNumber) this.helper.statementNumber++;
    this.statement = statementNumber;
    return this.runOn(this.helper, call);
  }

  /** Runs a function on this session itself or on its own connection. */
  runOn(session: ServerSession, call: StoredCall): Value {
    const { name, returns } = call.definition;
    const value = session.above.runFunction(session, call);
    return fitted(this.session, { name, type: returns! }, value);
  }

  close(): void {
    this.helper?.close();
  }
}

function singleExpression(body: ProgramStatement): Expression | undefined {
  if (body.kind === "block" && body.body.length === 1) return singleExpression(body.body[0]);
  return body.kind === "return" ? body.value : undefined;
}

/** Whether this embedded server can run the routine's language. */
export function checkLanguage({ language, name }: RoutineDefinition): void {
  if (language !== "SQL") {
    throw serverError("notSupported", `running ${name}: routines in ${language}`);
  }
}
