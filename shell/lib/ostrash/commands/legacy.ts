import type { LegacyDiscovery, LegacyProjectOptions } from "../../../../protocol/legacy-records";
import { CommandArguments } from "../arguments";
import { toWire } from "../backups/wire";
import { WaitingConnections } from "../legacy/legacy-connections";
import { cleanLogs, legacyLogs } from "../legacy/legacy-logs";
import { WaitingProjects } from "../legacy/legacy-projects";
import { localUserName } from "../store/users";
import type { CommandContext, CommandFamily } from "./command";

/** The configuration of older tools: what there is, and taking it over. */
export const legacy: CommandFamily<"gui.legacy"> = {
  discover: (_, context) => toWire(isAtHome(context) ? discover(context) : {}),

  import_discovered_davenloft_connections: (args, context) => {
    checkHome(context);
    const connections = new WaitingConnections("davenloft", context);
    return toWire(connections.import("davenloftConnections", args.number("profile_id")));
  },
  import_vs_code: (args, context) => {
    checkHome(context);
    const connections = new WaitingConnections("vscode", context);
    // The user was told that the logs go only if there is something to import.
    const { connectionsPending } = connections.describe();
    const report = connections.import("vscodeConnections", args.number("profile_id"));
    const logs = legacyLogs();
    if (logs.length === 0) return toWire([report]);
    return toWire([report, cleanLogs(logs, connectionsPending && report.failed.length === 0)]);
  },
  import_migration_assistant_projects: async (args, context) => {
    checkHome(context);
    const options = new CommandArguments(args.record("options"));
    const reports = await new WaitingProjects(context).import({
      sourceIds: options.list("sourceIds").map(String),
      deleteSources: options.flag("deleteSources"),
      copySshKeys: options.flag("copySshKeys"),
      deleteSshKeys: options.flag("deleteSshKeys"),
    } satisfies LegacyProjectOptions);
    return toWire(reports);
  },
};

function discover(context: CommandContext): LegacyDiscovery {
  const davenloft = new WaitingConnections("davenloft", context).describe();
  const connections = new WaitingConnections("vscode", context);
  const vscode = {
    ...connections.describe(),
    profileCount: connections.fileCount,
    logFileCount: legacyLogs().length,
  };
  const hasWork = ({ connectionsPending, issues }: typeof davenloft) =>
    connectionsPending || issues.length > 0;
  return {
    ...(hasWork(davenloft) && { davenloft }),
    ...(hasWork(vscode) && { vscode }),
    projects: new WaitingProjects(context).describe(),
  };
}

/** Older tools lie in the home of the person at the machine. Nobody else has a right to them. */
const isAtHome = ({ userId, users }: CommandContext) => userId === users.idOf(localUserName);

function checkHome(context: CommandContext): void {
  if (!isAtHome(context)) throw new Error("Older tools can be imported on their own machine only.");
}
