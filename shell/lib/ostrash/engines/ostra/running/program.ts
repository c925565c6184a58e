import { EngineError, errorCode, type ResultSink } from "../../engine";
import { serverError } from "../errors";
import { type Local, types } from "../pieces/translation";
import {
  type Condition,
  caseSubject,
  type ProgramStatement,
  readProgramStatement,
} from "../reading/programs";
import type { Expression, Query } from "../reading/syntax";
import type { Run, ServerSession } from "../session/server-session";
import { fitted } from "../session/variables";
import type { Warning } from "../session/warnings";
import { whileSet } from "../session/while-set";
import { stateOf } from "../system/sql-states";
import { translateQuery } from "../translating/queries";
import type { ColumnType, Value } from "../types/column-type";
import type { RoutineDefinition, StoredText } from "../types/definitions";
import { assign, evaluate, isTrue, readRows } from "./data";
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

/** What has gone wrong in a step, or what it warns of. */
interface Raised {
  code: number;
  state: string;
  message: string;
  isOwnText?: boolean;
  isWarning?: boolean;
}

const raisedBy = (error: EngineError): Raised => {
  const { code, isOwnText, message } = error;
  return { code, isOwnText, message, state: stateOf(error) };
};

/** What SIGNAL raises for the classes of SQLSTATE that are no errors. */
const unhandled: Record<string, [code: number, kind: string] | undefined> = {
  "01": [1642, "warning"],
  "02": [1643, "not found"],
};

/** Errors that no handler may hold up. */
const final: number[] = [errorCode.statementKilled, errorCode.sessionLost];

