import type {} from "../../messaging/hub-events";

declare module "../../messaging/hub-events" {
  interface HubEvents {
    /** For the document on the screen. */
    editorStopExecution: undefined;
    editorCommit: undefined;
    editorRollback: undefined;
    editorToggleAutoCommit: undefined;

    /** A console of this connection has done what it was told. */
    consoleHasRun: { connectionId: number };
  }
}
