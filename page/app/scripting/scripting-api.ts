/**
 * The kinds of messages between the page and its script workers. Both sides read this file, so it
 * imports nothing and keeps its numbers.
 */
export enum ScriptingApi {
  /** The page's own messages: a block to run, and the answers to the worker's SQL requests. */
  Request = 0,
  QueryStatus = 1,
  Print = 2,
  SetGlobalObjectProperty = 3,
  QueryType = 4,
  Result = 5,
  /** Runs SQL and streams the partial results back. */
  RunSqlIterative = 6,
  /** Runs SQL and answers once, with rows keyed by column name. */
  RunSql = 7,
  Graph = 8,
  KaloPrintSdkCode = 9,
  KaloSetCurrentService = 10,
  KaloEditService = 11,
  KaloSetServiceUrl = 12,
  KaloAuthenticate = 13,
  KaloEditSchema = 14,
  KaloEditDbObject = 15,
  KaloExportServiceSdk = 16,
  KaloAddContentSet = 17,
  KaloRefreshSdkCode = 18,
  Done = 19,
}
