/** The page's talk with the backend, with the desktop host, and between its own modules. */

export * from "./command-names";
export type { Credentials } from "./credential-cache";
export * from "./desktop-command-registry";
export * from "./hub-events";
export * from "./json-parser";
export * from "./message-scheduler";
export * from "./requisition-hub";
export * from "./semaphore";
export * from "./shell";
export * from "./shell-interactive-interface";
export * from "./shell-prompt-handler";
export * from "./web-session";
