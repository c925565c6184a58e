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
  [field: string]: unknown;
}
