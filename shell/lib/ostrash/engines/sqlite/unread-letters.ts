import { isUtf8 } from "node:buffer";
import type { ColumnDefinition, Database, Statement } from "better-sqlite3";

/** What stands for letters that are not in UTF-8. */
const sign = "\uFFFD";

/**
 * SQLite keeps texts of any encoding as they are, but not all their letters arrive here. A text that is
 * written back would lose them, so it is refused.
 */
export class UnreadLetters {
  /** The columns from which texts with the sign came. */
  private readonly sources = new Map<string, ColumnDefinition>();

  constructor(private readonly database: Database) {
    const isReadable = (text: unknown) => (isUtf8(text as Uint8Array) ? 1n : 0n);
    database.function("is_utf8", { deterministic: true, directOnly: true }, isReadable);
  }

  look(row: readonly unknown[], statement: Statement): void {
    for (let index = 0; index < row.length; index++) {
      const value = row[index];
      if (typeof value !== "string" || !value.includes(sign)) continue;
      const source = statement.columns()[index];
      if (source.table) this.sources.set(placeOf(source).join(), source);
    }
  }

  /** Throws when a change holds the sign, and texts that it came from are in another encoding. */
  check(statement: Statement, params: readonly unknown[]): void {
    if (this.sources.size === 0 || statement.readonly) return;
    const holdsSign = (value: unknown) => typeof value === "string" && value.includes(sign);
    if (![statement.source, ...params].some(holdsSign)) return;
    for (const [key, source] of this.sources) {
      if (this.hasOtherTexts(source)) {
        throw new Error(
          `"${source.column}" has texts that are not in UTF-8. Letters of them were read as "${sign}" and would be lost if that were written.`,
        );
      }
      this.sources.delete(key);
    }
  }

  private hasOtherTexts(source: ColumnDefinition): boolean {
    const [schema, table, column] = placeOf(source);
    // In a file of another encoding, SQLite itself sees to it.
    const others = `select 1 from ${schema}.${table}
      where (select encoding from pragma_encoding) = 'UTF-8'
        and typeof(${column}) = 'text' and not is_utf8(cast(${column} as blob)) limit 1`;
    try {
      return this.database.prepare(others).get() !== undefined;
    } catch {
      // The table has gone.
      return false;
    }
  }
}

const placeOf = ({ column, database, table }: ColumnDefinition) =>
  [database, table, column].map((name) => `"${String(name).replaceAll('"', '""')}"`);
