import { errorText, MessageType, QueryType, uuid, type VisualExplainOptions } from "../../../base";
import type { DataCallback } from "../../../messaging/message-scheduler";
import type { SqlExecutionResult } from "../../../messaging/shell/db";
import { ServiceLanguage } from "../../../parsing/common/service-enums";
import type { ConnectionEntryImpl } from "../../connections/tree/connection-entry";
import type { PageWork } from "../../documents/page-work";
import type { ScriptExecutionOptions } from "../../editor/block-runs";
import type { SQLExecutionContext } from "../../editor/blocks/sql-execution-context";
import { askLanguageWorker } from "../../editor/services/worker-requests";
import type { ResultSet } from "../../results/result-set";
import { isJavascriptCreateStmt } from "../running/routine-errors";
import { addDetails, columnsOfTable, findTable } from "./column-details";
import { reasonAgainstOffload } from "./engine-trace";
import { notOffloaded, type StatementError, statementError } from "./error-texts";
import { drawPlan, pictureHeight } from "./plan-picture";
import { carriesValues, explained, isRepeatable, parameterValues } from "./prepare";
import { type StatementExecution, StatementResults } from "./statement-results";
import { stoppable } from "./stoppable";
import { TimedResults } from "./timed-results";

export interface ExecutionOptions extends ScriptExecutionOptions {
  /** Values for the parameters of a query, by name. */
  params?: [name: string, value: string][];
  /** Hears of a failure before the user does. */
  errorCallback?(text: string): Promise<void>;
}

export interface RunSettings {
  /** All rows when not given. */
  pageSize?: number;
  stopOnErrors: boolean;
}

/** One statement of a block, or a result that is wanted anew. */
export interface StatementRequest {
  sql: string;
  /** Position in the block, from 0. */
  index: number;
  /** The line of the block where it begins, from 1. */
  line?: number;
  options?: ExecutionOptions;
  /** Where the session works. The user's when not given. */
  schema?: string;
  /** From 0. */
  page?: number;
  pageSize?: number;
  /** The first rows that come take the place of those that this result has. Only for what reads. */
  resultId?: string;
  /** When it is known already. */
  queryType?: QueryType;
  /** Shared by statements that are sent without waiting for each other. Behind a failure, none of them runs. */
  series?: string;
  /** The one that was sent before, while it is under way. If that fails, this one says nothing. */
  previous?: Promise<void>;
  /** The one that comes behind it, unless this one fails. */
  next?: Pick<StatementRequest, "line"> & { text: string };
}

/** Statements that change rows alone. Nothing that comes next has to know what came of them. */
const rowChanges = [QueryType.Delete, QueryType.Insert, QueryType.Replace, QueryType.Update];

/** So many of them keep the server busy while their answers are on the way. */
const mostAhead = 10;

/** How the run of a block went. */
export interface ExecutionSummary {
  /** Of a whole block; 0 when a single statement was meant. */
  statementCount: number;
  /** Fewer when an error or the user has stopped the run. */
  executedCount: number;
  errorCount: number;
  /** In milliseconds since 1970. */
  startTime: number;
  /** The last one. */
  failure?: { sql: string; message: string };
  /** The last statement reached that creates a routine in another language. */
  routine?: string;
}

type Connection = Pick<ConnectionEntryImpl, "backend" | "currentSchema" | "details">;

/** Runs SQL in the session of a page, whose turn its callers take. */
export class SqlQueryExecutor {
  private readonly texts = new TimedResults();

  constructor(
    private readonly connection: Connection,
    private readonly session: Pick<PageWork, "inSchema" | "statementRan">,
  ) {}

