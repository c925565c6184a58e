import { type Local, types } from "../pieces/translation";
import { mentionsOf } from "../reading/mentions";
import { readProgramStatement } from "../reading/programs";
import type { Statement } from "../reading/statement";
import type { Expression, SelectItem } from "../reading/syntax";
import type { Run, ServerSession, StatementText } from "../session/server-session";
import { whileSet } from "../session/while-set";
import { isStoredCall, nameIn } from "../translating/calls";
import { callsAny, partedCalls, resultName } from "../translating/certain-calls";
import { children } from "../translating/expression-tree";
import { assign, evaluate, isTrue, workedOut } from "./data";

/**
 * Runs a statement after the functions that it calls once for all: those in a query without tables and in
 * the rows of INSERT … VALUES. So they see and change what the session's own transaction does.
 */
export const functionsFirst =
  <Node extends Statement>(work: (session: ServerSession, node: Node, run: Run) => void) =>
  (session: ServerSession, node: Node, run: Run): void => {
    const rows = ownValues(node);
    if (!rows.some((row) => row.some(callsAny))) {
      work(session, node, run);
      return;
    }
    session.asOne(() =>
      withAnswers(session, rows.flat(), run, (forms) =>
        work(session, withValues(node, forms, run.sql) as Node, run),
      ),
    );
  };

function ownValues(node: Statement): Expression[][] {
  if (node.kind === "insert" && node.rows) return node.rows;
  const query = node.kind === "insert" || node.kind === "query" ? node.query : undefined;
  if (query?.kind !== "select") return [];
  const { from, group, having, items, where } = query;
  return from || group || having || where ? [] : [items.map(({ expression }) => expression)];
}

/** Steps of programs as they were last written, so that these are kept like others. */
const known = new WeakMap<Statement, { values: Expression[]; written: Statement }>();

function withValues(node: Statement, values: Expression[], sql: string): Statement {
  const former = known.get(node);
  if (former && values.every((value, index) => value === former.values[index])) {
    return former.written;
  }
  const written = writtenWith(node, values, sql);
  known.set(node, { values, written });
  return written;
}

function writtenWith(node: Statement, values: Expression[], sql: string): Statement {
  if (node.kind === "insert" && node.rows) {
    const all = values.values();
    return { ...node, rows: node.rows.map((row) => row.map(() => all.next().value!)) };
  }
  const isOfQuery = node.kind === "insert" || node.kind === "query";
  if (!isOfQuery || node.query?.kind !== "select") return node;
  const items = node.query.items.map((item, index): SelectItem => {
    const { alias, expression: former } = item;
    const expression = values[index];
    // The column is still called like what has come before.
    return expression === former || expression.kind !== "column"
      ? { alias, expression }
      : { alias: alias ?? sql.slice(former.start, former.end), expression };
  });
  return { ...node, query: { ...node.query, items } } as Statement;
}

type Answer = ReturnType<typeof workedOut>[number];
type Call = Extract<Expression, { kind: "call" }>;

/** Works out something with expressions in which the functions that they call have answered already. */
export function withAnswers<T>(
  session: ServerSession,
  nodes: Expression[],
  run: StatementText,
  work: (nodes: Expression[]) => T,
): T {
  const calls = nodes.reduce((sum, node) => sum + partedCalls(node).calls, 0);
  if (calls === 0) return work(nodes);
  const answering = () => workWithAnswers(session, nodes, run, work);
  // What one has changed goes with the failure of the next.
  return calls > 1 ? session.asOne(answering) : answering();
}

function workWithAnswers<T>(
  session: ServerSession,
  nodes: Expression[],
  run: StatementText,
  work: (nodes: Expression[]) => T,
): T {
  const { variables } = session;
  const { findLocal } = variables;
  const results = new Map<string, Local>();
  // What a new row holds is known only once it is there.
  const isOfRow = (node: Expression): boolean =>
    node.kind === "column"
      ? variables.findLocal(node.path.join(".")) === undefined
      : children(node).some(isOfRow);
  const findKnown: typeof findLocal = (name) => results.get(name) ?? findLocal(name);
  return whileSet(variables, { findLocal: findKnown }, () => {
    const forms = nodes.map((node) => {
      if (isOfRow(node)) return node;
      const { first, form } = partedCalls(node);
      for (const one of first) {
        const { type = types.text, value } = answer(session, one, run);
        results.set(resultName(one), { type, value });
      }
      return form;
    });
    return work(forms);
  });
}

/** What a call answers, or an expression that chooses between several. */
function answer(session: ServerSession, node: Expression, run: StatementText): Answer {
  const answerTo = (one: Expression): Answer => evaluate(session, [one], run)[0];
  if (!callsAny(node)) return workedOut(session, [node], run)[0];
  switch (node.kind) {
    case "assign": {
      const { value, type } = answerTo(node.value);
      assign(session, { variable: node.name }, value, type);
      return session.variables.user.get(node.name)!;
    }
    case "case": {
      const results = [...node.branches.map(({ result }) => result), node.otherwise!];
      const branch = node.branches.findIndex(({ when }) => isTrue(session, when, run));
      return answerOf(session, results, results.at(branch)!, run);
    }
    case "binary": {
      // The right side has a say only where the left one leaves it to that.
      const decides = node.operator === "AND" ? 1 : 0;
      const left = answerTo(node.left).value;
      const right = left === decides ? left : answerTo(node.right).value;
      const isKnown = right === decides || (left !== null && right !== null);
      return { value: isKnown ? 1 - Number(right) : null, type: types.flag };
    }
    default:
      return answerToCall(session, node as Call, run, answerTo);
  }
}

/** What the chosen one of several results comes to, in the type that they have together. */
function answerOf(
  session: ServerSession,
  results: Expression[],
  chosen: Expression,
  run: StatementText,
): Answer {
  return withAnswers(session, [chosen], run, ([form]) => {
    let choice = choices.get(form);
    if (!choice) {
      const { end, start } = form;
      const branches = results.map((result) => {
        const isChosen = result === chosen;
        const value = Number(isChosen);
        const when: Expression = { kind: "literal", type: "boolean", value, end, start };
        return { when, result: isChosen ? form : result };
      });
      choice = { kind: "case", branches, end, start };
      choices.set(form, choice);
    }
    return workedOut(session, [choice], run)[0];
  });
}

const choices = new WeakMap<Expression, Expression>();

function answerToCall(
  session: ServerSession,
  node: Call,
  run: StatementText,
  answerTo: (one: Expression) => Answer,
): Answer {
  const args = node.arguments;
  if (!isStoredCall(node)) {
    if (node.name.toUpperCase() === "IF") {
      const [test, ...results] = args;
      return answerOf(session, results, results[isTrue(session, test, run) ? 0 : 1], run);
    }
    return args.reduce<Answer>(
      (known, one) => (known.value === null ? answerOf(session, args, one, run) : known),
      { value: null },
    );
  }
  const found = session.functions.find(nameIn(run.sql, node), session.currentSchema);
  // What is wrong with the call, the translator says.
  if (found?.definition.parameters.length !== args.length) {
    return workedOut(session, [node], run)[0];
  }
  const { definition, schema } = found;
  const stored = { schema, definition, args: args.map((one) => answerTo(one).value) };
  const work = () => session.aside([], () => session.functions.runOn(session, stored));
  const { called, written } = mentionsOf(session.parse(definition.body, readProgramStatement));
  const isChange = called.length + written.length > 0;
  return { value: isChange ? session.asOne(work) : work(), type: definition.returns };
}
