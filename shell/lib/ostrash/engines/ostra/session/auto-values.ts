import type { Value } from "../reading/syntax";
import { quoteName, type Translation } from "../translating/translation";
import type { Connection } from "./connection";

/** Numbers of columns that count on without being the row's number in its file. */
export class AutoValues {
  private counters: { next: bigint; first?: bigint }[] = [];

  /** Gets ready for a statement. */
  start(t: Translation, connection: Connection): void {
    this.counters = t.autoCounters.map(({ table, column }) => {
      const [largest] = connection.values(`SELECT max(${quoteName(column)}) FROM ${table}`);
      return { next: BigInt((largest as number) ?? 0) + 1n };
    });
  }

  /** The first number that the last statement gave out, if it gave out any. */
  get first(): bigint | undefined {
    return this.counters[0]?.first;
  }

  /** The given value, or the next number in place of NULL. */
  next(counter: number, value: Value): bigint {
    const state = this.counters[counter];
    const used = value === null ? state.next : BigInt(value as number);
    if (value === null) {
      state.first ??= used;
    }
    state.next = used >= state.next ? used + 1n : state.next;
    return used;
  }
}
