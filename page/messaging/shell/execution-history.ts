import { action, type BackendRecord, query } from "./command-family";

/** What the user has run, by connection. */
export const historyCommands = {
  addExecutionHistoryEntry: query<
    [connectionId: number, code: string, languageId: string, profileId?: number],
    BackendRecord
  >("gui.sqlEditor.add_execution_history_entry"),
  getExecutionHistoryEntry: query<
    [connectionId: number, index: number, profileId?: number],
    BackendRecord
  >("gui.sqlEditor.get_execution_history_entry"),
  getExecutionHistoryEntries: query<
    [connectionId: number, truncateCodeLength?: number, languageId?: string, profileId?: number],
    BackendRecord[]
  >("gui.sqlEditor.get_execution_history_entries", {
    defaults: { truncateCodeLength: -1 },
  }),
  removeExecutionHistoryEntry: action<[connectionId: number, index: number, profileId?: number]>(
    "gui.sqlEditor.remove_execution_history_entry",
  ),
};
