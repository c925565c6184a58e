/** The workspaces that are always there; those of connections have ids of their own. */

/** Shows the connections. */
export const homeWorkspaceId = "__workspace_home__";
/** Holds what belongs to no connection: shell sessions, files and diagrams. */
export const generalWorkspaceId = "__workspace_general__";
export const debuggerWorkspaceId = "__workspace_debugger__";
export const debuggerPageId = "__workspace_debugger_page__";

/** The keys of the run commands, as the host's menus write them. */
export const executeAccelerator = "CmdOrCtrl+Enter";
export const executeCurrentAccelerator = "Shift+CmdOrCtrl+Enter";
export const executeAsTextAccelerator = "Alt+Enter";

/** What every document's text model is created with. */
export const editorModelOptions = {
  tabSize: 4,
  indentSize: 4,
  insertSpaces: true,
  defaultEOL: "LF",
  trimAutoWhitespace: true,
} as const;
