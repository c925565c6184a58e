import type { CommandArguments } from "../arguments";
import type { Request } from "../request";
import type { Profiles } from "../store/profiles";
import type { StoreDatabase } from "../store/store";
import type { Users } from "../store/users";
import type { WebSession } from "../store/web-sessions";

/** What the commands work with. */
export interface CommandContext {
  /** Everything that outlives the backend lies here. */
  folder: string;
  store: StoreDatabase;
  session: WebSession;
  profiles: Profiles;
  users: Users;
}

/**
 * Answers one command. The value it returns is the result; a command whose replies the page
 * collects into a list sends them through the request and returns nothing.
 */
export type CommandFunction = (
  args: CommandArguments,
  context: CommandContext,
  request: Request,
) => unknown;

/** The commands of one family, by the last part of their names. */
export type CommandFamily = Record<string, CommandFunction>;
