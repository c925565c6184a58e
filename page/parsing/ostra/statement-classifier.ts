import { Token } from "antlr4ng";
import { QueryType } from "../../base/statement-kinds";
import * as Tokens from "./generated/tokens";
import type { OstraBaseLexer } from "./ostra-base-lexer";

const end = Token.EOF;

/** What a token decides: the kind itself, or how to read on. */
type Decision = QueryType | ((lexer: OstraBaseLexer) => QueryType);

/** Rows of [tokens, decision]; the first row that holds a token counts. */
type Table = readonly (readonly [readonly number[], Decision])[];

const next = (lexer: OstraBaseLexer) => lexer.nextDefaultChannelToken().type;

const decide = (decision: Decision, lexer: OstraBaseLexer): QueryType =>
  typeof decision === "function" ? decision(lexer) : decision;

function choose(type: number, table: Table, other: Decision, lexer: OstraBaseLexer): QueryType {
  return decide(table.find(([types]) => types.includes(type))?.[1] ?? other, lexer);
}

/** A decision by the next token. */
const byNext =
  (table: Table, other: Decision): Decision =>
  (lexer) =>
    choose(next(lexer), table, other, lexer);

/** The common case: an incomplete statement is ambiguous. */
const unlessEnd = (table: Table, other: Decision): Decision =>
  byNext([[[end], QueryType.Ambiguous], ...table], other);

const alter = unlessEnd(
  [
    [[Tokens.DATABASE_SYMBOL], QueryType.AlterDatabase],
    [[Tokens.LOGFILE_SYMBOL], QueryType.AlterLogFileGroup],
    [[Tokens.FUNCTION_SYMBOL], QueryType.AlterFunction],
    [[Tokens.PROCEDURE_SYMBOL], QueryType.AlterProcedure],
    [[Tokens.SERVER_SYMBOL], QueryType.AlterServer],
    [
      [Tokens.TABLE_SYMBOL, Tokens.ONLINE_SYMBOL, Tokens.OFFLINE_SYMBOL, Tokens.IGNORE_SYMBOL],
      QueryType.AlterTable,
    ],
    [[Tokens.TABLESPACE_SYMBOL], QueryType.AlterTableSpace],
    [[Tokens.EVENT_SYMBOL], QueryType.AlterEvent],
    [[Tokens.VIEW_SYMBOL, Tokens.ALGORITHM_SYMBOL], QueryType.AlterView],
    [
      [Tokens.DEFINER_SYMBOL],
      afterDefiner([
        [[Tokens.EVENT_SYMBOL], QueryType.AlterEvent],
        [[Tokens.SQL_SYMBOL, Tokens.VIEW_SYMBOL], QueryType.AlterView],
      ]),
    ],
    [[Tokens.USER_SYMBOL], QueryType.AlterUser],
    [[Tokens.REST_SYMBOL], QueryType.Rest],
  ],
  QueryType.Unknown,
);

/** With a definer, only what follows the name tells a loadable function from a stored one. */
function createFunctionWithDefiner(lexer: OstraBaseLexer): QueryType {
  if (!lexer.isIdentifier(next(lexer))) return QueryType.Ambiguous;
  return next(lexer) === Tokens.RETURNS_SYMBOL ? QueryType.CreateUdf : QueryType.CreateFunction;
}

