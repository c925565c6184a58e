/** The records that travel between page and backend, one JSON object a line, keys in snake case. */

export interface RequestLine {
  request_id: string;
  /** "execute" for a command, else the name of a special request such as "authenticate". */
  request: string;
  command?: string;
  args?: Record<string, unknown>;
  kwargs?: Record<string, unknown>;
  [field: string]: unknown;
}

export type ReplyStateType = "PENDING" | "OK" | "ERROR" | "CANCELLED";

export interface ReplyState {
  type: ReplyStateType;
  msg: string;
  /** The error number of the server or client, with "ERROR" only. */
  code?: number;
}

export interface ReplyLine {
  request_id: string;
  request_state: ReplyState;
  /** Set on the last "OK" of a request. */
  done?: boolean;
  result?: unknown;
  /** With the last line of each request in an editor's session, and when that session is lost. */
  session?: SessionLine;
  [field: string]: unknown;
}

/** What the session that runs a user's statements is like now. */
export interface SessionLine {
  module_session_id: string;
  /** Counts up: of two lines, the one with the higher number holds. */
  number: number;
  is_open: boolean;
  current_schema: string;
  auto_commit: boolean;
  /** There is something that a commit would keep and the end of the session would undo. */
  in_transaction: boolean;
  sql_mode: string;
  /** How many transactions have been rolled back without the user's doing. */
  lost_transactions: number;
}
