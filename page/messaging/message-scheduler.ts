import type { SessionLine } from "../../protocol/backend-lines";
import { readJson, writeJson } from "../../protocol/exact-json";
import {
  camelToSnakeCase,
  convertSnakeToCamelCase,
  deepMapKeys,
  errorText,
  ResponseError,
  ResponseEventType,
  type ShellReply,
  type SpecialRequest,
  ui,
  uuid,
} from "../base";
import type { ShellCommand } from "./command-names";
import { HostBackendConnection } from "./host-backend-connection";
import { requisitions } from "./requisition-hub";

/** Told of every data reply. True means that it is dealt with, and needs not be kept. */
export type DataCallback = (reply: ShellReply, requestId: string) => boolean | Promise<boolean>;

/** Parts of a profile whose keys are the page's own, and come back as they were written. */
export const profileSections: readonly string[] = ["options", "state"];

export interface BackendRequest {
  requestType: ShellCommand | SpecialRequest;
  /** Fields of the message: `args` and `kwargs` of a command, or those of a special request. */
  parameters?: Record<string, unknown>;
  /** Given by callers that refer to the request while it runs. */
  requestId?: string;
  /** Keys whose values keep their own keys, in the request and in its replies. */
  caseConversionIgnores?: readonly string[];
  onData?: DataCallback;
}

/** What the session that runs a user's statements is like. */
export interface SessionState {
  moduleSessionId: string;
  /** Counts up. */
  number: number;
  isOpen: boolean;
  currentSchema: string;
  autoCommit: boolean;
  /** There is something that a commit would keep and the end of the session would undo. */
  inTransaction: boolean;
  sqlMode: string;
  /** How many transactions have been rolled back without the user's doing. */
  lostTransactions: number;
}

/** One reply, or a list of them for the commands that answer in pieces; empty when cancelled. */
export type Outcome = ShellReply | ShellReply[];

interface PendingRequest {
  protocolType: string;
  caseConversionIgnores?: readonly string[];
  onData?: DataCallback;
  /** What was kept of the replies, in their order; a promise while a callback looks at it. */
  kept: Array<ShellReply | Promise<ShellReply | undefined>>;
  resolve(outcome: Outcome): void;
  reject(error: unknown): void;
}

/** The page's road to the backend: sends requests and settles them with their replies. */
export class MessageScheduler {
  /** The commands that resolve with the list of their replies. */
  static readonly multiResultList: string[] = [
    "gui.core.list_files",
    "gui.db.execute",
    "gui.db.get_catalog_object_names",
    "gui.db.get_libraries_metadata",
    "gui.db.get_routines_metadata",
    "gui.db.get_schema_object_names",
    "gui.db.get_table_object_names",
    "gui.dbConnections.list_db_connections",
    "gui.modules.get_profile_data_tree",
    "gui.shell.complete",
    "gui.sqlEditor.execute",
    "gui.sqlEditor.visual_explain",
  ];

  private static instance?: MessageScheduler;

  /** Shows every message to the communication debugger, which masks secrets as it prints. */
  traceEnabled = false;

  /** The page has ended the connection by itself, and wants no other until it connects again. */
  isResting = false;

  /**
   * Those who are told what the sessions of their users are like, by the ids of module sessions. Without a
   * state when the backend has gone.
   */
  readonly sessionFollowers = new Map<string, (state?: SessionState) => void>();

  private connection?: HostBackendConnection;
  private readonly pending = new Map<string, PendingRequest>();
  private readonly closeListeners: Array<() => void> = [];
  private debugCall = false;

  static get get(): MessageScheduler {
    MessageScheduler.instance ??= new MessageScheduler();
    return MessageScheduler.instance;
  }

  /** While on, an announced web session is a reply to the debugger's request like any other. */
  set inDebugCall(value: boolean) {
    this.debugCall = value;
  }

  get isConnected(): boolean {
    return this.connection?.readyState === HostBackendConnection.OPEN;
  }

  /** Listeners are called when the connection has closed, before the hub's handlers. */
  onDidClose(listener: () => void): void {
    this.closeListeners.push(listener);
  }

