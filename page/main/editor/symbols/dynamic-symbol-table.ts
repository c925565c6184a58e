import type { ShellInterfaceDb } from "../../../messaging";
import { CompletionKind } from "../../../parsing/common/service-enums";

type Backend = Pick<
  ShellInterfaceDb,
  "getCatalogObjects" | "getSchemaObjectNames" | "getTableObjectNames"
>;

type Load = (backend: Backend, schema: string, table: string) => Promise<string[]>;

const ofCatalog =
  (type: string): Load =>
  (backend) =>
    backend.getCatalogObjects(type);
const ofSchema =
  (type: string, routineType?: "procedure" | "function"): Load =>
  (backend, schema) =>
    backend.getSchemaObjectNames(schema, type, routineType);
const ofTable =
  (type: string): Load =>
  (backend, schema, table) =>
    backend.getTableObjectNames(schema, table, type);

const loaders: Partial<Record<CompletionKind, Load>> = {
  [CompletionKind.Schema]: ofCatalog("Schema"),
  [CompletionKind.Engine]: ofCatalog("Engine"),
  [CompletionKind.UserVariable]: ofCatalog("User Variable"),
  [CompletionKind.User]: ofCatalog("User"),
  [CompletionKind.Charset]: ofCatalog("Character Set"),
  [CompletionKind.Collation]: ofCatalog("Collation"),
  [CompletionKind.Plugin]: ofCatalog("Plugin"),
  [CompletionKind.Table]: ofSchema("Table"),
  [CompletionKind.View]: ofSchema("View"),
  [CompletionKind.Procedure]: ofSchema("Routine", "procedure"),
  [CompletionKind.Function]: ofSchema("Routine", "function"),
  [CompletionKind.Udf]: ofSchema("Routine"),
  [CompletionKind.Library]: ofSchema("Library"),
  [CompletionKind.Trigger]: ofSchema("Trigger"),
  [CompletionKind.Event]: ofSchema("Event"),
  [CompletionKind.Tablespace]: ofSchema("Tablespace"),
  [CompletionKind.Column]: ofTable("Column"),
  [CompletionKind.Index]: ofTable("Index"),
};

/** The names of a connection's objects. Each list is asked for once, when it is first needed. */
export class DynamicSymbolTable {
  private readonly lists = new Map<string, Promise<readonly string[]>>();

  constructor(private readonly backend?: Backend) {}

  /** The names of one kind, of a whole server, a schema or a table. None when they cannot be read. */
  async namesOf(kind: CompletionKind, schema = "", table = ""): Promise<readonly string[]> {
    const load = loaders[kind];
    if (!this.backend || !load) return [];
    const key = JSON.stringify([kind, schema, table]);
    const list = this.lists.get(key) ?? load(this.backend, schema, table);
    // Any statement can bring a new variable.
    if (kind !== CompletionKind.UserVariable) this.lists.set(key, list);
    try {
      return await list;
    } catch (error) {
      // The next one who asks tries again.
      this.lists.delete(key);
      console.warn("Names for completion cannot be read:", error);
      return [];
    }
  }

  /** The name as the server has it, of what a statement may write in other letters. */
  async find(
    name: string,
    kinds: readonly CompletionKind[],
    schema?: string,
  ): Promise<string | undefined> {
    const names = (await Promise.all(kinds.map((kind) => this.namesOf(kind, schema)))).flat();
    if (names.includes(name)) return name;
    return names.find((each) => each.toLowerCase() === name.toLowerCase());
  }

  /** Objects have been created, renamed or dropped. */
  clear(): void {
    this.lists.clear();
  }
}

const tables = new WeakMap<Backend, DynamicSymbolTable>();

/** All texts that work with a connection share what is known of its names. */
export function symbolsOf(backend: Backend): DynamicSymbolTable {
  const known = tables.get(backend);
  if (known) return known;
  const table = new DynamicSymbolTable(backend);
  tables.set(backend, table);
  // Every other name is looked up through these.
  void table.namesOf(CompletionKind.Schema);
  return table;
}
