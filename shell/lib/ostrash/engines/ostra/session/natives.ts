import type Database from "better-sqlite3";
import { EngineError } from "../../engine";
import { serverError } from "../errors";
import { aggregateFunctions, nativeFunctions } from "../functions";
import { convert, kindOf } from "../functions/arguments";
import type { FunctionContext } from "../functions/function-table";
import { longDigits, type Value } from "../types/column-type";
import { asText } from "../types/store";

const largest = BigInt(Number.MAX_SAFE_INTEGER);

/** Whole numbers come from SQLite as big integers; most fit into ordinary ones. */
export function fromSqlite(value: unknown): Value {
  return typeof value === "bigint" && value <= largest && value >= -largest
    ? Number(value)
    : (value as Value);
}

/** SQLite takes ordinary numbers for fractions, so whole ones go as big integers. */
export function toSqlite(value: Value | boolean | undefined): unknown {
  if (typeof value === "number") {
    return Number.isSafeInteger(value) ? BigInt(value) : Number.isFinite(value) ? value : null;
  }
  if (typeof value === "boolean") return value ? 1n : 0n;
  if (typeof value === "bigint" && value >= 2n ** 63n) return longDigits(value);
  return value instanceof Uint8Array && !Buffer.isBuffer(value)
    ? Buffer.from(value)
    : (value ?? null);
}

/** A letter for each byte. */
const bytesAsLetters = (value: Value) =>
  Buffer.from(value instanceof Uint8Array ? value : asText(value)).toString("latin1");

/** Adds the server's functions to a connection, each when it is first needed. */
export class Natives {
  private readonly ready = new Set<string>();
  /** The functions asked for since somebody last emptied the list. */
  readonly used = new Set<string>();
  private calls = 0;

  constructor(
    private readonly database: Database.Database,
    private readonly context: FunctionContext,
  ) {}

  /** Makes callable what SQL in a file needs. Texts in it can look like names of functions. */
  useKnown(names: string[]): void {
    for (const name of names) {
      if (aggregateFunctions[name] || nativeFunctions[name]?.run) this.use(name);
    }
  }

  /** Makes a function callable and answers its name in SQLite. */
  use(name: string): string {
    const key = name.toUpperCase();
    const sqlName = `ostra_${name.toLowerCase()}`;
    this.used.add(key);
    if (!this.ready.has(key)) {
      this.ready.add(key);
      if (aggregateFunctions[key]) {
        this.addAggregate(sqlName, key);
      } else {
        this.addFunction(sqlName, key);
      }
    }
    return sqlName;
  }

  private addFunction(sqlName: string, key: string): void {
    const { run, nulls, varies, takes } = nativeFunctions[key];
    if (!run) throw new Error(`${key} has no code to run.`);
    const { context } = this;
    const kinds = Array.from({ length: 100 }, (_, index) => kindOf(takes, index));
    const hasLetters = kinds.includes("letters");
    const isBytesForLetters = (value: unknown, index: number) =>
      value instanceof Uint8Array && kinds[index] === "letters";
    this.database.function(
      sqlName,
      { varargs: true, deterministic: !varies },
      (...args: unknown[]) => {
        // SQLite itself cannot be told to stop, but gives up when a function fails. The clock takes as long
        // as a short function, so not each one looks at it.
        if (this.calls++ % 16 === 0) context.checkStopped();
        const isBinary = hasLetters && args.some(isBytesForLetters);
        for (let index = 0; index < args.length; index++) {
          const kind = kinds[index];
          if (args[index] !== null) {
            const value = fromSqlite(args[index]);
            args[index] =
              isBinary && kind === "letters"
                ? bytesAsLetters(value)
                : convert[kind](value, context.zone);
          } else if (!nulls) return null;
        }
        try {
          const result = run(args, context);
          const isBytes = isBinary && typeof result === "string";
          return toSqlite(isBytes ? Buffer.from(result, "latin1") : result);
        } catch (error) {
          // Whatever JavaScript says of values that it cannot take means nothing to the user.
          throw error instanceof EngineError ? error : serverError("parameterCount", key);
        }
      },
    );
  }

  private addAggregate(sqlName: string, key: string): void {
    const { start, step, inverse, result } = aggregateFunctions[key];
    const on =
      (change: typeof step) =>
      (state: unknown, ...args: unknown[]) =>
        change(state, ...args.map(fromSqlite));
    this.database.aggregate(sqlName, {
      varargs: true,
      start,
      step: on(step),
      ...(inverse && { inverse: on(inverse) }),
      result: (state: unknown) => toSqlite(result(state)) as never,
    });
  }
}
