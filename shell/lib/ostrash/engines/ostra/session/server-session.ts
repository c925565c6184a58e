import { EngineError, type EngineHost, type ResultSink } from "../../engine";
import { serverError } from "../errors";
import type { FunctionContext } from "../functions/function-table";
import { Cursor } from "../reading/cursor";
import { parseStatement, type Statement } from "../reading/statement";
import type { ObjectName, Value } from "../reading/syntax";
import { runStatement } from "../running";
import { isSystemSchema } from "../storage/schemas";
import type { ServerFile } from "../storage/server-file";
import { SystemTables } from "../system/system-tables";
import {
  type FoundTable,
  type Local,
  quoteName,
  type StoredFunction,
  type Surroundings,
  Translation,
} from "../translating/translation";
import type { ColumnType } from "../types/column-type";
import type { TableDefinition } from "../types/definitions";
import { clockText } from "../types/temporal";
import { type Account, type Accounts, quotedAccount } from "./accounts";
import { Connection } from "./connection";
import { Locks } from "./locks";
import type { Settings } from "./settings";
import type { Statistics } from "./statistics";
import { StoredFunctions } from "./stored-functions";

export interface Warning {
  level: "Note" | "Warning" | "Error";
  code: number;
  message: string;
}

/** What a session is made of, shared with the second connection that stored functions use. */
export interface SessionParts {
  server: ServerFile;
  settings: Settings;
  accounts: Accounts;
  statistics: Statistics;
  host: EngineHost;
  account: Account;
}

/** One statement on its way through the server. */
export interface Run {
  sql: string;
  parameters: Value[];
  sink: ResultSink;
}

const offsetOf = (zone: string) => {
  const match = /^([+-])(\d\d?):(\d\d)$/.exec(zone);
  return match
    ? (match[1] === "-" ? -1 : 1) * (Number(match[2]) * 60 + Number(match[3]))
    : undefined;
};

/** The state of one client's session and everything that its statements work with. */
export class ServerSession {
  currentSchema = "";
  readonly connection: Connection;
  readonly systemTables: SystemTables;
  readonly locks: Locks;
  readonly variables: Map<string, { value: Value; type?: ColumnType }>;
  readonly prepared = new Map<string, string>();
  readonly temporaryTables = new Map<string, { schema: string; definition: TableDefinition }>();
  /** Tables locked with LOCK TABLES, and whether for writing. */
  readonly lockedTables = new Map<string, boolean>();
  /** Finds the variables of the stored program that runs. */
  findLocal: (name: string) => Local | undefined = () => undefined;
  warnings: Warning[] = [];
  lastInsertId: Value = 0;
  rowCount = -1;
  foundRows = 0;
  readOnlyTransaction = false;
  depth = 0;
  /** Locks of the open transaction that others can see already. */
  private readonly notedLocks = new Set<string>();
  private autoValues: { next: bigint; first?: bigint }[] = [];
  private readonly functions: StoredFunctions;
  private statementTime = new Date();

  constructor(
    readonly parts: SessionParts,
    /** Set for the connection of stored functions: the session that calls them. */
    readonly caller?: ServerSession,
  ) {
    const { host, server } = parts;
    this.variables = caller?.variables ?? new Map();
    this.locks = new Locks(server, host.sessionId, () => host.sessions().map(({ id }) => id));
    this.connection = new Connection(server, this.functionContext(), this.locks);
    this.connection.onTransactionEnd = (milliseconds) => {
      this.readOnlyTransaction = false;
      this.notedLocks.clear();
      parts.statistics.noteTransaction(milliseconds * 1e9);
      if (this.lockedTables.size === 0) {
        this.locks.release(false);
      }
    };
    this.systemTables = new SystemTables(this);
    this.functions = new StoredFunctions(this);
  }

  get settings(): Settings {
    return this.parts.settings;
  }

  /** Reads and runs exactly one statement. */
  execute(sql: string, parameters: Value[], sink: ResultSink): void {
    const statement = parseStatement(sql, this.settings.readingMode());
    this.perform(statement, { sql, parameters, sink });
  }

  perform(statement: Statement, run: Run): void {
    this.statementTime = new Date(Number(this.settings.get("", "timestamp")) * 1000);
    this.connection.patience = this.caller
      ? 0
      : Number(this.settings.get("", "korbe_lock_wait_timeout"));
    const asksForWarnings = statement.kind === "show" || statement.kind === "program";
    if (!asksForWarnings) {
      this.warnings = [];
    }
    runStatement(this, statement, run);
  }

