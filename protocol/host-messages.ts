/** The small command protocol between a page and the host, apart from the backend traffic. */
export interface HostMessage {
  /** The host writes "host", pages write "app". */
  source: string;
  command: string;
  data?: unknown;
}

/** What the pages ask of the desktop host, which has an entry for each. */
export type HostCommand =
  | "closeInstance"
  | "desktopCommandStateChanged"
  | "desktopWindowCloseResponse"
  | "desktopWindowDirtyStateChanged"
  | "editorSaveNotebook"
  | "editorSaveScript"
  | "filesAreWritten"
  | "getApplicationData"
  | "getCommandLineArguments"
  | "migrationAssistantMounted"
  | "migrationStarted"
  | "migrationStopped"
  | "saveFile"
  | "showOpenDialog"
  | "showOpenDialogWithRead"
  | "showPreferences"
  | "showSaveDialog"
  | "startMigrationAssistant"
  | "themeChanged";

/** What the pages tell hosts with views of their own; the desktop host has none and reads none. */
export type HostNews =
  | "applicationDidStart"
  | "codeBlocksUpdate"
  | "connectionAdded"
  | "connectionRemoved"
  | "connectionUpdated"
  | "connectionsUpdated"
  | "documentClosed"
  | "documentOpened"
  | "editorChanged"
  | "editorExecuteOnHost"
  | "refreshConnection"
  | "refreshConnectionGroup"
  | "refreshNimbraTree"
  | "selectConnectionWorkspace"
  | "selectDocument"
  | "sessionAdded"
  | "sessionRemoved"
  | "settingsChanged"
  | "updateKaloRoot"
  | "updateStatusBarItem";

/** What a page reports of one of its commands, so that the application menu can show it. */
export interface DesktopCommandState {
  id: string;
  label?: string;
  accelerator?: string;
  enabled?: boolean;
  checked?: boolean;
}

/** The answer to the question whether a migration may be started now. */
export interface MigrationStartAnswer {
  allowed: boolean;
  message?: string;
}