  /** Runs a block, or what is meant of it. What fails is shown there and counted. */
  async runSQLCode(
    block: SQLExecutionContext,
    options: ExecutionOptions,
    { pageSize, stopOnErrors }: RunSettings,
    signal: AbortSignal,
    chosen = chosenStatements(block, options),
  ): Promise<ExecutionSummary> {
    const startTime = Date.now();
    const { isSingle, statements } = await chosen;
    block.clearExecutionErrors();
    await block.clearResult();
    const { backend } = this.connection;
    const { lostTransactions } = backend.session;
    const summary: ExecutionSummary = {
      statementCount: isSingle ? 0 : statements.length,
      executedCount: 0,
      errorCount: 0,
      startTime,
    };
    const running: { done: Promise<void>; index: number; text: string }[] = [];
    /** Waits until no more than so many are under way. Answers false when the run is over. */
    const settle = async (most: number) => {
      while (running.length > most) {
        const { done, index, text } = running.shift()!;
        summary.executedCount++;
        if (isJavascriptCreateStmt(text)) summary.routine = text;
        try {
          await done;
        } catch (error) {
          summary.errorCount++;
          summary.failure = { sql: text, message: errorText(error) };
          if (!signal.aborted && !options.sourceText) block.markExecutionError(index);
          // What comes next would be committed without all that came before.
          const { session } = backend;
          const isCutOff = !session.isOpen || session.lostTransactions !== lostTransactions;
          if (!stopOnErrors && !signal.aborted && !isCutOff) continue;
          await Promise.allSettled(running.splice(0).map((each) => each.done));
          return false;
        }
      }
      return true;
    };
    let series: StatementRequest["series"];
    let ahead = typeOf(block.dialect, statements[0]?.text);
    for (const [position, statement] of statements.entries()) {
      const { index, line, text } = statement;
      const queryType = await ahead;
      // Asked for while the server works: a long script would wait twice for each statement.
      ahead = typeOf(block.dialect, statements[position + 1]?.text);
      const isRowChange = stopOnErrors && rowChanges.includes(queryType);
      if (!(await settle(isRowChange && series ? mostAhead - 1 : 0))) break;
      series = isRowChange ? (series ?? uuid()) : undefined;
      const previous = running.at(-1)?.done;
      const next = stopOnErrors ? statements[position + 1] : undefined;
      const request = { sql: text, index, line, options, pageSize, queryType, series, previous };
      const done = this.executeQuery(block, { ...request, next }, signal);
      // Looked at when it is its turn.
      done.catch(() => {});
      running.push({ done, index, text });
    }
    await settle(0);
    return summary;
  }

  /** Runs the statement of a result again, for another page of its rows or the same. */
  async showPage(
    block: SQLExecutionContext,
    { origin, resultId }: ResultSet,
    page: number,
    pageSize: number | undefined,
    signal: AbortSignal,
  ): Promise<void> {
    const { index = 0, options, schema, sql } = origin;
    const request = { sql, index, options, schema, page, pageSize, resultId };
    // What fails is shown there. By now a table of that name may mean another one.
    const read = () => this.executeQuery(block, request, signal).catch(() => {});
    await this.session.inSchema(schema, read);
  }

  /** Runs one statement and shows what it answers. Rejects after a failure has been shown. */
  async executeQuery(
    block: SQLExecutionContext,
    request: StatementRequest,
    signal: AbortSignal,
  ): Promise<void> {
    if (request.sql.trim() === "") return;
    const statement = await this.prepare(block, request);
    const { backend, details } = this.connection;
    const { dbType } = details;
    const results = new StatementResults(block, statement, dbType, this.texts, request.resultId);
    const isEvent = statement.queryType === QueryType.CreateEvent;
    const notice = isEvent ? await this.schedulerNotice() : undefined;
    try {
      if (request.resultId && !statement.origin.repeatable) throw new Error(notRepeated);
      if (request.next) await checkRemaking(block.dialect, statement.queryType, request.next);
      await this.doExecution(statement, results, signal, request.series);
    } catch (failure) {
      await request.previous;
      const error = statementError(failure, request.line ?? 1);
      const hasRows = request.resultId !== undefined || !results.isFirst;
      await this.showFailure(block, request, error, results.resultId, hasRows);
      if (error.code === notOffloaded) await this.showOffloadTrace(block, statement);
      throw failure;
    }
    if (notice) {
      const item = { type: MessageType.Warning, index: request.index, content: notice };
      // Behind the rows of other statements, nobody would read it.
      block.addText({ ...item, language: "ansi" }, { currentSet: 0 });
    }
    const { rights } = results;
    if (rights?.updatable && statement.table) {
      const { columns, readOnlyTitles } = rights;
      // Editing does without them.
      addDetails(columns, readOnlyTitles, statement.table, backend).catch(() => {});
    }
    this.session.statementRan(statement.queryType);
  }

