import type { EngineHost, ResultSink } from "../../engine";
import { serverError } from "../errors";
import type { FunctionContext } from "../functions/function-table";
import {
  type FoundTable,
  type GivenValue,
  isTemporary,
  type Surroundings,
  Translation,
} from "../pieces/translation";
import type { AccountName } from "../reading/accounts";
import { Cursor } from "../reading/cursor";
import { parseStatement, type Statement } from "../reading/statement";
import type { ServerFile } from "../storage/server-file";
import type { Value } from "../types/column-type";
import { comparableValue } from "../types/decimal";
import type { StoredText, TableDefinition } from "../types/definitions";
import { isSystemSchema, sameName } from "../types/names";
import { clockText, localText } from "../types/temporal";
import { ownZone, zoneName } from "../types/time-zone";
import type { Account, Accounts } from "./accounts";
import type { AutoValues } from "./auto-values";
import { ChangeNotes, traceOf } from "./change-notes";
import { Connection, type LockTarget } from "./connection";
import { KeptSteps } from "./kept-steps";
import { Locks } from "./locks";
import { reachedTables } from "./reached-tables";
import { Rights } from "./rights";
import type { Settings } from "./settings";
import type { Statistics } from "./statistics";
import { type StoredCall, StoredFunctions } from "./stored-functions";
import { requireShared, surroundingsOf } from "./surroundings";
import { type SystemSchema, SystemTables } from "./system-tables";
import { TableLocks } from "./table-locks";
import { requireTables } from "./table-rights";
import { Variables } from "./variables";
import { Warnings } from "./warnings";

/** What a session is made of, shared with the second connection that stored functions use. */
export interface SessionParts {
  server: ServerFile;
  settings: Settings;
  accounts: Accounts;
  statistics: Statistics;
  host: EngineHost;
  account: Account;
  /** What SET ROLE has chosen. */
  chosenRoles?: AccountName[];
}

/** What the rooms above this one do for a session. */
export interface Above {
  runStatement(session: ServerSession, statement: Statement, run: Run): void;
  runFunction(session: ServerSession, call: StoredCall): Value;
  systemSchemas(): Record<string, SystemSchema>;
}

/** For statements whose answer nobody waits for. */
export const nowhere: ResultSink = { columns() {}, row() {}, end() {} };

export interface StatementText {
  sql: string;
  parameters: GivenValue[];
  /** A part of a stored program, which may come to it again. */
  isStep?: boolean;
}

/** One statement on its way through the server. */
export interface Run extends StatementText {
  sink: ResultSink;
}

/** One client's session: reads its statements and runs them with everything that they need. */
export class ServerSession {
  currentSchema = "";
  readonly connection: Connection;
  readonly systemTables: SystemTables;
  readonly locks: Locks;
  readonly tableLocks: TableLocks;
  /** Those of the account, or of the one who has written the program that runs. */
  rights: Rights;
  readonly variables: Variables;
  readonly warnings: Warnings;
  /** Set for a statement whose new rows do not get their numbers from SQLite. */
  autoValues?: AutoValues;
  changeNotes = new ChangeNotes();
  /** Tables of the statements that have set off triggers, which may not change them. */
  private inUse: FoundTable[] = [];
  /** The table whose rows the running statement changes, unless its transaction had done so before. */
  changing?: string;
  /** Whether a trigger or function runs, which can neither end the transaction nor has a time of its own. */
  isAside = false;
  /** How many handlers wait for errors, after which a program may go on. */
  handlers = 0;
  readonly prepared = new Map<string, string>();
  readonly steps = new KeptSteps(this);
  /** Counts the statements and how often they begin anew, but not what triggers do in them. */
  statementNumber = 0;
  /** With the SQL that makes each of them. */
  readonly temporaryTables = new Map<
    string,
    { schema: string; definition: TableDefinition; text: string }
  >();
  readOnlyTransaction = false;
  /** What SET TRANSACTION has said of the next transaction alone. */
  nextReadOnly?: boolean;
  depth = 0;
  /** Whatever the settings say. */
  mostPatience = Number.POSITIVE_INFINITY;
  /** It has shut the server down, or killed itself. */
  hasEnded = false;
  readonly functions: StoredFunctions;
  /** Stored texts as they were last read. */
  private readonly parsed = new WeakMap<StoredText, { read: unknown; result: unknown }>();
  private began = new Date();

