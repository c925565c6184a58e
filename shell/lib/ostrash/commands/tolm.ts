import { chmodSync, existsSync, readFileSync } from "node:fs";
import type {
  AppliedBackupSetup,
  BackupJobSettings,
  BackupLog,
  BackupMode,
  BackupSchedule,
  BackupSetupState,
  RestoreResult,
} from "../../../../protocol/backup-records";
import { CommandArguments } from "../arguments";
import { BackupAccount } from "../backups/account";
import { contentOf } from "../backups/content";
import { deleteEntry } from "../backups/deleting";
import type { Operation } from "../backups/history";
import { BackupHome } from "../backups/home";
import type { KnownHome } from "../backups/homes";
import { installProgram, startJob, startRun } from "../backups/runs";
import { type ConnectedServer, serverOf } from "../backups/server";
import { checkAccess, checkHome, createHome, othersHome, ownerOf } from "../backups/setup";
import { statusOf } from "../backups/status";
import { plainError } from "../backups/texts";
import { fromWire, toWire } from "../backups/wire";
import type { DatabaseSession } from "../sessions/database-session";
import { userPath } from "../user-path";
import type { CommandContext, CommandFamily, CommandFunction } from "./command";
import { sessionArgument } from "./connection-argument";

function command<Name extends string>(run: CommandFunction<Name>): CommandFunction<Name> {
  return async (args, context, request) => {
    try {
      return toWire(await run(args, context, request));
    } catch (error) {
      throw plainError(error);
    }
  };
}

/** A command with the page's connection, whose server is to be backed up. */
interface Connected<Name extends string = never> {
  args: CommandArguments<Name>;
  context: CommandContext;
  session: DatabaseSession;
  server: ConnectedServer;
}

const connected = <Name extends string>(
  run: (call: Connected<Name>) => unknown,
): CommandFunction<Name | "module_session_id"> =>
  command(async (args, context) => {
    const session = sessionArgument(args, context).serviceSession;
    return run({ args, context, session, server: await serverOf(session) });
  });

/** A command that needs nothing but a backup home, so it also works without a connection. */
const atHome = <Name extends string>(
  run: (home: BackupHome, args: CommandArguments<Name>, context: CommandContext) => unknown,
): CommandFunction<Name | "backup_home_path"> =>
  command((args, context) => {
    const home = new BackupHome(args.text("backup_home_path"));
    context.backups.checkThere(home);
    if (!home.server) throw new Error(`"${home.path}" is not set up for backups.`);
    context.backups.follow(home);
    return run(home, args, context);
  });

/** The same, for one entry of the home's history. */
const onEntry = (run: (home: BackupHome, entry: Operation) => unknown) =>
  atHome<"activity_id">((home, args) => run(home, home.history.find(args.text("activity_id"))));

/** The server's backup tool: its setup, its jobs, and what becomes of the backups. */
export const tolm: CommandFamily<"gui.tolm"> = {
  get_status: command((args, { backups }) => {
    const home = optionalHome(args);
    if (home) {
      backups.checkThere(home);
      backups.follow(home);
    }
    return statusOf(home);
  }),
  get_setup_state: connected(setupState),
  validate_local_backup_access: connected(({ server }) => checkAccess(server.datadir)),
  validate_backup_home: connected(({ args, server }) =>
    checkHome(new BackupHome(args.text("backup_home_path")), server),
  ),
  create_backup_home: connected(({ args, server }) =>
    createHome(new BackupHome(args.text("backup_home_path")), server),
  ),
  validate_backup_ostra_user: connected((call) =>
    accountOf(call).check(call.session, call.args.optionalText("password")),
  ),
  create_backup_ostra_user: connected((call) => accountOf(call).create(call.session)),
  fix_backup_ostra_user: connected((call) => accountOf(call).grant(call.session)),
  reset_backup_ostra_user_password: connected((call) => {
    const password = call.args.optionalText("password");
    return accountOf(call).resetPassword(call.session, call.server.user, password);
  }),
  apply_setup: connected(applySetup),

  save_profile: atHome((home, args, context) => {
    const profile = new CommandArguments(
      fromWire(args.record("profile")) as Record<string, unknown>,
    );
    const configPath = profile.optionalText("configPath") ?? null;
    home.jobs.save(jobSettings(profile), configPath);
    // Its server may have got another home since, but what is scheduled here is meant.
    const { homes } = context.backups;
    if (!homes.find(home.path)) homes.addAnother(knownHome(home, home.server!, context));
    return statusOf(home);
  }),
  delete_profile: atHome((home, args) => {
    const uuid = args.text("profile_uuid");
    const isRunning = home.history
      .list()
      .some(({ state, jobId }) => state === "running" && jobId === uuid);
    if (isRunning && home.isLocked) throw new Error("The job is running.");
    home.jobs.remove(uuid);
    return statusOf(home);
  }),
  start_profile_execution: atHome(async (home, args, context) => {
    const mode = args.text("backup_mode");
    if (mode !== "full" && mode !== "incremental") throw new Error(`"${mode}" is no backup mode.`);
    const job = home.jobs.find(args.text("profile_uuid"));
    const { serviceSession } = sessionArgument(args, context);
    await context.backups.keepAccount(home, serviceSession, context.userId);
    await startJob(home, job, mode satisfies BackupMode, context);
    return statusOf(home);
  }),

  delete_backup: onEntry(async (home, entry) => {
    await deleteEntry(home, entry.id);
    return statusOf(home);
  }),
  verify_backup: onEntry(async (home, entry) => {
    const run = await startRun(home, "verify", entry.id);
    await run.ended;
    return logOf(home, home.history.find(run.id));
  }),
  apply_backup_logs: onEntry(async (home, entry) => {
    const run = await startRun(home, "apply", entry.id);
    await run.ended;
    const { state, detail } = home.history.find(run.id);
    if (state !== "done") throw new Error(detail || "The operation has ended unexpectedly.");
    return statusOf(home);
  }),
  restore_backup: atHome(async (home, args, context): Promise<RestoreResult> => {
    const { backups, rest, sessions } = context;
    if (!backups.follow(home)) throw new Error(othersHome(home));
    const id = args.text("operation_id");
    const force = args.has("force") && args.flag("force");
    await backups.restores.run(home, id, args.text("activity_id"), force);
    const { state, output, message } = backups.restores.progress(home, id);
    if (state === "succeeded") {
      const server = home.server!;
      await new BackupAccount(server.account, server, context).forgetFormer();
      await rest.renew(sessions.dataFolder("Ostra", server.options));
    }
    return { succeeded: state === "succeeded", message, output, status: await statusOf(home) };
  }),
  get_restore_progress: atHome((home, args, { backups }) => {
    const { state, output } = backups.restores.progress(home, args.text("operation_id"));
    return { state, output };
  }),
  abort_backup_restore: atHome((home, args, { backups }) => {
    const id = args.text("operation_id");
    backups.restores.stop(id);
    return { output: backups.restores.progress(home, id).output };
  }),

  read_backup_content: onEntry(contentOf),
  get_backup_path: onEntry((home, entry) => home.folderOf(entry)),
  read_log: onEntry(logOf),
};