  /** Shows the plan of a statement as a picture. Analysing really runs it. */
  async runVisualExplain(
    block: SQLExecutionContext,
    options: ExecutionOptions,
    signal: AbortSignal,
    chosen = chosenStatements(block, options),
  ): Promise<void> {
    const analyze = options.visualExplainAnalyze ?? false;
    const { statements } = await chosen;
    await block.clearResult();
    const [statement] = statements;
    if (!statement?.text) {
      const what = analyze ? "visual explain analyze" : "visual explain";
      const content = `No SQL statement selected for ${what}.`;
      block.addText({ type: MessageType.Info, content, language: "ansi" });
      return;
    }
    await this.showPlan(block, statement.text, { analyze }, signal);
  }

  /** Draws a plan again, without running its statement. */
  async updateVisualExplain(
    block: SQLExecutionContext,
    { image, origin, resultId }: ResultSet,
    options: Partial<VisualExplainOptions>,
    signal: AbortSignal,
  ): Promise<void> {
    const plan = image?.visualExplainPlan;
    const known = { plan, resultId };
    const analyze = plan !== undefined && options.analyze;
    await this.showPlan(block, origin.sql, { ...options, analyze }, signal, known);
  }

  private async showPlan(
    block: SQLExecutionContext,
    sql: string,
    options: Partial<VisualExplainOptions>,
    signal: AbortSignal,
    known?: { plan: unknown; resultId: string },
  ): Promise<void> {
    const { backend, currentSchema: schema } = this.connection;
    const resultId = known?.resultId ?? uuid();
    try {
      const picture = await stoppable(backend, signal, () =>
        drawPlan(backend, sql, options, known?.plan),
      );
      const { image } = picture;
      const record = { ...picture, rows: [], columns: [], hasMoreRows: false, currentPage: 0 };
      const origin = { sql, index: 0, options: {}, schema, repeatable: false };
      block.addResultData(
        { type: "resultSetRows", ...record, caption: image.caption },
        { resultId, origin, replaceData: known !== undefined },
        known ? {} : { currentSet: 1, manualHeight: pictureHeight(image.data) },
        QueryType.Select,
      );
    } catch (failure) {
      const error = statementError(failure, 1);
      await this.showFailure(block, { sql, index: 0 }, error, resultId, known !== undefined);
    }
  }

  private async prepare(
    { dialect }: SQLExecutionContext,
    request: StatementRequest,
  ): Promise<StatementExecution> {
    const { backend, currentSchema, details } = this.connection;
    const { index, options = {}, page = 0, pageSize, sql } = request;
    const schema = request.schema || currentSchema;
    const { asText, explain, explainAnalyze, forceSecondaryEngine = false, params } = options;

    let query = sql;
    let queryType = await (request.queryType ?? typeOf(dialect, sql));
    if (explain || explainAnalyze) {
      query = explained(sql, queryType, options, details.dbType);
      queryType = await typeOf(dialect, query);
    }
    const repeatable = isRepeatable(query, queryType);
    const again = { params, explain, explainAnalyze, forceSecondaryEngine };
    const origin = { sql, index, options: again, schema, repeatable };
    const plain = { query, params: [], queryType, origin, currentPage: page, asText };
    if (queryType !== QueryType.Select) return plain;

    const hasValues = params !== undefined || carriesValues(sql);
    // Comments are alike in both languages.
    const words = { ...dialect, language: ServiceLanguage.Ostra };
    const found = hasValues ? await askLanguageWorker("parameters", words, { sql }) : undefined;
    const rows = { offset: page * (pageSize ?? 0), count: pageSize ? pageSize + 1 : 0 };
    const question = { sql, ...rows, forceSecondaryEngine };
    const paged = await askLanguageWorker("preprocessStatement", dialect, question);
    const { changed, fullTableName, readOnlyTitles, updatable } = paged;
    const isEdited = updatable && fullTableName && !asText;
    return {
      ...plain,
      query: paged.query,
      params: parameterValues(found?.parameters ?? [], params ?? []),
      pageSize: changed ? pageSize : undefined,
      table: isEdited ? await findTable(fullTableName, details.dbType, backend) : undefined,
      fullTableName,
      readOnlyTitles,
    };
  }

  private async doExecution(
    statement: StatementExecution,
    results: StatementResults,
    signal: AbortSignal,
    series?: string,
  ): Promise<void> {
    const { backend } = this.connection;
    const { params, query } = statement;
    let taken: Promise<void> = Promise.resolve();
    const take: DataCallback = ({ result }) => {
      // The next packet doesn't wait for this one, so they queue here.
      taken = taken.then(async () => {
        results.add(await this.withColumns(result as SqlExecutionResult, statement, results));
      });
      return true;
    };
    try {
      const outcome = await stoppable(backend, signal, () =>
        backend.execute(query, params, undefined, take, undefined, undefined, series),
      );
      if (!outcome) throw new Error("The connection is closed.");
      await taken;
      await results.settled();
    } finally {
      await taken;
      results.breakOff();
    }
  }

