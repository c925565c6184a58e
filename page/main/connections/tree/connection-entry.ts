import { CdmEntityType, createTreeEntryState } from "../../../app";
import {
  type ConnectionDetails,
  DBType,
  errorText,
  isShellPromptResult,
  ShellPromptReplyType,
  ui,
  uuid,
} from "../../../base";
import {
  type DataCallback,
  type EndpointProbe,
  type FormerSession,
  ShellInterface,
  ShellInterfaceSqlEditor,
  ShellPromptHandler,
} from "../../../messaging";
import { AdminEntry, addAdminSections, offlineAdminPages } from "./administration";
import {
  type CdmEntry,
  type ConnectionAccess,
  type ConnectionEntry,
  type LoadProgress,
  removeFrom,
} from "./cdm-entry";
import { findRestService, type KaloRootEntry, restMetadataSchema } from "./rest-service";
import type { SchemaEntry } from "./schema-objects";

/** What the backend tells of a connection that it has opened. */
interface OpenedConnection {
  info: Pick<ConnectionDetails, (typeof serverDetails)[number]> & {
    connectionId?: number;
    serviceConnectionId?: number;
    version?: string;
  };
}

interface OpeningOptions {
  /** The session is to go on as this one was. */
  former?: FormerSession;
  /** Else a connection whose password is not saved stays closed. */
  mayAsk?: boolean;
}

/** The fields of the record that come with the server's answer. */
const serverDetails = [
  "versionComment",
  "sqlMode",
  "edition",
  "vantorAvailable",
  "qelAvailable",
  "isCloudInstance",
  "hasExplainError",
] as const;

/**
 * A stored connection, and the live one that a page works with. Each entry has a backend session of
 * its own: the tree and every page of a connection use different entries.
 */
export class ConnectionEntryImpl implements ConnectionEntry {
  readonly id = uuid();
  readonly type = CdmEntityType.Connection;
  readonly state = createTreeEntryState();
  readonly backend = new ShellInterfaceSqlEditor();

  schemaEntries: SchemaEntry[] = [];
  /** As last listed. */
  schemaNames: string[] = [];
  kaloEntry?: KaloRootEntry;
  adminEntry?: AdminEntry;

  isOffline = false;
  offlineProbe?: EndpointProbe;
  open = false;
  /** The user's schema, while the session works in that of a result. */
  ownSchema?: string;
  hasNamesAtStake = false;

  /** Where the session was opened. The record can be edited while it goes on. */
  private address?: Pick<ConnectionDetails, "options" | "useSSH" | "useQUOR">;
  private parentEntry?: CdmEntry;
  private connectionId?: number;
  private serviceId?: number;
  /** Who asks meanwhile waits for the same session. */
  private opening?: Promise<boolean>;

  constructor(
    public caption: string,
    public details: ConnectionDetails,
    readonly accessManager: ConnectionAccess,
  ) {}

  /** So that every entry leads to its connection the same way. */
  get connection(): ConnectionEntryImpl {
    return this;
  }

  get isOpen(): boolean {
    return this.open;
  }

  /** The server's number for the session that runs the user's statements. */
  get userConnectionId(): number | undefined {
    return this.connectionId;
  }

  /** The record as it holds for the session. */
  get sessionDetails(): ConnectionDetails {
    return { ...this.details, ...this.address };
  }

  get serviceConnectionId(): number | undefined {
    return this.serviceId;
  }

  get parent(): CdmEntry | undefined {
    return this.parentEntry;
  }

  /** A connection knows its folder by path, so that follows. */
  set parent(entry: CdmEntry | undefined) {
    this.parentEntry = entry;
    this.updateFolderPath();
  }

  updateFolderPath(): void {
    const captions: string[] = [];
    for (let above = this.parent; above; above = above.parent) captions.unshift(above.caption);
    this.details.folderPath = captions.join("/") || "/";
  }

  get currentSchema(): string {
    return this.ownSchema ?? this.backend.session.currentSchema;
  }

  /** Doesn't wait for the backend: `setCurrentSchema` does. */
  set currentSchema(name: string) {
    this.setCurrentSchema(name).catch((error) => {
      void ui.showErrorMessage(`Cannot set current database schema: ${errorText(error)}`);
    });
  }

  async setCurrentSchema(name: string): Promise<void> {
    if (name !== this.currentSchema) await this.backend.setCurrentSchema(name);
  }

  /** Opens the connection and lists its schemas. False when the user didn't give the password. */
  initialize(progress?: LoadProgress, options: OpeningOptions = {}): Promise<boolean> {
    this.opening ??= this.start(progress, options).finally(() => {
      this.opening = undefined;
    });
    return this.opening;
  }

  /** Opens a lost session again, as it was and where it was: the record can be another by now. */
  resume(progress?: LoadProgress): Promise<boolean> {
    if (!this.address) return this.initialize(progress);
    const { autoCommit, currentSchema, sqlMode } = this.backend.session;
    const former = { autoCommit, currentSchema, sqlMode };
    return this.initialize(progress, { former: { connection: this.sessionDetails, former } });
  }

  /** For what the page asks on its own account: a session without any children. */
  async initializeServiceOnly(progress?: LoadProgress): Promise<boolean> {
    progress?.("Starting DB service session...");
    await this.backend.startServiceSession(`CDM_${this.id}`, this.details.id);
    this.open = true;
    this.state.initialized = true;
    progress?.();
    return true;
  }

