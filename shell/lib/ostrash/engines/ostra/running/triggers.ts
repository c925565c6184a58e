import { EngineError } from "../../engine";
import { serverError } from "../errors";
import { type ProgramStatement, readProgramStatement } from "../reading/programs";
import type { Statement } from "../reading/statement";
import type { ServerSession } from "../session/server-session";
import { translateDelete, translateInsert, translateUpdate } from "../translating/changes";
import { expression } from "../translating/expressions";
import {
  branchesOf,
  columnsSet,
  newColumn,
  noteRead,
  signalOf,
  triggersOf,
} from "../translating/new-rows";
import { tableColumns } from "../translating/queries";
import { nameKey, Scope, sameName } from "../translating/scope";
import { quoteName, quoteText, type Translation } from "../translating/translation";
import type { TableDefinition, TriggerDefinition } from "../types/definitions";
import { canBeginWithRow, writtenBy } from "./trigger-order";

interface Step {
  /** Conditions under which the step runs, as SQL. */
  when: string[];
  sql: string;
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
  /** Whether a trigger may stay although it can no longer run. */
  mayFail: (trigger: TriggerDefinition, code: number) => boolean = (_, code) =>
    code === serverError("unknownTableName").code || code === serverError("notSupported").code,
): void {
  const { database, schemas } = session.connection;
  const alias = schemas.attach(schema);
  const texts = triggersOf(t, schema, table).flatMap((trigger) => {
    try {
      return triggerTexts(t, schema, alias, table, trigger);
    } catch (error) {
      if (!(error instanceof EngineError && mayFail(trigger, error.code))) throw error;
      return [triggerText(t, schema, alias, table, trigger, 0, [refusal(error, [])])];
    }
  });
  for (const text of texts.reverse()) {
    database.exec(text);
  }
}

/** Fails as each use of a trigger would that no longer fits the tables it writes to. */
export function checkTrigger(
  session: ServerSession,
  schema: string,
  table: TableDefinition,
  trigger: TriggerDefinition,
): void {
  const t = session.translation({ sql: "", parameters: [] }, schema);
  triggerTexts(t, schema, session.connection.schemas.attach(schema), table, trigger);
}

/** What triggers touch, for as long as their schema's definitions stay as they are. */
const touches = new WeakMap<TriggerDefinition, Translation>();

/** Translates a trigger to find out which tables it reads and writes in its definer's name. */
export function touchedBy(
  session: ServerSession,
  schema: string,
  table: TableDefinition,
  trigger: TriggerDefinition,
): Translation {
  let t = touches.get(trigger);
  if (!t) {
    t = session.translation({ sql: "", parameters: [] }, schema);
    t.definer = trigger.definer;
    triggerTexts(t, schema, session.connection.schemas.attach(schema), table, trigger);
    touches.set(trigger, t);
  }
  return t;
}

/** The triggers that a statement sets off at a table. */
export function triggersAt(
  session: ServerSession,
  schema: string,
  table: string,
  written: Map<string, unknown>,
): TriggerDefinition[] {
  const all = session.connection.schemas.file(schema).objects("trigger");
  return all.filter((one) => written.has(one.event) && sameName(one.table, table));
}

/** Whether a trigger belongs to the table or may use it. */
export function isAbout(table: string): (trigger: TriggerDefinition) => boolean {
  return (trigger) =>
    sameName(trigger.table, table) || nameKey(trigger.body.text).includes(nameKey(table));
}

/** Does something to a table that its triggers are not to notice. */
export function withoutTriggers(
  session: ServerSession,
  t: Translation,
  schema: string,
  table: TableDefinition,
  work: () => void,
  added?: TriggerDefinition,
): void {
  dropTriggers(session, schema, table.name);
  work();
  createTriggers(session, t, schema, table, (trigger) => trigger !== added);
}

/**
 * Makes the triggers of a table anew, and those of others that may write to it: they hold what its
 * columns take and what its triggers do to a new row. One that no longer fits refuses its event,
 * but the one that is just being added must fit.
 */
