import type { Expression } from "../reading/syntax";
import { isStoredCall } from "./calls";
import { children, setsVariable } from "./expression-tree";

/**
 * An expression with variables in the place of what is worked out before it: the stored functions that it
 * calls in any case, and what chooses between others.
 */
interface Parted {
  form: Expression;
  first: Expression[];
}

const known = new WeakMap<Expression, Parted>();

/** The variable for what comes first, which no program can have itself. */
export const resultName = ({ start }: { start: number }) => `~result ${start}`;

export function partedCalls(node: Expression): Parted {
  let parted = known.get(node);
  if (!parted) {
    const first: Expression[] = [];
    // What a function finds in a variable depends on who comes first.
    const form = setsVariable(node) ? node : withoutCalls(node, first);
    parted = { first, form: first.length > 0 ? form : node };
    known.set(node, parted);
  }
  return parted;
}

export const callsFunction = (node: Expression) => partedCalls(node).first.length > 0;

function withoutCalls(node: Expression, first: Expression[]): Expression {
  const part = (one: Expression) => withoutCalls(one, first);
  const apart = (one: Expression): Expression => {
    first.push(one);
    return { kind: "column", path: [resultName(one)], ...placeOf(one) };
  };
  const choice = choiceOf(node);
  if (choice) return apart(choice);
  switch (node.kind) {
    case "call":
      if (isStoredCall(node)) return apart(node);
      return { ...node, arguments: node.arguments.map(part) };
    case "binary":
      return { ...node, left: part(node.left), right: part(node.right) };
    case "unary":
    case "cast":
    case "collate":
    case "is":
    case "between":
    case "in":
    case "like":
      return { ...node, operand: part(node.operand) };
    default:
      return node;
  }
}

const placeOf = ({ end, start }: Expression) => ({ end, start });

const choices: Record<string, number | undefined> = { IF: 3, IFNULL: 2, COALESCE: undefined };

/** The expression if it calls stored functions, but perhaps not all of them. */
function choiceOf(node: Expression): Expression | undefined {
  if (node.kind === "case") {
    const { branches, operand } = node;
    if (!callsAny(node) || (operand && callsAny(operand))) return undefined;
    const equal = (when: Expression): Expression =>
      operand
        ? { kind: "binary", operator: "=", left: operand, right: when, ...placeOf(when) }
        : when;
    return {
      ...node,
      operand: undefined,
      branches: branches.map(({ result, when }) => ({ result, when: equal(when) })),
    };
  }
  if (node.kind === "binary" && /^(AND|OR)$/.test(node.operator)) {
    const { left, right } = node;
    const not = (operand: Expression): Expression => {
      return { kind: "unary", operator: "NOT", operand, ...placeOf(operand) };
    };
    // So its sides are numbers or NULL, whatever they hold.
    return callsAny(right) ? { ...node, left: not(left), right: not(right) } : undefined;
  }
  if (node.kind !== "call") return undefined;
  const name = node.name.toUpperCase();
  const { length } = node.arguments;
  const isWhole = name in choices && length === (choices[name] ?? length);
  return isWhole && callsAny(node) ? node : undefined;
}

/** A quick look, as at the many values of a dump. */
export function callsAny(node: Expression): boolean {
  if (node.kind === "literal") return false;
  if (node.kind === "unary") return callsAny(node.operand);
  return (node.kind === "call" && isStoredCall(node)) || children(node).some(callsAny);
}
