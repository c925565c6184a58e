import { EngineError, errorCode, type ResultSink } from "../../engine";
import { serverError } from "../errors";
import { type Condition, type ProgramStatement, readProgramStatement } from "../reading/programs";
import type { Expression, Query, Value } from "../reading/syntax";
import type { ServerSession } from "../session/server-session";
import { translateQuery } from "../translating/queries";
import type { Local } from "../translating/translation";
import type { ColumnType } from "../types/column-type";
import type { RoutineDefinition, StoredText } from "../types/definitions";
import { assign, evaluate, fitted, isTrue, readRows } from "./data";
import { set } from "./settings";

type Node<Kind extends ProgramStatement["kind"]> = Extract<ProgramStatement, { kind: Kind }>;

/** What is declared in one BEGIN … END. */
interface Block {
  parent?: Block;
  locals: Map<string, Local>;
  cursors: Map<string, { query: Query; rows?: Iterator<unknown[]> }>;
  conditions: Map<string, Condition>;
  handlers: Node<"declare handler">[];
}

const newBlock = (parent?: Block): Block => ({
  parent,
  locals: new Map(),
  cursors: new Map(),
  conditions: new Map(),
  handlers: [],
});

/** Ways out of the middle of a program. */
class Jump {
  constructor(
    readonly to: "leave" | "iterate" | "return" | "exit",
    readonly label?: string,
    readonly value?: Value,
    readonly block?: Block,
  ) {}
}

/** SQLSTATE classes of the errors that programs usually wait for. */
const states: Record<number, string> = {
  1022: "23000",
  1048: "23000",
  1050: "42S01",
  1051: "42S02",
  1054: "42S22",
  1062: "23000",
  1064: "42000",
  1146: "42S02",
  1205: "HY000",
  1213: "40001",
  1264: "22003",
  1305: "42000",
  1329: "02000",
  1365: "22012",
  1406: "22001",
  1451: "23000",
  1452: "23000",
  1644: "45000",
};

/** What SIGNAL raises for the classes of SQLSTATE that are no errors. */
const unhandled: Record<string, [code: number, kind: string] | undefined> = {
  "01": [1642, "warning"],
  "02": [1643, "not found"],
};

/** Errors that no handler may hold up. */
const final: number[] = [errorCode.statementKilled, errorCode.sessionLost];

/** Passes result sets on, but not the ends of statements without one. */
class ResultSetsOnly implements ResultSink {
  count = 0;
  private open = false;

  constructor(private readonly sink: ResultSink) {}

  columns(columns: Parameters<ResultSink["columns"]>[0]): void {
    this.open = true;
    this.sink.columns(columns);
  }

  row(values: unknown[]): void {
    this.sink.row(values);
  }

  end(totals: Parameters<ResultSink["end"]>[0]): void {
    if (this.open) {
      this.open = false;
      this.count++;
      this.sink.end(totals);
    }
  }
}

/** Runs the body of a procedure, a function or a trigger. */
export class Program {
  private block = newBlock();
  private readonly sink: ResultSetsOnly;
  private lastError?: { code: number; state: string; message: string };

  constructor(
    private readonly session: ServerSession,
    private readonly schema: string,
    private readonly body: StoredText,
    sink: ResultSink,
    /** Whose rights it has; absent for those of its caller. */
    private readonly definer?: string,
    /** The rows that a trigger sees, as variables called `new.price`. */
    locals: Map<string, Local> = new Map(),
  ) {
    this.sink = new ResultSetsOnly(sink);
    this.block.locals = locals;
  }

  get resultSets(): number {
    return this.sink.count;
  }

  declare(name: string, type: ColumnType, value: Value): void {
    this.block.locals.set(name.toLowerCase(), {
      type,
      value: fitted(this.session, { name, type }, value),
    });
  }

  value(name: string): Local {
    return this.findLocal(name)!;
  }

  /** Runs the program and answers what RETURN gives, if it comes to one. */
  run(): Value | undefined {
    const { session } = this;
    const { currentSchema, noRow, variables, rights } = session;
    const { findLocal } = variables;
    if (session.depth >= 60) throw serverError("recursionLimit", session.depth, this.schema);
    session.depth++;
    if (this.definer) session.rights = rights.of(this.definer);
    session.currentSchema = this.schema;
    variables.findLocal = (name) => this.findLocal(name);
    session.noRow = () => this.noRow(noRow);
    try {
      this.step(session.parse(this.body, readProgramStatement));
      return undefined;
    } catch (thrown) {
      if (thrown instanceof Jump && thrown.to === "return") return thrown.value;
      throw thrown;
    } finally {
      session.depth--;
      Object.assign(session, { currentSchema, noRow, rights });
      variables.findLocal = findLocal;
    }
  }