export function renewTriggers(
  session: ServerSession,
  t: Translation,
  schema: string,
  changed: string,
  added?: TriggerDefinition,
): void {
  for (const table of session.connection.schemas.file(schema).objects("table")) {
    const isUser = triggersOf(t, schema, table).some(isAbout(changed));
    if (isUser || sameName(table.name, changed)) {
      withoutTriggers(session, t, schema, table, () => {}, added);
    }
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

/** Whether foreign keys may change rows of the table, which no trigger is to notice. */
function followsParents({ foreignKeys }: TableDefinition, { event }: TriggerDefinition): boolean {
  return foreignKeys.some(({ onDelete, onUpdate }) =>
    event === "DELETE"
      ? onDelete === "CASCADE"
      : event === "UPDATE" &&
        [onDelete, onUpdate].some((rule) => rule.startsWith("SET") || onUpdate === "CASCADE"),
  );
}

function triggerTexts(
  t: Translation,
  schema: string,
  alias: string,
  table: TableDefinition,
  trigger: TriggerDefinition,
): string[] {
  const scope = new Scope();
  const read = new Set<string>();
  const part = t.definer ? t.around.knownPart({ schema, definition: table }, t.definer) : undefined;
  for (const name of trigger.event === "INSERT"
    ? ["NEW"]
    : trigger.event === "DELETE"
      ? ["OLD"]
      : ["NEW", "OLD"]) {
    scope.add({ name, columns: tableColumns(table, t), onlyQualified: true, read, part });
  }
  t.outer = scope;
  t.trigger = trigger;
  try {
    const body = t.around.parse(trigger.body, readProgramStatement);
    t.sourceText = trigger.body.text;
    const groups: Step[][] = [];
    const changesRow = columnsSet(body).length > 0;
    if (changesRow && (trigger.timing === "AFTER" || trigger.event === "DELETE")) {
      throw serverError("newRowFixed", `${trigger.timing} ${trigger.event}`);
    }
    if (changesRow) checkOrder(t, schema, table, trigger);
    for (const step of stepsOf(t, scope, table, body, [], changesRow)) {
      const group = groups.at(-1);
      if (group?.[0].when.join() === step.when.join()) {
        group.push(step);
      } else {
        groups.push([step]);
      }
    }
    noteRead(t, { schema, name: table.name }, read);
    return groups.map((steps, index) =>
      triggerText(t, schema, alias, table, trigger, index, steps),
    );
  } finally {
    t.outer = undefined;
    t.trigger = undefined;
  }
}

/** Refuses to set the new row by or after what the triggers do before: SQLite has it ready by then. */
function checkOrder(
  t: Translation,
  schema: string,
  table: TableDefinition,
  { event, name }: TriggerDefinition,
): void {
  const all = triggersOf(t, schema, table).filter(
    (one) => one.timing === "BEFORE" && one.event === event,
  );
  const bodies = all.slice(0, all.findIndex((one) => one.name === name) + 1).map(({ body }) => {
    const node = t.around.parse(body, readProgramStatement);
    return { node, changesRow: columnsSet(node).length > 0 };
  });
  if (!canBeginWithRow(bodies, event)) {
    throw serverError(
      "notSupported",
      "BEFORE triggers that set a column after reading it, or by what they have written",
    );
  }
}

function triggerText(
  t: Translation,
  schema: string,
  alias: string,
  table: TableDefinition,
  trigger: TriggerDefinition,
  index: number,
  steps: Step[],
): string {
  const direct = followsParents(table, trigger)
    ? [t.call("is_direct", quoteText(schema), quoteText(table.name))]
    : [];
  const when = [...direct, ...steps[0].when];
  const test = when.length > 0 ? ` WHEN ${when.join(" AND ")}` : "";
  const statements = steps.map(({ sql }) => `${sql};`).join(" ");
  return (
    `CREATE TRIGGER ${alias}.${quoteName(`${trigger.name}.${index}`)} ${trigger.timing} ${trigger.event} ` +
    `ON ${quoteName(table.name)} FOR EACH ROW${test} BEGIN ${statements} END`
  );
}

function refusal({ code, message }: { code: number | string; message: unknown }, when: string[]) {
  return { when, sql: `SELECT RAISE(ABORT, ${quoteText(`~signal:${code}:${message}`)})` };
}

/** With `changesRow` the statement that writes the row sets its columns and refuses it. */
function stepsOf(
  t: Translation,
  scope: Scope,
  table: TableDefinition,
  node: ProgramStatement,
  when: string[],
  changesRow: boolean,
): Step[] {
  const all = (body: ProgramStatement[], conditions: string[]) =>
    body.flatMap((one) => stepsOf(t, scope, table, one, conditions, changesRow));
  switch (node.kind) {
    case "block":
      return all(node.body, when);
    case "if": {
      const branches = branchesOf(t, scope, node);
      // What the row alone decides stays so until the last step.
      if (!branches.some(({ when: test }) => /SELECT|ostra_/.test(test))) {
        return branches.flatMap(({ when: test, body }) => all(body, [...when, test]));
      }
      const name = quoteText(`${t.trigger!.name}.${node.branches[0].when.start}`);
      const tests = branches.map(({ when: test }, index) => `WHEN ${test} THEN ${index}`);
      const choice = t.call("choose_branch", name, `CASE ${tests.join(" ")} END`);
      const chosen = t.call("chosen_branch", name);
      return [
        { when, sql: `SELECT ${choice}` },
        ...branches.flatMap(({ body }, index) => all(body, [...when, `${chosen} = ${index}`])),
      ];
    }
    case "signal": {
      if (changesRow) return [];
      const [code, message] = signalOf(t, scope, node).map(({ constant }) => constant);
      return [refusal({ code: String(code), message }, when)];
    }
    case "statement": {
      const target = writtenBy(node.statement);
      const isElsewhere = target?.schema && !sameName(target.schema, t.currentSchema);
      if (!target || isElsewhere || !sameName(target.name, table.name)) {
        return stepsOfStatement(t, scope, node.statement, when, changesRow);
      }
      return [refusal(serverError("usedByStatement", table.name), when)];
    }
    default:
      throw serverError("notSupported", `${node.kind.toUpperCase()} in a trigger`);
  }
}

function stepsOfStatement(
  t: Translation,
  scope: Scope,
  statement: Statement,
  when: string[],
  changesRow: boolean,
): Step[] {
  switch (statement.kind) {
    case "insert":
      return [{ when, sql: translateInsert(t, statement).sql }];
    case "update":
      return [{ when, sql: translateUpdate(t, statement).sql }];
    case "delete":
      return [{ when, sql: translateDelete(t, statement).sql }];
    case "set":
      return statement.items.flatMap((item) => {
        if (newColumn(item).length > 0) return [];
        if (changesRow && item.kind === "variable" && t.trigger!.event === "INSERT") return [];
        if (item.kind !== "variable") {
          throw serverError(
            "notSupported",
            "SET of anything but NEW columns and user variables in a trigger",
          );
        }
        const value = expression(t, scope, item.value).sql;
        return { when, sql: `SELECT ${t.call("set_variable", quoteText(item.name), value)}` };
      });
    default:
      throw serverError("notSupported", `${statement.kind.toUpperCase()} in a trigger`);
  }
}
