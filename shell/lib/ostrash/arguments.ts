/** The named arguments of a command, read with a clear error for each that is missing or wrong. */
export class CommandArguments {
  constructor(private readonly values: Record<string, unknown>) {}

  has(name: string): boolean {
    return this.values[name] !== undefined && this.values[name] !== null;
  }

  any(name: string): unknown {
    return this.values[name];
  }

  text(name: string): string {
    return this.read(name, "a text", (value) => typeof value === "string");
  }

  number(name: string): number {
    return this.read(name, "a whole number", Number.isSafeInteger);
  }

  flag(name: string): boolean {
    return this.read(name, "true or false", (value) => typeof value === "boolean");
  }

  record(name: string): Record<string, unknown> {
    return this.read(name, "a record", isRecord);
  }

  list(name: string): unknown[] {
    return this.read(name, "a list", Array.isArray);
  }

  optionalText(name: string): string | undefined {
    return this.has(name) ? this.text(name) : undefined;
  }

  optionalNumber(name: string): number | undefined {
    return this.has(name) ? this.number(name) : undefined;
  }

  optionalRecord(name: string): Record<string, unknown> | undefined {
    return this.has(name) ? this.record(name) : undefined;
  }

  private read<Value>(name: string, kind: string, fits: (value: unknown) => boolean): Value {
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
