import { CommandArguments } from "../arguments";
import { engines } from "../engines";
import type { ModuleSession } from "../sessions/module-sessions";
import type { ConnectionFields } from "../store/connections";
import type { CommandContext } from "./command";

/** The page's session that a command works in. */
export function sessionArgument(
  args: CommandArguments<"module_session_id">,
  { moduleSessions }: CommandContext,
): ModuleSession {
  return moduleSessions.get(args.text("module_session_id"));
}

/** The connection that a command is to open: the id of a stored one, or a record. */
export function connectionArgument(
  args: CommandArguments<"connection">,
  { connections }: CommandContext,
): ConnectionFields {
  return typeof args.any("connection") === "number"
    ? connections.get(args.number("connection"))
    : connectionRecord(args);
}

/** The connection record among the arguments, with what the page may leave out. */
export function connectionRecord(args: CommandArguments<"connection">): ConnectionFields {
  const fields = new CommandArguments(args.record("connection"));
  const dbType = fields.text("db_type");
  if (!Object.hasOwn(engines, dbType)) {
    throw new Error(`There is no database of the type "${dbType}".`);
  }
  return {
    db_type: dbType,
    caption: fields.optionalText("caption") ?? "",
    description: fields.optionalText("description") ?? "",
    options: fields.optionalRecord("options") ?? {},
    settings: fields.optionalRecord("settings") ?? {},
    tags: fields.has("tags") ? (fields.list("tags") as string[]) : null,
  };
}
