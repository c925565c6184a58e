import type { EngineError } from "../../engine";
import { serverError } from "../errors";
import { kept, shown } from "../pieces/stamps";
import { type FoundTable, type Local, quoteName, type Translation } from "../pieces/translation";
import type { ServerSession } from "../session/server-session";
import { type PassingRows, rowNumberColumn, type TranslatedChange } from "../translating/changes";
import { triggersOf } from "../translating/triggers";
import type { Value } from "../types/column-type";
import type { ColumnDefinition, TriggerDefinition } from "../types/definitions";
import { emptyValue } from "../types/store";
import { Program } from "./program";
import { isIgnorable } from "./row-changes";
import { checkTrigger } from "./triggers";

type Moment = `${TriggerDefinition["timing"]} ${TriggerDefinition["event"]}`;

const { code: noData } = serverError("noData");

const noAnswer = {
  columns() {
    throw serverError("answerInTrigger");
  },
  row() {},
  end() {},
};

/** A column of the row that is on its way: what it held, and what it gets. Triggers know both as variables. */
interface Field {
  column: ColumnDefinition;
  /** What SQL calls its new value. */
  bound: string;
  old: Local;
  fresh: Local;
}

const isChanged = ({ fresh: { value }, old }: Field) =>
  value !== old.value &&
  !(
    value instanceof Uint8Array &&
    old.value instanceof Uint8Array &&
    Buffer.compare(value, old.value) === 0
  );

/**
 * Rows that are changed one at a time: each passes the triggers of its table before the next one comes,
 * and those of REPLACE make room for others.
 */
export class PassingChange {
  private readonly passing: PassingRows;
  private readonly fields: Field[];
  /** Those that are no generated columns. */
  private readonly written: Field[];
  /** The one whose column counts, and the one that is the row's number in SQLite. */
  private readonly counted?: Field;
  private readonly numbered?: Field;
  /** What `passing.update` finds behind the row. */
  private readonly assigned: Field[];
  private readonly times: Field[];
  private readonly programs = new Map<Moment, Program[]>();
  private readonly used: FoundTable[];
  private readonly reading: string;
  private readonly adding: TranslatedChange;
  private readonly removing: TranslatedChange;
  /** By the columns that change. */
  private readonly storing = new Map<string, TranslatedChange>();
  private rowsAffected = 0;

  constructor(
    private readonly session: ServerSession,
    private readonly change: TranslatedChange,
    private readonly t: Translation,
  ) {
    const { candidates, table } = change;
    const { columns } = table.definition;
    const { adding, id, ignore, update } = change.passing!;
    this.passing = change.passing!;
    const written = columns.filter(({ generated }) => !generated);
    this.fields = columns.map((column) => ({
      column,
      bound: `value${written.indexOf(column)}`,
      old: { type: column.type, value: null },
      fresh: { type: column.type, value: null, isLenient: ignore },
    }));
    this.written = this.fields.filter(({ column }) => !column.generated);
    const number = rowNumberColumn(table.definition);
    const fieldOf = (name: string) => this.fields.find(({ column }) => column.name === name)!;
    this.counted = this.fields.find(({ column }) => column.autoIncrement);
    this.numbered = number && fieldOf(number.name);
    this.assigned = update?.columns.map(fieldOf) ?? [];
    this.times = update?.times.map(fieldOf) ?? [];
    this.used = [...t.tables.values()].map((touched) => touched.table);
    const values = columns.map(({ name, type }) => shown(t, quoteName(name), type));
    this.reading = `SELECT ${values.join(", ")} FROM ${table.sql} WHERE ${id} = $row`;
    this.adding = { table, event: "INSERT", candidates, sql: adding ?? "" };
    this.removing = { table, event: "DELETE", sql: `DELETE FROM ${table.sql} WHERE ${id} = $row` };
    this.readTriggers();
  }

  private readTriggers(): void {
    const { replace, update } = this.passing;
    const { event, table } = this.change;
    const { definition, schema } = table;
    const events = [event, ...(update ? ["UPDATE" as const] : [])];
    if (replace) events.push("DELETE");
    const triggers = triggersOf(this.t, table, ...events);
    if (triggers.length === 0) return;
    const locals = new Map<string, Local>();
    for (const { column, fresh, old } of this.fields) {
      locals.set(`new.${column.name.toLowerCase()}`, fresh);
      locals.set(`old.${column.name.toLowerCase()}`, old);
    }
    for (const trigger of triggers) {
      // Its columns may have gone since it was made.
      checkTrigger(this.session, definition, trigger);
      const { body, definer, timing } = trigger;
      const program = new Program(this.session, schema, body, noAnswer, definer, locals);
      const moment: Moment = `${timing} ${trigger.event}`;
      this.programs.set(moment, [...(this.programs.get(moment) ?? []), program]);
    }
  }

  /** Answers how many rows were changed. */
  run(): number {
    const { event } = this.change;
    for (const row of this.session.connection.rows(this.change.sql, this.t.bindings)) {
      if (event === "INSERT") this.add(row);
      else if (event === "UPDATE") this.update(row[0]);
      else this.remove(row[0]);
    }
    return this.rowsAffected;
  }

