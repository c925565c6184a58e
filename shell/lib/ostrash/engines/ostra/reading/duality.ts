import type { DualityOperation } from "../types/definitions";
import type { Cursor } from "./cursor";
import { readExpression } from "./expressions";
import type { Expression, FunctionCall } from "./syntax";

const operations = ["INSERT", "UPDATE", "DELETE"] as const;

/** Reads what stands between the parentheses of JSON_DUALITY_OBJECT, the closing one included. */
export function readDualityObject(cursor: Cursor): FunctionCall {
  const allows = cursor.take("WITH") ? readAllowed(cursor) : [];
  const args: Expression[] = [];
  do {
    const start = cursor.token.start;
    const key = cursor.text();
    args.push({ kind: "literal", value: key, type: "text", start, end: cursor.end });
    cursor.expectMark(":");
    args.push(readExpression(cursor));
  } while (cursor.takeMark(","));
  cursor.expectMark(")");
  return { kind: "call", name: "JSON_DUALITY_OBJECT", arguments: args, allows };
}

function readAllowed(cursor: Cursor): DualityOperation[] {
  const read = () => {
    const isForbidden = cursor.take("NO");
    const operation = cursor.takeOne(...operations) ?? cursor.fail();
    return isForbidden ? [] : [operation as DualityOperation];
  };
  return cursor.isMark("(") ? cursor.inParentheses(() => cursor.list(read)).flat() : read();
}
