import { quoted, quotedName } from "../../../../../../protocol/quoted-names";
import { serverError } from "../errors";
import { accountId, nobody } from "../reading/accounts";
import type { Cursor } from "../reading/cursor";
import type { Expression, SettingScope, Span } from "../reading/syntax";
import { type ColumnType, longDigits, type Value } from "../types/column-type";
import { comparableValue } from "../types/decimal";
import type {
  ColumnDefinition,
  RoutineDefinition,
  StoredText,
  TableDefinition,
  TriggerDefinition,
  ViewDefinition,
} from "../types/definitions";
import { type ObjectName, sameName } from "../types/names";

/** What SQL does besides answering a value, and what that takes. Each function and statement says it of itself. */
export interface Effects {
  /** It makes a difference how often it is worked out: the next answer is another, or it leaves something behind. */
  isForOnce?: boolean;
  /** Leaves something in a user's variable. */
  setsVariable?: boolean;
  /** Runs a program of a user's, which may do the same unless it is called deterministic. */
  runsProgram?: boolean;
  /** Calls one of the server's functions or runs a query, and so takes longer than other SQL. */
  isSlow?: boolean;
  /** It warns of a value that does not fit, each time that it is worked out. */
  warns?: boolean;
  /** It names a column. What does none of all this is the same for all rows. */
  namesColumn?: boolean;
  /** It sums up rows or looks at others beside its own, and would take those of a sub-query that it stands in. */
  sumsUp?: boolean;
  /** The tables that it reads, as SQLite calls them. */
  reads?: string[];
}

export const ofRow: Effects = { namesColumn: true };

/** Whether SQL that stands in two places could be another value in each. */
export const mayDiffer = ({ effects }: Pick<Piece, "effects">): boolean =>
  effects?.isForOnce === true || effects?.runsProgram === true;

const slow: Effects = { isSlow: true };

function both(one?: Effects, other?: Effects): Effects | undefined {
  if (!one || !other || one === other) return one ?? other;
  const reads = new Set([...(one.reads ?? []), ...(other.reads ?? [])]);
  return { ...one, ...other, reads: [...reads] };
}

/** A piece of SQLite's SQL with what is known about its value. */
export interface Piece {
  sql: string;
  effects?: Effects;
  /** Absent when only NULL is known. */
  type?: ColumnType;
  /** The value itself, when it is known before the statement runs. */
  constant?: Value;
  /** A column of a table, which brings its own rules for comparing texts. */
  column?: boolean;
  /** The column from which the value comes just as it is kept there. */
  declared?: ColumnDefinition;
  /** A TIMESTAMP column as its file holds it, where the session sees another time. */
  kept?: string;
  /** The most digits of a whole number, where the type would allow more. */
  digits?: number;
  /** Digits behind the point that a quotient has, though its type shows fewer. */
  fraction?: number;
  /** Its columns are those of a row that is there, and no expressions of a sub-query. */
  isOfRow?: boolean;
}

export interface StoredTable {
  kind: "table";
  schema: string;
  sql: string;
  definition: TableDefinition;
}

export type FoundTable = StoredTable | { kind: "view"; schema: string; definition: ViewDefinition };

/** Whether only its own session knows it. */
export const isTemporary = ({ definition }: Pick<FoundTable, "definition">): boolean =>
  "temporary" in definition && definition.temporary === true;

/**
 * What an account knows of a table that is open to it in part. Others of its columns are refused, be they
 * there or not: without a name the whole table.
 */
export interface KnownPart {
  knows(column: string): boolean;
  refuse(privilege: string, column?: string): never;
}

/** What a statement does with a table, and by whose leave. */
export interface TouchedTable {
  table: FoundTable;
  /** Set for what a view or function reads in the name of the one who wrote it. */
  definer?: string;
  read: Set<string>;
  /** The columns that are changed, by the privilege that it takes. */
  written: Map<string, Set<string>>;
  /** Set where the names of its columns may be the statement's own. */
  part?: KnownPart;
}

/** A value as it was given, with what is known of its type. */
export interface GivenValue {
  value: Value;
  type?: ColumnType;
}

export interface Local {
  type: ColumnType;
  value: Value;
  /** What does not fit is made to, whatever the SQL mode says. */
  isLenient?: boolean;
}

/** A function that a user has stored. */
export interface StoredFunction {
  schema: string;
  definition: RoutineDefinition;
  /** Set when the body is a single expression, which can stand in the place of the call. */
  expression?: Expression;
  /** The name under which SQLite calls the others, with somebody's rights or the session's. */
  sql: (user?: string) => string;
}

