import type { EngineError } from "../../engine";
import { serverError } from "../errors";
import { mentionsOf } from "../reading/mentions";
import { readProgramStatement } from "../reading/programs";
import type { Statement } from "../reading/statement";
import type { Value } from "../reading/syntax";
import type { ServerSession } from "../session/server-session";
import { type PassingRows, rowNumberColumn, type TranslatedChange } from "../translating/changes";
import { findNamed } from "../translating/scope";
import { kept, shown } from "../translating/stamps";
import {
  type FoundTable,
  type Local,
  quoteName,
  type Translation,
} from "../translating/translation";
import { triggersOf } from "../translating/triggers";
import type { ColumnDefinition, TableDefinition, TriggerDefinition } from "../types/definitions";
import { emptyValue } from "../types/store";
import { Program } from "./program";
import { isIgnorable } from "./row-changes";

type Moment = `${TriggerDefinition["timing"]} ${TriggerDefinition["event"]}`;

/** What functions and triggers may do, beside the steps of programs. */
export const inFunctions = new Set<Statement["kind"]>([
  "query",
  "insert",
  "update",
  "delete",
  "do",
  "set",
  "call",
  "program",
]);

/** Refuses what a trigger can never do. */
export function checkTrigger(
  session: ServerSession,
  table: TableDefinition,
  { body, event, timing }: TriggerDefinition,
): void {
  const mentions = mentionsOf(session.parse(body, readProgramStatement));
  const { seen, set } = mentions;
  for (const name of [...seen, ...set]) {
    const row = name.slice(0, "new".length);
    const column = name.slice("new.".length);
    const isThere = row === (event === "INSERT" ? "new" : "old") || event === "UPDATE";
    if (!isThere) throw serverError("noRowInTrigger", row.toUpperCase(), event);
    const found = findNamed(table.columns, column);
    if (!found) throw serverError("unknownColumn", column, row.toUpperCase());
    if (!set.has(name)) continue;
    if (row === "old") throw serverError("rowFixed", "OLD", "");
    if (timing === "AFTER") throw serverError("rowFixed", "NEW", "after ");
    if (found.generated) throw serverError("generatedColumn", found.name, table.name);
  }
  if (mentions.answers) throw serverError("answerInTrigger");
  if ([...mentions.statements].some((kind) => !inFunctions.has(kind))) {
    throw serverError("commitInTrigger");
  }
}

const noAnswer = {
  columns() {
    throw serverError("answerInTrigger");
  },
  row() {},
  end() {},
};

const isSame = (one: Value, other: Value) =>
  one === other ||
  (one instanceof Uint8Array && other instanceof Uint8Array && Buffer.compare(one, other) === 0);

/** The rows of a change on their way through the triggers of their table, one at a time. */
export class PassingChange {
  private readonly columns: ColumnDefinition[];
  private readonly places: Map<string, number>;
  /** The row as it was and as it becomes. Triggers know their columns as variables. */
  private readonly old: Local[];
  private readonly fresh: Local[];
  private readonly programs = new Map<Moment, Program[]>();
  private readonly passing: PassingRows;
  private readonly id: string;
  private readonly used: FoundTable[];
  private rowsAffected = 0;

  constructor(
    private readonly session: ServerSession,
    private readonly change: TranslatedChange,
    private readonly t: Translation,
  ) {
    const { definition, schema } = change.table;
    this.passing = change.passing!;
    this.id = this.passing.id;
    this.used = [...t.tables.values()].map(({ table }) => table);
    this.columns = definition.columns;
    this.places = new Map(this.columns.map(({ name }, index) => [name, index]));
    this.old = this.columns.map(({ type }) => ({ type, value: null }));
    this.fresh = this.columns.map(({ type }) => ({
      type,
      value: null,
      isLenient: this.passing.ignore,
    }));
    const rows = { new: this.fresh, old: this.old };
    const locals = new Map(
      Object.entries(rows).flatMap(([row, all]) =>
        all.map((local, index) => [`${row}.${this.columns[index].name.toLowerCase()}`, local]),
      ),
    );
    for (const trigger of triggersOf(t, change.table, "INSERT", "UPDATE", "DELETE")) {
      const { body, definer, event, timing } = trigger;
      // Its columns may have gone since it was made.
      checkTrigger(session, definition, trigger);
      const program = new Program(session, schema, body, noAnswer, definer, locals);
      const moment: Moment = `${timing} ${event}`;
      this.programs.set(moment, [...(this.programs.get(moment) ?? []), program]);
    }
  }

  /** Answers how many rows were changed. */
  run(): number {
    const { event } = this.passing;
    for (const row of this.rows(this.change.sql, this.t.bindings)) {
      if (event === "INSERT") this.add(row);
      else if (event === "UPDATE") this.update(row[0]);
      else this.remove(row[0]);
    }
    return this.rowsAffected;
  }

