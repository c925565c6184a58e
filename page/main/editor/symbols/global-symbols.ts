import { ostraTypeRegistry, sqliteTypeRegistry } from "../../../controls";
import { CompletionKind } from "../../../parsing/common/service-enums";

/** What a dialect knows of itself, without any connection. */
export interface GlobalSymbol {
  name: string;
  /** In Markdown. */
  description?: string;
}

type SymbolLists = Partial<Record<CompletionKind, () => Promise<GlobalSymbol[]>>>;

const charsetsOf = (registry: typeof ostraTypeRegistry) => async () =>
  Array.from(registry.characterSets, ([name, { description }]) => ({ name, description }));

const ostra: SymbolLists = {
  [CompletionKind.SystemVariable]: async () => {
    const { variables } = await loadHelp();
    return variables.map((each) => describe(`@@${each.name}`, each));
  },
  [CompletionKind.SystemFunction]: async () => {
    const { functions } = await loadHelp();
    return functions.map((each) => describe(each.name, each));
  },
  [CompletionKind.Charset]: charsetsOf(ostraTypeRegistry),
};

const sqlite: SymbolLists = {
  [CompletionKind.SystemFunction]: async () => {
    const { default: functions } = await import("../../../reference/sqlite-functions.json");
    return Object.entries(functions).map(([name, texts]) => {
      return { name, description: texts.join("\n\n") };
    });
  },
  [CompletionKind.Charset]: charsetsOf(sqliteTypeRegistry),
};

const loadHelp = async () => (await import("../../../reference/help-tables")).loadHelpTables();

/** The help texts are made when one of them is shown: there are many, and few are read. */
function describe(name: string, entry: { readonly description: string[] }): GlobalSymbol {
  return {
    name,
    get description() {
      // Of some functions it is not known what they return.
      return entry.description.join("\n\n").replace(/^returns: $/m, "");
    },
  };
}

export async function globalSymbols(
  kind: CompletionKind,
  isSqlite: boolean,
): Promise<GlobalSymbol[]> {
  return (await (isSqlite ? sqlite : ostra)[kind]?.()) ?? [];
}