  private add(given: Value[]): void {
    const { autoValues, changeNotes } = this.session;
    for (const { fresh } of this.fields) fresh.value = null;
    fill(this.written, given);
    const number = this.counted?.fresh;
    const isOpen = number?.value === null;
    // A number that is still to be given looks like 0.
    if (isOpen) number.value = 0;
    this.fire("BEFORE INSERT");
    const isZero = number?.value === 0 && (isOpen || !this.t.around.zeroIsNumber);
    const asksForNumber = isZero || number?.value === null;
    if (number) number.value = autoValues!.next(asksForNumber ? null : number.value);
    const bindings = this.bindingsOf(this.written);
    for (;;) {
      changeNotes.met = null;
      const result = this.write(this.adding, bindings);
      if (!result) {
        autoValues?.leaveRow();
        return;
      }
      if (result.changes > 0) {
        this.rowsAffected++;
        this.fireAfter("AFTER INSERT", result.lastInsertRowid);
        return;
      }
      const { met } = changeNotes;
      if (!this.passing.replace) {
        autoValues?.leaveRow();
        this.update(met, bindings);
        return;
      }
      if (!this.remove(met)) return;
    }
  }

  /** With the values of a new row, if that was met by the one that is there. */
  private update(id: Value, added?: Record<string, Value>): void {
    const { assigned, counted, fields, times, written } = this;
    const bindings = { ...this.t.bindings, ...added, row: id };
    const [found] = this.session.connection.rows(this.passing.update!.sql, bindings);
    if (!found) return;
    fields.forEach(({ fresh, old }, index) => {
      old.value = found[index];
      fresh.value = found[index];
    });
    fill(assigned, found, fields.length);
    const setTimes = () => fill(times, found, fields.length + assigned.length);
    const isAssigned = written.some(isChanged);
    if (isAssigned) setTimes();
    this.fire("BEFORE UPDATE");
    if (!isAssigned && written.some(isChanged)) setTimes();
    const changed = written.filter(isChanged);
    if (changed.length > 0) {
      if (!this.store(changed, id)) return;
      this.rowsAffected += added ? 2 : 1;
    }
    if (added && changed.length > 0) {
      this.session.changeNotes.noteUpdated(counted?.old.value ?? null);
      this.session.autoValues?.take(counted?.fresh.value ?? null);
    }
    this.fireAfter("AFTER UPDATE", this.numbered?.fresh.value ?? id);
  }

  /** Writes the columns that have changed; answers nothing if the row is left out. */
  private store(changed: Field[], id: Value) {
    const key = changed.map(({ bound }) => bound).join();
    let storing = this.storing.get(key);
    if (!storing) {
      const { table } = this.change;
      const names = changed.map(({ column }) => column.name);
      const values = changed.map(({ bound, column }) => kept(this.t, `$${bound}`, column.type));
      const sets = names.map((name, index) => `${quoteName(name)} = ${values[index]}`).join(", ");
      storing = {
        table,
        event: "UPDATE",
        sets: names,
        sql: `UPDATE ${table.sql} SET ${sets} WHERE ${this.passing.id} = $row`,
        candidates: { columns: names, sql: `SELECT ${values.join(", ")}` },
      };
      this.storing.set(key, storing);
    }
    return this.write(storing, this.bindingsOf(changed, { row: id }));
  }

  private remove(id: Value): boolean {
    if (this.programs.has("BEFORE DELETE") || this.programs.has("AFTER DELETE")) {
      const [found] = this.read(id);
      if (!found) return false;
      this.fields.forEach(({ old }, index) => {
        old.value = found[index];
      });
    }
    this.fire("BEFORE DELETE");
    const result = this.write(this.removing, { row: id });
    if (!result) return false;
    this.rowsAffected += result.changes;
    this.fire("AFTER DELETE");
    return result.changes > 0;
  }

  private bindingsOf(fields: Field[], bindings: Record<string, Value> = {}): Record<string, Value> {
    for (const { bound, column, fresh } of fields) {
      // A column that cannot do without a value gets the one that IGNORE asks for.
      if (fresh.value === null && !column.nullable) {
        const failure = serverError("columnNotNull", column.name);
        if (!this.passing.ignore) throw failure;
        this.session.warnings.tolerate(failure);
        fresh.value = emptyValue(column.type);
      }
      bindings[bound] = fresh.value;
    }
    return bindings;
  }

  /** What is in the file of a row. */
  private read(id: Value): Value[][] {
    return this.session.connection.rows(this.reading, { row: id });
  }

  /** Answers nothing for a row that is left out. */
  private write(change: TranslatedChange, bindings: Record<string, Value>) {
    const { connection, warnings } = this.session;
    try {
      return connection.change(change, bindings);
    } catch (error) {
      if (!this.passing.ignore || !isIgnorable(error)) throw error;
      warnings.tolerate(error as EngineError);
      return undefined;
    }
  }

  private fireAfter(moment: Moment, id: Value): void {
    if (!this.programs.has(moment)) return;
    // Only the file knows the columns that it works out itself.
    if (this.written.length < this.fields.length) fill(this.fields, this.read(id)[0]);
    this.fire(moment);
  }

  private fire(moment: Moment): void {
    for (const program of this.programs.get(moment) ?? []) {
      this.session.aside(this.used, () => this.withOwnWarnings(() => program.run()));
    }
  }

  /**
   * Those of the statement could leave no room for what a handler of the trigger waits for. And a handler
   * around the statement would take what the trigger has not found for the end of its own cursor.
   */
  private withOwnWarnings(work: () => void): void {
    const { warnings } = this.session;
    const { list } = warnings;
    warnings.list = [];
    try {
      work();
    } finally {
      const told = warnings.list;
      warnings.list = list;
      for (const { code, level, message } of told) {
        if (code !== noData) warnings.add(message, code, level);
      }
    }
  }
}

/** Gives fields their new values, which begin at some place among others. */
function fill(fields: Field[], values: Value[], start = 0): void {
  fields.forEach(({ fresh }, index) => {
    fresh.value = values[start + index];
  });
}