const createTable: Table = [
  [[end], QueryType.Ambiguous],
  [[Tokens.TEMPORARY_SYMBOL, Tokens.TABLE_SYMBOL], QueryType.CreateTable],
  [
    [
      Tokens.ONLINE_SYMBOL,
      Tokens.OFFLINE_SYMBOL,
      Tokens.INDEX_SYMBOL,
      Tokens.UNIQUE_SYMBOL,
      Tokens.FULLTEXT_SYMBOL,
      Tokens.SPATIAL_SYMBOL,
    ],
    QueryType.CreateIndex,
  ],
  [[Tokens.DATABASE_SYMBOL], QueryType.CreateDatabase],
  [[Tokens.TRIGGER_SYMBOL], QueryType.CreateTrigger],
  [
    [Tokens.DEFINER_SYMBOL],
    afterDefiner([
      [[Tokens.EVENT_SYMBOL], QueryType.CreateEvent],
      [[Tokens.VIEW_SYMBOL, Tokens.SQL_SYMBOL], QueryType.CreateView],
      [[Tokens.PROCEDURE_SYMBOL], QueryType.CreateProcedure],
      [[Tokens.FUNCTION_SYMBOL], createFunctionWithDefiner],
      [[Tokens.AGGREGATE_SYMBOL], QueryType.CreateUdf],
      [[Tokens.TRIGGER_SYMBOL], QueryType.CreateTrigger],
    ]),
  ],
  [[Tokens.VIEW_SYMBOL, Tokens.ALGORITHM_SYMBOL], QueryType.CreateView],
  [[Tokens.EVENT_SYMBOL], QueryType.CreateEvent],
  [[Tokens.FUNCTION_SYMBOL], QueryType.CreateFunction],
  [[Tokens.AGGREGATE_SYMBOL], QueryType.CreateUdf],
  [[Tokens.PROCEDURE_SYMBOL], QueryType.CreateProcedure],
  [[Tokens.LOGFILE_SYMBOL], QueryType.CreateLogFileGroup],
  [[Tokens.SERVER_SYMBOL], QueryType.CreateServer],
  [[Tokens.TABLESPACE_SYMBOL], QueryType.CreateTableSpace],
  [[Tokens.USER_SYMBOL], QueryType.CreateUser],
  [[Tokens.REST_SYMBOL], QueryType.Rest],
];

function create(lexer: OstraBaseLexer): QueryType {
  let type = next(lexer);
  if (type === Tokens.OR_SYMBOL) {
    type = next(lexer);
    if (type === Tokens.REPLACE_SYMBOL) type = next(lexer);
  }
  return choose(type, createTable, QueryType.Unknown, lexer);
}

const drop = unlessEnd(
  [
    [[Tokens.DATABASE_SYMBOL], QueryType.DropDatabase],
    [[Tokens.EVENT_SYMBOL], QueryType.DropEvent],
    [[Tokens.PROCEDURE_SYMBOL], QueryType.DropProcedure],
    [[Tokens.FUNCTION_SYMBOL], QueryType.DropFunction],
    [[Tokens.ONLINE_SYMBOL, Tokens.OFFLINE_SYMBOL, Tokens.INDEX_SYMBOL], QueryType.DropIndex],
    [[Tokens.LOGFILE_SYMBOL], QueryType.DropLogfileGroup],
    [[Tokens.SERVER_SYMBOL], QueryType.DropServer],
    [[Tokens.TEMPORARY_SYMBOL, Tokens.TABLE_SYMBOL, Tokens.TABLES_SYMBOL], QueryType.DropTable],
    [[Tokens.TABLESPACE_SYMBOL], QueryType.DropTablespace],
    [[Tokens.TRIGGER_SYMBOL], QueryType.DropTrigger],
    [[Tokens.VIEW_SYMBOL], QueryType.DropView],
    [[Tokens.PREPARE_SYMBOL], QueryType.Deallocate],
    [[Tokens.USER_SYMBOL], QueryType.DropUser],
    [[Tokens.REST_SYMBOL], QueryType.Rest],
  ],
  QueryType.Unknown,
);

const load = unlessEnd(
  [
    [
      [Tokens.DATA_SYMBOL],
      unlessEnd([[[Tokens.FROM_SYMBOL], QueryType.LoadDataMaster]], QueryType.LoadData),
    ],
    [[Tokens.XML_SYMBOL], QueryType.LoadXML],
    [[Tokens.TABLE_SYMBOL], QueryType.LoadTableMaster],
    [[Tokens.INDEX_SYMBOL], QueryType.LoadIndex],
  ],
  QueryType.Unknown,
);

function parenthesis(lexer: OstraBaseLexer): QueryType {
  let type = next(lexer);
  while (type === Tokens.OPEN_PAR_SYMBOL) type = next(lexer);
  if (type === end) return QueryType.Ambiguous;
  return type === Tokens.SELECT_SYMBOL ? QueryType.Select : QueryType.Unknown;
}

function rollback(lexer: OstraBaseLexer): QueryType {
  let type = next(lexer);
  if (type === Tokens.WORK_SYMBOL) type = next(lexer);
  return type === Tokens.TO_SYMBOL ? QueryType.RollbackSavePoint : QueryType.RollbackWork;
}

function set(lexer: OstraBaseLexer): QueryType {
  const token = lexer.nextDefaultChannelToken();
  if (token.type === Tokens.PASSWORD_SYMBOL) return QueryType.SetPassword;
  if (token.type === Tokens.TRANSACTION_SYMBOL) return QueryType.SetTransaction;
  const isAutoCommit =
    token.type === Tokens.IDENTIFIER && token.text?.toLowerCase() === "autocommit";
  return isAutoCommit ? QueryType.SetAutoCommit : QueryType.Set;
}

