import type { ScriptingApi } from "../../../../app/scripting/scripting-api";

/** A block to be run. */
export interface RunMessage {
  api: ScriptingApi.Request;
  code: string;
  contextId: string;
  /** Lines in front of the user's first one. */
  libCodeLineNumbers: number;
  globalScriptingObject: Record<string, unknown>;
}

/** The page's answer to a request for SQL. */
export interface SqlAnswer {
  api: ScriptingApi.Request;
  contextId: string;
  result?: unknown;
  /** Why the request has failed. */
  failure?: string;
  /** Nothing more comes for this request. */
  final: boolean;
}

/** What a worker sends. The fields depend on the kind of the message. */
export interface ScriptMessage {
  api: ScriptingApi;
  contextId: string;
  final?: boolean;
  [field: string]: unknown;
}
