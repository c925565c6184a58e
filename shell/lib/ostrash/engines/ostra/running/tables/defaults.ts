import { readExpression } from "../../reading/expressions";
import type { Expression, FunctionCall } from "../../reading/syntax";
import type { ServerSession } from "../../session/server-session";
import { isStoredCall, nameIn } from "../../translating/calls";
import { children } from "../../translating/expression-tree";
import type { DefaultValue } from "../../types/definitions";

/** Functions in a default are those of the table's schema, whichever is in use when a row is added. */
export const inSchema = (schema: string, given?: DefaultValue): DefaultValue | undefined =>
  given?.kind === "expression" ? { ...given, schema } : given;

/**
 * Who adds a row calls the functions in its defaults with his own rights, and leaves what they answer in the
 * table. So whoever declares one must be allowed to call them himself.
 */
export function requireCalls(session: ServerSession, given?: DefaultValue): void {
  if (given?.kind !== "expression") return;
  const { expression, schema } = given;
  for (const call of storedCalls(session.parse(expression, readExpression))) {
    const { name: object, schema: named = schema } = nameIn(expression.text, call);
    const place = { schema: session.schemaOf({ schema: named }), object };
    session.rights.meet({ any: ["EXECUTE"], kind: "FUNCTION", ...place });
  }
}

const storedCalls = (node: Expression): FunctionCall[] => [
  ...(node.kind === "call" && isStoredCall(node) ? [node] : []),
  ...children(node).flatMap(storedCalls),
];