function showCount(lexer: OstraBaseLexer): QueryType {
  for (const type of [Tokens.OPEN_PAR_SYMBOL, Tokens.MULT_OPERATOR, Tokens.CLOSE_PAR_SYMBOL]) {
    if (next(lexer) !== type) return QueryType.Show;
  }
  const what: Table = [
    [[Tokens.WARNINGS_SYMBOL], QueryType.ShowWarnings],
    [[Tokens.ERRORS_SYMBOL], QueryType.ShowErrors],
  ];
  return choose(next(lexer), what, QueryType.Show, lexer);
}

const showTable: Table = [
  [[end], QueryType.Show],
  [
    [Tokens.GLOBAL_SYMBOL, Tokens.LOCK_SYMBOL, Tokens.SESSION_SYMBOL],
    byNext(
      [
        [[end], QueryType.Show],
        [[Tokens.STATUS_SYMBOL], QueryType.ShowStatus],
      ],
      QueryType.ShowVariables,
    ),
  ],
  [[Tokens.BINARY_SYMBOL], QueryType.ShowBinaryLogs],
  [[Tokens.BINLOG_SYMBOL], QueryType.ShowBinLogEvents],
  [[Tokens.RELAYLOG_SYMBOL], QueryType.ShowRelayLogEvents],
  [[Tokens.CHAR_SYMBOL, Tokens.CHARSET_SYMBOL], QueryType.ShowCharset],
  [[Tokens.COLLATION_SYMBOL], QueryType.ShowCollation],
  [[Tokens.COLUMNS_SYMBOL], QueryType.ShowColumns],
  [[Tokens.COUNT_SYMBOL], showCount],
  [
    [Tokens.CREATE_SYMBOL],
    byNext(
      [
        [[Tokens.DATABASE_SYMBOL], QueryType.ShowCreateDatabase],
        [[Tokens.EVENT_SYMBOL], QueryType.ShowCreateEvent],
        [[Tokens.FUNCTION_SYMBOL], QueryType.ShowCreateFunction],
        [[Tokens.PROCEDURE_SYMBOL], QueryType.ShowCreateProcedure],
        [[Tokens.TABLE_SYMBOL], QueryType.ShowCreateTable],
        [[Tokens.TRIGGER_SYMBOL], QueryType.ShowCreateTrigger],
        [[Tokens.VIEW_SYMBOL], QueryType.ShowCreateView],
        [[Tokens.REST_SYMBOL], QueryType.Rest],
      ],
      QueryType.Show,
    ),
  ],
  [[Tokens.DATABASES_SYMBOL], QueryType.ShowDatabases],
  [[Tokens.ENGINE_SYMBOL], QueryType.ShowEngineStatus],
  [[Tokens.STORAGE_SYMBOL, Tokens.ENGINES_SYMBOL], QueryType.ShowStorageEngines],
  [[Tokens.ERRORS_SYMBOL], QueryType.ShowErrors],
  [[Tokens.EVENTS_SYMBOL], QueryType.ShowEvents],
  [
    [Tokens.FUNCTION_SYMBOL],
    unlessEnd([[[Tokens.CODE_SYMBOL], QueryType.ShowFunctionCode]], QueryType.ShowFunctionStatus),
  ],
  [[Tokens.GRANT_SYMBOL], QueryType.ShowGrants],
  [[Tokens.INDEX_SYMBOL, Tokens.INDEXES_SYMBOL, Tokens.KEY_SYMBOL], QueryType.ShowIndexes],
  [[Tokens.MASTER_SYMBOL], QueryType.ShowMasterStatus],
  [[Tokens.OPEN_SYMBOL], QueryType.ShowOpenTables],
  [[Tokens.PLUGIN_SYMBOL, Tokens.PLUGINS_SYMBOL], QueryType.ShowPlugins],
  [
    [Tokens.PROCEDURE_SYMBOL],
    byNext(
      [
        [[end], QueryType.Show],
        [[Tokens.STATUS_SYMBOL], QueryType.ShowProcedureStatus],
      ],
      QueryType.ShowProcedureCode,
    ),
  ],
  [[Tokens.PRIVILEGES_SYMBOL], QueryType.ShowPrivileges],
  [[Tokens.FULL_SYMBOL, Tokens.PROCESSLIST_SYMBOL], QueryType.ShowProcessList],
  [[Tokens.PROFILE_SYMBOL], QueryType.ShowProfile],
  [[Tokens.PROFILES_SYMBOL], QueryType.ShowProfiles],
  [
    [Tokens.SLAVE_SYMBOL],
    unlessEnd([[[Tokens.HOSTS_SYMBOL], QueryType.ShowSlaveHosts]], QueryType.ShowSlaveStatus),
  ],
  [[Tokens.STATUS_SYMBOL], QueryType.ShowStatus],
  [[Tokens.VARIABLES_SYMBOL], QueryType.ShowVariables],
  [[Tokens.TABLE_SYMBOL], QueryType.ShowTableStatus],
  [[Tokens.TABLES_SYMBOL], QueryType.ShowTables],
  [[Tokens.TRIGGERS_SYMBOL], QueryType.ShowTriggers],
  [[Tokens.WARNINGS_SYMBOL], QueryType.ShowWarnings],
  [[Tokens.REST_SYMBOL], QueryType.Rest],
];

