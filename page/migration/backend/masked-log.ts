const secretName = /password|passphrase|pass_phrase/i;

/** A copy for reading, without secrets. */
export function masked(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(masked);
  if (typeof value !== "object" || value === null) return value;
  return Object.fromEntries(
    Object.entries(value).map(([key, member]) => [
      key,
      secretName.test(key) ? "[[redacted]]" : masked(member),
    ]),
  );
}

/** Writes the window's talk with the backend to the console, for whoever asked for it. */
export class MigrationSubAppLogger {
  constructor(readonly enabled: boolean) {}

  logWithPasswordMask(...items: unknown[]): void {
    if (this.enabled) console.log(...items.map(masked));
  }
}