function optionalHome(args: CommandArguments<"backup_home_path">): BackupHome | undefined {
  const path = args.optionalText("backup_home_path")?.trim();
  return path ? new BackupHome(path) : undefined;
}

function accountOf({ args, context, server }: Connected<"ostra_user">): BackupAccount {
  return new BackupAccount(args.text("ostra_user"), server, context);
}

async function setupState({
  args,
  context,
  server,
}: Connected<"backup_home_path">): Promise<BackupSetupState> {
  const asked = optionalHome(args);
  const home = asked && context.backups.homes.current(asked, server);
  const account = home?.belongsTo(server) ? home.server?.account : undefined;
  const isOwn = home !== undefined && account !== undefined;
  if (isOwn) {
    home.saveServer({ ...server, account });
    context.backups.homes.keep(knownHome(home, server, context));
  }
  const ostrabackupPath = installProgram(server.basedir);
  return {
    ...ownerOf(server.datadir),
    status: isOwn ? await statusOf(home) : null,
    needsSetup: !isOwn,
    ostrabackupPath,
    ostrabackupExists: existsSync(ostrabackupPath),
    backupHomePath: home?.path ?? "",
    ostraBackupUser: account ?? "",
    ostraVersion: server.version,
    ostraEdition: server.edition,
    ostraBasedir: server.basedir,
  };
}

const knownHome = (
  { path }: BackupHome,
  { uuid, datadir }: Pick<ConnectedServer, "uuid" | "datadir">,
  { userId }: CommandContext,
): KnownHome => ({ path, uuid, datadir, userId });

async function applySetup(
  call: Connected<"backup_home_path" | "ostra_user">,
): Promise<AppliedBackupSetup> {
  const { args, context, session, server } = call;
  const home = new BackupHome(args.text("backup_home_path"));
  const account = accountOf(call);
  const checks = [
    () => checkAccess(server.datadir),
    () => checkHome(home, server),
    () => account.check(session),
  ];
  for (const check of checks) {
    const result = await check();
    if (result.valid) continue;
    const { message } = "status" in result ? result.status : result.datadirStatus;
    return { ...(await setupState(call)), configured: false, message };
  }
  chmodSync(home.path, 0o700);
  home.saveServer({ ...server, account: account.id });
  context.backups.homes.add(knownHome(home, server, context));
  return { ...(await setupState(call)), configured: true, message: "" };
}

function logOf(home: BackupHome, entry: Operation): BackupLog {
  const displayName = home.logOf(entry);
  const content = existsSync(displayName) ? readFileSync(displayName, "utf8") : "";
  const mark = "WARNING: ";
  const warnings = content
    .split("\n")
    .filter((line) => line.includes(mark))
    .map((line) => line.slice(line.indexOf(mark) + mark.length));
  return { displayName, content, warnings };
}

function jobSettings(profile: CommandArguments): BackupJobSettings {
  const orNull = (name: string) => profile.optionalText(name)?.trim() || null;
  return {
    label: profile.text("label").trim(),
    comments: profile.optionalText("comments") ?? null,
    destination: userPath(profile.text("destination").trim()),
    storageType: profile.text("storageType"),
    partial: profile.flag("partial"),
    includeTables: orNull("includeTables"),
    excludeTables: orNull("excludeTables"),
    usingTts: profile.text("usingTts"),
    compress: profile.flag("compress"),
    compressMethod: profile.text("compressMethod"),
    compressLevel: Number(profile.any("compressLevel")),
    applyLog: profile.flag("applyLog"),
    skipUnusedPages: profile.flag("skipUnusedPages"),
    incrementalBase: profile.text("incrementalBase"),
    incrementalWithRedoLogOnly: profile.flag("incrementalWithRedoLogOnly"),
    fullSchedule: scheduleFrom(new CommandArguments(profile.record("fullSchedule"))),
    incSchedule: scheduleFrom(new CommandArguments(profile.record("incSchedule"))),
  };
}

function scheduleFrom(schedule: CommandArguments): BackupSchedule {
  return {
    enabled: schedule.flag("enabled"),
    interval: schedule.number("interval"),
    frequency: schedule.number("frequency"),
    monthDays: schedule.list("monthDays") as number[],
    weekDays: schedule.list("weekDays").map(Boolean),
    hour: schedule.number("hour"),
    minute: schedule.number("minute"),
  };
}