  async connect(): Promise<void> {
    if (this.connection && this.connection.readyState !== HostBackendConnection.CLOSED) return;
    this.isResting = false;
    const connection = new HostBackendConnection();
    this.connection = connection;
    let hasOpened = false;
    await new Promise<void>((resolve, reject) => {
      connection.addEventListener("open", () => {
        hasOpened = true;
        requisitions.execute("socketStateChanged", true).then(() => resolve(), reject);
      });
      connection.addEventListener("message", ({ data }) => this.receive(data));
      connection.addEventListener("error", ({ detail }) => {
        const what = "Could not establish a connection to the Davenloft backend";
        void ui.showErrorMessage(`${what}: ${detail}`);
        reject(new Error(detail));
      });
      connection.addEventListener("close", () => this.handleClose(connection, hasOpened));
      connection.connect();
    });
  }

  disconnect(): void {
    this.isResting = true;
    const { connection } = this;
    this.connection = undefined;
    this.abandonRequests();
    try {
      connection?.close();
    } catch (error) {
      console.error(`Internal error while closing websocket: ${errorText(error)}`);
    }
  }

  /**
   * Sends a command, or with `useExecute` off a special request. Resolves when the backend is done
   * and the callback has settled for every reply; rejects with a `ResponseError`.
   */
  sendRequest(request: BackendRequest, useExecute = true): Promise<Outcome> {
    const { requestType, parameters, caseConversionIgnores = [] } = request;
    const message = {
      requestId: request.requestId ?? uuid(),
      request: useExecute ? "execute" : requestType,
      ...(useExecute && { command: requestType }),
      ...parameters,
    };
    const converted = deepMapKeys(message, caseConversionIgnores, (_, key) => {
      return camelToSnakeCase(key);
    });
    // What names another request, as the answer to a prompt does, gets no reply of its own.
    const isOneWay = parameters?.requestId !== undefined;
    const entry = isOneWay ? undefined : { ...request, protocolType: requestType };
    return this.send(converted, message.requestId, entry);
  }

  /** Sends a message as it stands, for the communication debugger. */
  sendRawRequest(message: Record<string, unknown>, onData?: DataCallback): Promise<Outcome> {
    return this.send(message, String(message.request_id), { protocolType: "native", onData });
  }

  private async send(
    message: object,
    requestId: string,
    entry?: Pick<PendingRequest, "protocolType" | "caseConversionIgnores" | "onData">,
  ): Promise<Outcome> {
    const text = writeJson(message);
    if (!this.connection) throw new ResponseError(connectionLost(requestId));
    if (this.traceEnabled) void requisitions.execute("debugger", { request: message });
    if (!entry) {
      this.connection.send(text);
      return [];
    }
    const { protocolType, caseConversionIgnores, onData } = entry;
    return new Promise((resolve, reject) => {
      const pending = { protocolType, caseConversionIgnores, onData, kept: [], resolve, reject };
      this.pending.set(requestId, pending);
      this.connection?.send(text);
    });
  }

  private receive(line: string): void {
    if (!line) return;
    try {
      const reply = readJson(line) as Record<string, unknown> & WireReply;
      if (this.traceEnabled && reply) void requisitions.execute("debugger", { response: reply });
      if (typeof reply?.request_state !== "object" || !reply.request_state) {
        throw new Error("The reply has no state.");
      }
      reply.event_type = eventTypeOf(reply);
      this.dispatch(reply);
    } catch (error) {
      const message = `Could not parse JSON response from Ostra Shell (${errorText(error)}).`;
      void ui.showErrorMessage(message);
      this.fail(headOfReply.exec(line)?.[1] ?? "", message);
    }
  }

  /** Ends a request that would wait for ever. */
  private fail(requestId: string, msg: string): void {
    const entry = this.pending.get(requestId);
    this.pending.delete(requestId);
    entry?.reject(new ResponseError(errorReply(requestId, msg)));
  }