const { code: notSupported } = serverError("notSupported");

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
  /** Its text, as each of its steps is run with it. */
  private readonly text: Run;
  private lastError?: Raised;
  /** Whether a handler runs, which can hand its error on. */
  private isHandling = false;
  /** The error that ends the program. */
  private unhandled?: EngineError;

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
    this.text = { sql: body.text, parameters: [], isStep: true, sink: this.sink };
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
  run(body = this.session.parse(this.body, readProgramStatement)): Value | undefined {
    const { definer, findLocal, schema, session } = this;
    const { depth, rights, variables } = session;
    if (depth >= 60) throw serverError("recursionLimit", depth, schema);
    const own = {
      currentSchema: schema,
      depth: depth + 1,
      rights: definer ? rights.of(definer) : rights,
    };
    try {
      whileSet(session, own, () => whileSet(variables, { findLocal }, () => this.step(body)));
      return undefined;
    } catch (thrown) {
      if (!(thrown instanceof Jump)) throw thrown;
      if (thrown.to === "return") return thrown.value;
      throw noSuchLabel(thrown);
    }
  }

  private readonly findLocal = (name: string): Local | undefined =>
    this.find((block) => block.locals.get(name.toLowerCase()));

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
    this.session.beginStep();
    return evaluate(this.session, [node], this.text)[0].value;
  }

  private isTrue(node: Expression): boolean {
    this.session.beginStep();
    return isTrue(this.session, node, this.text);
  }

  private step(node: ProgramStatement): void {
    const run = this.steps[node.kind] as (node: ProgramStatement) => void;
    const { list } = this.session.warnings;
    const told = list.length;
    try {
      this.session.checkStopped();
      run(node);
    } catch (thrown) {
      if (!(thrown instanceof EngineError) || this.isFinal(thrown)) throw thrown;
      // No handler of this program has taken it where it was raised, so none further out may.
      if (thrown === this.unhandled || !this.handle(raisedBy(thrown))) {
        this.unhandled = thrown;
        throw thrown;
      }
      return;
    }
    const isSingle = node.kind === "statement" || node.kind === "declare";
    if (isSingle && this.session.handlers > 0) this.heed(list, told);
  }

  /** What a function cannot do in a query, none of its handlers may turn into an answer either. */
  private isFinal({ code }: EngineError): boolean {
    return final.includes(code) || (code === notSupported && this.session.caller !== undefined);
  }

  private all(body: ProgramStatement[]): void {
    for (const node of body) {
      this.step(node);
    }
  }

  /** Lets a handler hear of the warnings that have come since. */
  private heed(list: Warning[], told: number): void {
    const { warnings } = this.session;
    // A statement begins a list of its own, and a handler within a function copies the one that is there.
    const known = new Set(list.slice(0, told));
    const fresh = warnings.list.filter((one) => one.level === "Warning" && !known.has(one));
    for (const { code, message } of fresh.toReversed()) {
      const raised = { code, message, state: stateOf({ code }), isWarning: true };
      if (!this.handlerFor(raised)) continue;
      // Whoever has called this program need not hear of it again.
      warnings.list = warnings.list.filter((one) => !fresh.includes(one));
      this.handle(raised);
      return;
    }
  }

  /** The nearest handler that waits for it. Within a block that counts which names it most closely. */
  private handlerFor(raised: Raised) {
    return this.find((block) => {
      const [nearest] = block.handlers
        .map((handler) => ({
          block,
          handler,
          closeness: Math.max(...handler.conditions.map((one) => this.closeness(one, raised))),
        }))
        .filter(({ closeness }) => closeness > 0)
        .sort((one, other) => other.closeness - one.closeness);
      return nearest;
    });
  }

  /** Runs the handler that waits for it, if any does. */
  private handle(raised: Raised): boolean {
    const found = this.handlerFor(raised);
    if (!found) return false;
    const { block, handler } = found;
    const { block: inner, isHandling, lastError } = this;
    const { warnings } = this.session;
    this.lastError = raised;
    this.isHandling = true;
    const { code, isWarning, message } = raised;
    const told: Warning = { level: isWarning ? "Warning" : "Error", code, message };
    warnings.list = [...warnings.list, told];
    // What goes wrong in a handler is a matter for those further out.
    this.block = { ...block, handlers: [] };
    try {
      this.step(handler.body);
    } finally {
      Object.assign(this, { block: inner, isHandling });
      warnings.list = warnings.list.filter((one) => one !== told);
      // A handler around this one still has its own error to tell and to hand on.
      if (isHandling) this.lastError = lastError;
    }
    if (handler.action === "EXIT") throw new Jump("exit", undefined, undefined, block);
    return true;
  }

  /** How exactly a condition names what was raised; 0 if it is another. */
  private closeness(condition: Condition, raised: Raised): number {
    switch (condition.kind) {
      case "code":
        return condition.code === raised.code ? 3 : 0;
      case "state":
        return condition.state === raised.state ? 2 : 0;
      case "class":
        return condition.name === classOf(raised) ? 1 : 0;
      case "named":
        return this.closeness(this.condition(condition.name), raised);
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
    if: ({ subject, branches, otherwise }) => {
      if (subject) {
        const [{ value, type = types.text }] = evaluate(this.session, [subject], this.text);
        this.block.locals.set(caseSubject, { type, value });
      }
      const branch = branches.find(({ when }) => this.isTrue(when));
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
      const rows = [...readRows(this.session, t, sql, columns)];
      this.session.variables.foundRows = rows.length;
      cursor.rows = rows.values();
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
      const { variables, warnings } = this.session;
      const [warning] = warnings.list;
      const told = this.lastError ?? (warning && { ...warning, state: stateOf(warning) });
      const known: Record<string, Value> = {
        MESSAGE_TEXT: told?.message ?? null,
        RETURNED_SQLSTATE: told?.state ?? "00000",
        OSTRA_ERRNO: told?.code ?? 0,
        ROW_COUNT: variables.rowCount,
        NUMBER: this.lastError ? 1 : warnings.list.length,
      };
      for (const { target, name } of items) {
        assign(this.session, target, known[name] ?? null);
      }
    },
    statement: ({ statement }) => {
      if (!this.isHandling && statement.kind !== "set") this.lastError = undefined;
      // Variables need nothing of what other sessions may have changed.
      const isOwn =
        statement.kind === "set" &&
        statement.items.every(
          (item) => item.kind === "variable" || (item.kind === "name" && this.isLocal(item.path)),
        );
      if (!isOwn) {
        this.session.perform(statement, this.text);
        return;
      }
      this.session.beginStep();
      set(this.session, statement.items, this.text);
      this.session.variables.rowCount = 0;
    },
  };

  private loop({ label, while: condition, until, body }: Node<"loop">): void {
    while (!condition || this.isTrue(condition)) {
      try {
        this.all(body);
      } catch (thrown) {
        if (!(thrown instanceof Jump) || !isLabel(thrown.label, label)) throw thrown;
        if (thrown.to === "leave") return;
        // It begins anew, and UNTIL stands at the end.
        continue;
      }
      if (until && this.isTrue(until)) return;
    }
  }

  private signal({ again, condition, items }: Node<"signal">): void {
    const caught = again && this.isHandling ? this.lastError : undefined;
    if (again && !caught) throw serverError("noHandler");
    const known = condition?.kind === "named" ? this.condition(condition.name) : condition;
    const item = (name: string) => {
      const found = items.find((one) => one.name === name);
      const value = found && this.evaluate(found.value);
      if (value === null) throw serverError("wrongValueForVariable", name, "NULL");
      return value;
    };
    const state = known?.kind === "state" ? known.state : (caught?.state ?? "45000");
    const [usualCode, kind] = unhandled[state.slice(0, 2)] ?? [1644, "exception"];
    const code = Number(
      item("OSTRA_ERRNO") ?? (known?.kind === "code" ? known.code : (caught?.code ?? usualCode)),
    );
    const ownText = item("MESSAGE_TEXT");
    const text = String(ownText ?? caught?.message ?? `Unhandled user-defined ${kind} condition`);
    // A warning stops nothing, unless somebody waits for it.
    if (state.startsWith("01") && !this.handlerFor({ code, state, message: text })) {
      this.session.warnings.add(text, code);
      return;
    }
    const isOwnText = ownText !== undefined || caught?.isOwnText;
    throw Object.assign(new EngineError(text, code), { isOwnText, state });
  }
}

