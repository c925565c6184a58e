import type { Value } from "../reading/syntax";
import type { TranslatedChange } from "../translating/changes";
import { quoteName, quoteText, type Translation } from "../translating/translation";
import { familyOf } from "../types/column-type";
import { highestOf } from "../types/store";
import type { Connection } from "./connection";

/** The last number that SQLite has given to a row of the table. */
export function lastNumber(
  connection: Connection,
  { definition, schema }: TranslatedChange["table"],
): bigint {
  const [file, name] = definition.temporary
    ? ["temp", `${schema}.${definition.name}`]
    : [connection.schemas.attach(schema), definition.name];
  const counter = `SELECT seq FROM ${file}.sqlite_sequence WHERE name = ${quoteText(name)}`;
  return BigInt((connection.values(counter)[0] as number) ?? 0);
}

/** Numbers of columns that count on without being the row's number in its file. */
export class AutoValues {
  private counters: { next: bigint; highest?: bigint; first?: bigint }[] = [];

  /** Gets ready for a statement. */
  start(t: Translation, connection: Connection): void {
    this.counters = t.autoCounters.map(({ table, column }) => {
      const [largest] = connection.values(`SELECT max(${quoteName(column.name)}) FROM ${table}`);
      const highest = familyOf(column.type) === "integer" ? highestOf(column.type) : undefined;
      return { next: BigInt((largest as number) ?? 0) + 1n, highest };
    });
  }

  /** The first number that the last statement gave out, if it gave out any. */
  get first(): bigint | undefined {
    return this.counters[0]?.first;
  }

  /** The given value, or the next number in place of NULL. */
  next(counter: number, value: Value): bigint {
    const state = this.counters[counter];
    const { highest, next } = state;
    // A counter that has come to its end gives out its last number again, which its key refuses.
    const isAtEnd = highest !== undefined && next > highest;
    const used = value !== null ? BigInt(value as number) : isAtEnd ? highest : next;
    if (value === null) {
      state.first ??= used;
    }
    state.next = used >= state.next ? used + 1n : state.next;
    return used;
  }
}
