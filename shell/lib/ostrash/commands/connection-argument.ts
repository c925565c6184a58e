import type { CommandArguments } from "../arguments";
import { engines } from "../engines";
import type { ConnectionFields } from "../store/connections";
import type { CommandContext } from "./command";

/** The connection that a command is to open: the id of a stored one, or a record. */
export function connectionArgument(
  args: CommandArguments,
  { connections }: CommandContext,
): ConnectionFields {
  return typeof args.any("connection") === "number"
    ? connections.get(args.number("connection"))
    : connectionRecord(args);
}

/** The connection record among the arguments, with what the page may leave out. */
export function connectionRecord(args: CommandArguments): ConnectionFields {
  const fields = args.record("connection") as Partial<ConnectionFields>;
  if (!fields.db_type || !(fields.db_type in engines)) {
    throw new Error(`There is no database of the type "${fields.db_type}".`);
  }
  return {
    db_type: fields.db_type,
    caption: fields.caption ?? "",
    description: fields.description ?? "",
    options: fields.options ?? {},
    settings: fields.settings ?? {},
    tags: fields.tags ?? null,
  };
}