/** What translating a statement needs to know of the session that runs it. */
export interface Surroundings {
  currentSchema: string;
  /** Finds a table and makes it readable, or throws the server's error. */
  table(name: ObjectName, currentSchema: string): FoundTable;
  /** Refuses a privilege on a table that the account has nothing to do with, be it there or not. */
  requireSeen(name: ObjectName, currentSchema: string, privilege: string, definer?: string): void;
  /** Absent where all columns are open. */
  knownPart(
    table: Pick<FoundTable, "definition" | "schema">,
    definer?: string,
  ): KnownPart | undefined;
  triggers(schema: string): TriggerDefinition[];
  /** Makes one of the server's own functions callable and answers its name in SQLite. */
  nativeFunction(name: string): string;
  storedFunction(
    name: ObjectName,
    currentSchema: string,
    user?: string,
  ): StoredFunction | undefined;
  setting(scope: SettingScope, name: string): Value;
  variable(name: string): GivenValue;
  /** Works out SQL that reads nothing; undefined where it fails. */
  valueOf(sql: string, bindings: Record<string, Value>): Value | undefined;
  /** A variable of the stored program that runs, if any. */
  local(name: string): Local | undefined;
  /** Reads a stored piece of SQL with the mode in which it was written. */
  parse<T>(text: StoredText, read: (cursor: Cursor) => T): T;
  /** The time at which the statement began, as its clock shows it. */
  now: string;
  utcNow: string;
  /** The same time as a file keeps it in a TIMESTAMP. */
  stampNow: string;
  /** The zone of that clock. */
  zone: string;
  /** The zone by whose clock the files keep TIMESTAMPs. */
  home: string;
  strict: boolean;
  /** Groups answer nothing that could differ within them. */
  onlyFullGroups: boolean;
  /** Changes refuse 0000-00-00. */
  noZeroDates: boolean;
  /** Changes refuse to divide by 0, which otherwise comes to NULL. */
  noZeroDivisors: boolean;
  /** 0 is a number like others in a column that counts. */
  zeroIsNumber: boolean;
  warn(message: string, code: number): void;
}

/** One statement on its way into SQLite's SQL. */
export class Translation {
  readonly bindings: Record<string, Value> = {};
  /** Tables that the statement touches. */
  readonly tables = new Map<string, TouchedTable>();
  /** The same tables by the names that SQLite's plans call them. */
  readonly named = new Map<string, FoundTable>();
  /** The column that gets its numbers from `AutoValues`. */
  counter?: { table: StoredTable; column: ColumnDefinition };
  /** The types of the user's variables that the statement itself sets. */
  readonly assigned = new Map<string, ColumnType>();
  /** The user's variables that are set for each row, so that the next one can find others. */
  changing: string[] = [];
  currentSchema: string;
  /** Whose rights count for what is translated now; absent for those of the session. */
  definer?: string;
  /** What has brought in text that runs with the rights of whoever comes by. */
  private hostKind?: "table" | "view";
  /** The text that the positions of the expressions refer to. */
  sourceText = "";
  /** How many views lie one within the other. */
  depth = 0;
  /** How deep the statement's own text lies: that of a view which is being made is one further down. */
  ownDepth = 0;
  /** Of a view that is being made, the schema, and what changes in its text so that its meaning stays. */
  view?: { schema: string; hasNames: boolean; edits: Map<string, Span & { text: string }> };
  /** IGNORE turns errors about values into warnings. */
  lenient = false;
  /** Whether the statement changes rows. */
  changes = false;
  /** The step of a program, which runs again with other values of the variables. */
  isKept = false;
  /** The number of the statement for which its rights and tables were last looked at. */
  preparedFor?: number;
  /** What the SQL does that is being made. */
  effects?: Effects;
  /** How many values it keeps for itself. */
  keptValues = 0;
  private readonly locals = new Map<string, string>();
  private count = 0;

  constructor(
    readonly around: Surroundings,
    readonly parameters: GivenValue[] = [],
    /** The schema whose file keeps what is translated, so that nothing may depend on this session. */
    private readonly home?: string,
  ) {
    this.currentSchema = home ?? around.currentSchema;
  }

  /** Such a change fails at a value for which a query would answer NULL. */
  get isStrictChange(): boolean {
    return this.changes && !this.lenient && this.around.strict;
  }

  get lasting(): boolean {
    return this.home !== undefined;
  }

  /** Whether this runs later on, when clocks and counters tell something else. */
  get isForLater(): boolean {
    return this.lasting || this.isKept;
  }

  /** Hands a variable of a stored program over beside the text. */
  bindLocal(name: string, { type, value }: Local): string {
    const bound = this.bind(comparableValue(value, type));
    this.locals.set(bound.slice(1), name);
    return bound;
  }

  /** The variables as they are now. */
  renewBindings(): void {
    for (const [bound, name] of this.locals) {
      const { type, value } = this.around.local(name)!;
      this.bindings[bound] = comparableValue(value, type);
    }
  }

  /** Hands a value over beside the text. */
  bind(value: Value): string {
    const name = `p${++this.count}`;
    this.bindings[name] = value;
    return `$${name}`;
  }

  /** Translates text that somebody else may have written and that has no more rights than its user. */
  hostedBy<T>(by: "table" | "view", translate: () => T): T {
    const { hostKind } = this;
    this.hostKind = by;
    try {
      return translate();
    } finally {
      this.hostKind = hostKind;
    }
  }

