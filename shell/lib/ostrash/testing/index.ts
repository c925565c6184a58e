/** What tests use to run a real backend. */
export { BackendClient, BackendError, type RunOptions, type StartOptions } from "./backend-client";
export { buildBackend } from "./build-backend";
export { openSqlite, type ResultSet, TestConnection } from "./test-connection";