function show(lexer: OstraBaseLexer): QueryType {
  let type = next(lexer);
  if (type === Tokens.FULL_SYMBOL) type = next(lexer);
  return choose(type, showTable, QueryType.Unknown, lexer);
}

function explain(lexer: OstraBaseLexer): QueryType {
  const type = next(lexer);
  if (type === end) return QueryType.Ambiguous;
  const changes = [
    Tokens.DELETE_SYMBOL,
    Tokens.INSERT_SYMBOL,
    Tokens.REPLACE_SYMBOL,
    Tokens.UPDATE_SYMBOL,
  ];
  const isChange = type === Tokens.EXTENDED_SYMBOL && changes.includes(next(lexer));
  if (isChange) return QueryType.ExplainStatement;
  // A word that need not be quoted as a name is taken for a table, as the server does.
  const isTable = type === Tokens.DOT_SYMBOL || lexer.isIdentifier(type);
  return isTable ? QueryType.ExplainTable : QueryType.ExplainStatement;
}

const statements: Table = [
  [[Tokens.ALTER_SYMBOL], alter],
  [[Tokens.CREATE_SYMBOL], create],
  [[Tokens.DROP_SYMBOL], drop],
  [[Tokens.TRUNCATE_SYMBOL], QueryType.TruncateTable],
  [[Tokens.CALL_SYMBOL], QueryType.Call],
  [[Tokens.DELETE_SYMBOL], QueryType.Delete],
  [[Tokens.DO_SYMBOL], QueryType.Do],
  [[Tokens.HANDLER_SYMBOL], QueryType.Handler],
  [[Tokens.INSERT_SYMBOL], QueryType.Insert],
  [[Tokens.LOAD_SYMBOL], load],
  [[Tokens.REPLACE_SYMBOL], QueryType.Replace],
  [[Tokens.SELECT_SYMBOL], QueryType.Select],
  [[Tokens.TABLE_SYMBOL], QueryType.Table],
  [[Tokens.VALUES_SYMBOL], QueryType.Values],
  [[Tokens.UPDATE_SYMBOL], QueryType.Update],
  [[Tokens.OPEN_PAR_SYMBOL], parenthesis],
  [
    [Tokens.START_SYMBOL],
    unlessEnd([[[Tokens.TRANSACTION_SYMBOL], QueryType.StartTransaction]], QueryType.StartSlave),
  ],
  [[Tokens.BEGIN_SYMBOL], QueryType.BeginWork],
  [[Tokens.COMMIT_SYMBOL], QueryType.Commit],
  [[Tokens.ROLLBACK_SYMBOL], rollback],
  [[Tokens.SET_SYMBOL], set],
  [[Tokens.SAVEPOINT_SYMBOL], QueryType.SavePoint],
  [[Tokens.RELEASE_SYMBOL], QueryType.ReleaseSavePoint],
  [[Tokens.LOCK_SYMBOL], QueryType.Lock],
  [[Tokens.UNLOCK_SYMBOL], QueryType.Unlock],
  [[Tokens.XA_SYMBOL], QueryType.XA],
  [[Tokens.PURGE_SYMBOL], QueryType.Purge],
  [[Tokens.CHANGE_SYMBOL], QueryType.ChangeMaster],
  [
    [Tokens.RESET_SYMBOL],
    byNext(
      [
        [[Tokens.MASTER_SYMBOL], QueryType.ResetMaster],
        [[Tokens.SLAVE_SYMBOL], QueryType.ResetSlave],
      ],
      QueryType.Reset,
    ),
  ],
  [[Tokens.STOP_SYMBOL], QueryType.StopSlave],
  [[Tokens.PREPARE_SYMBOL], QueryType.Prepare],
  [[Tokens.EXECUTE_SYMBOL], QueryType.Execute],
  [[Tokens.DEALLOCATE_SYMBOL], QueryType.Deallocate],
  [
    [Tokens.GRANT_SYMBOL],
    unlessEnd([[[Tokens.PROXY_SYMBOL], QueryType.GrantProxy]], QueryType.Grant),
  ],
  [
    [Tokens.RENAME_SYMBOL],
    unlessEnd([[[Tokens.USER_SYMBOL], QueryType.RenameUser]], QueryType.RenameTable),
  ],
  [
    [Tokens.REVOKE_SYMBOL],
    unlessEnd([[[Tokens.PROXY_SYMBOL], QueryType.RevokeProxy]], QueryType.Revoke),
  ],
  [[Tokens.ANALYZE_SYMBOL], QueryType.AnalyzeTable],
  [[Tokens.CHECK_SYMBOL], QueryType.CheckTable],
  [[Tokens.CHECKSUM_SYMBOL], QueryType.ChecksumTable],
  [[Tokens.OPTIMIZE_SYMBOL], QueryType.OptimizeTable],
  [[Tokens.REPAIR_SYMBOL], QueryType.RepairTable],
  [[Tokens.BACKUP_SYMBOL], QueryType.BackUpTable],
  [[Tokens.RESTORE_SYMBOL], QueryType.RestoreTable],
  [[Tokens.INSTALL_SYMBOL], QueryType.InstallPlugin],
  [[Tokens.UNINSTALL_SYMBOL], QueryType.UninstallPlugin],
  [[Tokens.SHOW_SYMBOL], show],
  [[Tokens.CACHE_SYMBOL], QueryType.CacheIndex],
  [[Tokens.FLUSH_SYMBOL], QueryType.Flush],
  [[Tokens.KILL_SYMBOL], QueryType.Kill],
  [[Tokens.EXPLAIN_SYMBOL, Tokens.DESCRIBE_SYMBOL, Tokens.DESC_SYMBOL], explain],
  [[Tokens.HELP_SYMBOL], QueryType.Help],
  [[Tokens.USE_SYMBOL], byNext([[[Tokens.REST_SYMBOL], QueryType.RestUse]], QueryType.Use)],
];

