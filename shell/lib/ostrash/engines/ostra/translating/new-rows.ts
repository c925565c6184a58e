import { serverError } from "../errors";
import { type ProgramStatement, readProgramStatement } from "../reading/programs";
import type { SetItem } from "../reading/statement";
import type { Expression, ObjectName, Value } from "../reading/syntax";
import type { ColumnType } from "../types/column-type";
import type { ColumnDefinition, TableDefinition, TriggerDefinition } from "../types/definitions";
import { stored } from "./column-values";
import { condition, expression } from "./expressions";
import { tableColumns } from "./queries";
import { columnSql, Scope, type Source, sameName } from "./scope";
import {
  type FoundTable,
  isRandom,
  leavesVariable,
  type Piece,
  quoteName,
  type Translation,
  writeValue,
} from "./translation";

type Table = Extract<FoundTable, { kind: "table" }>;
type NewValue = (column: { name: string; type?: ColumnType }) => Piece;

/** The triggers of a table that change new rows before they are written. */
export interface RowTriggers {
  /** The table for those who write: columns that a trigger fills may arrive empty. */
  definition: TableDefinition;
  /**
   * Takes rows to be inserted, written as a query, through the triggers. What these read can be what
   * the rows before have left.
   */
  insert(columns: ColumnDefinition[], rows: string): { sql: string; readsOthers: boolean };
  /** Answers the values of the columns that the triggers set in an UPDATE, by name. */
  update(value: NewValue, old: Source): Map<string, Piece>;
}

/**
 * SQLite's triggers cannot change the row that is being written. What BEFORE triggers do to it
 * therefore becomes a part of the statement that writes it.
 */
export function rowTriggers(
  t: Translation,
  table: Table,
  event: TriggerDefinition["event"],
): RowTriggers | undefined {
  // A temporary table hides the one that the triggers belong to.
  const all = table.sql.startsWith("temp.") ? [] : triggersOf(t, table.schema, table.definition);
  const triggers = all
    .filter((trigger) => trigger.timing === "BEFORE" && trigger.event === event)
    .map((trigger) => ({ trigger, body: t.around.parse(trigger.body, readProgramStatement) }))
    .filter(({ body }) => columnsSet(body).length > 0);
  if (triggers.length === 0) return undefined;
  const filled = triggers.flatMap(({ body }) => columnsSet(body));
  const columns = table.definition.columns.map((column) =>
    filled.some(({ name }) => sameName(name, column.name)) ? { ...column, nullable: true } : column,
  );
  const pass = (row: NewRow) => {
    for (const { trigger, body } of triggers) {
      const pass = () => {
        row.pass(body);
        row.noteRead(table.schema);
      };
      t.inside(table.schema, trigger.body.text, pass, trigger.definer);
    }
    return row.changes();
  };
  return {
    definition: { ...table.definition, columns },
    insert(columns, rows) {
      const steps = new InsertSteps(columns, rows);
      pass(new NewRow(t, table.definition, steps.value, undefined, steps));
      return { sql: steps.query, readsOthers: steps.readsOthers };
    },
    update: (value, old) => pass(new NewRow(t, table.definition, value, old)),
  };
}

/** Works out each SET in a table of its own, so that no value is worked out twice. */
class InsertSteps {
  private readonly names: string[];
  private readonly tables: string[];
  readsOthers = false;
  /** Whether conditions were true when an IF came to them. */
  private readonly tests: string[] = [];

  constructor(columns: ColumnDefinition[], rows: string) {
    this.names = columns.map((column) => quoteName(column.name));
    this.tables = [`"~row0"(${this.names.join(", ")}) AS MATERIALIZED (${rows})`];
  }

  private get last(): string {
    return `"~row${this.tables.length - 1}"`;
  }

  readonly value: NewValue = ({ name, type }) => ({ sql: `${this.last}.${quoteName(name)}`, type });

  set(name: string, sql: string): void {
    const values = this.names.map((one) => (one === quoteName(name) ? `${sql} AS ${one}` : one));
    this.add([...values, ...this.tests]);
  }

