import type { Database } from "better-sqlite3";
import { remembered } from "../../remembered";

/** What SQLite's own shell adds to SQL, so that scripts written there run here. */
export function addFunctions(database: Database): void {
  const compiled = remembered((pattern: unknown) => new RegExp(String(pattern), "u"));
  database.function("regexp", { deterministic: true }, (pattern, text) => {
    if (pattern === null || text === null) return null;
    return compiled(pattern).test(String(text)) ? 1n : 0n;
  });

  database.table("generate_series", {
    columns: ["value"],
    parameters: ["start", "stop", "step"],
    safeIntegers: true,
    *rows(start: unknown = 0n, stop: unknown = 4294967295n, step: unknown = 1n) {
      if (start === null || stop === null || step === null) return;
      const by = whole(step) || 1n;
      const end = whole(stop);
      for (let value = whole(start); by > 0n ? value <= end : value >= end; value += by) {
        yield [value];
      }
    },
  });
}

const whole = (value: unknown) =>
  typeof value === "bigint" ? value : BigInt(Math.trunc(Number(value)));
