import {
  type ConnectionDetails,
  defaultVisualExplainOptions,
  isServerFlagOn,
  withTimeout,
} from "../../base";
import { type DataCallback, MessageScheduler, type SessionState } from "../message-scheduler";
import { ShellInteractiveInterface } from "../shell-interactive-interface";
import { accountCommands } from "./accounts";
import {
  action,
  type BackendRecord,
  query,
  repliesOf,
  resultOf,
  withCommands,
} from "./command-family";
import { executeWith, ShellInterfaceDb, type SqlExecutionResult, type Statement } from "./db";
import { historyCommands } from "./execution-history";
import { ShellInterfaceKalo } from "./kalo";
import { ShellInterfaceQuor } from "./quor";
import { type PerformanceReportCapabilities, ServerCapabilities } from "./server-capabilities";

export interface VisualExplanation {
  svg: string;
  plan?: unknown;
  executionTime?: number;
}

const closeTimeout = 5000;

const nothing = () => undefined;
const inSession = { withoutSession: nothing };

const startSession = query<[], { moduleSessionId?: string }>("gui.sqlEditor.start_session");
const startServiceSession = query<[], { moduleSessionId?: string }>("gui.db.start_session");
const closeSession = action<[]>("gui.sqlEditor.close_session");
const openConnection = query<[], BackendRecord>("gui.sqlEditor.open_connection", {
  exempt: ["tags", "extra-options"],
});
const execute = executeWith("gui.sqlEditor.execute");

/** A session that was lost, for the one that is to go on in its place. */
export interface FormerSession {
  connection: ConnectionDetails;
  former: Pick<SessionState, "autoCommit" | "currentSchema" | "sqlMode">;
}

const newSession: SessionState = {
  moduleSessionId: "",
  number: 0,
  isOpen: true,
  currentSchema: "",
  autoCommit: true,
  inTransaction: false,
  sqlMode: "",
  lostTransactions: 0,
};

/** The session of an open connection: the user's statements, transactions and server accounts. */
export class ShellInterfaceSqlEditor extends withCommands(ShellInterfaceDb, {
  getGuiModuleDisplayInfo: action<[]>("gui.sqlEditor.get_gui_module_display_info"),
  isGuiModuleBackend: query<[], boolean>("gui.sqlEditor.is_gui_module_backend"),
  visualExplain: query<[sql: string, options?: object], VisualExplanation | undefined>(
    "gui.sqlEditor.visual_explain",
    {
      defaults: { options: defaultVisualExplainOptions },
      withoutSession: nothing,
      returns: (outcome) =>
        repliesOf(outcome)
          .map(({ result }) => result as VisualExplanation | undefined)
          .find((result) => result?.svg !== undefined),
    },
  ),

  startTransaction: action<[]>("gui.sqlEditor.start_transaction", inSession),
  commitTransaction: action<[]>("gui.sqlEditor.commit_transaction", inSession),
  rollbackTransaction: action<[]>("gui.sqlEditor.rollback_transaction", inSession),
  setAutoCommit: action<[state: boolean]>("gui.sqlEditor.set_auto_commit", inSession),
  getAutoCommit: query<[], boolean | undefined>("gui.sqlEditor.get_auto_commit", {
    ...inSession,
    returns: (outcome) => isServerFlagOn(resultOf(outcome)),
  }),
  reconnect: action<[]>("gui.sqlEditor.reconnect", inSession),
  killQuery: action<[]>("gui.sqlEditor.kill_query", inSession),
  killSession: action<[]>("gui.sqlEditor.kill_session", inSession),
  getCurrentSchema: query<[], string | undefined>("gui.sqlEditor.get_current_schema", inSession),
  setCurrentSchema: action<[schemaName: string]>("gui.sqlEditor.set_current_schema", inSession),

  ...historyCommands,
  ...accountCommands,
}) {
  readonly interactive = new ShellInteractiveInterface();
  readonly quor = new ShellInterfaceQuor(this.interactive);
  readonly kalo = new ShellInterfaceKalo(this.interactive);

  /** The session serves the REST-service commands alone; no connection is open in an editor. */
  serviceOnlySession = false;

  /** What the session is like, as the backend has told last. */
  session = newSession;
  /** Called when that has changed. */
  onSessionChange?: (former: SessionState) => void;

  private capabilities = this.newCapabilities();

  /** Opens an editor session, or takes the one that is open under this id. */
  override async startSession(id: string): Promise<void> {
    this.switchSession(`sqlEditor.${id}`, false);
    if (this.hasSession) return;
    const result = await this.runWith(startSession, {});
    this.setModuleSessionId(result?.moduleSessionId);
  }

  async startServiceSession(id: string, connection: number, password?: string): Promise<void> {
    this.switchSession(`dbSession.${id}`, true);
    const values = { connection, password };
    const result = await this.runWith(startServiceSession, values, this.interactive);
    this.setModuleSessionId(result?.moduleSessionId);
  }

  override async closeSession(): Promise<void> {
    try {
      if (this.serviceOnlySession) {
        await super.closeSession();
        this.serviceOnlySession = false;
      } else {
        await this.forgetAfter(() => withTimeout(this.runWith(closeSession, {}), closeTimeout));
      }
    } finally {
      this.clearWorkspaceCaches();
    }
  }

  /** Prompts of the backend come to `onData`; they are answered through `interactive`. */
  async openConnection(
    dbConnectionId: number,
    requestId?: string,
    credentials?: { password?: string },
    onData?: DataCallback,
    former?: FormerSession,
  ): Promise<BackendRecord | undefined> {
    if (!this.hasSession) return undefined;
    const { password } = credentials ?? {};
    return this.runWith(openConnection, {
      dbConnectionId,
      password,
      requestId,
      onData,
      ...former,
    });
  }

  /**
   * Runs a statement of the user, who may be asked about what it loads. Resolves with nothing when no session
   * is open.
   */
  execute(...statement: Statement): Promise<SqlExecutionResult | undefined> {
    return this.runStatement(execute, statement, this.interactive);
  }

  isPerformanceSchemaAvailable(): Promise<boolean> {
    return this.capabilities.hasPerformanceSchema();
  }

  getPerformanceReportCapabilities(): Promise<PerformanceReportCapabilities> {
    return this.capabilities.reports();
  }

  isPartialRevokesEnabled(): Promise<boolean> {
    return this.capabilities.hasPartialRevokes();
  }

  clearWorkspaceCaches(): void {
    this.capabilities = this.newCapabilities();
  }

  protected override setModuleSessionId(id?: string): void {
    const { sessionFollowers } = MessageScheduler.get;
    sessionFollowers.delete(this.moduleSessionId ?? "");
    super.setModuleSessionId(id);
    if (id) sessionFollowers.set(id, this.follow);
  }

  private readonly follow = (state?: SessionState): void => {
    const { session } = this;
    const isSame = state?.moduleSessionId === session.moduleSessionId;
    if (isSame && state.number < session.number) return;
    this.session = state ?? {
      ...session,
      isOpen: false,
      inTransaction: false,
      lostTransactions: session.lostTransactions + Number(session.inTransaction),
    };
    this.onSessionChange?.(session);
  };

  private switchSession(key: string, serviceOnly: boolean): void {
    this.clearWorkspaceCaches();
    this.serviceOnlySession = serviceOnly;
    this.moduleSessionLookupId = key;
    this.kalo.moduleSessionLookupId = key;
  }

  private newCapabilities(): ServerCapabilities {
    return new ServerCapabilities((sql) => this.executeService(sql));
  }
}
