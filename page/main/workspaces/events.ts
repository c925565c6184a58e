import type {} from "../../messaging/hub-events";

declare module "../../messaging/hub-events" {
  interface HubEvents {
    /** For the document on the screen. */
    editorStopExecution: undefined;
    editorCommit: undefined;
    editorRollback: undefined;
    editorToggleAutoCommit: undefined;
  }
}