  constructor(
    readonly parts: SessionParts,
    readonly above: Above,
    /** Set for the connection of stored functions: the session that calls them. */
    readonly caller?: ServerSession,
  ) {
    const { host, server, settings, accounts, account, statistics } = parts;
    this.home = this.homeNow();
    this.warnings = new Warnings(() => Number(settings.get("", "max_error_count")));
    this.variables = new Variables(this);
    this.rights = new Rights(accounts, account, () => parts.chosenRoles);
    const living = () => host.sessions().map(({ id }) => id);
    this.locks = new Locks(server, host.sessionId, living, this.checkStopped);
    const { rights } = this;
    this.connection = new Connection(server, this.locks, {
      functions: this.functionContext(),
      knows: (schema, table) => rights.sees("table", schema, table),
      lookBack: this.lookBack,
      commit: this.commit,
      isFlushedAtOnce: () => Number(settings.get("", "korbe_flush_log_at_trx_commit")) === 1,
      transactionEnded: (milliseconds) => {
        this.readOnlyTransaction = false;
        statistics.noteTransaction(milliseconds * 1e9);
        this.tableLocks.endTransaction();
      },
    });
    if (!settings.get("", "foreign_key_checks")) {
      this.connection.database.pragma("foreign_keys = off");
    }
    this.tableLocks = new TableLocks(this.locks, this.connection);
    this.systemTables = new SystemTables(this);
    this.functions = new StoredFunctions(this);
  }

  get settings(): Settings {
    return this.parts.settings;
  }

  get zone(): string {
    return String(this.settings.get("", "time_zone"));
  }

  /** The zone of the files' TIMESTAMPs, called like the session's where both have one clock. */
  home: string;

  private homeNow(): string {
    const { zone } = this;
    const home = this.parts.server.zone;
    if (home === zoneName(zone)) return zone;
    return home === zoneName(ownZone) ? ownZone : home;
  }

  /** When something was made, on the session's clock. */
  timeHere(utc: string): string {
    return localText(utc, this.zone);
  }

  /** Reads and runs exactly one statement. */
  execute(sql: string, parameters: Value[] = [], sink = nowhere): void {
    const statement = parseStatement(sql, this.settings.readingMode());
    this.perform(statement, { sql, parameters: parameters.map((value) => ({ value })), sink });
  }

  /** Whether a trigger runs. What it does is a part of the statement that has set it off. */
  get isInTrigger(): boolean {
    return this.inUse.length > 0;
  }

  /** Lets a trigger or function run. It leaves no trace in what the session tells of the statement that uses the tables. */
  aside<T>(tables: FoundTable[], work: () => T): T {
    const { autoValues, changeNotes, inUse, isAside, variables } = this;
    const { foundRows, lastInsertId, rowCount } = variables;
    this.inUse = [...inUse, ...tables];
    this.isAside = true;
    try {
      return work();
    } finally {
      Object.assign(this, { autoValues, changeNotes, inUse, isAside });
      Object.assign(variables, { foundRows, lastInsertId, rowCount });
    }
  }

  /** The time that the running statement tells: what it sets off has no other. */
  get statementTime(): Date {
    return this.caller?.statementTime ?? this.began;
  }

  /** Lets a statement, or the step of a procedure, tell the time at which it begins. */
  beginStep(): void {
    if (!this.isAside) this.began = new Date(Number(this.settings.get("", "timestamp")) * 1000);
  }

  /** How many seconds a statement waits for what others hold. */
  patienceBy(setting: "lock_wait_timeout" | "korbe_lock_wait_timeout"): number {
    return Math.min(Number(this.settings.get("", setting)), this.mostPatience);
  }

  perform(statement: Statement, run: Run): void {
    if (this.isInTrigger) {
      this.above.runStatement(this, statement, run);
      return;
    }
    this.statementNumber++;
    this.autoValues = undefined;
    this.rights.renew();
    this.home = this.homeNow();
    this.beginStep();
    this.connection.patience = this.caller ? 0 : this.patienceBy("korbe_lock_wait_timeout");
    this.connection.isSerializable =
      this.settings.get("", "transaction_isolation") === "SERIALIZABLE";
    const asksForWarnings =
      statement.kind === "show" ||
      (statement.kind === "program" && statement.body.kind === "diagnostics");
    if (!asksForWarnings) {
      this.warnings.list = [];
    }
    try {
      this.parts.server.steadily(() => this.above.runStatement(this, statement, run));
    } catch (error) {
      this.variables.rowCount = -1;
      throw error;
    }
  }