  private get text() {
    return { sql: this.body.text, parameters: [], isStep: true };
  }

  private findLocal(name: string): Local | undefined {
    return this.find((block) => block.locals.get(name.toLowerCase()));
  }

  private isLocal(path: string[]): boolean {
    return this.findLocal(path.join(".")) !== undefined;
  }

  private find<T>(look: (block: Block) => T | undefined): T | undefined {
    for (let block: Block | undefined = this.block; block; block = block.parent) {
      const found = look(block);
      if (found !== undefined) return found;
    }
    return undefined;
  }

  private evaluate(node: Expression): Value {
    return evaluate(this.session, [node], this.text)[0].value;
  }

  private step(node: ProgramStatement): void {
    const run = this.steps[node.kind] as (node: ProgramStatement) => void;
    try {
      run(node);
    } catch (thrown) {
      if (!(thrown instanceof EngineError) || final.includes(thrown.code)) throw thrown;
      this.handle(thrown);
    }
  }

  private all(body: ProgramStatement[]): void {
    for (const node of body) {
      this.step(node);
    }
  }

  private noRow(warn: () => void): void {
    const { code, message } = serverError("noData");
    if (this.waitsFor(code, states[code])) throw new EngineError(message, code);
    warn();
  }

  private waitsFor(code: number, state: string): boolean {
    const waits = ({ conditions }: Node<"declare handler">) =>
      conditions.some((condition) => this.matches(condition, code, state));
    return this.find((block) => block.handlers.some(waits) || undefined) ?? false;
  }

  /** Runs the nearest handler that waits for the error. */
  private handle(error: EngineError): void {
    const state =
      (error as EngineError & { state?: string }).state ?? states[error.code] ?? "HY000";
    for (let block: Block | undefined = this.block; block; block = block.parent) {
      // Within a block the handler counts that names the error most closely.
      const closeness = ({ conditions }: Node<"declare handler">) =>
        Math.max(
          ...conditions.map((condition) =>
            this.matches(condition, error.code, state) ? this.closenessOf(condition) : 0,
          ),
        );
      const handler = block.handlers
        .filter((one) => closeness(one) > 0)
        .sort((one, other) => closeness(other) - closeness(one))[0];
      if (handler) {
        this.lastError = { code: error.code, state, message: error.message };
        const inner = this.block;
        // What goes wrong in a handler is a matter for those further out.
        this.block = { ...block, handlers: [] };
        try {
          this.step(handler.body);
        } catch (thrown) {
          if (thrown instanceof Jump) this.block = inner;
          throw thrown;
        }
        this.block = inner;
        if (handler.action === "EXIT") throw new Jump("exit", undefined, undefined, block);
        return;
      }
    }
    throw error;
  }

  private closenessOf(condition: Condition): number {
    if (condition.kind === "named") return this.closenessOf(this.condition(condition.name));
    return { class: 1, state: 2, code: 3 }[condition.kind];
  }

  private matches(condition: Condition, code: number, state: string): boolean {
    switch (condition.kind) {
      case "code":
        return condition.code === code;
      case "state":
        return condition.state === state;
      case "class":
        return condition.name === "NOT FOUND"
          ? state.startsWith("02")
          : condition.name === "SQLWARNING"
            ? state.startsWith("01")
            : !/^0[012]/.test(state);
      case "named":
        return this.matches(this.condition(condition.name), code, state);
    }
  }

  private condition(name: string): Condition {
    const known = this.find((block) => block.conditions.get(name.toLowerCase()));
    if (!known) throw serverError("unknownCondition", name);
    return known;
  }

  private cursor(name: string) {
    const cursor = this.find((block) => block.cursors.get(name.toLowerCase()));
    if (!cursor) throw serverError("unknownCursor", name);
    return cursor;
  }