  /** An empty result may come without its columns. */
  private async withColumns(
    packet: SqlExecutionResult,
    { asText, queryType, table }: StatementExecution,
    { isFirst }: StatementResults,
  ): Promise<SqlExecutionResult> {
    const isBare = isFirst && !packet.columns && packet.totalRowCount === 0;
    if (!isBare || asText || queryType !== QueryType.Select) return packet;
    const { backend, details } = this.connection;
    const columns = table && (await columnsOfTable(table, details.dbType, backend).catch(() => []));
    return { ...packet, columns: columns?.length ? columns : [{ name: "*", type: "", length: 0 }] };
  }

  private async showFailure(
    block: SQLExecutionContext,
    { index, options }: StatementRequest,
    error: StatementError,
    resultId: string,
    hasRows = false,
  ): Promise<void> {
    const { text: content, type } = error;
    this.texts.cancel(resultId);
    await options?.errorCallback?.(content);
    const item = { type, index, content, language: "ansi", resultId };
    // Behind the rows of other statements, it would look like success.
    const currentSet = type === MessageType.Error || !hasRows ? 0 : undefined;
    await this.texts.add(resultId, () => block.addText(item, { currentSet, showIndexes: true }));
  }

  /** Why a new event will not run. Asked first, as its own warnings would be gone behind this. */
  private async schedulerNotice(): Promise<string | undefined> {
    const { backend } = this.connection;
    const answer = await backend.execute("SELECT @@event_scheduler").catch(() => undefined);
    const state = answer?.rows?.[0]?.[0] ?? "ON";
    return state === "ON"
      ? undefined
      : `The server runs no events: its event_scheduler is ${state}.`;
  }

  /** Tells why the secondary engine refuses a statement. */
  private async showOffloadTrace(
    block: SQLExecutionContext,
    { origin, queryType }: StatementExecution,
  ): Promise<void> {
    const show = (type: MessageType, content: string) =>
      block.addText({ type, content, language: "ansi" });
    try {
      const isExplained = queryType === QueryType.ExplainStatement;
      const reason = await reasonAgainstOffload(origin.sql, isExplained, (sql) =>
        this.connection.backend.execute(sql),
      );
      if (reason) show(MessageType.Warning, `Optimizer Trace: ${reason}`);
    } catch (error) {
      show(MessageType.Error, `Error while getting optimizer trace:\n${errorText(error)}`);
    }
  }
}

const notRepeated =
  "The statement of this result does more than to read, so it was not sent again. Run it in the editor.";

async function typeOf(dialect: SQLExecutionContext["dialect"], sql = ""): Promise<QueryType> {
  return (await askLanguageWorker("queryType", dialect, { sql })).queryType;
}

/** Keeps what the next statement is to make anew when that cannot be read. */
async function checkRemaking(
  dialect: SQLExecutionContext["dialect"],
  queryType: QueryType,
  { line = 1, text }: NonNullable<StatementRequest["next"]>,
): Promise<void> {
  const [, kind] = /^Drop(.+)/.exec(QueryType[queryType]) ?? [];
  if (!kind || QueryType[await typeOf(dialect, text)] !== `Create${kind}`) return;
  const { content } = await askLanguageWorker("validate", dialect, { sql: text, offset: 0 });
  if (content.length === 0) return;
  const [error] = content;
  throw new Error(
    `Not dropped, because the next statement has an error at line ${line + error.line - 1}: ${error.message}. To drop it anyway, run this statement alone.`,
  );
}

/** All statements of a block, those selected, or the one that is asked for. */
export async function chosenStatements(
  block: SQLExecutionContext,
  { source, sourceText }: ExecutionOptions,
) {
  if (sourceText !== undefined) {
    return { isSingle: true, statements: [{ index: 0, line: 1, text: sourceText.trim() }] };
  }
  if (!source) return { isSingle: false, statements: await block.getExecutableStatements() };
  const statement = await block.getStatementAtPosition(source);
  return { isSingle: true, statements: statement ? [statement] : [] };
}
