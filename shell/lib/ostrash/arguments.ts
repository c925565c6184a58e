/**
 * The named arguments of a command, read with a clear error for each that is missing or wrong. The compiler allows
 * no names but those of the command.
 */
export class CommandArguments<in Name extends string = string> {
  constructor(private readonly values: Record<string, unknown>) {}

  has(name: Name): boolean {
    return this.values[name] !== undefined && this.values[name] !== null;
  }

  any(name: Name): unknown {
    return this.values[name];
  }

  text(name: Name): string {
    return this.read(name, "a text", (value) => typeof value === "string");
  }

  number(name: Name): number {
    return this.read(name, "a whole number", Number.isSafeInteger);
  }

  flag(name: Name): boolean {
    return this.read(name, "true or false", (value) => typeof value === "boolean");
  }

  record(name: Name): Record<string, unknown> {
    return this.read(name, "a record", isRecord);
  }

  list(name: Name): unknown[] {
    return this.read(name, "a list", Array.isArray);
  }

  optionalText(name: Name): string | undefined {
    return this.has(name) ? this.text(name) : undefined;
  }

  optionalNumber(name: Name): number | undefined {
    return this.has(name) ? this.number(name) : undefined;
  }

  optionalRecord(name: Name): Record<string, unknown> | undefined {
    return this.has(name) ? this.record(name) : undefined;
  }

  private read<Value>(name: Name, kind: string, fits: (value: unknown) => boolean): Value {
    const value = this.values[name];
    if (value === undefined || value === null)
      throw new Error(`The argument "${name}" is missing.`);
    if (!fits(value)) throw new Error(`The argument "${name}" must be ${kind}.`);
    return value as Value;
  }
}

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}
