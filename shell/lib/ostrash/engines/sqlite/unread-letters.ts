import { isUtf8 } from "node:buffer";
import type { Database, Statement } from "better-sqlite3";

/** What stands for letters that are not in UTF-8. */
const sign = "\uFFFD";

const holdsSign = (value: unknown) => typeof value === "string" && value.includes(sign);

/** A statement with what was given to it, and that as the library takes it. */
export interface Run {
  statement: Statement;
  params: readonly unknown[];
  values: readonly unknown[];
}

const textsOf = ({ params, statement }: Run) => [statement.source, ...params];

/**
 * SQLite keeps texts of any encoding as they are, but not all their letters arrive here. A text that is
 * written back would lose them, so it is refused.
 */
export class UnreadLetters {
  /**
   * By what was run: the positions of columns where the sign came. Whether it stands in the texts
   * themselves is looked up before anything changes.
   */
  private readonly doubtful = new Map<string, { run: Run; columns: ReadonlySet<number> }>();
  /** The same, with the name of a column that has texts in another encoding. */
  private readonly unread = new Map<string, string>();

  constructor(private readonly database: Database) {
    const isReadable = (text: unknown) => (isUtf8(text as Uint8Array) ? 1n : 0n);
    database.function("is_utf8", { deterministic: true, directOnly: true }, isReadable);
  }

  /** Sees the rows of a result, and in the end what they leave behind. */
  reader(run: Run) {
    const columns = new Set<number>();
    return {
      look: (row: readonly unknown[]) => {
        for (let index = 0; index < row.length; index++) {
          if (holdsSign(row[index])) columns.add(index);
        }
      },
      end: () => {
        const key = textsOf(run).join("\0");
        this.doubtful.delete(key);
        this.unread.delete(key);
        // What a change returns may be what it was given.
        const isGiven = !run.statement.readonly && textsOf(run).some(holdsSign);
        if (columns.size > 0 && !isGiven) this.doubtful.set(key, { run, columns });
      },
    };
  }

  /** Throws when a change holds the sign, and texts that were read before are in another encoding. */
  check(run: Run): void {
    if (run.statement.readonly) return;
    for (const [key, reading] of this.doubtful) {
      const column = this.unreadColumn(reading.run, reading.columns);
      if (column !== undefined) this.unread.set(key, column);
    }
    this.doubtful.clear();
    const [column] = this.unread.values();
    if (column === undefined || !textsOf(run).some(holdsSign)) return;
    throw new Error(
      `"${column}" has texts that are not in UTF-8. Letters of them were read as "${sign}" and would be lost if that were written.`,
    );
  }

  /** What cannot be read once more is taken for unread. */
  private unreadColumn({ statement, values }: Run, columns: Iterable<number>): string | undefined {
    const { database } = this;
    // In a file of another encoding, SQLite itself sees to it.
    if (database.pragma("encoding", { simple: true }) !== "UTF-8") return undefined;
    const names = statement.columns().map(({ name }) => name);
    const list = names.map((_, index) => `c${index}`).join();
    const source = statement.source.replace(/[\s;]+$/, "");
    for (const index of columns) {
      const others = `with result(${list}) as (${source}\n) select 1 from result
        where typeof(c${index}) = 'text' and not is_utf8(cast(c${index} as blob)) limit 1`;
      try {
        if (!database.prepare(others).get(...values)) continue;
      } catch {}
      return names[index];
    }
    return undefined;
  }
}