/** What kind of statement the lexer's input is. Reads only the few tokens that decide it. */
export function determineQueryType(lexer: OstraBaseLexer): QueryType {
  return choose(next(lexer), statements, QueryType.Unknown, lexer);
}

/** A decision by the token after a clause such as `DEFINER = 'user'@'host'`. */
function afterDefiner(table: Table): Decision {
  return (lexer) => {
    const type = skipDefiner(lexer);
    return type === undefined ? QueryType.Ambiguous : choose(type, table, QueryType.Unknown, lexer);
  };
}

/** Reads a definer clause after the word DEFINER. Gives the token that follows, if it is sound. */
function skipDefiner(lexer: OstraBaseLexer): number | undefined {
  const isName = (type: number) =>
    type === Tokens.SINGLE_QUOTED_TEXT || (type !== end && lexer.isIdentifier(type));
  const unlessAtEnd = (type: number) => (type === end ? undefined : type);

  if (next(lexer) !== Tokens.EQUAL_OPERATOR) return undefined;
  const user = next(lexer);
  if (user !== Tokens.CURRENT_USER_SYMBOL && !isName(user)) return undefined;
  const after = next(lexer);
  if (user === Tokens.CURRENT_USER_SYMBOL) {
    if (after !== Tokens.OPEN_PAR_SYMBOL) return after;
    return next(lexer) === Tokens.CLOSE_PAR_SYMBOL ? unlessAtEnd(next(lexer)) : undefined;
  }
  if (after === Tokens.AT_TEXT_SUFFIX) return next(lexer);
  if (after !== Tokens.AT_SIGN_SYMBOL) return after;
  return isName(next(lexer)) ? unlessAtEnd(next(lexer)) : undefined;
}
