import type { CommandArguments } from "../arguments";
import type { CommandContext, CommandFamily } from "./command";

/** The code that was run in a connection's notebooks, the newest first. */
export const executionHistory = {
  add_execution_history_entry: (args, context) =>
    context.history.add(
      profileOf(args, context),
      args.number("connection_id"),
      args.text("code"),
      args.text("language_id"),
    ),
  get_execution_history_entries: (args, context) =>
    context.history.list(
      profileOf(args, context),
      args.number("connection_id"),
      args.optionalNumber("truncate_code_length"),
      args.optionalText("language_id"),
    ),
  get_execution_history_entry: (args, context) =>
    context.history.get(
      profileOf(args, context),
      args.number("connection_id"),
      args.number("index"),
    ),
  remove_execution_history_entry: (args, context) =>
    context.history.remove(
      profileOf(args, context),
      args.number("connection_id"),
      args.number("index"),
    ),
} satisfies Partial<CommandFamily<"gui.sqlEditor">>;

function profileOf(args: CommandArguments<"profile_id">, context: CommandContext): number {
  return args.optionalNumber("profile_id") ?? context.profileId;
}
