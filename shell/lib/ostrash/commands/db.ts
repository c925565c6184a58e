import { CommandArguments, isRecord } from "../arguments";
import type { ColumnName } from "../engines/engine";
import { openConnection } from "../sessions/open-connection";
import type { CommandContext, CommandFamily } from "./command";
import { connectionArgument } from "./connection-argument";
import { executeStatement } from "./execute-statement";

/** What the page itself needs of a connection: the names in it, and statements of its own. */
export const db: CommandFamily = {
  start_session: async (args, context, request) => {
    const service = await openConnection(
      {
        connection: connectionArgument(args, context),
        password: args.optionalText("password"),
      },
      context,
      request,
    );
    const moduleSession = context.moduleSessions.start();
    await moduleSession.attach({ service });
    return { module_session_id: moduleSession.id };
  },
  close_session: (args, { moduleSessions }) => moduleSessions.close(args.text("module_session_id")),
  reconnect: (args, context) => sessionOf(args, context).serviceSession.reconnect(),

  execute: (args, context, request) =>
    executeStatement(sessionOf(args, context).serviceSession, args, request),

  get_catalog_object_names: async (args, context, request) => {
    const { catalogSession } = sessionOf(args, context);
    const names = await catalogSession.catalog("catalogObjects", args.text("type"));
    request.send(names.filter(filterOf(args)));
  },
  get_schema_object_names: async (args, context, request) => {
    const names = await sessionOf(args, context).catalogSession.catalog(
      "schemaObjects",
      args.text("schema_name"),
      args.text("type"),
      args.optionalText("routine_type"),
    );
    request.send(names.filter(filterOf(args)));
  },
  get_table_object_names: async (args, context, request) => {
    const names = await sessionOf(args, context).catalogSession.catalog(
      "tableObjects",
      args.text("schema_name"),
      args.text("table_name"),
      args.text("type"),
    );
    request.send(names.filter(filterOf(args)));
  },
  get_table_object: (args, context) =>
    sessionOf(args, context).catalogSession.catalog(
      "tableObject",
      args.text("schema_name"),
      args.text("table_name"),
      args.text("type"),
      args.text("name"),
    ),
  get_columns_metadata: (args, context) =>
    sessionOf(args, context).catalogSession.catalog("columns", args.list("names").map(columnName)),
  get_routines_metadata: async (args, context, request) => {
    const { catalogSession } = sessionOf(args, context);
    request.send(await catalogSession.catalog("routines", args.text("schema_name")));
  },
  get_libraries_metadata: async (args, context, request) => {
    const { catalogSession } = sessionOf(args, context);
    request.send(await catalogSession.catalog("libraries", args.text("schema_name")));
  },
};

function sessionOf(args: CommandArguments, { moduleSessions }: CommandContext) {
  return moduleSessions.get(args.text("module_session_id"));
}

function columnName(value: unknown): ColumnName {
  const name = new CommandArguments(isRecord(value) ? value : {});
  return { schema: name.text("schema"), table: name.text("table"), column: name.text("column") };
}

/** A single name, or a pattern with the wildcards of LIKE. */
function filterOf(args: CommandArguments): (name: string) => boolean {
  const filter = args.optionalText("filter");
  if (!filter || filter === "%") return () => true;
  const source = filter
    .replace(/[.*+?^${}()|[\]\\]/g, "\\$&")
    .replaceAll("%", ".*")
    .replaceAll("_", ".");
  const pattern = new RegExp(`^${source}$`, "is");
  return (name) => name === filter || pattern.test(name);
}
