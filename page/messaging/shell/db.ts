import { isBytes, writeJson } from "../../../protocol/exact-json";
import { type ConnectionDetails, defaultRowPacketSize, readSetting } from "../../base";
import type { GuiCommand } from "../command-names";
import type { DataCallback, Outcome } from "../message-scheduler";
import type { ShellInteractiveInterface } from "../shell-interactive-interface";
import {
  action,
  appended,
  query,
  repliesOf,
  resultOf,
  SessionFamily,
  withCommands,
} from "./command-family";
import type { JdvColumnEntry, JdvObjectField, JdvViewInfo } from "./duality-views";

/** A column as the backend describes it. */
export interface ColumnDescription {
  name: string;
  type: string;
  length: number;
}

/** The result of a statement; a field is there only when a reply has set it. */
export interface SqlExecutionResult {
  /** In seconds. */
  executionTime?: number;
  /** Lists of values in the order of the columns. */
  rows?: unknown[][];
  columns?: ColumnDescription[];
  totalRowCount?: number;
  rowsAffected?: number;
}

export interface RoutineMetadata {
  name: string;
  type: "PROCEDURE" | "FUNCTION";
  language: string;
}

export interface LibraryMetadata {
  name: string;
  language: string;
}

/** For a column; the flags are 0 or 1. */
export interface TableObject {
  name: string;
  isPk?: number;
  notNull?: number;
  autoIncrement?: number;
  /** Its value comes from other columns, and cannot be written. */
  isGenerated?: number;
  default?: unknown;
  [field: string]: unknown;
}

const emptyList = () => [];
const noView = () => ({ id: "", name: "", schema: "", rootTableName: "", rootTableSchema: "" });
const listed = { withoutSession: emptyList, returns: appended };

const startSession = query<[], { moduleSessionId?: string }>("gui.db.start_session", {
  exempt: ["tags", "extra-options"],
});
const closeSession = action<[]>("gui.db.close_session");
const execute = executeWith("gui.db.execute");

/** A database session in the backend, for what pages ask the server on their own account. */
export class ShellInterfaceDb extends withCommands(SessionFamily, {
  getCatalogObjects: query<[type: string, filter?: string], string[]>(
    "gui.db.get_catalog_object_names",
    listed,
  ),
  getSchemaObjectNames: query<
    [schemaName: string, type: string, routineType?: "procedure" | "function", filter?: string],
    string[]
  >("gui.db.get_schema_object_names", listed),
  getRoutinesMetadata: query<[schemaName: string], RoutineMetadata[]>(
    "gui.db.get_routines_metadata",
    listed,
  ),
  getLibrariesMetadata: query<[schemaName: string], LibraryMetadata[]>(
    "gui.db.get_libraries_metadata",
    listed,
  ),
  getTableObjectNames: query<
    [schemaName: string, tableName: string, type: string, filter?: string],
    string[]
  >("gui.db.get_table_object_names", listed),
  getTableObject: query<
    [schemaName: string, tableName: string, type: string, name: string],
    TableObject
  >("gui.db.get_table_object", {
    withoutSession: (_schema: string, _table: string, _type: string, name: string) => ({ name }),
  }),
  getColumnsMetadata: query<
    [names: Array<{ schema: string; table: string; column: string }>],
    Array<TableObject & { type: string }>
  >("gui.db.get_columns_metadata", { withoutSession: emptyList }),
  getJdvTableColumnsWithReferences: query<
    [schemaName: string, tableName: string],
    JdvColumnEntry[]
  >("gui.db.get_jdv_table_columns_with_references", { withoutSession: emptyList }),
  getJdvViewInfo: query<[jdvSchemaName: string, jdvName: string], JdvViewInfo>(
    "gui.db.get_jdv_view_info",
    { withoutSession: noView },
  ),
  getJdvObjectFieldsWithReferences: query<
    [jdvSchemaName: string, jdvName: string, jdvObjectId: string],
    JdvObjectField[]
  >("gui.db.get_jdv_object_fields_with_references", { withoutSession: emptyList }),
}) {
  /** Opens a session for a stored connection or a record. The id must be the caller's own. */
  async startSession(id: string, connection: ConnectionDetails | number): Promise<void> {
    this.moduleSessionLookupId = `dbSession.${id}`;
    const result = await this.runWith(startSession, { connection });
    this.setModuleSessionId(result?.moduleSessionId);
  }

  async closeSession(): Promise<void> {
    await this.forgetAfter(() => this.runWith(closeSession, {}));
  }

  /** Runs a statement that is not the user's. Resolves with nothing when no session is open. */
  executeService(...statement: Statement): Promise<SqlExecutionResult | undefined> {
    return this.runStatement(execute, statement);
  }

  protected async runStatement(
    command: ReturnType<typeof executeWith>,
    [sql, params = [], requestId, onData, featureId, fromScript, series]: Statement,
    prompts?: ShellInteractiveInterface,
  ): Promise<SqlExecutionResult | undefined> {
    if (!this.hasSession) return undefined;
    const rowPacketSize = readSetting("sql.rowPacketSize", defaultRowPacketSize);
    const values = {
      sql,
      params: params.length > 0 ? params.map(asParameter) : undefined,
      options: {
        rowPacketSize,
        ...(featureId !== undefined && { featureId }),
        ...(fromScript && { fromScript }),
        ...(series && { series }),
      },
      requestId,
      onData,
    };
    return this.runWith(command, values, prompts);
  }
}

/** Documents travel as texts: records stand for bytes alone. */
function asParameter(value: unknown): unknown {
  if (typeof value !== "object" || isBytes(value)) return value;
  const text = writeJson(value);
  return /^[[{]/.test(text) ? text : value;
}

/** What both ways of running a statement take. */
export type Statement = [
  sql: string,
  params?: unknown[],
  requestId?: string,
  onData?: DataCallback,
  featureId?: string,
  /** The user is asked before it reaches a file. */
  fromScript?: boolean,
  /** Statements with the same one may be sent while others are under way. Behind a failure, none runs. */
  series?: string,
];

/** Rows travel as they are: their keys are the server's, and there can be millions of them. */
export function executeWith(name: GuiCommand) {
  return query<[], SqlExecutionResult>(name, {
    exempt: ["rows"],
    returns: mergedResult,
  });
}

/** Puts the packets of a result together. A count of 0 sets no field. */
function mergedResult(outcome: Outcome): SqlExecutionResult {
  const merged: SqlExecutionResult = {};
  for (const reply of repliesOf(outcome)) {
    const packet = resultOf(reply) as SqlExecutionResult | undefined;
    if (!packet) continue;
    for (const field of ["executionTime", "totalRowCount", "rowsAffected"] as const) {
      if (packet[field]) merged[field] = packet[field];
    }
    for (const field of ["rows", "columns"] as const) {
      if (!packet[field]) continue;
      merged[field] ??= [];
      for (const element of packet[field]) (merged[field] as unknown[]).push(element);
    }
  }
  return merged;
}