  /** Begins to translate a statement of this session, or what the server itself asks. */
  translation(
    { sql, parameters }: StatementText = { sql: "", parameters: [] },
    home?: string,
    /** Set for a step that is kept: stands between the session and the translation. */
    witness?: (around: Surroundings) => Surroundings,
  ): Translation {
    const around = surroundingsOf(this);
    const translation = new Translation(witness?.(around) ?? around, parameters, home);
    translation.isKept = witness !== undefined;
    translation.sourceText = sql;
    return translation;
  }

  /** Reads a stored piece of SQL with the mode in which it was written. */
  parse: Surroundings["parse"] = (text, read) => {
    const known = this.parsed.get(text);
    if (known?.read === read) return known.result as ReturnType<typeof read>;
    const cursor = new Cursor(text.text, this.settings.readingMode(text.sqlMode));
    const result = read(cursor);
    cursor.expectEnd();
    this.parsed.set(text, { read, result });
    return result;
  };

  /**
   * The schema that a name belongs to, as the catalogue calls it if it is there. It is the server's error
   * when none is meant.
   */
  schemaOf({ schema }: { schema?: string }, current = this.currentSchema): string {
    const name = schema ?? current;
    if (name === "") throw serverError("noSchemaSelected");
    return this.connection.schemas.find(name)?.name ?? name;
  }

  /**
   * What must be in order before a translated statement runs: rights, locks of other sessions, and
   * the server's own tables filled with the present state.
   */
  prepare(t: Translation): void {
    // What was in order for a trigger's step is so until the statement ends.
    if (this.isInTrigger && t.preparedFor === this.statementNumber) return;
    const names = [...t.tables.values()].map(({ table }) => table.schema);
    this.connection.schemas.holding(names, () => this.prepareTables(t));
    this.connection.schemas.check();
  }

  /** Changes rows of tables that nobody else changes meanwhile, nor their definitions. */
  change<T>(t: Translation, work: () => T): T {
    if (this.isInTrigger) return this.changeInTrigger(t, work);
    const targets = [...t.tables.values()].flatMap(({ table, written }) => {
      if (isTemporary(table) || written.size === 0) return [];
      return { schema: table.schema, object: table.definition.name };
    });
    // Triggers can write to other schemas, which are locked beforehand like the rest.
    const reached = () => reachedTables(this, t);
    const others = targets.length > 0 ? reached() : [];
    return this.changeTables([...targets, ...others], work, reached);
  }

  /** The locks are in hand, and what fails takes the whole statement back unless somebody waits for it. */
  private changeInTrigger<T>(t: Translation, work: () => T): T {
    for (const { table, written } of t.tables.values()) {
      const { definition, schema } = table;
      const isSame = (one: FoundTable) =>
        sameName(one.schema, schema) && sameName(one.definition.name, definition.name);
      if (written.size > 0 && this.inUse.some(isSame)) {
        throw serverError("usedByStatement", definition.name);
      }
    }
    return this.handlers > 0 ? this.connection.atomically([], work) : work();
  }

  changeTables<T>(targets: LockTarget[], work: () => T, reached = () => targets): T {
    const { schemas } = this.connection;
    return this.connection.atomically(targets, () => {
      schemas.settle(this.tableLocks.areFree(reached));
      return work();
    });
  }

  private prepareTables(t: Translation): void {
    requireTables(this, t);
    // Programs work out conditions and values again and again.
    if (t.tables.size === 0) return;
    for (const { table } of t.tables.values()) {
      requireShared(this, table.schema, table.definition.name);
    }
    if (this.isInTrigger) {
      this.prepareInTrigger(t);
      return;
    }
    const { anyHeld, use } = this.tableLocks.forStatement();
    let isChange = false;
    for (const { table, written } of t.tables.values()) {
      const { schema, definition } = table;
      const name = definition.name;
      const isWritten = written.size > 0;
      if (isSystemSchema(schema)) {
        if (isWritten) {
          throw serverError("accessDeniedToSchema", this.parts.account.user, "localhost", schema);
        }
        this.connection.schemas.withoutChanges(() => this.systemTables.fill(schema, name));
        continue;
      }
      if (isWritten) this.requireWritable(schema);
      isChange ||= isWritten;
      use(schema, name, isWritten);
    }
    if (isChange && anyHeld) this.tableLocks.awaitAll(reachedTables(this, t));
  }

  /** Whoever locks tables need not name those that triggers use. */
  private prepareInTrigger(t: Translation): void {
    t.preparedFor = this.statementNumber;
    for (const { table, written } of t.tables.values()) {
      const { definition, schema } = table;
      if (isSystemSchema(schema)) {
        this.systemTables.fill(schema, definition.name);
        t.preparedFor = undefined;
      } else if (written.size > 0) this.requireWritable(schema);
    }
  }

