import type { CommandArguments } from "../arguments";
import { DatabaseSession } from "../sessions/database-session";
import { openConnection } from "../sessions/open-connection";
import type { CommandFamily } from "./command";
import { sessionArgument } from "./connection-argument";
import { executeStatement } from "./execute-statement";
import { isRestStatement, runRestStatement } from "./rest-sql";

/** The sessions in which the user writes and runs SQL. */
export const sqlEditor: CommandFamily = {
  start_session: (_, { moduleSessions }) => ({ module_session_id: moduleSessions.start().id }),
  close_session: (args, { moduleSessions }) => moduleSessions.close(args.text("module_session_id")),

  open_connection: async (args, context, request) => {
    const moduleSession = context.moduleSessions.get(args.text("module_session_id"));
    const connection = context.connections.get(args.number("db_connection_id"));
    request.send(`Opening "${connection.caption}"...`);
    const password = args.optionalText("password");
    const editor = await openConnection({ connection, password }, context, request);
    try {
      const service = await DatabaseSession.open(editor.target, context.sessions);
      await moduleSession.attach({ editor, service });
      request.send(openedConnection(editor, service));
    } catch (error) {
      editor.end();
      throw error;
    }
  },
  reconnect: async (args, context) => {
    const { editorSession, serviceSession } = sessionArgument(args, context);
    await Promise.all([editorSession.reconnect(), serviceSession.reconnect()]);
  },

  execute: (args, context, request) => {
    const session = sessionArgument(args, context);
    const { editorSession } = session;
    const sql = args.text("sql");
    return editorSession.target.dbType === "Ostra" && isRestStatement(sql)
      ? runRestStatement(sql, session, context, request)
      : executeStatement(editorSession, args, request);
  },
  kill_query: (args, context) => sessionArgument(args, context).editorSession.stopStatement(),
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
};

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

/** A flag in any of the forms in which servers write one. */
function stateOf(args: CommandArguments): boolean {
  const state = String(args.any("state")).trim();
  if (/^(1|on|true|yes)$/i.test(state)) return true;
  if (/^(0|off|false|no)$/i.test(state)) return false;
  throw new Error('The argument "state" must be true or false.');
}