  warn(message: string, code: number, level: Warning["level"] = "Warning"): void {
    if (this.warnings.length < Number(this.settings.get("", "max_error_count"))) {
      this.warnings.push({ level, code, message });
    }
  }

  /** Throws, or leaves a note where the statement says IF EXISTS or IF NOT EXISTS. */
  refuse({ message, code }: EngineError, tolerant: boolean): void {
    if (!tolerant) throw new EngineError(message, code);
    this.warn(message, code, "Note");
  }

  /** SELECT … INTO without a row warns, unless a handler of the program waits for it. */
  noRow = (): void => {
    const { message, code } = serverError("noData");
    this.warn(message, code);
  };

  /** Begins to translate a statement of this session. */
  translation({ sql, parameters }: Pick<Run, "sql" | "parameters">, lasting = false): Translation {
    const translation = new Translation(this.surroundings(), parameters, lasting);
    translation.sourceText = sql;
    return translation;
  }

  private surroundings(): Surroundings {
    const zone = String(this.settings.get("", "time_zone"));
    return {
      currentSchema: this.currentSchema,
      table: (name, schema) => this.findTable(name, schema),
      triggers: (schema) =>
        isSystemSchema(schema) ? [] : this.connection.schemas.file(schema).objects("trigger"),
      nativeFunction: (name) => this.connection.natives.use(name),
      storedFunction: (name, schema): StoredFunction | undefined =>
        this.functions.find(name, schema),
      setting: (scope, name) => this.settingValue(scope, name),
      variable: (name) => this.variables.get(name) ?? { value: null },
      local: (name) => this.findLocal(name),
      parse: (text, read) => {
        const cursor = new Cursor(text.text, this.settings.readingMode(text.sqlMode));
        const result = read(cursor);
        cursor.expectEnd();
        return result;
      },
      now: clockText(this.statementTime, offsetOf(zone)),
      utcNow: clockText(this.statementTime, 0),
      strict: this.settings.strict,
      zeroIsNumber: this.settings.mode.includes("NO_AUTO_VALUE_ON_ZERO"),
      warn: (message, code) => this.warn(message, code),
    };
  }

  private settingValue(scope: Parameters<Settings["get"]>[0], name: string): Value {
    const { user, host } = this.parts.account;
    const own: Record<string, () => Value> = {
      "~schema": () => this.currentSchema || null,
      "~user": () => `${user}@localhost`,
      "~current_user": () => `${user}@${host}`,
      "~current_role": () => {
        const roles = this.parts.accounts.find(this.parts.account)?.defaultRoles ?? [];
        return roles.map(quotedAccount).join(",") || "NONE";
      },
      "~found_rows": () => this.foundRows,
      "~row_count": () => this.rowCount,
      "~thread_id": () => threadId(this.parts.host.sessionId),
      last_insert_id: () => this.lastInsertId,
      identity: () => this.lastInsertId,
      warning_count: () => this.warnings.length,
      error_count: () => this.warnings.filter(({ level }) => level === "Error").length,
    };
    const value = Object.hasOwn(own, name) ? own[name]() : this.settings.get(scope, name);
    return typeof value === "boolean" ? Number(value) : value;
  }

  /** The schema that a name belongs to, or the server's error when there is none. */
  schemaOf({ schema }: { schema?: string }, current = this.currentSchema): string {
    const name = schema ?? current;
    if (name === "") throw serverError("noSchemaSelected");
    return name;
  }

  private findTable(name: ObjectName, current: string): FoundTable {
    const schema = this.schemaOf(name, current);
    if (this.caller && this.caller.connection.written.size > 0) {
      // The function's own connection would not see what the transaction has changed.
      throw serverError(
        "notSupported",
        "functions that read tables after changes in the same transaction",
      );
    }
    const temporary = this.temporaryTables.get(`${schema}.${name.name}`.toLowerCase());
    if (temporary) {
      const sql = `temp.${quoteName(`${temporary.schema}.${temporary.definition.name}`)}`;
      return { kind: "table", schema: temporary.schema, sql, definition: temporary.definition };
    }
    if (isSystemSchema(schema)) return this.systemTables.find(schema.toLowerCase(), name.name);
    const { schemas } = this.connection;
    const file = schemas.file(schema);
    const table = file.object("table", name.name);
    const known = schemas.find(schema)!.name;
    if (table) {
      const sql = `${schemas.attach(schema)}.${quoteName(table.name)}`;
      return { kind: "table", schema: known, sql, definition: table };
    }
    const view = file.object("view", name.name);
    if (!view) throw serverError("unknownTableName", schema, name.name);
    return { kind: "view", schema: known, definition: view };
  }