  private add(given: Value[]): void {
    const { adding, columns, replace } = this.passing;
    for (const local of this.fresh) local.value = null;
    // A number that is still to be given looks like 0.
    const isOpen = ({ autoIncrement }: ColumnDefinition, index: number) =>
      autoIncrement && given[index] === null;
    for (const [index, column] of columns.entries()) {
      this.freshOf(column).value = isOpen(column, index) ? 0 : given[index];
    }
    this.fire("BEFORE INSERT");
    const values = columns.map((column, index) => {
      const { value } = this.freshOf(column);
      if (!column.autoIncrement) return this.filled(column, value);
      const isZero = value === 0 && (isOpen(column, index) || !this.t.around.zeroIsNumber);
      return this.session.autoValues!.next(isZero ? null : value);
    });
    const bindings = Object.fromEntries(values.map((value, index) => [`value${index}`, value]));
    for (;;) {
      this.session.changeNotes.met = null;
      const result = this.write(adding!, bindings, this.change.candidates);
      if (!result) return;
      if (result.changes > 0) {
        this.rowsAffected++;
        if (this.programs.has("AFTER INSERT")) this.read(this.fresh, result.lastInsertRowid);
        this.fire("AFTER INSERT");
        return;
      }
      const { met } = this.session.changeNotes;
      if (!replace) {
        this.update(met, bindings);
        return;
      }
      // A row that others hold on to stays, and so there is no room for the new one.
      if (!this.remove(met)) return;
    }
  }

  /** With the values of a new row, if that was met by the one that is there. */
  private update(id: Value, added?: Record<string, Value>): void {
    if (!this.read(this.old, id)) return;
    const { columns, sql, times } = this.passing.update!;
    const [values] = this.rows(sql, { ...this.t.bindings, ...added, row: id });
    for (const [index, { value }] of this.old.entries()) this.fresh[index].value = value;
    const set = (names: string[]) => {
      for (const name of names) {
        const index = columns.indexOf(name);
        this.freshOf({ name }).value = values[index];
      }
    };
    const different = () =>
      this.columns.filter(
        ({ generated }, index) =>
          !generated && !isSame(this.fresh[index].value, this.old[index].value),
      );
    set(columns.slice(0, columns.length - times.length));
    const isChanged = different().length > 0;
    if (isChanged) set(times);
    this.fire("BEFORE UPDATE");
    if (!isChanged && different().length > 0) set(times);
    const changed = different();
    if (changed.length > 0) {
      if (!this.store(changed, id)) return;
      this.rowsAffected += added ? 2 : 1;
    }
    if (added) {
      const counted = this.columns.findIndex(({ autoIncrement }) => autoIncrement);
      this.session.changeNotes.noteUpdated(this.fresh[counted]?.value ?? null, changed.length > 0);
    }
    if (this.programs.has("AFTER UPDATE")) {
      const number = rowNumberColumn(this.change.table.definition);
      this.read(this.fresh, number ? this.freshOf(number).value : id);
    }
    this.fire("AFTER UPDATE");
  }

  /** Writes the columns that have changed; answers nothing if the row is left out. */
  private store(changed: ColumnDefinition[], id: Value) {
    const names = changed.map(({ name }) => name);
    const values = changed.map(({ type }, index) => kept(this.t, `$value${index}`, type));
    const bindings = Object.fromEntries(
      changed.map((column, index) => [
        `value${index}`,
        this.filled(column, this.freshOf(column).value),
      ]),
    );
    const sets = names.map((name, index) => `${quoteName(name)} = ${values[index]}`).join(", ");
    const sql = `UPDATE ${this.change.table.sql} SET ${sets} WHERE ${this.id} = $row`;
    const candidates = { columns: names, sql: `SELECT ${values.join(", ")}` };
    return this.write(sql, { ...bindings, row: id }, candidates);
  }

  private remove(id: Value): boolean {
    if (!this.read(this.old, id)) return false;
    this.fire("BEFORE DELETE");
    const sql = `DELETE FROM ${this.change.table.sql} WHERE ${this.id} = $row`;
    const result = this.write(sql, { row: id });
    if (!result) return false;
    this.rowsAffected += result.changes;
    this.fire("AFTER DELETE");
    return true;
  }

  private freshOf({ name }: Pick<ColumnDefinition, "name">): Local {
    return this.fresh[this.places.get(name)!];
  }

  /** The value, where the column can do without one. */
  private filled({ name }: ColumnDefinition, value: Value): Value {
    const { autoIncrement, nullable, type } = this.columns[this.places.get(name)!];
    if (value !== null || nullable || autoIncrement) return value;
    const failure = serverError("columnNotNull", name);
    if (!this.passing.ignore) throw failure;
    this.session.warnings.add(failure.message, failure.code);
    return emptyValue(type);
  }

  /** Fills a row with what is in the file; answers whether there is such a row. */
  private read(row: Local[], id: Value | bigint): boolean {
    const values = this.columns.map(({ name, type }) => shown(this.t, quoteName(name), type));
    const sql = `SELECT ${values.join(", ")} FROM ${this.change.table.sql} WHERE ${this.id} = $row`;
    const [found] = this.rows(sql, { row: id });
    if (!found) return false;
    for (const [index, value] of found.entries()) row[index].value = value;
    return true;
  }

  private rows(sql: string, bindings: Record<string, Value>): Value[][] {
    return this.session.connection.rows(sql, bindings);
  }

  /** Answers nothing for a row that is left out. */
  private write(
    sql: string,
    bindings: Record<string, Value>,
    candidates?: TranslatedChange["candidates"],
  ) {
    const { connection, warnings } = this.session;
    try {
      return connection.change({ table: this.change.table, sql, candidates }, bindings);
    } catch (error) {
      if (!this.passing.ignore || !isIgnorable(error)) throw error;
      const { code, message } = error as EngineError;
      warnings.add(message, code);
      return undefined;
    }
  }

  private fire(moment: Moment): void {
    for (const program of this.programs.get(moment) ?? []) {
      this.session.aside(this.used, () => program.run());
    }
  }
}