  /**
   * Whose rights a function called here has; absent for those of the session. It must not do or give
   * away what only its caller may, and was not asked: a view gives what it reads to its reader alone,
   * a table keeps it for others.
   */
  rightsFor({ definition, expression }: StoredFunction): string | undefined {
    if (definition.security === "DEFINER") return definition.definer;
    const isUnasked = this.hostKind === "table" || (this.hostKind === "view" && !expression);
    return isUnasked ? accountId(nobody) : this.definer;
  }

  /** Translates text from elsewhere, which sees neither the current schema nor local variables. */
  inside<T>(
    schema: string,
    text: string,
    translate: () => T,
    /** Absent where the text has no more rights than its user. */
    definer?: string,
  ): T {
    const { currentSchema, hostKind, sourceText, definer: before } = this;
    this.definer = definer ?? before;
    // Whoever has written this knows what it does.
    if (definer) this.hostKind = undefined;
    if (++this.depth > 60) throw serverError("recursionLimit", 60, "view or function");
    this.currentSchema = schema;
    this.sourceText = text;
    try {
      return translate();
    } finally {
      this.depth--;
      this.currentSchema = currentSchema;
      this.sourceText = sourceText;
      this.hostKind = hostKind;
      this.definer = before;
    }
  }

  table(name: ObjectName): FoundTable {
    return this.touch(name).table;
  }

  /** With the privilege that a statement needs, where the name may be its own. */
  touch(name: ObjectName, privilege?: string): TouchedTable {
    // It would keep for others what perhaps only its writer may read.
    if (this.hostKind === "table") throw serverError("notSupported", "defaults that read tables");
    const { definer } = this;
    const isOwn = this.depth <= this.ownDepth;
    if (privilege && isOwn) this.around.requireSeen(name, this.currentSchema, privilege, definer);
    const table = this.around.table(name, this.currentSchema);
    const key = JSON.stringify([table.schema, table.definition.name, definer]);
    const known = this.tables.get(key) ?? { table, definer, read: new Set(), written: new Map() };
    this.tables.set(key, known);
    return { ...known, table, part: isOwn ? this.around.knownPart(table, definer) : undefined };
  }

  /** Has a view that is being made say in full what a piece of its own text means now. */
  spell({ end, start }: Span, text: string): void {
    if (this.depth !== this.ownDepth) return;
    this.view?.edits.set(`${start} ${end}`, { start, end, text });
  }

  /** Names the schema of a table or function, which whoever copies the view would take for the view's own. */
  spellSchema(start: number, schema: string): void {
    if (!this.view || sameName(schema, this.view.schema)) return;
    this.spell({ start, end: start }, `${quotedName(schema)}.`);
  }

  /** Names a value whose text was its name, and says more now. */
  spellName({ end }: Span, name: string): void {
    if (this.view?.hasNames) this.spell({ start: end, end }, ` AS ${quotedName(name)}`);
  }

  /** Names the table of a column, since others may get one of that name. */
  spellTable(start: number, table: string[]): void {
    this.spell({ start, end: start }, `${quoted(...table)}.`);
  }

  /** Calls one of the functions that the server adds to SQLite. */
  call(name: string, ...args: string[]): string {
    this.note(slow);
    return `${this.around.nativeFunction(name)}(${args.join(", ")})`;
  }

  /** Says what the SQL does that is being made. */
  note(effects?: Effects): void {
    this.effects = both(this.effects, effects);
  }

  /** Makes SQL that tells what it does. Whatever it becomes a part of does the same. */
  telling<T extends { effects?: Effects }>(make: () => T): T {
    const before = this.effects;
    this.effects = undefined;
    const made = make();
    const effects = both(this.effects, made.effects);
    this.effects = both(before, effects);
    return effects === made.effects ? made : { ...made, effects };
  }
}

export function quoteName(name: string): string {
  // SQLite reads no further than a NUL, which the name of a result column can contain.
  return `"${name.replace(/"/g, '""').replaceAll("\0", "")}"`;
}

export function quoteText(text: string): string {
  return text.includes("\0")
    ? `CAST(x'${Buffer.from(text).toString("hex")}' AS TEXT)`
    : `'${text.replace(/'/g, "''")}'`;
}

/** Writes a value into SQLite's SQL. */
export function writeValue(value: Value): string {
  if (value === null) return "NULL";
  if (typeof value === "string") return quoteText(value);
  if (value instanceof Uint8Array) return `x'${Buffer.from(value).toString("hex")}'`;
  if (typeof value === "bigint" && value >= 2n ** 63n) return quoteText(longDigits(value));
  return typeof value === "number" && !Number.isFinite(value) ? "9e999" : String(value);
}

export const types = {
  bigint: { name: "bigint" },
  unsigned: { name: "bigint", unsigned: true },
  flag: { name: "int" },
  double: { name: "double" },
  text: { name: "varchar" },
  longtext: { name: "longtext" },
  bytes: { name: "varbinary" },
  json: { name: "json" },
  date: { name: "date" },
  datetime: { name: "datetime" },
  time: { name: "time" },
} satisfies Record<string, ColumnType>;

export const decimalType = (length: number, scale: number): ColumnType => ({
  name: "decimal",
  length: Math.min(65, length),
  scale: Math.min(30, scale),
});
