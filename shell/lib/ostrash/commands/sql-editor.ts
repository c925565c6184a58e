import { CommandArguments } from "../arguments";
import { engines } from "../engines";
import { DatabaseSession, type FormerState } from "../sessions/database-session";
import { openConnection } from "../sessions/open-connection";
import { sharedPath } from "../user-path";
import type { CommandContext, CommandFamily } from "./command";
import { connectionRecord, sessionArgument } from "./connection-argument";
import { executeStatement } from "./execute-statement";
import { isRestStatement, runRestStatement } from "./rest-sql";
import { allowFile } from "./script-files";

/** The sessions in which the user writes and runs SQL. */
export const sqlEditor = {
  start_session: (_, { moduleSessions }) => ({ module_session_id: moduleSessions.start().id }),
  close_session: (args, { moduleSessions }) => moduleSessions.close(args.text("module_session_id")),

  open_connection: async (args, context, request) => {
    const moduleSession = context.moduleSessions.get(args.text("module_session_id"));
    // A page that was open before goes on with its own record: the stored one can be another by now.
    const connection = args.has("connection")
      ? connectionRecord(args)
      : context.connections.get(args.number("db_connection_id"));
    request.send(`Opening "${connection.caption}"...`);
    const password = args.optionalText("password");
    const former = args.has("former") ? formerState(args) : undefined;
    const editor = await openConnection({ connection, former, password }, context, request);
    try {
      const service = await DatabaseSession.open(editor.target, context.sessions);
      await moduleSession.attach({ editor, service });
      request.send(openedConnection(editor, service));
      takeOver(service, context);
    } catch (error) {
      editor.end();
      throw error;
    }
  },
  reconnect: async (args, context) => {
    const { editorSession, serviceSession } = sessionArgument(args, context);
    await Promise.all([editorSession.reconnect(), serviceSession.reconnect()]);
    takeOver(serviceSession, context);
  },

  execute: async (args, context, request) => {
    const session = sessionArgument(args, context);
    const { editorSession, serviceSession } = session;
    const sql = args.text("sql");
    const { dbType, options } = editorSession.target;
    const isFromScript = args.optionalRecord("options")?.from_script === true;
    if (dbType === "Ostra" && isRestStatement(sql)) {
      return runRestStatement(sql, session, context, request, isFromScript);
    }
    const file = isFromScript ? engines[dbType].fileNamedBy?.(sql, options) : undefined;
    if (file !== undefined) await allowFile(sharedPath(file), session, request);
    await executeStatement(editorSession, args, request);
    const { currentSchema } = editorSession;
    if (currentSchema && currentSchema !== serviceSession.currentSchema) {
      // What is listed and looked up is meant as the user's next statement.
      await serviceSession.call("setCurrentSchema", currentSchema).catch(() => {});
    }
  },
  kill_query: (args, context) =>
    sessionArgument(args, context).editorSession.stopStatement({ keepsTransaction: true }),
  kill_session: (args, context) => sessionArgument(args, context).editorSession.end(),

  start_transaction: (args, context) =>
    sessionArgument(args, context).editorSession.call("startTransaction"),
  commit_transaction: (args, context) =>
    sessionArgument(args, context).editorSession.call("commit"),
  rollback_transaction: (args, context) =>
    sessionArgument(args, context).editorSession.call("rollback"),
  get_auto_commit: (args, context) => sessionArgument(args, context).editorSession.autoCommit,
  set_auto_commit: (args, context) =>
    sessionArgument(args, context).editorSession.call("setAutoCommit", stateOf(args)),

  get_current_schema: (args, context) => sessionArgument(args, context).editorSession.currentSchema,
  set_current_schema: async (args, context) => {
    const schema = args.text("schema_name");
    const { editorSession, serviceSession } = sessionArgument(args, context);
    await editorSession.call("setCurrentSchema", schema);
    await serviceSession.call("setCurrentSchema", schema);
  },

  is_gui_module_backend: () => true,
  get_gui_module_display_info: () => ({ name: "SQL Editor", description: "Runs SQL statements" }),
} satisfies Partial<CommandFamily<"gui.sqlEditor">>;

/** What works for a server by itself may need a new password, as when the server comes from elsewhere. */
function takeOver(session: DatabaseSession, { backups, rest, userId }: CommandContext): void {
  void rest.takeOver(session, userId);
  void backups.takeOver(session);
}

function openedConnection(editor: DatabaseSession, service: DatabaseSession) {
  const { version, versionComment, sqlMode, edition } = editor.info;
  return {
    info: {
      connection_id: editor.connectionId,
      service_connection_id: service.connectionId,
      version,
      version_comment: versionComment,
      sql_mode: sqlMode,
      edition,
      vantor_available:
        editor.target.dbType === "Ostra" && !editor.target.options["disable-vantor-check"],
      qel_available: false,
      is_cloud_instance: false,
      has_explain_error: false,
    },
    current_schema: editor.currentSchema,
  };
}

function formerState(args: CommandArguments<"former">): FormerState {
  const former = new CommandArguments(args.record("former"));
  return {
    currentSchema: former.text("current_schema"),
    autoCommit: former.flag("auto_commit"),
    sqlMode: former.text("sql_mode"),
  };
}

/** A flag in any of the forms in which servers write one. */
function stateOf(args: CommandArguments<"state">): boolean {
  const state = String(args.any("state")).trim();
  if (/^(1|on|true|yes)$/i.test(state)) return true;
  if (/^(0|off|false|no)$/i.test(state)) return false;
  throw new Error('The argument "state" must be true or false.');
}