  /** Shows what can be done while the server doesn't answer. */
  initializeOffline(probe: EndpointProbe): boolean {
    this.open = false;
    this.isOffline = true;
    this.offlineProbe = probe;
    this.schemaEntries = [];
    this.kaloEntry = undefined;
    this.provideAdminEntry(offlineAdminPages);
    this.state.initialized = true;
    return true;
  }

  /** Opens the session anew when it was lost, say with a backend that has ended. */
  async refresh(progress?: LoadProgress): Promise<boolean> {
    if (!this.state.initialized || !this.backend.hasSession) return this.resume(progress);
    await this.updateChildren(progress);
    await this.accessManager.updateEntry(this, progress);
    return true;
  }

  getChildren(): CdmEntry[] {
    const { adminEntry, kaloEntry, schemaEntries } = this;
    return [kaloEntry, adminEntry, ...schemaEntries].filter((entry) => entry !== undefined);
  }

  removeChild(child: CdmEntry): boolean {
    return removeFrom(this.schemaEntries, child);
  }

  /** Lists what is directly below the connection, apart from the schema entries. */
  async updateChildren(progress?: LoadProgress): Promise<void> {
    this.provideAdminEntry();
    progress?.("Determining KALO support...");
    this.schemaNames = await this.backend.getCatalogObjects("Schema");
    if (this.details.dbType !== DBType.Ostra || !this.schemaNames.includes(restMetadataSchema)) {
      this.kaloEntry = undefined;
    } else if (!this.kaloEntry) {
      const found = await findRestService(this);
      if (found === "updating") return;
      this.kaloEntry = found;
    }
    progress?.("");
  }

  close(): Promise<void> {
    return this.closeConnection();
  }

  async closeConnection(): Promise<void> {
    await this.endSession();
    this.address = undefined;
    this.kaloEntry = undefined;
    this.adminEntry = undefined;
    this.schemaEntries = [];
  }

  /** What is listed stays: who did not sign in is asked again when he wants something there. */
  private async endSession(): Promise<void> {
    try {
      await this.backend.closeSession();
    } catch {
      // The session is gone either way.
    }
    this.open = false;
    this.state.initialized = false;
  }

  private async start(
    progress: LoadProgress | undefined,
    options: OpeningOptions,
  ): Promise<boolean> {
    this.isOffline = false;
    try {
      progress?.("Starting editor session...");
      await this.backend.startSession(`CDM_${this.id}`);
      progress?.("Session created, opening new connection...");
      if (this.details.dbType === DBType.Sqlite && !options.former)
        await this.provideDatabaseFile();
      this.open = await this.openConnection(progress, options);
      if (this.open) {
        // Offline, it had only what can be done without a server.
        if (this.offlineProbe) this.adminEntry = undefined;
        this.offlineProbe = undefined;
        await this.updateChildren(progress);
        await this.accessManager.updateEntry(this, progress);
        this.state.initialized = true;
      } else {
        await this.endSession();
      }
      progress?.();
      return this.open;
    } catch (error) {
      await this.endSession();
      throw new Error("The connection could not be opened:", { cause: error });
    }
  }

  /** Resolves with true once the server has told about itself. */
  private async openConnection(
    progress: LoadProgress | undefined,
    { former, mayAsk = true }: OpeningOptions,
  ): Promise<boolean> {
    const credentials = await this.accessManager.getCredentials();
    const { backend, details } = this;
    let opened: OpenedConnection | undefined;
    const take: DataCallback = ({ result }, requestId) => {
      const { interactive } = backend;
      if (typeof result === "string") {
        progress?.(result);
      } else if (isShellPromptResult(result) && !mayAsk) {
        void interactive.sendReply(requestId, ShellPromptReplyType.Cancel, "");
      } else if (isShellPromptResult(result)) {
        const maySavePassword = credentials === undefined;
        ShellPromptHandler.handleShellPrompt(result, requestId, interactive, maySavePassword);
      } else if ((result as OpenedConnection | undefined)?.info) {
        opened = result as OpenedConnection;
      }
      return true;
    };
    await backend.openConnection(details.id, uuid(), credentials, take, former);
    if (!opened) return false;

    const { options, useQUOR, useSSH } = former?.connection ?? details;
    this.address = { options, useQUOR, useSSH };
    const { info } = opened as OpenedConnection;
    this.connectionId = info.connectionId;
    this.serviceId = info.serviceConnectionId;
    if (info.version) {
      const [major, minor = 0, patch = 0] = info.version
        .split(".")
        .map((part) => parseInt(part, 10));
      details.version = major * 10_000 + minor * 100 + patch;
    }
    for (const field of serverDetails) Object.assign(details, { [field]: info[field] });
    return true;
  }

  /** A database file that doesn't exist yet is made when it is first opened. */
  private async provideDatabaseFile(): Promise<void> {
    const { dbFile = "" } = this.details.options;
    if (await ShellInterface.core.validatePath(dbFile)) return;
    try {
      await ShellInterface.core.createDatabaseFile(dbFile);
    } catch (error) {
      throw new Error("DB Creation Error", { cause: error });
    }
    void ui.showWarningMessage(
      `There was no file "${dbFile}", so an empty database was created there. If your database lies somewhere else, edit the connection.`,
    );
  }

  private provideAdminEntry(only?: ReadonlySet<string>): void {
    if (this.details.dbType !== DBType.Ostra || this.adminEntry) return;
    this.adminEntry = new AdminEntry(this);
    addAdminSections(this.adminEntry, only);
  }
}
