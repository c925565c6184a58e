import { type Local, types } from "../pieces/translation";
import { caseSubject, type ProgramStatement, readProgramStatement } from "../reading/programs";
import type { Change, Expression, Query } from "../reading/syntax";
import type { ServerSession } from "../session/server-session";
import { whileSet } from "../session/while-set";
import { expression } from "../translating/expressions";
import { Scope } from "../translating/scope";
import type { TableDefinition, TriggerDefinition } from "../types/definitions";
import { translateChange } from "./data";
import { checkTrigger } from "./triggers";

type Part = Change | Expression;

const asked = (query: Query): Expression => ({ kind: "exists", query, start: 0, end: 0 });

/** Fails as a use of the trigger would that lacks something which one of its steps names. */
export function tryTrigger(
  session: ServerSession,
  schema: string,
  table: TableDefinition,
  trigger: TriggerDefinition,
): void {
  checkTrigger(session, table, trigger);
  const { body } = trigger;
  const locals = new Map<string, Local>();
  for (const { name, type } of table.columns) {
    for (const row of ["new", "old"]) {
      locals.set(`${row}.${name.toLowerCase()}`, { type, value: null });
    }
  }
  const parts = partsOf(session.parse(body, readProgramStatement), locals);
  const tryAll = () => {
    for (const part of parts) {
      const t = session.translation({ sql: body.text, parameters: [] });
      if (part.kind === "insert" || part.kind === "update" || part.kind === "delete") {
        translateChange(t, part);
      } else {
        expression(t, new Scope(), part);
      }
    }
  };
  const findLocal = (name: string) => locals.get(name.toLowerCase());
  whileSet(session, { currentSchema: schema }, () =>
    whileSet(session.variables, { findLocal }, tryAll),
  );
}

/** What the steps of a program work out, with the variables that they declare. */
function partsOf(node: ProgramStatement, locals: Map<string, Local>): Part[] {
  const all = (body: ProgramStatement[]) => body.flatMap((one) => partsOf(one, locals));
  switch (node.kind) {
    case "block":
      return all(node.body);
    case "declare":
      for (const name of node.names) {
        locals.set(name.toLowerCase(), { type: node.type, value: null });
      }
      return node.value ? [node.value] : [];
    case "declare cursor":
      return [asked(node.query)];
    case "declare handler":
      return all([node.body]);
    case "if":
      if (node.subject) locals.set(caseSubject, { type: types.text, value: null });
      return [
        ...(node.subject ? [node.subject] : []),
        ...node.branches.flatMap(({ when, body }) => [when, ...all(body)]),
        ...all(node.otherwise),
      ];
    case "loop":
      return [...[node.while, node.until].flatMap((one) => one ?? []), ...all(node.body)];
    case "signal":
      return node.items.map(({ value }) => value);
    case "statement": {
      const { statement } = node;
      if (statement.kind === "query") return [asked(statement.query)];
      if (statement.kind === "set") {
        return statement.items.flatMap((item) =>
          "value" in item && item.value !== "DEFAULT" && item.value !== undefined
            ? [item.value as Expression]
            : [],
        );
      }
      const isChange = ["insert", "update", "delete"].includes(statement.kind);
      return isChange ? [statement as Change] : [];
    }
    default:
      return [];
  }
}
