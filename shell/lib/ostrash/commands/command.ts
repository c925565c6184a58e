import type { ArgumentName, CommandName } from "../../../../protocol/commands";
import type { CommandArguments } from "../arguments";
import type { Backups } from "../backups";
import type { Migrations } from "../migration";
import type { Request } from "../request";
import type { RestServices } from "../rest";
import type { RestMetadata } from "../rest/metadata/metadata";
import type { DatabaseSession, SessionServices } from "../sessions/database-session";
import type { ModuleSessions } from "../sessions/module-sessions";
import type { Connections } from "../store/connections";
import type { Credentials } from "../store/credentials";
import type { ExecutionHistory } from "../store/execution-history";
import type { Folders } from "../store/folders";
import type { Profiles } from "../store/profiles";
import type { StoreDatabase } from "../store/store";
import type { Users } from "../store/users";

/** What the commands work with. */
export interface CommandContext {
  /** Everything that outlives the backend lies here. */
  folder: string;
  store: StoreDatabase;
  /** Who is signed in, with the profile in use. */
  userId: number;
  profileId: number;
  useProfile(id: number): void;
  profiles: Profiles;
  users: Users;
  folders: Folders;
  connections: Connections;
  credentials: Credentials;
  history: ExecutionHistory;
  /** Starts database sessions. */
  sessions: SessionServices;
  backups: Backups;
  rest: RestServices;
  /** Set while commands on REST services change something together. */
  restChange?: RestMetadata<DatabaseSession>;
  migrations: Migrations;
  /** The page's own sessions, by the ids that it was given. */
  moduleSessions: ModuleSessions;
}

/**
 * Answers one command. The value it returns is the result; a command whose replies the page
 * collects into a list sends them through the request and returns nothing.
 */
export type CommandFunction<Argument extends string = string> = (
  args: CommandArguments<Argument>,
  context: CommandContext,
  request: Request,
) => unknown;

/** Every command, by family. */
export type Families = { [Family in FamilyOf<CommandName>]: CommandFamily<Family> };

type FamilyOf<Name extends string> = Name extends `gui.${infer Module}.${string}`
  ? `gui.${Module}`
  : Name extends `${infer Plugin}.${string}`
    ? Plugin
    : never;

/** The commands of one family, by the last part of their names. */
export type CommandFamily<Family extends string> = {
  [Name in CommandName as Name extends `${Family}.${infer Last}` ? Last : never]: CommandFunction<
    ArgumentName<Name>
  >;
};
