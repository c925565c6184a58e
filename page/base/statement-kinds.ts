/**
 * What kind of statement a text is, by its leading keywords. The language worker sends the number
 * and the page compares it: keep the order, append at the end, and import nothing here.
 */
export enum QueryType {
  /** Not recognised. */
  Unknown,
  /** The text ended before its kind was clear. */
  Ambiguous,

  // Data definition.
  AlterDatabase,
  AlterLogFileGroup,
  AlterFunction,
  AlterProcedure,
  AlterLibrary,
  AlterServer,
  AlterTable,
  AlterTableSpace,
  AlterEvent,
  AlterView,
  CreateTable,
  CreateVirtualTable,
  CreateIndex,
  CreateDatabase,
  CreateEvent,
  CreateView,
  CreateRoutine,
  CreateProcedure,
  CreateFunction,
  CreateLibrary,
  CreateUdf,
  CreateTrigger,
  CreateLogFileGroup,
  CreateServer,
  CreateTableSpace,
  DropDatabase,
  DropEvent,
  DropFunction,
  DropProcedure,
  DropLibrary,
  DropIndex,
  DropLogfileGroup,
  DropServer,
  DropTable,
  DropTablespace,
  DropTrigger,
  DropView,
  RenameTable,
  TruncateTable,

  // Data manipulation and queries.
  Call,
  Delete,
  Do,
  Handler,
  Insert,
  LoadData,
  LoadXML,
  Replace,
  Select,
  Table,
  Values,
  Update,

  // Transactions, locking and XA.
  StartTransaction,
  BeginWork,
  Commit,
  RollbackWork,
  SetAutoCommit,
  SetTransaction,
  SavePoint,
  ReleaseSavePoint,
  RollbackSavePoint,
  Lock,
  Unlock,
  XA,

  // Replication.
  Purge,
  ChangeMaster,
  Reset,
  ResetMaster,
  ResetSlave,
  StartSlave,
  StopSlave,
  LoadDataMaster,
  LoadTableMaster,

  // Prepared statements.
  Prepare,
  Execute,
  Deallocate,

  // Accounts and privileges.
  AlterUser,
  CreateUser,
  DropUser,
  GrantProxy,
  Grant,
  RenameUser,
  RevokeProxy,
  Revoke,

  // Table maintenance.
  AnalyzeTable,
  CheckTable,
  ChecksumTable,
  OptimizeTable,
  RepairTable,
  BackUpTable,
  RestoreTable,

  // Plugins.
  InstallPlugin,
  UninstallPlugin,

  // SET.
  Set,
  SetPassword,

  // SHOW.
  Show,
  ShowBinaryLogs,
  ShowBinLogEvents,
  ShowRelayLogEvents,
  ShowCharset,
  ShowCollation,
  ShowColumns,
  ShowCreateDatabase,
  ShowCreateEvent,
  ShowCreateFunction,
  ShowCreateProcedure,
  ShowCreateTable,
  ShowCreateTrigger,
  ShowCreateView,
  ShowDatabases,
  ShowEngineStatus,
  ShowStorageEngines,
  ShowErrors,
  ShowEvents,
  ShowFunctionCode,
  ShowFunctionStatus,
  ShowGrants,
  ShowIndexes,
  ShowMasterStatus,
  ShowOpenTables,
  ShowPlugins,
  ShowProcedureStatus,
  ShowProcedureCode,
  ShowPrivileges,
  ShowProcessList,
  ShowProfile,
  ShowProfiles,
  ShowSlaveHosts,
  ShowSlaveStatus,
  ShowStatus,
  ShowVariables,
  ShowTableStatus,
  ShowTables,
  ShowTriggers,
  ShowWarnings,

  // Other administration.
  CacheIndex,
  Flush,
  Kill,
  LoadIndex,

  // SQLite alone.
  Attach,
  Detach,
  Pragma,
  ReIndex,
  Vacuum,

  // EXPLAIN, HELP and USE.
  ExplainTable,
  ExplainStatement,
  Help,
  Use,

  // Classifies no statement, but ends the classic kinds.
  Sentinel,

  // REST services.
  Rest,
  RestUse,
  RestShow,
}
