/** Enums and records of the talk with the backend. Their numbers are stored and compared. */

/** What a reply of the backend means. */
export enum ResponseEventType {
  CancelResponse = -3,
  ErrorResponse = -2,
  /** Marks an outgoing request; no reply ever has it. */
  Request = -1,
  Unknown = 0,
  StartResponse = 1,
  DataResponse = 2,
  EndResponse = 3,
  FinalResponse = 4,
}

export enum ShellPromptReplyType {
  Ok = "OK",
  Cancel = "CANCEL",
}

/** The requests that are no commands. */
export enum SpecialRequest {
  UserAuthenticate = "authenticate",
  LogOut = "logout",
  PromptReply = "prompt_reply",
}

/** The lowest backend version that the page works with: major, minor. */
export const minimumShellVersion: readonly number[] = [8, 1];

/** The kinds of output lines in consoles and result areas. */
export enum MessageType {
  Error,
  Warning,
  Info,
  Text,
  Response,
  Success,
  Log,
}

export enum RunMode {
  Normal,
  LocalUser,
}

/** A reply of the backend with its keys in camel case. */
export interface ShellReply {
  requestId?: string;
  requestState: { type: string; msg: string; code?: number };
  done?: boolean;
  result?: unknown;
  [field: string]: unknown;
}

/** The backend refused a request or failed in it. */
export class ResponseError extends Error {
  override readonly name = "ResponseError";

  /** The whole reply; the error number of the server, if any, is `info.requestState.code`. */
  constructor(readonly info: ShellReply) {
    super(info.requestState.msg);
  }
}

const uriCharacters = "\\w.\\-~!$&'()*+,;=";

/** Finds every connection URI in a text; user, password and host are the groups 4, 6 and 8. */
export const ConnectionUriPattern = new RegExp(
  `((ostra(x)?)://)?([${uriCharacters}%]+)(:([${uriCharacters}%]*))?(@)([${uriCharacters}]+)(:(\\d+))?`,
  "g",
);