  /** What the conditions come to now, under names that later steps know. */
  test(conditions: string[]): string[] {
    const names = conditions.map((_, index) => `"~test${this.tests.length + index}"`);
    this.add(["*", ...conditions.map((sql, index) => `${sql} AS ${names[index]}`)]);
    this.tests.push(...names);
    return names;
  }

  private add(values: string[]): void {
    this.readsOthers ||= values.some((value) => /SELECT|ostra_(set_)?variable\(/.test(value));
    const query = `SELECT ${values.join(", ")} FROM ${this.last}`;
    this.tables.push(`"~row${this.tables.length}" AS MATERIALIZED (${query})`);
  }

  get query(): string {
    const steps = `WITH ${this.tables.join(", ")} SELECT * FROM ${this.last}`;
    return `SELECT ${this.names.join(", ")} FROM (${steps}) WHERE true`;
  }
}

/** Files from earlier versions tell no more than the second in which a trigger was made. */
export const byAge = (one: TriggerDefinition, other: TriggerDefinition) =>
  (one.number ?? 0) - (other.number ?? 0) || one.createdAt.localeCompare(other.createdAt);

/** A table's triggers, the oldest first. */
export function triggersOf(
  t: Translation,
  schema: string,
  table: TableDefinition,
): TriggerDefinition[] {
  return t
    .triggersIn(schema)
    .filter((trigger) => sameName(trigger.table, table.name))
    .sort(byAge);
}

/** A row on its way through the triggers: each statement sees what those before it have set. */
class NewRow {
  private readonly scope = new Scope();
  private readonly source: Source;
  private readonly set = new Map<string, Piece>();
  private readonly read = new Set<string>();
  /** Conditions under which a trigger refuses the row. Each is true or throws. */
  private tests: string[] = [];

  constructor(
    private readonly t: Translation,
    private readonly table: TableDefinition,
    value: NewValue,
    old?: Source,
    private readonly steps?: InsertSteps,
  ) {
    const columns = tableColumns(table, t);
    const { read } = this;
    this.source = { name: "NEW", sql: '"~new row"', columns, onlyQualified: true, read };
    this.scope.sources.push(this.source);
    if (old) {
      const { columns, sql } = old;
      this.scope.sources.push({ name: "OLD", sql, columns, onlyQualified: true, read });
    }
    this.see(value);
  }

  private see(value: NewValue): void {
    for (const column of this.table.columns) {
      this.scope.changed.set(columnSql(this.source, column), value(column));
    }
  }

  pass(node: ProgramStatement, when?: string): void {
    const { t, scope } = this;
    if (node.kind === "block") {
      for (const one of node.body) {
        this.pass(one, when);
      }
    } else if (node.kind === "if") {
      const branches = branchesOf(t, scope, node);
      const tests = this.tested(
        branches.map(({ when: test }) => (when ? `${when} AND ${test}` : test)),
      );
      for (const [index, { body }] of branches.entries()) {
        for (const one of body) this.pass(one, tests[index]);
      }
    } else if (node.kind === "signal") {
      const refusal = t.call("signal", ...signalOf(t, scope, node).map(sqlOf));
      this.tests.push(`iif(${when ?? "true"}, ${refusal}, true)`);
    } else if (node.kind === "statement" && node.statement.kind === "set") {
      for (const item of node.statement.items) {
        for (const { name, value } of newColumn(item)) this.assign(name, value, when);
        // Triggers of an UPDATE leave it to SQLite, since a value can be worked out several times there.
        if (item.kind === "variable" && this.steps) {
          const { sql } = expression(t, scope, { ...item, kind: "assign", start: 0, end: 0 });
          this.tests.push(`iif(${when ?? "true"}, iif(${sql} IS NULL, true, true), true)`);
        }
      }
    }
  }

  /** The conditions as they are before anything below them changes the row. */
  private tested(conditions: string[]): string[] {
    if (!this.steps) return conditions;
    const [first, ...others] = conditions;
    const tests = this.steps.test([this.afterTests(first), ...others]);
    this.see(this.steps.value);
    return tests;
  }

  /** A value that is worked out when the row has not been refused before. */
  private afterTests(sql: string): string {
    const tested = this.tests.length > 0 ? `iif(${this.tests.join(" AND ")}, ${sql}, NULL)` : sql;
    this.tests = [];
    return tested;
  }