  private dispatch(reply: WireReply): void {
    if (reply.session_uuid !== undefined && !this.debugCall) {
      void requisitions.execute(
        "webSessionStarted",
        convertSnakeToCamelCase(reply, { ignore: profileSections }) as ShellReply,
      );
      return;
    }
    if (reply.session) {
      const state = convertSnakeToCamelCase(reply.session) as unknown as SessionState;
      this.sessionFollowers.get(state.moduleSessionId)?.(state);
    }
    const entry = this.pending.get(reply.request_id ?? "");
    if (!entry) return;
    const converted = convertSnakeToCamelCase(reply, { ignore: entry.caseConversionIgnores });
    this.settle(entry, converted as ShellReply, reply.request_id!);
  }

  private settle(entry: PendingRequest, reply: ShellReply, requestId: string): void {
    const isList = MessageScheduler.multiResultList.includes(entry.protocolType);
    switch (reply.eventType) {
      case ResponseEventType.DataResponse:
        entry.kept.push(entry.onData ? offer(entry.onData, reply, requestId) : reply);
        break;
      case ResponseEventType.EndResponse:
        entry.kept.push(reply);
        resolveWith(entry, (kept) => (isList ? kept : reply));
        break;
      case ResponseEventType.FinalResponse:
        this.pending.delete(requestId);
        resolveWith(entry, (kept) => (isList ? kept : (kept[0] ?? [])));
        break;
      case ResponseEventType.ErrorResponse:
        this.pending.delete(requestId);
        // At once: a callback that never settles must not hide the error.
        entry.reject(new ResponseError(reply));
        break;
      case ResponseEventType.CancelResponse:
        this.pending.delete(requestId);
        // At once, too: nobody wants to know what became of the replies before.
        entry.resolve([]);
        break;
    }
  }

  private handleClose(connection: HostBackendConnection, hasOpened: boolean): void {
    // A newer connection has requests and a session of its own.
    if (this.connection && this.connection !== connection) return;
    this.connection = undefined;
    this.abandonRequests();
    for (const listener of this.closeListeners) listener();
    // Whoever wanted to connect has the reason already.
    if (hasOpened) void requisitions.execute("socketStateChanged", false);
  }

  private abandonRequests(): void {
    for (const [requestId, { reject }] of this.pending) {
      reject(new ResponseError(connectionLost(requestId)));
    }
    this.pending.clear();
    for (const tell of this.sessionFollowers.values()) tell();
    this.sessionFollowers.clear();
  }
}

/** A reply names its request first, so that even a damaged one leads there. */
const headOfReply = /^\s*\{\s*"request_id"\s*:\s*"([^"\\]*)"/;

interface WireReply {
  request_id?: string;
  request_state: { type: string; msg: string };
  done?: boolean;
  session_uuid?: string;
  session?: SessionLine;
  event_type?: ResponseEventType;
}

function eventTypeOf({ request_state: { type, msg }, done }: WireReply): ResponseEventType {
  switch (type) {
    case "ERROR":
      return ResponseEventType.ErrorResponse;
    case "PENDING":
      return msg === "Execution started..."
        ? ResponseEventType.StartResponse
        : ResponseEventType.DataResponse;
    case "OK":
      return done ? ResponseEventType.FinalResponse : ResponseEventType.EndResponse;
    case "CANCELLED":
      return ResponseEventType.CancelResponse;
    default:
      return ResponseEventType.Unknown;
  }
}

/** Shows a reply to the callback, and gives it back when it must be kept. */
function offer(
  onData: DataCallback,
  reply: ShellReply,
  requestId: string,
): Promise<ShellReply | undefined> {
  const offered = (async () => ((await onData(reply, requestId)) ? undefined : reply))();
  // Its failure becomes that of the request, when that settles.
  offered.catch(() => {});
  return offered;
}

/** Settles a request once the callbacks have settled for all its replies up to now. */
function resolveWith(entry: PendingRequest, outcome: (kept: ShellReply[]) => Outcome): void {
  Promise.all(entry.kept)
    .then((replies) => outcome(replies.filter((reply) => reply !== undefined)))
    .then(entry.resolve, entry.reject);
}

function connectionLost(requestId: string): ShellReply {
  return errorReply(requestId, "The connection to the backend was closed.");
}

function errorReply(requestId: string, msg: string): ShellReply {
  return { requestId, requestState: { type: "ERROR", msg } };
}
