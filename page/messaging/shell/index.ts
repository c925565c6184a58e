/** The backend's commands as typed operations, one class for each family. */

export * from "./cloud-records";
export type { BackendRecord } from "./command-family";
export * from "./core";
export * from "./db";
export * from "./db-connection";
export * from "./drav";
export * from "./kalo";
export * from "./kalo-records";
export * from "./legacy";
export * from "./modules";
export * from "./quor";
export type { PerformanceReportCapabilities } from "./server-capabilities";
export * from "./shell-interface";
export * from "./shell-session";
export * from "./sql-editor";
export * from "./tolm";
export * from "./users";