  /** What a trigger has read of the row is a matter of its definer, not of who writes. */
  noteRead(schema: string): void {
    noteRead(this.t, { schema, name: this.table.name }, this.read);
    this.read.clear();
  }

  changes(): Map<string, Piece> {
    if (this.tests.length > 0) {
      const [name] = this.set.keys();
      this.put(name, this.scope.changed.get(columnSql(this.source, { name }))!);
    }
    return this.set;
  }

  private assign(name: string, value: Expression, when?: string): void {
    const column = this.table.columns.find((one) => sameName(one.name, name));
    if (!column) throw serverError("unknownColumn", name, "NEW");
    const sql = stored(this.t, expression(this.t, this.scope, value), column, 1);
    // An UPDATE writes such a value out wherever it is used, and would get several.
    const repeats = (one: Piece) =>
      (isRandom(one.sql) || leavesVariable(one.sql)) && sql.includes(one.sql);
    if (!this.steps && [...this.set.values()].some(repeats)) {
      throw serverError("notSupported", "random values that a BEFORE UPDATE trigger uses twice");
    }
    const before = this.scope.changed.get(columnSql(this.source, column))!.sql;
    this.put(column.name, {
      sql: when ? `iif(${when}, ${sql}, ${before})` : sql,
      type: column.type,
    });
  }

  private put(name: string, { sql, type }: Piece): void {
    const tested = this.afterTests(sql);
    const value = { sql: `(${tested})`, type };
    this.set.set(name, value);
    if (this.steps) {
      this.steps.set(name, tested);
      this.see(this.steps.value);
    } else {
      this.scope.changed.set(columnSql(this.source, { name }), value);
    }
  }
}

/** The row itself is at hand for a trigger, but its definer may not be allowed to see all of it. */
export function noteRead(t: Translation, table: ObjectName, columns: Set<string>): void {
  if (!t.definer || columns.size === 0) return;
  const { read } = t.touch(table);
  for (const column of columns) read.add(column);
}

/** The branches of an IF, each with its whole condition. */
export function branchesOf(
  t: Translation,
  scope: Scope,
  { branches, otherwise }: Extract<ProgramStatement, { kind: "if" }>,
): { when: string; body: ProgramStatement[] }[] {
  const before: string[] = [];
  const all = branches.map(({ when, body }) => {
    const sql = condition(t, scope, when);
    const whole = [...before, `(${sql}) IS TRUE`].join(" AND ");
    before.push(`(${sql}) IS NOT TRUE`);
    return { when: whole, body };
  });
  return [...all, { when: before.join(" AND "), body: otherwise }];
}

/** The number and the text of the error that SIGNAL raises. */
export function signalOf(
  t: Translation,
  scope: Scope,
  { items }: Extract<ProgramStatement, { kind: "signal" }>,
): [code: Piece, message: Piece] {
  const value = (name: string, usual: Value): Piece => {
    const item = items.find((one) => one.name === name);
    return item ? expression(t, scope, item.value) : { sql: "", constant: usual };
  };
  return [
    value("OSTRA_ERRNO", 1644),
    value("MESSAGE_TEXT", "Unhandled user-defined exception condition"),
  ];
}

const sqlOf = ({ sql, constant }: Piece) => (constant === undefined ? sql : writeValue(constant));

/** What a trigger sets in the new row. */
export function columnsSet(node: ProgramStatement): NewColumn[] {
  switch (node.kind) {
    case "block":
      return node.body.flatMap(columnsSet);
    case "if":
      return [...node.branches.flatMap(({ body }) => body), ...node.otherwise].flatMap(columnsSet);
    case "statement":
      return node.statement.kind === "set" ? node.statement.items.flatMap(newColumn) : [];
    default:
      return [];
  }
}

interface NewColumn {
  name: string;
  value: Expression;
}

export function newColumn(item: SetItem): NewColumn[] {
  if (item.kind !== "name" || item.path.length !== 2 || !sameName(item.path[0], "new")) return [];
  if (item.value === "DEFAULT") throw serverError("notSupported", "NEW.… = DEFAULT");
  return [{ name: item.path[1], value: item.value }];
}
