import { serverError } from "../errors";
import { type ProgramStatement, readProgramStatement } from "../reading/programs";
import type { SetItem } from "../reading/statement";
import type { Expression } from "../reading/syntax";
import type { ServerSession } from "../session/server-session";
import {
  rowNumber,
  stored,
  translateDelete,
  translateInsert,
  translateUpdate,
} from "../translating/changes";
import { condition, expression } from "../translating/expressions";
import { tableColumns } from "../translating/queries";
import { Scope, sameName } from "../translating/scope";
import { quoteName, quoteText, type Translation } from "../translating/translation";
import type { TableDefinition, TriggerDefinition } from "../types/definitions";

interface Step {
  /** Conditions under which the step runs, as SQL. */
  when: string[];
  sql: string;
  /** Gives a column of the new row another value, which SQLite can do only afterwards. */
  changesNew?: boolean;
}

/**
 * Makes a table's triggers in its file. SQLite runs the youngest trigger first, so they are made in
 * reverse, and IF becomes several triggers with a condition each.
 */
export function createTriggers(
  session: ServerSession,
  t: Translation,
  schema: string,
  table: TableDefinition,
  triggers = session.connection.schemas.file(schema).objects("trigger"),
): void {
  const { database, schemas } = session.connection;
  const alias = schemas.attach(schema);
  const own = triggers
    .filter((trigger) => sameName(trigger.table, table.name))
    .sort((one, other) => (one.createdAt < other.createdAt ? -1 : 1));
  const texts = own.flatMap((trigger) => triggerTexts(t, alias, table, trigger));
  for (const text of texts.reverse()) {
    database.exec(text);
  }
}

export function dropTriggers(session: ServerSession, schema: string, table: string): void {
  const { database, schemas } = session.connection;
  const alias = schemas.attach(schema);
  const names = database
    .prepare(
      `SELECT name FROM ${alias}.sqlite_schema WHERE type = 'trigger' AND tbl_name = ? COLLATE NOCASE`,
    )
    .pluck()
    .all(table) as string[];
  for (const name of names) {
    database.exec(`DROP TRIGGER ${alias}.${quoteName(name)}`);
  }
}

function triggerTexts(
  t: Translation,
  alias: string,
  table: TableDefinition,
  trigger: TriggerDefinition,
): string[] {
  const scope = new Scope();
  for (const name of trigger.event === "INSERT"
    ? ["NEW"]
    : trigger.event === "DELETE"
      ? ["OLD"]
      : ["NEW", "OLD"]) {
    scope.add({ name, columns: tableColumns(table), onlyQualified: true });
  }
  t.outer = scope;
  try {
    const body = t.around.parse(trigger.body, readProgramStatement);
    t.sourceText = trigger.body.text;
    const groups: Step[][] = [];
    for (const step of stepsOf(t, scope, table, body, [])) {
      const group = groups.at(-1);
      const joins =
        group?.[0].when.join() === step.when.join() && group?.[0].changesNew === step.changesNew;
      if (group && joins) {
        group.push(step);
      } else {
        groups.push([step]);
      }
    }
    return groups.map((steps, index) => {
      const [{ when, changesNew }] = steps;
      const timing = changesNew ? "AFTER" : trigger.timing;
      const test = when.length > 0 ? ` WHEN ${when.join(" AND ")}` : "";
      const statements = steps.map(({ sql }) => `${sql};`).join(" ");
      return (
        `CREATE TRIGGER ${alias}.${quoteName(`${trigger.name}.${index}`)} ${timing} ${trigger.event} ` +
        `ON ${quoteName(table.name)} FOR EACH ROW${test} BEGIN ${statements} END`
      );
    });
  } finally {
    t.outer = undefined;
  }
}

function stepsOf(
  t: Translation,
  scope: Scope,
  table: TableDefinition,
  node: ProgramStatement,
  when: string[],
): Step[] {
  const all = (body: ProgramStatement[], conditions: string[]) =>
    body.flatMap((one) => stepsOf(t, scope, table, one, conditions));
  switch (node.kind) {
    case "block":
      return all(node.body, when);
    case "if": {
      const before: string[] = [];
      const steps = node.branches.flatMap(({ when: test, body }) => {
        const sql = condition(t, scope, test);
        const branch = all(body, [...when, ...before, `(${sql}) IS TRUE`]);
        before.push(`(${sql}) IS NOT TRUE`);
        return branch;
      });
      return [...steps, ...all(node.otherwise, [...when, ...before])];
    }
    case "signal": {
      const text = node.items.find((item) => item.name === "MESSAGE_TEXT");
      const code = node.items.find((item) => item.name === "OSTRA_ERRNO");
      const message = text
        ? expression(t, scope, text.value).constant
        : "Unhandled user-defined exception condition";
      const number = code ? expression(t, scope, code.value).constant : 1644;
      return [{ when, sql: `SELECT RAISE(ABORT, ${quoteText(`~signal:${number}:${message}`)})` }];
    }
    case "statement":
      return stepsOfStatement(t, scope, table, node.statement, when);
    default:
      throw serverError("notSupported", `${node.kind.toUpperCase()} in a trigger`);
  }
}

function stepsOfStatement(
  t: Translation,
  scope: Scope,
  table: TableDefinition,
  statement: Extract<ProgramStatement, { kind: "statement" }>["statement"],
  when: string[],
): Step[] {
  switch (statement.kind) {
    case "insert":
      return [{ when, sql: translateInsert(t, statement).sql }];
    case "update":
      return [{ when, sql: translateUpdate(t, statement).sql }];
    case "delete":
      return [{ when, sql: translateDelete(t, statement).sql }];
    case "set":
      return statement.items.map((item) => setStep(t, scope, table, item, when));
    default:
      throw serverError("notSupported", `${statement.kind.toUpperCase()} in a trigger`);
  }
}

function setStep(
  t: Translation,
  scope: Scope,
  table: TableDefinition,
  item: SetItem,
  when: string[],
): Step {
  if (item.kind === "variable") {
    const value = expression(t, scope, item.value).sql;
    return { when, sql: `SELECT ${t.call("set_variable", quoteText(item.name), value)}` };
  }
  const column =
    item.kind === "name" &&
    sameName(item.path[0], "new") &&
    table.columns.find((one) => sameName(one.name, item.path[1] ?? ""));
  if (!column || item.kind !== "name") {
    throw serverError(
      "notSupported",
      "SET of anything but NEW columns and user variables in a trigger",
    );
  }
  const value = stored(t, expression(t, scope, item.value as Expression), column, 1);
  const id = rowNumber(table);
  return {
    when,
    changesNew: true,
    sql: `UPDATE ${quoteName(table.name)} SET ${quoteName(column.name)} = ${value} WHERE ${id} = NEW.${id}`,
  };
}