  private readonly steps: { [Kind in ProgramStatement["kind"]]: (node: Node<Kind>) => void } = {
    block: ({ label, body }) => {
      const block = newBlock(this.block);
      this.block = block;
      try {
        this.all(body);
      } catch (thrown) {
        const ends =
          thrown instanceof Jump &&
          (thrown.block === block || (thrown.to === "leave" && isLabel(thrown.label, label)));
        if (!ends) throw thrown;
      } finally {
        this.session.handlers -= block.handlers.length;
        this.block = block.parent!;
      }
    },
    declare: ({ names, type, value }) => {
      const start = value ? this.evaluate(value) : null;
      for (const name of names) {
        this.declare(name, type, start);
      }
    },
    "declare condition": ({ name, condition }) => {
      this.block.conditions.set(name.toLowerCase(), condition);
    },
    "declare cursor": ({ name, query }) => {
      this.block.cursors.set(name.toLowerCase(), { query });
    },
    "declare handler": (node) => {
      this.block.handlers.push(node);
      this.session.handlers++;
    },
    if: ({ branches, otherwise }) => {
      const branch = branches.find(({ when }) => isTrue(this.session, when, this.text));
      this.all(branch?.body ?? otherwise);
    },
    loop: (node) => this.loop(node),
    leave: ({ label }) => {
      throw new Jump("leave", label);
    },
    iterate: ({ label }) => {
      throw new Jump("iterate", label);
    },
    return: ({ value }) => {
      throw new Jump("return", undefined, this.evaluate(value));
    },
    open: ({ cursor: name }) => {
      const cursor = this.cursor(name);
      if (cursor.rows) throw serverError("cursorOpen");
      const t = this.session.translation(this.text);
      const { sql, columns } = translateQuery(t, cursor.query);
      this.session.prepare(t);
      cursor.rows = [...readRows(this.session, t, sql, columns)].values();
    },
    close: ({ cursor: name }) => {
      const cursor = this.cursor(name);
      if (!cursor.rows) throw serverError("cursorNotOpen");
      cursor.rows = undefined;
    },
    fetch: ({ cursor: name, into }) => {
      const { rows } = this.cursor(name);
      if (!rows) throw serverError("cursorNotOpen");
      const { value: row, done } = rows.next();
      if (done) throw serverError("noData");
      if (row.length !== into.length) throw serverError("fetchVariables");
      for (const [index, target] of into.entries()) {
        assign(this.session, target, row[index] as Value);
      }
    },
    signal: (node) => this.signal(node),
    diagnostics: ({ items }) => {
      const known: Record<string, Value> = {
        MESSAGE_TEXT: this.lastError?.message ?? null,
        RETURNED_SQLSTATE: this.lastError?.state ?? "00000",
        OSTRA_ERRNO: this.lastError?.code ?? 0,
        ROW_COUNT: this.session.variables.rowCount,
        NUMBER: this.lastError ? 1 : 0,
      };
      for (const { target, name } of items) {
        assign(this.session, target, known[name] ?? null);
      }
    },
    statement: ({ statement }) => {
      const run = { ...this.text, sink: this.sink };
      // Variables need nothing of what other sessions may have changed.
      const isOwn =
        statement.kind === "set" &&
        statement.items.every(
          (item) => item.kind === "variable" || (item.kind === "name" && this.isLocal(item.path)),
        );
      if (!isOwn) {
        this.session.perform(statement, run);
        return;
      }
      set(this.session, statement.items, run);
      this.session.variables.rowCount = 0;
    },
  };

  private loop({ label, while: condition, until, body }: Node<"loop">): void {
    while (!condition || isTrue(this.session, condition, this.text)) {
      try {
        this.all(body);
      } catch (thrown) {
        if (!(thrown instanceof Jump) || !isLabel(thrown.label, label)) throw thrown;
        if (thrown.to === "leave") return;
      }
      if (until && isTrue(this.session, until, this.text)) return;
    }
  }

  private signal({ again, condition, items }: Node<"signal">): void {
    const caught = again ? this.lastError : undefined;
    if (again && !caught) throw serverError("noHandler");
    const known = condition?.kind === "named" ? this.condition(condition.name) : condition;
    const item = (name: string) => {
      const found = items.find((one) => one.name === name);
      return found && this.evaluate(found.value);
    };
    const state = known?.kind === "state" ? known.state : (caught?.state ?? "45000");
    const [usualCode, kind] = unhandled[state.slice(0, 2)] ?? [1644, "exception"];
    const code = Number(
      item("OSTRA_ERRNO") ?? (known?.kind === "code" ? known.code : (caught?.code ?? usualCode)),
    );
    const text = String(
      item("MESSAGE_TEXT") ?? caught?.message ?? `Unhandled user-defined ${kind} condition`,
    );
    // A warning stops nothing, unless somebody waits for it.
    if (state.startsWith("01") && !this.waitsFor(code, state)) {
      this.session.warnings.add(text, code);
      return;
    }
    throw Object.assign(new EngineError(text, code), { state });
  }
}

const isLabel = (one?: string, other?: string) =>
  one !== undefined && one.toLowerCase() === other?.toLowerCase();

export const definerOf = ({ security, definer }: RoutineDefinition) =>
  security === "DEFINER" ? definer : undefined;

/** Whether this embedded server can run the routine's language. */
export function checkLanguage({ language, name }: RoutineDefinition): void {
  if (language !== "SQL") {
    throw serverError("notSupported", `running ${name}: routines in ${language}`);
  }
}