  /**
   * What must be in order before a translated statement runs: rights, locks of other sessions, and
   * the server's own tables filled with the present state.
   */
  prepare(t: Translation, privilege = "SELECT"): void {
    const anyLocked = this.locks.anyExplicit();
    for (const { table, written } of t.tables.values()) {
      const { schema, definition } = table;
      if (isSystemSchema(schema)) {
        if (written) {
          throw serverError("accessDeniedToSchema", this.parts.account.user, "localhost", schema);
        }
        this.systemTables.fill(schema, definition.name, t.readsStored ? undefined : t.sourceText);
        continue;
      }
      const name = definition.name;
      this.require(written ? privilege : "SELECT", schema, name);
      if (
        written &&
        (this.connection.schemas.find(schema)?.readOnly || this.settings.get("", "super_read_only"))
      ) {
        throw serverError("readOnly", "--read-only");
      }
      if (written && this.readOnlyTransaction) throw serverError("readOnlyTransaction");
      this.respectLocks(schema, name, written, anyLocked);
    }
  }

  private respectLocks(schema: string, table: string, write: boolean, anyLocked: boolean): void {
    const own = this.lockedTables.get(`${schema}.${table}`.toLowerCase());
    if (this.lockedTables.size > 0) {
      if (own === undefined) throw serverError("tableNotLocked", table);
      if (write && !own) throw serverError("tableReadLocked", table);
      return;
    }
    if (anyLocked) {
      this.locks.await(schema, table, write, this.connection.patience);
    }
    const type = write ? "SHARED_WRITE" : "SHARED_READ";
    const key = `${type} ${schema}.${table}`;
    if (this.connection.inTransaction && !this.notedLocks.has(key)) {
      this.notedLocks.add(key);
      this.locks.note({
        schema,
        object: table,
        kind: "table",
        type,
        status: "GRANTED",
        explicit: 0,
      });
    }
  }

  /** Refuses what the session's account may not do. */
  require(privilege: string, schema = "", object = ""): void {
    const { account, accounts } = this.parts;
    if (!accounts.allows(account, privilege, schema, object)) {
      throw object === "" || object === "*"
        ? serverError("accessDeniedToSchema", account.user, account.host, schema || "*")
        : serverError("commandDenied", privilege, account.user, account.host, object);
    }
  }

  /** With autocommit off, the first statement that touches tables begins a transaction. */
  enterTransaction(): void {
    if (!this.connection.inTransaction && !this.settings.get("", "autocommit")) {
      this.connection.begin();
    }
  }

  /** Statements that change definitions end the transaction before them. */
  endTransaction(): void {
    if (this.connection.inTransaction) {
      this.connection.commit();
    }
  }

  /** Gets ready for columns that count on without being the row's number. */
  startAutoValues(t: Translation): void {
    this.autoValues = t.autoCounters.map(({ table, column }) => {
      const [largest] = this.connection.values(`SELECT max(${quoteName(column)}) FROM ${table}`);
      return { next: BigInt((largest as number) ?? 0) + 1n };
    });
  }

  /** The first number that the last statement gave out, if it gave out any. */
  get firstAutoValue(): bigint | undefined {
    return this.autoValues[0]?.first;
  }

  private functionContext(): FunctionContext {
    return {
      sessionId: this.parts.host.sessionId,
      variable: (name) => this.variables.get(name)?.value ?? null,
      setVariable: (name, value) => {
        if (name === "~last_insert_id") {
          this.lastInsertId = value;
        } else {
          this.variables.set(name, { value });
        }
      },
      warn: (message, code) => this.warn(message, code),
      namedLock: (action, name, seconds) => this.locks.named(action, name, seconds),
      nextAutoValue: (counter, value) => {
        const state = this.autoValues[counter];
        const used = value === null ? state.next : BigInt(value as number);
        if (value === null) {
          state.first ??= used;
        }
        state.next = used >= state.next ? used + 1n : state.next;
        return used;
      },
      now: (utc) =>
        clockText(new Date(), utc ? 0 : offsetOf(String(this.settings.get("", "time_zone")))),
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

/** Threads of clients have numbers above those of the server's own threads. */
export function threadId(sessionId: number): number {
  return sessionId + 40;
}