const classOf = ({ isWarning, state }: Raised) => {
  if (state.startsWith("02")) return "NOT FOUND";
  return isWarning || state.startsWith("01") ? "SQLWARNING" : "SQLEXCEPTION";
};

const isLabel = (one?: string, other?: string) =>
  one !== undefined && one.toLowerCase() === other?.toLowerCase();

export const definerOf = ({ security, definer }: RoutineDefinition) =>
  security === "DEFINER" ? definer : undefined;

const noSuchLabel = ({ to, label }: { to: string; label?: string }) =>
  serverError("noSuchLabel", to.toUpperCase(), label ?? "");

/** Refuses a program that would leave what it is not in, or return a value that nobody waits for. */
export function checkJumps(
  node: ProgramStatement,
  isFunction: boolean,
  around: ProgramStatement[] = [],
): void {
  const all = (body: ProgramStatement[], place = [...around, node]) => {
    for (const one of body) checkJumps(one, isFunction, place);
  };
  switch (node.kind) {
    case "block":
    case "loop":
      all(node.body);
      break;
    case "if":
      for (const { body } of node.branches) all(body);
      all(node.otherwise);
      break;
    case "declare handler":
      // It runs beside the block, not in it.
      all([node.body], []);
      break;
    case "leave":
    case "iterate": {
      const isThere = around.some(
        (one) =>
          (one.kind === "loop" || (one.kind === "block" && node.kind === "leave")) &&
          isLabel(node.label, one.label),
      );
      if (!isThere) throw noSuchLabel({ ...node, to: node.kind });
      break;
    }
    case "return":
      if (!isFunction) throw serverError("returnElsewhere");
  }
}
