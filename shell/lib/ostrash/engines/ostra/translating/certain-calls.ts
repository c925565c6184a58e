import type { Expression } from "../reading/syntax";
import { isStoredCall } from "./calls";
import { children } from "./expression-tree";

/**
 * An expression with variables in the place of what is worked out before it: the stored functions that it
 * calls in any case, what chooses between others, and in their order all that these could change.
 */
interface Parted {
  form: Expression;
  first: Expression[];
  /** How many stored functions it names. */
  calls: number;
}

const known = new WeakMap<Expression, Parted>();

/** The variable for what comes first, which no program can have itself. */
export const resultName = ({ start }: { start: number }) => `~result ${start}`;

export function partedCalls(node: Expression): Parted {
  let parted = known.get(node);
  if (!parted) {
    const first: Expression[] = [];
    parted = { form: withoutCalls(node, first), first, calls: countCalls(node) };
    known.set(node, parted);
  }
  return parted;
}

function withoutCalls(node: Expression, first: Expression[]): Expression {
  const part = (one: Expression) => withoutCalls(one, first);
  const apart = (one: Expression): Expression => {
    first.push(one);
    return { kind: "column", path: [resultName(one)], ...placeOf(one) };
  };
  if (node.kind === "interval") return { ...node, amount: part(node.amount) };
  if (node.kind === "row") return { ...node, items: node.items.map(part) };
  if (!callsAny(node)) return isOfMoment(node) ? apart(node) : node;
  switch (node.kind) {
    case "assign":
      return apart(node);
    case "case":
      return apart(searched(node.operand ? { ...node, operand: part(node.operand) } : node));
    case "call":
      if (isStoredCall(node) || isChoice(node)) return apart(node);
      return { ...node, arguments: node.arguments.map(part) };
    case "binary": {
      const { left, operator, right } = node;
      if (!/^(AND|OR)$/.test(operator) || !callsAny(right)) {
        return { ...node, left: part(left), right: part(right) };
      }
      // So its sides are numbers or NULL, whatever they hold.
      return apart({ ...node, left: not(left), right: not(right) });
    }
    case "between":
      return { ...node, operand: part(node.operand), low: part(node.low), high: part(node.high) };
    case "like":
    case "regexp":
      return { ...node, operand: part(node.operand), pattern: part(node.pattern) };
    case "unary":
    case "cast":
    case "collate":
    case "is":
    case "in":
      return { ...node, operand: part(node.operand) };
    default:
      return node;
  }
}

const placeOf = ({ end, start }: Expression) => ({ end, start });

const not = (operand: Expression): Expression => ({
  kind: "unary",
  operator: "NOT",
  operand,
  ...placeOf(operand),
});

/** CASE with a condition for each branch, and one without. */
function searched(node: Extract<Expression, { kind: "case" }>): Expression {
  const { branches, operand } = node;
  const nothing: Expression = { kind: "literal", type: "null", value: null, ...placeOf(node) };
  const equal = (when: Expression): Expression =>
    operand
      ? { kind: "binary", operator: "=", left: operand, right: when, ...placeOf(when) }
      : when;
  return {
    ...node,
    operand: undefined,
    otherwise: node.otherwise ?? nothing,
    branches: branches.map(({ result, when }) => ({ result, when: equal(when) })),
  };
}

const choices: Record<string, number | undefined> = { IF: 3, IFNULL: 2, COALESCE: undefined };

/** Whether a function works out only some of its arguments. */
function isChoice({ arguments: { length }, name }: Extract<Expression, { kind: "call" }>) {
  const key = name.toUpperCase();
  return key in choices && length === (choices[key] ?? length);
}

/** Whether a stored function could change what it comes to, or sees what it changes. */
function isOfMoment(node: Expression): boolean {
  if (node.kind === "literal") return false;
  const isQuery = node.kind === "in" && !Array.isArray(node.list);
  return (
    isQuery ||
    /^(variable|assign|query|exists|quantified)$/.test(node.kind) ||
    children(node).some(isOfMoment)
  );
}

function countCalls(node: Expression): number {
  const inside = children(node).reduce((sum, one) => sum + countCalls(one), 0);
  return inside + (node.kind === "call" && isStoredCall(node) ? 1 : 0);
}

/** A quick look, as at the many values of a dump. */
export function callsAny(node: Expression): boolean {
  if (node.kind === "literal") return false;
  if (node.kind === "unary") return callsAny(node.operand);
  return (node.kind === "call" && isStoredCall(node)) || children(node).some(callsAny);
}
