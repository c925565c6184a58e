import type { ShellInterfaceSqlEditor } from "../../messaging";
import type { JdvColumnEntry } from "../../messaging/shell/duality-views";
import { type TableName, writtenTable } from "./records";

export type FactsBackend = Pick<
  ShellInterfaceSqlEditor,
  "getJdvTableColumnsWithReferences" | "getSchemaObjectNames" | "getTableObjectNames"
>;

/** What is known of the server's tables. Each is asked for once; a failure is forgotten. */
export class TableFacts {
  private readonly known = new Map<string, Promise<unknown>>();

  constructor(
    private readonly backend: FactsBackend,
    private readonly schemasWithTables: Readonly<Record<string, readonly string[]>>,
  ) {}

  /** In the order of the table. */
  columnsOf({ schema, table }: TableName): Promise<JdvColumnEntry[]> {
    return this.once(["columns", schema, table], async () => {
      const entries = await this.backend.getJdvTableColumnsWithReferences(schema, table);
      return entries.sort((one, other) => one.position - other.position);
    });
  }

  /** Why a table cannot be part of a duality view, if it cannot. */
  async problemOf({ schema, table }: TableName): Promise<string | undefined> {
    const tables = this.schemasWithTables[schema];
    const isTable = tables?.includes(table) ?? false;
    const views = await this.once<string[]>(["views", schema], async () =>
      tables ? this.backend.getSchemaObjectNames(schema, "View") : [],
    );
    const isView = views.includes(table);
    const keyColumns =
      isTable && !isView
        ? await this.once(["key", schema, table], () =>
            this.backend.getTableObjectNames(schema, table, "Primary Key"),
          )
        : [];
    return tableProblem({ isTable, isView, keyLength: keyColumns.length });
  }

  /** Asks ahead, for tables that will be needed one after the other. */
  prepare(tables: readonly TableName[]): void {
    for (const table of tables) {
      // Whoever needs the answer hears of a failure.
      void Promise.all([this.problemOf(table), this.columnsOf(table)]).catch(() => {});
    }
  }

  private once<Fact>(name: string[], read: () => Promise<Fact>): Promise<Fact> {
    const key = JSON.stringify(name);
    const known = this.known.get(key) as Promise<Fact> | undefined;
    if (known) return known;
    const fact = read();
    this.known.set(key, fact);
    fact.catch(() => this.known.delete(key));
    return fact;
  }
}

interface TableTraits {
  isTable: boolean;
  isView: boolean;
  keyLength: number;
}

function tableProblem({ isTable, isView, keyLength }: TableTraits): string | undefined {
  if (isView) return "Using views are not permitted in JSON Duality views.";
  if (!isTable) return "Table does not exist.";
  if (keyLength === 0) return "Table has no primary key.";
  return keyLength > 1 ? "Table has composite primary key." : undefined;
}

export const tableRefusal = (table: TableName, reason: string) => ({
  invalid: true,
  message: reason,
  additionalMessage: `Table ${writtenTable(table)} is not valid: `,
});
