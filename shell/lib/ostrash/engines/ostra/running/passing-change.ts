import type { EngineError } from "../../engine";
import { serverError } from "../errors";
import type { Value } from "../reading/syntax";
import type { ServerSession } from "../session/server-session";
import { type PassingRows, rowNumberColumn, type TranslatedChange } from "../translating/changes";
import { kept, shown } from "../translating/stamps";
import {
  type FoundTable,
  type Local,
  quoteName,
  type Translation,
} from "../translating/translation";
import { triggersOf } from "../translating/triggers";
import type { ColumnDefinition, TriggerDefinition } from "../types/definitions";
import { emptyValue } from "../types/store";
import { Program } from "./program";
import { isIgnorable } from "./row-changes";
import { checkTrigger } from "./triggers";

type Moment = `${TriggerDefinition["timing"]} ${TriggerDefinition["event"]}`;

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

/**
 * Rows that are changed one at a time: each passes the triggers of its table before the next one comes,
 * and those of REPLACE make room for others.
 */
export class PassingChange {
  private readonly columns: ColumnDefinition[];
  /** The row as it was and as it becomes. Triggers know their columns as variables. */
  private readonly old: Local[];
  private readonly fresh: Local[];
  /** The columns of a new row, with the names under which their values are bound. */
  private readonly added: { column: ColumnDefinition; local: Local; name: string }[];
  private readonly programs = new Map<Moment, Program[]>();
  private readonly passing: PassingRows;
  private readonly used: FoundTable[];
  /** The places of the column that counts, of the one that is SQLite's number, and of those that are set. */
  private readonly counted: number;
  private readonly numbered: number;
  private readonly assigned: number[];
  private readonly hasGenerated: boolean;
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
    const { candidates, passing, table } = change;
    const { columns } = table.definition;
    const placeOf = (name?: string) => columns.findIndex((column) => column.name === name);
    this.passing = passing!;
    this.used = [...t.tables.values()].map(({ table }) => table);
    this.columns = columns;
    this.counted = columns.findIndex(({ autoIncrement }) => autoIncrement);
    this.numbered = placeOf(rowNumberColumn(table.definition)?.name);
    this.assigned = passing!.update?.columns.map(placeOf) ?? [];
    this.hasGenerated = columns.some(({ generated }) => generated);
    const isLenient = this.passing.ignore;
    this.old = columns.map(({ type }) => ({ type, value: null }));
    this.fresh = columns.map(({ type }) => ({ type, value: null, isLenient }));
    this.added = columns
      .map((column, index) => ({ column, local: this.fresh[index] }))
      .filter(({ column }) => !column.generated)
      .map((one, index) => ({ ...one, name: `value${index}` }));
    const values = columns.map(({ name, type }) => shown(t, quoteName(name), type));
    this.adding = { table, candidates, sql: passing!.adding ?? "" };
    const isRow = `WHERE ${this.passing.id} = $row`;
    this.reading = `SELECT ${values.join(", ")} FROM ${table.sql} ${isRow}`;
    this.removing = { table, sql: `DELETE FROM ${table.sql} ${isRow}` };
    this.readTriggers();
  }

  private readTriggers(): void {
    const { change, columns, passing, session, t } = this;
    const { definition, schema } = change.table;
    const triggers = triggersOf(
      t,
      change.table,
      passing.event,
      ...(passing.update ? ["UPDATE" as const] : []),
      ...(passing.replace ? ["DELETE" as const] : []),
    );
    if (triggers.length === 0) return;
    const rows = { new: this.fresh, old: this.old };
    const locals = new Map(
      Object.entries(rows).flatMap(([row, all]) =>
        all.map((local, index) => [`${row}.${columns[index].name.toLowerCase()}`, local]),
      ),
    );
    for (const trigger of triggers) {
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
    for (const row of this.session.connection.rows(this.change.sql, this.t.bindings)) {
      if (event === "INSERT") this.add(row);
      else if (event === "UPDATE") this.update(row[0]);
      else this.remove(row[0]);
    }
    return this.rowsAffected;
  }

  private add(given: Value[]): void {
    const { counted, fresh, session } = this;
    const { autoValues, changeNotes } = session;
    for (const local of fresh) local.value = null;
    this.added.forEach(({ local }, index) => {
      local.value = given[index];
    });
    const number: Local | undefined = fresh[counted];
    const isOpen = number?.value === null;
    // A number that is still to be given looks like 0.
    if (isOpen) number.value = 0;
    this.fire("BEFORE INSERT");
    const isZero = number?.value === 0 && (isOpen || !this.t.around.zeroIsNumber);
    const asksForNumber = isZero || number?.value === null;
    if (number) number.value = autoValues!.next(asksForNumber ? null : number.value);
    const bindings: Record<string, Value> = {};
    for (const { column, local, name } of this.added) bindings[name] = this.filled(column, local);
    for (;;) {
      changeNotes.met = null;
      const result = this.write(this.adding, bindings);
      if (!result) return;
      if (result.changes > 0) {
        this.rowsAffected++;
        if (asksForNumber) autoValues!.noteKept(number!.value);
        this.fireAfter("AFTER INSERT", result.lastInsertRowid);
        return;
      }
      const { met } = changeNotes;
      if (!this.passing.replace) {
        this.update(met, bindings);
        return;
      }
      if (!this.remove(met)) return;
    }
  }

  /** With the values of a new row, if that was met by the one that is there. */
  private update(id: Value, added?: Record<string, Value>): void {
    const { columns, fresh, old } = this;
    const { sql, times } = this.passing.update!;
    const bindings = { ...this.t.bindings, ...added, row: id };
    const [found] = this.session.connection.rows(sql, bindings);
    if (!found) return;
    for (const [index, local] of old.entries()) {
      local.value = found[index];
      fresh[index].value = found[index];
    }
    const set = (places: number[], from = 0) => {
      for (const [index, place] of places.entries()) {
        fresh[place].value = found[columns.length + from + index];
      }
    };
    const isDifferent = ({ generated }: ColumnDefinition, index: number) =>
      !generated && !isSame(fresh[index].value, old[index].value);
    const end = this.assigned.length - times.length;
    set(this.assigned.slice(0, end));
    const isChanged = columns.some(isDifferent);
    const setTimes = () => set(this.assigned.slice(end), end);
    if (isChanged) setTimes();
    this.fire("BEFORE UPDATE");
    if (!isChanged && columns.some(isDifferent)) setTimes();
    const changed = columns.filter(isDifferent);
    if (changed.length > 0) {
      if (!this.store(changed, id)) return;
      this.rowsAffected += added ? 2 : 1;
    }
    if (added) {
      this.session.changeNotes.noteUpdated(old[this.counted]?.value ?? null, changed.length > 0);
    }
    this.fireAfter("AFTER UPDATE", fresh[this.numbered]?.value ?? id);
  }

  /** Writes the columns that have changed; answers nothing if the row is left out. */
  private store(changed: ColumnDefinition[], id: Value) {
    const names = changed.map(({ name }) => name);
    const key = JSON.stringify(names);
    let storing = this.storing.get(key);
    if (!storing) {
      const { table } = this.change;
      const values = changed.map(({ type }, index) => kept(this.t, `$value${index}`, type));
      const sets = names.map((name, index) => `${quoteName(name)} = ${values[index]}`).join(", ");
      storing = {
        table,
        sql: `UPDATE ${table.sql} SET ${sets} WHERE ${this.passing.id} = $row`,
        candidates: { columns: names, sql: `SELECT ${values.join(", ")}` },
      };
      this.storing.set(key, storing);
    }
    const bindings: Record<string, Value> = { row: id };
    for (const [index, column] of changed.entries()) {
      bindings[`value${index}`] = this.filled(column, this.fresh[this.columns.indexOf(column)]);
    }
    return this.write(storing, bindings);
  }

  private remove(id: Value): boolean {
    const isSeen = this.programs.has("BEFORE DELETE") || this.programs.has("AFTER DELETE");
    if (isSeen && !this.read(this.old, id)) return false;
    this.fire("BEFORE DELETE");
    const result = this.write(this.removing, { row: id });
    if (!result) return false;
    this.rowsAffected += result.changes;
    this.fire("AFTER DELETE");
    return result.changes > 0;
  }

  /** Gives a column that cannot do without a value the one that IGNORE asks for. */
  private filled({ name, nullable, type }: ColumnDefinition, local: Local): Value {
    if (local.value === null && !nullable) {
      const failure = serverError("columnNotNull", name);
      if (!this.passing.ignore) throw failure;
      this.session.warnings.add(failure.message, failure.code);
      local.value = emptyValue(type);
    }
    return local.value;
  }

  /** Fills a row with what is in the file; answers whether there is such a row. */
  private read(row: Local[], id: Value): boolean {
    const [found] = this.session.connection.rows(this.reading, { row: id });
    if (!found) return false;
    for (const [index, value] of found.entries()) row[index].value = value;
    return true;
  }

  /** Answers nothing for a row that is left out. */
  private write(change: TranslatedChange, bindings: Record<string, Value>) {
    const { connection, warnings } = this.session;
    try {
      return connection.change(change, bindings);
    } catch (error) {
      if (!this.passing.ignore || !isIgnorable(error)) throw error;
      const { code, message } = error as EngineError;
      warnings.add(message, code);
      return undefined;
    }
  }

  /** Only the file knows the columns that it works out itself. */
  private fireAfter(moment: Moment, id: Value): void {
    if (!this.programs.has(moment)) return;
    if (this.hasGenerated) this.read(this.fresh, id);
    this.fire(moment);
  }

  private fire(moment: Moment): void {
    for (const program of this.programs.get(moment) ?? []) {
      this.session.aside(this.used, () => program.run());
    }
  }
}