  private requireWritable(schema: string): void {
    const isFixed = this.connection.schemas.find(schema)?.readOnly;
    if (isFixed || this.settings.get("", "super_read_only")) {
      throw serverError("readOnly", "--read-only");
    }
    this.requireChanges();
  }

  /** Refuses what changes something where transactions only read. */
  requireChanges(): void {
    const { inTransaction } = this.connection;
    for (let { caller } = this as ServerSession; caller; { caller } = caller) {
      // Its rollback would not take them back. With autocommit off, SET and CALL work out values before one begins.
      if (!caller.connection.isOpen && this.settings.get("", "autocommit")) continue;
      throw serverError(
        "notSupported",
        "functions that change tables for the rows of a transaction",
      );
    }
    const isReadOnly = inTransaction ? this.readOnlyTransaction : this.takeAccess();
    if (isReadOnly) throw serverError("readOnlyTransaction");
  }

  private takeAccess(): boolean {
    const next = this.nextReadOnly;
    this.nextReadOnly = undefined;
    return next ?? this.settings.get("", "transaction_read_only") === true;
  }

  begin(readOnly?: boolean): void {
    const usual = this.takeAccess();
    this.connection.begin();
    this.readOnlyTransaction = readOnly ?? usual;
  }

  /** With autocommit off, the first statement that touches tables begins a transaction. */
  enterTransaction(): void {
    // That of a function in a query would have no end, and go on reading what there was at its beginning.
    if (this.caller) return;
    if (!this.connection.isOpen && !this.settings.get("", "autocommit")) {
      this.begin();
      this.connection.hasBegunByItself = true;
    }
  }

  /** Does something that no stop may cut in two. In a program it is never the last. */
  commit = (work: () => void, isLast: boolean): void => {
    const { host } = this.parts;
    if (host.commit && !this.caller) host.commit(work, isLast && this.depth === 0);
    else work();
  };

  readonly checkStopped = (): void => this.parts.host.checkStopped?.();

  /** Lets all of several steps happen or none, as those of one statement. */
  asOne<T>(work: () => T): T {
    this.enterTransaction();
    if (this.connection.inTransaction) return this.connection.atomically([], work);
    const isReadOnly = this.takeAccess();
    return this.connection.atomically([], () => {
      this.readOnlyTransaction = isReadOnly;
      return work();
    });
  }

  /** Statements that change definitions end the transaction before them. */
  endTransaction(): void {
    if (this.connection.inTransaction) {
      this.connection.commit();
    }
  }

  private lookBack = <T>(look: () => T): T => {
    const takeBack = traceOf(this);
    try {
      return this.autoValues ? this.autoValues.again(look) : look();
    } finally {
      takeBack();
    }
  };

  private functionContext(): FunctionContext {
    const { variables } = this;
    // A function that is called in the middle of a statement shares the user's variables, but keeps its own values.
    const kept: typeof variables.user = new Map();
    const placeOf = (name: string) => (name.startsWith("~value ") ? kept : variables.user);
    return {
      sessionId: this.parts.host.sessionId,
      checkStopped: this.checkStopped,
      sleep: this.locks.sleep,
      variable: (name) => {
        if (name.startsWith("~~")) return variables.setting("", name.slice(2));
        const { value = null, type } = placeOf(name).get(name) ?? {};
        return comparableValue(value, type);
      },
      setVariable: (name, value, type) => {
        if (name === "~last_insert_id") {
          variables.lastInsertId = value;
          this.changeNotes.isIdChosen = true;
        } else {
          placeOf(name).set(name, { value, type });
        }
      },
      warn: this.warnings.add,
      namedLock: (action, name, seconds) => this.locks.named(action, name, seconds),
      runStored: (...call) => this.functions.run(...call),
      noteFound: (number, isChanged, given, next) => {
        // A row that brings the number of another one meets that.
        if (given !== number) this.autoValues?.leaveNumber(given);
        if (!isChanged) return;
        this.changeNotes.noteUpdated(number);
        this.autoValues?.take(next);
      },
      noteMet: (row) => {
        this.changeNotes.met = row;
      },
      nextAutoValue: (value) => this.autoValues!.next(value),
      zone: () => this.zone,
      home: () => this.home,
      now: (utc) => clockText(this.statementTime, utc ? "Z" : this.zone),
    };
  }

  close(): void {
    this.connection.rollback();
    if (!this.caller) {
      this.locks.releaseAll();
    }
    this.functions.close();
    this.connection.close();
  }
}
