import type { Value } from "../reading/syntax";
import type { Schemas } from "../storage/schemas";
import { nameKey, sameName } from "../translating/scope";
import type { FoundTable } from "../translating/translation";

const notUpdated = { count: 0, unchanged: 0, last: null };

/** What is noted of a statement's changes while SQLite makes them. */
export class ChangeNotes {
  /** How many rows were updated because they were there already, and the number of the last. */
  updated: { count: number; unchanged: number; last: Value } = notUpdated;
  /** How many rows an UPDATE has given another value, where all are written for the triggers. */
  changed = 0;
  /** The statement itself has said what LAST_INSERT_ID is to answer. */
  isIdChosen = false;
  private readonly direct = new Map<string, boolean>();

  constructor(private readonly schemas: Schemas) {}

  /** Gets ready for a statement that changes the tables. */
  start(tables: FoundTable[]): void {
    this.changed = 0;
    this.updated = notUpdated;
    this.isIdChosen = false;
    this.direct.clear();
    for (const { schema, definition } of tables) {
      this.direct.set(nameKey(`${schema}.${definition.name}`), true);
    }
  }

  noteUpdated(number: Value, isChanged: boolean): void {
    const { count, last, unchanged } = this.updated;
    this.updated = {
      count: count + 1,
      unchanged: unchanged + Number(!isChanged),
      last: isChanged ? number : last,
    };
  }

  /** Whether the statement or a trigger changes a table, rather than a foreign key that follows. */
  isDirect(schema: string, table: string): boolean {
    const key = nameKey(`${schema}.${table}`);
    let known = this.direct.get(key);
    if (known === undefined) {
      const triggers = this.schemas.file(schema).objects("trigger");
      known = triggers.some(
        (one) => !sameName(one.table, table) && nameKey(one.body.text).includes(nameKey(table)),
      );
      this.direct.set(key, known);
    }
    return known;
  }
}
