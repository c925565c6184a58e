import { CommandArguments, isRecord } from "../arguments";
import {
  type ColumnName,
  type EngineCatalog,
  type EngineError,
  errorCode,
} from "../engines/engine";
import { openConnection } from "../sessions/open-connection";
import type { CommandFamily, CommandFunction } from "./command";
import { connectionArgument, sessionArgument } from "./connection-argument";
import { executeStatement } from "./execute-statement";

const changesObjects = /^\s*(alter|create|drop|rename|truncate)\s/i;

/** What the page itself needs of a connection: the names in it, and statements of its own. */
export const db = {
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
  reconnect: (args, context) => sessionArgument(args, context).serviceSession.reconnect(),

  execute: async (args, context, request) => {
    const session = sessionArgument(args, context);
    const { objectSession } = session;
    const isOnServer = objectSession.target.dbType === "Ostra";
    if (isOnServer && session.describe()?.in_transaction && changesObjects.test(args.text("sql"))) {
      // It would wait for the user, who waits for it.
      throw new Error("Your open transaction holds this schema. Commit or roll back first.");
    }
    try {
      await executeStatement(objectSession, args, request, true);
    } catch (error) {
      if ((error as EngineError).code !== errorCode.lockWaitTimeout) throw error;
      throw new Error("Another connection holds this in an open transaction. Try again later.");
    }
  },

  get_catalog_object_names: names("catalogObjects", (args) => [args.text("type")]),
  get_schema_object_names: names("schemaObjects", (args) => [
    args.text("schema_name"),
    args.text("type"),
    args.optionalText("routine_type"),
  ]),
  get_table_object_names: names("tableObjects", (args) => [
    args.text("schema_name"),
    args.text("table_name"),
    args.text("type"),
  ]),
  get_table_object: (args, context) =>
    sessionArgument(args, context).catalogSession.catalog(
      "tableObject",
      args.text("schema_name"),
      args.text("table_name"),
      args.text("type"),
      args.text("name"),
    ),
  get_columns_metadata: (args, context) =>
    sessionArgument(args, context).catalogSession.catalog(
      "columns",
      args.list("names").map(columnName),
    ),
  get_routines_metadata: async (args, context, request) => {
    const { catalogSession } = sessionArgument(args, context);
    request.send(await catalogSession.catalog("routines", args.text("schema_name")));
  },
  get_libraries_metadata: async (args, context, request) => {
    const { catalogSession } = sessionArgument(args, context);
    request.send(await catalogSession.catalog("libraries", args.text("schema_name")));
  },
} satisfies Partial<CommandFamily<"gui.db">>;

/** Answers a list of the catalogue, as far as its names pass the filter. */
function names<
  List extends "catalogObjects" | "schemaObjects" | "tableObjects",
  Name extends string,
>(
  list: List,
  read: (args: CommandArguments<Name>) => Parameters<EngineCatalog[List]>,
): CommandFunction<Name | "filter" | "module_session_id"> {
  return async (args, context, request) => {
    const { catalogSession } = sessionArgument(args, context);
    const all = await catalogSession.catalog(list, ...read(args));
    request.send(all.filter(filterOf(args)));
  };
}

function columnName(value: unknown): ColumnName {
  const name = new CommandArguments(isRecord(value) ? value : {});
  return { schema: name.text("schema"), table: name.text("table"), column: name.text("column") };
}

/** A single name, or a pattern with the wildcards of LIKE. */
function filterOf(args: CommandArguments<"filter">): (name: string) => boolean {
  const filter = args.optionalText("filter");
  if (!filter || filter === "%") return () => true;
  const source = filter
    .replace(/[.*+?^${}()|[\]\\]/g, "\\$&")
    .replaceAll("%", ".*")
    .replaceAll("_", ".");
  const pattern = new RegExp(`^${source}$`, "is");
  return (name) => name === filter || pattern.test(name);
}
