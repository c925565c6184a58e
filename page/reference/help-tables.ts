import { functionRecord } from "./function-record";
import { variableRecord } from "./variable-record";

/** A variable or a built-in function of the server. */
export class HelpEntry {
  readonly name: string;

  constructor(
    private readonly line: string,
    readonly isVariable: boolean,
  ) {
    // Some names have hyphens in the documentation, which no statement can hold.
    this.name = line.slice(0, line.search(/\t|$/)).replaceAll("-", "_");
  }

  /** Texts in Markdown, made each time: few of the many entries are ever shown. */
  get description(): string[] {
    return this.isVariable ? variableRecord(this.line) : functionRecord(this.line);
  }
}

/** What is known of the server's variables and built-in functions. */
export class HelpTables {
  readonly variables: HelpEntry[];
  readonly functions: HelpEntry[];
  private readonly variablesByName: Map<string, HelpEntry>;
  private readonly functionsByName: Map<string, HelpEntry>;

  constructor(variables: string, functions: string) {
    this.variables = variables.split("\n").map((line) => new HelpEntry(line, true));
    this.functions = functions.split("\n").map((line) => new HelpEntry(line, false));
    this.variablesByName = byName(this.variables);
    this.functionsByName = byName(this.functions);
  }

  /**
   * Finds an entry, whatever the case of its name. A few names stand for both a variable and a
   * function: only behind "@@" is the variable meant.
   */
  find(name: string, isBehindAtSigns: boolean): HelpEntry | undefined {
    const key = name.toLowerCase();
    const variable = this.variablesByName.get(key);
    return isBehindAtSigns ? variable : (this.functionsByName.get(key) ?? variable);
  }
}

/** Of two names that differ only in case the first counts: a setting, before what the server counts. */
function byName(entries: readonly HelpEntry[]): Map<string, HelpEntry> {
  return new Map(entries.toReversed().map((entry) => [entry.name.toLowerCase(), entry]));
}

let tables: Promise<HelpTables> | undefined;

/** The tables, loaded when they are first asked for. After a failure the next call tries again. */
export function loadHelpTables(): Promise<HelpTables> {
  tables ??= load().catch((error) => {
    tables = undefined;
    throw error;
  });
  return tables;
}

async function load(): Promise<HelpTables> {
  const [variables, functions] = await Promise.all([
    import("./ostra-variables"),
    import("./ostra-functions"),
  ]);
  return new HelpTables(variables.default, functions.default);
}
