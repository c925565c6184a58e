import type { DialogRequest, DialogResponse, ShellReply } from "../base";

/** The data of the hub's events that this folder raises or serves. */
export interface HubEvents {
  /** True when the connection to the backend has opened, false when it has closed. */
  socketStateChanged: boolean;
  /** The backend has announced a web session, as a reply without a request. */
  webSessionStarted: ShellReply;
  /** A copy of what was sent or received, while the scheduler traces. */
  debugger: { request: unknown } | { response: unknown };
  profileLoaded: undefined;
  showDialog: DialogRequest;
  dialogResponse: DialogResponse;
  /** Events to be raised one after the other, each until somebody takes it. */
  job: JobRequest[];
  /** Without data: all settings may have changed. */
  settingsChanged: { key: string; value: unknown } | undefined;
}

/** The events of the features; each tells the form of its data where it is raised. */
export type FeatureEvent =
  | "acceptKaloAuthentication"
  | "addNewConnection"
  | "applicationDidStart"
  | "applicationWillFinish"
  | "cancelKaloAuthentication"
  | "closeDocument"
  | "closeInstance"
  | "codeBlocksUpdate"
  | "connectionAdded"
  | "connectionItemDefaultAction"
  | "connectionRemoved"
  | "connectionsUpdated"
  | "connectionUpdated"
  | "createNewEditor"
  | "dbFileDropped"
  | "desktopCommandStateChanged"
  | "desktopWindowCloseRequested"
  | "desktopWindowCloseResponse"
  | "desktopWindowDirtyStateChanged"
  | "documentClosed"
  | "documentOpened"
  | "duplicateConnection"
  | "editConnection"
  | "editorCaretMoved"
  | "editorChanged"
  | "editorCommit"
  | "editorContextStateChanged"
  | "editorEditScript"
  | "editorExecute"
  | "editorExecuteOnHost"
  | "editorExecuteSelectedOrAll"
  | "editorFind"
  | "editorFormat"
  | "editorInsertText"
  | "editorLoadNotebook"
  | "editorLoadScript"
  | "editorRenameScript"
  | "editorRollback"
  | "editorRunCode"
  | "editorRunCommand"
  | "editorRunScript"
  | "editorSaved"
  | "editorSaveNotebook"
  | "editorSaveScript"
  | "editorSelectStatement"
  | "editorStopExecution"
  | "editorToggleAutoCommit"
  | "editorToggleStopExecutionOnError"
  | "editorValidationDone"
  | "editorVisualExplain"
  | "getApplicationData"
  | "getCommandLineArguments"
  | "hostThemeChange"
  | "message"
  | "migrationAssistantMounted"
  | "migrationStarted"
  | "migrationStopped"
  | "openConnectionWorkspace"
  | "openDocument"
  | "openSession"
  | "profileStateChanged"
  | "refreshConnection"
  | "refreshConnectionGroup"
  | "refreshKaloServiceSdk"
  | "refreshNimbraTree"
  | "removeConnection"
  | "removeSession"
  | "requestKaloAuthentication"
  | "saveFile"
  | "selectConnectionWorkspace"
  | "selectDocument"
  | "selectFile"
  | "sessionAdded"
  | "sessionRemoved"
  | "setApplicationData"
  | "setCommandLineArguments"
  | "showAbout"
  | "showChatOptions"
  | "showCreateLibraryDialog"
  | "showError"
  | "showInfo"
  | "showJdvObjectDialog"
  | "showKaloAuthAppDialog"
  | "showKaloConfigurationDialog"
  | "showKaloContentSetDialog"
  | "showKaloDbObjectDialog"
  | "showKaloSchemaDialog"
  | "showKaloSdkExportDialog"
  | "showKaloServiceDialog"
  | "showKaloUserDialog"
  | "showOpenDialog"
  | "showOpenDialogWithRead"
  | "showPage"
  | "showPreferences"
  | "showSaveDialog"
  | "showTarnpoolNavigator"
  | "showWarning"
  | "sqlModeChanged"
  | "sqlSetCurrentSchema"
  | "sqlShowDataAtPage"
  | "sqlTransactionChanged"
  | "sqlTransactionEnded"
  | "sqlUpdateColumnInfo"
  | "startMigrationAssistant"
  | "statusBarButtonClick"
  | "themeChanged"
  | "updateKaloRoot"
  | "updateShellPrompt"
  | "updateStatusBarItem"
  | "userAuthenticated"
  | "userLoggedOut";

export type HubEventName = keyof HubEvents | FeatureEvent;

export type HubEventData<Name extends HubEventName> = Name extends keyof HubEvents
  ? HubEvents[Name]
  : // biome-ignore lint/suspicious/noExplicitAny: known to the feature alone.
    any;

export type HubHandler<Name extends HubEventName> = (
  data: HubEventData<Name>,
) => boolean | Promise<boolean>;

export interface JobRequest {
  requestType: HubEventName;
  parameter?: unknown;
}
